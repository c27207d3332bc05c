#include "operations/dialogs/asset_version_dialog.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "operations/dialogs/version_comment_dialog.h"
#include "services/utilities/utils.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/images/image_well.h"
#include "ui/list/list_view.h"

namespace {

enum VersionItem : int32_t {
  kDelete = 4,
  kEdit = 5,
  kDeleteAll = 6,
  kRollBack = 7,
  kAssetName = 10,
  kVersionList = 11,
  kShownComment = 16,
  kShownThumbnail = 17,
};
enum Column : int32_t { kNumberColumn, kDateColumn, kUserColumn };
enum class Question : int32_t { kDeleteOldest = 55, kDeleteLast = 56, kDeleteVersion = 57, kRollBackTo = 58 };

constexpr int32_t kNewestRow = 0;

/// By `VersionPurpose`.
constexpr const char* kDescriptions[] = {"Dlg VersionGet", "Dlg VersionDelete", "Dlg VersionHistory"};
constexpr const char* kHelpTopics[] = {"d_VersionGet", "d_VersionDelete", "d_VersionHistory"};

bool confirm(Question question, int32_t version) {
  const CXString text = CXString::formatted(moduleString(question), version);
  return dlgShowDialog(kDlgIconQuestion, text, kDlgCancel, kDlgOK) == kDlgOK;
}

/// Runs `work`, after which the asset has the version in use that it had before.
template <class Work>
bool keepingVersionInUse(IAssetAccessVersions* versions, const Work& work) {
  int32_t inUse = 0;
  if (FAILED(versions->GetSelectedVersion(&inUse))) return false;
  const bool done = work();
  const ErrorSilencer mayHaveBeenDeleted;
  versions->SelectVersion(inUse);
  return done;
}

}  // namespace

bool CAssetVersionDlg::ask(const SelectedRecord& record, const Offer& offer, Outcome* outcome) {
  return runModally<CAssetVersionDlg>(record, offer, outcome) == kDialogOK;
}

CAssetVersionDlg::CAssetVersionDlg(const SelectedRecord& record, const Offer& offer, Outcome* outcome)
    : OperationDialog(kDescriptions[static_cast<size_t>(offer.purpose)],
                      kHelpTopics[static_cast<size_t>(offer.purpose)]),
      record_(record),
      versions_(record.asset.as<IAssetAccessVersions>()),
      offer_(offer),
      outcome_(*outcome) {
  if (offer.purpose == VersionPurpose::kGet) offer_.mayDelete = false;
  if (offer.purpose != VersionPurpose::kHistory || !versions_.as<IAssetAccessVersions4>()) offer_.mayRollBack = false;
}

CAssetVersionDlg::~CAssetVersionDlg() = default;

bool CAssetVersionDlg::InitDialog() {
  if (!versions_ || !readVersions()) return false;
  list_ = fillList(
      kVersionList, static_cast<int32_t>(rows_.size()),
      [this](int32_t row, int32_t column) { return cellText(row, column); },
      offer_.purpose == VersionPurpose::kHistory ? Choice::kSeveral : Choice::kOne);
  if (!list_) return false;
  if (offer_.purpose == VersionPurpose::kGet && !rows_.empty()) list_->SelectOne(kNewestRow);

  CXString name = record_.name;
  if (name.isEmpty()) record_.asset->GetName(&name);
  SetItemText(kAssetName, name);
  EnableItem(kDeleteAll, offer_.mayDelete);
  ShowHideItem(kRollBack, offer_.mayRollBack);
  showSelection();
  return true;
}

bool CAssetVersionDlg::readVersions() {
  int32_t count = 0;
  if (FAILED(versions_->CountVersions(&count))) return false;
  rows_.assign(count, {});
  return keepingVersionInUse(versions_, [&] {
    for (Row& row : rows_) {
      if (FAILED(versions_->GetVersionAt(--count, &row.version))) return false;
      const ErrorSilencer cellsStayEmpty;
      if (SUCCEEDED(versions_->SelectVersion(row.version)))
        versions_->GetVersionInfo(&row.date, &row.user, &row.comment);
    }
    return true;
  });
}

CXString CAssetVersionDlg::cellText(int32_t index, int32_t column) const {
  if (index >= std::ssize(rows_)) return {};
  const Row& row = rows_[index];
  switch (column) {
    case kNumberColumn:
      return CXString(row.version);
    case kDateColumn:
      return row.date == 0 ? CXString() : CXString::fromTime(row.date);
    case kUserColumn:
      return row.user;
    default:
      return row.comment;
  }
}

int32_t CAssetVersionDlg::firstSelectedRow() const {
  int32_t row = kNoItem;
  return list_->GetNextSelect(row) ? row : kNoItem;
}

void CAssetVersionDlg::EnableButtons() {
  const int32_t selected = list_->CountSelected();
  EnableItem(kDialogOK, offer_.purpose == VersionPurpose::kHistory || selected > 0);
  EnableItem(kEdit, selected > 0);
  EnableItem(kDelete, offer_.mayDelete && selected > 0);
  EnableItem(kRollBack, offer_.mayRollBack && selected == 1 && !list_->IsSelected(kNewestRow));
}

void CAssetVersionDlg::showSelection() {
  const int32_t row = firstSelectedRow();
  SetItemText(kShownComment, row == kNoItem ? CXString() : rows_[row].comment);
  if (auto* well = GetItemPane<CUI_ImageWell>(kShownThumbnail)) {
    well->SetPixmap(list_->CountSelected() == 1 ? thumbnailOf(row) : nullptr);
  }
}

/// The newest version has none of its own, since the record shows it.
CInterfacePtr<IPixmap> CAssetVersionDlg::thumbnailOf(int32_t row) const {
  const ErrorSilencer quiet;
  std::vector<uint8_t> bytes;
  if (const auto thumbnails = versions_.as<IAssetAccessVersions3>())
    thumbnails->GetThumbnail(rows_[row].version, &bytes);
  CInterfacePtr<IPixmap> picture;
  if (const Pack stored = bytes.empty() ? Pack() : Pack::fromBytes(bytes)) {
    componentsFactory()->newPixmapFromThumbnail(newPack(stored.bytes()), picture.out());
  } else if (row == kNewestRow && record_.values) {
    record_.values->getPixmap(record_field_uid::kThumbnail, picture.out());
  }
  return picture;
}

void CAssetVersionDlg::ListenForMessage(ZT_Message& message) {
  if (list_ && message.GetType() == kMessageType_Selection && message.GetMessage() == kListMessage_SelectionChanged) {
    return showSelection();
  }
  switch (clickedItem(message)) {
    case kDelete:
      return OnDelete();
    case kEdit:
      return OnEdit();
    case kDeleteAll:
      return OnDeleteAll();
    case kRollBack:
      return OnRollback();
    default:
      OperationDialog::ListenForMessage(message);
  }
}

bool CAssetVersionDlg::deleteRow(int32_t row) {
  const int32_t version = rows_[row].version;
  const bool isLast = rows_.size() == 1;
  const Question ofSeveral = row + 1 == std::ssize(rows_) ? Question::kDeleteOldest : Question::kDeleteVersion;
  const auto deleteFiles = [&] { return deleteVersion(record_, isLast ? kCurrentVersion : version, deletions_); };
  if (!confirm(isLast ? Question::kDeleteLast : ofSeveral, version) || !keepingVersionInUse(versions_, deleteFiles)) {
    return false;
  }
  outcome_.didModifySomeVersion = true;
  outcome_.didDeleteAllVersions = isLast;
  list_->DeleteItem(row);
  rows_.erase(rows_.begin() + row);
  return true;
}

void CAssetVersionDlg::OnDelete() {
  int32_t row = firstSelectedRow();
  while (row != kNoItem && deleteRow(row)) row = firstSelectedRow();
  if (outcome_.didDeleteAllVersions) return EndDialog(kDialogOK);
  if (!rows_.empty()) list_->SelectOne(kNewestRow);
  showSelection();
}

void CAssetVersionDlg::editComment(Row& row) {
  CheckInNote note{row.user, row.comment};
  if (CVersionCommentDlg::ask(GetItemText(kAssetName), &note, nullptr) && note.comment != row.comment &&
      SUCCEEDED(versions_->SelectVersion(row.version)) &&
      SUCCEEDED(versions_->SetVersionInfo(row.date, row.user, note.comment))) {
    row.comment = note.comment;
  }
}

void CAssetVersionDlg::OnEdit() {
  keepingVersionInUse(versions_, [this] {
    for (int32_t row = kNoItem; list_->GetNextSelect(row);) {
      editComment(rows_[row]);
      list_->InvalItem(row);
    }
    return true;
  });
  showSelection();
}

void CAssetVersionDlg::OnDeleteAll() {
  all_ = true;
  EndDialog(kDialogOK);
}

void CAssetVersionDlg::OnRollback() {
  const int32_t row = firstSelectedRow();
  if (row == kNoItem || !offer_.mayRollBack) return;
  const int32_t formerNewest = rows_[kNewestRow].version;
  if (!confirm(Question::kRollBackTo, rows_[row].version) ||
      FAILED(versions_.as<IAssetAccessVersions4>()->RollBack(offer_.rollbackText, rows_[row].version))) {
    return;
  }
  outcome_.didModifySomeVersion = true;
  const ErrorSilencer quiet;
  CUtils::setVersionThumbnailFromAssetTag(record_.asset, formerNewest, record_.tag);
  list_->DeleteAllItems();
  readVersions();
  list_->InsertItems(0, static_cast<int32_t>(rows_.size()));
  showSelection();
}

void CAssetVersionDlg::ExitDialog(bool ok) {
  const int32_t row = firstSelectedRow();
  if (ok && !all_ && row != kNoItem) outcome_.selectedVersion = rows_[row].version;
}
