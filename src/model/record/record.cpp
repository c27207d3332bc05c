#include "model/record/record.h"

#include "base/error/error_state.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/values/id_list.h"
#include "model/catalog/catalog_collection.h"
#include "model/categories/categories.h"
#include "model/record/fields.h"
#include "model/record/new_object.h"
#include "model/record/records_error.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/saving/record_saving.h"
#include "services/permissions/permission_helper.h"

CRecord::CRecord() : CObjectHeap("Record") {}

CRecord::~CRecord() { reset(); }

bool CRecord::bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t recordID,
                   const CXString& handlingSet, int32_t collectionIndex) {
  if (!session || !collection) return fail(ClassesError::kBadArgument);
  parent_ = parent;
  session_ = session;
  collection_ = collection;
  catalog_ = collection->peekICatalog();
  categories_ = collection->peekICategories();
  recordSet_ = collection->peekIAssetTagCollection();
  handlingSet_ = handlingSet;
  recordID_ = recordID;

  int32_t collectionID = 0;
  if (!collection->getCatalogID(&catalogID_) || !collection->getID(&collectionID)) return false;
  recordSetID_ = static_cast<uint32_t>(collectionID);
  // The collection is asked afterwards, so that no closing can fall between the question and the listening.
  const bool watching = watched_.watch(ChangeWatch::of(catalog_, recordSet_), recordID);
  if (!collection->checkConsistency() || !watching) return false;
  index_ = collectionIndex;
  indexRevision_ = watched_.table().orderRevision();
  tagRevision_ = watched_.revision();
  isPresent_ = true;
  return true;
}

bool CRecord::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, IAssetTag* tag,
                         const CXString& handlingSet, int32_t collectionIndex) {
  if (!tag) return fail(ClassesError::kBadArgument);
  const std::scoped_lock guard(lock_);
  tag_ = tag;
  tagServes_ = TagUse::kAny;
  int32_t recordID = 0;
  return SUCCEEDED(tag->getRecordID(&recordID)) &&
         bind(parent, session, collection, recordID, handlingSet, collectionIndex);
}

bool CRecord::initializeByID(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t recordID,
                             const CXString& handlingSet, int32_t collectionIndex) {
  const std::scoped_lock guard(lock_);
  if (!bind(parent, session, collection, recordID, handlingSet, collectionIndex) || !fetchTagWithoutThumbnail()) {
    return false;
  }
  putTagAway();
  return true;
}

void CRecord::reset() {
  const std::scoped_lock guard(lock_);
  takeTagBack();
  watched_.stop();
  tag_.release();
  recordSet_.release();
  categories_.release();
  catalog_.release();
  collection_.release();
  session_.release();
  parent_.release();
}

bool CRecord::fetchTagWithoutThumbnail() {
  const auto fields = watched_.table().fieldsWithoutThumbnail();
  tagServes_ = TagUse::kReadWithoutThumbnail;
  return fields && SUCCEEDED(recordSet_->getAssetTagByID(recordID_, fields, tag_.out()));
}

bool CRecord::fetchTag(TagUse use) {
  tagRevision_ = watched_.revision();
  // What waits for `save` outlives what others save meanwhile, as only changed values are written.
  const auto edits = tag_.as<IUnsavedChanges>();
  const auto edited = edits && edits->hasChanges() ? tag_ : nullptr;
  if (!edited && use == TagUse::kReadWithoutThumbnail && fetchTagWithoutThumbnail()) return true;
  tagServes_ = TagUse::kAny;
  if (!collection_->getAssetTagByID(recordID_, tag_.out())) {
    // A catalog that is being compacted can't tell, and a deleted record may be recovered.
    tag_ = edited;
    return false;
  }
  if (edited) {
    const auto present = tag_.as<IUnsavedChanges>();
    if (present) edits->follow(present->storedValues());
    tag_ = edited;
  }
  return true;
}

bool CRecord::checkConsistency(TagUse use) {
  if (watched_.isClosed()) return fail(RecordsError::kNotOpen);
  takeTagBack();
  // A tag without the thumbnail is neither changed nor handed out, so nothing pending is lost by replacing it.
  const bool serves = tag_ && (tagServes_ == TagUse::kAny || tagServes_ == use);
  if (isPresent_ && serves && tagRevision_ == watched_.revision()) return true;
  const auto failure = SavedError::of([&] { isPresent_ = fetchTag(use); });
  if (isPresent_) return true;
  if (watched_.isClosed() || !collection_->peekICatalog()) return fail(RecordsError::kNotOpen);
  // Only who has been answered knows that it has gone.
  if (!failure || meansNoSuchRecord(failure.code())) return fail(Error::kRecordNotFound);
  failure.report();
  return false;
}

bool CRecord::checkPresence() {
  if (watched_.isClosed()) return fail(RecordsError::kNotOpen);
  if (isPresent_ && tagRevision_ == watched_.revision()) return true;
  const bool present = checkConsistency(TagUse::kReadWithoutThumbnail);
  putTagAway();
  return present;
}

void CRecord::putTagAway() {
  if (tag_ && tagServes_ == TagUse::kReadWithoutThumbnail) {
    tagPlace_ = watched_.table().recentTags().keep(this, std::exchange(tag_, nullptr));
  }
}

void CRecord::takeTagBack() {
  if (!tag_ && tagServes_ == TagUse::kReadWithoutThumbnail && watched_.isWatching()) {
    tag_ = watched_.table().recentTags().take(this, tagPlace_);
  }
}

CAppEnv* CRecord::getAppEnv() {
  CAppEnv* environment = nullptr;
  const bool found = handlingSet_.isEmpty() ? session_->getDefaultAppEnvByICatalog(catalog_, &environment)
                                            : session_->getAppEnv(handlingSet_, &environment);
  return found ? environment : nullptr;
}

CAppEnv* CRecord::beginOperation(std::initializer_list<const char16_t*> permissions) {
  if (!checkConsistency()) return nullptr;
  for (const char16_t* permission : permissions) {
    if (!checkPermission(permission)) return nullptr;
  }
  return getAppEnv();
}

bool CRecord::hasPermission(const CXString& permission) {
  return tag_ && CPermissionHelper::hasPermission(session_, tag_.get(), permission);
}

bool CRecord::checkPermission(const CXString& permission) {
  return CPermissionHelper::checkPermission(session_, tag_.get(), permission);
}

bool CRecord::getID(int32_t* recordID) const {
  *recordID = recordID_;
  return true;
}

bool CRecord::getCatalogAndRecordID(int32_t* catalogID, int32_t* recordID) const {
  *catalogID = catalogID_;
  return getID(recordID);
}

uint32_t CRecord::hashCode() const { return identityHash(static_cast<uint32_t>(recordID_) + recordSetID_); }

bool CRecord::equals(const CRecord* other) const {
  return other && recordSetID_ == other->recordSetID_ && recordID_ == other->recordID_;
}

bool CRecord::getParent(IRef** parent) {
  const std::scoped_lock guard(lock_);
  return shareRef(parent_, parent);
}

bool CRecord::getCatalogCollection(CCatalogCollection** collection) {
  const std::scoped_lock guard(lock_);
  return shareRef(collection_, collection);
}

CUserContext* CRecord::peekUserContext() {
  const std::scoped_lock guard(lock_);
  return session_ ? session_->peekUserContext() : nullptr;
}

ICatalog* CRecord::peekICatalog() {
  const std::scoped_lock guard(lock_);
  return catalog_;
}

bool CRecord::getPictaraSession(CPictaraSession** session) {
  const std::scoped_lock guard(lock_);
  return checkPresence() && shareRef(session_, session);
}

bool CRecord::getIAssetTag(IAssetTag** tag) {
  const std::scoped_lock guard(lock_);
  return checkConsistency() && shareRef(tag_, tag);
}

bool CRecord::withAssetTag(TagUse use, const std::function<bool(IAssetTag*)>& work) {
  const std::scoped_lock guard(lock_);
  const bool success = checkConsistency(use) && work(CInterfacePtr(tag_));
  putTagAway();
  return success;
}

bool CRecord::getName(CXString* name) {
  return withAssetTag(TagUse::kReadWithoutThumbnail, [name](IAssetTag* tag) {
    const auto values = queryInterface<IAssetInformation>(tag);
    bool present = false;
    if (!values || FAILED(values->hasValue(record_field_uid::kRecordName, &present))) return false;
    name->clear();
    return !present || SUCCEEDED(values->getString(record_field_uid::kRecordName, name));
  });
}

bool CRecord::getCollectionIndex(int32_t* index) {
  const std::scoped_lock guard(lock_);
  if (!checkPresence()) return false;
  const uint64_t revision = watched_.table().orderRevision();
  if (index_ == kUnknownIndex || revision != indexRevision_) {
    int32_t position = kUnknownIndex;
    bool found = false;
    if (FAILED(recordSet_->getRecordIndex(recordID_, &position, &found)) || !found) return false;
    index_ = position;
    indexRevision_ = revision;
  }
  *index = index_;
  return true;
}

bool CRecord::getFields(CFields** fields) {
  const std::scoped_lock guard(lock_);
  *fields = nullptr;
  return checkPresence() && newInitialized(fields, this, session_, collection_, this);
}

bool CRecord::getCategories(CCategories** categories) {
  const std::scoped_lock guard(lock_);
  *categories = nullptr;
  return checkPresence() &&
         newInitialized(categories, this, session_, collection_, tCategoriesKind::kOfRecord, recordID_, this);
}

bool CRecord::getIsReadOnly(bool* readOnly) {
  const std::scoped_lock guard(lock_);
  if (!checkConsistency()) return false;
  *readOnly = !hasPermission(permission::kModifyRecords) || !CPermissionHelper::isWritable(catalog_);
  return true;
}

bool CRecord::saveTag(CAppEnv* environment) {
  return duSaveAssetTag(environment, CInterfacePtr(tag_), tWriteMetaMode::kNeverAsk, true);
}

bool CRecord::save() {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords});
  return environment && saveTag(environment);
}

bool CRecord::deleteRecord(bool withAsset) {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = withAsset ? beginOperation({permission::kDeleteRecords, permission::kDeleteAssets})
                                   : beginOperation({permission::kDeleteRecords});
  const CInterfacePtr<IAssetTag> tag(tag_);
  return environment && duCheckNotProtected(tag) && prepareToGo(environment, withAsset) &&
         duDeleteAssetTag(environment, tag, categories_, false, !withAsset);
}
