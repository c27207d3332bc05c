// The folders of the installation and of the user. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"

/// The file of the base library.
const CXString& getLibraryPath();
/// The installation folder, which holds the base library.
const CXString& getAppFolderPath();
CXString ospGetLibDir();
CXString ospGetConfDir();
CXString ospGetEtcDir();
/// "catalogs" or "Catalogs" in the installation folder, else that folder itself.
CXString ospGetCatalogsDir();
CXString ospGetUpdateDir();
CXString ospGetAssetsDir();

/// <XDG data folder>/<maker>/<product>, created when it is missing.
CXString ospGetAppDataDir();
// These two lie in the installation folder for a server, and in the user's folder otherwise.
CXString ospGetUserConfDir();
CXString ospGetLogsDir();

/// Without a temporary folder the executable's folder serves, unless `noFallback` is set.
bool ospGetTempDir(bool noFallback, CXString* path);
