#include "access/database/database_error.h"
#include "access/users/administration/names.h"
#include "access/users/administration/user_administration.h"
#include "access/users/as_server.h"
#include "access/users/user_rights.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"

using namespace user_context_key;

namespace {

/// Without these nobody, or anybody, could log on.
bool isReadByLogOn(const GUID& field) {
  namespace field_uid = user_field_uid;
  constexpr GUID kRead[] = {field_uid::kLoginName, field_uid::kExpiryDate,      field_uid::kProvider,
                            field_uid::kPassword,  field_uid::kPasswordOptions, field_uid::kPasswordChanged,
                            field_uid::kActive,    field_uid::kUserID};
  return std::ranges::count(kRead, field) != 0;
}

/// Null, with an error, when there is none.
const FieldDescription* requireField(const UserFields* fields, const GUID& guid) {
  const FieldDescription* field = fields ? fields->find(guid) : nullptr;
  if (fields && !field) fail(AccessError::kFieldNotFound);
  return field;
}

struct Names {
  /// Nothing, with an error, unless each is a text.
  static std::optional<Names> read(PackView pack) {
    Names names;
    for (const PackItem& item : pack) {
      const auto text = item.value.asString();
      if (!text || item.key > UINT8_MAX) return fail(AccessError::kBadArgument), std::nullopt;
      names.byLanguage.emplace_back(static_cast<uint8_t>(item.key), *text);
    }
    return names;
  }

  std::vector<std::pair<uint8_t, CXString>> byLanguage;
};

/// The neutral name of a field stays as it was given first.
bool storeFieldNames(const FieldTable& table, int32_t field, const Names& names) {
  return std::ranges::all_of(names.byLanguage, [&](const auto& entry) {
    const auto& [language, name] = entry;
    CXString present;
    bool isNamed = false;
    if (language == kLanguageNone && FAILED(table.properties->getExternalName(field, language, &present, &isNamed))) {
      return false;
    }
    return isNamed || SUCCEEDED(table.properties->setExternalName(field, name, language));
  });
}

/// The values of a field, as a client sends them.
struct ValueChange {
  bool wasRead(int32_t id) const { return known && known->view()[kFieldValueNames].has(id); }

  /// Clients number new values themselves, and two may take the same number for different ones.
  bool check(IStringListTable* values) const {
    return std::ranges::all_of(wanted, [&](const auto& entry) {
      const auto& [id, names] = entry;
      CXString present;
      if (!known || wasRead(id) || !hasListValue(values, id)) return true;
      if (FAILED(values->getStringByID(id, kLanguageNone, &present, nullptr))) return false;
      const bool isSame =
          std::ranges::any_of(names.byLanguage, [&](const auto& name) { return name.second == present; });
      return isSame || reportError(DatabaseError::kSettingsChangedMeanwhile);
    });
  }

  /// Adds and deletes values. Those that are there keep their names, and what others have added or deleted stays so.
  bool store(IStringListTable* values) const {
    for (const auto& [id, names] : wanted) {
      if (wasRead(id) || hasListValue(values, id)) continue;
      bool isAdded = false;
      for (const auto& [language, name] : names.byLanguage) {
        if (FAILED(isAdded ? values->setString(id, language, name) : values->appendStringWithID(language, name, id))) {
          return false;
        }
        isAdded = true;
      }
    }
    int32_t count = 0;
    if (!mayDelete) return true;
    if (FAILED(values->countStrings(&count))) return false;
    for (int32_t position = count - 1; position >= 0; --position) {
      int32_t id = 0;
      CXString text;
      if (FAILED(values->getStringAt(position, kLanguageNone, &id, &text, nullptr))) return false;
      const bool isDeleted = !wanted.contains(id) && (!known || wasRead(id));
      if (isDeleted && FAILED(values->removeStringAt(position))) return false;
    }
    return true;
  }

  std::map<int32_t, Names> wanted;
  /// The field as the client has read it. Null if it has not; then it means all values that there are.
  std::shared_ptr<const Pack> known;
  bool mayDelete = true;
};

}  // namespace

HRESULT UserAdministration::getFieldDefinitionsPack(IPack** definitions) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  if (!fields) return E_FAIL;
  const PackView all = fields->definitionList();
  for (const PackItem& item : all) {
    if (const auto guid = item.value.getGUID(kFieldGUID)) knownFields_.put(guid->toString(), item.value);
  }
  return newPack(all.bytes()).handOut(definitions);
}

HRESULT UserAdministration::getFieldDefinitionGUIDsPack(IPack** guids) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  Pack list = Pack::list();
  const bool listed = fields && std::ranges::all_of(fields->all(), [&](const FieldDescription& field) {
                        return !UserFields::isExposed(field) || list.appendGUID(field.guid);
                      });
  return listed ? newPack(list.bytes()).handOut(guids) : E_FAIL;
}

HRESULT UserAdministration::getFieldDefinitionPack(const GUID& guid, IPack** definition) {
  const AsServer server;
  const auto fields = authenticator_->fields();
  const FieldDescription* field = requireField(fields.get(), guid);
  if (field && !UserFields::isExposed(*field)) return fail(AccessError::kFieldNotFound);
  const auto pack = field ? packFieldDefinition(fields->table().database, *field) : std::nullopt;
  if (!pack) return E_FAIL;
  knownFields_.put(guid.toString(), *pack);
  return newPack(pack->bytes()).handOut(definition);
}

HRESULT UserAdministration::createFieldDefinition(const GUID& guid, const CXString& name, uint32_t type,
                                                  IPack** definition) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  FieldDescription field;
  field.type.type = static_cast<BaseType>(type);
  if (!fields || !checkName(name)) return E_FAIL;
  if (fields->find(guid)) return fail(DatabaseError::kFieldExists);
  if (guid == GUID_NULL || type > static_cast<uint32_t>(BaseType::kInt64) || !UserFields::isExposed(field)) {
    return fail(AccessError::kBadArgument);
  }
  const FieldTable& table = fields->table();
  CInterfacePtr<IStringListTable> values;
  if (field.type.type == BaseType::kStringList &&
      !createValueTable(table.database, name, &field.type.stringListTable, values.out())) {
    return E_FAIL;
  }
  const auto id = table.newFieldID();
  if (!id || !table.addField(*id, guid, name, field.type)) {
    const ErrorSilencer nobodyUsesTheList;
    if (values) table.database->deleteTable(field.type.stringListTable);
    return E_FAIL;
  }
  authenticator_->announceFieldAdded(guid);
  return getFieldDefinitionPack(guid, definition);
}

HRESULT UserAdministration::saveFieldDefinition(const GUID& guid, IPack* definition) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  const FieldDescription* field = requireField(fields.get(), guid);
  if (!field) return E_FAIL;

  const packs::LockedBytes locked(definition);
  const PackView wanted = locked.view();
  const auto names = Names::read(wanted[kFieldNames]);
  const auto type = wanted.getLong(kFieldType);
  if (!names || !wanted[kFieldNames].has(kLanguageNone) || !type) return fail(AccessError::kBadArgument);
  const bool hasValues = static_cast<BaseType>(*type) == BaseType::kStringList && wanted.has(kFieldValueNames);
  if (hasValues && field->type.type != BaseType::kStringList) return fail(AccessError::kBadArgument);
  // The providers are known by what their values say, and users without theirs could not log on.
  ValueChange values{.known = knownFields_.find(guid.toString()), .mayDelete = guid != user_field_uid::kProvider};
  for (const PackItem& item : wanted[kFieldValueNames]) {
    auto valueNames = Names::read(item.value);
    if (!valueNames) return E_FAIL;
    values.wanted[static_cast<int32_t>(item.key)] = std::move(*valueNames);
  }

  const FieldTable& table = fields->table();
  CInterfacePtr<IStringListTable> list;
  if (hasValues &&
      (FAILED(table.database->getStringListTable(field->type.stringListTable, list.out())) || !values.check(list))) {
    return E_FAIL;
  }
  const bool stored = storeFieldNames(table, field->id, *names) && (!hasValues || values.store(list));
  authenticator_->announceFieldUpdated(guid);
  if (stored && hasValues) knownFields_.put(guid.toString(), wanted);
  return toResult(stored);
}

HRESULT UserAdministration::deleteFieldDefinition(const GUID& guid) {
  const AsServer server;
  const std::scoped_lock guard(authenticator_->changeLock());
  const auto fields = authenticator_->fields();
  const FieldDescription* field = requireField(fields.get(), guid);
  if (!field) return E_FAIL;
  if (isReadByLogOn(guid)) return fail(AccessError::kNotAllowed, field->internalName);
  if (FAILED(fields->table().table->removeField(field->id))) return E_FAIL;
  authenticator_->announceFieldDeleted(guid);
  return S_OK;
}
