#include "Scene.h"
#include "../../tests/support/Widgets.h"
#include "pages/start/CommunityBanner.h"
#include "pages/start/DropZoneOverlay.h"
#include "support/MessageLoop.h"

static void shootStartPage (Stage& stage)
{
    auto& root = stage.getRoot();
    auto& page = *findWidgets<kv5::InitialPage> (root)[0];
    auto& banner = *findWidgets<kv5::InitialPage::CommunityBanner> (page)[0];
    const auto targets = findWidgets<kv5::AnimatedBackdropButton> (page);

    root.switchTo (kv5::RootComponent::startPage);
    pumpMessagesUntil ([&] { return page.arePicturesLoaded(); });
    stage.shoot (root, "start-first");

    constexpr int ticksToBrightest = 79;

    for (int tick = 0; tick < ticksToBrightest; ++tick)
        page.timerCallback();

    kv5::CommunitySlide slide;
    slide.title = "SAMPLE PACK OF THE WEEK";
    slide.subtitle = "A slide with a picture";
    slide.image = kv5::PulsingBackground::findPicture();
    banner.addSlide (slide);
    banner.previousSlide();

    while (banner.isFading())
        banner.updateFadeAnimation();

    page.selectProcessMode (kv5::InitialPage::SMode);
    page.addRecentFile (juce::File ("/music/song.wav"));
    page.mouseMove (mouseEventAt (*targets[0], { 10, 10 }));
    targets[0]->mouseEnter (mouseEventAt (*targets[0], {}));
    banner.mouseEnter (mouseEventAt (banner, {}));
    stage.shoot (root, "start-hovered");

    root.setSize (2 * root.getWidth(), 2 * root.getHeight());
    stage.shoot (root, "start-large");
    root.setSize (root.getWidth() / 2, root.getHeight() / 2);

    page.setDragHighlight (true);

    for (auto* target : targets)
        target->fileDragEnter ({}, 0, 0);

    stage.shoot (root, "start-dragged");

    kv5::DropZoneOverlay overlay;
    overlay.setSize (400, 200);
    overlay.dropZoneBounds = overlay.getLocalBounds().reduced (20);
    stage.shoot (overlay, "start-overlay");
}

static const Scene startPage ("start", shootStartPage);
