#include "apps/server/password_input.h"

#include <termios.h>
#include <unistd.h>

#include <iostream>

#include "base/util/scope_guard.h"

std::string readPassword(const char* prompt) {
  termios terminal{};
  const bool isTerminal = ::tcgetattr(STDIN_FILENO, &terminal) == 0;
  const ScopeGuard restore([&] {
    if (isTerminal) ::tcsetattr(STDIN_FILENO, TCSANOW, &terminal);
  });
  if (isTerminal) {
    termios silent = terminal;
    silent.c_lflag &= ~static_cast<tcflag_t>(ECHO);
    ::tcsetattr(STDIN_FILENO, TCSANOW, &silent);
    std::cerr << prompt << ": ";
  }
  std::string password;
  std::getline(std::cin, password);
  if (isTerminal) std::cerr << '\n';
  return password;
}
