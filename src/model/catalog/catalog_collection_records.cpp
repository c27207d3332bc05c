// Which records a catalog collection shows, and in which order.
#include "base/error/error.h"
#include "base/language/language.h"
#include "interfaces/catalog/asset_tag.h"
#include "model/catalog/catalog_collection.h"
#include "model/catalog/same_catalog.h"
#include "model/fields/field_def.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/classes_error.h"
#include "services/utilities/utils.h"

CInterfacePtr<IAssetTagCollection> CCatalogCollection::allRecords() {
  if (auto kept = allRecords_.get()) return kept;
  CInterfacePtr<IAssetTagCollection> all;
  if (!duCreateAssetTagCollection(catalogObject_, all.out())) return nullptr;
  // Another thread may have been quicker, or may have reset the collection.
  if (!allRecords_.setIfEmpty(all)) all->close();
  if (checkConsistency()) return allRecords_.get();
  if (const auto late = allRecords_.take()) late->close();
  return nullptr;
}

bool CCatalogCollection::getAssetTagByID(int32_t recordID, IAssetTag** tag) {
  if (!checkConsistency()) return false;
  if (const ErrorSilencer silence; duGetNewAssetTag(catalogObject_, records_, tag, recordID)) return true;
  const auto all = allRecords();
  return all && duGetNewAssetTag(catalogObject_, all, tag, recordID);
}

bool CCatalogCollection::containsRecordByID(int32_t recordID, bool* found) {
  return checkConsistency() && SUCCEEDED(records_->containsRecordByID(recordID, found));
}

bool CCatalogCollection::addRecord(CRecord* record) {
  int32_t id = 0;
  if (!checkConsistency()) return false;
  if (!record || !isSameCatalog(record->peekICatalog(), catalogObject_)) return fail(ClassesError::kBadArgument);
  return record->getID(&id) && addRecordByID(id);
}

bool CCatalogCollection::addRecordByID(int32_t recordID) {
  return checkConsistency() && SUCCEEDED(records_->addRecordByID(recordID, nullptr));
}

bool CCatalogCollection::addRecordsByID(Handle ids, int32_t* addedCount) {
  const auto items = handleItems<int32_t>(ids);
  return checkConsistency() &&
         SUCCEEDED(records_->addRecords(items.data(), static_cast<int32_t>(items.size()), addedCount));
}

bool CCatalogCollection::removeRecord(int32_t index) {
  return checkConsistency() && SUCCEEDED(records_->removeRecordAt(index));
}

bool CCatalogCollection::removeRecord(const CXString& name) {
  const auto session = openSession();
  int32_t id = 0;
  return session && CUtils::getRecordIDFromName(session, catalogObject_, records_, name, &id) && removeRecordByID(id);
}

bool CCatalogCollection::removeRecordByID(int32_t recordID) {
  return checkConsistency() && SUCCEEDED(records_->removeRecordByID(recordID));
}

bool CCatalogCollection::moveRecord(int32_t index, int32_t newIndex) {
  return checkConsistency() && SUCCEEDED(records_->setFreeOrder()) && SUCCEEDED(records_->moveRecord(index, newIndex));
}

bool CCatalogCollection::moveRecord(const CXString& name, int32_t newIndex) {
  const auto session = openSession();
  int32_t id = 0;
  return session && CUtils::getRecordIDFromName(session, catalogObject_, records_, name, &id) &&
         moveRecordByID(id, newIndex);
}

bool CCatalogCollection::moveRecordByID(int32_t recordID, int32_t newIndex) {
  return checkConsistency() && SUCCEEDED(records_->setFreeOrder()) &&
         SUCCEEDED(records_->moveRecordByID(recordID, newIndex, nullptr));
}

bool CCatalogCollection::getSortDirection(SortDirection* direction) {
  return checkConsistency() && SUCCEEDED(records_->getSortDirection(direction));
}

bool CCatalogCollection::setSortDirection(SortDirection direction) {
  return checkConsistency() && SUCCEEDED(records_->setSortDirection(direction));
}

bool CCatalogCollection::getSorting(CXString* fieldName) {
  GUID field;
  bool notByField = true;
  if (!getSortingByID(&field, &notByField)) return false;
  if (notByField) return true;
  CFieldDef definition;
  if (!definition.initialize(nullptr, catalogObject_, LayoutKind::kRecords, field) ||
      !definition.loadName(oiuGetModuleDefaultLanguage())) {
    return false;
  }
  *fieldName = definition.name();
  return true;
}

bool CCatalogCollection::getSortingByID(GUID* field, bool* notByField) {
  auto mode = SortMode::kUnsorted;
  const bool known = checkConsistency() && SUCCEEDED(records_->getSorting(&mode, field, nullptr));
  if (notByField) *notByField = !known || mode != SortMode::kByField;
  return known;
}

bool CCatalogCollection::setSorting(const CXString& fieldName) {
  const auto session = openSession();
  GUID field;
  return session &&
         CUtils::getFieldGUIDFromName(session, catalogObject_, LayoutKind::kRecords, fieldName, &field, true) &&
         setSortingByID(field);
}

bool CCatalogCollection::setSorting(int32_t fieldIndex) {
  const auto session = openSession();
  GUID field;
  return session && CUtils::getFieldGUIDFromIndex(session, catalogObject_, LayoutKind::kRecords, fieldIndex, &field) &&
         setSortingByID(field);
}

bool CCatalogCollection::setSortingByID(int32_t fieldID) {
  const auto session = openSession();
  GUID field;
  return session && CUtils::getFieldGUIDFromID(session, catalogObject_, LayoutKind::kRecords, fieldID, &field) &&
         setSortingByID(field);
}

bool CCatalogCollection::setSortingByID(const GUID& field) {
  return checkConsistency() && SUCCEEDED(records_->setSorting(field));
}
