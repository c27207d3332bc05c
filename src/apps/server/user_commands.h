// Administers the users of the server that runs on this machine, as its administrator. Each command reads the passwords
// that it needs, the administrator's first. False, with an error, on failure.
#pragma once

#include <string>
#include <vector>

namespace user_commands {

/// Creates the user or changes an existing one. Without roles, those of an existing user stay.
bool saveUser(const std::string& name, const std::vector<std::string>& roles);
bool removeUser(const std::string& name);
/// Prints a line for each user: the name, then each role after a tab.
bool listUsers();

}  // namespace user_commands
