// How the edits of an information view reach the catalogs.
#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/texts.h"
#include "apps/folionix/shell/write_access.h"
#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/thread/changes_together.h"
#include "base/util/scope_guard.h"
#include "framework/windows/desktop.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "platform/gui/typing_guard.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/field_list.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/save_question.h"

using info::Text;

namespace {

/// Of a text that others have entered, in characters.
constexpr uint32_t kLongestShown = 500;
// Bounds the look through the shown items before a save. The clock is read after an item has been
// settled, so one item is always looked at, and questions count towards the time.
constexpr std::chrono::seconds kLongestSearch{2};
// For one item. The refusal of the tenth attempt is shown instead of being tried again.
constexpr int32_t kMostAttempts = 10;
/// Over a slow line the groups take the time.
constexpr size_t kItemsInAGroup = 100;

/// Null for a single item, which is stored before a dialog could be read.
CInterfacePtr<IProgress> progressFor(size_t items) {
  const auto progress = items > 1 ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
  const CXString title = moduleString(Text::kSaving);
  // A dialog that fails to start does not stop the save. The caller gets null and goes on without
  // progress, and so without a way to cancel.
  if (!progress || FAILED(progress->init(&title, true, true))) return nullptr;
  progress->setMaximum(static_cast<int32_t>(items));
  return progress;
}

// Counts the item just stored. Without a dialog, or when one of its calls fails, the save counts
// as not cancelled.
bool isCancelledAfterStep(IProgress* progress) {
  const ChangesTogether::AtOnce usersChanges;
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

// A snapshot in the order of the rows. Callers may revert rows while they walk it, and call again
// where they need the state after that.
std::vector<CInfoItem*> CInfoContents::ModifiedRows() const {
  std::vector<CInfoItem*> modified;
  std::ranges::copy_if(rows_, std::back_inserter(modified), &CInfoItem::IsModified);
  return modified;
}

// An empty mandatory field is no fault where it is empty because the items differ: with entries A
// and B and an untouched row, nothing is missing. If a third item has no entry, the row is
// invalid. AllHaveField comes last because it fetches the items.
bool CInfoContents::HasInvalidEdits() const {
  return std::ranges::any_of(rows_, [](const CInfoItem* row) {
    if (row->IsReadOnly() || !row->IsMandatory() || !row->IsEmpty()) return false;
    return !row->ValuesDiffer() || row->IsModified() || !row->AllHaveField();
  });
}

void CInfoContents::ResetModified() {
  for (CInfoItem* row : ModifiedRows()) row->RevertDisplay();
  // Left in place, the ids would make the next save treat these items as repeated, although its
  // edits are new.
  storedItems_.clear();
}

std::optional<CXString> CInfoContents::TakeEdits() {
  const std::vector<CInfoItem*> edited = ModifiedRows();
  if (edited.empty()) return std::nullopt;
  // Must come before the reset, which puts the stored values back into the rows.
  CXString texts = TextsOf(edited);
  ResetModified();
  return texts;
}

// One edited row gives its bare text, several give a line for each with the field's name. A title
// "Dawn" and an emptied caption give "Title: Dawn", because the empty text is skipped but still
// counts as edited.
CXString CInfoContents::TextsOf(std::span<CInfoItem* const> edited) {
  CXString texts;
  for (const CInfoItem* row : edited) {
    CXString text = row->PrintText();
    text.replaceAllSubstrings(u"\r", u"\n");
    if (text.isEmpty()) continue;
    if (edited.size() > 1) text = row->GetField().displayName + u": " + text;
    texts += texts.isEmpty() ? text : u"\n" + text;
  }
  return texts;
}

void CInfoContents::ApplyMetadataTemplate(const CPrefsFieldList& values) {
  const ErrorSilencer silence;
  std::vector<CRefPtr<CPrefsFieldDef>> entries;
  for (int32_t index = 0; index < values.countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> entry;
    // An entry that cannot be read ends the list, but those before it are still applied.
    if (!values.getPrefsIndFieldDefinition(index, entry.out())) break;
    if (entry->getFill()) entries.push_back(entry);
  }
  // The rows must exist before the values are handed out, or an entry whose field is not shown
  // would find no row to fill.
  AddRowsFor(entries);
  for (const auto& entry : entries) {
    for (CInfoItem* row : rows_) row->ApplyTemplate(*entry);
  }
  PlaceRows();
}

// True lets the caller go on: the edits are stored, discarded, given up at the end of the session,
// or there were none. False means that they are still in the rows.
bool CInfoContents::ConfirmSaveChanges(Text question) {
  // Where nobody can answer the open question any more, it must not keep the edits from being saved.
  if (busy_ && !(SavesUnasked() && dlgIsVisible())) return false;
  // What others have changed is no reason to end a word in the middle.
  if (question == Text::kAskSave) gui::finishComposing();
  // Remembered before the next steps, so that a connection found lost during them can be told from
  // one that was lost before.
  const bool wasCutOff = window_.IsCutOff();
  DropDeletedEdits();
  if (!IsModified()) return true;
  FindOutdatedEdits();
  const auto item = shown_.only();
  const CXString name = item ? item->name() : CXString();
  // There may soon be a connection again. Until then nothing can be saved, which he has not seen yet.
  if (window_.IsCutOff() && (!wasCutOff || CApplication::IsEndingSession())) return false;
  if (IsShown(changes_.items.touched) || question == Text::kAskSaveAfterChange) {
    // The other fields still follow the changes.
    changes_.items.touched.clear();
    changes_.items.manyTouched = false;
    changes_.categories = true;
    bool replaces = false;
    if (!SettleOthersEntries(&replaces, question == Text::kAskSaveAfterChange)) return false;
    // Choosing to replace the entry of others is already a decision to save, so no second question
    // follows.
    if (replaces) return StoreChanges();
    if (!IsModified()) {
      // The answers have discarded the last edit. The rows must now show what the others entered.
      ReloadValues();
      return true;
    }
    // After a mere change by others the fields in conflict are settled, and the rest stays in
    // editing without a question.
    if (question == Text::kAskSaveAfterChange) return false;
  }
  CXString text = moduleString(Text::kAskSave);
  if (!name.isEmpty()) text = CXString::formatted(moduleString(Text::kAskSaveOne), name);
  // Whoever has forgotten that he has selected them all was editing one.
  if (shown_.size() > 1) {
    text = CXString::formatted(moduleString(Text::kAskSaveSeveral), static_cast<int32_t>(shown_.size()));
  }
  const CXString save = moduleString(Text::kSave);
  const CXString discard = moduleString(Text::kDiscard);
  const CXString keep = moduleString(Text::kKeepEditing);
  // Keeps this method and SaveChanges from starting a second save while the dialog is open.
  busy_ = true;
  // Invalid edits cannot be stored, so saving is not offered for them. The answer is compared with
  // the addresses of the label strings, which must therefore live until the last comparison.
  const DialogLabel answer =
      SavesUnasked() ? &save
      : HasInvalidEdits()
          ? dlgShowDialog2(kDlgIconWarning, moduleString(Text::kAskDiscardInvalid), &discard, &keep, {}, {}, &keep)
          : dlgAskToSave(text, &save, kDlgCancel, &discard);
  busy_ = false;
  if (answer == &save) return StoreChanges() || (SavesUnasked() && CApplication::GivesUpEdits());
  // Cancelling and keeping both end here, with the edits untouched.
  if (answer != &discard) return false;
  ResetModified();
  ReloadValues();
  return true;
}

bool CInfoContents::SaveChanges() {
  if (busy_) return false;
  // A word still being composed is completed first, so that it is part of what gets stored.
  gui::finishComposing();
  return StoreChanges();
}

bool CInfoContents::StoreChanges() {
  if (window_.IsCutOff()) {
    dlgShowDialog(kDlgIconWarning, moduleString(shell::Text::kCutOff), kDlgOK);
    return false;
  }
  // Comes before the checks, so that edits of deleted items neither fail them nor raise questions.
  DropDeletedEdits();
  busy_ = true;
  const bool saved = CheckAndStore();
  busy_ = false;

  // What this save has changed is no news, and must not lead to a question.
  CollectChanges();
  // Done after a failed save too, as some items may have been stored. An earlier need for new rows
  // is kept by the |=.
  rowsOutdated_ |= std::exchange(changes_, {}).items.fieldsChanged;
  // storedItems_ stays filled after a failure, which lets the next attempt tell the items it has
  // already written.
  if (!saved) return false;
  storedItems_.clear();
  // New rows must be there before loading starts, since the loading is started for the rows in
  // rows_.
  if (rowsOutdated_) CreateRows();
  StartLoading(rows_);
  return true;
}

bool CInfoContents::CheckAndStore() {
  FindEmptyFields();
  // A refusal reverts the row. The steps below therefore ask for the modified rows anew instead of
  // keeping a list.
  std::ranges::for_each(ModifiedRows(), &CInfoItem::ConfirmClearingAll);
  if (SavesUnasked()) {
    for (CInfoItem* row : ModifiedRows()) {
      // With nobody to ask, an emptied mandatory field goes back to its stored value rather than
      // holding up the other edits.
      if (row->IsMandatory() && row->IsEmpty()) row->RevertDisplay();
    }
  } else if (HasInvalidEdits()) {
    dlgShowDialog(kDlgIconWarning, moduleString(Text::kMandatoryMissing), kDlgOK);
    return false;
  }
  if (!std::ranges::all_of(ModifiedRows(), &CInfoItem::CheckValue)) return false;
  // The steps above may have reverted the last edit, which leaves nothing to store and counts as
  // success.
  if (!IsModified()) return true;
  // Comes after the checks, so that nothing is unlocked for edits that would be turned down
  // anyway.
  if (!shell::unlockForEditing(*GetCollectionData().GetSuperCollection(), shown_.ids())) return false;
  return AskSaveModes() && StoreItems();
}

bool CInfoContents::AskSaveModes() const {
  std::vector<CInfoItem*> texts;
  std::vector<CInfoItem*> keywords;
  for (CInfoItem* row : ModifiedRows()) {
    // Sets every modified row back to replacing, so that no answer from an earlier attempt
    // remains. The rows collected below get their mode from the question.
    row->ChooseSaveMode(SaveMode::kReplace);
    if (!row->JoinsTexts() || !row->ValuesDiffer() || row->ClearsAll() || row->OwnSaveMode()) continue;
    (row->GetField().uid == record_field_uid::kKeywords ? keywords : texts).push_back(row);
  }
  // Whoever replaces the captions mostly wants to keep the keywords.
  return AskSaveMode(texts) && AskSaveMode(keywords);
}

bool CInfoContents::AskSaveMode(std::span<CInfoItem* const> rows) const {
  if (rows.empty()) return true;
  // Holds where nobody can be asked: the new text joins the differing ones and none of them is
  // lost.
  SaveMode mode = SaveMode::kAfter;
  if (!SavesUnasked()) {
    // The answer goes for all of them.
    CXString fields;
    for (const CInfoItem* row : rows) {
      // Two rows give Title”, “Caption, without the outermost quotation marks.
      fields += (fields.isEmpty() ? u"" : u"\u201D, \u201C") + row->GetField().displayName;
    }
    const CXString before = moduleString(Text::kJoinBefore);
    const CXString after = moduleString(Text::kJoinAfter);
    const CXString replace = moduleString(Text::kJoinReplace);
    const Text question = rows.size() == 1 ? Text::kAskHowToJoin : Text::kAskHowToJoinSeveral;
    const DialogLabel answer =
        dlgAskToSave(CXString::formatted(moduleString(question), fields), &after, &before, &replace, kDlgCancel);
    // Any other answer cancels the whole save before an item is written.
    if (answer != &before && answer != &after && answer != &replace) return false;
    if (answer != &after) mode = answer == &before ? SaveMode::kBefore : SaveMode::kReplace;
  }
  for (CInfoItem* row : rows) row->ChooseSaveMode(mode);
  return true;
}

/// The row shows what was entered as if all had it.
void CInfoContents::TellOfItemsPassedOver(const std::vector<CInfoItem*>& edited) const {
  for (const CInfoItem* row : edited) {
    if (SavesUnasked() || !row->PassesOverSome()) continue;
    const CXString& field = row->GetField().displayName;
    dlgShowDialog(kDlgIconWarning, CXString::formatted(moduleString(Text::kSomeLackField), field), kDlgOK);
  }
}

// Asks about each edited row for which the item holds an entry of others. False means cancelled.
// An edit that is discarded leaves the list, so that the caller does not store it.
bool CInfoContents::SettleOthersEntries(const ShownItem& item, std::vector<CInfoItem*>* edited, bool* replaces,
                                        bool isInPassing) {
  const CXString replace = moduleString(Text::kReplaceOthers);
  // The edit still goes to the other items.
  const bool hasOthers = shown_.size() > 1;
  const CXString leave = moduleString(hasOthers ? Text::kLeaveOthers : Text::kDiscard);
  // Walks a copy, because discarding an edit erases its row from the list.
  for (CInfoItem* row : std::vector(*edited)) {
    // Without questions the conflict is left to SaveValue, which adds the text or keeps the
    // others' entry.
    auto theirs = SavesUnasked() ? std::nullopt : row->FindOthersEntry(item, isInPassing);
    if (!theirs) continue;
    theirs->replaceAllSubstrings(u"\r", u"\n");
    // Of 620 characters the first 500 are shown, followed by an ellipsis.
    if (theirs->length() > kLongestShown) theirs = theirs->substring(0, kLongestShown) + u"\u2026";
    const CXString& field = row->GetField().displayName;
    const CXString question = theirs->isEmpty()
                                  ? CXString::formatted(moduleString(Text::kAskSaveAfterRemoval), field)
                                  : CXString::formatted(moduleString(Text::kAskSaveAfterChange), field, *theirs);
    const ChangesTogether::AtOnce changesMeanwhile;
    const DialogLabel answer = dlgShowDialog2(kDlgIconQuestion, question, &replace, kDlgCancel, &leave, {}, kDlgCancel);
    if (answer == &replace) {
      *replaces = true;
      row->ReplaceOthersEntry();
    } else if (answer == &leave && hasOthers) {
      // The row stays in the list for the other items. StoreItem leaves it out here through
      // LeavesEntryOf.
      row->LeaveOthersEntry();
    } else if (answer == &leave) {
      row->RevertDisplay();
      std::erase(*edited, row);
    } else {
      return false;
    }
  }
  return true;
}

bool CInfoContents::SettleOthersEntries(bool* replaces, bool isInPassing) {
  const auto end = std::chrono::steady_clock::now() + kLongestSearch;
  std::vector<CInfoItem*> edited = ModifiedRows();
  // Resets busy_ on each of the ways out, including a cancelled question.
  const ScopedValue asking(busy_, true);
  for (const tRecordRec& id : shown_.ids()) {
    const auto item = shown_.fetch(id);
    // An item that can no longer be fetched is passed over here. StoreItemAt deals with it.
    if (item && !SettleOthersEntries(*item, &edited, replaces, isInPassing)) return false;
    // The others are compared when they are saved.
    if (*replaces || std::chrono::steady_clock::now() >= end) break;
  }
  return true;
}

// False leaves the reason as a pending error, or means that the user has cancelled. StoreItemAt
// tells the two from a conflict by looking at that error.
bool CInfoContents::StoreItem(const ShownItem& item, std::vector<CInfoItem*>* edited, bool repeated) {
  bool replaces = false;
  if (!checkRight(item) || !SettleOthersEntries(item, edited, &replaces, false)) return false;
  std::vector<CInfoItem*> rows = *edited;
  std::erase_if(rows, [&](const CInfoItem* row) { return row->LeavesEntryOf(item); });
  const auto save = [&](CInfoItem* row) { return row->SaveValue(item, {row->GetSaveMode(), repeated}); };
  // Stops at the first row that fails, and then the item is not stored. If the user leaves the
  // others' entries in all rows, there is nothing to write, which is a success.
  return std::ranges::all_of(rows, save) && (rows.empty() || item.store());
}

bool CInfoContents::StoreItemAt(size_t index, std::vector<CInfoItem*>* edited) {
  // Fetched anew, so that what others have changed in other fields stays.
  bool isOutOfReach = false;
  const tRecordRec id = shown_.ids()[index];
  auto item = shown_.fetch(id, &isOutOfReach);
  // Ends when the item is stored or has vanished. The id in storedItems_ tells the rows that an
  // earlier attempt has already written this item.
  for (int32_t attempt = 1; item && !StoreItem(*item, edited, storedItems_.contains(id)); ++attempt) {
    // Only somebody who has just changed the same field is a reason to try again.
    if (!isPendingError(SaveError::kChangedByOthers)) return false;
    CInterfacePtr<IOrvidErrorInfo> refusal;
    // Takes the error away, so that it is not still pending when the next attempt is judged.
    takePendingErrorInfo(refusal.out());
    // FAILED is false once the refusal has been shown, so the save stops there.
    if (attempt == kMostAttempts) return FAILED(refusal->show());
    item = shown_.fetch(id);
  }
  if (item) {
    // Noted although the group may still fail later. FinishStoring takes such ids out again.
    storedItems_.insert(id);
  } else {
    storedItems_.erase(id);
  }
  // While cut off, a missing item may still exist, so it must not pass for a deleted one.
  if (!item && window_.IsCutOff()) return false;
  if (isOutOfReach && !SavesUnasked()) dlgShowDialog(kDlgIconWarning, moduleString(Text::kOutOfReach), kDlgOK);
  // An item that others have deleted counts as done, and the save goes on with the next.
  return !isOutOfReach;
}

// Completes the steps begun so far and deals with those that failed late. It has to run before a
// new group and once more at the end.
bool CInfoContents::FinishStoring(ChangesTogether& changes, std::vector<CInfoItem*>* edited) {
  changes.finish();
  const auto failures = changes.takeFailures();
  // Without a connection nobody knows.
  if (!window_.IsCutOff()) {
    // The step is the index given to beginStep, which is the place in shown_.ids(). Taken out
    // before the retry, the item is not mistaken for a repeated one.
    for (const auto& failure : failures) storedItems_.erase(shown_.ids()[failure.step]);
  }
  const ChangesTogether::AtOnce answered;
  for (const auto& [index, error] : failures) {
    // Conflicts and deleted records go through StoreItemAt again, which fetches anew and asks or
    // passes over. Other errors are reported and end the save.
    if (error.code() != static_cast<int32_t>(SaveError::kChangedByOthers) && !meansNoSuchRecord(error.code())) {
      error.report();
      return false;
    }
    if (!StoreItemAt(index, edited)) return false;
  }
  return true;
}

bool CInfoContents::StoreItems() {
  std::vector<CInfoItem*> edited = ModifiedRows();
  const auto progress = progressFor(shown_.size());
  // What is typed meanwhile waits for the end, or it would be lost, or go to some of the items.
  std::optional<ZT_ModalScope> onlyProgressTakesInput;
  if (progress) onlyProgressTakesInput.emplace();
  ChangesTogether changes;
  bool succeeded = true;
  for (size_t index = 0; index < shown_.size() && succeeded; ++index) {
    // With 250 items this happens at 0, 100 and 200, and the call after the loop finishes the last
    // 50.
    if (index % kItemsInAGroup == 0) {
      if (!FinishStoring(changes, &edited)) return false;
      shown_.readAhead(index, kItemsInAGroup);
    }
    changes.beginStep(index);
    // Cancelling after the last item changes nothing, as there is nothing left to stop.
    succeeded = StoreItemAt(index, &edited) && (!isCancelledAfterStep(progress) || index + 1 == shown_.size());
  }
  // FinishStoring comes first, so that the steps already begun are completed even after a failure
  // or a cancel.
  if (!FinishStoring(changes, &edited) || !succeeded) return false;
  // Without any, their server has gone or others have deleted them, which the user is about to hear or see.
  const bool found =
      std::ranges::any_of(shown_.ids(), [this](const tRecordRec& id) { return storedItems_.contains(id); });
  if (found) {
    std::ranges::for_each(edited, &CInfoItem::FinishSaving);
    TellOfItemsPassedOver(edited);
  }
  return found;
}
