#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include <juce_gui_basics/juce_gui_basics.h>
#include "app/TypedAccents.h"

#if JUCE_LINUX
#include <xkbcommon/xkbcommon-compose.h>
#endif

namespace kv5
{

#if JUCE_LINUX
namespace
{
juce::X11Symbols::XLookupString lookupString = nullptr;
xkb_compose_state* sequence = nullptr;
juce::Component::SafePointer<juce::Component> sequenceField;
juce::String unjoined; ///< What the keys of the sequence type each by itself.

/** The framework asks what each key types that is pressed. The text is the answer, though the framework declares it constant. */
int lookupStringForFramework (XKeyEvent* event, const char* text, int size, KeySym* symbol, XComposeStatus* status)
{
    const auto length = lookupString (event, text, size, symbol, status);
    auto* focused = juce::Component::getCurrentlyFocusedComponent();
    auto* field = dynamic_cast<juce::TextInputTarget*> (focused);
    const auto isTyping = field != nullptr && field->isTextInputActive() && ! focused->isCurrentlyBlockedByAnotherModalComponent()
                          && (event->state & (ControlMask | Mod1Mask)) == 0;

    if (! isTyping || sequenceField != focused) // shortcuts, keys that play samples, and the next field
    {
        xkb_compose_state_reset (sequence);
        unjoined.clear();
        sequenceField = focused;
    }

    if (! isTyping || xkb_compose_state_feed (sequence, static_cast<xkb_keysym_t> (*symbol)) == XKB_COMPOSE_FEED_IGNORED) // as Shift is
        return length;

    switch (xkb_compose_state_get_status (sequence))
    {
        case XKB_COMPOSE_NOTHING:
            return length;

        case XKB_COMPOSE_CANCELLED: // no letter is joined of "´" and "t"
            if (unjoined.isNotEmpty())
                field->insertTextAtCaret (std::exchange (unjoined, {}));

            return length;

        case XKB_COMPOSE_COMPOSING:
            unjoined += juce::String::fromUTF8 (text, length);
            break;

        case XKB_COMPOSE_COMPOSED:
            unjoined.clear();
            xkb_compose_state_get_utf8 (sequence, const_cast<char*> (text), static_cast<size_t> (size));
            field->insertTextAtCaret (juce::CharPointer_UTF8 (text)); // the framework takes one letter from each key, but some Arabic ones type two
            break;
    }

    *const_cast<char*> (text) = 0;
    *symbol = XK_Multi_key; // for which the framework types nothing
    return 0;
}
} // namespace
#endif

void joinTypedAccents()
{
#if JUCE_LINUX
    setlocale (LC_CTYPE, "");
    const std::string locale = setlocale (LC_CTYPE, nullptr);
    setlocale (LC_CTYPE, "C"); // before the table is read: other threads compare names meanwhile
    auto* context = xkb_context_new (XKB_CONTEXT_NO_DEFAULT_INCLUDES);

    if (auto* table = xkb_compose_table_new_from_locale (context, locale.c_str(), XKB_COMPOSE_COMPILE_NO_FLAGS))
    {
        sequence = xkb_compose_state_new (table, XKB_COMPOSE_STATE_NO_FLAGS);
        lookupString = std::exchange (juce::X11Symbols::getInstance()->xLookupString, lookupStringForFramework);
    }
#endif
}

} // namespace kv5
