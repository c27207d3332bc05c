// The fields of the catalogs taken together, the values of many records, and collection files.
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "base/language/language.h"
#include "base/pack/pack_types.h"
#include "model/files/collection_spec.h"

namespace message = super_message;
namespace key = super_key;

// ---- Fields

auto CSuperCollectionClient::Fields::find(const GUID& fieldUID) const -> const Field* {
  const auto found = std::ranges::find(list, fieldUID, &Field::fieldUID);
  return found == list.end() ? nullptr : &*found;
}

// All descriptions come in one answer, and one without its field, name or index makes the whole
// call null, so a list with gaps is not handed on. The other parts may be missing: a field then
// counts as not in all catalogs and has no index kinds, while its type stays empty, which makes
// keptField leave that field to the server.
auto CSuperCollectionClient::askForFields(uint8_t language) const -> std::shared_ptr<const Fields> {
  CInterfacePtr<IPack> answer;
  if (FAILED(fetch(message::kDescribeFields, packs::record(key::kLanguage, language), key::kDescriptions, &answer))) {
    return nullptr;
  }
  const auto descriptions = packs::listPacks(answer);
  if (!descriptions) return nullptr;
  const auto fields = std::make_shared<Fields>(Fields{.language = language});
  for (const auto& description : *descriptions) {
    Field& field = fields->list.emplace_back();
    if (!packs::read(description, key::kDescribedField, &field.fieldUID, key::kDescribedName, &field.name,
                     key::kDescribedIndex, &field.sortIndexed)) {
      return nullptr;
    }
    field.inAllCatalogs = packs::find<bool>(description, key::kDescribedInAll).value_or(false);
    field.type = packs::find<int32_t>(description, key::kDescribedType);
    field.indexKinds = packs::find<int32_t>(description, key::kDescribedKinds).value_or(0);
  }
  return fields;
}

auto CSuperCollectionClient::fields(uint8_t language) const -> std::shared_ptr<const Fields> {
  // The list is kept for one language at a time, so a call in another language passes over it,
  // asks again and offers its own answer for keeping.
  if (const auto known = fields_.get(); known && (*known)->language == language) return *known;
  // Both are read before the request goes out. Without registration no notice would come to drop
  // the list later, and the count from before lets keep tell an answer that a field change has
  // overtaken.
  const bool mayKeep = isRegistered();
  const uint32_t before = fields_.changes();
  auto fields = askForFields(language);
  if (fields && mayKeep) fields_.keep(before, fields);
  return fields;
}

auto CSuperCollectionClient::keptFields() const -> std::shared_ptr<const Fields> {
  // A failure here only means that the caller goes on to ask its single question, which reports
  // its own error. When not registered the list could not be kept, so fetching all of it for one
  // small question would be repeated on each call.
  const ErrorSilencer theQuestionItselfMayFail;
  return isRegistered() ? fields(oiuGetModuleDefaultLanguage()) : nullptr;
}

auto CSuperCollectionClient::keptField(const GUID& fieldUID) const -> std::shared_ptr<const Field> {
  const auto all = keptFields();
  const Field* const field = all ? all->find(fieldUID) : nullptr;
  // The pointer leads to one field but shares ownership of the whole list, so it stays valid when
  // another thread drops or replaces the kept fields meanwhile.
  return field && field->type ? std::shared_ptr<const Field>(all, field) : nullptr;
}

HRESULT CSuperCollectionClient::hasMasterField(const GUID& fieldUID, const CXString* name, bool* has) {
  // The list can only say yes. A field that is missing from it, or has no type there, goes to the
  // server, which also gets the name to look for.
  if (has && keptField(fieldUID)) {
    *has = true;
    return S_OK;
  }
  return fetch(message::kHasField, packs::record(key::kField, fieldUID, key::kFieldName, name ? *name : CXString()),
               key::kHasField, has);
}

HRESULT CSuperCollectionClient::getBasicFieldType(const GUID& fieldUID, int32_t* type) {
  const auto known = type ? keptField(fieldUID) : nullptr;
  if (!known) return fetch(message::kGetFieldType, packs::record(key::kField, fieldUID), key::kFieldType, type);
  *type = *known->type;
  return S_OK;
}

// The message code and the bit must put the same question, as either may answer it. With kinds 3
// and bit 2 the result is 2, so the field is indexed; with kinds 1 and bit 2 it is 0, so it is
// not.
HRESULT CSuperCollectionClient::isIndexed(int32_t code, int32_t indexBit, const GUID& fieldUID, bool* indexed) const {
  const auto known = indexed ? keptField(fieldUID) : nullptr;
  if (!known) return fetch(code, packs::record(key::kField, fieldUID), key::kIsIndexed, indexed);
  *indexed = known->indexKinds & indexBit;
  return S_OK;
}

HRESULT CSuperCollectionClient::getSortIndexed(const GUID& fieldUID, bool* indexed) {
  return isIndexed(message::kIsSortIndexed, index_bits::kWholeValue, fieldUID, indexed);
}

HRESULT CSuperCollectionClient::getSortIndexed2(const GUID& fieldUID, bool* indexed) {
  // In spite of the method's name this is about the search index, so the answer can differ from
  // getSortIndexed for the same field.
  return isIndexed(message::kIsSearchIndexed, index_bits::kSuffixes, fieldUID, indexed);
}

HRESULT CSuperCollectionClient::moveMasterField(const GUID& fieldUID, const GUID& targetUID) {
  const HRESULT result =
      tell(message::kMoveField, packs::record(key::kSourceField, fieldUID, key::kTargetField, targetUID));
  // Dropped after a failure too, since the server may have moved the field before the answer was
  // lost. A list left in place would give the old order to getIndMasterField.
  fields_.drop();
  return result;
}

HRESULT CSuperCollectionClient::countMasterFields(int32_t* count) {
  const auto all = count ? keptFields() : nullptr;
  if (!all) return fetch(message::kCountFields, {}, key::kCount, count);
  *count = static_cast<int32_t>(all->list.size());
  return S_OK;
}

HRESULT CSuperCollectionClient::getIndMasterField(int32_t index, GUID* fieldUID) {
  // Positions follow the order of the kept list. An index outside it goes to the server, so that
  // the error for a bad position comes from there.
  const auto all = fieldUID ? keptFields() : nullptr;
  // One without a name is not described.
  if (all && index >= 0 && index < std::ssize(all->list) && !all->list[index].name.isEmpty()) {
    *fieldUID = all->list[index].fieldUID;
    return S_OK;
  }
  return fetch(message::kGetFieldAt, packs::record(key::kIndex, index), key::kField, fieldUID);
}

HRESULT CSuperCollectionClient::getMasterFieldProperty(const GUID& fieldUID, int32_t* value) {
  return fetch(message::kGetFieldProperty, packs::record(key::kField, fieldUID), key::kFieldProperty, value);
}

HRESULT CSuperCollectionClient::getFieldName(const GUID& fieldUID, CXString* name, bool* found) {
  const auto all = keptFields();
  // Once there is a list it has the last word: a field that is missing or nameless gives an empty
  // name and false with S_OK, and no second request. Without a list the single question is asked
  // in the same language.
  if (!all) return getFieldNameForLanguage(fieldUID, oiuGetModuleDefaultLanguage(), name, found);
  const Field* const field = all->find(fieldUID);
  const CXString text = field ? field->name : CXString();
  if (name) *name = text;
  if (found) *found = !text.isEmpty();
  return S_OK;
}

HRESULT CSuperCollectionClient::getFieldNameForLanguage(const GUID& fieldUID, uint8_t language, CXString* name,
                                                        bool* found) {
  // The answer is read into locals first, so the caller's name and flag keep their values on
  // failure, and either pointer may be null.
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
                                                               std::vector<CSuperLayoutFieldData>* definitions) {
  if (!definitions) return fail(AccessError::kNullResult);
  // Unlike keptFields this works without registration and lets errors be reported, because the
  // caller has no other question to fall back on.
  const auto known = fields(language);
  // Copies just the base part of each entry; the type and the index kinds stay behind. On failure
  // the caller's vector is left as it was.
  if (known) definitions->assign(known->list.begin(), known->list.end());
  return toResult(known != nullptr);
}

// ---- Values

HRESULT CSuperCollectionClient::getRecordFieldValues(const GUID* fieldUIDs, int32_t fieldCount, IPack** values) {
  // With null pairs the request names no records at all, which is not the same as an empty list of
  // them.
  return getRecordFieldValuesOfFields(nullptr, 0, fieldUIDs, fieldCount, values);
}

HRESULT CSuperCollectionClient::getRecordFieldValuesOfFields(const tRecordRec* pairs, int32_t pairCount,
                                                             const GUID* fieldUIDs, int32_t fieldCount,
                                                             IPack** values) {
  // Null field identifiers are accepted only with a count of zero. Null pairs are accepted with
  // any count, which is then ignored.
  if (!values || fieldCount < 0 || (fieldCount > 0 && !fieldUIDs) || pairCount < 0) {
    return fail(AccessError::kBadArgument);
  }
  const auto request = newRecordPack();
  const auto fieldBytes = static_cast<int32_t>(fieldCount * sizeof(GUID));
  if (!request || FAILED(request->recPutData(key::kFields, pack_type::kGuid, fieldUIDs, fieldBytes))) return E_FAIL;
  // Records travel as one flat list, the catalog before the record: the pairs (1, 7) and (2, 9)
  // become 1, 7, 2, 9.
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
  // A null field list is left out of the request. One that cannot be put into it ends the call
  // before anything is sent.
  if (!request || (fields && !packs::put(request, key::kFieldIDs, packs::save(fields).get()))) return E_FAIL;
  const Answer answer = ask(message::kGetRecordValues, request);
  if (!answer) return E_FAIL;
  // An answer without a pack still counts as success and leaves the caller's pointer untouched, so
  // it has to be set to null before the call.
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
  // The copy below does not look at the length of the caller's array, so the sizes must agree
  // first. If 7 days are wanted and 6 come back, the call fails and the array stays unchanged.
  if (std::ssize(days) != length) return fail(AccessError::kBadArgument);
  std::ranges::copy(days, counts);
  return S_OK;
}

// ---- Collection files

HRESULT CSuperCollectionClient::fillFromCollectionSet(const CXString& setName, CPictaraSession*, CCollectionSpec* spec,
                                                      tFillFromSetMode mode) {
  const Answer answer = ask(message::kFillFromSet, packs::record(key::kSetName, setName, key::kFillMode, mode));
  // A failed request goes through afterChange as well, because the server may have altered the
  // items before it gave up.
  if (!answer) return afterChange(E_FAIL);
  // The answer is loaded into the specification unless only records were wanted. If loading fails
  // the call fails, although the items on the server have been filled by then.
  const bool wantsSpec = spec && mode != tFillFromSetMode::kRecords;
  return afterChange(toResult(!wantsSpec || spec->LoadFromPack(answer.pack, nullptr, true)));
}

HRESULT CSuperCollectionClient::saveToCollectionsFolder(const CXString& name, int32_t namePattern,
                                                        const CXString& fileName, int32_t folder, int32_t,
                                                        CPictaraSession*, CXString* writtenName) {
  CXString written;
  // The pattern and the folder are sent as yes or no, so any value other than zero means the same.
  const auto request = packs::record(key::kSetName, name, key::kNamePattern, namePattern != 0, key::kWantedFile,
                                     fileName, key::kFolder, folder != 0);
  return fetch(message::kSaveToFolder, request, key::kFile, writtenName ? writtenName : &written);
}

HRESULT CSuperCollectionClient::deleteCollectionFile(const CXString& fileName, int32_t folder, CPictaraSession*) {
  return tell(message::kDeleteFile, packs::record(key::kFile, fileName, key::kFolder, folder != 0));
}
