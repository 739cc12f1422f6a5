#include "pages/browser/files/CategoryFolders.h"
#include "core/SafeFiles.h"
#include "classification/DrumAnalyzer.h"

namespace kv5
{

namespace
{
using SubType = DrumAnalyzer::DrumSubType;

constexpr struct
{
    SubType subType;
    const char* folder;
} colourFolders[] = {
    { SubType::Kick, "HotPink (60-100Hz)" },
    { SubType::Kick808, "Red (30-60Hz)" },
    { SubType::KickAcoustic, "SalmonPink (80-150Hz)" },
    { SubType::Impact, "Orange (100-300Hz)" },
    { SubType::Snare, "Cyan (150-250Hz)" },
    { SubType::SnareAcoustic, "SkyBlue (200-400Hz)" },
    { SubType::Clap, "DodgerBlue (1-3kHz)" },
    { SubType::Rimshot, "Turquoise (250-500Hz)" },
    { SubType::Snap, "LightCyan (1-2kHz)" },
    { SubType::Tom, "Yellow (100-300Hz)" },
    { SubType::TomFloor, "Gold (60-150Hz)" },
    { SubType::Conga, "OrangeYellow (200-500Hz)" },
    { SubType::Cowbell, "BrightYellow (500-1500Hz)" },
    { SubType::Woodblock, "DarkGold (1-3kHz)" },
    { SubType::Percussion, "PaleYellow (200-2000Hz)" },
    { SubType::HiHatClosed, "SpringGreen (5-10kHz)" },
    { SubType::HiHatOpen, "MediumSpring (5-10kHz)" },
    { SubType::Crash, "Lime (3-8kHz)" },
    { SubType::Ride, "YellowGreen (4-8kHz)" },
    { SubType::Shaker, "Green (6-12kHz)" },
    { SubType::Tambourine, "LightGreen (6-12kHz)" },
    { SubType::LongSample, "Gray (long sample)" },
    { SubType::Loop, "White (loop)" },
    { SubType::Unknown, "Gray (unknown)" },
};

constexpr struct
{
    const char* folder;
    const char* categoryNames;
} drumFolders[] = {
    { "Kicks", "kick|kick808|kicks" },
    { "Snares", "snare|snare (acoustic)|snares" },
    { "HiHats", "hihat|hh closed|hh open|hihatclosed|hihatopen|hihats|hi-hat|hi hat" },
    { "Claps", "clap|claps" },
    { "Toms", "tom|tomfloor|tom floor|toms" },
    { "Congas", "conga|congas" },
    { "Cymbals", "crash|cymbal|ride|cymbals" },
    { "Percussion", "percussion|perc" },
    { "Impact", "impact|boom|impact/boom" },
    { "Other", "other|unknown|longsample|long sample" },
};

juce::StringArray listKnownFolders()
{
    juce::StringArray names { "Pink", "Blue" };

    for (const auto& row : colourFolders)
    {
        names.add (row.folder);
        names.add (juce::String (row.folder).upToFirstOccurrenceOf (" ", false, false));
    }

    for (const auto& row : drumFolders)
        names.add (row.folder);

    return names;
}
} // namespace

juce::String colorFolderNameFromColor (const juce::Colour& colour)
{
    for (const auto& row : colourFolders)
        if (DrumAnalyzer::getSubTypeColor (row.subType) == colour)
            return row.folder;

    return "Other";
}

juce::String folderNameForUserCategory (const juce::String& categoryName)
{
    for (const auto& row : drumFolders)
        if (juce::StringArray::fromTokens (row.categoryNames, "|", {}).contains (categoryName.trim(), true))
            return row.folder;

    auto name = cleanFileName (categoryName.replaceCharacters ("\t\r\n", "   "));

    while (name.contains ("  "))
        name = name.replace ("  ", " ");

    // With a dot in front the folder would be hidden, or be another one altogether.
    name = name.trimCharactersAtStart (". ").trim();
    return name.isEmpty() ? "Other" : name;
}

bool isKnownSegmentSubfolder (const juce::String& name)
{
    static const auto knownFolders = listKnownFolders();
    return knownFolders.contains (name, true);
}

} // namespace kv5
