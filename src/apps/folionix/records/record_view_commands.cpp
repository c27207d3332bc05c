// The commands of a record view: when they are available, and who carries them out.
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/records/record_bar.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_operations.h"
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/cut_off_watch.h"
#include "apps/folionix/shell/java_host.h"
#include "framework/events/event.h"
#include "framework/menus/menu_enabler.h"

// Decides whether the view can carry out a command now, and carries it out. StateOf is the common
// source: an empty answer means that the command is not the view's, while a filled one with
// `enabled` false means that it is, but cannot run at present. HandleCommand and
// UpdateCommandStatus both ask it, so menus and execution agree. An enabled command goes to Run,
// which hands whatever its switch lacks to RunOperation. DoMenuCommand and UpdateMenuStatus turn
// to the base commander only for what the view does not claim.
auto CRecordView::StateOf(int32_t command) const -> std::optional<CommandState> {
  if (!data_ || !bar_) return std::nullopt;
  // This tests whether there is an answer, not what it says: a false from record_operations ends
  // here as a disabled command. Its answer also comes before the cases below.
  if (const auto available = record_operations::isAvailable(command, *data_)) return CommandState{*available};
  switch (command) {
    case kCmd_Paste:
      return CommandState{list_->CanPaste()};
    case kCmd_Print:
    case kCmd_PrintPreview:
    case kCmd_SelectAll:
      return CommandState{data_->CountRecords() > 0};
    case kCmd_Cut:
    case kCmd_Copy:
    case kCmd_PrintSelection:
    case kCmd_PreviewSelection:
    case kCmd_DeselectAll:
      return CommandState{data_->CountSelected() > 0};
    case kCmd_ShowThumbnails:
      return CommandState{true, viewKind_ == tPreferredView::kThumbnails};
    case kCmd_ShowDetails:
      return CommandState{true, viewKind_ == tPreferredView::kDetails};
    case kCmd_ShowPreviewView:
      return CommandState{true, viewKind_ == tPreferredView::kPreview};
    case kCmd_ShowInformationView:
      return CommandState{IsMainView(), viewKind_ == tPreferredView::kInfo};
    case kCmd_SortAscending:
      // Neither direction is marked while the records are in no field's order. Both stay enabled
      // all the same, since SetSortDirection then sorts by name first.
      return CommandState{true, GetSorting().isByField(SortDirection::kAscending)};
    case kCmd_SortDescending:
      return CommandState{true, GetSorting().isByField(SortDirection::kDescending)};
    case kCmd_LiveFilter:
      return CommandState{true, bar_->IsLive()};
    case kCmd_QuickSearch:
    case kCmd_ShowAllRecords:
      // `checked` stays empty, so UpdateCommandStatus does not touch the item's mark.
      return CommandState{true};
    default:
      return std::nullopt;
  }
}

void CRecordView::Run(int32_t command) {
  switch (command) {
    case kCmd_SelectAll:
    case kCmd_DeselectAll:
      list_->ExternalFastSelectAll(command == kCmd_SelectAll);
      OnSelectionChanged();
      break;
    case kCmd_ShowThumbnails:
    case kCmd_ShowDetails:
      SetViewKind(command == kCmd_ShowDetails ? tPreferredView::kDetails : tPreferredView::kThumbnails);
      break;
    case kCmd_ShowPreviewView:
      SetViewKind(tPreferredView::kPreview);
      break;
    case kCmd_ShowInformationView:
      SetViewKind(tPreferredView::kInfo);
      break;
    case kCmd_SortAscending:
    case kCmd_SortDescending:
      SetSortDirection(command == kCmd_SortAscending ? SortDirection::kAscending : SortDirection::kDescending);
      break;
    case kCmd_LiveFilter:
      bar_->SetLive(!bar_->IsLive());
      break;
    case kCmd_QuickSearch:
      // The shortcut may have been pressed in another window, such as the one for searches.
      GetContainingWindow()->Select();
      SwitchTarget(bar_->GetSearchField());
      bar_->GetSearchField()->SelectAll();
      break;
    case kCmd_ShowAllRecords:
      FindRecords();
      break;
    case kCmd_Cut:
    case kCmd_Copy: {
      // Those that are selected now, whatever the user clicks while many are copied.
      const auto selected = data_->TakeSelectedRecords();
      const auto alive = GetPlatformWindow()->weak();
      int32_t files = 0;
      // The order matters. Without a selection nothing is copied, and a failed copy leaves before
      // the removal below, so Cut never takes out records that it could not copy. Once the window
      // has gone, no member may be touched, so that is asked before ShowFileCount.
      if (!selected || !record_transfer::copyRecords(*data_, *selected, &files) || alive.expired()) break;
      ShowFileCount(files);
      if (command == kCmd_Copy) break;
      // Cut is a copy followed by a removal from the collection. It removes the very list that was
      // copied, not what is selected by now.
      record_operations::runOn(*selected, kCmd_RemoveFromCollection, *data_);
      CatchUp();
      NoteRelisted();
      break;
    }
    case kCmd_Paste:
      list_->Paste();
      break;
    case kCmd_Print:
    case kCmd_PrintSelection:
    case kCmd_PrintPreview:
    case kCmd_PreviewSelection:
      Print(previewsPrint(command), printsSelection(command));
      break;
    default:
      RunOperation(command);
  }
}

void CRecordView::RunOperation(int32_t command) {
  // Commands that stand for an update of the records go through the window. Without a window, or
  // without a selection to take, they do nothing.
  if (const auto update = record_operations::updateOf(command)) {
    CCollectionWindow* window = CCollectionWindow::Containing(this);
    const auto selected = window ? data_->TakeSelectedRecords() : std::nullopt;
    if (selected) window->UpdateRecords(window->WithOwnIDs(*data_, *selected), *update);
    return;
  }
  // Its dialogs run the event loop, in which the window may be closed.
  const auto alive = GetPlatformWindow()->weak();
  record_operations::run(command, *data_);
  if (alive.expired()) return;
  // Shows the outcome at once instead of waiting for the view's own delayed refresh.
  CatchUp();
  if (command == kCmd_RemoveFromCollection) NoteRelisted();
}

bool CRecordView::HandleCommand(int32_t command) {
  const auto state = StateOf(command);
  const CCollectionWindow* window = CCollectionWindow::Containing(this);
  const CutOffWatch watch(window);
  // Edits are settled only for a command that would really run, so a disabled one does not bother
  // the user. If they are not settled, the command is dropped.
  if (state && state->enabled && info::settleEditsBefore(command, window)) Run(command);
  // True also for a command that was disabled or dropped. It belongs to this view, so
  // DoMenuCommand must not offer it to the base commander.
  return state.has_value();
}

bool CRecordView::UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto state = StateOf(command);
  if (!state) return false;
  state->enabled ? enabler->EnableMenuCommand(command) : enabler->DisableMenuCommand(command);
  // An empty `checked` differs from false: the first leaves the mark as it is, the second passes
  // on that there is none.
  if (state->checked) enabler->SetItemMark(command, 0, *state->checked);
  return true;
}

int16_t CRecordView::DoMenuCommand(int32_t command) {
  // Java is asked first, and what it takes never reaches HandleCommand. The base class gets the
  // command only when both decline.
  return DispatchCommandToJava(command) || HandleCommand(command) ? kCommandHandled
                                                                  : ZT_M_Commander::DoMenuCommand(command);
}

void CRecordView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!UpdateCommandStatus(command, enabler)) ZT_M_Commander::UpdateMenuStatus(command, enabler);
}

bool CRecordView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  // Return counts as opening only while the list itself has the keyboard, so it keeps its usual
  // meaning in the search field. Going through HandleCommand applies the same checks as the menu.
  if (key == gui::kKeyReturn && list_ && list_->IsCurrentTarget()) return HandleCommand(kCmd_OpenAssets);
  return ZT_M_Commander::OnKeyDown(key, event);
}
