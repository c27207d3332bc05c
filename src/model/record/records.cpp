/*
 * Hands out the records of a catalog as CRecord objects, and creates, copies and deletes them.
 * Before `initialize` and after `reset` there is no watch, so checkConsistency fails and the
 * operations that ask it are refused. A position or a name is first turned into a record ID, and
 * the `wrap` methods then build the CRecord. New and copied records are saved in the catalog
 * before they join the record set. That set is either shared with the collection or owned by this
 * object, and `ownsRecordSet_` decides who closes it.
 */
#include "model/record/records.h"

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/session/pictara_session.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/relocated_files.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"

namespace {

/// By their paths, as each catalog numbers its categories itself.
bool copyCategories(IAssetTag* source, ICategories* sourceTree, IAssetTag* target, ICategories* targetTree,
                    bool uniqueNames) {
  // A failure midway leaves the categories added so far on the target, so the caller has to
  // discard it. A source without categories succeeds.
  const auto from = queryInterface<IAssetTagCategories>(source);
  const auto to = queryInterface<IAssetTagCategories>(target);
  int32_t count = 0;
  if (!from || !to || FAILED(from->countCategories(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    int32_t id = 0;
    CXString path;
    // `id` changes its meaning within this condition: it goes in as the source's number and comes
    // out of createCategoryPath as the target's. Category 12 may become a path and then category
    // 40, and 40 is what the target gets.
    if (FAILED(from->getCategoryID(index, &id)) || FAILED(sourceTree->getCategoryPath(id, &path)) ||
        FAILED(targetTree->createCategoryPath(path, &id, uniqueNames)) || FAILED(to->addCategory(id))) {
      return false;
    }
  }
  return true;
}

}  // namespace

CRecords::CRecords() : CObjectHeap("Records") {}

CRecords::~CRecords() { reset(); }

// Shares the collection's own record set, so `ownsRecordSet_` stays false. The members are filled
// before the final check, so a call that returns false can leave the object bound until `reset`.
bool CRecords::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection) {
  if (!session || !collection) return fail(ClassesError::kBadArgument);
  parent_ = parent;
  session_ = session;
  collection_ = collection;
  catalog_ = collection->peekICatalog();
  categories_ = collection->peekICategories();
  recordSet_ = collection->peekIAssetTagCollection();
  int32_t collectionID = 0;
  collection->getID(&collectionID);
  // This number is the identity for equals and hashCode: two objects made from the same collection
  // count as equal.
  recordSetID_ = static_cast<uint32_t>(collectionID);
  watch_ = ChangeWatch::of(catalog_, recordSet_);
  return collection->checkConsistency() && watch_;
}

// Binds to the collection through the other overload, then puts a separate, initially empty set in
// place of the shared one.
bool CRecords::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection,
                          std::span<const int32_t> recordIDs) {
  CInterfacePtr<IAssetTagCollection> own;
  if (!initialize(parent, session, collection) ||
      !CUtils::getIAssetTagCollection(session, catalog_, QueryType::kNoRecords, own.out())) {
    return false;
  }
  recordSet_ = own;
  // Set together with the new record set and before the records go in, so that `reset` closes the
  // set even when adding fails.
  ownsRecordSet_ = true;
  // Replaces the collection's ID, so equality no longer goes by the collection, nor by which
  // records the set holds.
  recordSetID_ = static_cast<uint32_t>(newSerialNumber());
  const auto count = static_cast<int32_t>(recordIDs.size());
  int32_t added = 0;
  // The order is set while the set is still empty. An empty list skips the adding and succeeds, as
  // the data pointer of an empty span may be null.
  return SUCCEEDED(own->setFreeOrder()) &&
         (count == 0 || SUCCEEDED(own->addRecordsWithoutProgress(recordIDs.data(), count, &added)));
}

void CRecords::reset() {
  // Closing has to come before the release below. The exchange clears the flag, so a second call,
  // such as the destructor's after an explicit `reset`, doesn't touch the released set.
  if (std::exchange(ownsRecordSet_, false)) recordSet_->close();
  watch_.reset();
  recordSet_.release();
  categories_.release();
  catalog_.release();
  collection_.release();
  session_.release();
  parent_.release();
}

bool CRecords::checkConsistency() { return (watch_ && !watch_->isClosed()) || reportError(RecordsError::kNotOpen); }

bool CRecords::getPictaraSession(CPictaraSession** session) {
  return checkConsistency() && shareRef(session_, session);
}

// Unlike the session, the parent can still be had after the catalog has closed.
bool CRecords::getParent(IRef** parent) { return shareRef(parent_, parent); }

uint32_t CRecords::hashCode() const { return identityHash(recordSetID_); }

bool CRecords::countRecord(int32_t* count) { return checkConsistency() && SUCCEEDED(recordSet_->countRecords(count)); }

// Reads a range of one ID. Positions start at 0: with three records, position 3 skips the read and
// leaves the list unset, which ends in kBadPosition, as does a read that returns an empty list.
bool CRecords::getIDAt(int32_t position, int32_t* recordID) {
  int32_t count = 0;
  if (!countRecord(&count)) return false;
  CInterfacePtr<IUnsortedIDList> ids;
  if (position >= 0 && position < count && FAILED(recordSet_->getRecordIDs(position, 1, ids.out()))) return false;
  if (id_lists::count(ids) == 0) return fail(RecordsError::kBadPosition);
  const auto id = id_lists::at(ids, 0);
  if (id) *recordID = *id;
  return id.has_value();
}

// `record` is set only after the new object has been initialized, so the public methods null it
// beforehand.
bool CRecords::wrap(int32_t recordID, const CXString& handlingSet, int32_t position, CRecord** record) {
  auto made = makeObject<CRecord>();
  return made->initializeByID(this, session_, collection_, recordID, handlingSet, position) && giveRef(made, record);
}

bool CRecords::wrap(IAssetTag* tag, const CXString& handlingSet, CRecord** record) {
  return newInitialized(record, this, session_, collection_, tag, handlingSet, CRecord::kUnknownIndex);
}

bool CRecords::getRecord(int32_t position, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  int32_t recordID = 0;
  // CRecord gets the collection and not this set, so a position in an own set would mislead it. If
  // the own set holds records 70 and 12, position 0 is record 70 here but may be another one in
  // the collection.
  return getIDAt(position, &recordID) &&
         wrap(recordID, handlingSet, ownsRecordSet_ ? CRecord::kUnknownIndex : position, record);
}

// Doesn't look into the record set, so an ID that the collection hasn't found is also passed on to
// CRecord.
bool CRecords::getRecordByID(int32_t recordID, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  return checkConsistency() && wrap(recordID, handlingSet, CRecord::kUnknownIndex, record);
}

bool CRecords::getRecordByName(const CXString& name, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  int32_t recordID = 0;
  return checkConsistency() &&
         CUtils::getRecordIDFromName(session_, catalog_, recordSet_, name, &recordID, /*mayDifferInCase=*/true) &&
         getRecordByID(recordID, handlingSet, record);
}

bool CRecords::newRecord(const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  CAppEnv* environment = nullptr;
  CInterfacePtr<IAssetTag> tag;
  // Each step runs only if the one before it succeeded, so a record that could not be saved never
  // enters the set.
  return checkConsistency() && session_->getAppEnv(handlingSet, &environment) &&
         SUCCEEDED(catalog_->newAssetTag(tag.out())) && cataloging::AssetNotes::takeNone(tag) &&
         duSaveAssetTag(environment, tag, tWriteMetaMode::kNeverAsk, true) && SUCCEEDED(recordSet_->addAssetTag(tag)) &&
         wrap(tag, handlingSet, record);
}

bool CRecords::addRecord(CRecord* source, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  if (!source) return fail(ClassesError::kBadArgument);
  CAppEnv* environment = nullptr;
  if (!checkConsistency() ||
      !CPermissionHelper::checkPermission(session_, catalog_.get(), permission::kCreateRecords) ||
      !CPermissionHelper::checkPermission(session_, catalog_.get(), permission::kCreateCategories) ||
      !session_->getAppEnv(handlingSet, &environment)) {
    return false;
  }
  CInterfacePtr<IAssetTag> original;
  CRefPtr<CCatalogCollection> origin;
  CInterfacePtr<ICatalogProperties> settings;
  CInterfacePtr<IAssetTag> tag;
  bool uniqueNames = false;
  const auto copier = catalog_.as<ICatalog2>();
  // The copying comes last in this condition. Whatever fails before it has created no record, so
  // this return needs no clean-up, while later failures up to joining the set end in deleteRecord
  // below.
  if (!copier || !source->getIAssetTag(original.out()) || !source->getCatalogCollection(origin.out()) || !origin ||
      !origin->checkConsistency() || FAILED(catalog_->getPropertiesObject(settings.out())) ||
      FAILED(settings->getKeepCategoryNamesUnique(&uniqueNames)) || FAILED(copier->copyAssetTag(original, tag.out()))) {
    return false;
  }
  cataloging::takeOverReference(environment, tag);
  // Also those that the windows of the two catalogs hide.
  const auto sourceTree = cataloging::categoriesInUse(origin->peekICatalog(), origin->peekICategories());
  const auto targetTree = cataloging::categoriesInUse(catalog_, categories_);
  // If the categories can't be carried over, saving is skipped and the copy is deleted, so no
  // record arrives without some of its categories.
  const bool isFiled = copyCategories(original, sourceTree, tag, targetTree, uniqueNames);
  if (isFiled) adoptBroughtFolder({.env = environment, .catalog = catalog_, .categories = targetTree, .tag = tag});
  if (isFiled && duSaveAssetTag(environment, tag, tWriteMetaMode::kMayAsk, false) &&
      duSynchronizeStrictCatalog(tag, environment, 0) && SUCCEEDED(recordSet_->addAssetTag(tag))) {
    CCataloger(environment, catalog_, targetTree).leadToMovedFile(tag);
    return wrap(tag, handlingSet, record);
  }
  // Keeps errors of the deletion from covering the one that made the copying fail.
  const ErrorSilencer quiet;
  tag->deleteRecord();
  return false;
}

bool CRecords::removeRecord(int32_t position, const CXString& handlingSet, bool withAsset) {
  int32_t recordID = 0;
  return getIDAt(position, &recordID) && removeRecordByID(recordID, handlingSet, withAsset);
}

bool CRecords::removeRecordByName(const CXString& name, const CXString& handlingSet, bool withAsset) {
  int32_t recordID = 0;
  return checkConsistency() && CUtils::getRecordIDFromName(session_, catalog_, recordSet_, name, &recordID) &&
         removeRecordByID(recordID, handlingSet, withAsset);
}

// The catalog comes first: if the record can't be deleted there, the set keeps it and the call
// fails.
bool CRecords::removeRecordByID(int32_t recordID, const CXString& handlingSet, bool withAsset) {
  CRefPtr<CRecord> record;
  if (!getRecordByID(recordID, handlingSet, record.out()) || !record->deleteRecord(withAsset)) return false;
  // A server tells of it only later.
  const ErrorSilencer itMayHaveTold;
  // The result is ignored, since the record is already deleted and the set may have dropped it, or
  // never have held it.
  recordSet_->removeRecordByID(recordID);
  return true;
}
