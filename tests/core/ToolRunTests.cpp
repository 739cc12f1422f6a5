#include "core/ToolRun.h"

namespace kv5
{

struct ToolRunTests : juce::UnitTest
{
    ToolRunTests() : UnitTest ("ToolRun", "core") {}

    void runTest() override
    {
        beginTest ("hands back output and errors, however long");
        const auto run = runTool ("sh", { "-c", "seq 100000; echo failed >&2" }, 10000);
        expect (run.outcome == ToolRun::Outcome::finished);
        expect (run.output.startsWith ("1\n2\n") && run.output.endsWith ("\n100000\nfailed\n"));

        beginTest ("a missing tool is not started");
        expect (runTool ("/no/such/tool", {}, 10000).outcome == ToolRun::Outcome::notStarted);

        beginTest ("a tool that hangs, with its output open or closed, is given up");
        for (const auto* script : { "echo partial; sleep 60; :", "exec >&- 2>&-; sleep 60; :" })
        {
            const auto hung = runTool ("sh", { "-c", script }, 50);
            expect (hung.outcome == ToolRun::Outcome::timedOut && hung.output.isEmpty(), script);
        }
    }
};

static ToolRunTests toolRunTests;

} // namespace kv5
