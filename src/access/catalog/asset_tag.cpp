// Binding, saving, and the asset that the record describes.
#include "access/catalog/asset_tag.h"

#include "access/catalog/catalog_object_error.h"
#include "access/catalog/record_values.h"
#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/com/answer.h"

using pseudo_field::kCategoriesBefore;
using pseudo_field::kValuesBefore;

namespace {

bool tableHolds(ITable* table, int32_t recordID) {
  const ErrorSilencer silencer;
  const auto records = queryInterface<IEnterpriseTable>(table);
  CInterfacePtr<IRecord> record;
  return records && SUCCEEDED(records->getRecord(recordID, newIDList(), record.out()));
}

}  // namespace

HRESULT CAssetTag::create(ICatalog* catalog, ITable* table, IRecord* record, IAssetTag** tag) {
  if (!allGiven(tag)) return E_FAIL;
  *tag = nullptr;
  const auto made = makeObject<CAssetTag>();
  return made->bindToRecord(catalog, table, record) ? made.handOut(tag) : E_FAIL;
}

bool CAssetTag::bindToRecord(ICatalog* catalog, ITable* table, IRecord* record) {
  if (!allGiven(catalog, table) || FAILED(catalog->getRecordLayout(layout_.out()))) return false;
  catalog_ = catalog;
  table_ = table;
  stored_ = record ? CInterfacePtr(record) : newRecord();
  return stored_ && SUCCEEDED(stored_->getRecordID(&recordID_));
}

bool CAssetTag::isBound() const { return stored_ || reportError(CatalogObjectError::kNoRecord); }

bool CAssetTag::getFieldID(const GUID& field, int32_t* id) const {
  return isBound() && SUCCEEDED(layout_->getFieldID(field, id));
}

std::optional<int32_t> CAssetTag::findFieldID(const GUID& field) const {
  const ErrorSilencer silencer;
  int32_t id = 0;
  return getFieldID(field, &id) ? std::optional(id) : std::nullopt;
}

bool CAssetTag::prepareChanges() {
  if (!changes_) changes_ = newRecord();
  return changes_ != nullptr;
}

HRESULT CAssetTag::getRecordID(int32_t* id) { return isBound() ? answer(id, recordID_) : E_FAIL; }

HRESULT CAssetTag::getCatalog(ICatalog** catalog) { return canRead(catalog) ? catalog_.handOut(catalog) : E_FAIL; }

// ---- Saving

HRESULT CAssetTag::saveRecord() {
  if (!isBound() || !(recordID_ == kNewRecord ? addNewRecord() : updateStoredRecord())) return E_FAIL;
  dropChanges();
  return S_OK;
}

void CAssetTag::dropChanges() {
  changes_ = nullptr;
  deletedFields_.clear();
}

HRESULT CAssetTag::startAnew(IRecord* stored) {
  if (!isBound() || !allGiven(stored)) return E_FAIL;
  stored_ = stored;
  permissions_ = nullptr;
  dropChanges();
  return S_OK;
}

HRESULT CAssetTag::follow(IRecord* stored) {
  if (!isBound() || !allGiven(stored)) return E_FAIL;
  const auto waits = [this](int32_t field) {
    return deletedFields_.contains(field) || record_values::has(changes_, field);
  };
  if (std::ranges::any_of(guardedFields_, waits)) return S_OK;
  if (!rebaseCategories(stored)) return E_FAIL;
  stored_ = stored;
  if (!waits(pseudo_field::kPermissions)) permissions_ = nullptr;
  return S_OK;
}

bool CAssetTag::addNewRecord() {
  if (!prepareChanges()) return false;
  int32_t id = kNewRecord;
  if (FAILED(table_->addRecord(changes_, &id))) {
    // When only a step after the storing has failed, the next save must not add the record again.
    if (id != kNewRecord && tableHolds(table_, id)) recordID_ = id;
    changes_->setRecordID(recordID_);
    return false;
  }
  recordID_ = id;
  stored_ = changes_;
  return true;
}

/// A refusal waits for the caller, who may try again. Other errors are reported as ever.
HRESULT CAssetTag::updateTable() {
  if (!record_values::has(changes_, kValuesBefore)) return table_->updateRecord(recordID_, changes_);
  CInterfacePtr<IOrvidErrorInfo> error;
  {
    const ErrorKeeper keeper;
    if (SUCCEEDED(table_->updateRecord(recordID_, changes_))) return S_OK;
    if (isPendingError(SaveError::kChangedByOthers) || FAILED(takePendingErrorInfo(error.out()))) return E_FAIL;
  }
  return uerSetErrorInfoAsError(error);
}

bool CAssetTag::updateStoredRecord() {
  if (!changes_) return true;
  if (!nameFormerCategories() || !nameFormerValues()) return false;
  const HRESULT updated = updateTable();
  for (const int32_t field : {kCategoriesBefore, kValuesBefore}) {
    if (record_values::has(changes_, field) && FAILED(changes_->deleteValue(field))) return false;
  }
  if (FAILED(updated)) return false;
  for (const int32_t field : deletedFields_) {
    if (record_values::has(stored_, field) && FAILED(stored_->deleteValue(field))) return false;
  }
  return SUCCEEDED(stored_->mergeRecord(changes_));
}

HRESULT CAssetTag::guardFields(std::span<const GUID> fields) {
  if (!isBound()) return E_FAIL;
  for (const GUID& field : fields) {
    if (const auto id = findFieldID(field)) guardedFields_.insert(*id);
  }
  return S_OK;
}

bool CAssetTag::nameFormerValues() {
  const auto former = newRecordPack();
  CInterfacePtr<IPack> stored;
  CInterfacePtr<IPack> changes;
  if (!former || FAILED(stored_->getValuesPack(stored.out())) || FAILED(changes_->getValuesPack(changes.out()))) {
    return false;
  }
  const packs::LockedBytes values(stored);
  for (const int32_t field : guardedFields_) {
    if (!deletedFields_.contains(field) && !record_values::has(changes_, field)) continue;
    const PackView value = values.view()[field];
    const ByteSpan data = value.data();
    if (FAILED(former->recPutData(field, value ? value.type() : pack_type::kHandle, data.data(), data.size()))) {
      return false;
    }
  }
  if (packs::count(former) == 0) return true;
  return (packs::kind(changes) != 0 || SUCCEEDED(changes->initRecord())) && packs::put(changes, kValuesBefore, former);
}

HRESULT CAssetTag::deleteRecord() { return isBound() ? table_->deleteRecord(recordID_) : E_FAIL; }

// ---- The asset

template <class Write>
HRESULT CAssetTag::storeReference(IAsset* asset, Write write) {
  if (!isBound() || !allGiven(asset)) return E_FAIL;
  const auto stream = newMemoryStream();
  if (!stream || FAILED(write(stream))) return E_FAIL;
  const auto reference = streams::readAll(stream);
  return reference ? setBinary(record_field_uid::kAssetRef, reference->data(), reference->size()) : E_FAIL;
}

HRESULT CAssetTag::setAsset(IAsset* asset) {
  return storeReference(asset, [&](IDataStream* stream) { return asset->SaveToStream(stream); });
}

HRESULT CAssetTag::setAssetWithRecord(IAsset* asset, IUnknown* record) {
  const auto writer = queryInterface<IAsset4>(asset);
  if (!writer || !record) return setAsset(asset);
  return storeReference(asset, [&](IDataStream* stream) { return writer->SaveToStreamUnderRecord(record, stream); });
}

HRESULT CAssetTag::setAssetWithReference(IAsset* asset, IUnknown* reference) {
  const auto writer = queryInterface<IAsset4>(asset);
  const auto container = queryInterface<IAsset>(reference);
  if (!writer || !container) return setAsset(asset);
  return storeReference(asset, [&](IDataStream* stream) { return writer->SaveToStreamUnder(container, stream); });
}

bool CAssetTag::loadReferenceInto(IAsset* asset) {
  if (const auto reader = queryInterface<IAsset5>(asset)) return SUCCEEDED(reader->SetFromRecord(this));

  const auto field = findFieldID(record_field_uid::kAssetRef);
  if (!field || !holds(*field)) return fail(CatalogObjectError::kNoAssetReference);
  const auto reference = record_values::bytes(recordFor(*field), *field);
  if (!reference) return false;
  if (reference->empty()) return fail(CatalogObjectError::kNoAssetReference);
  const auto stream = newMemoryStream(*reference);
  return stream && SUCCEEDED(asset->LoadFromStream(stream));
}

HRESULT CAssetTag::createAsset(IAssetStoreMgr* stores, IAsset** asset) {
  CInterfacePtr<IAsset> made;
  if (!canRead(asset) || !allGiven(stores) || FAILED(stores->NewAsset(made.out()))) return E_FAIL;
  return loadReferenceInto(made) ? made.handOut(asset) : E_FAIL;
}
