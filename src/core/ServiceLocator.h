#pragma once

#include "core/Juce.h"

namespace kv5
{

class AppState;
class EventBus;
class PluginPreviewService;
class ServiceRegistry;

/** Process-wide pointers for code that runs without the application object, and the page state that outlives the window. */
class ServiceLocator
{
public:
    /** Page state that survives the main window's content. Message thread only. */
    struct UIState
    {
        int currentPage = 0;
        int previousPage = 0;
        juce::String browserFolder;
        juce::String spareText;
        bool libraryMode = false;
        juce::String lastFolder;
        int lastPage = 0;
        bool hasState = false;
        bool restorePending = false;
        int restorePage = 0;
        juce::String restoreFolder;
        bool restoreLibraryMode = false;
        juce::String restoreLibraryFolder;
        bool restoreSMode = false;
        juce::File smodeSourceFile;
        int spareCount = 4;
        double spareValue = 0.0;
        double sampleRate = 44100.0;
        juce::var spareVar;
        std::vector<juce::File> smodeStemFiles;
    };

    inline static ServiceRegistry* registry_ = nullptr;
    inline static EventBus* bus_ = nullptr;
    static UIState uiState_;

    /** Set inside a plug-in host only; null means previews play through the "audio" service. */
    inline static PluginPreviewService* pluginPreviewService_ = nullptr;

    /** Set inside a plug-in host only; null means pages keep their state to themselves. */
    inline static AppState* appState_ = nullptr;
};

inline ServiceLocator::UIState ServiceLocator::uiState_;

} // namespace kv5
