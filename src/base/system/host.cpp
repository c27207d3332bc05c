/*
 * Answers who runs the process, gives random numbers and byte order conversions, and tells whether
 * a host is this machine. The address check tries the loopback address first, then the machine's
 * own addresses and last the names in the preferences.
 */
#include "base/system/host.h"

#include <arpa/inet.h>

#include <algorithm>
#include <random>

#include "base/config/config_keys.h"
#include "platform/system/accounts.h"

namespace {

// Matches whole entries by exact case. Empty pieces, as between the comma and the blank of "one,
// two", are skipped, so an empty name matches nothing.
bool listsName(std::u16string_view list, std::u16string_view name) {
  for (size_t start = 0; start < list.size();) {
    const size_t end = std::min(list.find_first_of(u"\t ,;", start), list.size());
    if (end > start && list.substr(start, end - start) == name) return true;
    start = end + 1;
  }
  return false;
}

}  // namespace

bool osuGetCurrentUser(CXString* name) {
  const auto account = platform::currentAccount();
  if (account) *name = account->name;
  return account.has_value();
}

CXString osuGetUserName() {
  CXString name;
  osuGetCurrentUser(&name);
  return name;
}

int32_t osuRandom() {
  // One generator per thread, so no lock is needed.
  thread_local std::minstd_rand generator(std::random_device{}());
  return std::uniform_int_distribution<int32_t>(0, INT16_MAX)(generator);
}

uint32_t osuLongNetToHost(uint32_t value) { return ntohl(value); }
uint32_t osuLongHostToNet(uint32_t value) { return htonl(value); }
uint16_t osuShortNetToHost(uint16_t value) { return ntohs(value); }
uint16_t osuShortHostToNet(uint16_t value) { return htons(value); }

bool oneIsLocalAddress(const CXString& host) {
  const CXString name = host.view().substr(0, host.view().find(u':'));
  if (name == u"127.0.0.1") return true;
  // Read once and then kept for the life of the process.
  static const std::vector<std::string> addresses = platform::localAddresses();
  return std::ranges::count(addresses, name.toUtf8()) > 0 || listsName(config::kLocalAddresses.text(), name);
}
