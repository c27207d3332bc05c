// The value of one field of one record or category. A category's value is written at once; a record's stays pending
// until `CRecord::save`. Errors 3003, 45244, 8008 and 8009 tell that the catalog, the field, the record or the category
// is gone. Safe to call from any thread.
#pragma once

#include <span>

#include "base/thread/locks.h"
#include "model/record/field_owner.h"
#include "model/record/field_value.h"
#include "services/heap/object_heap.h"

class CFieldDefinition;

class CField final : public CObjectHeap {
 public:
  CField();
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, const GUID& field,
                  CRecord* record);
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, const GUID& field,
                  int32_t categoryID);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session);
  bool getParent(IRef** parent);
  uint32_t hashCode() const;
  bool equals(const CField* other) const;

  /// Succeeds also for a field that is gone.
  bool getFieldUID(GUID* field);
  bool getFieldType(BaseType* type);
  bool getValueInterpretation(int32_t* interpretation);
  bool getFieldDefinition(CFieldDefinition** definition);
  /// Null once the field is gone.
  ITableLayout* peekITableLayout();

  bool getHasValue(bool* hasValue);
  /// Error 261 when there is none.
  bool getValue(FieldValue* value);
  /// Of a string-list field. Error 1003 when the IDs do not fit; `count` is set all the same.
  bool getValue(std::span<int32_t> ids, int32_t* count);
  /// Error 28 for a value in the form of another type.
  bool setValue(const FieldValue& value);
  bool clearValue();

 private:
  ~CField() override;

  bool bindField(const GUID& field);
  bool isInLayout() const;
  bool isCategoriesField() const;
  bool checkConsistency() const;
  bool readType(BaseType* type) const;
  /// Calls `work` with the owner's ValueStore.
  template <class Work>
  bool withValues(bool changes, Work work) const;

  CZthRecursiveLock lock_;
  FieldOwner owner_;
  CInterfacePtr<ITableLayout> layout_;
  GUID field_;
  int32_t shortID_ = 0;
};
