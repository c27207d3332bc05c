// An archive that is open for reading. Safe to call from any thread.
//
// Every reference to a member opens its archive anew, so the directories of the last few archives are kept while their
// files are unchanged, and so are the unpacked copies of archives that lie in other archives.
#pragma once

#include <atomic>

#include "plugins/sdk/zip/zip_entry_list.h"
#include "plugins/stores/zip/dialogs.h"
#include "plugins/stores/zip/member_data.h"
#include "plugins/stores/zip/passwords.h"

/// What the archives need of their store.
struct ZipStoreContext {
  std::shared_ptr<ZipPasswords> passwords;
  ZipStoreOptions options;
};

/// Set by whatever reads a member once its data turn out to be damaged.
using DamageFlag = std::shared_ptr<std::atomic<bool>>;

class CZipArchive {
 public:
  /// Null for a file that is no archive. One that begins like an archive and cannot be read is reported.
  static std::shared_ptr<CZipArchive> open(const ZipStoreContext& context, IAssetAccess* file);

  const CZipEntryList& members() const { return *members_; }
  const ZipStoreContext& context() const { return context_; }
  IAssetAccess* file() const { return file_; }
  CXString nameOf(size_t index) const { return zip::decodeName(context_.options.nameEncoding, members()[index].name); }

  /// Whether the members are the parts of one document, which are of no interest on their own.
  bool isDocument() const;

  /// To be asked before the members are listed. False, with a report, for an archive in another one when those there
  /// hold too many in all: a few kilobytes could hold millions.
  bool mayListMembers() const;

  /// The extra data, from the member's own header where the directory has none.
  std::vector<uint8_t> extraOf(size_t index) const;
  std::optional<MemberKey> findKey(size_t index, PasswordQuestion question) const;
  /// The path of its file, and that inside another archive. Several archives may have one name.
  CXString location() const;
  /// Whether we know how the member is packed and encrypted.
  bool supports(size_t index) const {
    const tZipEntry& entry = members()[index];
    return entry.isReadable() && (!entry.isEncrypted() || entry.takesPassword());
  }
  /// Null, with the reason reported, for a member that cannot be read.
  std::shared_ptr<ByteSource> openPacked(size_t index, std::optional<MemberKey> key, const DamageFlag& damage) const;
  /// Null, with nothing reported, for data that lie in the archive as they are.
  CInterfacePtr<IDataStream> openStored(size_t index, const DamageFlag& damage) const;

 private:
  struct Place {
    std::vector<uint8_t> extra;
    uint64_t data;  ///< Where the data start, or the header of their encryption.
  };
  friend struct ArchiveOpening;

  std::optional<Place> findPlace(size_t index) const;
  std::optional<EncryptionHeader> encryptionHeader(size_t index) const;

  ZipStoreContext context_;
  CInterfacePtr<IAssetAccess> file_;
  std::shared_ptr<ByteSource> data_;
  std::shared_ptr<const CZipEntryList> members_;
  std::string identity_;    ///< Of the file in its present state; empty when it is not known.
  uint64_t allowance_ = 0;  ///< How much its members may unpack to if they are archives too.
  /// What has been listed of the archives inside of the outermost one, which all of them share.
  std::shared_ptr<std::atomic<size_t>> listedInside_ = std::make_shared<std::atomic<size_t>>(0);
};
