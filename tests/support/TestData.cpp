#include "support/TestData.h"

juce::File testData (const juce::String& relativePath)
{
    return juce::File (KORVANE_TEST_DATA).getChildFile (relativePath);
}
