#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Shows the community's web site inside the program. Loads it when it first comes on screen. */
class CommunityPage : public juce::Component
{
public:
    CommunityPage();
    ~CommunityPage() override;

    std::function<void()> onBack;

    void loadCommunityPage();
    void refresh();
    void setServerUrl (const juce::String& address);

    /** The site is visited as a guest: the account's token stays out of addresses and of the web view. */
    juce::String getAuthToken() const { return {}; }
    juce::String buildAuthenticatedUrl() const { return serverUrl_; }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void visibilityChanged() override;
    void parentHierarchyChanged() override { loadOnFirstShowing(); }
    void loadOnFirstShowing();
    void createBrowser();

    juce::Label titleLabel_ { {}, "Community Hub" };
    juce::TextButton backButton_ { "HOME" }, refreshButton_ { "Refresh" }, homeButton_ { "Home" };
    juce::Label loadingLabel_ { {}, "Loading Community Hub..." };
    std::unique_ptr<juce::WebBrowserComponent> browser_;
    juce::String serverUrl_;
    bool wasShown_ = false;
};

} // namespace kv5
