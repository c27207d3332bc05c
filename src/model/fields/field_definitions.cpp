#include "model/fields/field_definitions.h"

#include "base/language/language.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/catalog_references.h"
#include "model/fields/field_definition.h"
#include "model/fields/field_error.h"
#include "model/fields/string_enum_list.h"
#include "operations/catalogs/catalog_helpers.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"

namespace {

struct Position {
  int32_t index;
};

struct ShortID {
  int32_t id;
};

std::optional<GUID> reportNoSuchField(const ErrorParameter& key) {
  reportError(FieldError::kNoSuchField, key);
  return std::nullopt;
}

std::optional<GUID> findField(const CatalogReferences& held, tLayoutTable table, const GUID& field) {
  if (table == LayoutKind::kRecords && field == record_field_uid::kCategories) return field;
  bool exists = false;
  if (FAILED(held.layout->hasField(field, &exists))) return std::nullopt;
  return exists ? field : reportNoSuchField(field.toString());
}

std::optional<GUID> findField(const CatalogReferences& held, tLayoutTable table, Position position) {
  if (table == LayoutKind::kRecords && position.index-- == 0) return record_field_uid::kCategories;
  GUID field;
  if (FAILED(held.layout->getIndFieldGUID(position.index, &field))) return std::nullopt;
  return field;
}

std::optional<GUID> findField(const CatalogReferences& held, tLayoutTable table, const CXString& name) {
  GUID field;
  const bool found = CUtils::getFieldGUIDFromName(held.session, held.catalog, table, name, &field, /*report=*/false);
  return found ? field : reportNoSuchField(name);
}

std::optional<GUID> findField(const CatalogReferences& held, tLayoutTable table, ShortID shortID) {
  GUID field;
  {
    const ErrorSilencer silence;
    if (CUtils::getFieldGUIDFromID(held.session, held.catalog, table, shortID.id, &field)) return field;
  }
  return reportNoSuchField(shortID.id);
}

bool addField(ITableLayout* layout, const GUID& field, const tTypedString& type, const CXString& name) {
  return SUCCEEDED(layout->createField(field, name, type)) &&
         SUCCEEDED(layout->setFieldName(field, uiuGetModuleDefaultLanguage(), name));
}

}  // namespace

bool CFieldDefinitions::initialize(IRef* parent, CPictaraSession* session, CCatalog* catalog, ITableLayout* layout,
                                   tLayoutTable table) {
  table_ = table;
  auto references = CatalogReferences::of(parent, session, catalog);
  references.layout = layout;
  return binding_.bind(std::move(references), layout);
}

uint32_t CFieldDefinitions::hashCode() const {
  return identityHash(binding_.identity() + static_cast<uint32_t>(table_));
}

bool CFieldDefinitions::equals(const CFieldDefinitions* other) const {
  return other && binding_.identity() == other->binding_.identity() && table_ == other->table_;
}

std::shared_ptr<const CatalogReferences> CFieldDefinitions::useForWriting() const {
  const auto held = binding_.use();
  const bool allowed =
      held && CPermissionHelper::checkPermission(held->session, held->catalog, permission::kModifyCatalogSettings);
  return allowed ? held : nullptr;
}

bool CFieldDefinitions::countFieldDefinition(int32_t* count) const {
  const auto held = binding_.use();
  int32_t stored = 0;
  if (!held || FAILED(held->layout->getFieldCount(&stored))) return false;
  *count = table_ == LayoutKind::kRecords ? stored + 1 : stored;
  return true;
}

template <class Key>
bool CFieldDefinitions::get(const Key& key, CFieldDefinition** definition) {
  const auto held = binding_.use();
  const auto field = held ? findField(*held, table_, key) : std::nullopt;
  return field &&
         handOutInitialized(definition, this, held->session, held->catalogWrapper, held->layout, table_, *field);
}

bool CFieldDefinitions::getFieldDefinition(int32_t index, CFieldDefinition** definition) {
  return get(Position{index}, definition);
}

bool CFieldDefinitions::getFieldDefinition(const CXString& name, CFieldDefinition** definition) {
  return get(name, definition);
}

bool CFieldDefinitions::getFieldDefinitionByID(int32_t shortID, CFieldDefinition** definition) {
  return get(ShortID{shortID}, definition);
}

bool CFieldDefinitions::getFieldDefinitionByID(const GUID& field, CFieldDefinition** definition) {
  return get(field, definition);
}

template <class Key>
bool CFieldDefinitions::remove(const Key& key) {
  const auto held = useForWriting();
  const auto field = held ? findField(*held, table_, key) : std::nullopt;
  if (!field) return false;
  if (!duIsFieldDeletable(*field)) return fail(FieldError::kNotApplicable);
  return SUCCEEDED(held->layout->deleteField(*field));
}

bool CFieldDefinitions::removeFieldDefinition(int32_t index) { return remove(Position{index}); }

bool CFieldDefinitions::removeFieldDefinition(const CXString& name) { return remove(name); }

bool CFieldDefinitions::removeFieldDefinitionByID(int32_t shortID) { return remove(ShortID{shortID}); }

bool CFieldDefinitions::removeFieldDefinitionByID(const GUID& field) { return remove(field); }

bool CFieldDefinitions::addFieldDefinition(const GUID& field, BaseType type, const CXString& name) {
  const auto held = useForWriting();
  if (!held) return false;
  if (type == BaseType::kStringList || type < BaseType::kString || type > BaseType::kInt64) {
    return fail(FieldError::kNotApplicable);
  }
  return addField(held->layout, field, {type, {}}, name);
}

bool CFieldDefinitions::addFieldDefinition(const GUID& field, BaseType type, const CXString& name,
                                           CStringEnumList* list) {
  const auto held = useForWriting();
  if (!held) return false;
  if (type != BaseType::kStringList) return fail(FieldError::kNotApplicable);
  CXString listName;
  return list && list->isIn(held->catalog) && list->getName(&listName) &&
         addField(held->layout, field, {type, listName}, name);
}
