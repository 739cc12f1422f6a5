#include "audio/AudioRewrite.h"
#include "audio/AudioFormats.h"
#include "audio/AudioTags.h"
#include "core/SafeFiles.h"

#include <sys/stat.h>

namespace kv5
{

static juce::Result couldNot (const juce::String& verb, const juce::File& file)
{
    return juce::Result::fail ("Could not " + verb + " " + file.getFullPathName());
}

static std::unique_ptr<juce::AudioFormat> losslessFormatOf (const juce::File& file)
{
    if (file.hasFileExtension ("wav"))
        return std::make_unique<juce::WavAudioFormat>();

    if (file.hasFileExtension ("aif;aiff"))
        return std::make_unique<juce::AiffAudioFormat>();

    if (file.hasFileExtension ("flac"))
        return std::make_unique<juce::FlacAudioFormat>();

    return nullptr;
}

/** Where the file system has any. */
static void copyPermissions (const juce::File& from, const juce::File& to)
{
    if (struct stat status; stat (from.getFullPathName().toRawUTF8(), &status) == 0)
        chmod (to.getFullPathName().toRawUTF8(), status.st_mode & (S_IRWXU | S_IRWXG | S_IRWXO));
}

static juce::Result replaceContent (const juce::File& file, juce::InputStream& content)
{
    const auto target = resolveLinks (file); // replacing a link would cut it off from its file
    const juce::TemporaryFile temporary (target, juce::TemporaryFile::useHiddenFile);

    const auto writeTemporary = [&]
    {
        juce::FileOutputStream stream (temporary.getFile());
        copyPermissions (target, temporary.getFile());
        return stream.openedOk() && stream.writeFromInputStream (content, -1) == content.getTotalLength() && isWrittenCompletely (stream);
    };

    return target.hasWriteAccess() && writeTemporary() && temporary.overwriteTargetFileWithTemporary() ? juce::Result::ok() : couldNot ("write", file);
}

namespace
{
    /** Both are asked with the file as it is. */
    struct NewAudio
    {
        std::function<std::pair<double, int> (const juce::AudioFormatReader&)> rateAndChannels;
        std::function<bool (juce::AudioFormatWriter&, juce::AudioFormatReader&)> write;
    };
} // namespace

/** Encodes into memory first, because the writers finish a file in their destructors and report no failure there. */
static juce::Result rewrite (const juce::File& file, const NewAudio& audio)
{
    const auto format = losslessFormatOf (file);

    if (format == nullptr)
        return juce::Result::fail ("Only WAV, AIFF and FLAC files can be changed in place.");

    auto reader = openAudioFile (file);

    if (reader == nullptr || reader->lengthInSamples <= 0)
        return couldNot ("read", file);

    juce::MemoryBlock encoded;
    auto stream = std::make_unique<juce::MemoryOutputStream> (encoded, false);
    const auto [sampleRate, numChannels] = audio.rateAndChannels (*reader);
    std::unique_ptr<juce::AudioFormatWriter> writer (format->createWriterFor (stream.get(), sampleRate, (unsigned int) numChannels, (int) reader->bitsPerSample, {}, 0));

    if (writer == nullptr)
        return couldNot ("convert", file);

    stream.release(); // the writer owns it now

    if (! audio.write (*writer, *reader))
        return couldNot ("convert", file);

    writer.reset();
    reader.reset();
    carryOverTags (file, encoded);
    juce::MemoryInputStream content (encoded, false);
    return replaceContent (file, content);
}

//==============================================================================
bool canRewriteAudioFile (const juce::File& file)
{
    return losslessFormatOf (file) != nullptr;
}

juce::Result rewriteAudioFile (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate)
{
    if (audio.getNumChannels() == 0 || audio.getNumSamples() == 0 || ! (sampleRate > 0.0))
        return juce::Result::fail ("There is no audio to write to " + file.getFullPathName());

    return rewrite (file, { [&] (const auto&) { return std::pair (sampleRate, audio.getNumChannels()); },
                            [&] (auto& writer, auto&) { return writer.writeFromAudioSampleBuffer (audio, 0, audio.getNumSamples()); } });
}

juce::Result trimAudioFile (const juce::File& file, juce::Range<double> fractionsToKeep)
{
    const auto copyFrames = [fractionsToKeep] (juce::AudioFormatWriter& writer, juce::AudioFormatReader& reader)
    {
        const auto length = reader.lengthInSamples;
        const auto start = juce::jlimit<juce::int64> (0, length - 1, (juce::int64) (fractionsToKeep.getStart() * (double) length));
        const auto end = juce::jlimit<juce::int64> (start + 1, length, (juce::int64) (fractionsToKeep.getEnd() * (double) length));
        return writer.writeFromAudioReader (reader, start, end - start);
    };

    return rewrite (file, { [] (const auto& reader) { return std::pair (reader.sampleRate, (int) reader.numChannels); }, copyFrames });
}

juce::Result overwriteWithCopy (const juce::File& target, const juce::File& source)
{
    juce::FileInputStream content (source);
    return content.openedOk() ? replaceContent (target, content) : couldNot ("read", source);
}

} // namespace kv5
