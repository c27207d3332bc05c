// Which collection window is in front. The previews and information windows that belong to one count for it: what the
// user does there is meant for its records. Main thread only.
#pragma once

#include <cstdint>

class CCollectionWindow;

namespace shell {

/// From the back to the front.
uint64_t frontOrderOf(const CCollectionWindow& window);

/// To be called when the window, or one that belongs to it, has been activated. Tells the extensions when that brings
/// another collection window to the front.
void noteInFront(const CCollectionWindow& window);

}  // namespace shell
