#include "core/Json.h"

#include <charconv>

namespace kv5
{

namespace
{
constexpr int maxDepth = 256;
constexpr size_t escapeLength = 6; ///< A backslash, a "u" and four digits.
constexpr unsigned firstHighSurrogate = 0xd800, firstLowSurrogate = 0xdc00, numSurrogates = 0x400;

/** The number, counted from the first of its kind, of the surrogate that is escaped at this position. */
std::optional<unsigned> surrogateAt (std::string_view text, size_t position, unsigned firstOfKind)
{
    if (position + escapeLength > text.size() || text.substr (position, 2) != "\\u")
        return {};

    unsigned unit = 0;
    std::from_chars (text.data() + position + 2, text.data() + position + escapeLength, unit, 16);

    if (unit < firstOfKind || unit >= firstOfKind + numSurrogates)
        return {};

    return unit - firstOfKind;
}

/** Joins the pairs of surrogates and drops the zeros. */
juce::String resolveAwkwardEscapes (const juce::String& json)
{
    const std::string_view text (json.toRawUTF8());
    std::string resolved;
    size_t numCopied = 0;

    const auto replace = [&] (size_t position, size_t length, const char* replacement)
    {
        resolved.append (text.substr (numCopied, position - numCopied)).append (replacement);
        numCopied = position + length;
    };

    for (auto escape = text.find ('\\'); escape != text.npos; escape = text.find ('\\', std::max (escape + 2, numCopied)))
    {
        const auto high = surrogateAt (text, escape, firstHighSurrogate);
        const auto low = surrogateAt (text, escape + escapeLength, firstLowSurrogate);

        if (high && low)
            replace (escape, 2 * escapeLength, juce::String::charToString ((juce::juce_wchar) (0x10000 + *high * numSurrogates + *low)).toRawUTF8());
        else if (text.substr (escape, escapeLength) == "\\u0000")
            replace (escape, escapeLength, "");
    }

    return numCopied == 0 ? json : juce::String (resolved.append (text.substr (numCopied)));
}

/** The framework's parser calls itself for every level, and would run out of stack on a long row of brackets. */
bool isNestedTooDeeply (const juce::String& json)
{
    int depth = 0;
    char openQuote = 0;

    for (auto* byte = json.toRawUTF8(); *byte != 0 && depth <= maxDepth; ++byte)
    {
        if (openQuote == 0 && (*byte == '"' || *byte == '\''))
            openQuote = *byte;
        else if (openQuote == 0)
            depth += (*byte == '[' || *byte == '{') - (*byte == ']' || *byte == '}');
        else if (*byte == openQuote)
            openQuote = 0;
        else if (*byte == '\\' && byte[1] != 0)
            ++byte;
    }

    return depth > maxDepth;
}
} // namespace

juce::var parseJson (const juce::String& text)
{
    return isNestedTooDeeply (text) ? juce::var() : juce::JSON::parse (resolveAwkwardEscapes (text));
}

juce::var parseJson (const juce::File& file)
{
    return parseJson (file.loadFileAsString());
}

juce::var jsonObject (std::initializer_list<juce::NamedValueSet::NamedValue> properties)
{
    const juce::DynamicObject::Ptr object (new juce::DynamicObject());

    for (const auto& property : properties)
        object->setProperty (property.name, property.value);

    return object.get();
}

bool isJsonObject (const juce::var& value) noexcept
{
    return value.getDynamicObject() != nullptr;
}

const juce::Array<juce::var>& jsonElements (const juce::var& value)
{
    static const auto* const none = new juce::Array<juce::var>(); // never destroyed: stores still work at exit
    return value.isArray() ? *value.getArray() : *none;
}

std::vector<juce::File> filesAt (const juce::var& paths)
{
    std::vector<juce::File> files;

    for (const auto& path : jsonElements (paths))
        files.emplace_back (path.toString());

    return files;
}

} // namespace kv5
