#pragma once

#include "core/JsonStoreFile.h"
#include "patterns/RandomChoice.h"
#include "patterns/UserPattern.h"

#include <random>

namespace kv5
{

/** The patterns that the user has taught the program, in the order they were learned. Loads when made and writes its
    file after every change of the list, but for learn().

    Any thread may call anything but the two functions that say otherwise. Genres are compared ignoring case.
*/
class UserPatternDatabase
{
public:
    /** For what is learned while no genre is chosen. */
    static constexpr auto genreOfOwnPatterns = "custom";

    /** The program's store, in the user data folder. */
    static UserPatternDatabase& getInstance();

    explicit UserPatternDatabase (const juce::File& databaseFile);

    //==============================================================================
    /** Gives the row its rhythmic type and puts it into the list. Doesn't save: a beat has many rows, and each save writes all patterns. */
    UserPattern learn (UserPattern pattern);

    /** These save, too. When the file can't be written the pattern stays in the list; save() tries again and tells. */
    UserPattern learnPattern (const juce::String& name, DrumCategory category, const StepRow& steps, const juce::String& genre = {},
                              const juce::String& subcategoryName = {}, bool isSubcategory = false)
    {
        return learnAndSave ({ name, category, steps, genre, subcategoryName, isSubcategory });
    }

    /** Completes the roll data, or cuts it, to one for every step. */
    UserPattern learnPatternWithRolls (const juce::String& name, DrumCategory category, const StepRow& steps,
                                       const std::vector<StepData>& rollData, const juce::String& genre = {},
                                       const juce::String& subcategoryName = {}, bool isSubcategory = false);

    /** False, changing nothing, when there is no such pattern or the file can't be written. */
    bool deletePattern (const juce::String& id);
    bool renamePattern (const juce::String& id, const juce::String& newName);

    /** Doesn't save. */
    void markPatternUsed (const juce::String& id);

    void clearAll();
    bool save();

    //==============================================================================
    std::vector<UserPattern> getPatternsForCategory (DrumCategory category) const;

    /** An empty genre finds the patterns that have none. */
    std::vector<UserPattern> getPatternsForGenreAndCategory (const juce::String& genre, DrumCategory category) const;

    /** An empty genre stands for any, and a pattern that was never classified is of every type. */
    std::vector<UserPattern> getPatternsForQuery (const juce::String& genre, DrumCategory category, RhythmicType type) const;

    /** Falls back to any genre, then to any type, then to a default pattern. */
    UserPattern getRandomPattern (const juce::String& genre, DrumCategory category, RhythmicType type) const;

    /** The patterns whose channel or category name contains the text or is contained in it. An empty genre stands for any. */
    std::vector<UserPattern> getPatternsForSubcategory (const juce::String& genre, const juce::String& subcategoryName) const;

    /** One of those at random, or a default pattern. */
    UserPattern getPatternForSubcategory (const juce::String& genre, const juce::String& subcategoryName) const;

    /** The channel names, or category names where there is none, in order of appearance. An empty genre stands for any. */
    juce::StringArray getUniqueSubcategoriesForGenre (const juce::String& genre) const;

    /** Sorted; genres that differ in letter case are listed apart. */
    juce::StringArray getUniqueGenres() const;

    /** Empty when there is none. The letter case of the name counts. */
    juce::String findPatternId (const juce::String& name, const juce::String& genre) const;

    int getPatternCount() const;
    std::map<DrumCategory, int> getPatternCountByCategory() const;

    /** These two point into the list, so no other thread may change it while the result is in use. */
    const std::vector<UserPattern>& getAllPatterns() const noexcept { return patterns; }
    const UserPattern* getPatternById (const juce::String& id) const;

    juce::File getDatabaseFile() const { return storage.getFile(); }

private:
    void load();
    UserPattern learnAndSave (UserPattern pattern);
    bool write (const std::vector<UserPattern>& list);
    bool replaceWhenWritten (std::vector<UserPattern> list);
    std::vector<UserPattern> select (const std::function<bool (const UserPattern&)>& isWanted) const;
    UserPattern pickFrom (const std::vector<UserPattern>& candidates) const;

    std::mutex fileMutex; ///< Keeps saves in the order of their lists. Taken before listMutex.
    JsonStoreFile storage;

    mutable std::mutex listMutex;
    std::vector<UserPattern> patterns;
    mutable std::mt19937 rng = makeSeededEngine();

    JUCE_DECLARE_NON_COPYABLE (UserPatternDatabase)
};

} // namespace kv5
