// One field of a catalog, as the programs see it. Setters need the right to modify the catalog's settings, and save at
// once. Getters write only when they succeed. One thread uses it at a time; the catalog may close, and the field be
// deleted, on any. Operations fail from then on.
#pragma once

#include "interfaces/fields/built_in_fields.h"
#include "model/fields/catalog_binding.h"

class CFieldDef;
class CFieldList;
class CStringEnumList;

class CFieldDefinition final : public CObjectHeap {
 public:
  CFieldDefinition() : CObjectHeap("FieldDefinition") {}

  bool initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, ITableLayout* layout, tLayoutTable table,
                  const GUID& field);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return use() && binding_.getSession(session); }
  bool getParent(IRef** parent) const { return binding_.getParent(parent); }
  uint32_t hashCode() const;
  bool equals(const CFieldDefinition* other) const;

  bool getFieldUID(GUID* uid) const;
  bool getShortID(int32_t* id) const;
  bool getFieldType(BaseType* type) const;
  bool getName(uint8_t language, CXString* name) const;
  bool setName(uint8_t language, const CXString& name);
  bool getIndexKind(int32_t* kind) const;
  bool setIndexKind(int32_t kind);

  /// Whether the session's user may; the setter allows it in general.
  bool getAllowUserToEdit(bool* allowed) const;
  bool setAllowUserToEdit(bool allowed) { return setFlag(field_flag::kUserEditable, allowed); }
  bool isMandatory(bool* on) const { return getFlag(field_flag::kMandatory, on); }
  bool getHideFieldInSortPopup(bool* on) const { return getFlag(field_flag::kHideInSortPopup, on); }

  bool getInitialValue(CXString* value) const;
  bool setInitialValue(const CXString& value);
  bool getUseInitialValue(bool* on) const { return getFlag(field_flag::kUseInitialValue, on); }
  bool setUseInitialValue(bool on);
  bool getValueInterpretation(ValueInterpretation* interpretation) const;
  bool setValueInterpretation(ValueInterpretation interpretation);

  bool getLinkToAllMatchingField(bool* on) const { return getFlag(field_flag::kLinkToAllMatching, on); }
  bool setLinkToAllMatchingField(bool on) { return setFlag(field_flag::kLinkToAllMatching, on); }
  bool getLinkWhenAdding(bool* on) const { return getFlag(field_flag::kLinkWhenAdding, on); }
  bool setLinkWhenAdding(bool on) { return setFlag(field_flag::kLinkWhenAdding, on); }
  bool getLinkWhenUpdating(bool* on) const { return getFlag(field_flag::kLinkWhenUpdating, on); }
  bool setLinkWhenUpdating(bool on) { return setFlag(field_flag::kLinkWhenUpdating, on); }
  bool getLinkWhenSavingToAsset(bool* on) const { return getFlag(field_flag::kLinkWhenSaving, on); }
  bool setLinkWhenSavingToAsset(bool on) { return setFlag(field_flag::kLinkWhenSaving, on); }
  bool getReadAllWhenAdding(bool* on) const { return getFlag(field_flag::kReadAllWhenAdding, on); }
  bool setReadAllWhenAdding(bool on) { return setFlag(field_flag::kReadAllWhenAdding, on); }

  bool getLinkedFieldList(CFieldList** links) const;
  bool getStringEnumList(CStringEnumList** list) const;

 private:
  std::shared_ptr<const CatalogReferences> use() const;
  template <class Step>
  bool read(Step step) const;
  template <class Step>
  bool change(Step step);
  bool getFlag(int32_t flag, bool* on) const;
  bool setFlag(int32_t flag, bool on);

  CatalogBinding binding_;
  tLayoutTable table_ = LayoutKind::kRecords;
  GUID uid_;
  int32_t shortID_ = 0;
};
