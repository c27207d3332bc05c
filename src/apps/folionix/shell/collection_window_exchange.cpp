// How records and categories come into a collection window's catalogs from elsewhere, and go out into files.
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/file_questions.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/choose_catalog_dialog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/import.h"
#include "ui/dialogs/generic_dialogs.h"

using shell::DocumentKind;
using shell::Text;

void CCollectionWindow::ImportChosen(DocumentKind kind, const CXString& path) {
  Import(kind, path, kind != DocumentKind::kRecordExport || MayJoinCollection());
}

void CCollectionWindow::Import(DocumentKind kind, const CXString& path, bool joinsCollection) {
  const auto index = ChooseWritableCatalog(tModificationUsage::kImport);
  int32_t catalogID = 0;
  if (!index || !GetCatalogAt(*index, &catalogID)) return;
  if (const auto file = openFileStream(path)) ImportInto(catalogID, kind, file, joinsCollection);
}

void CCollectionWindow::ImportInto(int32_t catalogID, DocumentKind kind, IDataStream* stream, bool joinsCollection) {
  const bool ofRecords = kind == DocumentKind::kRecordExport;
  CRefPtr<CCatalogCollection> target;
  CAppEnv* env = nullptr;
  CXString permissions;
  CImport importer;
  if (!collection_->getCatalogCollectionByCatalogID(catalogID, target.out()) ||
      !GetSession()->getDefaultAppEnvByICatalog(target->peekICatalog(), &env) ||
      (ofRecords && !ResolveHandlingSetAndTemplate(target->peekICatalog(), nullptr, &permissions)) ||
      !importer.initialize(env, target->peekICatalog(), target->peekICategories(),
                           ofRecords && joinsCollection ? target->peekIAssetTagCollection() : nullptr, stream,
                           ofRecords ? LayoutKind::kRecords : LayoutKind::kCategories, /*silent=*/false)) {
    return;
  }
  if (!ofRecords) {
    importer.ImportCategories(/*merge=*/true, nullptr, nullptr);
  } else if (importer.usePermissions(permissions)) {
    const auto self = GetWeakPointer();
    std::vector<int32_t> added;
    importer.ImportAssetTags(&added);
    // Who sees nothing of them in the result of a search imports them again.
    if (!self.expired() && joinsCollection) AddToFound(catalogID, added);
    if (importer.hasStoppedEarly() && !added.empty()) {
      const auto count = static_cast<int32_t>(added.size());
      dlgShowDialog(kDlgIconWarning, CXString::formatted(moduleString(Text::kImportedInPart), count), kDlgOK);
    }
  }
}

void CCollectionWindow::TakeIn(int32_t catalogID, const std::vector<int32_t>& recordIDs) {
  if (saved_) AddToFound(catalogID, recordIDs);
}

void CCollectionWindow::AddToFound(int32_t catalogID, const std::vector<int32_t>& recordIDs) {
  std::vector<tRecordRec> records;
  for (const int32_t id : recordIDs) records.push_back({catalogID, id});
  collection_->addRecords(records, nullptr, false);
  if (!records.empty()) recordView_->NoteRelisted();
}

void CCollectionWindow::DropRecords(std::vector<uint8_t> ids, std::vector<uint8_t> exported, int32_t count) {
  // Later, so that the drag ends before a dialog opens.
  gui::post([self = GetWeakPointer(), ids = std::move(ids), exported = std::move(exported), count]() mutable {
    if (!record_transfer::settleEdits(ids, &exported)) return;
    if (const auto window = self.lock()) static_cast<CCollectionWindow&>(*window).CopyRecordsIn(exported, count);
  });
}

void CCollectionWindow::CopyRecordsIn(std::span<const uint8_t> exported, int32_t count) {
  if (exported.empty()) {
    reportError(shell::ShellError::kRecordsNotCopied);
    return;
  }
  const auto index = opened_ ? ChooseWritableCatalog(tModificationUsage::kImport) : std::nullopt;
  int32_t catalogID = 0;
  const auto catalog = index ? GetCatalogAt(*index, &catalogID) : nullptr;
  CXString name;
  if (!catalog || !catalog->getName(&name)) return;
  const CXString question = count == 1 ? CXString::formatted(moduleString(Text::kAskCopyRecord), name)
                                       : CXString::formatted(moduleString(Text::kAskCopyRecords), count, name);
  if (dlgShowDialog(kDlgIconQuestion, question, kDlgOK, kDlgCancel) != kDlgOK) return;
  ImportInto(catalogID, DocumentKind::kRecordExport, newMemoryStream(exported));
}

void CCollectionWindow::Export(DocumentKind kind) {
  const bool ofRecords = kind == DocumentKind::kRecordExport;
  const auto path = askFileToSave(ofRecords ? Text::kExportFound : Text::kExportCategories, kind, GetCollectionTitle());
  if (!path) return;
  ofRecords ? collection_->exportRecords(*path, true) : collection_->exportCategories(*path, true);
}
