#include "apps/server/command_line.h"

#include <charconv>
#include <string_view>

namespace {

std::optional<uint16_t> parsePort(std::string_view text) {
  uint16_t port = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  if (error != std::errc() || end != text.data() + text.size() || port == 0) return std::nullopt;
  return port;
}

}  // namespace

std::optional<CommandLine> CommandLine::parse(std::span<char* const> arguments) {
  CommandLine line;
  for (size_t index = 0; index < arguments.size(); ++index) {
    const std::string_view option = arguments[index];
    if (option == "--set-password" && line.task == Task::kServe) {
      line.task = Task::kSetPassword;
      continue;
    }
    if (option == "--users" && line.task == Task::kServe) {
      line.task = Task::kListUsers;
      continue;
    }
    if (++index == arguments.size() || *arguments[index] == '\0') return std::nullopt;
    const std::string_view value = arguments[index];
    if (option == "--folder") {
      line.folder = value;
    } else if (option == "--add" && line.task == Task::kServe) {
      line.task = Task::kAddCatalog;
      line.catalog = value;
    } else if (option == "--remove-user" && line.task == Task::kServe) {
      line.task = Task::kRemoveUser;
      line.user = value;
    } else if (option == "--user" && line.task == Task::kServe) {
      line.task = Task::kSaveUser;
      line.user = value;
      line.roles.assign(arguments.begin() + index + 1, arguments.end());
      break;
    } else if (const auto port = option == "--port" ? parsePort(value) : std::nullopt) {
      line.port = *port;
    } else {
      return std::nullopt;
    }
  }
  if (line.port && (line.task == Task::kAddCatalog || line.task == Task::kSetPassword)) return std::nullopt;
  return line;
}
