#include "editor/WaveEditorState.h"

#include "core/Json.h"
#include "core/SafeFiles.h"

namespace kv4juce
{

namespace
{
using IDs = WaveEditorState::IDs;

constexpr int autosaveDelayMs = 500, maxBreadcrumbStates = 10, fileVersion = 1;
constexpr auto paramsProperty = "params";

juce::var effectToVar (const juce::ValueTree& effect)
{
    const bool bypassed = effect[IDs::bypassed];
    const auto& parameters = effect[paramsProperty];

    return kv5::jsonObject ({ { "type", effect[IDs::type] },
                              { "enabled", ! bypassed },
                              { "bypass", bypassed },
                              { "parameters", kv5::isJsonObject (parameters) ? parameters : kv5::jsonObject ({}) } });
}

juce::var breadcrumbToVar (const juce::ValueTree& state)
{
    return kv5::jsonObject ({ { "state_id", state[IDs::id] },
                              { "description", state[IDs::description] },
                              { "fade_in_position", state[IDs::fadeInPos] },
                              { "fade_out_position", state[IDs::fadeOutPos] },
                              { "trim_start", state[IDs::trimStartPos] },
                              { "trim_end", state[IDs::trimEndPos] },
                              { "timestamp", state[IDs::timestamp] } });
}

juce::var childrenToVar (const juce::ValueTree& parent, juce::var (*childToVar) (const juce::ValueTree&))
{
    juce::Array<juce::var> elements;

    for (const auto& child : parent)
        elements.add (childToVar (child));

    return elements;
}

juce::var pairToVar (std::pair<double, double> positions)
{
    return juce::Array<juce::var> { positions.first, positions.second };
}
} // namespace

WaveEditorState::WaveEditorState()
{
    tree.appendChild (juce::ValueTree (IDs::fxChain), nullptr);
    tree.appendChild (juce::ValueTree (IDs::breadcrumbTrail), nullptr);
    setFadePositions (0.0, 1.0);
    setTrimPositions (0.0, 1.0);
    clearBreadcrumbTrail();
}

void WaveEditorState::setFadePositions (double fadeIn, double fadeOut)
{
    tree.setProperty (IDs::fadeIn, fadeIn, nullptr).setProperty (IDs::fadeOut, fadeOut, nullptr);
    markDirtyAndSchedule();
}

void WaveEditorState::setTrimPositions (double trimStart, double trimEnd)
{
    tree.setProperty (IDs::trimStart, trimStart, nullptr).setProperty (IDs::trimEnd, trimEnd, nullptr);
    markDirtyAndSchedule();
}

std::pair<double, double> WaveEditorState::getFadePositions() const
{
    return { tree.getProperty (IDs::fadeIn, 0.0), tree.getProperty (IDs::fadeOut, 1.0) };
}

std::pair<double, double> WaveEditorState::getTrimPositions() const
{
    return { tree.getProperty (IDs::trimStart, 0.0), tree.getProperty (IDs::trimEnd, 1.0) };
}

void WaveEditorState::upsertEffect (const juce::String& id, const juce::String& type, const juce::String& name)
{
    if (auto effect = findEffectVT (id); effect.isValid())
        effect.setProperty (IDs::type, type, nullptr).setProperty (IDs::name, name, nullptr);
    else
        getFxChain().appendChild ({ IDs::effect, { { IDs::id, id }, { IDs::type, type }, { IDs::name, name }, { IDs::bypassed, false } } }, nullptr);

    markDirtyAndSchedule();
}

void WaveEditorState::setEffectBypassed (const juce::String& id, bool bypassed)
{
    if (auto effect = findEffectVT (id); effect.isValid())
    {
        effect.setProperty (IDs::bypassed, bypassed, nullptr);
        markDirtyAndSchedule();
    }
}

void WaveEditorState::setEffectParam (const juce::String& id, const juce::String& parameterId, float value)
{
    auto effect = findEffectVT (id);

    if (! effect.isValid() || parameterId.isEmpty()) // the JSON reader refuses a whole file for one empty key
        return;

    if (! kv5::isJsonObject (effect[paramsProperty]))
        effect.setProperty (paramsProperty, kv5::jsonObject ({}), nullptr);

    effect[paramsProperty].getDynamicObject()->setProperty (parameterId, (double) value);
    markDirtyAndSchedule();
}

void WaveEditorState::removeEffect (const juce::String& id)
{
    getFxChain().removeChild (findEffectVT (id), nullptr);
    markDirtyAndSchedule();
}

std::vector<EffectState> WaveEditorState::listEffects() const
{
    std::vector<EffectState> effects;

    for (const auto& effect : getFxChain())
        effects.push_back ({ effect[IDs::id], effect[IDs::type], effect[IDs::name], effect[IDs::bypassed],
                             parameterValuesFromVar (effect[paramsProperty]) });

    return effects;
}

void WaveEditorState::addBreadcrumbState (const juce::String& description, double fadeIn, double fadeOut, double trimStart, double trimEnd)
{
    const auto id = generateStateId();
    auto trail = getBreadcrumbTrail();

    trail.appendChild ({ IDs::breadcrumbState,
                         { { IDs::id, id },
                           { IDs::description, description },
                           { IDs::fadeInPos, fadeIn },
                           { IDs::fadeOutPos, fadeOut },
                           { IDs::trimStartPos, trimStart },
                           { IDs::trimEndPos, trimEnd },
                           { IDs::timestamp, juce::Time::currentTimeMillis() } } },
                       nullptr);
    tree.setProperty (IDs::currentStateId, id, nullptr);

    while (trail.getNumChildren() > maxBreadcrumbStates)
        trail.removeChild (0, nullptr);

    markDirtyAndSchedule();
}

void WaveEditorState::setBreadcrumbCurrent (const juce::String& stateId)
{
    if (const auto state = findBreadcrumbStateVT (stateId); state.isValid())
    {
        tree.setProperty (IDs::currentStateId, stateId, nullptr);
        setFadePositions (state[IDs::fadeInPos], state[IDs::fadeOutPos]);
        setTrimPositions (state[IDs::trimStartPos], state[IDs::trimEndPos]);
    }
}

juce::String WaveEditorState::getCurrentBreadcrumbStateId() const
{
    return tree[IDs::currentStateId];
}

std::vector<BreadcrumbStateData> WaveEditorState::listBreadcrumbStates() const
{
    std::vector<BreadcrumbStateData> states;

    for (const auto& state : getBreadcrumbTrail())
        states.push_back ({ state[IDs::id], state[IDs::description], state[IDs::fadeInPos], state[IDs::fadeOutPos],
                            state[IDs::trimStartPos], state[IDs::trimEndPos], state[IDs::timestamp] });

    return states;
}

void WaveEditorState::clearBreadcrumbTrail()
{
    getBreadcrumbTrail().removeAllChildren (nullptr);
    addBreadcrumbState ("Original", 0.0, 1.0, 0.0, 1.0);
}

juce::String WaveEditorState::generateStateId()
{
    static juce::int64 lastMs = 0;
    lastMs = std::max (lastMs + 1, juce::Time::currentTimeMillis());
    return "state_" + juce::String (lastMs);
}

juce::ValueTree WaveEditorState::getFxChain() const
{
    return tree.getChildWithName (IDs::fxChain);
}

juce::ValueTree WaveEditorState::getBreadcrumbTrail() const
{
    return tree.getChildWithName (IDs::breadcrumbTrail);
}

juce::ValueTree WaveEditorState::findEffectVT (const juce::String& id) const
{
    return getFxChain().getChildWithProperty (IDs::id, id);
}

juce::ValueTree WaveEditorState::findBreadcrumbStateVT (const juce::String& stateId) const
{
    return getBreadcrumbTrail().getChildWithProperty (IDs::id, stateId);
}

juce::var WaveEditorState::toVar() const
{
    return kv5::jsonObject ({ { "version", fileVersion },
                              { "fade", pairToVar (getFadePositions()) },
                              { "trim", pairToVar (getTrimPositions()) },
                              { "effects", childrenToVar (getFxChain(), effectToVar) },
                              { "breadcrumb_states", childrenToVar (getBreadcrumbTrail(), breadcrumbToVar) },
                              { "current_breadcrumb_state", getCurrentBreadcrumbStateId() } });
}

bool WaveEditorState::saveToFile (const juce::File& file)
{
    if (unreadableFiles.count (file) != 0 && ! kv5::keepUnreadableCopy (file))
        return false;

    unreadableFiles.erase (file);

    if (! kv5::saveTextSafely (file, juce::JSON::toString (toVar())))
        return false;

    currentFile = file;
    return true;
}

bool WaveEditorState::loadFromFile (const juce::File& file)
{
    if (! file.existsAsFile())
        return false;

    const auto root = kv5::parseJson (file);

    if (! kv5::isJsonObject (root))
    {
        unreadableFiles.insert (file);
        return false;
    }

    if (const auto& fade = kv5::jsonElements (root["fade"]); fade.size() >= 2)
        setFadePositions (fade[0], fade[1]);

    if (const auto& trim = kv5::jsonElements (root["trim"]); trim.size() >= 2)
        setTrimPositions (trim[0], trim[1]);

    if (const auto* effects = root["effects"].getArray())
        restoreEffects (*effects);

    if (const auto* states = root["breadcrumb_states"].getArray())
        restoreTrail (*states);

    setBreadcrumbCurrent (root["current_breadcrumb_state"]);

    unreadableFiles.erase (file);
    currentFile = file;
    return true;
}

void WaveEditorState::restoreEffects (const juce::Array<juce::var>& effects)
{
    getFxChain().removeAllChildren (nullptr);

    for (const auto& effect : effects)
    {
        if (! kv5::isJsonObject (effect))
            continue;

        const auto id = generateStateId();
        upsertEffect (id, effect["type"], effect["type"]);
        setEffectBypassed (id, effect["bypass"]);

        if (auto* parameters = effect["parameters"].getDynamicObject())
            for (const auto& parameter : parameters->getProperties())
                setEffectParam (id, parameter.name.toString(), parameter.value);
    }
}

void WaveEditorState::restoreTrail (const juce::Array<juce::var>& states)
{
    getBreadcrumbTrail().removeAllChildren (nullptr);

    for (const auto& state : states)
        if (kv5::isJsonObject (state))
            addBreadcrumbState (state["description"], state["fade_in_position"], state["fade_out_position"], state["trim_start"], state["trim_end"]);
}

juce::File WaveEditorState::getDefaultSessionFile()
{
    return juce::File::getSpecialLocation (juce::File::userApplicationDataDirectory).getChildFile ("Korvane4/WaveEditor/Session/session.json");
}

void WaveEditorState::saveSession()
{
    saveToFile (getDefaultSessionFile());
}

void WaveEditorState::loadSession()
{
    loadFromFile (getDefaultSessionFile());
}

void WaveEditorState::markDirtyAndSchedule()
{
    startTimer (autosaveDelayMs);
}

void WaveEditorState::flushAutosave()
{
    if (isTimerRunning())
        timerCallback();
}

void WaveEditorState::beginSession (const juce::File& file)
{
    flushAutosave();
    currentFile = file == juce::File() ? getDefaultSessionFile() : file;
}

void WaveEditorState::timerCallback()
{
    stopTimer();

    if (currentFile != juce::File())
        saveToFile (currentFile);
}

} // namespace kv4juce
