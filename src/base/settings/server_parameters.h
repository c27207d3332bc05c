// The parameters of the server service. They have their defaults until `oprReadPrefs`, which is
// meant for start-up; the getters are safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"
#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"

// The items of an entry of `oprGetDefaultStartupDBs`.
inline constexpr auto kStartupFileNameKey = "DBFN"_fcc;
inline constexpr auto kStartupPasswordKey = "DBPW"_fcc;
inline constexpr auto kStartupFlagsKey = "DBPF"_fcc;

/// Reads the parameters from the settings store and writes back the defaults of those it lacks.
bool oprReadPrefs();
/// Frees the start-up list.
void oprExit();

CXString oprGetDefaultAdministrator();
CXString oprGetDefaultDBFileName();
CXString oprGetDefaultDBBackupNameSuffix();
CXString oprGetDefaultDBLogNameSuffix();
CXString oprGetDefaultDBCollFolderSuffix();
uint32_t oprGetDefaultCacheSize();
uint32_t oprGetDefaultPortNumber();
uint32_t oprGetDefaultCGIPortNumber();
uint32_t oprGetConnectTimeout();
uint32_t oprGetClientIdleTimeout();
uint32_t oprGetClientAnswerTimeout();
uint32_t oprGetAskForSortedTimeout();
uint32_t oprUpdateAdminView();
uint32_t oprDisconnectClientTimeout();
uint32_t oprGetCloseChannelTimeout();
/// A list pack of the catalogs to open at the start, or null. It lives until the next read.
Handle oprGetDefaultStartupDBs();

void oprSetPrefsUpdateFlag();
void oprClearPrefsUpdateFlag();
bool oprPrefsNeedUpdate();
