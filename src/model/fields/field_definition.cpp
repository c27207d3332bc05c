#include "model/fields/field_definition.h"

#include <numeric>

#include "model/fields/catalog_references.h"
#include "model/fields/field_def.h"
#include "model/fields/field_error.h"
#include "model/fields/string_enum_list.h"
#include "model/record/field_list.h"

namespace {

bool checkOrdinary(const CFieldDef& field, bool forInitialValue) {
  return !field.IsSpecialCategoryField(forInitialValue) || reportError(FieldError::kSpecialCategoryField);
}

template <class T>
bool answer(T* result, std::type_identity_t<T> value) {
  *result = std::move(value);
  return true;
}

}  // namespace

bool CFieldDefinition::initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, ITableLayout* layout,
                                  tLayoutTable table, const GUID& field) {
  table_ = table;
  uid_ = field;
  auto references = CatalogReferences::of(parent, session, catalog);
  references.layout = layout;
  return binding_.bind(references, references.catalog) &&
         read([&](CFieldDef& definition) { return definition.getShortID(&shortID_); }) &&
         binding_.watchField(layout, shortID_);
}

std::shared_ptr<const CatalogReferences> CFieldDefinition::use() const {
  const auto held = binding_.use();
  if (!held || !binding_.isSubjectDeleted()) return held;
  reportError(FieldError::kDeleted);
  return nullptr;
}

// Each operation reads the field afresh, so that none undoes what was saved through another object meanwhile.
template <class Step>
bool CFieldDefinition::read(Step step) const {
  const auto held = use();
  CFieldDef field;
  return held && field.initialize(nullptr, held->catalog, table_, uid_) && step(field);
}

template <class Step>
bool CFieldDefinition::change(Step step) {
  const auto held = use();
  return held && held->checkAdminPermission() && read([&](CFieldDef& field) { return step(field) && field.Save(); });
}

uint32_t CFieldDefinition::hashCode() const {
  const uint32_t field = std::accumulate(uid_.Data4.begin(), uid_.Data4.end(), uid_.Data1 + uid_.Data2 + uid_.Data3);
  return identityHash(binding_.identity() + field + static_cast<uint32_t>(table_));
}

bool CFieldDefinition::equals(const CFieldDefinition* other) const {
  return other && binding_.identity() == other->binding_.identity() && uid_ == other->uid_ && table_ == other->table_;
}

bool CFieldDefinition::getFieldUID(GUID* uid) const { return use() && answer(uid, uid_); }

bool CFieldDefinition::getShortID(int32_t* id) const { return use() && answer(id, shortID_); }

bool CFieldDefinition::getFieldType(BaseType* type) const {
  return read([&](CFieldDef& field) { return field.getType(type); });
}

bool CFieldDefinition::getName(uint8_t language, CXString* name) const {
  return read([&](CFieldDef& field) { return field.getName(name, language); });
}

bool CFieldDefinition::setName(uint8_t language, const CXString& name) {
  if (language == CFieldDef::kDefaultLanguage) return change([&](CFieldDef& field) { return field.setName(name); });
  const auto held = use();
  return held && held->checkAdminPermission() && shortID_ != CFieldDef::kCategoriesFieldID &&
         SUCCEEDED(held->layout->setFieldName(uid_, language, name));
}

bool CFieldDefinition::getIndexKind(int32_t* kind) const {
  return read([&](CFieldDef& field) { return field.getIndexKind(kind); });
}

bool CFieldDefinition::setIndexKind(int32_t kind) {
  return change([&](CFieldDef& field) { return checkOrdinary(field, false) && field.setIndexKind(kind); });
}

bool CFieldDefinition::getFlag(int32_t flag, bool* on) const {
  return read([&](CFieldDef& field) { return answer(on, field.hasFlag(flag)); });
}

bool CFieldDefinition::setFlag(int32_t flag, bool on) {
  return change([&](CFieldDef& field) { return field.setFlag(flag, on); });
}

bool CFieldDefinition::getAllowUserToEdit(bool* allowed) const {
  const auto held = use();
  return held &&
         read([&](CFieldDef& field) { return answer(allowed, field.IsEditable(held->session->peekUserContext())); });
}

bool CFieldDefinition::getInitialValue(CXString* value) const {
  return read([&](CFieldDef& field) { return answer(value, field.GetInitialValue()); });
}

bool CFieldDefinition::setInitialValue(const CXString& value) {
  return change([&](CFieldDef& field) { return checkOrdinary(field, true) && field.SetInitialValue(value); });
}

bool CFieldDefinition::setUseInitialValue(bool on) {
  return change([&](CFieldDef& field) { return checkOrdinary(field, true) && field.SetUseInitialValue(on); });
}

bool CFieldDefinition::getValueInterpretation(ValueInterpretation* interpretation) const {
  return read([&](CFieldDef& field) { return answer(interpretation, field.getValueInterpretation()); });
}

bool CFieldDefinition::setValueInterpretation(ValueInterpretation interpretation) {
  return change([&](CFieldDef& field) { return field.setValueInterpretation(interpretation); });
}

bool CFieldDefinition::getLinkedFieldList(CFieldList** links) const {
  const auto held = use();
  return held &&
         handOutInitialized(links, held->session, held->catalogWrapper, CFieldList::Mode::kLinks, table_, &uid_);
}

bool CFieldDefinition::getStringEnumList(CStringEnumList** list) const {
  const auto held = use();
  CInterfacePtr<IStringListTable> strings;
  return held && SUCCEEDED(held->layout->getStringListTable(uid_, nullptr, strings.out())) &&
         handOutInitialized(list, held->session, held->catalogWrapper, uid_, held->layout, strings);
}
