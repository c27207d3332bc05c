// The portable layer's progress calls, which show nothing: progress is reported through `IProgress`.
#pragma once

#include <cstdint>

struct uisString255;

inline bool upgNew() { return false; }
inline bool upgStart() { return false; }
inline bool upgSetMax(int32_t /*maximum*/) { return false; }
inline bool upgSetString(const uisString255* /*text*/) { return false; }
inline bool upgSetPhase(int32_t /*phase*/) { return false; }
inline bool upgAddValue(int32_t /*amount*/) { return false; }
inline bool upgSetValue(int32_t /*value*/) { return false; }
inline bool upgContinue() { return false; }
inline void upgEnd() {}
inline void upgCancel() {}
