#include "platform/system/accounts.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <pwd.h>
#include <security/pam_appl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>

namespace platform {
namespace {

struct Credentials {
  const std::string& name;
  const std::string& password;
};

/// PAM frees the answers.
int answerPrompts(int count, const pam_message** prompts, pam_response** answers, void* context) {
  const auto& credentials = *static_cast<const Credentials*>(context);
  *answers = static_cast<pam_response*>(std::calloc(static_cast<size_t>(count), sizeof(pam_response)));
  if (!*answers) return PAM_BUF_ERR;
  for (int i = 0; i < count; ++i) {
    if (prompts[i]->msg_style == PAM_PROMPT_ECHO_OFF) (*answers)[i].resp = ::strdup(credentials.password.c_str());
    if (prompts[i]->msg_style == PAM_PROMPT_ECHO_ON) (*answers)[i].resp = ::strdup(credentials.name.c_str());
  }
  return PAM_SUCCESS;
}

constexpr size_t kEntryBytes = 16384;

std::optional<Account> readAccount(uid_t id) {
  std::vector<char> buffer(kEntryBytes);
  passwd entry{};
  passwd* found = nullptr;
  if (::getpwuid_r(id, &entry, buffer.data(), buffer.size(), &found) != 0 || !found) return std::nullopt;
  return Account{entry.pw_name, entry.pw_dir};
}

bool holdsZero(const std::string& text) { return text.find('\0') != std::string::npos; }

}  // namespace

std::optional<Account> currentAccount() {
  // Every new record names its user, and the system reads its list of users for each question.
  static std::mutex lock;
  static std::map<uid_t, Account> known;
  const std::scoped_lock guard(lock);
  const uid_t id = ::geteuid();
  const auto entry = known.find(id);
  if (entry != known.end()) return entry->second;
  const auto account = readAccount(id);
  if (account) known.emplace(id, *account);
  return account;
}

std::optional<bool> hasAccount(const std::string& name) {
  std::vector<char> buffer(kEntryBytes);
  passwd entry{};
  passwd* found = nullptr;
  const int error = ::getpwnam_r(name.c_str(), &entry, buffer.data(), buffer.size(), &found);
  if (error != 0 && error != ENOENT) return std::nullopt;
  return found != nullptr;
}

std::optional<std::string> ownerOf(const std::string& path) {
  struct stat status {};
  if (::stat(path.c_str(), &status) != 0) return std::nullopt;
  const auto account = readAccount(status.st_uid);
  return account ? account->name : std::to_string(status.st_uid);
}

bool verifyAccount(const std::string& name, const std::string& password, const char* rulesFolder) {
  if (name.empty() || holdsZero(name) || holdsZero(password)) return false;
  Credentials credentials{name, password};
  const pam_conv conversation{answerPrompts, &credentials};
  pam_handle_t* session = nullptr;
  int result = ::pam_start_confdir("folionix", name.c_str(), &conversation, rulesFolder, &session);
  if (result != PAM_SUCCESS) return false;
  constexpr int kFlags = PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK;
  result = ::pam_authenticate(session, kFlags);
  if (result == PAM_SUCCESS) result = ::pam_acct_mgmt(session, kFlags);
  ::pam_end(session, result);
  return result == PAM_SUCCESS;
}

std::string hostName() {
  char name[HOST_NAME_MAX + 1] = {};
  return ::gethostname(name, HOST_NAME_MAX) == 0 ? name : "";
}

std::vector<std::string> localAddresses() {
  ifaddrs* first = nullptr;
  if (::getifaddrs(&first) != 0) return {};
  const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(first, ::freeifaddrs);
  std::vector<std::string> addresses;
  for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
    if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
    const in_addr& address = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr;
    char text[INET_ADDRSTRLEN];
    if (::inet_ntop(AF_INET, &address, text, sizeof text)) addresses.emplace_back(text);
  }
  return addresses;
}

}  // namespace platform
