// Debugging and interaction entry points that modules may call. The library writes no debugging output, so most of
// them do nothing. Safe on any thread.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

struct uisString255;

void dbgInit();
void dbgExit();
inline void dbgString(const char* /*text*/) {}
inline void dbgNumber(int32_t /*number*/) {}
inline void dbgNewLine() {}
inline void dbgAssert(bool /*condition*/) {}
inline void dbgDelay(uint32_t /*milliseconds*/) {}
inline void dbgMessageStderr(const char* /*text*/) {}
inline void dbgMessagePlatform(const char* /*text*/) {}

/// Whether the pack, and every container in it, can be walked.
bool dbgDumpPack(ConstHandle pack);

/// Turns interaction on.
bool oerInit();
inline void oerExit() {}
bool oerGetInteraction();

/// Answers the previous value.
bool oerSetInteraction(bool interactive);
inline bool oerWaitForForeground() { return true; }
inline void oerInsertParamString(const uisString255* /*text*/) {}
inline void oerWarning(int32_t /*code*/) {}
