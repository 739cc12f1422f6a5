#pragma once

#include "editor/ParameterValues.h"

namespace kv4juce
{

/** One entry of the effect chain. */
struct EffectState
{
    juce::String id, type, name;
    bool bypassed = false;
    ParameterValues params;
};

/** One step of the trail of saved positions. */
struct BreadcrumbStateData
{
    juce::String id, description;
    double fadeInPos = 0.0, fadeOutPos = 1.0, trimStartPos = 0.0, trimEndPos = 1.0;
    juce::int64 timestamp = 0; ///< Milliseconds since 1970.
};

/** What the user has done to a sample: effects, fades and trims. Saves itself to the current file half a second after
    the last change; that is the default session file at first, then the one last read or written.

    Positions are fractions of the sample's length and are stored as they come. Message thread only.
*/
class WaveEditorState : private juce::Timer
{
public:
    struct IDs
    {
        static inline const juce::Identifier session { "session" }, fxChain { "fxChain" }, effect { "effect" }, id { "id" },
            type { "type" }, name { "name" }, bypassed { "bypassed" }, breadcrumbTrail { "breadcrumbTrail" },
            breadcrumbState { "breadcrumbState" }, description { "description" }, fadeInPos { "fadeInPos" },
            fadeOutPos { "fadeOutPos" }, trimStartPos { "trimStartPos" }, trimEndPos { "trimEndPos" }, timestamp { "timestamp" },
            currentStateId { "currentStateId" }, fadeIn { "fadeIn" }, fadeOut { "fadeOut" }, trimStart { "trimStart" },
            trimEnd { "trimEnd" };
    };

    WaveEditorState();

    void setFadePositions (double fadeIn, double fadeOut);
    void setTrimPositions (double trimStart, double trimEnd);
    std::pair<double, double> getFadePositions() const;
    std::pair<double, double> getTrimPositions() const;

    /** Appends an entry, or gives the one with that id a new type and name. */
    void upsertEffect (const juce::String& id, const juce::String& type, const juce::String& name);
    void setEffectBypassed (const juce::String& id, bool bypassed);
    void setEffectParam (const juce::String& id, const juce::String& parameterId, float value);
    void removeEffect (const juce::String& id);
    std::vector<EffectState> listEffects() const;

    /** The new state becomes current. The trail keeps the newest ten. */
    void addBreadcrumbState (const juce::String& description, double fadeIn, double fadeOut, double trimStart, double trimEnd);

    /** Also takes over that state's fades and trims. */
    void setBreadcrumbCurrent (const juce::String& stateId);
    juce::String getCurrentBreadcrumbStateId() const;
    std::vector<BreadcrumbStateData> listBreadcrumbStates() const;

    /** Leaves one state, "Original". */
    void clearBreadcrumbTrail();

    /** "state_" and the time in milliseconds, moved on where needed so that no id is given twice. */
    static juce::String generateStateId();

    juce::ValueTree getFxChain() const;
    juce::ValueTree getBreadcrumbTrail() const;
    juce::ValueTree findEffectVT (const juce::String& id) const;
    juce::ValueTree findBreadcrumbStateVT (const juce::String& stateId) const;

    /** On success the file becomes current. */
    bool saveToFile (const juce::File& file);

    /** False, with nothing changed, unless the file holds a JSON object. What it doesn't mention stays as it is.
        Effects get new ids, and their type as their name.
    */
    bool loadFromFile (const juce::File& file);

    static juce::File getDefaultSessionFile();
    void saveSession();
    void loadSession();

    void markDirtyAndSchedule();
    void requestAutosave() { markDirtyAndSchedule(); }

    /** Writes a pending autosave now. Destruction drops it. */
    void flushAutosave();

    /** Before turning to another sample: flushes, then makes the file current, or the default one for File(). */
    void beginSession (const juce::File& file);

private:
    void timerCallback() override;

    juce::var toVar() const;
    void restoreEffects (const juce::Array<juce::var>& effects);
    void restoreTrail (const juce::Array<juce::var>& states);

    juce::ValueTree tree { IDs::session };
    juce::File currentFile = getDefaultSessionFile();
    std::set<juce::File> unreadableFiles; ///< Copied aside before they are replaced.
};

} // namespace kv4juce
