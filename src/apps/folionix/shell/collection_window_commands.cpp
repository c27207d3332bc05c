// The commands that a collection window carries out on its catalogs.
#include "apps/folionix/categories/calendar_view.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/preview/window_commands.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/cut_off_watch.h"
#include "apps/folionix/shell/file_questions.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/properties_dialog.h"
#include "apps/folionix/shell/write_access.h"
#include "apps/folionix/slideshow/slide_show_view.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "framework/menus/menu_enabler.h"
#include "framework/windows/desktop.h"
#include "interfaces/database/database.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_names.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"

using shell::DocumentKind;
using shell::Text;

namespace {

bool isEditable(CCatalog* catalog) {
  CRefPtr<CPictaraSession> session;
  return catalog && catalog->getPictaraSession(session.out()) && shell::isEditable(session, catalog->peekICatalog());
}

bool hasRecoverableRecords(CCatalog* catalog) {
  const ErrorSilencer silence;
  int32_t count = 0;
  return isEditable(catalog) && catalog->getRecordsDeleted(&count) && count > 0;
}

bool hasCatalogThat(const CCollectionWindow& window, bool (*suits)(CCatalog*)) {
  for (int32_t index = 0; index < window.CountCatalogs(); ++index) {
    if (suits(window.GetCatalogAt(index))) return true;
  }
  return false;
}

CXString nameOf(CCatalog* catalog) {
  CXString name;
  if (catalog) catalog->getName(&name);
  return name;
}

bool confirm(Text question, const CXString& catalog) {
  const auto text = CXString::formatted(moduleString(question), catalog);
  return dlgShowDialog(kDlgIconQuestion, text, kDlgOK, kDlgCancel) == kDlgOK;
}

/// Meanwhile the records cannot be read, so only the progress dialog takes input.
void rework(CCatalog* catalog, bool (CCatalog::*work)()) {
  ZT_Desktop::Instance()->EnableWindowsForDialog(false);
  const ScopeGuard unblock([] { ZT_Desktop::Instance()->EnableWindowsForDialog(true); });
  (catalog->*work)();
}

}  // namespace

int16_t CCollectionWindow::DoMenuCommand(int32_t command) {
  if (!opened_) return ZT_Window::DoMenuCommand(command);
  const CutOffWatch watch(this);
  if (DispatchCommandToJava(command)) return kCommandHandled;
  if (command == kCmd_CloseWindow) return ZT_Window::DoMenuCommand(kCmd_Close);
  if (const auto possible = CanDo(command)) {
    if (*possible) Do(command);
    return kCommandHandled;
  }
  if (info::handleCommand(*this, command)) return kCommandHandled;
  if (doPreviewCommand(*this, command)) return kCommandHandled;
  if (categoryView_ && categoryView_->HandleCommand(command)) return kCommandHandled;
  return GetCurrentRecordView()->HandleCommand(command) ? kCommandHandled : ZT_Window::DoMenuCommand(command);
}

void CCollectionWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command == kCmd_ToggleCategoryPane) enabler->SetItemMark(command, 0, categoryView_ != nullptr);
  if (opened_ && info::updateCommandStatus(*this, command, enabler)) return;
  if (opened_ && updatePreviewCommand(*this, command, enabler)) return;
  if (opened_ && categoryView_ && categoryView_->UpdateCommandStatus(command, enabler)) return;
  if (const auto possible = opened_ ? CanDo(command) : std::nullopt) {
    if (*possible) enabler->EnableMenuCommand(command);
    if (command == kCmd_ToggleCalendar) enabler->SetItemMark(command, 0, FindMiniView(CCalenderSubView::kViewID));
    if (command == kCmd_ToggleRelatedRecords) enabler->SetItemMark(command, 0, FindRelatedRecordsView() != nullptr);
  } else if (!opened_ || !GetCurrentRecordView()->UpdateCommandStatus(command, enabler)) {
    ZT_Window::UpdateMenuStatus(command, enabler);
  }
}

std::optional<bool> CCollectionWindow::CanDo(int32_t command) const {
  switch (command) {
    case kCmd_CloseWindow:
    case kCmd_ToggleRelatedRecords:
    case kCmd_ToggleCategoryPane:
    case kCmd_DuplicateWindow:
    case kCmd_AddCatalog:
    case kCmd_CatalogProperties:
      return true;
    case kCmd_SaveCollection:
    case kCmd_ExportFoundRecords:
    case kCmd_ExportAllCategories:
      // Nothing could be read, and no error would show.
      return !IsCutOff();
    case kCmd_CatalogFiles:
    case kCmd_CatalogFolder:
      return Allows(permission::kCreateRecords);
    case kCmd_SlideShow:
      return GetCurrentRecordView()->GetCollectionData()->CountSelected() > 0 &&
             !CSelectionHelper::IsSelectionHelperRunning();
    case kCmd_BackupCatalog:
      return !IsCataloging() && (!collection_->isRemote() || Allows(permission::kBackupAdmin));
    case kCmd_CopyCatalog:
    case kCmd_CloneCatalog:
      return !IsCataloging() && (!collection_->isRemote() || Allows(permission::kModifyCatalogSettings));
    case kCmd_RecoverRecords:
      return hasCatalogThat(*this, hasRecoverableRecords) && !IsCataloging();
    case kCmd_RepairCatalog:
    case kCmd_CompactCatalog:
      return Allows(permission::kModifyCatalogSettings) && !AreCatalogsBusy();
    case kCmd_ImportRecords:
      return Allows(permission::kCreateRecords) && !IsCataloging();
    case kCmd_ImportCategories:
      return Allows(permission::kCreateCategories) && !IsCataloging();
    default:
      return CanDoFindCommand(command);
  }
}

void CCollectionWindow::Do(int32_t command) {
  if (CanDoFindCommand(command)) return DoFindCommand(command);
  if (!info::settleEditsBefore(command, this)) return;
  const auto import = [this](Text title, DocumentKind kind) {
    if (const auto path = askFileToOpen(title, kind)) ImportChosen(kind, *path);
  };
  switch (command) {
    case kCmd_ToggleCategoryPane:
      return ShowCategoryPane(!categoryView_);
    case kCmd_AddCatalog:
      if (collection_->isRemote()) return AddServedCatalogs();
      if (const auto path = askFileToOpen(Text::kAddCatalog, DocumentKind::kCatalog)) {
        CApplication::Instance()->OpenLocalCatalog(*path, this);
      }
      return;
    case kCmd_CatalogFiles:
      return CatalogChosen(shell::askFilesToCatalog());
    case kCmd_CatalogFolder:
      return CatalogChosen(shell::askFolderToCatalog());
    case kCmd_DuplicateWindow:
      // What people do to a saved collection is kept in whichever window they do it.
      SaveLayout();
      FollowRenamedFile();
      OpenCopy(collectionFile_);
      return;
    case kCmd_ToggleRelatedRecords:
      return ToggleRelatedRecords();
    case kCmd_SlideShow:
      return StartSlideShow(*this);
    case kCmd_SaveCollection:
      return SaveCollection();
    case kCmd_ImportRecords:
      return import(Text::kImportRecords, DocumentKind::kRecordExport);
    case kCmd_ImportCategories:
      return import(Text::kImportCategories, DocumentKind::kCategoryExport);
    case kCmd_ExportFoundRecords:
      return Export(DocumentKind::kRecordExport);
    case kCmd_ExportAllCategories:
      return Export(DocumentKind::kCategoryExport);
    default:
      return Maintain(command);
  }
}

// ---- Which catalog

bool CCollectionWindow::HasWritableCatalog() const { return hasCatalogThat(*this, isEditable); }

bool CCollectionWindow::Allows(const CXString& permission) const {
  return recordView_->GetCollectionData()->Allows(permission);
}

std::optional<int32_t> CCollectionWindow::ChooseCatalog(tModificationUsage usage) {
  if (CountCatalogs() == 1) return 0;
  CChooseCatalogDialogFromMCC dialog({.collection = collection_, .usage = usage, .hideHandlingSets = true});
  return dialog.DoModalDialog() == kDialogOK ? std::optional(dialog.GetSelected_SC_Idx()) : std::nullopt;
}

std::optional<int32_t> CCollectionWindow::ChooseWritableCatalog(tModificationUsage usage) {
  const auto index = ChooseCatalog(usage);
  if (!index) return std::nullopt;
  const auto catalog = GetCatalogAt(*index);
  if (isEditable(catalog)) return shell::unlockForEditing(catalog->peekICatalog()) ? index : std::nullopt;
  reportError(shell::ShellError::kCatalogReadOnly, nameOf(catalog));
  return std::nullopt;
}

// ---- Maintenance and saving

void CCollectionWindow::Maintain(int32_t command) {
  const bool changes =
      command == kCmd_RepairCatalog || command == kCmd_CompactCatalog || command == kCmd_RecoverRecords;
  const auto index =
      changes ? ChooseWritableCatalog(tModificationUsage::kChange) : ChooseCatalog(tModificationUsage::kUse);
  const auto catalog = index ? GetCatalogAt(*index) : nullptr;
  if (!catalog) return;
  const bool copies = command == kCmd_BackupCatalog || command == kCmd_CopyCatalog || command == kCmd_CloneCatalog;
  if (copies && shell::isServed(catalog)) return CopyServedCatalog(command, catalog);
  const auto confirms = [&](Text question) {
    const auto names = distinctCatalogNames(*collection_->peekIAssetTagSuperCollection());
    return confirm(question, *index < std::ssize(names) ? names[*index] : nameOf(catalog));
  };
  switch (command) {
    case kCmd_BackupCatalog:
      CPictara::g_pILocalDBMgrCommands->backupCatalog(shell::databaseOf(catalog));
      return;
    case kCmd_CopyCatalog:
      CPictara::g_pILocalDBMgrCommands->copyCatalog(shell::databaseOf(catalog));
      return;
    case kCmd_CloneCatalog:
      return CApplication::Instance()->NewCatalog(catalog);
    case kCmd_CatalogProperties:
      // Without the password they can still be read.
      if (const ErrorSilencer silence; isEditable(catalog)) shell::unlockForEditing(catalog->peekICatalog());
      shell::editCatalogProperties(*catalog.get());
      break;
    case kCmd_RecoverRecords:
      RecoverRecords(*index);
      break;
    case kCmd_RepairCatalog:
      if (confirms(Text::kAskRepair)) rework(catalog, &CCatalog::rebuild);
      break;
    case kCmd_CompactCatalog:
      if (confirms(Text::kAskCompact)) rework(catalog, &CCatalog::compress);
      break;
  }
  OnCatalogsChanged();
}

// What was deleted on purpose must be easy to tell from the rest, and to delete again.
void CCollectionWindow::RecoverRecords(int32_t catalogIndex) {
  int32_t catalogID = 0;
  int32_t count = 0;
  const auto catalog = GetCatalogAt(catalogIndex, &catalogID);
  if (!catalog || !catalog->getRecordsDeleted(&count) || count == 0) return;
  const auto question = CXString::formatted(moduleString(Text::kAskRecover), count, nameOf(catalog));
  std::vector<int32_t> ids;
  if (dlgShowDialog(kDlgIconQuestion, question, kDlgOK, kDlgCancel) != kDlgOK) return;
  catalog->recoverRecords(&ids);
  if (ids.empty()) return;
  std::vector<tRecordRec> records;
  for (const int32_t id : ids) records.push_back({catalogID, id});
  recordView_->ClearLiveFilter();
  recordView_->FindRecords([&] { return collection_->showRecords(records); });
  recordView_->GetCollectionData()->SelectRecords(records);
}

void CCollectionWindow::SaveCollection() {
  const auto path = askFileToSave(Text::kSaveCollection, DocumentKind::kCollection, GetCollectionTitle(),
                                  /*isNew=*/!IsSavedCollection());
  if (!path) return;
  // Another window would go on showing, and changing, what the file had before. A duplicate of this one follows it.
  CCollectionWindow* const former = CApplication::FindWindowOfFile(*path);
  const bool isOther = former && former->GetFiles() != GetFiles();
  if ((isOther && !former->DoClose()) || !SaveCollectionAs(*path)) return;
  // People go on with what they have saved. This window stays that of its catalogs, with all that comes into these.
  if (!IsSavedCollection()) OpenCopy(*path);
  if (CApplication* application = CApplication::Instance()) application->NoteRecentFile(*path);
}
