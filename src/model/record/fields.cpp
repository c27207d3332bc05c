#include "model/record/fields.h"

#include "model/catalog/catalog_collection.h"
#include "model/record/catalog_fields.h"
#include "model/record/field.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"
#include "services/utilities/utils.h"

CFields::CFields() : CObjectHeap("Fields") {}

CFields::~CFields() { reset(); }

bool CFields::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, CRecord* record) {
  return owner_.bind(parent, session, collection, record);
}

bool CFields::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t categoryID) {
  return owner_.bind(parent, session, collection, categoryID);
}

void CFields::reset() {
  const std::scoped_lock guard(lock_);
  owner_.reset();
}

bool CFields::getPictaraSession(CPictaraSession** session) {
  const std::scoped_lock guard(lock_);
  return owner_.checkConsistency() && shareRef(owner_.session(), session);
}

bool CFields::getParent(IRef** parent) {
  const std::scoped_lock guard(lock_);
  return shareRef(owner_.parent(), parent);
}

uint32_t CFields::hashCode() const { return identityHash(owner_.identitySum()); }

bool CFields::countField(int32_t* count) {
  const std::scoped_lock guard(lock_);
  if (!owner_.checkConsistency()) return false;
  const auto layout = owner_.getLayout();
  if (!layout || FAILED(layout->getFieldCount(count))) return false;
  if (!owner_.isCategory()) ++*count;
  return true;
}

bool CFields::getField(int32_t position, CField** field) {
  const std::scoped_lock guard(lock_);
  *field = nullptr;
  GUID uid;
  return owner_.checkConsistency() &&
         CCatalogFields(nullptr, owner_.catalog(), owner_.kind()).getIndFieldUID(position, &uid) &&
         getFieldByID(uid, field);
}

bool CFields::getField(const CXString& name, CField** field) {
  const std::scoped_lock guard(lock_);
  *field = nullptr;
  GUID uid;
  return owner_.checkConsistency() &&
         CUtils::getFieldGUIDFromName(owner_.session(), owner_.catalog(), owner_.kind(), name, &uid, true) &&
         getFieldByID(uid, field);
}

bool CFields::getFieldByID(int32_t shortID, CField** field) {
  const std::scoped_lock guard(lock_);
  *field = nullptr;
  GUID uid;
  return owner_.checkConsistency() &&
         CUtils::getFieldGUIDFromID(owner_.session(), owner_.catalog(), owner_.kind(), shortID, &uid) &&
         getFieldByID(uid, field);
}

bool CFields::getFieldByID(const GUID& uid, CField** field) {
  const std::scoped_lock guard(lock_);
  *field = nullptr;
  if (!owner_.checkConsistency()) return false;
  if (owner_.isCategory()) return newInitialized(field, this, owner_.session(), owner_.collection(), uid, owner_.id());
  return newInitialized(field, this, owner_.session(), owner_.collection(), uid, owner_.record().get());
}
