// How the edits of an information view reach the catalogs.
#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/texts.h"
#include "apps/folionix/shell/write_access.h"
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/field_list.h"
#include "ui/dialogs/generic_dialogs.h"

using info::Text;

namespace {

/// Null for a single item, which is stored before a dialog could be read.
CInterfacePtr<IProgress> progressFor(size_t items) {
  const auto progress = items > 1 ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
  const CXString title = moduleString(Text::kSaving);
  if (!progress || FAILED(progress->init(&title, true, true))) return nullptr;
  progress->setMaximum(static_cast<int32_t>(items));
  return progress;
}

bool isCancelledAfterStep(IProgress* progress) {
  bool cancelled = false;
  return progress && SUCCEEDED(progress->addValue(1)) && SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled;
}

/// A record's right is checked when it is stored, but a category takes its values at once.
bool checkRight(const ShownItem& item) {
  const ShownCatalog& catalog = item.catalog();
  return item.tag() || CPermissionHelper::checkPermission(catalog.session, catalog.categories, item.id().recordID,
                                                          permission::kModifyCategories);
}

}  // namespace

// Without a connection nothing can be saved, which somebody should hear.
bool CInfoContents::SavesUnasked() const { return CApplication::IsEndingSession() && !window_.IsCutOff(); }

bool CInfoContents::IsModified() const { return std::ranges::any_of(rows_, &CInfoItem::IsModified); }

std::vector<CInfoItem*> CInfoContents::ModifiedRows() const {
  std::vector<CInfoItem*> modified;
  std::ranges::copy_if(rows_, std::back_inserter(modified), &CInfoItem::IsModified);
  return modified;
}

bool CInfoContents::HasInvalidEdits() const {
  return std::ranges::any_of(rows_, [](const CInfoItem* row) {
    if (row->IsReadOnly() || !row->IsMandatory() || !row->IsEmpty()) return false;
    return !row->ValuesDiffer() || row->IsModified() || !row->AllHaveField();
  });
}

void CInfoContents::ResetModified() {
  for (CInfoItem* row : ModifiedRows()) row->RevertDisplay();
  storedItems_ = 0;
}

std::optional<CXString> CInfoContents::TakeEdits() {
  const std::vector<CInfoItem*> edited = ModifiedRows();
  if (edited.empty()) return std::nullopt;
  CXString texts;
  for (const CInfoItem* row : edited) {
    CXString text = row->PrintText();
    text.replaceAllSubstrings(u"\r", u"\n");
    if (text.isEmpty()) continue;
    if (edited.size() > 1) text = row->GetField().displayName + u": " + text;
    texts += texts.isEmpty() ? text : u"\n" + text;
  }
  ResetModified();
  return texts;
}

void CInfoContents::ApplyMetadataTemplate(const CPrefsFieldList& values) {
  const ErrorSilencer silence;
  for (int32_t index = 0; index < values.countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> entry;
    if (!values.getPrefsIndFieldDefinition(index, entry.out())) break;
    if (!entry->getFill()) continue;
    for (CInfoItem* row : rows_) row->ApplyTemplate(*entry);
  }
  PlaceRows();
}

bool CInfoContents::ConfirmSaveChanges(Text question) {
  if (busy_) return false;
  DropDeletedEdits();
  if (!IsModified()) return true;
  FindOutdatedEdits();
  if (IsShown(changes_.items.touched)) {
    question = Text::kAskSaveAfterChange;
    // Whoever goes on editing is not asked again. The other fields still follow the changes.
    changes_.items.touched.clear();
    changes_.items.manyTouched = false;
    changes_.categories = true;
  }
  const CXString save = moduleString(Text::kSave);
  const CXString discard = moduleString(Text::kDiscard);
  const CXString keep = moduleString(Text::kKeepEditing);
  busy_ = true;
  const DialogLabel answer =
      SavesUnasked() ? &save
      : HasInvalidEdits()
          ? dlgShowDialog2(kDlgIconWarning, moduleString(Text::kAskDiscardInvalid), &discard, &keep, {}, {}, &keep)
          : dlgShowDialog(kDlgIconQuestion, moduleString(question), &save, kDlgCancel, &discard);
  busy_ = false;
  if (answer == &save) return StoreChanges();
  if (answer != &discard) return false;
  ResetModified();
  ReloadValues();
  return true;
}

bool CInfoContents::SaveChanges() {
  if (busy_) return false;
  DropDeletedEdits();
  // The question that has waited for a pause.
  FindOutdatedEdits();
  if (IsModified() && !window_.IsCutOff() && IsShown(changes_.items.touched)) {
    ApplyPendingChanges();
    return !IsModified();
  }
  return StoreChanges();
}

bool CInfoContents::StoreChanges() {
  if (window_.IsCutOff()) {
    dlgShowDialog(kDlgIconWarning, moduleString(shell::Text::kCutOff), kDlgOK);
    return false;
  }
  DropDeletedEdits();
  busy_ = true;
  const bool saved = CheckAndStore();
  busy_ = false;

  // What this save has changed is no news, and must not lead to a question.
  CollectChanges();
  rowsOutdated_ |= std::exchange(changes_, {}).items.fieldsChanged;
  if (!saved) return false;
  storedItems_ = 0;
  if (rowsOutdated_) CreateRows();
  StartLoading(rows_);
  return true;
}

bool CInfoContents::CheckAndStore() {
  if (SavesUnasked()) {
    for (CInfoItem* row : ModifiedRows()) {
      if (row->IsMandatory() && row->IsEmpty()) row->RevertDisplay();
    }
  } else if (HasInvalidEdits()) {
    dlgShowDialog(kDlgIconWarning, moduleString(Text::kMandatoryMissing), kDlgOK);
    return false;
  }
  if (!std::ranges::all_of(ModifiedRows(), &CInfoItem::CheckValue)) return false;
  if (!IsModified()) return true;
  if (!shell::unlockForEditing(*GetCollectionData().GetSuperCollection(), shown_.ids())) return false;
  const auto mode = AskSaveMode();
  return mode && StoreItems(*mode);
}

std::optional<SaveMode> CInfoContents::AskSaveMode() const {
  const auto row = std::ranges::find_if(
      rows_, [](const CInfoItem* item) { return item->JoinsTexts() && item->ValuesDiffer() && item->IsModified(); });
  if (row == rows_.end()) return SaveMode::kReplace;
  if (SavesUnasked()) return SaveMode::kAfter;
  const CXString before = moduleString(Text::kJoinBefore);
  const CXString after = moduleString(Text::kJoinAfter);
  const CXString replace = moduleString(Text::kJoinReplace);
  const CXString question = CXString::formatted(moduleString(Text::kAskHowToJoin), (*row)->GetField().displayName);
  const DialogLabel answer = dlgShowDialog(kDlgIconQuestion, question, &after, &before, &replace, kDlgCancel);
  if (answer == &before) return SaveMode::kBefore;
  if (answer == &after) return SaveMode::kAfter;
  return answer == &replace ? std::optional(SaveMode::kReplace) : std::nullopt;
}

bool CInfoContents::StoreItems(SaveMode mode) {
  const std::vector<CInfoItem*> edited = ModifiedRows();
  const auto progress = progressFor(shown_.size());
  bool found = false;
  for (size_t index = 0; index < shown_.size(); ++index) {
    // Fetched anew, so that what others have changed in other fields stays.
    if (const auto item = shown_.fetch(shown_.ids()[index])) {
      found = true;
      const auto write = [&](CInfoItem* row) { return row->SaveValue(*item, {mode, index < storedItems_}); };
      if (!checkRight(*item) || !std::ranges::all_of(edited, write) || !item->store()) return false;
    } else if (window_.IsCutOff()) {
      return false;
    }
    storedItems_ = std::max(storedItems_, index + 1);
    if (isCancelledAfterStep(progress) && index + 1 < shown_.size()) return false;
  }
  // Without any, their server has gone or others have deleted them, which the user is about to hear or see.
  return found;
}
