#include "community/CommunityPage.h"
#include "community/CommunityLook.h"
#include "community/Endpoints.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
namespace look = communityLook;

constexpr TaggedLog logLine { "[CommunityPage] " };
constexpr int loadingLabelMs = 2000;
} // namespace

CommunityPage::CommunityPage() : serverUrl_ (Endpoints::communityPage())
{
    logLine ("=== CONSTRUCTOR START ===");

    look::style (titleLabel_, { 18.0f, juce::Font::bold }, look::gold);
    look::style (backButton_, look::face, look::white);
    look::style (refreshButton_, look::face, look::cyan);
    look::style (homeButton_, look::face, look::cyan);
    look::style (loadingLabel_, juce::Font (14.0f), juce::Colours::grey, juce::Justification::centred);

    backButton_.onClick = [this]
    {
        logLine ("Back button clicked");
        juce::NullCheckedInvocation::invoke (onBack);
    };
    refreshButton_.onClick = [this]
    {
        logLine ("Refresh button clicked");
        refresh();
    };
    homeButton_.onClick = [this]
    {
        logLine ("Home button clicked");
        loadCommunityPage();
    };

    for (auto* child : std::initializer_list<Component*> { &titleLabel_, &backButton_, &refreshButton_, &homeButton_, &loadingLabel_ })
        addAndMakeVisible (child);

   #if ! JUCE_LINUX // there the view is a process of its own, which is started only for those who come here
    createBrowser();
   #endif

    logLine ("=== CONSTRUCTOR END ===");
}

CommunityPage::~CommunityPage()
{
    logLine ("=== DESTRUCTOR ===");
}

void CommunityPage::createBrowser()
{
    browser_ = std::make_unique<juce::WebBrowserComponent>();
    addAndMakeVisible (*browser_);
    resized();
    logLine ("WebBrowserComponent created successfully");
}

void CommunityPage::visibilityChanged()
{
    // On Linux the view is a window of its own, which would stay on top of the other pages.
    if (browser_ != nullptr && isVisible())
        addAndMakeVisible (*browser_);
    else if (browser_ != nullptr)
        removeChildComponent (browser_.get());

    loadOnFirstShowing();
}

void CommunityPage::loadOnFirstShowing()
{
    if (! isShowing() || std::exchange (wasShown_, true))
        return;

    if (browser_ == nullptr)
        createBrowser();

    loadCommunityPage();
}

void CommunityPage::loadCommunityPage()
{
    logLine ("=== loadCommunityPage START ===");
    logLine ("  serverUrl: " + serverUrl_);

    if (browser_ != nullptr)
    {
        loadingLabel_.setVisible (true);
        logLine ("  Loading URL: " + buildAuthenticatedUrl());
        browser_->goToURL (buildAuthenticatedUrl());

        juce::Timer::callAfterDelay (loadingLabelMs, [label = SafePointer<juce::Label> (&loadingLabel_)]
                                     {
                                         if (auto* stillThere = label.getComponent())
                                             stillThere->setVisible (false);
                                     });
    }
    else
    {
        logLine ("ERROR: browser_ is null!");
    }

    logLine ("=== loadCommunityPage END ===");
}

void CommunityPage::refresh()
{
    logLine ("refresh() called");

    if (browser_ != nullptr)
        browser_->refresh();
}

void CommunityPage::setServerUrl (const juce::String& address)
{
    logLine ("setServerUrl: " + address);
    serverUrl_ = address;
}

void CommunityPage::paint (juce::Graphics& g)
{
    look::paintPage (g, getLocalBounds());
}

void CommunityPage::resized()
{
    auto area = getLocalBounds();
    auto header = look::takeHeader (area);

    backButton_.setBounds (header.removeFromLeft (80));
    header.removeFromLeft (12);
    refreshButton_.setBounds (header.removeFromRight (80));
    header.removeFromRight (8);
    homeButton_.setBounds (header.removeFromRight (80));
    header.removeFromRight (12);
    titleLabel_.setBounds (header);

    area.reduce (4, 4);
    loadingLabel_.setBounds (area.withSizeKeepingCentre (300, 30));

    if (browser_ != nullptr)
        browser_->setBounds (area);
}

} // namespace kv5
