// What the server program was asked to do.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

struct CommandLine {
  enum class Task { kServe, kAddCatalog, kSetPassword, kSaveUser, kRemoveUser, kListUsers };

  /// Nothing for arguments that make no sense.
  static std::optional<CommandLine> parse(std::span<char* const> arguments);

  Task task = Task::kServe;
  std::string folder;   ///< Empty for the default one.
  std::string catalog;  ///< To be added.
  uint16_t port = 0;    ///< 0 for the configured one.
  std::string user;
  std::vector<std::string> roles;  ///< Of that user; empty to leave them.
};
