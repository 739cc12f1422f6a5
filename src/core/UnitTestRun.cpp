#include "core/UnitTestRun.h"

namespace kv5
{

namespace
{

/** Passes on only what tells of a failure, each under the name of its test. */
class FailurePrinter : public juce::UnitTestRunner
{
public:
    explicit FailurePrinter (const std::function<void (const juce::String&)>& printLine) : print (printLine) {}

private:
    void logMessage (const juce::String& message) override
    {
        if (message.startsWith ("!!!"))
        {
            const auto* result = getResult (getNumResults() - 1);
            print (result->unitTestName + " / " + result->subcategoryName + ": " + message);
        }
    }

    const std::function<void (const juce::String&)>& print;
};

} // namespace

UnitTestOutcome runUnitTests (const juce::StringArray& namesOrCategories, const std::function<void (const juce::String&)>& print)
{
    constexpr juce::int64 sameSeedEveryRun = 1;
    juce::Array<juce::UnitTest*> tests;

    for (auto* test : juce::UnitTest::getAllTests())
        if (namesOrCategories.isEmpty() || namesOrCategories.contains (test->getName()) || namesOrCategories.contains (test->getCategory()))
            tests.add (test);

    FailurePrinter runner (print);
    runner.setAssertOnFailure (false);
    runner.runTests (tests, sameSeedEveryRun);

    UnitTestOutcome outcome;

    for (int i = 0; i < runner.getNumResults(); ++i)
        ++(runner.getResult (i)->failures > 0 ? outcome.numFailed : outcome.numPassed);

    print (juce::String (outcome.numPassed) + " passed, " + juce::String (outcome.numFailed) + " failed");
    return outcome;
}

} // namespace kv5
