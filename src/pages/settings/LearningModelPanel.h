#pragma once

#include "classification/ml/DrumMLClassifier.h"
#include "classification/ml/LabeledHitDatabase.h"
#include "core/Liveness.h"
#include "core/Worker.h"
#include "pages/settings/LearningStats.h"

namespace kv5
{

/** The settings tab that shows what the learning classifier has been taught, and retrains, exports, imports or clears it.

    It paints from copies of its own, which it renews every two seconds. Work that was started is completed when
    the panel goes meanwhile.
*/
class LearningModelPanel : public juce::Component,
                           public juce::Timer
{
public:
    using CategoryStats = kv5::CategoryStats;
    using FeaturePoint = kv5::FeaturePoint;

    enum SubTab
    {
        statusTab,
        visualTab,
        configTab,
        dataTab,
        manualTab,
        customTab,
        numSubTabs
    };

    explicit LearningModelPanel (ml::DrumMLClassifier& = ml::DrumMLClassifier::getInstance(),
                                 ml::LabeledHitDatabase& = ml::LabeledHitDatabase::getInstance());
    ~LearningModelPanel() override;

    /** Shows a message box and reports the button that closed it, 1 for the first of two. */
    std::function<void (const juce::MessageBoxOptions&, std::function<void (int)>)> showAlert;

    void switchSubTab (int tab);

    void refreshData();
    void refreshManualCount();
    void refreshCustomCategories();

    int getTotalSamples() const noexcept { return totalSamples; }
    int getManualCount() const noexcept { return manualCount; }

    //==============================================================================
    // LearningModelPanelActions.cpp
    void onForceRetrain();

    void onExport();
    void onImport();
    void exportDatabase (const juce::File& chosen);
    void importDatabase (const juce::File& source);

    /** These ask first. */
    void onClear();
    void onClearManual();
    void onClearCustom();

    //==============================================================================
    void paint (juce::Graphics&) override;
    void resized() override;
    void timerCallback() override { refreshData(); }

private:
    void addSubTabButtons();
    void addConfigControls();
    void addDataButtons();

    // LearningModelPanelActions.cpp
    void finishRetrain (bool trained, int numSamples);
    void clearTrainingData();
    void clearManualClassifications();
    void deleteCustomCategories();

    void chooseDatabaseFile (const juce::String& title, int mode, std::function<void (const juce::File&)> useFile);
    void confirm (const juce::String& title, const juce::String& message, const juce::String& yes, std::function<void()> action);
    void inform (const juce::String& title, const juce::String& message);
    void warn (const juce::String& title, const juce::String& message);

    /** For work that may have to wait for a training, as closing the dialog must not. The result arrives on the message
        thread, if the panel is still there.
    */
    void runOnClassifier (std::function<bool (ml::DrumMLClassifier&)> work, std::function<void (bool succeeded)> useResult);

    // LearningModelPanelLayout.cpp
    juce::Rectangle<int> getFrame() const;
    juce::Rectangle<int> getContentArea() const;
    void layOutConfigTab (juce::Rectangle<int> content);
    void layOutDataTab (juce::Rectangle<int> content);

    void paintStatusTab (juce::Graphics&, juce::Rectangle<int> content) const;
    void paintVisualTab (juce::Graphics&, juce::Rectangle<int> content) const;
    void paintConfigTab (juce::Graphics&, juce::Rectangle<int> content) const;
    void paintDataTab (juce::Graphics&, juce::Rectangle<int> content) const;
    void paintManualTab (juce::Graphics&, juce::Rectangle<int> content) const;
    void paintCustomTab (juce::Graphics&, juce::Rectangle<int> content) const;

    //==============================================================================
    static constexpr auto retrainButtonText = "Force Retrain Now";

    ml::DrumMLClassifier& classifier;
    ml::LabeledHitDatabase& hitDatabase;

    int currentSubTab = statusTab;
    std::array<juce::TextButton, numSubTabs> subTabButtons;

    std::vector<CategoryStats> categoryStats;
    int totalSamples = 0;
    bool modelReady = false;
    juce::String statusText;
    std::vector<FeaturePoint> featurePoints;
    int manualCount = 0;
    std::vector<CustomCategory> customCategories;

    juce::Label thresholdLabel, thresholdHint, retrainLabel, retrainHint;
    juce::ComboBox thresholdBox; ///< An item's id is its percentage.
    juce::ComboBox retrainBox;   ///< An item's id is its number of corrections.
    juce::TextButton retrainButton { retrainButtonText };
    juce::TextButton exportButton { "Export Database" }, importButton { "Import Database" };
    juce::TextButton clearButton { "Clear All Training Data" };
    juce::TextButton clearManualButton { "Clear All Manual Classifications" };
    juce::TextButton clearCustomButton { "Delete All Custom Categories" };

    std::unique_ptr<juce::FileChooser> chooser;
    Liveness liveness;
    Worker fileWorker { "LearningModelPanel" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (LearningModelPanel)
};

} // namespace kv5
