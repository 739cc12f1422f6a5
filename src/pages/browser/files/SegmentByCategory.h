#pragma once

#include "ui/ProgressWindow.h"
#include "classification/CustomCategoryManager.h"
#include "pages/browser/files/FileTransfer.h"

namespace kv5
{

/** What is known of samples before any is analysed, by their full paths. */
struct KnownCategories
{
    std::map<juce::String, DrumCategory> manualCategories;
    std::unordered_map<juce::String, juce::Colour> colours;
    std::vector<CustomCategory> userCategories;
};

/** The number of files below the folder that could be sorted, those that are sorted already included. */
int countSegmentableFiles (const juce::File& root);

/** Moves the audio files below a folder into a sub-folder for each category and numbers them there: "Kicks Sample 8.wav".
    Folders with a category's name, hidden files and what was dragged into other programs are left alone. Not for the message thread.

    The report names where each moved file lies in the end, also after a cancel, which undoes nothing. A file is
    skipped when it lies in its category's folder already.
*/
TransferReport segmentByCategory (const juce::File& root, const KnownCategories& known, JobProgress& progress);

} // namespace kv5
