#pragma once

#include "core/RelayLogger.h"

/** Takes the log's lines while it lives. Unlike replacing the framework's logger, this is safe while workers talk. */
class LogTap
{
public:
    explicit LogTap (kv5::RelayLogger::Target lineTarget) : target (std::move (lineTarget)) { use (this); }
    ~LogTap() { use (outer); }

    /** Once, before any thread logs; the first tap does it otherwise. */
    static void install() { getRelay(); }

private:
    static kv5::RelayLogger& getRelay()
    {
        static auto* relay = []
        {
            kv5::RelayLogger::shared(); // makes itself the current logger at its first use
            auto* created = new kv5::RelayLogger();
            created->setTarget (passOn);
            juce::Logger::setCurrentLogger (created);
            return created;
        }();

        return *relay;
    }

    static void passOn (const juce::String& line) { kv5::RelayLogger::shared().logMessage (line); }

    static void use (LogTap* tap)
    {
        innermost = tap;
        getRelay().setTarget (tap != nullptr ? tap->target : passOn);
    }

    static inline LogTap* innermost = nullptr;
    LogTap* const outer = innermost;
    const kv5::RelayLogger::Target target;

    JUCE_DECLARE_NON_COPYABLE (LogTap)
};
