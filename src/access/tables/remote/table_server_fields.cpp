// What a record table's stub answers and tells about fields.
#include "access/remote/progress_link.h"
#include "access/remote/remote_error.h"
#include "access/tables/remote/table_protocol.h"
#include "access/tables/remote/table_server.h"
#include "interfaces/network/user_info.h"

using namespace remote;
using namespace field_key;
namespace key = table_key;

namespace {

constexpr uint8_t kLastLanguageOfOldClients = 17;

/// Null, with an error, for a table whose fields have no properties.
template <class Request>
CInterfacePtr<IFieldProperties> propertiesOf(const Request& request) {
  auto properties = request.object.template as<IFieldProperties>();
  if (!properties) fail(RemoteError::kNotOffered);
  return properties;
}

/// The descriptions without the names in languages that older clients do not know.
CInterfacePtr<IPack> withoutNewLanguages(IPack* descriptions) {
  const auto fields = packs::listPacks(descriptions);
  auto result = newListPack();
  if (!fields || !result) return nullptr;
  for (const auto& field : *fields) {
    if (const auto names = packs::findPack(field, kNames)) {
      for (int32_t position = packs::count(names); position-- > 0;) {
        FourCC language = 0;
        if (FAILED(names->recGetKeyAt(position, &language))) return nullptr;
        if (language > kLastLanguageOfOldClients) names->recDeleteItem(language);
      }
      if (!packs::put(field, kNames, names.get())) return nullptr;
    }
    if (FAILED(result->listAppendPack(field))) return nullptr;
  }
  return result;
}

}  // namespace

// ---- Fields and indexes

HRESULT CTableServer::setIndexKind(const Request& request) {
  int32_t id = 0;
  int32_t kindBits = 0;
  return packs::read(request.pack, kID, &id, kIndexKind, &kindBits) ? request.object->setFieldIndexKind(id, kindBits)
                                                                    : E_FAIL;
}

HRESULT CTableServer::getIndexKind(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, kID);
  int32_t kindBits = 0;
  return id && SUCCEEDED(request.object->getFieldIndexKind(*id, &kindBits))
             ? packs::record(kIndexKind, kindBits).handOut(request.reply)
             : E_FAIL;
}

HRESULT CTableServer::buildIndex(const Request& request) {
  int32_t id = 0;
  bool interruptible = false;
  CInterfacePtr<IProgress> progress;
  return packs::read(request.pack, kID, &id, key::kFlag, &interruptible) &&
                 createProgressServer(request.sender, &progress)
             ? request.object->buildFieldIndexNoFlag(id, progress, interruptible)
             : E_FAIL;
}

HRESULT CTableServer::addField(const Request& request) {
  int32_t id = 0;
  CXString name;
  tTypedString type;
  return packs::read(request.pack, kID, &id, kName, &name, kType, &type.type, kListTable, &type.stringListTable)
             ? request.object->addField(id, name, type)
             : E_FAIL;
}

HRESULT CTableServer::deleteField(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, kID);
  return id ? request.object->removeField(*id) : E_FAIL;
}

HRESULT CTableServer::countFields(const Request& request) {
  return answerWith(request, &ITable::getFieldCount, key::kFieldCount);
}

HRESULT CTableServer::getFieldAt(const Request& request) {
  const auto position = request.number(key::kFieldPosition, 0);
  int32_t id = 0;
  CXString name;
  tTypedString type;
  return position && SUCCEEDED(request.object->getFieldAt(*position, &id, &name, &type))
             ? packs::record(kID, id, kName, name, kType, type.type).handOut(request.reply)
             : E_FAIL;
}

HRESULT CTableServer::newFieldID(const Request& request) { return answerWith(request, &ITable::newFieldID, kID); }

// ---- Their names and properties

HRESULT CTableServer::hasFieldProperties(const Request& request) {
  const bool offered = request.object.as<IFieldProperties>() != nullptr;
  return packs::record(key::kHasFieldProperties, offered, key::kTakesFormerValues, true).handOut(request.reply);
}

HRESULT CTableServer::setDisplayName(const Request& request) {
  const auto properties = propertiesOf(request);
  int32_t id = 0;
  CXString name;
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  if (!properties || !language || !packs::read(request.pack, kID, &id, kDisplayName, &name)) return E_FAIL;
  language_ = *language;
  return keepsFilterNames() ? properties->setExternalName(id, name, static_cast<uint8_t>(*language)) : E_FAIL;
}

HRESULT CTableServer::getDisplayName(const Request& request) {
  const auto properties = propertiesOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  CXString name;
  bool found = false;
  if (!properties || !id || !language ||
      FAILED(properties->getExternalName(*id, static_cast<uint8_t>(*language), &name, &found))) {
    return E_FAIL;
  }
  language_ = *language;
  return packs::record(kDisplayName, name, key::kNameFound, found).handOut(request.reply);
}

HRESULT CTableServer::setFieldGUID(const Request& request) {
  const auto properties = propertiesOf(request);
  int32_t id = 0;
  GUID guid;
  return properties && packs::read(request.pack, kID, &id, kGUID, &guid) ? properties->setFieldGUID(id, guid) : E_FAIL;
}

HRESULT CTableServer::getFieldGUID(const Request& request) {
  const auto properties = propertiesOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  GUID guid;
  bool found = false;
  return properties && id && SUCCEEDED(properties->getFieldGUID(*id, &guid, &found))
             ? packs::record(kGUID, found ? guid : GUID_NULL, key::kFound, found).handOut(request.reply)
             : E_FAIL;
}

HRESULT CTableServer::findFieldByGUID(const Request& request) {
  const auto properties = propertiesOf(request);
  const auto guid = packs::get<GUID>(request.pack, kGUID);
  int32_t id = 0;
  int32_t kindBits = 0;
  CXString name;
  tTypedString type;
  bool found = false;
  return properties && guid && SUCCEEDED(properties->findFieldByGUID(*guid, &id, &name, &type, &kindBits, &found))
             ? packs::record(key::kFound, found, kID, id, kIndexKind, kindBits, kName, name, kType, type.type,
                             kListTable, type.stringListTable)
                   .handOut(request.reply)
             : E_FAIL;
}

HRESULT CTableServer::setFieldProperties(const Request& request) {
  const auto properties = propertiesOf(request);
  const auto id = packs::get<int32_t>(request.pack, kID);
  const auto stored = packs::getPack(request.pack, kProperties);
  return properties && id && stored ? properties->setFieldProperties(*id, stored) : E_FAIL;
}

HRESULT CTableServer::setTableProperties(const Request& request) {
  const auto properties = propertiesOf(request);
  return properties ? properties->setTableProperties(request.pack) : E_FAIL;
}

HRESULT CTableServer::getTableProperties(const Request& request) {
  const auto properties = propertiesOf(request);
  return properties ? properties->getTableProperties(request.reply) : E_FAIL;
}

// ---- Their descriptions

HRESULT CTableServer::describeFields(const Request& request) {
  const auto language = request.number(kLanguage, 0, UINT8_MAX);
  const auto user = queryInterface<IUserInfo5>(request.user);
  if (!language) return E_FAIL;
  if (!user || !context().catalog) return fail(RemoteError::kMissingInterface);
  language_ = *language;

  int32_t version = 0;
  CInterfacePtr<IPack> fields;
  if (FAILED(user->getClientVersion(&version, nullptr)) ||
      FAILED(context().catalog->getFieldDescriptions(request.object, context().tableName, *language, fields.out()))) {
    return E_FAIL;
  }
  return (version < kFirstUTCClientVersion ? withoutNewLanguages(fields) : fields).handOut(request.reply);
}

CInterfacePtr<IPack> CTableServer::describeAddedField(int32_t id) const {
  const auto table = served();
  int32_t count = 0;
  int32_t kindBits = 0;
  if (!table || FAILED(table->getFieldCount(&count)) || FAILED(table->getFieldIndexKind(id, &kindBits))) return nullptr;
  for (int32_t position = 0; position < count; ++position) {
    int32_t candidate = 0;
    CXString name;
    tTypedString type;
    if (FAILED(table->getFieldAt(position, &candidate, &name, &type))) return nullptr;
    if (candidate != id) continue;
    auto field = packs::record(kID, id, kName, name, kIndexKind, kindBits, kType, type.type);
    const bool hasList = type.type == BaseType::kStringList;
    return field && (!hasList || packs::put(field, kListTable, type.stringListTable)) ? field : nullptr;
  }
  fail(AccessError::kFieldNotFound);
  return nullptr;
}

CInterfacePtr<IPack> CTableServer::describeUpdatedField(int32_t id) const {
  const auto table = served();
  CInterfacePtr<IPack> fields;
  if (!table || !context().catalog ||
      FAILED(context().catalog->getFieldDescriptions(table, context().tableName, language_, fields.out()))) {
    return nullptr;
  }
  const auto list = packs::listPacks(fields);
  if (!list) return nullptr;
  const auto found = std::ranges::find_if(*list, [&](IPack* field) { return packs::find<int32_t>(field, kID) == id; });
  const bool hasGUID = found != list->end() && packs::find<GUID>(*found, kGUID).value_or(GUID_NULL) != GUID_NULL;
  return hasGUID ? *found : packs::record(kID, id);
}

HRESULT CTableServer::fieldAdded(int32_t field) {
  if (context().catalog) context().catalog->clearFieldDescriptions(context().tableName);
  return broadcast(notice::kFieldAdded, describeAddedField(field));
}

HRESULT CTableServer::fieldUpdated(int32_t field) {
  if (context().catalog) context().catalog->clearFieldDescriptions(context().tableName);
  return broadcast(notice::kFieldUpdated, describeUpdatedField(field));
}

HRESULT CTableServer::fieldDeleted(int32_t field) {
  if (context().catalog) context().catalog->clearFieldDescriptions(context().tableName);
  return broadcast(notice::kFieldDeleted, packs::record(kID, field));
}
