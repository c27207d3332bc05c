// Selected records on their way through the clipboard or a drag to another window or program. They go by the paths of
// their catalogs and their IDs, as an export for other catalogs, and as their files. Main thread only.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "platform/gui/transfer.h"

class CCollectionData;

namespace record_transfer {

/// More records go by their IDs alone, since the rest is read before anybody has asked for it.
inline constexpr int32_t kMostWithContent = 10'000;

gui::DataFormat idFormat();
gui::DataFormat exportFormat();

/// Nothing for a format in which the selection cannot be had. `files` receives how many of the selected files go along:
/// those that this computer reaches.
std::optional<gui::DataBytes> packSelection(const CCollectionData& data, gui::DataFormat format, int32_t* files);
/// Shows its progress, during which the user may select others. False when the user has cancelled, who then keeps the
/// clipboard as it was.
bool copyRecords(const CCollectionData& data, const std::vector<tRecordRec>& records, int32_t* files);

struct ListedRecords {
  /// Those that belong to the catalogs of the collection, with its catalog IDs.
  std::vector<tRecordRec> own;
  int32_t foreignCount = 0;
};

/// From bytes of `idFormat`. Faulty bytes list nothing.
ListedRecords unpackIDs(const CCollectionData& data, std::span<const uint8_t> bytes);
/// For records that were copied a while ago: what they hold now. `exported` stays as it is if no window has them any
/// more, or some have been deleted.
void exportAnew(std::span<const uint8_t> ids, gui::DataBytes* exported);
/// Lets the user settle unsaved edits in the window that the records come from, and then exports them anew. False when
/// some stay.
bool settleEdits(std::span<const uint8_t> ids, gui::DataBytes* exported);

}  // namespace record_transfer
