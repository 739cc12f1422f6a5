#include "community/Endpoints.h"
#include "pages/start/CommunityBanner.h"
#include "support/LoopbackServer.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace kv5
{

namespace
{
using Banner = InitialPage::CommunityBanner;

std::string smallPng()
{
    juce::MemoryOutputStream stream;
    juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::RGB, 4, 2, true), stream);
    return { static_cast<const char*> (stream.getData()), stream.getDataSize() };
}

bool waitForSlides (Banner& banner)
{
    return pumpMessagesUntil ([&] { return ! banner.isFetching(); }) && deliverPostedMessages();
}

/** Ticks until a crossfade runs, or has ended; gives up after 1000. */
int ticksUntilFading (Banner& banner, bool fading)
{
    int ticks = 0;

    for (; banner.isFading() != fading && ticks < 1000; ++ticks)
        banner.timerCallback();

    return ticks;
}
} // namespace

struct CommunityBannerTests : juce::UnitTest
{
    CommunityBannerTests() : UnitTest ("CommunityBanner", "pages") {}

    void runTest() override
    {
        beginTest ("keeps its built-in slides unless the server has usable ones");
        {
            const std::pair<const char*, int> cases[] = { { R"([{"title":"A","showText":false}])", 1 }, { R"({"slides":[{},7]})", 2 },
                                                          { R"({"slides":[]})", 4 }, { R"({"slides":"A"})", 4 }, { "<html>", 4 }, { "", 4 } };
            juce::String closedPort;

            for (const auto& row : cases)
            {
                LoopbackServer server ([&row] (const juce::String&) { return LoopbackServer::answer (row.first); });
                Banner banner;
                banner.loadSlidesFromUrl (closedPort = server.address());
                expect (waitForSlides (banner));
                expectEquals (banner.getSlides().size(), row.second, row.first);
                expect (banner.getSlides()[0].showText == (row.second != 1));
            }

            Banner banner;
            banner.loadSlidesFromUrl (closedPort);
            expect (waitForSlides (banner));
            expectEquals (banner.getSlides().size(), 4);
        }

        beginTest ("the start page asks the server for slides, whose pictures come from the web only");
        {
            const TemporaryFolder folder;
            const auto png = smallPng();
            folder.getChildFile ("local.png").replaceWithData (png.data(), png.size());

            LoopbackServer server ([&] (const juce::String& request)
                                   {
                                       const auto slides = R"([{"imageUrl":"WEB/good"}, {"imageUrl":"WEB/bad"}, {"imageUrl":"file://DISK/local.png"}])";

                                       if (request.startsWith ("GET /api/community/slides "))
                                           return LoopbackServer::answer (juce::String (slides).replace ("WEB", Endpoints::server()).replace ("DISK", folder.get().getFullPathName()).toStdString());

                                       return LoopbackServer::answer (request.startsWith ("GET /good ") ? png : "no picture");
                                   });

            expect (! Endpoints::hasServer());
            Endpoints::setServer (server.address ("/"));
            InitialPage page;
            auto& banner = *findWidgets<Banner> (page)[0];
            expect (waitForSlides (banner));
            Endpoints::setServer ({});

            expectEquals (banner.getSlides().size(), 3);
            expectEquals (banner.getSlides()[0].image.getWidth(), 4);
            expect (banner.getSlides()[1].image.isNull() && banner.getSlides()[2].image.isNull());
        }

        beginTest ("can go while the server hangs");
        {
            LoopbackServer silent ([] (const juce::String&) { return std::string(); });
            auto banner = std::make_unique<Banner>();
            banner->loadSlidesFromUrl (silent.address());
            expect (pumpMessagesUntil ([&] { return silent.getNumRequests() == 1; }));

            const auto start = juce::Time::getMillisecondCounter();
            banner = nullptr;
            expect (juce::Time::getMillisecondCounter() - start < 4000, "waited for the time limit");
            expect (deliverPostedMessages());
        }

        beginTest ("reads slides from a file, with pictures from its folder only");
        {
            const TemporaryFolder folder;
            const auto file = folder.getChildFile ("slides/slides.json");
            const auto png = smallPng();
            file.create();

            for (const auto* path : { "slides/inside.png", "outside.png" })
                folder.getChildFile (path).replaceWithData (png.data(), png.size());

            Banner banner;
            file.replaceWithText (R"([{"title":"A","image":"inside.png"}, {"image":"../outside.png"}])");
            banner.loadSlidesFromJson (file);
            expect (banner.getSlides()[0].image.isValid() && banner.getSlides()[1].image.isNull());

            for (const auto& [text, numSlides] : { std::pair ("broken", 2), std::pair ("{}", 4) })
            {
                file.replaceWithText (text);
                banner.loadSlidesFromJson (file);
                expectEquals (banner.getSlides().size(), numSlides);
            }
        }

        beginTest ("turns every five seconds, but not under the pointer, and follows arrows and dots");
        {
            Banner banner;
            banner.setSize (720, 100);
            expectEquals (ticksUntilFading (banner, true), 150);
            banner.goToSlide (3);
            expectEquals (ticksUntilFading (banner, false), 13);
            expectEquals (banner.getCurrentIndex(), 1);
            expectEquals (ticksUntilFading (banner, true), 149);
            ticksUntilFading (banner, false);

            banner.mouseEnter (mouseEventAt (banner, {}));
            expectEquals (ticksUntilFading (banner, true), 1000);

            const struct { int x, y, index; } clicks[] = { { 335, 90, 0 }, { 10, 50, 3 }, { 710, 50, 0 }, { 366, 90, 2 }, { 730, 50, 2 } };

            for (const auto& click : clicks)
            {
                banner.mouseUp (mouseEventAt (banner, { click.x, click.y }));
                ticksUntilFading (banner, false);
                expectEquals (banner.getCurrentIndex(), click.index);
            }

            banner.mouseExit (mouseEventAt (banner, {}));
            expectEquals (ticksUntilFading (banner, true), 150);
        }

        beginTest ("opens plain links to real servers only; a slide without a plain link leads to the community");
        const std::pair<const char*, juce::String> links[] { { "https://a/b?c=1&d", "https://a/b?c=1&d" }, { "https://korvane.example/donate", "no server" },
                                                              { "", "community" }, { "file:///bin/true", "community" }, { "/bin/true", "community" },
                                                              { "https://a/$(touch x)", "community" }, { "https://a/`id`", "community" },
                                                              { "https://a/\";id", "community" } };

        for (const auto& [link, expected] : links)
        {
            Banner banner;
            juce::String outcome;
            banner.openLink = [&] (const juce::String& address) { return (outcome << address).isNotEmpty(); };
            banner.onBannerClicked = [&] { outcome << "community"; };
            banner.onPlaceholderClicked = [&] { outcome << "no server"; };

            Banner::Slide slide;
            slide.actionUrl = link;
            banner.setSize (720, 100);
            banner.clearSlides();
            banner.addSlide (slide);
            banner.mouseUp (mouseEventAt (banner, { 200, 50 }));
            expectEquals (outcome, expected);
        }
    }
};

static CommunityBannerTests communityBannerTests;

} // namespace kv5
