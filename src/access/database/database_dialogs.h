// The questions of the database managers. Main thread only; without a user interface each is cancelled.
#pragma once

#include <span>

#include "access/database/installed_selectors.h"

/// Starts at the engine that was chosen last. Nothing for a cancel.
std::optional<CLSID> askForEngine(std::span<const InstalledEngine> engines);

/// What the users of a catalog are told, and how long they may go on. A cancel gives false, 1 minute and no message.
bool askDisconnectParams(int32_t* minutes, CXString* message);
