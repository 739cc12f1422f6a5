#pragma once

#include "core/Worker.h"
#include "model/SModeSegmentModel.h"

namespace kv5::smode
{

/** Drags audio out of the window: a worker writes it, and then the desktop takes the files. */
class WaveDrag
{
public:
    struct Wave
    {
        juce::String name; ///< Of the file, without its extension.
        std::shared_ptr<const juce::AudioBuffer<float>> audio;
    };

    std::function<void (const juce::StringArray& paths)> startFileDrag;

    void dragSegment (const SModeSegmentModel&, int stemIndex, int segmentIndex);
    void dragSelectedSegments (const SModeSegmentModel&);

    /** Logs the line with the path once the file is there. */
    void writeAndDragOne (const Wave&, double sampleRate, const juce::String& lineBeforePath);

private:
    void writeAndDrag (const std::vector<Wave>&, double sampleRate, std::function<void (const juce::StringArray& written)> report);

    Worker fileWorker { "S-Mode files" };
};

} // namespace kv5::smode
