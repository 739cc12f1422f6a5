#include "pages/smode/SModePage.h"
#include "separation/SModeService.h"

namespace kv5
{

SModePage::SModePage (EventBus&) : NamedPage ("S-Mode") {}

void SModePage::onStemsReady (SModeService& service)
{
    sourceName = service.sourceFile.getFileName();
    repaint();
}

juce::String SModePage::getDetail() const
{
    return sourceName;
}

} // namespace kv5
