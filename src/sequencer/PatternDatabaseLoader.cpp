#include "sequencer/PatternDatabaseLoader.h"

#include "core/TaggedLog.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/ShippedFiles.h"
#include "ui/DialogWindows.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[StepSequencer] " };

    juce::String describeContents (const RhythmicPatternDatabase& database)
    {
        return juce::String (database.getTotalPatternCount()) + " patterns, " + juce::String (database.getGenres().size()) + " genres";
    }

    void addLatinPatterns()
    {
        auto& database = RhythmicPatternDatabase::getInstance();
        const auto file = findShippedFile (ShippedFiles::latinPatterns);

        if (file == juce::File())
            return logLine ("latin_patterns.json not found, skipping Latin genres");

        logLine ("Loading additional Latin patterns from: " + file.getFullPathName());

        if (database.loadAdditionalFile (file))
            logLine ("Latin patterns added. Total now: " + describeContents (database));
    }

    void initializeRhythmicPatternDatabase()
    {
        logLine ("=== initializeRhythmicPatternDatabase START ===");
        auto& database = RhythmicPatternDatabase::getInstance();

        if (database.isLoaded())
            return logLine ("RhythmicPatternDatabase already loaded");

        auto file = findShippedFile (ShippedFiles::patternsWithRolls);

        if (file == juce::File())
        {
            logLine ("patterns_with_rolls.json not found, trying patterns_rhythmic.json");
            file = findShippedFile (ShippedFiles::legacyPatterns);
        }

        if (file == juce::File())
        {
            logLine ("WARNING: No pattern database found");
            return logLine ("  Searched: exe dir, CWD, parent dirs, Application Support, VST3 Resources");
        }

        logLine ("Loading RhythmicPatternDatabase from: " + file.getFullPathName());

        if (database.loadFromFile (file))
        {
            logLine ("RhythmicPatternDatabase loaded: " + describeContents (database));
            addLatinPatterns();
        }
        else
        {
            logLine ("ERROR: Failed to load RhythmicPatternDatabase");
        }

        logLine ("=== initializeRhythmicPatternDatabase END ===");
    }
} // namespace

void PatternDatabaseLoader::load (bool showsWindow, std::function<void()> onComplete)
{
    logLine ("=== loadPatternDatabaseAsync START ===");

    if (rhythmicDbLoaded_)
    {
        logLine ("Database already loaded, calling callback immediately");
        return juce::NullCheckedInvocation::invoke (onComplete);
    }

    if (std::exchange (rhythmicDbLoading_, true))
        return logLine ("Database already loading, ignoring request");

    if (showsWindow)
    {
        loadingWindow_ = std::make_unique<juce::AlertWindow> ("Loading", juce::String(), juce::MessageBoxIconType::NoIcon);
        loadingWindow_->addProgressBarComponent (unknownProgress_);
        loadingWindow_->setEscapeKeyCancels (false);
        putOnDesktop (*loadingWindow_);
        loadingWindow_->enterModalState();
    }

    // The answer is a job of its own, so that it also comes after a load that throws.
    databaseLoader_.add ([] (const Worker::Job&) { initializeRhythmicPatternDatabase(); });
    databaseLoader_.add ([this, onComplete] (const Worker::Job& job) { job.post ([this, onComplete] { finishLoading (onComplete); }); });
    logLine ("=== loadPatternDatabaseAsync END (loading in background) ===");
}

void PatternDatabaseLoader::finishLoading (const std::function<void()>& onComplete)
{
    loadingWindow_.reset();
    rhythmicDbLoading_ = false;
    rhythmicDbLoaded_ = RhythmicPatternDatabase::getInstance().isLoaded();
    logLine (juce::String ("Async database load complete, rhythmicDbLoaded_=") + (rhythmicDbLoaded_ ? "true" : "false"));
    juce::NullCheckedInvocation::invoke (onComplete);
}

} // namespace kv5
