// What a record knows of the state in which its asset was read, and whether the asset has changed since then.
//
// A state is the modification ID that the asset's store gives. Some programs change a file and keep its time, or give
// everything in an archive the same one, so the size counts too, unless updates leave that alone.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "platform/com/interface_ptr.h"

namespace platform {
struct FileStatus;
}
struct CAppEnv;
struct ICatalog;

namespace cataloging {

/// Holds none of the values, so it sees each change of the record.
class KnownState {
 public:
  KnownState(CAppEnv* env, ICatalog* catalog, IAssetInformation* record)
      : env_(env), catalog_(catalog), record_(record) {}

  /// For a record whose asset is about to be read. The next update reads it again if it may still change without
  /// showing it.
  static CXString toKeep(IAssetAccess* asset, const CXString& present);

  /// Of a file, or of what is packed in one.
  static std::optional<uint64_t> sizeOf(IAssetAccess* asset);

  // ---- Has the asset changed? `present` is its state now.

  /// Whether the record has read all that the asset holds.
  bool isCurrent(IAssetAccess* asset, const CXString& present) const;
  /// The same for one of many files, which takes no time. Where it says no, the other one may say yes.
  bool isCurrent(const platform::FileStatus& file) const;
  /// Whether the asset is the one that the user sees in the record. Some disks and backups cut times to whole seconds.
  bool isAsCataloged(IAssetAccess* asset, const CXString& present) const;
  /// For a record out of a list, whose times a spreadsheet may have rounded to minutes, or written in a way of its own.
  /// Whether the record has read all that the asset holds. It then knows the exact state again.
  bool restoreFromList(IAssetAccess* asset, const CXString& present) const;
  /// Whether the asset has the size and the time that such a record tells.
  bool isAsListed(IAssetAccess* asset) const;
  /// Has the next update read the asset, also if that stays as it is. False where it would do so anyway.
  bool leaveUnread() const;
  /// Whether the record's own reference may lead to another asset: to another scene, once the video has been edited.
  /// Only a walk through the whole video tells.
  bool mayLieElsewhere(IAssetAccess* asset, const CXString& present) const;
  /// Whether the one state is the other as a disk keeps it that cuts its times off: most external ones do.
  static bool isCutOff(const CXString& present, const CXString& known);
  /// What a file in another place, whose state is `present`, has in common with the asset that the record has read. A
  /// slide has no size, and goes by its time.
  enum class Likeness { kNone, kSize, kSizeAndTime };
  Likeness likenessOf(IAssetAccess* file, const CXString& present) const;

  // ---- When the program itself changes, copies or moves the asset

  /// The state to name as the former one, before the change. If somebody else has changed the asset and kept its time,
  /// no record knows it.
  CXString beforeOwnChange(IAssetAccess* asset, const CXString& present) const;
  /// False for a record that did not know the former state, and so has yet to read the asset.
  bool followOwnChange(const CXString& former, const CXString& present) const;

  /// What a record is to know once it has the values of its asset in a new place.
  struct AfterMove {
    std::optional<CXString> state;
    bool isUnread = false;
  };
  /// Comes before those values. `contentsChanged` says that the asset has changed in a way that no record knows.
  AfterMove beforeMove(IAssetAccess* asset, const std::optional<CXString>& former, bool contentsChanged) const;
  bool finishMove(const AfterMove& known) const;

  // ---- Copies in the central folder, whose records also know their source

  /// A source in its state, as records remember it. Cameras without a clock give all their files the same time, so it
  /// says more than that.
  static CXString describeSource(IAssetAccess* source, const CXString& state);
  /// By the record's text about its copy.
  static bool isCopiedSource(const CXString& text, const CXString& source);
  /// Whether that very file lies there, which may have been edited. False where the disk does not tell.
  static bool isCopiedFile(const CXString& text, const CXString& source);
  /// Whether it may be a copy of that file, which nobody has changed since.
  static bool mayBeOfCopiedFile(const CXString& text, const CXString& source);
  /// What tells that file from all others on its disk, by the record's text. Empty where the disk does not tell.
  static std::string sourceFileIn(const CXString& text);
  /// False also for a record that remembers no source.
  bool hasChangedSource(const CXString& source) const;
  /// Whether a backup or a new disk has given the unchanged source another number. A share tells the same one.
  bool hasRenumberedSource(const CXString& source) const;
  bool isUnchangedCopy(IAssetAccess* copy, const CXString& copyState) const;
  /// Since the one was copied from the other, so that neither may take the other's place.
  bool haveBothChanged(const CXString& source, IAssetAccess* copy, const CXString& copyState) const;
  /// A catalog without the field is left alone.
  bool rememberCopy(const CXString& source, const CXString& copyState) const;
  /// For a copy of the source that has taken its place.
  bool followSource(const CXString& source) const;
  /// For an asset that is about to be read again. Once the record has its new size, only this tells that a copy has
  /// changed and kept its time.
  void noteChangedCopy(IAssetAccess* copy, const CXString& present) const;

 private:
  std::optional<CXString> stored() const;
  /// False also if there is nothing to compare.
  bool isOfSize(uint64_t size) const;
  struct Copied;
  std::optional<Copied> copied() const;
  bool hasKnownSize(IAssetAccess* asset) const;

  CAppEnv* const env_;
  ICatalog* const catalog_;
  const CInterfacePtr<IAssetInformation> record_;
};

}  // namespace cataloging
