#pragma once

#include "core/WebLink.h"
#include "core/Worker.h"
#include "pages/start/CommunitySlides.h"
#include "pages/start/InitialPage.h"

namespace kv5
{

/** Shows the community's slides one after another and opens the link of the one that is clicked. */
class InitialPage::CommunityBanner : public juce::Component,
                                     public juce::Timer
{
public:
    using Slide = CommunitySlide;

    /** Starts with the built-in slides. */
    CommunityBanner();
    ~CommunityBanner() override;

    /** For a click on a slide that has neither an action nor a link. */
    std::function<void()> onBannerClicked;

    /** For a click on a slide whose link names no real server. */
    std::function<void()> onPlaceholderClicked;
    std::function<bool (const juce::String&)> openLink = openWebLink;

    /** Returns at once. The slides are replaced only if usable ones arrive. */
    void loadSlidesFromUrl (const juce::String& address);
    void loadSlidesFromJson (const juce::File& file);
    bool isFetching() const { return fetcher.isBusy(); }

    void addSlide (const Slide& slide);
    void clearSlides();
    const juce::Array<Slide>& getSlides() const noexcept { return slides; }

    /** During a crossfade, the slide that fades out. */
    int getCurrentIndex() const noexcept { return currentIndex; }
    bool isFading() const noexcept { return fadeProgress < 1.0f; }

    /** These do nothing during a crossfade. */
    void goToSlide (int index);
    void nextSlide();
    void previousSlide();
    void startFadeTransition (int index);

    void updateFadeAnimation();

    void paint (juce::Graphics&) override;
    void resized() override;
    void timerCallback() override;

    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    enum Arrow
    {
        leftArrow = -1,
        noArrow = 0,
        rightArrow = 1
    };

    void setupDefaultSlides();
    void replaceSlides (const juce::Array<Slide>& newSlides);
    void activate (const Slide& slide);
    bool hasSeveralSlides() const noexcept { return slides.size() > 1; }

    Arrow arrowAt (juce::Point<int> position) const;

    /** -1 for none. */
    int dotAt (juce::Point<int> position) const;

    void paintSlide (juce::Graphics&, const Slide& slide, float opacity) const;
    void paintDots (juce::Graphics&) const;
    void paintArrow (juce::Graphics&, Arrow arrow, juce::Rectangle<int> area) const;

    juce::Array<Slide> slides;
    int currentIndex = 0;
    int targetIndex = 0; ///< The current one unless a crossfade runs.
    float fadeProgress = 1.0f;
    int ticksShown = 0;

    bool hovered = false;
    int hoveredDot = -1;
    Arrow hoveredArrow = noArrow;
    juce::Rectangle<int> leftArrowArea, rightArrowArea;
    juce::Array<juce::Rectangle<int>> dotAreas;

    Worker fetcher { "CommunityBanner" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (CommunityBanner)
};

} // namespace kv5
