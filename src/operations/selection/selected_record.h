// What a run over selected records hands to its operation, and how an operation describes itself to the run.
#pragma once

#include <cstdint>
#include <functional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/super_collection_types.h"
#include "operations/selection/selection_texts.h"
#include "platform/com/interface_ptr.h"

class CPictaraSession;
struct CAppEnv;

/// The record at hand with its surroundings. It lives for that record's turn.
struct SelectedRecord {
  CPictaraSession* session = nullptr;
  CAppEnv* env = nullptr;
  tRecordRec id{};
  CInterfacePtr<ICatalog> catalog{};
  CInterfacePtr<IAssetTagCollection> collection{};
  CInterfacePtr<ICategories> categories{};
  /// Null in a run on one catalog.
  CInterfacePtr<IAssetTagSuperCollection> superCollection{};
  CInterfacePtr<IAssetTag> tag{};
  CInterfacePtr<IAssetInformation> values{};
  CXString name{};
  CXString assetName{};
  /// Null unless the operation needs it.
  CInterfacePtr<IAssetAccess> asset{};
  /// `asset` is a colour plate or a side file. These come before the record's own asset.
  bool related = false;
  /// The record's own asset, also while a related file has its turn.
  CInterfacePtr<IAssetAccess> ownAsset{};
};

/// On failure a routine leaves its error pending, and the run goes on with the next record.
using tSelectionRecordProc = std::function<bool(const SelectedRecord&)>;
/// Comes before the first record's routine, and may change whether assets are opened.
using tSelectionPrepareProc = std::function<bool(const SelectedRecord& first, bool* needAsset)>;
using tSelectionCancelProc = std::function<void()>;

/// What an operation asks of the run.
namespace run_flag {
inline constexpr uint32_t kNeedAsset = 0x001;
/// The asset may be fetched from a server, if the user has the right.
inline constexpr uint32_t kTransfer = 0x002;
inline constexpr uint32_t kChooseVersion = 0x004;
/// The asset passes through the automatic processors.
inline constexpr uint32_t kProcess = 0x008;
inline constexpr uint32_t kRelatedFiles = 0x010;
inline constexpr uint32_t kAllRecords = 0x020;
/// The catalog's default handling set is the one for cataloging.
inline constexpr uint32_t kForUpdating = 0x080;
inline constexpr uint32_t kNoProgress = 0x100;
/// Assets inside a file that the run has too are left to the file.
inline constexpr uint32_t kOnceWithFile = 0x200;
/// Records that others delete meanwhile are no failures.
inline constexpr uint32_t kWithoutGone = 0x400;
/// What the operation stores last for a record is all that it changes in a catalog, so the records can go to a server
/// together.
inline constexpr uint32_t kTogether = 0x800;
/// All that it takes to hand an asset to the user. Without `kProcess` that is the original.
inline constexpr uint32_t kDeliverAsset = kNeedAsset | kTransfer | kChooseVersion | kProcess;

constexpr uint32_t allRecordsIf(bool all) { return all ? kAllRecords : 0; }
}  // namespace run_flag

struct SelectionOperation {
  SelectionText title;
  uint32_t flags;
  tSelectionRecordProc perRecord;
  tSelectionPrepareProc prepare{};
  /// For a cancel in the progress dialog, or of a question for a disk or a password.
  tSelectionCancelProc onCancel{};
  /// Comes before a record's asset is opened. True when it has dealt with the record.
  tSelectionRecordProc beforeOpening{};
  /// For a record whose asset does not open, while that error is pending. Without it the record fails.
  tSelectionRecordProc onMissingAsset{};
  /// With `kOnceWithFile`: has such an asset wait until its file has had its turn, and is called for those that are
  /// still there then.
  tSelectionRecordProc afterFile{};
  /// Comes after the last record, also when the run was cancelled. It collects its errors itself.
  std::function<void()> atEnd{};
  /// Empty for each catalog's default set.
  CXString handlingSet{};
};
