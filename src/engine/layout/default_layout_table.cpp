#include "engine/layout/default_layout_table.h"

#include "base/language/language.h"
#include "base/pack/pack.h"
#include "base/values/value_objects.h"

namespace {

template <class T, class Value>
void give(T* out, const Value& value) {
  if (out) *out = value;
}

HRESULT handOutPack(const layout::PackBytes& bytes, IPack** pack) {
  return (bytes.empty() ? newRecordPack() : newPack(bytes)).handOut(pack);
}

Pack packOf(const layout::Texts& texts) {
  Pack pack = Pack::record();
  for (const auto& [language, text] : texts) pack.putString(language, text);
  return pack;
}

/// Leaves `*text` alone when there is neither a text of the language nor a neutral one.
void chooseText(const layout::Texts& texts, uint8_t language, CXString* text, bool* exact) {
  give(exact, texts.contains(language));
  const auto found = texts.find(texts.contains(language) ? language : uint8_t{kLanguageNone});
  if (found != texts.end()) give(text, found->second);
}

}  // namespace

HRESULT CDefaultLayoutTable::QueryInterface(const IID& iid, void** object) {
  const bool isForLists = iid == IStringListTable::kIID || iid == IStringListTable2::kIID;
  const bool refused = (iid == ITable::kIID && !table_.hasRecords()) ||
                       (iid == IFieldProperties::kIID && table_.kind != TableKind::kRecordsWithFieldProperties) ||
                       (isForLists && table_.kind != TableKind::kStringList);
  if (!refused) return ComObject::QueryInterface(iid, object);
  give(object, nullptr);
  return E_NOTIMPL;
}

const layout::Field* CDefaultLayoutTable::fieldWithID(int32_t id) const {
  const auto found = std::ranges::find(table_.fields, id, &layout::Field::id);
  if (found != table_.fields.end()) return &*found;
  fail(CatalogError::kNoSuchField);
  return nullptr;
}

const layout::Field* CDefaultLayoutTable::fieldAt(int32_t position) const {
  if (position >= 0 && position < std::ssize(table_.fields)) return &table_.fields[position];
  fail(CatalogError::kBadArgument);
  return nullptr;
}

HRESULT CDefaultLayoutTable::getName(CXString* name) {
  *name = table_.name;
  return S_OK;
}

HRESULT CDefaultLayoutTable::getNameLocked(CXString* name) { return getName(name); }

HRESULT CDefaultLayoutTable::getTableName(CXString* name) { return getName(name); }

HRESULT CDefaultLayoutTable::getTableKind(TableKind* kind) {
  *kind = table_.kind;
  return S_OK;
}

HRESULT CDefaultLayoutTable::getRecordRecovery(bool* keepDeleted) {
  *keepDeleted = table_.keepDeletedRecords;
  return S_OK;
}

HRESULT CDefaultLayoutTable::getFieldCount(int32_t* count) {
  *count = static_cast<int32_t>(table_.fields.size());
  return S_OK;
}

HRESULT CDefaultLayoutTable::getFieldAt(int32_t position, int32_t* id, CXString* internalName, tTypedString* type) {
  const layout::Field* field = fieldAt(position);
  if (!field) return E_FAIL;
  give(id, field->id);
  give(internalName, field->name);
  give(type, field->type);
  return S_OK;
}

HRESULT CDefaultLayoutTable::getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) {
  const layout::Field* field = fieldAt(position);
  if (!field) return E_FAIL;
  const uint8_t wanted = language < 0 ? uiuGetModuleDefaultLanguage() : static_cast<uint8_t>(language);
  *description = {.id = field->id,
                  .hasGUID = field->uid.has_value(),
                  .guid = field->uid.value_or(GUID_NULL),
                  .type = field->type,
                  .internalName = field->name,
                  .language = field->displayNames.contains(wanted) ? wanted : uint8_t{kLanguageNone},
                  .displayName = {},
                  .names = newPack(packOf(field->displayNames).bytes()),
                  .properties = {},
                  .indexKind = field->indexKind};
  chooseText(field->displayNames, wanted, &description->displayName, nullptr);
  return handOutPack(field->properties, description->properties.out());
}

HRESULT CDefaultLayoutTable::getFieldIndexKind(int32_t id, int32_t* kindBits) {
  const layout::Field* field = fieldWithID(id);
  if (field) *kindBits = field->indexKind;
  return toResult(field != nullptr);
}

HRESULT CDefaultLayoutTable::getExternalName(int32_t id, uint8_t language, CXString* name, bool* found) {
  const layout::Field* field = fieldWithID(id);
  if (field) chooseText(field->displayNames, language, name, found);
  return toResult(field != nullptr);
}

HRESULT CDefaultLayoutTable::getFieldGUID(int32_t id, GUID* uid, bool* hasGUID) {
  const layout::Field* field = fieldWithID(id);
  if (!field) return E_FAIL;
  give(hasGUID, field->uid.has_value());
  if (field->uid) give(uid, *field->uid);
  return S_OK;
}

HRESULT CDefaultLayoutTable::getFieldProperties(int32_t id, IPack** properties) {
  const layout::Field* field = fieldWithID(id);
  return field ? handOutPack(field->properties, properties) : E_FAIL;
}

HRESULT CDefaultLayoutTable::getTableProperties(IPack** properties) {
  return handOutPack(table_.properties, properties);
}

HRESULT CDefaultLayoutTable::getExternalNameUnlocked(int32_t id, uint8_t language, CXString* name, bool* found) {
  return getExternalName(id, language, name, found);
}

HRESULT CDefaultLayoutTable::getFieldGUIDUnlocked(int32_t id, GUID* uid, bool* hasGUID) {
  return getFieldGUID(id, uid, hasGUID);
}

HRESULT CDefaultLayoutTable::getFieldPropertiesUnlocked(int32_t id, IPack** properties) {
  return getFieldProperties(id, properties);
}

HRESULT CDefaultLayoutTable::getTablePropertiesUnlocked(IPack** properties) { return getTableProperties(properties); }

HRESULT CDefaultLayoutTable::getUsedFieldIDsUnlocked(std::vector<int32_t>* fields) {
  fields->clear();
  std::ranges::transform(table_.fields, std::back_inserter(*fields), &layout::Field::id);
  return S_OK;
}

HRESULT CDefaultLayoutTable::countStrings(int32_t* count) {
  *count = static_cast<int32_t>(table_.entries.size());
  return S_OK;
}

HRESULT CDefaultLayoutTable::getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text, bool* exact) {
  if (position < 0 || position >= std::ssize(table_.entries)) return fail(CatalogError::kBadArgument);
  give(id, table_.entries[position].id);
  chooseText(table_.entries[position].texts, language, text, exact);
  return S_OK;
}

HRESULT CDefaultLayoutTable::getAllStrings(IPack** strings) {
  Pack all = Pack::record();
  for (const layout::ListEntry& entry : table_.entries) {
    if (!all.putPack(entry.id, packOf(entry.texts))) return E_FAIL;
  }
  return newPack(all.bytes()).handOut(strings);
}
