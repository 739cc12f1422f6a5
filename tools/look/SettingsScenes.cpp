#include "Scene.h"
#include "../../tests/support/FakeAudioDevice.h"
#include "../../tests/support/Widgets.h"
#include "pages/settings/LearningModelPanel.h"
#include "pages/settings/MidiSettingsPanel.h"
#include "pages/settings/SettingsDialog.h"

namespace
{
using namespace kv5;

void shootLearningTabs (Stage& stage, SettingsDialog& dialog, const juce::String& name)
{
    dialog.switchTab (SettingsDialog::learningTab);

    for (int tab = 0; tab < LearningModelPanel::numSubTabs; ++tab)
    {
        findWidgets<LearningModelPanel> (dialog)[0]->switchSubTab (tab);
        stage.shoot (dialog, name + "-" + juce::String (tab));
    }
}

void teach (ml::DrumMLClassifier& classifier, ml::LabeledHitDatabase& hits)
{
    auto& categories = CustomCategoryManager::getInstance();
    const ml::HitTags tags[] = { ml::HitTag::K, ml::HitTag::S, ml::HitTag::H, ml::HitTag::T, ml::HitTag::P, ml::HitTag::C };
    juce::Random random (1);

    for (int i = 1; i <= 9; ++i)
        categories.addCategory ("Warehouse kick " + juce::String (i), 40.0f * (float) i, 62.5f * (float) i, juce::Colours::orchid, i, "W" + juce::String (i), DrumCategory::Kick);

    for (int i = 0; i < 60; ++i)
    {
        ml::LabeledHit hit;
        hit.userTags = tags[random.nextInt ((int) std::size (tags))];
        hit.fingerprint.bandEnergies = { random.nextFloat(), 0.0f, 0.0f, 0.0f, random.nextFloat(), 0.0f };
        hit.fingerprint.decayFactor = random.nextFloat();
        hits.addLabeledHit (hit);
        classifier.recordCorrectionWithTags (ml::DrumFeatures(), hit.userTags, {});
    }

    classifier.recordCustomCategoryCorrection (ml::DrumFeatures(), categories.getCategories().front().id.toString(), {});
}

void shootSettings (Stage& stage)
{
    AudioDeviceService audio;
    audio.getDeviceManager().addAudioDeviceType (std::make_unique<FakeDeviceType> (juce::StringArray ("Built-in Output", "Interface")));
    audio.initialise();

    SettingsDialog dialog (&audio);
    shootLearningTabs (stage, dialog, "settings-untaught");

    dialog.switchTab (SettingsDialog::audioTab);
    stage.shoot (dialog, "settings-audio");
    dialog.switchTab (SettingsDialog::midiTab);
    stage.shoot (dialog, "settings-midi-none");

    MidiSettingsPanel midi (&audio, [] { return juce::Array<juce::MidiDeviceInfo> { juce::MidiDeviceInfo ("Pad controller", "1"), juce::MidiDeviceInfo ("Keyboard", "2") }; });
    midi.setBounds (findWidgets<MidiSettingsPanel> (dialog)[0]->getBounds());
    stage.shoot (midi, "settings-midi-devices");
    audio.shutdown();

    // A database of its own: the program's lies beside the executable and would outlast the scene.
    const juce::TemporaryFile databaseFile;
    ml::LabeledHitDatabase hits (databaseFile.getFile());
    auto& classifier = ml::DrumMLClassifier::getInstance();
    teach (classifier, hits);

    LearningModelPanel taught (classifier, hits);
    taught.setBounds (midi.getBounds());
    dialog.addAndMakeVisible (taught);
    dialog.switchTab (SettingsDialog::numTabs);

    for (const auto tab : { LearningModelPanel::statusTab, LearningModelPanel::visualTab, LearningModelPanel::customTab })
    {
        taught.switchSubTab (tab);
        stage.shoot (dialog, "settings-taught-" + juce::String (tab));
    }

    classifier.clearTrainingData();
    CustomCategoryManager::getInstance().replaceAll ({});
}

const Scene settings ("settings", shootSettings);
} // namespace
