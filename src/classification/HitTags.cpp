#include "classification/HitTags.h"

namespace kv5::ml
{

namespace
{
    constexpr std::pair<HitTags, const char*> instrumentNames[] = {
        { HitTag::K, "K" }, { HitTag::S, "S" }, { HitTag::H, "H" },   { HitTag::C, "C" },
        { HitTag::P, "P" }, { HitTag::R, "R" }, { HitTag::CL, "CL" }, { HitTag::T, "T" },
    };
} // namespace

juce::String getCompoundTagString (HitTags tags)
{
    if ((tags & HitTag::DISCARD) != 0)
        return "DISCARD";

    juce::StringArray names;

    for (const auto& [bit, name] : instrumentNames)
        if ((tags & bit) != 0)
            names.add (name);

    return names.isEmpty() ? "?" : names.joinIntoString ("&");
}

juce::String getTagString (HitTags tags)
{
    if ((tags & (HitTag::DISCARD | HitTag::CUSTOM)) == HitTag::CUSTOM)
        return "CUSTOM";

    return getCompoundTagString (tags);
}

} // namespace kv5::ml
