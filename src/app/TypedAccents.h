#pragma once

namespace kv5
{

/** Lets text fields join an accent and a letter, typed one after the other, into one: on Linux the framework doesn't. Other systems need nothing. */
void joinTypedAccents();

} // namespace kv5
