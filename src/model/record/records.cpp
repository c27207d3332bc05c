#include "model/record/records.h"

#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag.h"
#include "model/catalog/catalog_collection.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_saving.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"

namespace {

/// The record as the text of an export, placed at its start.
CInterfacePtr<IDataStream> exportToMemory(CAppEnv* environment, CRecord* record) {
  CInterfacePtr<IAssetTag> tag;
  CRefPtr<CCatalogCollection> collection;
  const auto stream = newMemoryStream();
  if (!stream || !record->getIAssetTag(tag.out()) || !record->getCatalogCollection(collection.out())) return nullptr;
  if (!collection || !collection->checkConsistency()) return nullptr;

  CExport exporter;
  // As UTF-8, since a code page would lose characters on the way.
  const bool written = exporter.initialize(environment, collection->peekICatalog(), collection->peekICategories(),
                                           stream, true, LayoutKind::kRecords, true) &&
                       exporter.exportAssetTag(tag);
  return written && SUCCEEDED(stream->setPosition(0)) ? stream : nullptr;
}

}  // namespace

CRecords::CRecords() : CObjectHeap("Records") {}

CRecords::~CRecords() { reset(); }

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
  recordSetID_ = static_cast<uint32_t>(collectionID);
  watch_ = ChangeWatch::of(catalog_, recordSet_);
  return collection->checkConsistency() && watch_;
}

void CRecords::reset() {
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

bool CRecords::getParent(IRef** parent) { return shareRef(parent_, parent); }

uint32_t CRecords::hashCode() const { return identityHash(recordSetID_); }

bool CRecords::countRecord(int32_t* count) { return checkConsistency() && SUCCEEDED(recordSet_->countRecords(count)); }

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
  return getIDAt(position, &recordID) && wrap(recordID, handlingSet, position, record);
}

bool CRecords::getRecordByID(int32_t recordID, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  return checkConsistency() && wrap(recordID, handlingSet, CRecord::kUnknownIndex, record);
}

bool CRecords::getRecordByName(const CXString& name, const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  int32_t recordID = 0;
  return checkConsistency() && CUtils::getRecordIDFromName(session_, catalog_, recordSet_, name, &recordID) &&
         getRecordByID(recordID, handlingSet, record);
}

bool CRecords::newRecord(const CXString& handlingSet, CRecord** record) {
  *record = nullptr;
  CAppEnv* environment = nullptr;
  CInterfacePtr<IAssetTag> tag;
  return checkConsistency() && session_->getAppEnv(handlingSet, &environment) &&
         SUCCEEDED(catalog_->newAssetTag(tag.out())) &&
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
  const auto text = exportToMemory(environment, source);
  CImport importer;
  CInterfacePtr<IAssetTag> tag;
  return text &&
         importer.initialize(environment, catalog_, categories_, recordSet_, text, LayoutKind::kRecords, true) &&
         importer.importAssetTag(tag.out()) && wrap(tag, handlingSet, record);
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

bool CRecords::removeRecordByID(int32_t recordID, const CXString& handlingSet, bool withAsset) {
  CRefPtr<CRecord> record;
  return getRecordByID(recordID, handlingSet, record.out()) && SUCCEEDED(recordSet_->removeRecordByID(recordID)) &&
         record->deleteRecord(withAsset);
}
