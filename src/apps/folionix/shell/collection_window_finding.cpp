// A collection window's find windows, calendar and synchronisation.
#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/categories/calendar_view.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/find/find_window.h"
#include "apps/folionix/find/query_menu.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/file_questions.h"

CFindWindow* CCollectionWindow::ShowFindWindow(LayoutKind table) {
  auto* window = static_cast<CFindWindow*>(findWindows_[table].lock().get());
  if (!window || window->IsCloseInProgress()) window = CFindWindow::Create(this, table);
  if (!window) return nullptr;
  findWindows_[table] = window->GetWeakPointer();
  window->Present();
  return window;
}

void CCollectionWindow::CloseFindWindows() {
  for (const auto& [table, window] : findWindows_) {
    if (const auto open = window.lock()) open->DoClose();
  }
}

void CCollectionWindow::ShowAllCategories() {
  ShowCategoryPane(true);
  categoryView_->HandleCommand(kCmd_ShowAllCategories);
}

std::optional<bool> CCollectionWindow::CanDoFindCommand(int32_t command) const {
  switch (command) {
    case kCmd_FindRecords:
    case kCmd_FindCategories:
    case kCmd_ShowAllRecords:
    case kCmd_ShowAllCategories:
    case kCmd_RunQueryFile:
    case kCmd_ToggleCalendar:
      return true;
    case kCmd_SynchroniseCategory:
      return autoSync_->CanRunSelected() && HasWritableCatalog();
    default:
      return IsFindQueryCommand(command) ? std::optional(true) : std::nullopt;
  }
}

void CCollectionWindow::DoFindCommand(int32_t command) {
  switch (command) {
    case kCmd_FindRecords:
    case kCmd_FindCategories:
      ShowFindWindow(command == kCmd_FindRecords ? LayoutKind::kRecords : LayoutKind::kCategories);
      return;
    case kCmd_ShowAllRecords:
      recordView_->FindRecords();
      return;
    case kCmd_ShowAllCategories:
      return ShowAllCategories();
    case kCmd_RunQueryFile:
      if (const auto path = askFileToOpen(shell::Text::kRunQueryFile, shell::DocumentKind::kQuery)) {
        RunQueryFile(this, *path);
      }
      return;
    case kCmd_ToggleCalendar:
      return ToggleMiniView(CCalenderSubView::kViewID,
                            [](ZT_View* column, const ZT_Size& size) { return new CCalenderSubView(column, size); });
    case kCmd_SynchroniseCategory:
      return autoSync_->AutoSyncRunSelected();
    default:
      HandleFindQueryMenu(command, this);
  }
}
