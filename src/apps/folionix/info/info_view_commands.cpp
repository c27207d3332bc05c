// The commands of an information view, and its steps from item to item.
#include <algorithm>

#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/preview/window_commands.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_operations.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/java_host.h"
#include "framework/commander/commands.h"
#include "framework/menus/menu_enabler.h"
#include "framework/text/edit_commands.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "operations/selection/selection_helper.h"
#include "platform/gui/typing_guard.h"

namespace {

/// The second set of stepping commands stands for the first.
int32_t plainCommand(int32_t command) {
  // Both sets must be contiguous and in the same order, as only the distance from the first
  // command is carried over: kCmd_GoToFirstItem + 2 becomes kCmd_FirstItem + 2.
  const bool steps = command >= kCmd_GoToFirstItem && command <= kCmd_GoToLastItem;
  return steps ? command - kCmd_GoToFirstItem + kCmd_FirstItem : command;
}

bool isGoTo(int32_t command) { return command >= kCmd_FirstItem && command <= kCmd_LastItem; }

bool isForThumbnail(int32_t command) {
  return command == kCmd_RotateLeft || command == kCmd_RotateRight || command == kCmd_Rotate180 ||
         command == kCmd_OptimizeThumbnails;
}

bool readsAssets(int32_t command) { return command == kCmd_OpenAssets || command == kCmd_RevealAssets; }

bool updatesRecords(int32_t command) {
  return record_operations::updateOf(command) || command == kCmd_UpdateAssetReferences;
}

}  // namespace

CInfoItem* CInfoView::RowFor(int32_t command) const {
  // Picture commands go to the thumbnail row wherever the focus is; the others need a focused row.
  return isForThumbnail(command) ? contents_->FindRow(record_field_uid::kThumbnail) : contents_->FindFocusedRow();
}

// True and false both claim the command for this view, false meaning not now. Nothing hands it to
// the super commander, so callers test for that before they read the value.
std::optional<bool> CInfoView::CanDo(int32_t command) const {
  command = plainCommand(command);
  const bool hasRecords = GetShownItems().areRecords() && !GetShownItems().empty();
  // The window would apply an edit command to the selected records, so none is ever passed on.
  if (ZT_EditActionOf(command) || isForThumbnail(command)) {
    // Of the edit actions, only those from kCmd_Cut to kCmd_Clear can reach a row; the others get
    // false without a search.
    const bool applies = isForThumbnail(command) || (command >= kCmd_Cut && command <= kCmd_Clear);
    const CInfoItem* row = applies && !(command == kCmd_Clear && IsInOwnWindow()) ? RowFor(command) : nullptr;
    return row && row->CanDo(command);
  }
  if (readsAssets(command) || updatesRecords(command)) {
    return hasRecords && !CSelectionHelper::IsSelectionHelperRunning() &&
           (readsAssets(command) || contents_->GetCollectionData().Allows(permission::kModifyRecords));
  }
  // Without a connection there is no next item, but whoever goes to it must not write into this one.
  if (isGoTo(command)) return window_.IsCutOff() || GoToPosition(command).has_value();
  // A print command for the selection gets false, not nothing, so it ends here.
  if (isPrintCommand(command)) return !printsSelection(command) && !GetShownItems().empty();
  if (command == kCmd_OpenPreviewWindow) return hasRecords;
  if (command == kCmd_SaveChanges) return contents_->IsModified();
  return std::nullopt;
}

void CInfoView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto possible = CanDo(command);
  if (!possible) return ZT_M_Commander::UpdateMenuStatus(command, enabler);
  *possible && !contents_->IsBusy() ? enabler->EnableMenuCommand(command) : enabler->DisableMenuCommand(command);
  // The text is chosen by the distance from kCmd_FirstItem, 0 for the first, but set on the
  // command that was asked about, so both sets read alike.
  if (const int32_t plain = plainCommand(command); isGoTo(plain)) {
    SetMenuCommandText(enabler, command, plain - kCmd_FirstItem, GetShownItems().areRecords());
  }
}

int16_t CInfoView::DoMenuCommand(int32_t command) {
  const auto possible = CanDo(command);
  if (!possible) return ZT_M_Commander::DoMenuCommand(command);
  // Java is offered the command as it came, before plainCommand maps it.
  if (*possible && !contents_->IsBusy() && !DispatchCommandToJava(command)) Do(plainCommand(command));
  // Also the answer for a command that was refused or came while the contents were busy, so that
  // no commander further up applies it to something else.
  return kCommandHandled;
}

// Expects a plain command for which CanDo has just said true; the last branch relies on the row
// found there.
void CInfoView::Do(int32_t command) {
  if (isGoTo(command)) {
    GoTo(command);
  } else if (isPrintCommand(command)) {
    contents_->Print(previewsPrint(command));
  } else if (command == kCmd_SaveChanges) {
    contents_->SaveChanges();
  } else if (command == kCmd_OpenPreviewWindow) {
    contents_->PreviewShownItems();
  } else if (const auto update = record_operations::updateOf(command)) {
    contents_->GetCollectionWindow().UpdateRecords(GetShownItems().ids(), *update);
  } else if (readsAssets(command) || updatesRecords(command)) {
    record_operations::runOn(GetShownItems().ids(), command, contents_->GetCollectionData());
  } else {
    RowFor(command)->Do(command);
  }
}

// ---- From item to item

int32_t CInfoView::CountItems() const {
  if (GetShownItems().areRecords()) return contents_->GetCollectionData().CountRecords();
  // Categories are counted as rows of the tree, so their positions are row numbers. Without a tree
  // the count is 0 and stepping leads nowhere.
  return Tree() ? Tree()->GetOutline().CountRows() : 0;
}

std::optional<tRecordRec> CInfoView::ItemAt(int32_t position) const {
  if (GetShownItems().areRecords()) return contents_->GetCollectionData().GetRecordAt(position);
  const auto row = Tree() ? Tree()->GetOutline().GetRowInfo(position) : std::nullopt;
  // Packed as in SelectionOf, so that PositionOf can turn it back into a key.
  return row ? std::optional(tRecordRec{row->key.catalogID, row->key.categoryID}) : std::nullopt;
}

std::optional<int32_t> CInfoView::PositionOf(const tRecordRec& item) const {
  if (GetShownItems().areRecords()) return contents_->GetCollectionData().IndexOf(item);
  const int32_t row = Tree() ? Tree()->GetOutline().GetRowOfCategory({item.recordID, item.catalogID}) : kNoRow;
  return row == kNoRow ? std::nullopt : std::optional(row);
}

std::optional<int32_t> CInfoView::GoToPosition(int32_t command) const {
  const int32_t total = CountItems();
  const std::vector<tRecordRec>& shown = GetShownItems().ids();
  const bool backwards = command == kCmd_FirstItem || command == kCmd_PreviousItem;
  // With several items shown, a step starts from the outer one in its direction: with rows 2 to 4
  // shown, previous leads to 1 and next to 5.
  const auto from = shown.empty() ? std::nullopt : PositionOf(backwards ? shown.front() : shown.back());
  if (command == kCmd_FirstItem || command == kCmd_LastItem) {
    const int32_t end = backwards ? 0 : total - 1;
    return total == 0 || from == end ? std::nullopt : std::optional(end);
  }
  // Without a starting position the step enters from outside: of 5 items, backwards gives 5 - 1 =
  // 4, the last, and forwards -1 + 1 = 0, the first.
  int32_t step = backwards ? from.value_or(total) - 1 : from.value_or(-1) + 1;
  if (from && GetShownItems().areRecords()) {
    const RecordPlace::Neighbours beside = GetShownItems().findNeighbours(!backwards);
    step = backwards ? beside.before : beside.after;
  }
  return step < 0 || step >= total ? std::nullopt : std::optional(step);
}

std::optional<tRecordRec> CInfoView::FindItem(int32_t command) const {
  const std::vector<tRecordRec>& shown = GetShownItems().ids();
  const bool isStep = command == kCmd_NextItem || command == kCmd_PreviousItem;
  if (isStep && GetShownItems().areRecords() && !shown.empty()) {
    const bool forwards = command == kCmd_NextItem;
    // A shown record without a position has no place to step from, so the search falls through to
    // GoToPosition, which enters at the first or last record.
    if (PositionOf(forwards ? shown.back() : shown.front())) {
      // Others may move them between two questions.
      const RecordPlace::Neighbours beside = GetShownItems().findNeighbours(forwards);
      // State and position come from the same answer, as a position means little in another state.
      return contents_->GetCollectionData().GetRecordOf(beside.state, forwards ? beside.after : beside.before);
    }
  }
  const auto position = GoToPosition(command);
  return position ? ItemAt(*position) : std::nullopt;
}

void CInfoView::GoTo(int32_t command) {
  if (window_.IsCutOff()) return window_.NoteLostResult();
  // A save may move the shown item in a sorted list, away from the one that the user means.
  const auto wanted = FindItem(command);
  // What is typed after a step is meant for the next item.
  if (!contents_->ConfirmSaveChanges()) {
    window_.NoteLostResult();
    return gui::dropWaitingKeys();
  }
  // The target chosen before the save stands if it still has a position. If not, the step is
  // worked out afresh from the shown items.
  const auto item = wanted && PositionOf(*wanted) ? wanted : FindItem(command);
  window_.NoteLostResult();
  if (!item || window_.IsCutOff()) return;
  // First selected, as that is what comes back when the connection is cut before its values are there.
  if (!IsInOwnWindow() && GetShownItems().areRecords()) {
    // A view in a window of its own skips this and leaves the collection window's selection alone.
    CRecordListView& list = *window_.GetFirstRecordView()->GetRecordList();
    list.SelectRecords(std::array{*item});
    list.BroadcastSelectionChanged();
  } else if (!IsInOwnWindow()) {
    Tree()->SelectForOthers(std::array{CategoryKey{item->recordID, item->catalogID}});
  }
  // ConfirmSaveChanges has settled any edits by now, so the shown values may be replaced.
  contents_->ShowItems({*item});
}

void CInfoContents::PreviewShownItems() {
  // For categories this does nothing.
  if (shown_.areRecords()) CPreviewWindow::OpenForRecords(shown_.ids(), window_);
}
