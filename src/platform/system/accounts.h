// The machine's user accounts and addresses. Safe to call from any thread.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

struct Account {
  std::string name;
  std::string home;
};

/// The account that the process runs under.
std::optional<Account> currentAccount();
/// Whether the machine has an account of that name. Nothing when that can't be told now.
std::optional<bool> hasAccount(const std::string& name);
/// The name of the account that a file or folder belongs to, or its number if it has none.
std::optional<std::string> ownerOf(const std::string& path);

/// Asks PAM, as service "folionix", whether the password is the account's and the account may be
/// used. A refusal can take seconds. `rulesFolder` stands in for /etc/pam.d when it is given.
bool verifyAccount(const std::string& name, const std::string& password, const char* rulesFolder = nullptr);

std::string hostName();
/// The IPv4 addresses of the network interfaces, in dotted form.
std::vector<std::string> localAddresses();

}  // namespace platform
