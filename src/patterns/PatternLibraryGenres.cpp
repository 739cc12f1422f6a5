#include "patterns/PatternLibrary.h"

namespace kv5
{

namespace
{
struct GenreText
{
    const char *name, *family, *kick, *snare, *hihat, *perc;
};

constexpr GenreText genreTexts[] = {
    { "Techno (Berlin)",      "Electronic", "x...x...x...x...", "....x.......x...", "..x...x...x...x.", "...x.......x...." },
    { "Techno (Detroit)",     "Electronic", "x...x...x...x...", "....x.......x...", "x.xxx.xxx.xxx.xx", "...x..x...x..x.." },
    { "Minimal Techno",       "Electronic", "x...x...x...x...", "............x...", "..x...x...x...x.", "...x.....x....x." },
    { "House (Chicago)",      "Electronic", "x...x...x...x...", "....x.......x...", "..x...x...x...x.", "...x..x.......x." },
    { "Deep House",           "Electronic", "x...x...x...x...", "....x.......x...", "..x...xx..x...xx", ".......x.x......" },
    { "Tech House",           "Electronic", "x...x...x...x...", "....x.......x...", "..xx..x...xx..x.", "...x..x....x..x." },
    { "Afro House",           "Electronic", "x...x...x...x...", "...x..x.....x...", "..x...x...x...x.", "x..x..x...x.x..." },
    { "Uplifting Trance",     "Electronic", "x...x...x...x...", "....x.......x...", "xxxxxxxxxxxxxxxx", "..x...x...x...x." },
    { "Psytrance",            "Electronic", "x..x..x..x..x..x", "....x.......x...", "xxxxxxxxxxxxxxxx", ".......x.......x" },
    { "Drum & Bass (Liquid)", "Electronic", "x.........x.....", "....x.......x...", "x.x.x.x.x.x.x.x.", "...x.......x..x." },
    { "Drum & Bass (Neuro)",  "Electronic", "x.x.......x.....", "....x.......x...", "x.x.x.xxx.x.x.xx", ".......x.x......" },
    { "Jungle",               "Electronic", "x.x.......xx....", "....x..x.x..x..x", "x.x.x.x.x.x.x.x.", "..........x....." },
    { "Dubstep (Deep)",       "Electronic", "x.............x.", "........x.......", "..x...x...x...x.", ".......x........" },
    { "Dubstep (Brostep)",    "Electronic", "x..x..x.......x.", "........x.......", "x.x.x.x.x.x.x.x.", "...........x.x.." },
    { "Breakbeat",            "Electronic", "x.x.......x..x..", "....x..x.x..x...", "x.x.x.x.x.x.x.x.", "..............x." },
    { "UK Garage",            "Electronic", "x.........x.....", "....x.......x...", "..xx..x...xx..x.", ".......x.....x.." },
    { "Electro",              "Electronic", "x.....x...x.....", "....x.......x...", "x.xxx.xxx.xxx.xx", "..x..x.....x..x." },
    { "Synthwave",            "Electronic", "x...x...x...x...", "....x.......x...", "xxxxxxxxxxxxxxxx", "..............xx" },
    { "Hardstyle",            "Electronic", "x...x...x...x...", "....x.......x...", "..x...x...x...x.", "x...x...x...x.xx" },
    { "Gabber",               "Electronic", "x.x.x.x.x.x.x.x.", "....x.......x...", "xxxxxxxxxxxxxxxx", "...............x" },

    { "Boom Bap",             "Hip-Hop",    "x......x..x.....", "....x.......x...", "x.x.x.x.x.x.x.x.", "......x.......x." },
    { "Trap",                 "Hip-Hop",    "x......x..x.....", "....x.......x...", "xxxxxxxxxxxxxxxx", "..............x." },
    { "Lo-Fi Hip Hop",        "Hip-Hop",    "x......xx.x.....", "....x.......x...", "x.x.x.xxx.x.x.x.", "...........x...." },
    { "UK Drill",             "Hip-Hop",    "x.........x....x", "........x.......", "x.xx.xx.x.xx.xx.", "....x..........." },
    { "Chicago Drill",        "Hip-Hop",    "x.....x...x..x..", "........x......x", "x.x.x.x.x.x.x.x.", "...x.......x...." },
    { "Phonk",                "Hip-Hop",    "x.....x...x...x.", "....x.......x...", "x.x.x.x.x.x.x.x.", "x..x..x.x..x..x." },
    { "G-Funk",               "Hip-Hop",    "x..x....x.x.....", "....x.......x...", "x.x.x.x.x.x.x.xx", ".......x......x." },

    { "Reggaeton",            "Latin",      "x......x..x.....", "...x..x....x..x.", "x.x.x.x.x.x.x.x.", ".x...x...x...x.." },
    { "Dembow",               "Latin",      "x...x...x...x...", "...x..x....x..x.", "x.x.x.x.x.x.x.x.", "x..x..x.x..x..x." },
    { "Dancehall",            "Latin",      "x..x....x..x....", "......x.......x.", "x.x.x.x.x.x.x.x.", "...x..x....x..x." },
    { "Afrobeats",            "Latin",      "x.....x...x.....", "...x..x.....x...", "x.xxx.xxx.xxx.xx", "x..x..x...x.x..." },
    { "Soca",                 "Latin",      "x...x...x...x...", "...x..x....x..x.", "..x...x...x...x.", "x.xx.xx.x.xx.xx." },
    { "Cumbia",               "Latin",      "x...x...x...x...", "..x...x...x...x.", "x.xxx.xxx.xxx.xx", "..x...xx..x...xx" },

    { "Disco",                "Other",      "x...x...x...x...", "....x.......x...", "..x...x...x...x.", "x.x.x.x.x.x.x.x." },
    { "Nu-Disco",             "Other",      "x...x...x...x...", "....x.......x...", "x.xxx.xxx.xxx.xx", "......x....x..x." },
    { "Funk",                 "Other",      "x.x...x...x..x..", "....x..x.x..x..x", "xxxxxxxxxxxxxxxx", "...x......x...x." },
    { "Rock",                 "Other",      "x.......x.x.....", "....x.......x...", "x.x.x.x.x.x.x.x.", "x..............." },
    { "Jazz Swing",           "Other",      "x.......x.......", "....x.......x...", "x..x..x..x..x..x", "..............x." },
    { "Pop",                  "Other",      "x.......x.......", "....x.......x...", "x.x.x.x.x.x.x.x.", "................" },
    { "Random",               "Other",      "x..x...x..x..x..", "....x....x..x...", "x.xx.x.xx.x.xx.x", "..x..x.....x...x" },
};

CorePattern coreFromText (const char* text)
{
    CorePattern pattern {};
    std::copy_n (rowFromText (text).begin(), pattern.size(), pattern.begin());
    return pattern;
}
} // namespace

std::vector<GenrePatterns> PatternLibrary::createPatternLibrary()
{
    std::vector<GenrePatterns> library;

    for (const auto& [name, family, kick, snare, hihat, perc] : genreTexts)
        library.push_back ({ name, family, coreFromText (kick), coreFromText (snare), coreFromText (hihat), coreFromText (perc) });

    return library;
}

} // namespace kv5
