#pragma once

#include "core/Juce.h"

/** A window without a display, which notes what it is asked to paint. */
class FakeWindow : public juce::Component
{
public:
    explicit FakeWindow (juce::Component& content)
    {
        setSize (content.getWidth(), content.getHeight());
        addAndMakeVisible (content);
        setVisible (true);
        addToDesktop (0);
    }

    ~FakeWindow() override { removeFromDesktop(); }

    bool isMinimised = false;
    bool isActive = false; ///< Else the keyboard is another program's, until a component takes it.
    juce::RectangleList<int> marked;

private:
    struct Peer : juce::ComponentPeer
    {
        Peer (FakeWindow& window, int flags) : ComponentPeer (window, flags), owner (window) {}

        void repaint (const juce::Rectangle<int>& area) override { owner.marked.add (area); }
        bool isMinimised() const override { return owner.isMinimised; }
        juce::Rectangle<int> getBounds() const override { return owner.getBounds(); }

        void* getNativeHandle() const override { return nullptr; }
        void setVisible (bool) override {}
        void setTitle (const juce::String&) override {}
        void setBounds (const juce::Rectangle<int>&, bool) override {}
        juce::Point<float> localToGlobal (juce::Point<float> position) override { return position; }
        juce::Point<float> globalToLocal (juce::Point<float> position) override { return position; }
        void setMinimised (bool) override {}
        void setFullScreen (bool) override {}
        bool isFullScreen() const override { return false; }
        void setIcon (const juce::Image&) override {}
        bool contains (juce::Point<int>, bool) const override { return false; }
        OptionalBorderSize getFrameSizeIfPresent() const override { return {}; }
        juce::BorderSize<int> getFrameSize() const override { return {}; }
        bool setAlwaysOnTop (bool) override { return false; }
        void toFront (bool) override {}
        void toBehind (ComponentPeer*) override {}
        bool isFocused() const override { return owner.isActive; }
        void grabFocus() override { owner.isActive = true; }
        void performAnyPendingRepaintsNow() override {}
        void setAlpha (float) override {}
        juce::StringArray getAvailableRenderingEngines() override { return {}; }
        void textInputRequired (juce::Point<int>, juce::TextInputTarget&) override {}

       #if JUCE_MAJOR_VERSION > 7
        bool isShowing() const override { return true; }
       #endif

        FakeWindow& owner;
    };

    juce::ComponentPeer* createNewPeer (int flags, void*) override { return new Peer (*this, flags); }
};
