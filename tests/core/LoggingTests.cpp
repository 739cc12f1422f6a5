#include "core/DataPaths.h"
#include "core/DebugConsole.h"
#include "core/MultiLogger.h"
#include "core/RelayLogger.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"

using namespace kv5;

struct LoggingTests : juce::UnitTest
{
    LoggingTests() : UnitTest ("Logging", "core") {}

    void runTest() override
    {
        beginTest ("a logger can be replaced and destroyed while others log without pause");
        {
            RelayLogger relay;
            std::atomic<bool> stop { false };
            std::atomic<int> sent { 0 };
            std::vector<std::thread> talkers;
            int received = 0;

            auto startLog = std::make_unique<std::atomic<int>> (0);
            relay.setTarget ([&startLog] (const auto&) { ++*startLog; });

            for (int i = 0; i < 4; ++i)
                talkers.emplace_back (
                    [&]
                    {
                        while (! stop)
                        {
                            relay.logMessage ("line");
                            ++sent;
                        }
                    });

            for (int i = 0; i < 100; ++i)
            {
                auto next = std::make_unique<std::atomic<int>> (0);
                relay.setTarget ([log = next.get()] (const auto&) { ++*log; });
                received += *startLog;
                startLog = std::move (next);
            }

            stop = true;

            for (auto& talker : talkers)
                talker.join();

            expectEquals (received + *startLog, sent.load());
        }

        beginTest ("where the working folder takes no log, start and window share one elsewhere, emptied at each start");
        {
            const TemporaryFolder folder;
            folder.getChildFile ("logs").create(); // a file in the folder's place stops even the administrator
            const auto workingFolder = juce::File::getCurrentWorkingDirectory();
            folder.get().setAsCurrentWorkingDirectory();

            MultiLogger::beginConsoleLog ("first start");
            MultiLogger::beginConsoleLog ("second start");
            const auto file = MultiLogger::consoleLogFile (false);
            workingFolder.setAsCurrentWorkingDirectory();

            expect (file.isAChildOf (DataPaths::getUserDataDirectory()));
            expect (file.loadFileAsString().contains ("second start") && ! file.loadFileAsString().contains ("first start"));
        }

        beginTest ("every line reaches the file and the console, which keeps the newest");
        {
            const TemporaryFolder folder;
            const auto file = folder.getChildFile ("logs/kv5_console.log");
            file.create();
            file.replaceWithText ("early line\n");

            DebugConsole console;
            const auto& shown = console.getDocument();
            MultiLogger logger (console, file);

            const auto logLines = [&] (int first, int last)
            {
                for (int i = first; i <= last; ++i)
                    logger.logMessage ("line " + juce::String (i));

                expect (pumpMessagesUntil ([&] { return shown.getAllContent().endsWith ("line " + juce::String (last) + "\n"); }));
            };

            logLines (1, 1200);
            logLines (1201, 1205);
            expectEquals (shown.getNumLines(), 800 + 5);
            expectEquals (shown.getLine (0), juce::String ("line 402\n"));

            const auto written = juce::StringArray::fromLines (file.loadFileAsString());
            expectEquals (written[0], juce::String ("early line"));
            expect (written.contains ("line 1") && written.contains ("line 1205"));

            console.performMenuItem (DebugConsole::clearText);
            expectEquals (shown.getNumCharacters(), 0);
        }
    }
};

static LoggingTests loggingTests;
