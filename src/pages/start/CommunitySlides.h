#pragma once

#include "core/Juce.h"

namespace kv5
{

/** One page of the community banner. */
struct CommunitySlide
{
    juce::String title;
    juce::String subtitle;
    juce::File imageFile; ///< As a slides file names it, also when it is missing.
    juce::Image image;
    juce::String actionUrl;
    std::function<void()> onClick; ///< Takes the place of the link.
    bool showText = true;          ///< False shows the texts only under the pointer.
};

juce::Array<CommunitySlide> builtInSlides();

/** The slides that a server offers, with their pictures; none when nothing usable arrives. For a worker thread. */
juce::Array<CommunitySlide> fetchSlides (const juce::String& address, const std::function<bool()>& shouldStop);

/** The slides of a JSON file, with the pictures beside it; nothing when the file is missing or is no JSON. */
std::optional<juce::Array<CommunitySlide>> readSlides (const juce::File& file);

/** True for an http or https address without any character that a shell gives a meaning to inside quotes. */
bool isPlainWebLink (const juce::String& address);

} // namespace kv5
