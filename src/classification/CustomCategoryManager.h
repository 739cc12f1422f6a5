#pragma once

#include "core/Juce.h"
#include "classification/DrumCategory.h"
#include "core/JsonStoreFile.h"

namespace kv5
{

/** A drum category defined by the user: a frequency range within one of the built-in categories. */
struct CustomCategory
{
    juce::String name;
    float minFrequency = 20.0f; // Hz, inclusive like the upper bound
    float maxFrequency = 250.0f;
    juce::Colour color;
    juce::String letter { "?" };
    int priority = 100; // lower values come first
    bool enabled = true;
    DrumCategory baseCategory = DrumCategory::Perc;
    juce::Uuid id = juce::Uuid::null();

    juce::var toVar() const;
    static CustomCategory fromVar (const juce::var& json);

    /** The first two characters in upper case. */
    static juce::String shortenLetter (const juce::String& text);

    /** The same, but "?" for an empty text. */
    static juce::String letterOrPlaceholder (const juce::String& text);
};

/** The process-wide store of the user's drum categories. Every change is saved at once.

    Changes come from the message thread, and only there do getCategories() and the pointers of the look-ups stay
    valid, until the next change. Other threads read getSnapshot().

    Samples are tied to a category by its colour, so a colour that is taken is replaced by a free one.
*/
class CustomCategoryManager
{
public:
    struct BuiltInCategory
    {
        juce::String name;
        float minFrequency, maxFrequency; // Hz
        juce::Colour color;
        juce::String description;
    };

    /** The new colour for each ARGB value that a category had before. */
    using ColourChanges = std::map<juce::uint32, juce::Colour>;

    /** The first call reads the saved categories. */
    static CustomCategoryManager& getInstance();

    CustomCategoryManager();

    /** Replaces the list by what the file holds. A file that can't be understood leaves the list as it is. */
    void load();

    /** After a failure the list stays in memory, for the next save. */
    bool save();

    juce::Uuid addCategory (const juce::String& name, float minFreq, float maxFreq, const juce::Colour& colour, int priority,
                            const juce::String& letter, DrumCategory baseCategory);

    /** Takes everything but the id from `values`. False when there is no such category. */
    bool updateCategory (const juce::Uuid& id, const CustomCategory& values);
    bool removeCategory (const juce::Uuid& id);

    /** One change with one save. Of two categories with one colour the earlier keeps it. */
    void replaceAll (std::vector<CustomCategory> newCategories);

    /** Categories of equal priority keep their order. */
    void sortByPriority();

    /** In ascending priority. */
    const std::vector<CustomCategory>& getCategories() const { return categories; }
    std::vector<CustomCategory> getSnapshot() const;

    const CustomCategory* getCategory (const juce::Uuid& id) const;

    /** Ignores case. */
    const CustomCategory* getCategoryByName (const juce::String& name) const;

    /** The first enabled category whose range holds the frequency, or null. */
    const CustomCategory* classifyFrequency (float hz) const;

    /** The same in a snapshot. */
    static const CustomCategory* classifyFrequency (const std::vector<CustomCategory>& snapshot, float hz);

    /** The colour of the matching category, else that of the built-in band. */
    juce::Colour getColorForFrequency (float hz) const;

    juce::Colour generateUniqueColor() const;

    /** For a new category: the wanted colour unless one of the others has it, or samples that would become its own. */
    juce::Colour findFreeColour (juce::Colour wanted, std::vector<CustomCategory> others) const;

    /** Four bands from 20 Hz to 20 kHz, the lowest first. */
    static std::vector<BuiltInCategory> getBuiltInCategories();

    juce::File getConfigFile() const;

    /** Called after a change has been saved. */
    std::function<void()> onCategoriesChanged;

    /** Called before that when categories have got other colours, so that their samples can follow. */
    std::function<void (const ColourChanges&)> onColoursChanged;

    /** Finds the colours of the samples in the user's categories, as ARGB values. Those of a deleted category have kept its colour. */
    std::function<std::set<juce::uint32>()> findSampleColours = [] { return std::set<juce::uint32>(); };

    /** Called when a change is in the list but could not be written. */
    std::function<void (const juce::File&)> onSaveFailed;

private:
    /** Sorts, saves and tells the listeners, who may call back: the lock is given up before. */
    void commit (std::unique_lock<std::mutex> lock, const ColourChanges& colourChanges = {});
    bool writeFile();

    mutable std::mutex mutex;
    std::vector<CustomCategory> categories;
    JsonStoreFile storeFile { getConfigFile() };

    JUCE_DECLARE_NON_COPYABLE (CustomCategoryManager)
};

} // namespace kv5
