// Finds the library of a Java runtime when the configured one cannot be loaded.
#pragma once

#include <optional>
#include <string>

/// Whether a Java VM can be made from the library. It stays loaded.
bool canLoadJava(const std::string& library);

/// The one that the user has chosen, now or earlier. Asks on the main thread, and waits for it.
std::optional<std::string> chooseJava();
