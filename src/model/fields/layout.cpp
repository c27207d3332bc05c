#include "model/fields/layout.h"

#include "model/fields/catalog_references.h"
#include "model/fields/field_definitions.h"
#include "model/fields/string_enum_list.h"
#include "model/record/field_list.h"

bool CLayout::initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, tLayoutTable table) {
  table_ = table;
  const auto references = CatalogReferences::of(parent, session, catalog);
  return binding_.bind(references, references.catalog);
}

uint32_t CLayout::hashCode() const { return identityHash(binding_.identity() + static_cast<uint32_t>(table_)); }

bool CLayout::equals(const CLayout* other) const {
  return other && binding_.identity() == other->binding_.identity() && table_ == other->table_;
}

bool CLayout::getFieldDefinitions(CFieldDefinitions** definitions) {
  const auto held = binding_.use();
  const auto layout = held ? layoutOf(held->catalog, table_) : nullptr;
  return layout && handOutInitialized(definitions, this, held->session, held->catalogWrapper, layout, table_);
}

bool CLayout::getAvailableFields(CFieldList** fields) {
  const auto held = binding_.use();
  return held && handOutInitialized(fields, held->session, held->catalogWrapper, CFieldList::Mode::kModuleFields,
                                    table_, nullptr);
}

bool CLayout::createNewFieldUID(GUID* uid) {
  if (!binding_.use()) return false;
  *uid = GUID::generate();
  return true;
}

bool CLayout::createStringEnumList(const CXString& name, CStringEnumList** list) {
  const auto held = binding_.use();
  if (!held || !held->checkAdminPermission()) return false;
  const auto layout = layoutOf(held->catalog, table_);
  CXString actualName;
  CInterfacePtr<IStringListTable> strings;
  return layout && SUCCEEDED(layout->createStringList(name, &actualName, strings.out())) &&
         handOutInitialized(list, held->session, held->catalogWrapper, GUID_NULL, nullptr, strings);
}

bool CLayout::removeStringEnumList(const CXString& name) {
  const auto held = binding_.use();
  if (!held || !held->checkAdminPermission()) return false;
  const auto layout = layoutOf(held->catalog, table_);
  return layout && SUCCEEDED(layout->deleteStringList(name));
}
