#include "patterns/EnhancedPatternLibrary.h"

namespace kv5
{

namespace
{
struct RowText
{
    DrumCategory category;
    const char *steps, *name;
};

EnhancedGenre makeGenre (const char* name, const char* family, double bpm, std::initializer_list<RowText> rows)
{
    EnhancedGenre genre;
    genre.name = name;
    genre.family = family;
    genre.bpm = bpm;

    for (const auto& row : rows)
    {
        auto& bank = genre.getOrCreateBank (row.category);
        bank.patterns.push_back (rowFromText (row.steps));
        bank.patternNames.add (row.name);
    }

    return genre;
}
} // namespace

std::vector<EnhancedGenre> EnhancedPatternLibrary::createLibrary()
{
    return {
        makeGenre ("Trap", "Hip-Hop", 140.0, {
            { DrumCategory::Kick,  "x......x..x.....", "Basic 808" },
            { DrumCategory::Kick,  "x..x..x....x..x.", "Syncopated" },
            { DrumCategory::Kick,  "x.....x.xx..x.x.", "Rolling" },
            { DrumCategory::Kick,  "xx........xx....", "Double" },
            { DrumCategory::Kick,  "x.........x.....", "Sparse" },
            { DrumCategory::Snare, "....x.......x...", "Standard 2&4" },
            { DrumCategory::Snare, "....x..x....x...", "With Ghost" },
            { DrumCategory::Snare, "....x..x.x..x.xx", "Busy" },
            { DrumCategory::Snare, "....x......x..x.", "Offbeat" },
            { DrumCategory::HiHat, "xxxxxxxxxxxxxxxx", "Straight 16ths" },
            { DrumCategory::HiHat, "x.xxx.xxx.xxx.xx", "Trap Roll" },
            { DrumCategory::HiHat, "x.x.x.xxx.x.xxxx", "Variation" },
            { DrumCategory::HiHat, "x...x.x.x.xxxxxx", "Building" },
            { DrumCategory::HiHat, "xx.x.xx.xx.x.x.x", "Choppy" },
            { DrumCategory::Perc,  "..............x.", "Sparse" },
            { DrumCategory::Perc,  "x.........x.....", "808 Accent" },
            { DrumCategory::Perc,  "....x.......x...", "Clap Layer" },
        }),
        makeGenre ("House", "Electronic", 124.0, {
            { DrumCategory::Kick,  "x...x...x...x...", "4-on-floor" },
            { DrumCategory::Kick,  "x...x...x...x.x.", "Offbeat" },
            { DrumCategory::Kick,  "x...x..xx...x...", "Skip" },
            { DrumCategory::Snare, "....x.......x...", "Standard" },
            { DrumCategory::Snare, "....x.......x..x", "With Ghost" },
            { DrumCategory::Snare, "...x..x.....x...", "Rimshot" },
            { DrumCategory::HiHat, "..x...x...x...x.", "Offbeat" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::HiHat, "..x...xx..x...xx", "Open Accent" },
            { DrumCategory::Perc,  "x.xxx.xxx.xxx.xx", "Shaker" },
            { DrumCategory::Perc,  "....x.......x...", "Clap" },
            { DrumCategory::Perc,  "...x..x...xx..x.", "Conga" },
        }),
        makeGenre ("Techno", "Electronic", 130.0, {
            { DrumCategory::Kick,  "x...x...x...x...", "4-on-floor" },
            { DrumCategory::Kick,  "x...x...x..xx.x.", "Driving" },
            { DrumCategory::Kick,  "x...x...x.......", "Minimal" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::Snare, "............x...", "Clap" },
            { DrumCategory::Snare, "....x..x..x.x...", "Industrial" },
            { DrumCategory::HiHat, "..x...x...x...x.", "Offbeat" },
            { DrumCategory::HiHat, "xxxxxxxxxxxxxxxx", "16ths" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::Perc,  "...x.......x....", "Sparse" },
            { DrumCategory::Perc,  "x.x.x.x.x.x.x.x.", "Ride" },
            { DrumCategory::Perc,  "...x..x..x....x.", "Accent" },
        }),
        makeGenre ("Drum & Bass", "Electronic", 174.0, {
            { DrumCategory::Kick,  "x.........x.....", "Two-Step" },
            { DrumCategory::Kick,  "x.....x...x..x..", "Syncopated" },
            { DrumCategory::Kick,  "x.x.......xx....", "Rolling" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::Snare, "....x..x.x..x...", "Ghost Notes" },
            { DrumCategory::Snare, "....x..x.x..x..x", "Amen Style" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::HiHat, "x.xxx.x.xx.xx.xx", "Complex" },
            { DrumCategory::HiHat, "x.x.x.xxx.x.x.xx", "Breakbeat" },
            { DrumCategory::Perc,  ".......x.x.....x", "Ghost Snare" },
            { DrumCategory::Perc,  "x...x...x...x...", "Ride" },
        }),
        makeGenre ("Reggaeton", "Latin", 95.0, {
            { DrumCategory::Kick,  "x...x...x...x...", "Dembow" },
            { DrumCategory::Kick,  "x...x..xx...x..x", "Heavy" },
            { DrumCategory::Kick,  "x.......x.......", "Simple" },
            { DrumCategory::Snare, "...x..x....x..x.", "Dembow Snare" },
            { DrumCategory::Snare, "...x..x....x.xx.", "Accented" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::HiHat, "xxxxxxxxxxxxxxxx", "16ths" },
            { DrumCategory::Perc,  "x..x..x.x..x..x.", "Rim" },
            { DrumCategory::Perc,  "......x.......x.", "Clap" },
        }),
        makeGenre ("Boom Bap", "Hip-Hop", 90.0, {
            { DrumCategory::Kick,  "x......x..x.....", "Classic" },
            { DrumCategory::Kick,  "x.x....xx.x.....", "Heavy" },
            { DrumCategory::Kick,  "x..x...x..x..x..", "Syncopated" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::Snare, "....x.......x..x", "Layered" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::HiHat, "x..xx..xx..xx..x", "Swing" },
            { DrumCategory::Perc,  "..x...x...x...x.", "Shaker" },
        }),
        makeGenre ("UK Drill", "Hip-Hop", 140.0, {
            { DrumCategory::Kick,  "x.........x....x", "Sliding" },
            { DrumCategory::Kick,  "x..x......x..x..", "Heavy" },
            { DrumCategory::Kick,  "x..........x....", "Sparse" },
            { DrumCategory::Snare, "........x.......", "Half-time" },
            { DrumCategory::Snare, "........x....x..", "With Rim" },
            { DrumCategory::HiHat, "x.xx.xx.x.xx.xx.", "Drill Pattern" },
            { DrumCategory::HiHat, "x..x..x.x..x..x.", "Triplet Feel" },
            { DrumCategory::HiHat, "x..x..x.x..xxxxx", "Rolling" },
            { DrumCategory::Perc,  "...x.........x..", "Rim" },
        }),
        makeGenre ("Disco", "Other", 120.0, {
            { DrumCategory::Kick,  "x...x...x...x...", "4-on-floor" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::HiHat, "..x...x...x...x.", "Open HH" },
            { DrumCategory::HiHat, "xxxxxxxxxxxxxxxx", "16ths" },
            { DrumCategory::Perc,  "x...x.x..x.x..x.", "Cowbell" },
        }),
        makeGenre ("Funk", "Other", 100.0, {
            { DrumCategory::Kick,  "x.x...x...x..x..", "Syncopated" },
            { DrumCategory::Kick,  "x..x..xx..x.....", "Heavy" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::Snare, "....x..x.x.xx..x", "Ghost Notes" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.xx", "16ths" },
            { DrumCategory::Perc,  "..xx..x...xx..x.", "Conga" },
        }),
        makeGenre ("Rock", "Other", 120.0, {
            { DrumCategory::Kick,  "x.......x.x.....", "Standard" },
            { DrumCategory::Kick,  "x.x...x.x.x...x.", "Driving" },
            { DrumCategory::Snare, "....x.......x...", "2&4" },
            { DrumCategory::Snare, "....x.......xxxx", "Fill" },
            { DrumCategory::HiHat, "x.x.x.x.x.x.x.x.", "8ths" },
            { DrumCategory::Perc,  "...............x", "Crash" },
        }),
    };
}

} // namespace kv5
