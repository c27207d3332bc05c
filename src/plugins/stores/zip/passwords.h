// The passwords that the user has given for archives, as the keys made from them. Safe to call from any thread; no lock
// is held while a question is open.
#pragma once

#include <atomic>
#include <mutex>
#include <set>

#include "interfaces/options/options.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/zip/zip_cipher.h"

enum class PasswordQuestion {
  kNone,       ///< Only the passwords that are known already.
  kForMember,  ///< The user wants this very member.
  kBrowsing,   ///< The user may pass over members, one or all of them.
};

/// A member that is encrypted, and how the question names it.
struct LockedMember {
  const tZipEntry& entry;
  EncryptionHeader header;
  CXString name;
  CXString archiveName;
};

struct MemberKey {
  tDecryptionKey password;
  tDecryptionKey data;
};

class ZipPasswords {
 public:
  /// Forgets all passwords.
  void initialize(IOptions* options);
  /// A cancel holds until the next archive is looked into.
  void startBrowsing() { asksWhileBrowsing_ = true; }

  /// Nothing when no password is known, or the user gives none. A cancel is reported, unless it came while browsing.
  std::optional<MemberKey> GetDecryptionKeys(const LockedMember& member, PasswordQuestion question);
  /// The password seemed to fit, but its data are wrong. It is not tried on that member again.
  void reject(const EncryptionHeader& member, const tDecryptionKey& password);

 private:
  std::optional<MemberKey> tryKnown(const LockedMember& member);
  std::optional<MemberKey> tryNew(const LockedMember& member, const CXString& password);
  std::optional<MemberKey> ask(const LockedMember& member, bool browsing);
  bool mayAsk(PasswordQuestion question);

  std::mutex lock_;
  CInterfacePtr<IOptions> options_;
  std::vector<tDecryptionKey> known_;
  std::set<std::pair<EncryptionHeader, tDecryptionKey>> rejected_;
  std::atomic<bool> asksWhileBrowsing_ = true;
};
