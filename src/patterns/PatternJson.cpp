#include "patterns/PatternJson.h"

#include "core/Json.h"

namespace kv5
{

namespace
{
/** In the order of DrumCategory. */
constexpr const char* categoryWords[] = { "kick", "snare", "hihat", "tom", "cymbal", "perc", "other" };
constexpr auto numCategoryWords = (int) std::size (categoryWords);
} // namespace

const char* categoryToWord (DrumCategory category, DrumCategory fallback) noexcept
{
    return categoryWords[(int) (juce::isPositiveAndBelow ((int) category, numCategoryWords) ? category : fallback)];
}

DrumCategory categoryFromWord (const juce::String& word)
{
    for (int category = 0; category < numCategoryWords; ++category)
        if (word == categoryWords[category])
            return (DrumCategory) category;

    return DrumCategory::Other;
}

int clampToInt (double number) noexcept
{
    using Limits = std::numeric_limits<int>;
    return std::isnan (number) ? 0 : (int) std::clamp (number, (double) Limits::min(), (double) Limits::max());
}

std::vector<std::uint8_t> bytesFromJson (const juce::var& array)
{
    std::vector<std::uint8_t> bytes;

    for (const auto& element : jsonElements (array))
        bytes.push_back ((std::uint8_t) clampToInt (element));

    return bytes;
}

juce::var bytesToJson (const std::vector<std::uint8_t>& bytes)
{
    juce::Array<juce::var> array;
    array.ensureStorageAllocated ((int) bytes.size());

    for (const auto byte : bytes)
        array.add ((int) byte);

    return array;
}

} // namespace kv5
