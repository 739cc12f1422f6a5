#include "Scene.h"
#include "sequencer/library/PatternLibraryDialog.h"
#include "sequencer/RatchetEditorPopup.h"
#include "support/TemporaryFolder.h"

namespace
{
using kv5::DrumCategory;

void shootLibrary (Stage& stage)
{
    const TemporaryFolder folder;
    kv5::UserPatternDatabase learned (folder.getChildFile ("learned.json"));
    kv5::RhythmicPatternDatabase shipped;

    learned.learnPattern ("Night Bus_Kick", DrumCategory::Kick, kv5::rowFromText ("x..x....x.x....."), "house");
    learned.learnPattern ("Night Bus_Snare", DrumCategory::Snare, kv5::rowFromText ("....x.......x..x"), "house");
    learned.learnPattern ("Night Bus_Rim", DrumCategory::Snare, kv5::rowFromText ("..x...x...x...x."), "house", "Rimshot", true);
    learned.learnPattern ("Night Bus_Tom", DrumCategory::Tom, kv5::rowFromText (".............xxx"), "house", "Low", true);

    kv5::PatternLibraryDialog dialog (learned, shipped);
    dialog.selectPattern (1);
    stage.shoot (dialog, "pattern-library");
}

void shootRatchetEditor (Stage& stage)
{
    kv5::RatchetEditorPopup popup ({}, {}, {}, {});
    popup.setHitCount (4);
    popup.setVelocityShape (kv5::VelocityShape::Decay);
    popup.timerCallback();
    stage.shoot (popup, "ratchet-editor");
}

const Scene patternLibrary ("pattern-library", shootLibrary);
const Scene ratchetEditor ("ratchet-editor", shootRatchetEditor);
} // namespace
