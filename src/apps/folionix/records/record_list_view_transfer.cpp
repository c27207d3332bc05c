// What leaves a list of records by a drag, and what comes into it by a drop or from the clipboard.
#include <algorithm>

#include "apps/folionix/records/record_drag.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "framework/transfer/offered_data.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/event_loop.h"

using record_transfer::exportFormat;
using record_transfer::idFormat;

namespace {

/// Empty unless the drag has started in the collection.
std::vector<tRecordRec> recordsDraggedFrom(CMultiCatalogCollection& collection, IDataObject* data) {
  uint32_t collectionID = 0;
  std::vector<tRecordRec> records = unpackRecords(offeredBytes(data, recordDragFormat()), &collectionID);
  // Records from another collection are no move within this one. With an empty answer, Drop hands
  // them to Receive, which goes by their IDs.
  if (collectionID != collection.getID()) records.clear();
  return records;
}

}  // namespace

// ---- As the source

std::vector<gui::DataFormat> CRecordListView::DragFormats() {
  return {recordDragFormat(), idFormat(), exportFormat(), gui::kFormatFiles};
}

HRESULT CRecordListView::OnQueryGetData(gui::DataFormat format) {
  // Both formats carry the content of the records, so a large selection is refused as soon as
  // somebody asks. The other two formats have no such limit here.
  const bool needsContent = format == exportFormat() || format == gui::kFormatFiles;
  return needsContent && data_.CountSelected() > record_transfer::kMostWithContent ? DV_E_FORMATETC : S_OK;
}

HRESULT CRecordListView::OnGetData(gui::DataFormat format, gui::DataBytes* bytes) {
  int32_t files = 0;
  // The collection's ID is packed along, and recordsDraggedFrom compares it at the drop to tell a
  // move from an arrival.
  auto packed = format == recordDragFormat() ? packRecords(data_.GetSelectedRecords(), data_.GetCollection()->getID())
                                             : record_transfer::packSelection(data_, format, &files);
  auto* view = dynamic_cast<CRecordView*>(GetSuperview());
  if (view && format == gui::kFormatFiles) view->ShowFileCount(files);
  // What cannot be packed is answered like a format that is not offered.
  if (!packed) return DV_E_FORMATETC;
  *bytes = std::move(*packed);
  return S_OK;
}

// ---- As the target

CCollectionWindow* CRecordListView::ReceivingWindow() {
  CCollectionWindow* window = CCollectionWindow::Containing(this);
  return window && window->GetCollection() == data_.GetCollection() ? window : nullptr;
}

/// Only records in no order of a field can be put in one by hand.
std::optional<tRecordRec> CRecordListView::FindRecordToMoveTo(const ZT_Point& point, std::span<const tRecordRec> moved,
                                                              int32_t* row) {
  // CanDrop comes here while the drag is still under way, when messages about a failed question
  // would be in the way.
  const ErrorSilencer silence;
  // Starts with the value that forbids moving, so that a failed getSortingType which leaves it
  // alone ends in a refusal.
  SortMode mode = SortMode::kByField;
  data_.GetCollection()->getSortingType(&mode);
  if (mode == SortMode::kByField || moved.size() > record_transfer::kMostWithContent || !HitTest(point, row)) {
    return std::nullopt;
  }
  const auto drawn = GetDrawnRecord(*row);
  // A record that is being moved cannot also be the one beside which the others are put.
  return drawn && std::ranges::count(moved, *drawn) == 0 ? drawn : std::nullopt;
}

bool CRecordListView::CanDrop(IDataObject* data, const ZT_Point& point, uint32_t* effect) {
  bool accepted = false;
  // Own records have to be recognized first. A drag from this list offers IDs and files as well,
  // so a move would otherwise pass for an arrival.
  if (const auto records = recordsDraggedFrom(*data_.GetCollection(), data); !records.empty()) {
    int32_t row = kNoItem;
    accepted = FindRecordToMoveTo(point, records, &row).has_value();
    TrackDropTargetItem(accepted ? row : kNoItem);
  } else if (offers(data, idFormat())) {
    accepted = ReceivingWindow() != nullptr;
  } else {
    accepted = offers(data, gui::kFormatFiles) && CCollectionWindow::Containing(this);
  }
  *effect = accepted ? gui::kDropCopy : gui::kDropNone;
  return accepted;
}

void CRecordListView::Drop(IDataObject* data, const ZT_Point& point) {
  if (const auto records = recordsDraggedFrom(*data_.GetCollection(), data); !records.empty()) {
    int32_t row = kNoItem;
    // Looked up anew, since the list or its sorting may have changed after the last CanDrop.
    const auto staying = FindRecordToMoveTo(point, records, &row);
    if (!staying || !data_.GetCollection()->moveRecords(records, *staying)) return;
    ShowArrived(records);
    if (CCollectionWindow* window = ReceivingWindow()) window->NoteArranged();
  } else {
    Receive([data](gui::DataFormat format) { return offeredBytes(data, format); });
  }
}

bool CRecordListView::CanPaste() {
  return ReceivingWindow() && (gui::clipboardHas(idFormat()) ||
                               (gui::clipboardHas(gui::kFormatFiles) && data_.Allows(permission::kCreateRecords)));
}

void CRecordListView::Paste() {
  Receive([](gui::DataFormat format) {
    gui::DataBytes bytes = gui::clipboardData(format).value_or(gui::DataBytes());
    // The export is not simply taken as it lies on the clipboard: exportAnew gets the IDs that
    // were copied with it, and can rewrite the bytes. A format that is missing gives empty bytes,
    // which Receive treats as not offered.
    if (format == exportFormat()) {
      record_transfer::exportAnew(gui::clipboardData(idFormat()).value_or(gui::DataBytes()), &bytes);
    }
    return bytes;
  });
}

void CRecordListView::Receive(const std::function<gui::DataBytes(gui::DataFormat)>& read) {
  // Drop and Paste differ only in how they read. The IDs are tried before the files, because
  // records dragged from a list offer both and should not be cataloged as new files.
  const gui::DataBytes ids = read(idFormat());
  if (ids.empty()) {
    CCollectionWindow* window = CCollectionWindow::Containing(this);
    if (window) window->DropFiles(gui::unpackFileList(read(gui::kFormatFiles)));
    return;
  }
  CCollectionWindow* window = ReceivingWindow();
  if (!window) return;
  record_transfer::ListedRecords listed = record_transfer::unpackIDs(data_, ids);
  if (listed.own.empty()) {
    // None of the records is the collection's own, so the whole export can go to the window.
    if (listed.foreignCount > 0) window->DropRecords(ids, read(exportFormat()), listed.foreignCount);
    return;
  }
  // The export holds the collection's own records too, so importing it would double those.
  if (listed.foreignCount > 0) {
    // Posted, so that the message does not hold up the drop that is still being carried out. The
    // lambda has its own copy of the count, as listed is gone by the time it runs.
    gui::post([count = listed.foreignCount] { reportError(shell::ShellError::kForeignRecordsLeftOut, count); });
  }
  // They may have been deleted since they were copied. Those that are shown need not belong to a saved collection yet.
  std::vector<tRecordRec> present = listed.own;
  // Being listed is checked first, so IsDeleted is asked only about records that the collection
  // does not show.
  std::erase_if(present,
                [this](const tRecordRec& record) { return !data_.IndexOf(record) && data_.IsDeleted(record); });
  // Has to be found out before addRecords, after which these records may be listed and the
  // question would come too late.
  const bool someJoin =
      std::ranges::any_of(present, [this](const tRecordRec& record) { return !data_.IndexOf(record); });
  if (!present.empty() && !data_.GetCollection()->addRecords(present, nullptr, false)) return;
  ShowArrived(listed.own);
  if (auto* view = dynamic_cast<CRecordView*>(GetSuperview()); view && someJoin) view->NoteRelisted();
}

void CRecordListView::ShowArrived(std::span<const tRecordRec> records) {
  // The view catches up first, because SelectRecords can only reach records that are already in
  // the list.
  if (auto* view = dynamic_cast<CRecordView*>(GetSuperview())) view->CatchUp();
  // Who has put a record somewhere goes on from there.
  SetFocusedItem(GetFocusedItem());
  SelectRecords(records);
  DoRefresh();
}
