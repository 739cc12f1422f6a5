#include "audio/AudioFormats.h"
#include "audio/Decoders.h"

namespace kv5
{

namespace
{

constexpr unsigned int maxChannels = 64; // ambisonics of the seventh order
constexpr double lowestRate = 1000.0;    // below any sound's; resampling from a damaged one would fill the memory
constexpr auto wavName = "WAV file", aiffName = "AIFF file";

bool hasPossibleFormat (const juce::AudioFormatReader& reader)
{
    return reader.numChannels >= 1 && reader.numChannels <= maxChannels && reader.lengthInSamples >= 0
        && reader.sampleRate >= lowestRate && reader.sampleRate <= std::numeric_limits<int>::max();
}

/** Owns a decoder and its stream, and asks the decoder for nothing beyond its length. */
class BoundedReader final : public juce::AudioFormatReader
{
public:
    BoundedReader (juce::InputStream* streamToOwn, decoders::Reader decoderToOwn, const juce::String& nameOfFormat)
        : AudioFormatReader (streamToOwn, nameOfFormat), decoder (std::move (decoderToOwn))
    {
        sampleRate = decoder->sampleRate;
        bitsPerSample = decoder->bitsPerSample;
        lengthInSamples = decoder->lengthInSamples;
        numChannels = decoder->numChannels;
        usesFloatingPointData = decoder->usesFloatingPointData;
    }

    bool readSamples (int* const* channels, int numWanted, int offset, juce::int64 firstFrame, int numFrames) override
    {
        const auto numInside = (int) juce::jlimit<juce::int64> (0, numFrames, decoder->lengthInSamples - firstFrame);

        for (int channel = 0; channel < numWanted; ++channel)
            if (channels[channel] != nullptr)
                std::fill_n (channels[channel] + offset + numInside, numFrames - numInside, 0);

        if (numInside == 0 || decoder->readSamples (channels, numWanted, offset, firstFrame, numInside))
            return true;

        // After a failure the framework takes whole numbers for floats: what was read would be noise far beyond full scale.
        for (int channel = 0; channel < numWanted && ! usesFloatingPointData; ++channel)
            if (channels[channel] != nullptr)
                std::fill_n (channels[channel] + offset, numInside, 0);

        return false;
    }

private:
    const decoders::Reader decoder;
};

/** One of the decoders as a format that only reads. */
class CheckedFormat final : public juce::AudioFormat
{
public:
    using Open = decoders::Reader (*) (juce::InputStream&);

    CheckedFormat (const juce::String& name, const juce::StringArray& extensions, Open openToUse)
        : AudioFormat (name, extensions), open (openToUse)
    {
    }

    juce::AudioFormatReader* createReaderFor (juce::InputStream* stream, bool deleteStreamIfOpeningFails) override
    {
        if (stream == nullptr)
            return nullptr;

        if (auto decoder = open (*stream); decoder != nullptr && hasPossibleFormat (*decoder))
            return new BoundedReader (stream, std::move (decoder), getFormatName());

        if (deleteStreamIfOpeningFails)
            delete stream;

        return nullptr;
    }

    using AudioFormat::createWriterFor;
#if JUCE_VERSION >= 0x80009
    std::unique_ptr<juce::AudioFormatWriter> createWriterFor (std::unique_ptr<juce::OutputStream>&, const juce::AudioFormatWriterOptions&) override { return nullptr; }
#else
    juce::AudioFormatWriter* createWriterFor (juce::OutputStream*, double, unsigned int, int, const juce::StringPairArray&, int) override { return nullptr; }
#endif
    juce::Array<int> getPossibleSampleRates() override { return {}; }
    juce::Array<int> getPossibleBitDepths() override { return {}; }
    bool canDoStereo() override { return true; }
    bool canDoMono() override { return true; }

private:
    const Open open;
};

} // namespace

std::unique_ptr<juce::AudioFormatReader> openAudioFile (const juce::File& file)
{
    juce::AudioFormatManager formats;
    registerAudioFormats (formats);
    return std::unique_ptr<juce::AudioFormatReader> (formats.createReaderFor (file));
}

bool isUncompressed (const juce::AudioFormatReader& reader)
{
    return reader.getFormatName() == wavName || reader.getFormatName() == aiffName;
}

void registerAudioFormats (juce::AudioFormatManager& manager)
{
    const auto add = [&manager] (const char* name, const juce::StringArray& extensions, CheckedFormat::Open open)
    {
        manager.registerFormat (new CheckedFormat (name, extensions, open), false);
    };

    // Such files often have each other's name or that of an MP3, whose decoder would find noise in them: these come first.
    const juce::StringArray uncompressed { ".wav", ".bwf", ".aiff", ".aif", ".mp3" };
    add (wavName, uncompressed, decoders::openWav);
    add (aiffName, uncompressed, decoders::openAiff);
    add ("Ogg-Vorbis file", { ".ogg" }, decoders::openOgg);

#if JUCE_MAC
    add ("CoreAudio supported file", juce::CoreAudioFormat().getFileExtensions(), decoders::openWithSystem);
#else
    add ("FLAC file", { ".flac" }, decoders::openFlac);
    add ("MP3 file", { ".mp3" }, decoders::openMp3);
#endif
}

} // namespace kv5
