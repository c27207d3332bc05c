// One field's value in a record or in a category, behind the same five operations. An object lasts for one operation
// of CField, which has checked the field and the permission.
#pragma once

#include "interfaces/engine/master_table.h"
#include "model/record/field_value.h"
#include "platform/com/interface_ptr.h"

struct IAssetInformation;
struct IAssetInformation4;
struct IAssetTag;
struct ICategories;
struct ICategories3;

class ValueStore {
 public:
  virtual bool hasField(bool* available) = 0;
  virtual bool hasValue(bool* present) = 0;
  virtual bool clear() = 0;
  /// `*value` comes in the form of the field's type.
  virtual bool read(FieldValue* value) = 0;
  virtual bool write(const FieldValue& value) = 0;

 protected:
  ~ValueStore() = default;
};

class RecordValueStore final : public ValueStore {
 public:
  RecordValueStore(IAssetTag* record, const GUID& field);
  ~RecordValueStore();

  bool hasField(bool* available) override;
  bool hasValue(bool* present) override;
  bool clear() override;
  bool read(FieldValue* value) override;
  bool write(const FieldValue& value) override;

 private:
  HRESULT writeBytes(const BytesValue& bytes);

  CInterfacePtr<IAssetInformation> values_;
  CInterfacePtr<IAssetInformation4> wideValues_;
  GUID field_;
};

class CategoryValueStore final : public ValueStore {
 public:
  CategoryValueStore(ICategories* categories, int32_t categoryID, const GUID& field);
  ~CategoryValueStore();

  bool hasField(bool* available) override;
  bool hasValue(bool* present) override;
  bool clear() override;
  bool read(FieldValue* value) override;
  bool write(const FieldValue& value) override;

 private:
  HRESULT writeStringList(const StringListValue& ids);

  ICategories* categories_;
  CInterfacePtr<ICategories3> wideValues_;
  int32_t id_;
  GUID field_;
};
