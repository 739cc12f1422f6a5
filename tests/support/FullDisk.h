#pragma once

#include <csignal>
#include <sys/resource.h>

/** While it lives, no file can grow beyond a number of bytes: writes fail as they do on a full disk. */
class FullDisk
{
public:
    explicit FullDisk (rlim_t maxFileBytes)
    {
        previousHandler = std::signal (SIGXFSZ, SIG_IGN);
        getrlimit (RLIMIT_FSIZE, &previous);
        const rlimit limited { maxFileBytes, previous.rlim_max };
        setrlimit (RLIMIT_FSIZE, &limited);
    }

    ~FullDisk()
    {
        setrlimit (RLIMIT_FSIZE, &previous);
        std::signal (SIGXFSZ, previousHandler);
    }

    FullDisk (const FullDisk&) = delete;
    FullDisk& operator= (const FullDisk&) = delete;

private:
    rlimit previous {};
    void (*previousHandler) (int) = nullptr;
};
