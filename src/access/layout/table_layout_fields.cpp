// Reading and changing the field definitions of a layout.
#include <algorithm>

#include "access/layout/table_layout_binding.h"
#include "base/language/language.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/values/pack.h"
#include "services/databases/catalog_utilities.h"

namespace {

template <class T>
void giveIfWanted(const T& value, T* result) {
  if (result) *result = value;
}

}  // namespace

std::optional<int32_t> CTableLayout::Binding::lookUp(const GUID& field) const {
  int32_t id = 0;
  bool found = false;
  if (FAILED(properties->findFieldByGUID(field, &id, nullptr, nullptr, nullptr, &found))) return std::nullopt;
  if (found) return id;
  reportError(DatabaseError::kNoSuchField);
  return std::nullopt;
}

std::shared_ptr<const CachedFields> CTableLayout::cachedFields() const {
  const auto table = bound();
  return table ? table->cache.loadCache() : nullptr;
}

std::shared_ptr<const CCachedField> CTableLayout::findField(const GUID& field) const {
  const auto table = bound();
  const auto fields = table ? table->cache.loadCache() : nullptr;
  if (!fields) return nullptr;
  if (auto cached = fields->find(field)) return cached;

  // A listener that the table told before this layout may already ask for the new field.
  std::shared_ptr<const CCachedField> fresh;
  if (table->cache.askTable(field, &fresh) && !fresh) reportError(AccessError::kFieldNotFound);
  return fresh;
}

HRESULT CTableLayout::hasField(const GUID& field, bool* exists) {
  const auto fields = cachedFields();
  *exists = fields && fields->find(field);
  return toResult(fields != nullptr);
}

HRESULT CTableLayout::isFieldIDInUse(int32_t fieldID, bool* inUse) {
  const auto table = bound();
  GUID guid;
  bool hasGUID = false;
  if (!table || FAILED(table->properties->getFieldGUID(fieldID, &guid, &hasGUID))) return E_FAIL;
  if (!hasGUID) return S_OK;
  CXString name;
  const HRESULT result = table->properties->getExternalName(fieldID, oiuGetModuleDefaultLanguage(), &name, nullptr);
  *inUse = SUCCEEDED(result) && !name.isEmpty();
  return result;
}

HRESULT CTableLayout::getFieldInfo(const GUID& field, int32_t* fieldID, tTypedString* type, int32_t* indexKind,
                                   CXString* internalName, uint8_t* language, CXString* name, IPack** names,
                                   IPack** fieldPack) {
  const auto found = findField(field);
  if (!found) return E_FAIL;
  giveIfWanted(found->fieldID, fieldID);
  giveIfWanted(found->type, type);
  giveIfWanted(found->indexKind, indexKind);
  giveIfWanted(found->internalName, internalName);
  if (name && !found->getName(language ? *language : oiuGetModuleDefaultLanguage(), name)) {
    giveIfWanted(uint8_t{kLanguageNone}, language);
  }
  if (names && FAILED(found->namesPack().handOut(names))) return E_FAIL;
  return fieldPack ? found->propertiesPack().handOut(fieldPack) : S_OK;
}

HRESULT CTableLayout::getFieldType(const GUID& field, tTypedString* type) {
  const auto found = findField(field);
  if (found) *type = found->type;
  return toResult(found != nullptr);
}

HRESULT CTableLayout::getFieldName(const GUID& field, uint8_t language, CXString* name, bool* defined) {
  const auto found = findField(field);
  if (!found) return E_FAIL;
  giveIfWanted(found->getName(language, name), defined);
  if (!name->isEmpty()) return S_OK;
  const auto table = bound();
  return table ? table->properties->getExternalName(found->fieldID, language, name, defined) : E_FAIL;
}

HRESULT CTableLayout::getIndexKind(const GUID& field, int32_t* kindBits) {
  const auto found = findField(field);
  if (found) *kindBits = found->indexKind;
  return toResult(found != nullptr);
}

HRESULT CTableLayout::getFieldPack(const GUID& field, IPack** pack) {
  const auto found = findField(field);
  return found ? found->propertiesPack().handOut(pack) : E_FAIL;
}

HRESULT CTableLayout::getFieldID(const GUID& field, int32_t* fieldID) {
  const auto found = findField(field);
  if (found) *fieldID = found->fieldID;
  return toResult(found != nullptr);
}

HRESULT CTableLayout::getFieldGUID(int32_t fieldID, GUID* field) {
  const auto table = bound();
  const auto fields = table ? table->cache.loadCache() : nullptr;
  if (!fields) return E_FAIL;
  if (const auto cached = fields->find(fieldID)) {
    *field = cached->guid;
    return S_OK;
  }
  bool hasGUID = false;
  {
    const ErrorSilencer silence;
    table->properties->getFieldGUID(fieldID, field, &hasGUID);
  }
  if (hasGUID) table->cache.forgetMissing();
  return toResult(hasGUID || reportError(AccessError::kFieldNotFound));
}

HRESULT CTableLayout::getFieldCount(int32_t* count) {
  const auto fields = cachedFields();
  if (fields) *count = static_cast<int32_t>(fields->all().size());
  return toResult(fields != nullptr);
}

HRESULT CTableLayout::getIndFieldGUID(int32_t index, GUID* field) {
  const auto fields = cachedFields();
  if (!fields) return E_FAIL;
  if (index < 0 || index >= std::ssize(fields->all())) return fail(DatabaseError::kBadFieldIndex);
  *field = fields->all()[index]->guid;
  return S_OK;
}

HRESULT CTableLayout::findFieldByName(const CXString& name, uint8_t language, bool* found, GUID* field) {
  *found = false;
  const auto fields = cachedFields();
  if (!fields) return E_FAIL;
  std::vector<uint8_t> languages = nameLanguages();
  languages.insert(languages.begin(), language);
  for (const uint8_t candidate : languages) {
    const auto match =
        std::ranges::find_if(fields->all(), [&](const auto& entry) { return entry->hasName(candidate, name); });
    if (match == fields->all().end()) continue;
    *found = true;
    *field = (*match)->guid;
    break;
  }
  return S_OK;
}

HRESULT CTableLayout::getAllFieldsAsPack(IPack** fields) {
  const auto table = bound();
  const auto list = table ? table->properties.as<IFieldProperties4>() : nullptr;
  return list ? list->getFieldList(fields) : E_FAIL;
}

HRESULT CTableLayout::getLayoutPack(IPack** pack) {
  const auto table = bound();
  return table ? table->properties->getTableProperties(pack) : E_FAIL;
}

HRESULT CTableLayout::setLayoutPack(IPack* pack) {
  const auto table = bound();
  return table ? table->properties->setTableProperties(pack) : E_FAIL;
}

HRESULT CTableLayout::changeField(const GUID& field, const std::function<HRESULT(const FieldTable&, int32_t)>& change) {
  const auto table = bound();
  const auto id = table ? table->lookUp(field) : std::nullopt;
  return id ? change(*table, *id) : E_FAIL;
}

HRESULT CTableLayout::setFieldName(const GUID& field, uint8_t language, const CXString& name) {
  return changeField(field,
                     [&](auto& fields, int32_t id) { return fields.properties->setExternalName(id, name, language); });
}

HRESULT CTableLayout::setIndexKind(const GUID& field, int32_t kindBits) {
  return changeField(field, [&](auto& fields, int32_t id) { return fields.table->setFieldIndexKind(id, kindBits); });
}

HRESULT CTableLayout::setFieldPack(const GUID& field, IPack* pack) {
  return changeField(field, [&](auto& fields, int32_t id) { return fields.properties->setFieldProperties(id, pack); });
}

HRESULT CTableLayout::buildIndex(const GUID& field, int32_t /*indexBits*/, IProgress* progress, bool interruptible) {
  return changeField(field, [&](auto& fields, int32_t id) {
    return fields.table->buildFieldIndexNoFlag(id, progress, interruptible);
  });
}

HRESULT CTableLayout::needsIndexProgress(const GUID& /*field*/, int32_t /*indexBits*/) {
  return toResult(bound() != nullptr);
}

HRESULT CTableLayout::createField(const GUID& field, const CXString& internalName, const tTypedString& type) {
  const auto table = bound();
  bool exists = false;
  if (!table || FAILED(hasField(field, &exists))) return E_FAIL;
  if (exists) return fail(DatabaseError::kFieldExists);
  table->cache.forgetMissing();
  const auto id = table->newFieldID();
  return toResult(id && table->addField(*id, field, internalName, type));
}

HRESULT CTableLayout::deleteField(const GUID& field) {
  if (!bound()) return E_FAIL;
  if (kind_ == LayoutKind::kCategories && isBuiltInCategoryField(field)) return fail(DatabaseError::kBuiltInField);
  return changeField(field, [](auto& fields, int32_t id) { return fields.table->removeField(id); });
}

HRESULT CTableLayout::runSelfTest() {
  if (!bound()) return E_FAIL;
  const auto addTestField = [&](const GUID& field, const CXString& name, const tTypedString& type, int32_t kindBits) {
    return (SUCCEEDED(createField(field, name, type)) || reportError(DatabaseError::kSelfTestFailed, "createField")) &&
           (SUCCEEDED(setIndexKind(field, kindBits)) || reportError(DatabaseError::kSelfTestFailed, "setIndexKind")) &&
           SUCCEEDED(setFieldName(field, kLanguageNone, name));
  };
  const auto countIs = [&](int32_t expected) {
    int32_t count = 0;
    return SUCCEEDED(getFieldCount(&count)) && count == expected;
  };

  const GUID text = GUID::generate();
  const GUID choice = GUID::generate();
  tTypedString listType{BaseType::kStringList, {}};
  CInterfacePtr<IStringListTable> list;
  return toResult(addTestField(text, u"TestStringField 1", {}, index_bits::kWholeValue | index_bits::kSuffixes) &&
                  SUCCEEDED(createStringList(u"TestEnum 1", &listType.stringListTable, list.out())) &&
                  addTestField(choice, u"TestEnum 1", listType, index_bits::kWholeValue) &&
                  SUCCEEDED(getStringListTable(choice, nullptr, list.out())) && countIs(2) &&
                  SUCCEEDED(deleteField(text)) && countIs(1) && SUCCEEDED(deleteField(choice)) && countIs(0) &&
                  SUCCEEDED(deleteStringList(listType.stringListTable)));
}
