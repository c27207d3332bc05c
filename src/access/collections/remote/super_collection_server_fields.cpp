// The fields of the catalogs taken together, the values of many records, and collection files, for a client.
#include "access/collections/remote/super_collection_protocol.h"
#include "access/collections/remote/super_collection_server.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/pack/pack_types.h"
#include "base/values/pack_access.h"
#include "interfaces/users/user_context.h"
#include "model/files/collection_spec.h"
#include "platform/system/file_system.h"
#include "services/sets/collection_sets.h"

namespace key = super_key;

namespace {

/// As many as there are in the range of dates.
constexpr int32_t kMostDays = UINT32_MAX / (24 * 60 * 60) + 1;

// These three are names of permissions, handed to `hasServerPermission` as they stand. A change to
// the text asks for a different permission.
constexpr char16_t kCreateSharedCollection[] = u"$CreateSharedCollection";
constexpr char16_t kModifySharedCollection[] = u"$ModifySharedCollection";
constexpr char16_t kDeleteSharedCollection[] = u"$DeleteSharedCollection";

// A request without a pack or without a language gets the module's default. A language that is
// present but unreadable gives `nullopt` and fails the request, so that a bad value is not
// mistaken for none.
std::optional<uint8_t> languageOf(IPack* request) {
  if (!request || !packs::has(request, key::kLanguage)) return oiuGetModuleDefaultLanguage();
  const auto language = packs::get<int32_t>(request, key::kLanguage);
  return language ? std::optional(static_cast<uint8_t>(*language)) : std::nullopt;
}

std::optional<std::vector<GUID>> readFields(IPack* request) {
  FourCC type = 0;
  int32_t size = 0;
  if (FAILED(request->recGetItemInfo(key::kFields, &type, &size))) return std::nullopt;
  // The size is in bytes, and a GUID has 16: 32 bytes are two fields, while 40 are refused. This
  // check comes before the vector is sized, so the division leaves no remainder.
  if (type != pack_type::kGuid || size % sizeof(GUID) != 0) {
    reportError(AccessError::kBadArgument);
    return std::nullopt;
  }
  std::vector<GUID> fields(size / sizeof(GUID));
  if (FAILED(request->recGetData(key::kFields, fields.data(), &size))) return std::nullopt;
  return fields;
}

// Administrators pass without a look at the single permission. For others, a permission that
// cannot be asked for counts as not granted. A refusal is reported here with the permission's
// name, so callers just return `E_FAIL`.
bool checkServerPermission(IUserInfo* user, const CXString& permission) {
  bool granted = false;
  if (user && SUCCEEDED(user->getAdministrator(nullptr, &granted)) && granted) return true;
  const auto context = queryInterface<IUserContext>(user);
  return (context && SUCCEEDED(context->hasServerPermission(permission, &granted)) && granted) ||
         reportError(AccessError::kNotAllowed, permission);
}

/// A file that is there is what others have saved.
CXString permissionToShare(const CXString& file) {
  CInterfacePtr<IFileRef> folder;
  CXString path;
  // Without a wanted name there is no file to replace, so the file counts as new and the folder is
  // not looked up. If the folder or its path cannot be had, the file does not count as new, and
  // the permission to modify is asked for.
  const bool isNew =
      file.isEmpty() || (CCollectionSet::getCollectionsFolderRef(nullptr, /*shared=*/true, true, folder.out()) &&
                         SUCCEEDED(folder->getPath(&path)) &&
                         platform::isMissing(platform::joinPath(path.toUtf8(), file.toUtf8()), platform::Links::kKeep));
  return isNew ? kCreateSharedCollection : kModifySharedCollection;
}

}  // namespace

HRESULT CSuperCollectionServer::hasField(const Request& request) {
  GUID field;
  CXString name;
  bool has = false;
  // Both the field and the name have to be in the pack. The name is passed by address, but the
  // reply tells only whether the field was found.
  return packs::read(request.pack, key::kField, &field, key::kFieldName, &name) &&
                 SUCCEEDED(collection_->hasMasterField(field, &name, &has))
             ? packs::record(key::kHasField, has).handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::moveField(const Request& request) {
  GUID source;
  GUID target;
  return packs::read(request.pack, key::kSourceField, &source, key::kTargetField, &target)
             ? collection_->moveMasterField(source, target)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::getFieldAt(const Request& request) {
  // Just the lower bound is checked here; an index past the last field is left to the collection
  // to refuse.
  const auto index = request.number(key::kIndex, 0);
  GUID field;
  return index && SUCCEEDED(collection_->getIndMasterField(*index, &field))
             ? packs::record(key::kField, field).handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::getFieldName(const Request& request) {
  const auto field = packs::get<GUID>(request.pack, key::kField);
  const auto language = languageOf(request.pack);
  CXString name;
  bool found = false;
  // A field without a name in this language is still a success: `kHasName` is then false, which
  // the client can tell apart from an empty name.
  return field && language && SUCCEEDED(collection_->getFieldNameForLanguage(*field, *language, &name, &found))
             ? packs::record(key::kFieldName, name, key::kHasName, found).handOut(request.reply)
             : E_FAIL;
}

/// A field that has gone meanwhile has none.
bool CSuperCollectionServer::describeType(const GUID& field, IPack* description) const {
  // Failures are expected here, because the field was listed a moment ago and may be gone by now.
  // They are kept quiet until this function returns.
  const ErrorSilencer silence;
  int32_t type = 0;
  bool byValue = false;
  bool bySuffix = false;
  if (FAILED(collection_->getBasicFieldType(field, &type)) || FAILED(collection_->getSortIndexed(field, &byValue)) ||
      FAILED(collection_->getSortIndexed2(field, &bySuffix))) {
    // The description goes out without type and kinds. Clients have to cope with that in any case,
    // as older servers send neither.
    return true;
  }
  // Each kind of index sets its own bit, so a field with both gets both, and one with neither gets
  // 0. All three answers are in before anything is put, so a failed question leaves no half-filled
  // description.
  const int32_t kinds = (byValue ? index_bits::kWholeValue : 0) | (bySuffix ? index_bits::kSuffixes : 0);
  return packs::put(description, key::kDescribedType, type, key::kDescribedKinds, kinds);
}

HRESULT CSuperCollectionServer::describeFields(const Request& request) {
  const auto language = languageOf(request.pack);
  const auto list = newListPack();
  std::vector<CSuperLayoutFieldData> fields;
  if (!language || !list || FAILED(collection_->getFieldDefinitionsForLanguage(*language, &fields))) return E_FAIL;
  for (const CSuperLayoutFieldData& field : fields) {
    const auto description =
        packs::record(key::kDescribedField, field.fieldUID, key::kDescribedIndex, field.sortIndexed,
                      key::kDescribedName, field.name, key::kDescribedInAll, field.inAllCatalogs);
    // The pack is checked first because `describeType` writes into it. Its false means that
    // writing failed, not that the field has gone, and that fails the whole list.
    if (!description || !describeType(field.fieldUID, description)) return E_FAIL;
    if (FAILED(list->listAppendPack(description))) return E_FAIL;
  }
  return packs::record(key::kDescriptions, list.get()).handOut(request.reply);
}

// ---- Values

HRESULT CSuperCollectionServer::getFieldValues(const Request& request) {
  const auto fields = readFields(request.pack);
  if (!fields) return E_FAIL;
  const auto fieldCount = static_cast<int32_t>(fields->size());
  // Without `kRecord` the values are asked for without naming items. With it, the key holds a list
  // of catalog and record pairs here, not the single ID that it holds in `getRecordValues`.
  if (!packs::has(request.pack, key::kRecord)) {
    return collection_->getRecordFieldValues(fields->data(), fieldCount, request.reply);
  }
  const auto pairs = readPairs(request.pack, key::kRecord);
  // An empty array is not all items.
  static constexpr tRecordRec kNone;
  // The data pointer of an empty vector may be null, so an empty list passes the address of
  // `kNone` with a count of 0, which asks for no items.
  return pairs ? collection_->getRecordFieldValuesOfFields(pairs->empty() ? &kNone : pairs->data(),
                                                           static_cast<int32_t>(pairs->size()), fields->data(),
                                                           fieldCount, request.reply)
               : E_FAIL;
}

HRESULT CSuperCollectionServer::getRecordValues(const Request& request) {
  int32_t catalogID = 0;
  int32_t recordID = 0;
  if (!packs::read(request.pack, key::kCatalog, &catalogID, key::kRecord, &recordID)) return E_FAIL;
  // Stays null if the request names no fields, and is passed on like that. A list that is present
  // but cannot be loaded fails instead, so it is not taken for a request without one.
  CInterfacePtr<IIDList> fields;
  if (packs::has(request.pack, key::kFieldIDs)) {
    fields = newIDList();
    if (!fields || !packs::load(fields, packs::getPack(request.pack, key::kFieldIDs))) return E_FAIL;
  }
  return collection_->getRecordValues(catalogID, recordID, fields, request.reply);
}

HRESULT CSuperCollectionServer::countByDay(const Request& request) {
  const auto field = packs::get<GUID>(request.pack, key::kDateField);
  const auto firstDay = packs::get<int32_t>(request.pack, key::kFirstDay);
  // The limit comes before the vector is sized, so a request cannot demand an arbitrarily large
  // one. It is 4294967295 / 86400 + 1 = 49711 days, about 200 KB of counts.
  const auto days = request.number(key::kDays, 0, kMostDays);
  if (!field || !firstDay || !days) return E_FAIL;
  std::vector<int32_t> counts(*days);
  // The first day travels as a signed number and is turned back here: -1 in the pack stands for
  // 4294967295.
  return SUCCEEDED(collection_->getDailyStatistics(*field, static_cast<uint32_t>(*firstDay), counts.data(), *days))
             ? packs::record(key::kCounts, counts).handOut(request.reply)
             : E_FAIL;
}

// ---- Collection files

HRESULT CSuperCollectionServer::fillFromSet(const Request& request) {
  const auto name = packs::get<CXString>(request.pack, key::kSetName);
  const auto mode = request.number(key::kFillMode, 0, static_cast<int32_t>(tFillFromSetMode::kSpec));
  CCollectionSpec spec;
  if (!name || !mode) return E_FAIL;
  const auto fillMode = static_cast<tFillFromSetMode>(*mode);
  if (FAILED(collection_->fillFromCollectionSet(*name, nullptr, &spec, fillMode)) ||
      FAILED(collection_->keepWithinAllowance(request.user))) {
    return E_FAIL;
  }
  // In this mode the spec is of no interest to the client, so the call ends without a reply pack.
  if (fillMode == tFillFromSetMode::kRecords) return S_OK;
  const auto saved = newRecordPack();
  // What the user may not see is taken out of the spec before it is saved into the reply; the
  // other way round, the hidden categories would go out.
  return saved && collection_->hideCategories(request.user, &spec) && spec.SaveToPack(saved, nullptr, true)
             ? saved.handOut(request.reply)
             : E_FAIL;
}

HRESULT CSuperCollectionServer::saveToFolder(const Request& request) {
  bool isAutomatic = false;
  bool isShared = false;
  CXString wanted;
  CXString written;
  if (!packs::read(request.pack, key::kNamePattern, &isAutomatic, key::kWantedFile, &wanted, key::kFolder, &isShared) ||
      (isShared && !checkServerPermission(request.user, permissionToShare(wanted))) ||
      FAILED(collection_->saveToCollectionsFolder({}, isAutomatic, wanted, isShared, 0, nullptr, &written))) {
    return E_FAIL;
  }
  // The name that was written is answered, since the request may leave the choice of a name to the
  // server.
  return packs::record(key::kFile, written).handOut(request.reply);
}

HRESULT CSuperCollectionServer::deleteFile(const Request& request) {
  CXString file;
  bool isShared = false;
  return packs::read(request.pack, key::kFile, &file, key::kFolder, &isShared) &&
                 (!isShared || checkServerPermission(request.user, kDeleteSharedCollection))
             ? collection_->deleteCollectionFile(file, isShared, nullptr)
             : E_FAIL;
}
