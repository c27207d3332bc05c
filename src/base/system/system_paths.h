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
/// "catalogs" in a server's folder. Otherwise "catalogs" or "Catalogs" in the installation, else that folder itself.
CXString ospGetCatalogsDir();
CXString ospGetUpdateDir();
CXString ospGetAssetsDir();

/// <XDG data folder>/<maker>/<product>, created when it is missing.
CXString ospGetAppDataDir();
// These two lie in the server's folder, or in the user's.
CXString ospGetUserConfDir();
CXString ospGetLogsDir();

/// Gives a server process a folder for all that it keeps, with its preferences. Before any other thread runs. Until
/// then it is `ospGetAppDataDir()`, and the preferences are the user's.
void ospSetServerFolder(const CXString& folder);

/// Without a temporary folder the executable's folder serves, unless `noFallback` is set.
bool ospGetTempDir(bool noFallback, CXString* path);
