#include "plugins/stores/zip/passwords.h"

#include "base/error/error.h"
#include "base/text/code_page.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/stores/zip/dialogs.h"
#include "plugins/stores/zip/zip_error.h"

void ZipPasswords::initialize(IOptions* options) {
  const std::scoped_lock guard(lock_);
  options_ = options;
  known_.clear();
  rejected_.clear();
  startBrowsing();
}

void ZipPasswords::reject(const EncryptionHeader& member, const tDecryptionKey& password) {
  const std::scoped_lock guard(lock_);
  rejected_.emplace(member, password);
}

std::optional<MemberKey> ZipPasswords::tryKnown(const LockedMember& member) {
  const std::scoped_lock guard(lock_);
  for (const tDecryptionKey& password : known_) {
    if (rejected_.contains({member.header, password})) continue;
    if (const auto key = unlock(member.entry, member.header, password)) return MemberKey{password, *key};
  }
  return std::nullopt;
}

std::optional<MemberKey> ZipPasswords::tryNew(const LockedMember& member, const CXString& password) {
  for (const std::string& bytes : {password.toUtf8(), text::toForeign(password.view())}) {
    const tDecryptionKey candidate(bytes);
    const auto key = unlock(member.entry, member.header, candidate);
    const std::scoped_lock guard(lock_);
    if (!key || rejected_.contains({member.header, candidate})) continue;
    known_.push_back(candidate);
    return MemberKey{candidate, *key};
  }
  return std::nullopt;
}

bool ZipPasswords::mayAsk(PasswordQuestion question) {
  if (question == PasswordQuestion::kNone || (question == PasswordQuestion::kBrowsing && !asksWhileBrowsing_)) {
    return false;
  }
  CInterfacePtr<IOptions> options;
  {
    const std::scoped_lock guard(lock_);
    options = options_;
  }
  const auto application = options.as<IOptionsApplication>();
  bool allowed = false;
  return application && SUCCEEDED(application->canShowUI(&allowed)) && allowed;
}

std::optional<MemberKey> ZipPasswords::GetDecryptionKeys(const LockedMember& member, PasswordQuestion question) {
  if (const auto known = tryKnown(member)) return known;
  return mayAsk(question) ? ask(member, question == PasswordQuestion::kBrowsing) : std::nullopt;
}

std::optional<MemberKey> ZipPasswords::ask(const LockedMember& member, bool browsing) {
  while (true) {
    CXString password;
    switch (askForPassword({member.name, member.archiveName, browsing}, &password)) {
      case PasswordAnswer::kGiven:
        if (const auto key = tryNew(member, password)) return key;
        showWrongPassword();
        break;
      case PasswordAnswer::kSkipped:
        return std::nullopt;
      case PasswordAnswer::kCancelled:
        if (browsing) {
          asksWhileBrowsing_ = false;
        } else {
          fail(Error::kUserCancel);
        }
        return std::nullopt;
    }
  }
}
