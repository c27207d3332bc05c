// The record component: field values in a pack keyed by field ID, and the marks of undefined fields. It takes no lock.
#pragma once

#include <optional>
#include <vector>

#include "interfaces/values/pack.h"
#include "interfaces/values/record.h"
#include "platform/com/com_object.h"

class CRecordObj final : public ComObject<IRecord, IRecord2, IRecord3> {
 public:
  HRESULT putBool(int32_t field, bool value) override;
  HRESULT putLong(int32_t field, int32_t value) override;
  HRESULT putInt64(int32_t field, int64_t value) override;
  HRESULT putDouble(int32_t field, double value) override;
  HRESULT putString(int32_t field, const CXString& text) override;
  HRESULT putBytes(int32_t field, const void* data, int32_t size) override;
  HRESULT putLongArray(int32_t field, const int32_t* values, int32_t count) override;

  HRESULT hasValue(int32_t field, bool* present) override;
  HRESULT getValueCount(int32_t* count) override;
  HRESULT getFieldIDAt(int32_t index, int32_t* field) override;
  HRESULT getBool(int32_t field, bool* value) override;
  HRESULT getLong(int32_t field, int32_t* value) override;
  HRESULT getInt64(int32_t field, int64_t* value) override;
  HRESULT getDouble(int32_t field, double* value) override;
  HRESULT getString(int32_t field, CXString* text) override;
  HRESULT getBytes(int32_t field, void* buffer, int32_t* size) override;
  HRESULT getLongArray(int32_t field, int32_t* values, int32_t* count) override;
  HRESULT getLongConverted(int32_t field, int32_t* value) override;
  HRESULT getBoolOrLong(int32_t field, int32_t* value) override;
  HRESULT deleteValue(int32_t field) override;

  HRESULT getLargeBinaryValues(IPack** values, bool* present) override;
  HRESULT getRemainingValues(IPack** values, bool* present) override;
  HRESULT getValuesPack(IPack** values) override;
  HRESULT setValuesPack(IPack* values) override;
  HRESULT saveRecordToPack(IPack** pack) override;
  HRESULT loadRecordFromPack(IPack* pack) override;
  HRESULT getMemorySize(int32_t* size) override;
  HRESULT mergeRecord(IRecord* other) override;

  HRESULT setRecordID(int32_t id) override;
  HRESULT getRecordID(int32_t* id) override;

  HRESULT markUndefined(int32_t field) override;
  HRESULT setUndefined(int32_t field) override;
  HRESULT getUndefinedFieldIDs(IIDList* fields) override;
  HRESULT clearUndefined() override;

 private:
  /// The values with the bulky ones apart, for an owner that stores or sends those separately.
  struct Split {
    CInterfacePtr<IPack> largeBinaryValues;
    CInterfacePtr<IPack> remainingValues;
  };

  static std::optional<Split> split(IPack* values);

  /// The values, made if need be, for a change that outdates the split.
  IPack* valuesToChange();
  /// Completes a put: one that succeeded takes the field's marks away.
  HRESULT defineIfStored(int32_t field, HRESULT stored);
  /// Reports an error when there are none.
  bool requireValues() const;
  template <class Interface, class... Parameters, class... Arguments>
  HRESULT readValues(HRESULT (Interface::*read)(Parameters...), Arguments... arguments) const;
  HRESULT handOutSplit(CInterfacePtr<IPack> Split::*half, IPack** values, bool* present);

  CInterfacePtr<IPack> values_;
  /// In the order marked, with repeats. The pack form tells an emptied list from none.
  std::optional<std::vector<int32_t>> undefinedFields_;
  /// Kept from when it is asked for until the next change.
  std::optional<Split> split_;
  int32_t recordID_ = -1;
};
