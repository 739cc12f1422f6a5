#pragma once

#include "patterns/StepPattern.h"

namespace kv5
{

/** The keys that genres have in pattern files. */
inline const std::vector<std::string> AVAILABLE_GENRES {
    "afrobeats", "bachata", "boom_bap", "cumbia", "dancehall", "disco", "dnb", "electronic", "funk", "hip_hop", "house", "jazz",
    "latin", "merengue", "moombahton", "other", "pop", "reggaeton", "rock", "salsa", "soca", "techno", "trap", "uk_drill", "world",
};

} // namespace kv5

/** Example rows of one bar, named by role and rhythmic type. The length of a row is its grid. */
namespace kv5::SamplePatterns
{

namespace BOOM_BAP
{
    inline const StepRow KICK_FOUNDATION_0     = rowFromText ("x...x...x.x.x.x.");
    inline const StepRow KICK_FOUNDATION_1     = rowFromText ("x..x..x..x..");
    inline const StepRow KICK_FOUNDATION_2     = rowFromText ("x....xx.....x....xx.....");
    inline const StepRow KICK_SYNCOPATED_0     = rowFromText ("x..x...x..x..x..");
    inline const StepRow KICK_SYNCOPATED_1     = rowFromText ("x....x..x...");
    inline const StepRow KICK_SYNCOPATED_2     = rowFromText ("x.....x.......x.....x..x........");
    inline const StepRow SNARE_BACKBEAT_0      = rowFromText ("....x.......x...");
    inline const StepRow SNARE_BACKBEAT_1      = rowFromText ("....x..x....x.x.");
    inline const StepRow SNARE_BACKBEAT_2      = rowFromText ("...x.....x..");
    inline const StepRow SNARE_SYNCOPATED_0    = rowFromText ("....x..x.x....x.");
    inline const StepRow SNARE_SYNCOPATED_1    = rowFromText ("...x.x..x..x");
    inline const StepRow SNARE_SYNCOPATED_2    = rowFromText ("....x......x..x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_0  = rowFromText ("x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_1  = rowFromText ("x.xx.xx.xx.x");
    inline const StepRow HIHAT_STRAIGHT_8TH_2  = rowFromText ("x.x.x.x.x.x.x..x");
    inline const StepRow HIHAT_STRAIGHT_16TH_0 = rowFromText ("xxxxxxxxxxxxxxxx");
    inline const StepRow HIHAT_STRAIGHT_16TH_1 = rowFromText ("x.xx.xx.xx.xx.xx.xx.xx.x");
    inline const StepRow PERC_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_1     = rowFromText ("x.....x..x..");
    inline const StepRow PERC_FOUNDATION_2     = rowFromText ("....x...x...x...");
    inline const StepRow PERC_SYNCOPATED_0     = rowFromText ("...x..x....x..x.");
    inline const StepRow PERC_SYNCOPATED_1     = rowFromText ("..x..x.....x");
    inline const StepRow PERC_SYNCOPATED_2     = rowFromText ("......x.......x.......x...x.....");
} // namespace BOOM_BAP

namespace DISCO
{
    inline const StepRow KICK_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow KICK_FOUNDATION_1     = rowFromText ("x..x..x..x..");
    inline const StepRow KICK_FOUNDATION_2     = rowFromText ("x.......x.......x.......x.......");
    inline const StepRow KICK_SYNCOPATED_0     = rowFromText ("x...x..xx...x.x.");
    inline const StepRow KICK_SYNCOPATED_1     = rowFromText ("x..x.xx..x.x");
    inline const StepRow KICK_SYNCOPATED_2     = rowFromText ("x..xx...x..xx..x");
    inline const StepRow SNARE_BACKBEAT_0      = rowFromText ("....x.......x...");
    inline const StepRow SNARE_BACKBEAT_1      = rowFromText ("...x.....x..");
    inline const StepRow SNARE_BACKBEAT_2      = rowFromText ("....x.......x..x");
    inline const StepRow SNARE_SYNCOPATED_0    = rowFromText ("....x..x..x...x.");
    inline const StepRow SNARE_SYNCOPATED_1    = rowFromText ("x.x..x..x..x..x..x..x..x..x..x..x..x..x..x..x..x");
    inline const StepRow SNARE_SYNCOPATED_2    = rowFromText ("...x.x...x.x");
    inline const StepRow HIHAT_STRAIGHT_8TH_0  = rowFromText ("x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_1  = rowFromText ("x...x...x...x...x...x...x...x...");
    inline const StepRow HIHAT_STRAIGHT_8TH_2  = rowFromText ("x.xx.xx.xx.x");
    inline const StepRow PERC_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_1     = rowFromText ("x..x..x..x.x");
    inline const StepRow PERC_FOUNDATION_2     = rowFromText ("x.....x.....x.....x.....");
    inline const StepRow PERC_SYNCOPATED_0     = rowFromText ("..x...x...x...x.");
    inline const StepRow PERC_SYNCOPATED_1     = rowFromText ("..xx..x...xx..x.");
    inline const StepRow PERC_SYNCOPATED_2     = rowFromText ("..x..x..x..x");
} // namespace DISCO

namespace DNB
{
    inline const StepRow KICK_FOUNDATION_0     = rowFromText ("x.........x.....");
    inline const StepRow KICK_FOUNDATION_1     = rowFromText ("x.......x...");
    inline const StepRow KICK_FOUNDATION_2     = rowFromText ("x...................x...........");
    inline const StepRow KICK_SYNCOPATED_0     = rowFromText ("x.x.......xx....");
    inline const StepRow KICK_SYNCOPATED_1     = rowFromText ("x.x.....x..x");
    inline const StepRow KICK_SYNCOPATED_2     = rowFromText ("x.....x...x..x..");
    inline const StepRow SNARE_BACKBEAT_0      = rowFromText ("....x.......x...");
    inline const StepRow SNARE_BACKBEAT_1      = rowFromText ("...x.....x..");
    inline const StepRow SNARE_BACKBEAT_2      = rowFromText ("........x...............x.......");
    inline const StepRow SNARE_SYNCOPATED_0    = rowFromText ("....x..x.x..x..x");
    inline const StepRow SNARE_SYNCOPATED_1    = rowFromText ("...x.x.x.x..");
    inline const StepRow SNARE_SYNCOPATED_2    = rowFromText (".x..x..x.x....x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_0  = rowFromText ("x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_1  = rowFromText ("x..x..x..x..x..x..x..x..");
    inline const StepRow HIHAT_STRAIGHT_8TH_2  = rowFromText ("x.x.x.x.x.x.x.xx");
    inline const StepRow HIHAT_STRAIGHT_16TH_0 = rowFromText ("xxxxxxxxxxxxxxxx");
    inline const StepRow PERC_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_1     = rowFromText ("x..x..x..x..");
    inline const StepRow PERC_FOUNDATION_2     = rowFromText ("x.......x.......x.......x.......");
    inline const StepRow PERC_SYNCOPATED_0     = rowFromText (".......x.x.....x");
    inline const StepRow PERC_SYNCOPATED_1     = rowFromText (".....x.x...x");
    inline const StepRow PERC_SYNCOPATED_2     = rowFromText ("...x.......x..x.");
} // namespace DNB

namespace ELECTRONIC
{
    inline const StepRow KICK_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow KICK_FOUNDATION_1     = rowFromText ("x..x..x..x..");
    inline const StepRow KICK_FOUNDATION_2     = rowFromText ("x...x...x...x.x.");
    inline const StepRow KICK_SYNCOPATED_0     = rowFromText ("x.....x...x..x..");
    inline const StepRow KICK_SYNCOPATED_1     = rowFromText ("x....x..x..x");
    inline const StepRow KICK_SYNCOPATED_2     = rowFromText ("x.......x.......x.x.x.x.x.x.x.x.");
    inline const StepRow SNARE_BACKBEAT_0      = rowFromText ("....x.......x...");
    inline const StepRow SNARE_BACKBEAT_1      = rowFromText ("...x.....x..");
    inline const StepRow SNARE_BACKBEAT_2      = rowFromText ("......x...........x.....");
    inline const StepRow SNARE_SYNCOPATED_0    = rowFromText ("...x..x....x..x.");
    inline const StepRow SNARE_SYNCOPATED_1    = rowFromText ("..x..x...x.x");
    inline const StepRow SNARE_SYNCOPATED_2    = rowFromText ("........x.....x.....x.......x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_0  = rowFromText ("x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_1  = rowFromText ("x.xx.xx.xx.x");
    inline const StepRow HIHAT_STRAIGHT_8TH_2  = rowFromText ("x...x...x...x...x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_1     = rowFromText ("x.....x..x..");
    inline const StepRow PERC_FOUNDATION_2     = rowFromText ("x...x...x.....x.");
    inline const StepRow PERC_SYNCOPATED_0     = rowFromText ("...x..x..x....x.");
    inline const StepRow PERC_SYNCOPATED_1     = rowFromText ("..x..x..x..x");
    inline const StepRow PERC_SYNCOPATED_2     = rowFromText ("......x.....x.....x.........x...");
} // namespace ELECTRONIC

namespace FUNK
{
    inline const StepRow KICK_FOUNDATION_0     = rowFromText ("x.......x.x.....");
    inline const StepRow KICK_FOUNDATION_1     = rowFromText ("x.....x.x...");
    inline const StepRow KICK_FOUNDATION_2     = rowFromText ("x.x.....x.......");
    inline const StepRow KICK_SYNCOPATED_0     = rowFromText ("x.x...x...x..x..");
    inline const StepRow KICK_SYNCOPATED_1     = rowFromText ("x.x..x..x...");
    inline const StepRow KICK_SYNCOPATED_2     = rowFromText ("x..x..xx..x.....");
    inline const StepRow SNARE_BACKBEAT_0      = rowFromText ("....x.......x...");
    inline const StepRow SNARE_BACKBEAT_1      = rowFromText ("...x.....x.x");
    inline const StepRow SNARE_BACKBEAT_2      = rowFromText ("........x.....x.........x.......");
    inline const StepRow SNARE_SYNCOPATED_0    = rowFromText ("....x..x.x.xx..x");
    inline const StepRow SNARE_SYNCOPATED_1    = rowFromText ("...x.x.x.x..");
    inline const StepRow SNARE_SYNCOPATED_2    = rowFromText ("xx.x.x..........");
    inline const StepRow HIHAT_STRAIGHT_8TH_0  = rowFromText ("x.x.x.x.x.x.x.x.x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_1  = rowFromText ("x.x.x.x.x.x.x.x.");
    inline const StepRow HIHAT_STRAIGHT_8TH_2  = rowFromText ("x.xx.xx.xx.x");
    inline const StepRow HIHAT_STRAIGHT_16TH_0 = rowFromText ("xxxxxxxxxxxxxxxx");
    inline const StepRow HIHAT_STRAIGHT_16TH_1 = rowFromText ("xxxxxxxxxxxxxxxxxxxxxxxx");
    inline const StepRow HIHAT_STRAIGHT_16TH_2 = rowFromText ("xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx");
    inline const StepRow PERC_FOUNDATION_0     = rowFromText ("x...x...x...x...");
    inline const StepRow PERC_FOUNDATION_1     = rowFromText ("x..x..x..x..");
    inline const StepRow PERC_FOUNDATION_2     = rowFromText ("x...x...x.x.x...");
    inline const StepRow PERC_SYNCOPATED_0     = rowFromText ("..xx..x...xx..x.");
    inline const StepRow PERC_SYNCOPATED_1     = rowFromText ("..x.xx..x.xx");
    inline const StepRow PERC_SYNCOPATED_2     = rowFromText ("...x..x...x...x.");
} // namespace FUNK

} // namespace kv5::SamplePatterns
