#include "Scene.h"
#include "core/AppAccess.h"
#include "separation/SModeService.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/Widgets.h"

namespace
{
/** Eight bars at 120 BPM: three tones that swell at their own pace, and a drum loop. */
void composeSong (kv5::SModeSegmentModel& model)
{
    const auto bar = signals::loopA();
    const std::pair<const char*, double> voices[] { { "Vocals", 700.0 }, { "Bass", 55.0 }, { "Drums", 0.0 }, { "Melody", 2200.0 } };
    model.setStemCount (4);
    model.bpm = 120.0;

    for (int stem = 0; stem < 4; ++stem)
    {
        const auto [name, hertz] = voices[stem];
        auto audio = std::make_shared<juce::AudioBuffer<float>> (1, 8 * bar.getNumSamples());

        for (int i = 0; i < audio->getNumSamples(); ++i)
        {
            const auto angle = juce::MathConstants<double>::twoPi * i / signals::sampleRate;
            const auto tone = std::sin (angle * hertz) * std::max (0.0, std::sin (angle * (0.2 + 0.6 * stem)));
            audio->setSample (0, i, hertz > 0.0 ? 0.8f * (float) tone : bar.getSample (0, i % bar.getNumSamples()));
        }

        model.getStem (stem)->name = name;
        model.getStem (stem)->audio = audio;
    }
}

void shootSModePage (Stage& stage)
{
    auto& service = *kv5::AppAccess::service<kv5::SModeService> ("smode");
    auto& page = *findWidgets<kv5::SModePage> (stage.getRoot()).front();
    const auto shoot = [&] (const char* name) { stage.shoot (stage.getRoot(), juce::String ("smode-page-") + name); };

    stage.getRoot().switchTo (kv5::RootComponent::sModePage);
    shoot ("waiting");

    composeSong (service.model);
    page.onStemsReady (service);
    const auto lanes = findWidgets<kv5::StemWaveformComponent> (page);

    for (auto* lane : lanes)
        pumpMessagesUntil ([lane] { return ! lane->getSpectralColours().empty(); });

    shoot ("fresh");

    page.gridQuickAssignStem (0, 2.0);
    page.removeSequencerLane (0);
    page.smartFill();
    page.mouseDown (mouseEventAt (page, { page.getWidth() / 3, 48 }));
    findButton (page, "LOCK").onClick();
    page.applyBpm (140.0);
    page.flashUndoStatus ("Undid: Lane shuffle");
    shoot ("arranged");

    lanes[2]->onFocusToggled (2);
    lanes[2]->onMidiLearnRequested (2, 3);
    shoot ("learning");
    service.reset();
}

const Scene sModePage ("smode-page", shootSModePage);
} // namespace
