// The fields of one record or category, as a container of CField objects, which are handed out with a reference. A
// record's first field is its categories. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "model/record/field_owner.h"
#include "services/heap/object_heap.h"

class CField;

class CFields final : public CObjectHeap {
 public:
  CFields();
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, CRecord* record);
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t categoryID);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session);
  bool getParent(IRef** parent);
  uint32_t hashCode() const;
  bool equals(const CFields* other) const { return other && owner_.isSameAs(other->owner_); }

  bool countField(int32_t* count);
  bool getField(int32_t position, CField** field);
  bool getField(const CXString& name, CField** field);
  bool getFieldByID(int32_t shortID, CField** field);
  bool getFieldByID(const GUID& uid, CField** field);

 private:
  ~CFields() override;

  CZthRecursiveLock lock_;
  FieldOwner owner_;
};
