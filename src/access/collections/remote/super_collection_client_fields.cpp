// The fields of the catalogs taken together, the values of many records, and collection files.
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "base/language/language.h"
#include "base/pack/pack_types.h"
#include "model/files/collection_spec.h"

namespace message = super_message;
namespace key = super_key;

// ---- Fields

HRESULT CSuperCollectionClient::hasMasterField(const GUID& fieldUID, const CXString* name, bool* has) {
  return fetch(message::kHasField, packs::record(key::kField, fieldUID, key::kFieldName, name ? *name : CXString()),
               key::kHasField, has);
}

HRESULT CSuperCollectionClient::getBasicFieldType(const GUID& fieldUID, int32_t* type) {
  return fetch(message::kGetFieldType, packs::record(key::kField, fieldUID), key::kFieldType, type);
}

HRESULT CSuperCollectionClient::getSortIndexed(const GUID& fieldUID, bool* indexed) {
  return fetch(message::kIsSortIndexed, packs::record(key::kField, fieldUID), key::kIsIndexed, indexed);
}

HRESULT CSuperCollectionClient::getSortIndexed2(const GUID& fieldUID, bool* indexed) {
  return fetch(message::kIsSearchIndexed, packs::record(key::kField, fieldUID), key::kIsIndexed, indexed);
}

HRESULT CSuperCollectionClient::moveMasterField(const GUID& fieldUID, const GUID& targetUID) {
  return tell(message::kMoveField, packs::record(key::kSourceField, fieldUID, key::kTargetField, targetUID));
}

HRESULT CSuperCollectionClient::countMasterFields(int32_t* count) {
  return fetch(message::kCountFields, {}, key::kCount, count);
}

HRESULT CSuperCollectionClient::getIndMasterField(int32_t index, GUID* fieldUID) {
  return fetch(message::kGetFieldAt, packs::record(key::kIndex, index), key::kField, fieldUID);
}

HRESULT CSuperCollectionClient::getMasterFieldProperty(const GUID& fieldUID, int32_t* value) {
  return fetch(message::kGetFieldProperty, packs::record(key::kField, fieldUID), key::kFieldProperty, value);
}

HRESULT CSuperCollectionClient::getFieldName(const GUID& fieldUID, CXString* name, bool* found) {
  return getFieldNameForLanguage(fieldUID, oiuGetModuleDefaultLanguage(), name, found);
}

HRESULT CSuperCollectionClient::getFieldNameForLanguage(const GUID& fieldUID, uint8_t language, CXString* name,
                                                        bool* found) {
  CXString text;
  bool isKnown = false;
  if (FAILED(fetch(message::kGetFieldName, packs::record(key::kField, fieldUID, key::kLanguage, language),
                   key::kFieldName, &text, key::kHasName, &isKnown))) {
    return E_FAIL;
  }
  if (name) *name = text;
  if (found) *found = isKnown;
  return S_OK;
}

HRESULT CSuperCollectionClient::getFieldDefinitions(std::vector<CSuperLayoutFieldData>* fields) {
  return getFieldDefinitionsForLanguage(oiuGetModuleDefaultLanguage(), fields);
}

HRESULT CSuperCollectionClient::getFieldDefinitionsForLanguage(uint8_t language,
                                                               std::vector<CSuperLayoutFieldData>* fields) {
  if (!fields) return fail(AccessError::kNullResult);
  CInterfacePtr<IPack> list;
  if (FAILED(fetch(message::kDescribeFields, packs::record(key::kLanguage, language), key::kDescriptions, &list))) {
    return E_FAIL;
  }
  const auto descriptions = packs::listPacks(list);
  if (!descriptions) return E_FAIL;
  std::vector<CSuperLayoutFieldData> definitions;
  for (const auto& description : *descriptions) {
    CSuperLayoutFieldData& data = definitions.emplace_back();
    if (!packs::read(description, key::kDescribedField, &data.fieldUID, key::kDescribedName, &data.name,
                     key::kDescribedIndex, &data.sortIndexed)) {
      return E_FAIL;
    }
    data.inAllCatalogs = packs::find<bool>(description, key::kDescribedInAll).value_or(false);
  }
  *fields = std::move(definitions);
  return S_OK;
}

// ---- Values

HRESULT CSuperCollectionClient::getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) {
  return getRecordFieldValuesOfFields(nullptr, 0, fieldUIDs, fieldCount, values);
}

HRESULT CSuperCollectionClient::getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount,
                                                             const GUID* fieldUIDs, int32_t fieldCount,
                                                             IPack** values) {
  if (!values || fieldCount < 0 || (fieldCount > 0 && !fieldUIDs) || pairCount < 0) {
    return fail(AccessError::kBadArgument);
  }
  const auto request = newRecordPack();
  const auto fieldBytes = static_cast<int32_t>(fieldCount * sizeof(GUID));
  if (!request || FAILED(request->recPutData(key::kFields, pack_type::kGuid, fieldUIDs, fieldBytes))) return E_FAIL;
  if (pairs) {
    std::vector<int32_t> numbers;
    for (const tRecordRec& pair : std::span(pairs, pairCount)) {
      numbers.push_back(pair.catalogID);
      numbers.push_back(pair.recordID);
    }
    if (!packs::put(request, key::kRecord, numbers)) return E_FAIL;
  }
  const Answer answer = ask(message::kGetFieldValues, request);
  return answer ? answer.pack.handOut(values) : E_FAIL;
}

HRESULT CSuperCollectionClient::getRecordValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values) {
  if (!values) return fail(AccessError::kBadArgument);
  const auto request = packs::record(key::kCatalog, catalogID, key::kRecord, recordID);
  if (!request || (fields && !packs::put(request, key::kFieldIDs, packs::save(fields).get()))) return E_FAIL;
  const Answer answer = ask(message::kGetRecordValues, request);
  if (!answer) return E_FAIL;
  if (answer.pack) answer.pack.handOut(values);
  return S_OK;
}

HRESULT CSuperCollectionClient::getDailyStatistics(const GUID& fieldUID, uint32_t firstDay, int32_t* counts,
                                                   int32_t length) {
  if (length < 0 || (length > 0 && !counts)) return fail(AccessError::kBadArgument);
  std::vector<int32_t> days;
  if (FAILED(fetch(
          message::kCountByDay,
          packs::record(key::kDateField, fieldUID, key::kFirstDay, static_cast<int32_t>(firstDay), key::kDays, length),
          key::kCounts, &days))) {
    return E_FAIL;
  }
  if (std::ssize(days) != length) return fail(AccessError::kBadArgument);
  std::ranges::copy(days, counts);
  return S_OK;
}

// ---- Collection files

HRESULT CSuperCollectionClient::fillFromCollectionSet(const CXString& setName, CPictaraSession*, CCollectionSpec* spec,
                                                      tFillFromSetMode mode) {
  const Answer answer = ask(message::kFillFromSet, packs::record(key::kSetName, setName, key::kFillMode, mode));
  if (!answer) return afterChange(E_FAIL);
  const bool wantsSpec = spec && mode != tFillFromSetMode::kRecords;
  return afterChange(toResult(!wantsSpec || spec->LoadFromPack(answer.pack, nullptr, true)));
}

HRESULT CSuperCollectionClient::saveToCollectionsFolder(const CXString& name, int32_t namePattern,
                                                        const CXString& fileName, int32_t folder, int32_t,
                                                        CPictaraSession*, CXString* writtenName) {
  CXString written;
  const auto request = packs::record(key::kSetName, name, key::kNamePattern, namePattern != 0, key::kWantedFile,
                                     fileName, key::kFolder, folder != 0);
  return fetch(message::kSaveToFolder, request, key::kFile, writtenName ? writtenName : &written);
}

HRESULT CSuperCollectionClient::deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession*) {
  return tell(message::kDeleteFile, packs::record(key::kFile, fileName, key::kFolder, folder != 0));
}
