#include "classification/CustomCategoryManager.h"
#include "core/DataPaths.h"
#include "core/EventBus.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[CustomCategoryManager] " };

constexpr int fileVersion = 1;

constexpr juce::uint32 colourCandidates[] = { 0xffff69b4, 0xff9370db, 0xff20b2aa, 0xffff7f50, 0xff87ceeb,
                                              0xffdda0dd, 0xfff0e68c, 0xff98fb98, 0xffffb6c1, 0xffe6e6fa };

/** Values that name no category read as percussion. */
DrumCategory baseCategoryFrom (int storedValue)
{
    return DrumMapping::isCategory (storedValue) ? (DrumCategory) storedValue : DrumCategory::Perc;
}

template <class List, class Predicate>
auto* findFirst (List& list, Predicate matches)
{
    const auto found = std::find_if (list.begin(), list.end(), matches);
    return found != list.end() ? &*found : nullptr;
}

auto hasId (const juce::Uuid& id)
{
    return [id] (const CustomCategory& category) { return category.id == id; };
}

auto hasColour (juce::Colour colour)
{
    return [colour] (const CustomCategory& category) { return category.color == colour; };
}

void sort (std::vector<CustomCategory>& list)
{
    std::stable_sort (list.begin(), list.end(), [] (const auto& a, const auto& b) { return a.priority < b.priority; });
}

juce::Colour colourUnusedIn (const std::vector<CustomCategory>& list)
{
    for (const auto argb : colourCandidates)
        if (findFirst (list, hasColour (juce::Colour (argb))) == nullptr)
            return juce::Colour (argb);

    auto colour = juce::Colour::fromHSV (juce::Random::getSystemRandom().nextFloat(), 0.7f, 0.9f, 1.0f);

    // There are fewer than a thousand of these, so two of a few dozen are often the same. The next value looks no different.
    while (findFirst (list, hasColour (colour)) != nullptr)
        colour = juce::Colour (colour.getARGB() + 1);

    return colour;
}

/** For a category that wants the colour which `owner` has. */
juce::Colour replaceTakenColour (const CustomCategory& owner, const std::vector<CustomCategory>& list)
{
    const auto colour = colourUnusedIn (list);
    logLine ("WARNING: Color conflict with '" + owner.name + "'. Auto-assigned unique color: " + colour.toDisplayString (true));
    return colour;
}

/** The samples of a colour are those of the first category that has it. */
CustomCategoryManager::ColourChanges findColourChanges (const std::vector<CustomCategory>& before, const std::vector<CustomCategory>& after)
{
    CustomCategoryManager::ColourChanges changes;

    for (const auto& old : before)
        if (const auto* now = findFirst (after, hasId (old.id)); now != nullptr && ! old.id.isNull() && now->color != old.color)
            if (findFirst (before, hasColour (old.color)) == &old)
                changes.emplace (old.color.getARGB(), now->color);

    return changes;
}
} // namespace

//==============================================================================
juce::String CustomCategory::shortenLetter (const juce::String& text)
{
    return text.substring (0, 2).toUpperCase();
}

juce::String CustomCategory::letterOrPlaceholder (const juce::String& text)
{
    return text.isNotEmpty() ? shortenLetter (text) : "?";
}

juce::var CustomCategory::toVar() const
{
    return makePayload ({ { "id", id.toString() },
                          { "name", name },
                          { "minFrequency", (double) minFrequency },
                          { "maxFrequency", (double) maxFrequency },
                          { "color", color.toString() },
                          { "letter", letter },
                          { "priority", priority },
                          { "enabled", enabled },
                          { "baseCategory", (int) baseCategory } });
}

CustomCategory CustomCategory::fromVar (const juce::var& json)
{
    CustomCategory category;

    if (json.getDynamicObject() == nullptr)
        return category;

    category.name = json["name"].toString();
    category.minFrequency = json["minFrequency"];
    category.maxFrequency = json["maxFrequency"];
    category.color = juce::Colour::fromString (json["color"].toString());
    category.letter = letterOrPlaceholder (json["letter"].toString());
    category.priority = json["priority"];
    category.enabled = json["enabled"];
    category.baseCategory = baseCategoryFrom (json["baseCategory"]);
    category.id = juce::Uuid (json["id"].toString());
    return category;
}

//==============================================================================
CustomCategoryManager& CustomCategoryManager::getInstance()
{
    static CustomCategoryManager instance;
    return instance;
}

CustomCategoryManager::CustomCategoryManager()
{
    logLine ("=== INITIALIZING ===");
    load();
    logLine ("Loaded " + juce::String (categories.size()) + " custom categories");
}

juce::File CustomCategoryManager::getConfigFile() const
{
    return DataPaths::getUserDataDirectory().getChildFile ("custom_categories.json");
}

void CustomCategoryManager::load()
{
    const std::lock_guard lock (mutex);

    const auto readCategories = [this] (const juce::var& root)
    {
        const auto* elements = root["categories"].getArray();

        if (elements == nullptr)
            return false;

        categories.clear();

        for (const auto& element : *elements)
            categories.push_back (CustomCategory::fromVar (element));

        sort (categories);
        return true;
    };

    if (storeFile.load (readCategories) == JsonStoreFile::Outcome::missing)
    {
        categories.clear();
        logLine ("No config file found, starting with empty categories");
        return;
    }

    logLine ("Loading from: " + storeFile.getFile().getFullPathName());
    logLine ("Loaded " + juce::String (categories.size()) + " categories");
}

bool CustomCategoryManager::save()
{
    const std::lock_guard lock (mutex);
    return writeFile();
}

bool CustomCategoryManager::writeFile()
{
    logLine ("Saving to: " + getConfigFile().getFullPathName());

    juce::Array<juce::var> elements;

    for (const auto& category : categories)
        elements.add (category.toVar());

    const auto isSaved = storeFile.saveText (juce::JSON::toString (makePayload ({ { "version", fileVersion }, { "categories", elements } }), true));
    logLine (isSaved ? "Saved " + juce::String (categories.size()) + " categories" : "ERROR: Failed to save categories");
    return isSaved;
}

void CustomCategoryManager::commit (std::unique_lock<std::mutex> lock, const ColourChanges& colourChanges)
{
    sort (categories);
    const auto isSaved = writeFile();
    lock.unlock();

    if (! isSaved && onSaveFailed)
        onSaveFailed (storeFile.getFile());

    if (! colourChanges.empty() && onColoursChanged)
        onColoursChanged (colourChanges);

    if (onCategoriesChanged)
        onCategoriesChanged();
}

//==============================================================================
juce::Uuid CustomCategoryManager::addCategory (const juce::String& name, float minFreq, float maxFreq, const juce::Colour& colour,
                                               int priority, const juce::String& letter, DrumCategory baseCategory)
{
    logLine ("Adding category: " + name + " (" + juce::String (minFreq) + "-" + juce::String (maxFreq) + " Hz) letter=" + letter
             + " baseCategory=" + DrumMapping::getCategoryName (baseCategory));

    const CustomCategory added { name, minFreq, maxFreq, findFreeColour (colour, getSnapshot()),
                                 CustomCategory::shortenLetter (letter), priority, true, baseCategory, juce::Uuid() };

    std::unique_lock lock (mutex);
    categories.push_back (added);
    commit (std::move (lock));

    logLine ("Category added with ID: " + added.id.toString() + " color: " + added.color.toDisplayString (true));
    return added.id;
}

bool CustomCategoryManager::updateCategory (const juce::Uuid& id, const CustomCategory& values)
{
    logLine ("Updating category: " + id.toString());

    std::unique_lock lock (mutex);
    auto* stored = findFirst (categories, hasId (id));

    if (stored == nullptr)
    {
        logLine ("Category not found for update");
        return false;
    }

    auto updated = values;
    updated.id = id;

    if (const auto* owner = findFirst (categories, [&] (const auto& other) { return other.id != id && other.color == values.color; }))
        updated.color = replaceTakenColour (*owner, categories);

    const auto colourChanges = findColourChanges (categories, { updated });
    *stored = updated;
    commit (std::move (lock), colourChanges);

    logLine ("Category updated successfully with color: " + updated.color.toDisplayString (true));
    return true;
}

bool CustomCategoryManager::removeCategory (const juce::Uuid& id)
{
    logLine ("Removing category: " + id.toString());

    std::unique_lock lock (mutex);
    const auto firstRemoved = std::remove_if (categories.begin(), categories.end(), hasId (id));

    if (firstRemoved == categories.end())
    {
        logLine ("Category not found for removal");
        return false;
    }

    categories.erase (firstRemoved, categories.end());
    commit (std::move (lock));

    logLine ("Category removed successfully");
    return true;
}

void CustomCategoryManager::replaceAll (std::vector<CustomCategory> newCategories)
{
    // The replacement avoids the colours of later categories too, or it would take their samples from them.
    for (auto& category : newCategories)
        if (const auto* owner = findFirst (newCategories, hasColour (category.color)); owner != &category)
            category.color = replaceTakenColour (*owner, newCategories);

    std::unique_lock lock (mutex);
    const auto colourChanges = findColourChanges (categories, newCategories);
    categories = std::move (newCategories);
    commit (std::move (lock), colourChanges);
}

void CustomCategoryManager::sortByPriority()
{
    const std::lock_guard lock (mutex);
    sort (categories);
}

//==============================================================================
std::vector<CustomCategory> CustomCategoryManager::getSnapshot() const
{
    const std::lock_guard lock (mutex);
    return categories;
}

const CustomCategory* CustomCategoryManager::getCategory (const juce::Uuid& id) const
{
    const std::lock_guard lock (mutex);
    return findFirst (categories, hasId (id));
}

const CustomCategory* CustomCategoryManager::getCategoryByName (const juce::String& name) const
{
    const std::lock_guard lock (mutex);
    return findFirst (categories, [&] (const auto& category) { return category.name.equalsIgnoreCase (name); });
}

const CustomCategory* CustomCategoryManager::classifyFrequency (float hz) const
{
    const std::lock_guard lock (mutex);
    return classifyFrequency (categories, hz);
}

const CustomCategory* CustomCategoryManager::classifyFrequency (const std::vector<CustomCategory>& snapshot, float hz)
{
    return findFirst (snapshot, [hz] (const auto& category)
                      { return category.enabled && category.minFrequency <= hz && hz <= category.maxFrequency; });
}

juce::Colour CustomCategoryManager::getColorForFrequency (float hz) const
{
    const std::lock_guard lock (mutex);

    if (const auto* category = classifyFrequency (categories, hz))
        return category->color;

    const auto bands = getBuiltInCategories();
    const auto band = std::find_if (bands.rbegin(), bands.rend(), [hz] (const auto& b) { return hz >= b.minFrequency; });
    return band != bands.rend() ? band->color : bands.front().color;
}

juce::Colour CustomCategoryManager::generateUniqueColor() const
{
    const std::lock_guard lock (mutex);
    return colourUnusedIn (categories);
}

juce::Colour CustomCategoryManager::findFreeColour (juce::Colour wanted, std::vector<CustomCategory> others) const
{
    for (const auto argb : findSampleColours())
        others.push_back ({ "a deleted category", 0.0f, 0.0f, juce::Colour (argb) });

    const auto* owner = findFirst (others, hasColour (wanted));
    return owner != nullptr ? replaceTakenColour (*owner, others) : wanted;
}

std::vector<CustomCategoryManager::BuiltInCategory> CustomCategoryManager::getBuiltInCategories()
{
    return { { "Kick", 20.0f, 250.0f, juce::Colour (0xff00ffff), "Bass drums, 808s, sub bass" },
             { "Snare", 250.0f, 800.0f, juce::Colour (0xffff6b6b), "Snares, claps, rimshots" },
             { "Tom", 800.0f, 3000.0f, juce::Colour (0xff95e1a3), "Toms, congas, percussion" },
             { "HiHat", 3000.0f, 20000.0f, juce::Colour (0xffffe66d), "Hi-hats, cymbals, shakers" } };
}

} // namespace kv5
