#pragma once

#include <string_view>

namespace kv5
{

/** The bytes of a file of resources/, valid for the whole run; empty when there is none of that name.

    The name is the file's with an underscore for its dot: "backdrop_png".
*/
std::string_view embeddedResource (const char* name);

} // namespace kv5
