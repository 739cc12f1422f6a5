#include "patterns/DrumInstruments.h"

namespace kv5
{

const std::vector<DrumInstrument>& DrumMapping::getInstrumentLibrary()
{
    static const std::vector<DrumInstrument> instruments {
        { 35, "Acoustic Bass Drum", "Bass Drum 2", DrumCategory::Kick,   2 },
        { 36, "Bass Drum 1",        "Kick",        DrumCategory::Kick,   1 },
        { 37, "Side Stick",         "Rim",         DrumCategory::Snare,  3 },
        { 38, "Acoustic Snare",     "Snare",       DrumCategory::Snare,  1 },
        { 39, "Hand Clap",          "Clap",        DrumCategory::Perc,   1 },
        { 40, "Electric Snare",     "E-Snare",     DrumCategory::Snare,  2 },
        { 42, "Closed Hi-Hat",      "Closed HH",   DrumCategory::HiHat,  1 },
        { 44, "Pedal Hi-Hat",       "Pedal HH",    DrumCategory::HiHat,  3 },
        { 46, "Open Hi-Hat",        "Open HH",     DrumCategory::HiHat,  2 },
        { 41, "Low Floor Tom",      "Floor Tom L", DrumCategory::Tom,    5 },
        { 43, "High Floor Tom",     "Floor Tom H", DrumCategory::Tom,    4 },
        { 45, "Low Tom",            "Tom Low",     DrumCategory::Tom,    3 },
        { 47, "Low-Mid Tom",        "Tom Mid-L",   DrumCategory::Tom,    2 },
        { 48, "Hi-Mid Tom",         "Tom Mid-H",   DrumCategory::Tom,    2 },
        { 50, "High Tom",           "Tom High",    DrumCategory::Tom,    1 },
        { 49, "Crash Cymbal 1",     "Crash 1",     DrumCategory::Cymbal, 1 },
        { 51, "Ride Cymbal 1",      "Ride 1",      DrumCategory::Cymbal, 2 },
        { 52, "Chinese Cymbal",     "China",       DrumCategory::Cymbal, 4 },
        { 53, "Ride Bell",          "Ride Bell",   DrumCategory::Cymbal, 3 },
        { 55, "Splash Cymbal",      "Splash",      DrumCategory::Cymbal, 5 },
        { 57, "Crash Cymbal 2",     "Crash 2",     DrumCategory::Cymbal, 2 },
        { 59, "Ride Cymbal 2",      "Ride 2",      DrumCategory::Cymbal, 3 },
        { 54, "Tambourine",         "Tamb",        DrumCategory::Perc,   2 },
        { 56, "Cowbell",            "Cowbell",     DrumCategory::Perc,   3 },
        { 58, "Vibraslap",          "Vibraslap",   DrumCategory::Perc,   10 },
        { 60, "Hi Bongo",           "Bongo H",     DrumCategory::Perc,   4 },
        { 61, "Low Bongo",          "Bongo L",     DrumCategory::Perc,   4 },
        { 62, "Mute Hi Conga",      "Conga M",     DrumCategory::Perc,   5 },
        { 63, "Open Hi Conga",      "Conga H",     DrumCategory::Perc,   5 },
        { 64, "Low Conga",          "Conga L",     DrumCategory::Perc,   5 },
        { 65, "High Timbale",       "Timbale H",   DrumCategory::Perc,   6 },
        { 66, "Low Timbale",        "Timbale L",   DrumCategory::Perc,   6 },
        { 67, "High Agogo",         "Agogo H",     DrumCategory::Perc,   7 },
        { 68, "Low Agogo",          "Agogo L",     DrumCategory::Perc,   7 },
        { 69, "Cabasa",             "Cabasa",      DrumCategory::Perc,   8 },
        { 70, "Maracas",            "Maracas",     DrumCategory::Perc,   8 },
        { 71, "Short Whistle",      "Whistle S",   DrumCategory::Other,  10 },
        { 72, "Long Whistle",       "Whistle L",   DrumCategory::Other,  10 },
        { 73, "Short Guiro",        "Guiro S",     DrumCategory::Perc,   9 },
        { 74, "Long Guiro",         "Guiro L",     DrumCategory::Perc,   9 },
        { 75, "Claves",             "Claves",      DrumCategory::Perc,   3 },
        { 76, "Hi Wood Block",      "WoodBlk H",   DrumCategory::Perc,   8 },
        { 77, "Low Wood Block",     "WoodBlk L",   DrumCategory::Perc,   8 },
        { 78, "Mute Cuica",         "Cuica M",     DrumCategory::Perc,   9 },
        { 79, "Open Cuica",         "Cuica O",     DrumCategory::Perc,   9 },
        { 80, "Mute Triangle",      "Tri M",       DrumCategory::Perc,   7 },
        { 81, "Open Triangle",      "Tri O",       DrumCategory::Perc,   7 },
    };

    return instruments;
}

const std::map<int, size_t>& DrumMapping::getNoteIndexMap()
{
    static const auto indexByNote = []
    {
        const auto& instruments = getInstrumentLibrary();
        std::map<int, size_t> map;

        for (size_t index = 0; index < instruments.size(); ++index)
            map[instruments[index].midiNote] = index;

        return map;
    }();

    return indexByNote;
}

} // namespace kv5
