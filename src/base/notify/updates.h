// Process-wide notifications: anyone broadcasts a kind and a value, and every subscriber hears it.
//
// Callbacks run on the broadcasting thread, one broadcast at a time, and may call these functions themselves. Once
// `umsRemove` has returned, no other thread is still inside that callback.
#pragma once

#include <cstdint>

namespace update_kind {
/// Delivered at most once in 10 ms.
inline constexpr int32_t kThrottled = 5;
/// A served catalog is gone. The value points to a title and a text for the user: `const std::pair<CXString,
/// CXString>`.
inline constexpr int32_t kServerHasClosed = 64;
/// What the user may do with the catalogs of a server.
inline constexpr int32_t kUserRightsChanged = 65;
inline constexpr int32_t kPreferencesChanged = 70;
}  // namespace update_kind

using UpdateCallback = void (*)(void* context, int32_t kind, intptr_t value);

bool umsInit();

/// Forgets all subscribers.
void umsExit();

bool umsInstall(void* context, UpdateCallback callback);

/// Removes one subscription of that pair; false when there is none.
bool umsRemove(void* context, UpdateCallback callback);
void umsDoUpdate(int32_t kind, intptr_t value);
