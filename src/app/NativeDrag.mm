#include "app/NativeDrag.h"

#import <AppKit/AppKit.h>

namespace kv5
{

namespace
{
NSArray<NSString*>* draggedTypes()
{
    // The system still offers file names under this type.
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wdeprecated-declarations"
    NSString* const fileNames = NSFilenamesPboardType;
#pragma clang diagnostic pop

    return @[
        @"public.file-url",
        @"public.audio",
        @"public.url",
        @"public.item",
        NSPasteboardTypeFileURL,
        NSPasteboardTypeURL,
        NSPasteboardTypeString,
        fileNames,
        @"com.apple.pasteboard.promised-file-url"
    ];
}

void registerTypes (NSView* view)
{
    [view unregisterDraggedTypes];
    [view registerForDraggedTypes:draggedTypes()];
}

void bringToForeground()
{
    [NSApp setActivationPolicy:NSApplicationActivationPolicyRegular];

#if __MAC_OS_X_VERSION_MAX_ALLOWED >= 140000
    if (@available (macOS 14.0, *))
    {
        [NSApp activate];
        return;
    }
#endif

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wdeprecated-declarations"
    [NSApp activateIgnoringOtherApps:YES];
#pragma clang diagnostic pop
}

void logWindowState (NSWindow* window)
{
    NSLog (@"[KV5-DnD]   Window isKeyWindow: %@", [window isKeyWindow] ? @"YES" : @"NO");
    NSLog (@"[KV5-DnD]   Window isMainWindow: %@", [window isMainWindow] ? @"YES" : @"NO");
}

void registerAgain (NSView* view)
{
    registerTypes (view);

    NSArray<NSPasteboardType>* const registered = [view registeredDraggedTypes];
    NSLog (@"[KV5-DnD] Deferred re-registration: %lu types", (unsigned long) [registered count]);

    for (NSPasteboardType type in registered)
        NSLog (@"[KV5-DnD]   - %@", type);

    if (NSWindow* const window = [view window])
        logWindowState (window);
}
} // namespace

void registerNativeDragTypes (void* nativeView)
{
    if (nativeView == nullptr)
    {
        NSLog (@"[KV5-DnD] ERROR: nativeViewHandle is null");
        return;
    }

    NSView* const view = (__bridge NSView*) nativeView;

    NSLog (@"[KV5-DnD] === Registering drag types on NSView ===");
    NSLog (@"[KV5-DnD]   View class: %@", NSStringFromClass ([view class]));
    NSLog (@"[KV5-DnD]   View window: %@", [view window]);

    registerTypes (view);
    NSLog (@"[KV5-DnD]   Registered %lu drag types on view", (unsigned long) [[view registeredDraggedTypes] count]);

    bringToForeground();

    if (NSWindow* const window = [view window])
    {
        [window makeKeyAndOrderFront:nil];
        [window setAcceptsMouseMovedEvents:YES];
        logWindowState (window);
    }

    // Once more when the window has come up. The table holds the view weakly: it may be gone by then.
    NSHashTable<NSView*>* const weakView = [NSHashTable weakObjectsHashTable];
    [weakView addObject:view];

    dispatch_after (dispatch_time (DISPATCH_TIME_NOW, (int64_t) (0.5 * NSEC_PER_SEC)), dispatch_get_main_queue(), ^{
        if (NSView* const stillThere = [weakView anyObject])
            registerAgain (stillThere);
    });

    NSLog (@"[KV5-DnD] === Initial registration complete, deferred re-registration scheduled ===");
}

} // namespace kv5
