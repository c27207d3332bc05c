// The fields of a served table.
#include "access/database/database_error.h"
#include "access/tables/remote/table_client.h"
#include "access/tables/remote/table_protocol.h"
#include "base/language/language.h"

using namespace remote;
using namespace field_key;
namespace message = table_message;
namespace key = table_key;

// Answers questions about fields from a single description that the server sends for all of them,
// and sends changes as one message each. Reading methods take the description from here, look a
// field up by position, ID or GUID, and copy out what was asked. A request of its own is needed
// only for what the description lacks, such as the table's properties or a field that it does not
// list. A description that cannot be read becomes an empty optional, so it is not taken for an
// answer, and callers get null.
CTableClient::Fields CTableClient::fields() {
  const auto load = [&]() -> std::optional<Fields> {
    // The language is the one the server then uses for its notices too. The flag asks for the
    // names in all languages, which spares `getExternalName` a request for each.
    const auto request = packs::record(kLanguage, uiuGetModuleDefaultLanguage(), key::kTakesAllNames, true);
    const auto answer = ask(message::kDescribeFields, request);
    const Fields described = answer ? ServedFields::read(answer) : nullptr;
    return described ? std::optional(described) : std::nullopt;
  };
  return answerOf(fields_, load).value_or(nullptr);
}

// ---- Reading

HRESULT CTableClient::getFieldCount(int32_t* count) {
  if (!count) return fail(AccessError::kBadArgument);
  const Fields known = fields();
  // `*count` is written only when the description could be had.
  if (known) *count = known->count();
  return toResult(known != nullptr);
}

// Each result pointer may be null if the caller does not need it. A position holds only for the
// description it was looked up in, and a loop over positions may meet a new one when fields change
// meanwhile; the ID is the lasting handle.
HRESULT CTableClient::getFieldAt(int32_t position, int32_t* field, CXString* internalName, tTypedString* type) {
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->at(position);
  if (!found) return fail(AccessError::kFieldNotFound);
  if (field) found->getFieldID(field);
  if (internalName) found->getFieldName(internalName);
  if (type) found->getFieldKind(type);
  return S_OK;
}

HRESULT CTableClient::getFieldIndexKind(int32_t field, int32_t* kindBits) {
  if (!kindBits) return fail(AccessError::kBadArgument);
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->find(field);
  // A field that the description does not list is not refused here. The server is asked, and its
  // answer decides.
  return found ? found->getFieldType(kindBits)
               : fetch(message::kGetIndexKind, packs::record(kID, field), kIndexKind, kindBits);
}

// Gives no number even for a valid pointer, and leaves `*count` as it was. To walk through
// `getIndexAt`, take `getFieldCount` as the bound, since it answers each field.
HRESULT CTableClient::getIndexCount(int32_t* count) { return count ? E_FAIL : fail(AccessError::kNullResult); }

HRESULT CTableClient::getIndexAt(int32_t position, int32_t* field, int32_t* kindBits) {
  if (!field || !kindBits) return fail(AccessError::kNullResult);
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->at(position);
  if (!found) return fail(AccessError::kFieldNotFound);
  found->getFieldID(field);
  return found->getFieldType(kindBits);
}

// Asked of the server each time, as a kept answer would give the same ID twice.
HRESULT CTableClient::newFieldID(int32_t* field) { return fetch(message::kNewFieldID, {}, kID, field); }

// `found` tells whether there is a name in this very language, not whether `name` was filled. If a
// field has names only for language 9 and `kLanguageNone`, asking for 7 gives the latter name with
// `*found` false. With neither, the name is empty and the call still succeeds.
HRESULT CTableClient::getExternalName(int32_t field, uint8_t language, CXString* name, bool* found) {
  if (!name) return fail(AccessError::kBadArgument);
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const described = known->find(field);
  if (!described) return fail(DatabaseError::kNoSuchField);

  // Null when the description came without the names of all languages; the server is then asked
  // for this one.
  if (const auto names = known->namesOf(described)) {
    const auto own = packs::find<CXString>(names, language);
    *name = own ? *own : packs::find<CXString>(names, kLanguageNone).value_or(CXString());
    if (found) *found = own.has_value();
    return S_OK;
  }
  const auto answer = ask(message::kGetDisplayName, packs::record(kID, field, kLanguage, language));
  bool hasOwn = false;
  if (!answer || !packs::read(answer, key::kNameFound, &hasOwn, kDisplayName, name)) return E_FAIL;
  if (found) *found = hasOwn;
  return S_OK;
}

// An unknown field and a field without a GUID look the same: success, with `*hasGUID` false. `*id`
// means something only when it is true.
HRESULT CTableClient::getFieldGUID(int32_t field, GUID* id, bool* hasGUID) {
  if (!id) return fail(AccessError::kNullResult);
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->find(field);
  // Having no GUID is an ordinary case, so the failure of `getFieldUID` must not be reported as an
  // error.
  const ErrorSilencer aFieldMayHaveNone;
  const bool has = found && SUCCEEDED(found->getFieldUID(id));
  if (hasGUID) *hasGUID = has;
  return S_OK;
}

// `found` also decides how a miss is told. With it, an unknown GUID is a success with `*found`
// false; without it, the same miss is the error `kNoSuchField`. The other results are then left
// untouched.
HRESULT CTableClient::findFieldByGUID(const GUID& id, int32_t* field, CXString* internalName, tTypedString* type,
                                      int32_t* indexKindBits, bool* found) {
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const match = known->find(id);
  if (found) *found = match != nullptr;
  if (!match) return found ? S_OK : fail(DatabaseError::kNoSuchField);
  if (field) match->getFieldID(field);
  if (internalName) match->getFieldName(internalName);
  if (type) match->getFieldKind(type);
  if (indexKindBits) match->getFieldType(indexKindBits);
  return S_OK;
}

HRESULT CTableClient::getFieldProperties(int32_t field, IPack** properties) {
  if (!properties) return fail(AccessError::kNullResult);
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->find(field);
  if (!found) return fail(DatabaseError::kNoSuchField);
  auto stored = known->propertiesOf(found);
  // A field without stored properties gets a new pack, so callers need not tell "none" from
  // "empty".
  return (stored ? stored : newRecordPack()).handOut(properties);
}

HRESULT CTableClient::getTableProperties(IPack** properties) {
  return properties ? ask(message::kGetTableProperties).handOut(properties) : fail(AccessError::kNullResult);
}

// Unlike in `findFieldByGUID`, an unknown GUID is an error here. `description` must not be null.
HRESULT CTableClient::getFieldDescriptionByGUID(const GUID& id, int32_t language, FieldDescription* description) {
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->find(id);
  if (!found) return fail(DatabaseError::kNoSuchField);
  *description = known->describe(found, language);
  return S_OK;
}

HRESULT CTableClient::getFieldDescriptionAt(int32_t position, int32_t language, FieldDescription* description) {
  const Fields known = fields();
  if (!known) return E_FAIL;
  IAssetTagField* const found = known->at(position);
  if (!found) return fail(AccessError::kFieldNotFound);
  *description = known->describe(found, language);
  return S_OK;
}

// ---- Changing. The server's notice comes before its answer, so the fields are right when these return.

HRESULT CTableClient::addField(int32_t field, const CXString& internalName, const tTypedString& type) {
  // Both parts of the type travel, the kind and its string list table; the kind alone would lose
  // the link to the list.
  return tell(message::kAddField,
              packs::record(kID, field, kName, internalName, kType, type.type, kListTable, type.stringListTable));
}

HRESULT CTableClient::removeField(int32_t field) { return tell(message::kDeleteField, packs::record(kID, field)); }

HRESULT CTableClient::setFieldIndexKind(int32_t field, int32_t kindBits) {
  return tell(message::kSetIndexKind, packs::record(kID, field, kIndexKind, kindBits));
}

// The request names the kind of index that the field has now, so that is looked up first, and no
// work is started if it cannot be had.
HRESULT CTableClient::buildFieldIndexNoFlag(int32_t field, IProgress* progress, bool interruptible) {
  int32_t kindBits = 0;
  if (FAILED(getFieldIndexKind(field, &kindBits))) return E_FAIL;
  const auto request = packs::record(kID, field, kIndexKind, kindBits, key::kFlag, interruptible);
  return work(message::kBuildIndex, request, progress, timeout());
}

HRESULT CTableClient::setExternalName(int32_t field, const CXString& name, uint8_t language) {
  return tell(message::kSetDisplayName, packs::record(kID, field, kDisplayName, name, kLanguage, language));
}

HRESULT CTableClient::setFieldGUID(int32_t field, const GUID& id) {
  return tell(message::kSetFieldGUID, packs::record(kID, field, kGUID, id));
}

// Null is refused before anything is sent, so `kProperties` holds a pack in each request.
HRESULT CTableClient::setFieldProperties(int32_t field, IPack* properties) {
  return properties ? tell(message::kSetFieldProperties,
                           packs::record(kID, field, kProperties, CInterfacePtr<IPack>(properties)))
                    : fail(AccessError::kBadArgument);
}

HRESULT CTableClient::setTableProperties(IPack* properties) {
  return properties ? tell(message::kSetTableProperties, CInterfacePtr<IPack>(properties))
                    : fail(AccessError::kBadArgument);
}
