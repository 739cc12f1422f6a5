#include "pages/start/CommunityBanner.h"
#include "community/Endpoints.h"
#include "core/TaggedLog.h"
#include "pages/start/StartPageLook.h"
#include "ui/MinimisedWindow.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[CommunityBanner] " };

constexpr int ticksPerSecond = 30;
constexpr int slideDurationMs = 5000;
constexpr int ticksPerSlide = slideDurationMs * ticksPerSecond / 1000;
constexpr float fadePerTick = 0.08f;

constexpr int arrowWidth = 28;
constexpr int dotPitch = 14;
constexpr int dotAreaSize = 13;
constexpr int dotInset = 3;

void paintTexts (juce::Graphics& g, const CommunitySlide& slide, juce::Rectangle<float> bounds, float opacity)
{
    auto area = bounds.reduced ((float) arrowWidth, 0.0f).withTrimmedTop (12.0f).withTrimmedBottom (30.0f);
    area.removeFromTop (area.getHeight() / 2.0f - 23.0f);

    g.setColour (StartPageLook::gold.withAlpha (opacity));
    g.setFont (juce::Font (20.0f, juce::Font::bold));
    g.drawText (slide.title, area.removeFromTop (26.0f), juce::Justification::centredLeft, true);
    area.removeFromTop (4.0f);

    g.setColour (juce::Colours::lightgrey.withAlpha (opacity * 0.9f));
    g.setFont (juce::Font (13.0f));
    g.drawText (slide.subtitle, area.removeFromTop (16.0f), juce::Justification::centredLeft, true);
}
} // namespace

InitialPage::CommunityBanner::CommunityBanner()
{
    setupDefaultSlides();
    startTimerHz (ticksPerSecond);
    logLine ("Timer started at " + juce::String (ticksPerSecond) + " Hz");
}

InitialPage::CommunityBanner::~CommunityBanner()
{
    stopTimer();
}

//==============================================================================
void InitialPage::CommunityBanner::loadSlidesFromUrl (const juce::String& address)
{
    logLine ("Fetching slides from: " + address);

    fetcher.replace ([this, address] (const Worker::Job& job)
                     {
                         if (const auto fetched = fetchSlides (address, job.stopCheck()); ! fetched.isEmpty())
                             job.post ([this, fetched] { replaceSlides (fetched); });
                     });
}

void InitialPage::CommunityBanner::loadSlidesFromJson (const juce::File& file)
{
    if (const auto read = readSlides (file))
        replaceSlides (*read);
}

void InitialPage::CommunityBanner::addSlide (const Slide& slide)
{
    slides.add (slide);
    resized();
    repaint();
}

void InitialPage::CommunityBanner::clearSlides()
{
    slides.clear();
    currentIndex = targetIndex = 0;
    fadeProgress = 1.0f;
    resized();
    repaint();
}

void InitialPage::CommunityBanner::setupDefaultSlides()
{
    for (const auto& slide : builtInSlides())
        addSlide (slide);

    logLine ("Added " + juce::String (slides.size()) + " default slides");
}

void InitialPage::CommunityBanner::replaceSlides (const juce::Array<Slide>& newSlides)
{
    clearSlides();
    slides = newSlides;

    if (slides.isEmpty())
        setupDefaultSlides();

    resized();
}

//==============================================================================
void InitialPage::CommunityBanner::goToSlide (int index)
{
    if (! slides.isEmpty())
        startFadeTransition (juce::jlimit (0, slides.size() - 1, index));
}

void InitialPage::CommunityBanner::nextSlide()
{
    if (hasSeveralSlides())
        startFadeTransition ((currentIndex + 1) % slides.size());
}

void InitialPage::CommunityBanner::previousSlide()
{
    if (hasSeveralSlides())
        startFadeTransition ((currentIndex - 1 + slides.size()) % slides.size());
}

void InitialPage::CommunityBanner::startFadeTransition (int index)
{
    if (isFading() || index == currentIndex)
        return;

    targetIndex = index;
    fadeProgress = 0.0f;
}

void InitialPage::CommunityBanner::updateFadeAnimation()
{
    fadeProgress = std::min (1.0f, fadeProgress + fadePerTick);

    if (! isFading())
        currentIndex = targetIndex;
}

void InitialPage::CommunityBanner::timerCallback()
{
    if (isFading())
    {
        updateFadeAnimation();
        repaint();
    }

    if (! hovered && ! isFading() && hasSeveralSlides() && ++ticksShown >= ticksPerSlide)
    {
        ticksShown = 0;

        if (! isInMinimisedWindow (*this))
            nextSlide();
    }
}

//==============================================================================
void InitialPage::CommunityBanner::resized()
{
    auto area = getLocalBounds();
    leftArrowArea = area.removeFromLeft (arrowWidth);
    rightArrowArea = area.removeFromRight (arrowWidth);

    dotAreas.clear();

    if (hasSeveralSlides())
        for (int i = 0; i < slides.size(); ++i)
            dotAreas.add ({ (getWidth() - slides.size() * dotPitch) / 2 + i * dotPitch, getHeight() - 17, dotAreaSize, dotAreaSize });
}

void InitialPage::CommunityBanner::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat();

    {
        const juce::Graphics::ScopedSaveState unclipped (g);
        StartPageLook::clipToCard (g, bounds);

        if (isFading())
            paintSlide (g, slides[currentIndex], 1.0f - fadeProgress);

        if (! slides.isEmpty())
            paintSlide (g, slides[targetIndex], fadeProgress);
    }

    StartPageLook::outlineCard (g, bounds, hovered ? 0.8f : 0.4f, 1.5f);
    paintDots (g);

    if (hovered && hasSeveralSlides())
    {
        paintArrow (g, leftArrow, leftArrowArea);
        paintArrow (g, rightArrow, rightArrowArea);
    }
}

void InitialPage::CommunityBanner::paintSlide (juce::Graphics& g, const Slide& slide, float opacity) const
{
    const auto bounds = getLocalBounds().toFloat();
    const auto showsTexts = slide.showText || hovered;

    if (slide.image.isValid())
    {
        g.setOpacity (opacity);
        g.drawImage (slide.image, bounds, juce::RectanglePlacement::fillDestination);

        if (showsTexts)
            g.fillAll (juce::Colours::black.withAlpha (opacity * 0.5f));
    }
    else
    {
        g.fillAll (StartPageLook::card.withAlpha (opacity));
    }

    if (showsTexts)
        paintTexts (g, slide, bounds, opacity);
}

void InitialPage::CommunityBanner::paintDots (juce::Graphics& g) const
{
    for (int i = 0; i < dotAreas.size(); ++i)
    {
        if (i == targetIndex)
            g.setColour (StartPageLook::cyan);
        else
            g.setColour (i == hoveredDot ? StartPageLook::cyan.withAlpha (0.7f) : juce::Colours::grey.withAlpha (0.5f));

        g.fillEllipse (dotAreas[i].reduced (dotInset).toFloat());
    }
}

void InitialPage::CommunityBanner::paintArrow (juce::Graphics& g, Arrow arrow, juce::Rectangle<int> area) const
{
    const auto centre = area.toFloat().getCentre();
    const auto reach = 5.0f * (float) arrow;

    juce::Path chevron;
    chevron.startNewSubPath (centre.translated (-reach, -10.0f));
    chevron.lineTo (centre.translated (reach, 0.0f));
    chevron.lineTo (centre.translated (-reach, 10.0f));

    g.setColour (juce::Colours::white.withAlpha (arrow == hoveredArrow ? 0.9f : 0.5f));
    g.strokePath (chevron, juce::PathStrokeType (2.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded));
}

//==============================================================================
InitialPage::CommunityBanner::Arrow InitialPage::CommunityBanner::arrowAt (juce::Point<int> position) const
{
    if (leftArrowArea.contains (position))
        return leftArrow;

    return rightArrowArea.contains (position) ? rightArrow : noArrow;
}

int InitialPage::CommunityBanner::dotAt (juce::Point<int> position) const
{
    for (int i = 0; i < dotAreas.size(); ++i)
        if (dotAreas[i].contains (position))
            return i;

    return -1;
}

void InitialPage::CommunityBanner::mouseEnter (const juce::MouseEvent&)
{
    hovered = true;
    ticksShown = 0;
    repaint();
}

void InitialPage::CommunityBanner::mouseExit (const juce::MouseEvent&)
{
    hovered = false;
    hoveredDot = -1;
    hoveredArrow = noArrow;
    repaint();
}

void InitialPage::CommunityBanner::mouseMove (const juce::MouseEvent& event)
{
    const auto arrow = arrowAt (event.getPosition());
    const auto dot = dotAt (event.getPosition());

    if (arrow != hoveredArrow || dot != hoveredDot)
        repaint();

    hoveredArrow = arrow;
    hoveredDot = dot;
}

void InitialPage::CommunityBanner::mouseUp (const juce::MouseEvent& event)
{
    const auto position = event.getPosition();

    if (arrowAt (position) == leftArrow)
        previousSlide();
    else if (arrowAt (position) == rightArrow)
        nextSlide();
    else if (const auto dot = dotAt (position); dot >= 0)
        goToSlide (dot);
    else if (getLocalBounds().contains (position))
        activate (slides[currentIndex]);
}

void InitialPage::CommunityBanner::activate (const Slide& slide)
{
    const auto hasLink = isPlainWebLink (slide.actionUrl);

    if (! hasLink && slide.actionUrl.isNotEmpty())
        logLine ("Ignoring a link that is no plain web address: " + slide.actionUrl);

    if (slide.onClick)
        slide.onClick();
    else if (hasLink && Endpoints::isPlaceholder (slide.actionUrl))
        juce::NullCheckedInvocation::invoke (onPlaceholderClicked);
    else if (hasLink)
        openLink (slide.actionUrl);
    else if (onBannerClicked)
        onBannerClicked();
}

} // namespace kv5
