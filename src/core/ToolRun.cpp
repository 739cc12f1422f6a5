#include "core/ToolRun.h"

#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace kv5
{

namespace
{
    constexpr int stopCheckIntervalMs = 50;

    /** A child in a process group of its own, which leaves neither processes nor descriptors behind. */
    class Child
    {
    public:
        Child (const juce::String& tool, const juce::StringArray& arguments)
        {
            // A child of another thread that inherited the writing end would keep this pipe from ending.
            static std::mutex starting;
            const std::lock_guard lock (starting);

            int ends[2];

            if (pipe (ends) != 0)
                return;

            for (const auto end : ends)
                fcntl (end, F_SETFD, FD_CLOEXEC);

            readingEnd = ends[0];
            id = spawn (tool, arguments, ends[1]);
            close (ends[1]);
        }

        ~Child()
        {
            if (isRunning())
            {
                kill (-id, SIGKILL);

                while (waitpid (id, nullptr, 0) < 0 && errno == EINTR)
                    continue;
            }

            if (readingEnd >= 0)
                close (readingEnd);
        }

        /** True from its start until waitForExit() has seen it end. */
        bool isRunning() const noexcept { return id > 0; }

        /** False when it fell silent without closing its output, or was no longer wanted. */
        bool readAll (juce::OutputStream& output, int silenceLimitMs, const std::function<bool()>& shouldStop) const
        {
            const auto waitMs = shouldStop ? std::min (silenceLimitMs, stopCheckIntervalMs) : silenceLimitMs;

            for (int silentMs = 0;;)
            {
                pollfd request { readingEnd, POLLIN, 0 };
                const auto numReady = poll (&request, 1, waitMs);
                silentMs = numReady == 0 ? silentMs + waitMs : 0;

                if ((numReady == 0 && silentMs >= silenceLimitMs) || (shouldStop && shouldStop()))
                    return false;

                if (numReady == 0)
                    continue;

                char chunk[16384];
                const auto numBytes = numReady > 0 ? read (readingEnd, chunk, sizeof (chunk)) : -1;

                if (numBytes > 0)
                    output.write (chunk, (size_t) numBytes);
                else if (numBytes == 0 || errno != EINTR)
                    return numBytes == 0;
            }
        }

        bool waitForExit (int limitMs)
        {
            const auto end = juce::Time::getMillisecondCounterHiRes() + limitMs;

            while (waitpid (id, nullptr, WNOHANG) == 0)
            {
                if (juce::Time::getMillisecondCounterHiRes() > end)
                    return false;

                juce::Thread::sleep (1);
            }

            id = 0;
            return true;
        }

    private:
        /** 0 when it could not be started. */
        static pid_t spawn (const juce::String& tool, const juce::StringArray& arguments, int outputEnd)
        {
            std::vector<char*> words { const_cast<char*> (tool.toRawUTF8()) };

            for (const auto& argument : arguments)
                words.push_back (const_cast<char*> (argument.toRawUTF8()));

            words.push_back (nullptr);

            posix_spawn_file_actions_t actions;
            posix_spawn_file_actions_init (&actions);
            posix_spawn_file_actions_adddup2 (&actions, outputEnd, STDOUT_FILENO);
            posix_spawn_file_actions_adddup2 (&actions, outputEnd, STDERR_FILENO);

            posix_spawnattr_t attributes;
            posix_spawnattr_init (&attributes);
            posix_spawnattr_setflags (&attributes, POSIX_SPAWN_SETPGROUP);

            pid_t started = 0;
            const auto error = posix_spawnp (&started, words.front(), &actions, &attributes, words.data(), environ);

            posix_spawnattr_destroy (&attributes);
            posix_spawn_file_actions_destroy (&actions);
            return error == 0 ? started : 0;
        }

        pid_t id = 0;
        int readingEnd = -1;

        JUCE_DECLARE_NON_COPYABLE (Child)
    };
} // namespace

ToolRun runTool (const juce::String& tool, const juce::StringArray& arguments, int silenceLimitMs, const std::function<bool()>& shouldStop)
{
    Child child (tool, arguments);

    if (! child.isRunning())
        return { ToolRun::Outcome::notStarted, {} };

    juce::MemoryOutputStream output;

    if (! child.readAll (output, silenceLimitMs, shouldStop) || ! child.waitForExit (silenceLimitMs))
        return { ToolRun::Outcome::timedOut, {} };

    return { ToolRun::Outcome::finished, output.toString() };
}

} // namespace kv5
