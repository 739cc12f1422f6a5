#include "support/RealtimeGuard.h"

static thread_local RealtimeGuard* activeGuard = nullptr;

RealtimeGuard::RealtimeGuard() noexcept : outer (activeGuard)
{
    activeGuard = this;
}

RealtimeGuard::~RealtimeGuard() noexcept
{
    activeGuard = outer;
}

#if defined(__linux__) && defined(__GLIBC__) && ! defined(KORVANE_SANITIZED)

#include <cstdlib>
#include <dlfcn.h>
#include <pthread.h>

const bool RealtimeGuard::isCounting = true;

struct RealtimeGuardHooks
{
    static void countAllocation() noexcept
    {
        if (activeGuard != nullptr)
            ++activeGuard->allocations;
    }

    static void countLock() noexcept
    {
        if (activeGuard != nullptr)
            ++activeGuard->locks;
    }
};

// The linker prefers these to the C library's functions of the same names, also for calls from shared libraries.
extern "C"
{
    void* __libc_malloc (size_t);
    void* __libc_calloc (size_t, size_t);
    void* __libc_realloc (void*, size_t);
    void* __libc_memalign (size_t, size_t);
    void __libc_free (void*);

    __attribute__ ((visibility ("default"))) void* malloc (size_t size)
    {
        RealtimeGuardHooks::countAllocation();
        return __libc_malloc (size);
    }

    __attribute__ ((visibility ("default"))) void* calloc (size_t count, size_t size)
    {
        RealtimeGuardHooks::countAllocation();
        return __libc_calloc (count, size);
    }

    __attribute__ ((visibility ("default"))) void* realloc (void* memory, size_t size)
    {
        RealtimeGuardHooks::countAllocation();
        return __libc_realloc (memory, size);
    }

    __attribute__ ((visibility ("default"))) void* aligned_alloc (size_t alignment, size_t size)
    {
        RealtimeGuardHooks::countAllocation();
        return __libc_memalign (alignment, size);
    }

    __attribute__ ((visibility ("default"))) void free (void* memory)
    {
        if (memory != nullptr)
            RealtimeGuardHooks::countAllocation();

        __libc_free (memory);
    }

    __attribute__ ((visibility ("default"))) int pthread_mutex_lock (pthread_mutex_t* mutex)
    {
        using Lock = int (*) (pthread_mutex_t*);
        static const auto lock = reinterpret_cast<Lock> (dlsym (RTLD_NEXT, "pthread_mutex_lock"));

        RealtimeGuardHooks::countLock();
        return lock (mutex);
    }
}

#else

const bool RealtimeGuard::isCounting = false;

#endif
