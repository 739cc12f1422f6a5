#include "pages/smode/SModePage.h"

namespace kv5
{

SModePage::SModePage (EventBus&) : NamedPage ("S-Mode") {}

void SModePage::onStemsReady (SModeService&)
{
    repaint();
}

juce::String SModePage::getDetail() const
{
    return sourceName;
}

} // namespace kv5
