#include "model/record/field_owner.h"

#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/layout_table.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/session/pictara_session.h"

FieldOwner::FieldOwner() = default;

FieldOwner::~FieldOwner() = default;

bool FieldOwner::bindCatalog(IRef* parent, CPictaraSession* session, CCatalogCollection* collection) {
  catalog_ = collection ? collection->peekICatalog() : nullptr;
  if (!session || !catalog_) return fail(RecordsError::kDoesNotApply);
  parent_ = parent;
  session_ = session;
  collection_ = collection;
  CRefPtr<CCatalog> catalog;
  if (!collection->getCatalog(catalog.out())) return false;
  catalogIdentity_ = catalog->hashCode();
  return true;
}

bool FieldOwner::bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, CRecord* record) {
  if (!record) return fail(RecordsError::kDoesNotApply);
  kind_ = LayoutKind::kRecords;
  record_ = record;
  return record->getID(&id_) && bindCatalog(parent, session, collection) &&
         watched_.watch(ChangeWatch::of(catalog_, collection->peekIAssetTagCollection()), id_);
}

bool FieldOwner::bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t categoryID) {
  kind_ = LayoutKind::kCategories;
  id_ = categoryID;
  if (!bindCatalog(parent, session, collection)) return false;
  categories_ = collection->peekICategories();
  return watched_.watch(ChangeWatch::of(catalog_, categories_), id_);
}

void FieldOwner::reset() {
  watched_.stop();
  categories_.release();
  record_.release();
  catalog_.release();
  collection_.release();
  session_.release();
  parent_.release();
}

bool FieldOwner::checkConsistency() const {
  if (isClosed()) return fail(RecordsError::kNotOpen);
  if (watched_.isDeleted()) return fail(isCategory() ? Error::kCategoryNotFound : Error::kRecordNotFound);
  return true;
}

CInterfacePtr<ITableLayout> FieldOwner::getLayout() const { return layoutOf(catalog_, kind_); }
