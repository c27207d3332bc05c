// The desktop's file manager. Safe to call from any thread.
#pragma once

#include <string>

/// Opens the folder of the absolute path, with the file selected where the desktop offers that.
bool showInFileManager(const std::string& path);
