#include "audio/AudioFormats.h"
#include "support/BrowserFixture.h"
#include "support/FullDisk.h"

namespace kv5
{

struct SampleBrowserEditTests : juce::UnitTest
{
    SampleBrowserEditTests() : UnitTest ("SampleBrowserEdits", "pages") {}

    /** Frame n has the 16-bit value first + n. */
    static juce::AudioBuffer<float> ramp (int numFrames = 1000, int first = 0)
    {
        juce::AudioBuffer<float> audio (1, numFrames);

        for (int i = 0; i < numFrames; ++i)
            audio.setSample (0, i, ((float) (first + i) + 0.25f) / 32768.0f);

        return audio;
    }

    static juce::String describe (const juce::AudioBuffer<float>& audio)
    {
        const auto valueAt = [&] (int frame) { return juce::String (juce::roundToInt (audio.getSample (0, frame) * 32768.0f)); };
        return valueAt (0) + "-" + valueAt (audio.getNumSamples() - 1);
    }

    static juce::MemoryBlock bytesOf (const juce::File& file)
    {
        juce::MemoryBlock bytes;
        file.loadFileAsData (bytes);
        return bytes;
    }

    static int countBackups()
    {
        return juce::File::getSpecialLocation (juce::File::tempDirectory).getNumberOfChildFiles (juce::File::findFiles, "*kv5_trim_backup_*");
    }

    static void trim (BrowserFixture& f, const juce::File& sample, float start, float end)
    {
        f.tileOf (sample)->setTrim (start, end);
        BrowserFixture::click (f.tileOf (sample)->trimButton_);
    }

    /** In the shown file, in what a click and a pad play, and in the length of the tile's waveform. */
    void expectEverywhere (BrowserFixture& f, const juce::File& sample, const juce::String& frames)
    {
        expect (f.finishWork());
        const auto shown = f.page->shownFile (f.page->indexOfFile (sample));
        const auto audio = readWholeFile (shown)->buffer;
        expectEquals (describe (audio), frames);
        expectEquals (describe (*f.page->previewCache_->getSharedBuffer (shown).first), frames);
        expect (f.midi.noteForSample (sample) >= 0);

        for (const auto& slot : f.midi.getOccupiedSlots())
            if (slot.file == sample)
                expectEquals (describe (*slot.buffer), frames);

        expect (pumpMessagesUntil ([&] { return juce::roundToInt (f.tileOf (sample)->thumbnail_.getTotalLength() * signals::sampleRate) == audio.getNumSamples(); }));
    }

    void runTest() override
    {
        testTrims();
        testFailures();
        testEdits();
        testEditOnLockedNote();
        testOtherContent();
        testAbsentDrive();
        testTrimDuringAnalysis();
    }

    void testTrims()
    {
        BrowserFixture f;
        const auto sample = f.addSample ("ramp.wav", ramp());
        const auto original = bytesOf (sample);
        f.show ({ sample });

        beginTest ("two trims and an undo lead back to the untouched file");
        f.page->markings_.rememberAnalysis (sample.getFullPathName(), SampleAnalysis());
        trim (f, sample, 0.25f, 0.75f);
        f.page->applyTrim (0); // a double click
        expectEverywhere (f, sample, "250-749");
        expect (f.page->hasTrimBackup (0) && ! f.tileOf (sample)->trimButton_.isVisible());
        expectEquals (f.page->markings_.findAnalysis (sample.getFullPathName())->size, sample.getSize());

        f.midi.lockSampleToNote (30, sample);
        trim (f, sample, 0.5f, 1.0f);
        expectEverywhere (f, sample, "500-749");
        expect (f.midi.isNoteLocked (30) && countBackups() == 1);

        f.page->undoTrim (0);
        expectEverywhere (f, sample, "0-999");
        expect (bytesOf (sample) == original && ! f.page->hasTrimBackup (0) && countBackups() == 0);

        beginTest ("a trim reaches its file though the listing changes under it");
        const auto other = f.addSample ("other.wav", ramp());
        trim (f, sample, 0.0f, 0.5f);
        f.show ({ other, sample });
        expectEverywhere (f, sample, "0-499");
        expect (bytesOf (other) == original && ! f.page->hasTrimBackup (0) && f.page->hasTrimBackup (1));

        beginTest ("a page that goes completes what was asked, and leaves no backup");
        f.page->undoTrim (1);
        trim (f, other, 0.5f, 1.0f);
        f.reopen();
        deliverPostedMessages();
        expect (bytesOf (sample) == original);
        expectEquals (describe (readWholeFile (other)->buffer), juce::String ("500-999"));
        expectEquals (countBackups(), 0);
    }

    void testFailures()
    {
        BrowserFixture f;
        const auto sample = f.addSample ("ramp.wav", ramp()), lossy = f.addSample ("song.ogg");
        const auto original = bytesOf (sample);
        f.show ({ sample, lossy });

        beginTest ("a trim that can't be made says so, and changes nothing");
        trim (f, lossy, 0.0f, 0.5f);
        f.finishWork();
        expectEquals (f.page->messages.at (0).text, juce::String ("Only WAV, AIFF and FLAC files can be changed in place."));

        {
            const FullDisk roomForTheCutButNotForItsBackup (1500);
            trim (f, sample, 0.0f, 0.1f);
            f.finishWork();
        }

        expect (f.page->messages.size() == 2 && bytesOf (sample) == original && ! f.page->hasTrimBackup (0));
        expect (f.tileOf (sample)->trimButton_.isVisible() && countBackups() == 0);

        beginTest ("an undo that fails can be tried again");
        f.page->applyTrim (0);
        f.finishWork();

        {
            const FullDisk fullDisk (1500);
            f.page->undoTrim (0);
            f.finishWork();
        }

        f.page->undoTrim (0);
        f.finishWork();
        expect (f.page->messages.size() == 3 && bytesOf (sample) == original);
    }

    void testEdits()
    {
        BrowserFixture f;
        const auto a = f.addSample ("a.wav", ramp()), b = f.addSample ("b.wav", ramp());
        const auto original = bytesOf (b);
        f.show ({ a, b });

        beginTest ("an edit goes to the sample of its path and leaves the file alone");
        f.page->updateSampleAudio (0, ramp (400, 2000), b.getFullPathName());
        expectEverywhere (f, b, "2000-2399");
        expect (f.page->shownFile (0) == a && f.page->shownFile (1).getFileName().startsWith ("b_edited_"));
        expectEquals ((int) openAudioFile (f.page->shownFile (1))->bitsPerSample, 24);

        beginTest ("a trim cuts the edit and outlasts another look at it in the editor; its backup goes with the edit");
        trim (f, b, 0.5f, 1.0f);
        expectEverywhere (f, b, "2200-2399");
        f.page->updateSampleAudio (1, ramp (400, 2000), b.getFullPathName());
        expectEverywhere (f, b, "2200-2399");
        expect (f.page->hasTrimBackup (1));
        const auto firstCopy = f.page->shownFile (1);
        f.page->updateSampleAudio (1, ramp (100, 3000), b.getFullPathName());
        expectEverywhere (f, b, "3000-3099");
        expect (! f.page->hasTrimBackup (1) && countBackups() == 0 && bytesOf (b) == original && ! firstCopy.exists());

        beginTest ("the pad plays the edit again after the cache has lost it");
        f.page->previewCache_->clearAll();
        f.page->rebuildGrid();
        expect (pumpMessagesUntil ([&] { return f.page->previewCache_->isCached (f.page->shownFile (1)); }));
        expectEverywhere (f, b, "3000-3099");

        beginTest ("the edit of a sample that isn't listed waits for it");
        f.show ({ b });
        f.page->updateSampleAudio (0, ramp (100, 4000), a.getFullPathName());
        f.finishWork();
        f.show ({ b, a });
        expectEverywhere (f, a, "4000-4099");
        expectEverywhere (f, b, "3000-3099");

        beginTest ("an edit that changes nothing ends the one before it");
        const auto lastCopy = f.page->shownFile (0);
        f.page->updateSampleAudio (0, readWholeFile (b)->buffer, b.getFullPathName());
        expectEverywhere (f, b, "0-999");
        expect (f.page->shownFile (0) == b && ! lastCopy.exists());

        beginTest ("a sample above full scale, which the editor clips, is not edited by that alone");
        const auto hot = b.getSiblingFile ("hot.wav");
        auto level = ramp (1);
        level.setSample (0, 0, 1.5f);
        expect (writeWav (hot, level, 0, 1, signals::sampleRate, 32, level.getNumChannels()));
        expectEquals (readWholeFile (hot)->buffer.getSample (0, 0), 1.5f);

        level.setSample (0, 0, 1.0f);
        f.page->updateSampleAudio (0, level, hot.getFullPathName());
        f.finishWork();
        expect (f.page->shownVersionOf (hot) == hot);

        beginTest ("a sample is replaced in place");
        const auto c = f.addSample ("c.wav", ramp());
        f.show ({ c });
        f.page->edits_.rewriteSample (c, ramp (200, 5000), signals::sampleRate);
        expectEverywhere (f, c, "5000-5199");
        expect (f.page->messages.empty());

        beginTest ("the copies end with the page");
        const auto unlistedCopy = f.page->shownVersionOf (a);
        f.reopen();
        expect (! unlistedCopy.exists() && a.exists());
    }

    void testEditOnLockedNote()
    {
        beginTest ("a locked note plays the edit of a sample that isn't listed, when the cache has read its file anew");
        constexpr int note = 100;
        BrowserFixture f;
        const auto sample = f.addSample ("kick.wav", ramp());
        f.show ({ f.addSample ("other.wav", ramp()) });
        f.page->updateSampleAudio (-1, ramp (100, 2000), sample.getFullPathName());
        f.finishWork();

        f.page->previewCache_->clearAll();
        f.midi.lockSampleToNote (note, sample);
        expect (pumpMessagesUntil ([&] { return describe (*f.midi.getOccupiedSlots().back().buffer) == "2000-2099"; }));
    }

    void testOtherContent()
    {
        BrowserFixture f;
        const auto sample = f.addSample ("kick.wav", ramp());
        f.show ({ sample });

        beginTest ("what another program puts in a sample's place is heard and drawn, and no undo replaces it");
        trim (f, sample, 0.0f, 0.5f);
        f.finishWork();
        f.addSample ("kick.wav", ramp (600, 2000));
        f.page->undoTrim (0);
        f.page->checkSamplesInUse();
        expectEverywhere (f, sample, "2000-2599");
        expect (! f.page->hasTrimBackup (0));

        beginTest ("the undo of the next trim leads back to that");
        trim (f, sample, 0.5f, 1.0f);
        f.finishWork();
        f.page->undoTrim (0);
        expectEverywhere (f, sample, "2000-2599");
        expectEquals (countBackups(), 0);

        beginTest ("a replacement backs up whatever the one before it did not write");
        for (const auto& [first, backupName] : { std::pair (3000, "kick.wav.bak"), { 4000, "kick.wav_2.bak" } })
        {
            const auto original = bytesOf (f.addSample ("kick.wav", ramp (first / 10, first)));

            for (const auto numFrames : { 100, 200 })
            {
                f.page->edits_.rewriteSample (sample, ramp (numFrames), signals::sampleRate);
                f.finishWork();
            }

            expect (bytesOf (sample.getSiblingFile (backupName)) == original);
        }

        expectEquals (f.folder.get().getNumberOfChildFiles (juce::File::findFiles), 3);

        beginTest ("a sample that is moved to where another lay has its own sound, whatever their sizes and times");
        const auto twin = f.addSample ("twin/kick.wav", ramp (200, 7000));
        FileVersion::of (sample).applyTimeTo (twin);
        f.folder.getChildFile ("away").createDirectory();
        f.show ({ sample, twin });
        f.page->moveSamplesToFolder ({ 0 }, f.folder.getChildFile ("away"));
        f.page->moveSamplesToFolder ({ 1 }, f.folder.get());
        expect (f.finishWork() && pumpMessagesUntil ([&] { return f.page->previewCache_->isCached (sample); }));
        expectEverywhere (f, sample, "7000-7199");

        beginTest ("an edit ends when another program replaces its sample, also one that isn't listed");
        f.page->updateSampleAudio (0, ramp (100, 8000), sample.getFullPathName());
        f.finishWork();
        f.show ({ f.addSample ("other.wav", ramp()) });
        f.page->checkSamplesInUse();
        f.finishWork();
        f.addSample ("kick.wav", ramp (300, 9000));
        f.page->checkSamplesInUse();
        f.finishWork();
        f.show ({ sample });
        expectEverywhere (f, sample, "9000-9299");
    }

    void testAbsentDrive()
    {
        BrowserFixture f;
        const auto edited = f.addSample ("drive/edited.wav", ramp()), trimmed = f.addSample ("drive/trimmed.wav", ramp());
        const auto replaced = f.addSample ("drive/replaced.wav", ramp()), plain = f.addSample ("drive/plain.wav", ramp());
        const auto drive = f.folder.getChildFile ("drive"), away = f.folder.getChildFile ("away");
        f.show ({ edited, trimmed, replaced, plain });

        const auto check = [&]
        {
            f.finishWork();
            f.page->checkSamplesInUse();
            f.finishWork();
        };

        for (const auto& sample : { edited, trimmed, replaced })
            f.page->updateSampleAudio (-1, ramp (100, 2000), sample.getFullPathName());

        beginTest ("edits outlast the absence of their drive, unless the sample comes back changed");
        check();
        expect (drive.moveFileTo (away));
        check();
        trim (f, trimmed, 0.5f, 1.0f);
        f.addSample ("away/replaced.wav", ramp (300, 9000));
        check();
        expect (away.moveFileTo (drive));
        check();
        expectEverywhere (f, edited, "2000-2099");
        expectEquals (describe (readWholeFile (f.page->shownVersionOf (trimmed))->buffer), juce::String ("2050-2099"));
        expectEverywhere (f, replaced, "9000-9299");

        beginTest ("a tile that was made during an absence gets its waveform when the drive is back");
        expect (drive.moveFileTo (away));
        f.show ({ plain });
        check();
        expect (away.moveFileTo (drive));
        check();
        expect (pumpMessagesUntil ([&] { return f.tileOf (plain)->thumbnail_.getTotalLength() > 0.0; }));
    }

    void testTrimDuringAnalysis()
    {
        beginTest ("the end of an analysis leaves a trim that is being set where it is");
        BrowserFixture f;
        f.show (f.addSamples (45));
        f.click (f.page->nextPageButton_);
        f.page->grid_.getTiles()[3]->setTrim (0.25f, 1.0f);
        const juce::Component::SafePointer<SampleBrowserPage::Tile> set (f.page->grid_.getTiles()[3]), dragged (f.page->grid_.getTiles()[7]);
        f.page->grid_.getTiles()[7]->mouseDown (mouseEventAt (*f.page->grid_.getTiles()[7], { 6, 20 }));

        f.page->startProgressiveEqDividerLoading();
        expect (f.finishWork());
        expect (f.page->grid_.getTiles()[3] == set.getComponent() && f.page->grid_.getTiles()[7] == dragged.getComponent());
        expect (f.page->grid_.getTiles()[3]->trimButton_.isVisible() && f.page->grid_.getTiles().size() == 20 && f.page->pages_.currentPage_ == 1);
    }
};

static SampleBrowserEditTests sampleBrowserEditTests;

} // namespace kv5
