#include "community/UpdateDialog.h"
#include "support/CommunityFixture.h"
#include "support/RecordedLog.h"
#include "support/Widgets.h"

namespace kv5
{

struct UpdateCheckTests : juce::UnitTest
{
    UpdateCheckTests() : UnitTest ("UpdateCheck", "community") {}

    void runTest() override
    {
        beginTest ("only a newer version is an update");
        UpdateCheckService::UpdateInfo running;
        running.currentVersion = "1.4.1";

        const std::pair<juce::String, bool> versions[] { { "1.4.1", false }, { "1.4.2", true }, { "1.5", true }, { "1.10.0", true }, { "2.0.0-beta", true },
                                                         { "v9.0.0", false }, { "1.4.1.9", false }, { "1.3.99", false }, { "", true },
                                                         { "4294967297000000000000.0", true } };

        for (const auto& [version, isNewer] : versions)
            expect (UpdateCheckService::parseResponse (R"({"update_available": true, "latest_version": )" + version.quoted() + "}", running).updateAvailable == isNewer, version);

        beginTest ("only the server's word makes a version the newest");

        for (const juce::String body : { R"({"update_available": false, "latest_version": "9"})", R"({"error": "down"})", "<html>", "[1]", "" })
        {
            const auto info = UpdateCheckService::parseResponse (body, running);
            expect (! info.updateAvailable && info.wasAnswered == body.contains ("update_available"), body);
        }

        beginTest ("announces what the server says, on the message thread");
        CommunityFixture fixture;
        juce::var notice;
        fixture.bus.subscribe ("update.available", [&] (const juce::var& payload) { notice = payload; });
        {
            UpdateCheckService updates (fixture.bus);
            updates.timerCallback();
            expect (pumpMessagesUntil ([&] { return ! notice.isVoid(); }));
            expectEquals (fixture.server.getRequests()[0], juce::String ("GET /api/update/check?current_version=" KORVANE_VERSION "&product=korvane"));
            expect (notice["version"] == "99.0.0" && notice["changes"] == "Faster slicing\nMore patterns" && notice["releaseDate"] == "2030-01-01");
            expect (notice["downloadUrl"].toString().toStdString() == updates.getUpdateInfo().downloadUrl && updates.getUpdateInfo().updateAvailable);
        }

        beginTest ("nothing is announced after quitting, be the answer on its way or the server hanging");
        notice = juce::var();
        {
            const RecordedLog log;
            UpdateCheckService updates (fixture.bus);
            updates.timerCallback();

            while (log.count ("performCheck END") == 0)
                std::this_thread::yield();
        }
        {
            fixture.server.answerWith ({}, {});
            UpdateCheckService updates (fixture.bus);
            updates.timerCallback();
            expect (pumpMessagesUntil ([&] { return fixture.server.getRequests().size() == 3; }));
            expectLessThan (secondsFor ([&] { updates.shutdown(); }), 4.0);
        }
        expect (deliverPostedMessages() && notice.isVoid());

        beginTest ("the dialog may be deleted by its own callback");
        auto dialog = std::make_unique<UpdateDialog> (running);
        std::string answered;
        dialog->onLater = [&, version = std::string (100, '1')] { dialog.reset(), answered = version; };
        findButton (*dialog, "Later").triggerClick();
        expect (pumpMessagesUntil ([&] { return answered.size() == 100; }));
    }
};

static UpdateCheckTests updateCheckTests;

} // namespace kv5
