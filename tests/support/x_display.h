// A private X server with a window manager, for tests that need real input. Qt chooses its platform once, so make the
// display in a process that has shown no window yet, such as a ProcessStep. The server ends with that process.
#pragma once

#include <string>
#include <vector>

/// Starts Xvfb and openbox and points DISPLAY at them. False when they cannot be started.
bool startXDisplay();

/// Runs xdotool to its end: `xdotool({"key", "ctrl+q"})`.
bool xdotool(std::vector<std::string> arguments);
