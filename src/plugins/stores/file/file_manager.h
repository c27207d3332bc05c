// The desktop's file manager. Safe to call from any thread.
#pragma once

#include <string>

/// Opens the folder of the absolute path, with the file selected where the desktop offers that. Never waits, though the
/// file manager may take long to start: the user hears of a failure when it is known.
void showInFileManager(const std::string& path);
