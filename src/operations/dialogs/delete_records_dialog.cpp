#include "operations/dialogs/delete_records_dialog.h"

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "model/record/record_list.h"
#include "operations/catalogs/catalog_helpers.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int32_t kRecordList = 10;

/// What has no name is shown by its number.
void appendRows(const CRecordList& records, ICatalog* catalog, std::vector<CDeleteRecordsDlg::Row>* rows) {
  const ErrorSilencer quiet;
  int32_t catalogID = 0;
  CInterfacePtr<IAssetTagCollection> collection;
  if (!duGetDatabaseID(catalog, &catalogID) || !duCreateAssetTagCollection(catalog, collection.out())) return;
  CXString catalogName;
  if (FAILED(catalog->getCatalogName(&catalogName))) catalogName = CXString(catalogID);
  for (const int32_t id : records.recordIDs(catalogID)) {
    CInterfacePtr<IAssetTag> record;
    CXString name;
    if (SUCCEEDED(collection->getAssetTagByID(id, nullptr, record.out()))) duGetRecordName(record, &name);
    rows->push_back({name.isEmpty() ? CXString(id) : name, catalogName});
  }
  collection->close();
}

}  // namespace

bool CDeleteRecordsDlg::confirm(const CRecordList& records, std::span<const CInterfacePtr<ICatalog>> catalogs) {
  if (!updGetProductHasUI()) return false;
  std::vector<Row> rows;
  for (const auto& catalog : catalogs) appendRows(records, catalog, &rows);
  return !rows.empty() && runModally<CDeleteRecordsDlg>(rows) == kDialogOK;
}

bool CDeleteRecordsDlg::InitDialog() {
  SetAlwaysOnTop();
  SetDefaultButton(kDialogCancel);
  return fillList(kRecordList, static_cast<int32_t>(rows_.size()),
                  [this](int32_t row, int32_t column) { return column == 0 ? rows_[row].record : rows_[row].catalog; });
}
