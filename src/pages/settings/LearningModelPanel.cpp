#include "pages/settings/LearningModelPanel.h"
#include "core/TaggedLog.h"
#include "pages/settings/SettingsLook.h"
#include "pages/browser/markings/StoredClassifications.h"
#include "pages/browser/SampleBrowserPage.h"

#include <numeric>

namespace kv5
{

namespace
{
using namespace SettingsLook;

constexpr TaggedLog logLine { "[LearningModelPanel] " };

constexpr const char* subTabNames[] = { "Status", "Visual", "Config", "Data", "Manual", "Custom" };
constexpr int refreshIntervalMs = 2000;

const juce::Colour subTabColour { 0xff2a2a4a }, chosenSubTabColour { 0xff3a3a6a };
} // namespace

LearningModelPanel::LearningModelPanel (ml::DrumMLClassifier& classifierToShow, ml::LabeledHitDatabase& hitsToShow)
    : showAlert ([] (const auto& options, auto onClosed) { juce::AlertWindow::showAsync (options, std::move (onClosed)); }),
      classifier (classifierToShow),
      hitDatabase (hitsToShow)
{
    logLine ("=== CONSTRUCTOR START ===");

    addSubTabButtons();
    addConfigControls();
    addDataButtons();

    refreshData();
    startTimer (refreshIntervalMs);
    switchSubTab (statusTab);

    logLine ("=== CONSTRUCTOR END ===");
}

LearningModelPanel::~LearningModelPanel()
{
    stopTimer();
}

void LearningModelPanel::addSubTabButtons()
{
    for (size_t tab = 0; tab < subTabButtons.size(); ++tab)
    {
        subTabButtons[tab].setButtonText (subTabNames[tab]);
        addButton (*this, subTabButtons[tab], subTabColour, [this, tab] { switchSubTab ((int) tab); });
    }
}

void LearningModelPanel::addConfigControls()
{
    addLabel (*this, thresholdLabel, "Confidence Threshold", captionStyle);
    addLabel (*this, thresholdHint, "ML predictions below this threshold fall back to rules.", hintStyle);
    addBox (*this, thresholdBox, 0.5f, [this]
            {
                classifier.setConfidenceThreshold ((float) thresholdBox.getSelectedId() / 100.0f);
                SampleBrowserPage::followClassifier();
            });

    for (const auto percent : { 30, 50, 70, 90 })
        thresholdBox.addItem (juce::String (percent) + "%", percent);

    thresholdBox.setSelectedId (juce::roundToInt (classifier.confidenceThreshold * 100.0f), juce::dontSendNotification);

    addLabel (*this, retrainLabel, "Auto-Retrain After", captionStyle);
    addLabel (*this, retrainHint, "Model retrains automatically after this many corrections.", hintStyle);
    addBox (*this, retrainBox, 0.5f, [this] { classifier.retrainInterval = retrainBox.getSelectedId(); });

    for (const auto count : { 10, 20, 50, 100 })
        retrainBox.addItem (juce::String (count) + " corrections", count);

    retrainBox.setSelectedId (classifier.retrainInterval, juce::dontSendNotification);

    addButton (*this, retrainButton, juce::Colour (0xff3a5a3a), [this] { onForceRetrain(); });
}

void LearningModelPanel::addDataButtons()
{
    const juce::Colour harmless (0xff3a3a5a), destructive (0xff553333);

    addButton (*this, exportButton, harmless, [this] { onExport(); });
    addButton (*this, importButton, harmless, [this] { onImport(); });
    addButton (*this, clearButton, destructive, [this] { onClear(); });
    addButton (*this, clearManualButton, destructive, [this] { onClearManual(); });
    addButton (*this, clearCustomButton, destructive, [this] { onClearCustom(); });
}

void LearningModelPanel::switchSubTab (int tab)
{
    currentSubTab = tab;

    for (size_t i = 0; i < subTabButtons.size(); ++i)
        subTabButtons[i].setColour (juce::TextButton::buttonColourId, (int) i == tab ? chosenSubTabColour : subTabColour);

    const std::pair<SubTab, std::vector<juce::Component*>> controlsOfTabs[] = {
        { configTab, { &thresholdLabel, &thresholdBox, &thresholdHint, &retrainLabel, &retrainBox, &retrainHint, &retrainButton } },
        { dataTab, { &exportButton, &importButton, &clearButton } },
        { manualTab, { &clearManualButton } },
        { customTab, { &clearCustomButton } }
    };

    for (const auto& [owner, controls] : controlsOfTabs)
        for (auto* control : controls)
            control->setVisible (owner == tab);

    if (tab == manualTab)
        refreshManualCount();
    else if (tab == customTab)
        refreshCustomCategories();

    repaint();
}

void LearningModelPanel::refreshData()
{
    try
    {
        const auto counts = classifier.getCountsByTag();
        categoryStats = summariseTraining (counts, classifier.getCountsByCustomCategory(), CustomCategoryManager::getInstance().getCategories());
        totalSamples = std::accumulate (counts.begin(), counts.end(), 0, [] (int sum, const auto& entry) { return sum + entry.second; });
        modelReady = classifier.isMLReady();
        statusText = modelReady ? "ML Active (Gradient Boosting)" : classifier.getStatusString();
        featurePoints = projectHits (hitDatabase.getAllHits());
    }
    catch (...)
    {
        logLine ("Exception in refreshData");
    }

    repaint();
}

void LearningModelPanel::refreshManualCount()
{
    manualCount = (int) StoredClassifications::load().samples.size();
    logLine ("Manual classifications: " + juce::String (manualCount));
    repaint();
}

void LearningModelPanel::refreshCustomCategories()
{
    customCategories = CustomCategoryManager::getInstance().getCategories();
    logLine ("Custom categories: " + juce::String (customCategories.size()));
    resized();
    repaint();
}

} // namespace kv5
