// The categories of the catalog, as far as each user may see and change them.
#include <algorithm>
#include <array>
#include <unordered_set>

#include "access/catalog/record_values.h"
#include "access/database/database_error.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/remote/category_protocol.h"
#include "base/bytes/byte_order.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/query_conditions.h"
#include "operations/query/category_rename.h"
#include "services/databases/catalog_utilities.h"
#include "services/values/asset_xref_field.h"

namespace message = category_message;
namespace key = category_key;

namespace {

/// The items of all requests that change a category.
struct Change {
  // A request that creates a category doesn't carry this. It stays 0 until the apply function of
  // the change writes the new ID here, and the reply then takes it from here.
  int32_t id = 0;
  int32_t parentID = 0;
  // Stays 0 unless the request names an original. changeCategories relies on that: for a creating
  // change, 0 means that no existing category is affected.
  int32_t originalID = 0;
  int32_t volumeID = 0;
  int32_t directoryID = 0;
  CXString name;
  CXString path;
  CXString uri;

  // Stores one item of the request in the field that belongs to it, and returns what packs::read
  // says about it. Any key without a case of its own ends up in uri, so a new item needs a new
  // case here, or it would overwrite the URI.
  bool read(IPack* request, FourCC item) {
    switch (item) {
      case key::kID:
        return packs::read(request, item, &id);
      case key::kParentID:
        return packs::read(request, item, &parentID);
      case key::kOriginalID:
        return packs::read(request, item, &originalID);
      case key::kVolumeID:
        return packs::read(request, item, &volumeID);
      case key::kDirectoryID:
        return packs::read(request, item, &directoryID);
      case key::kName:
        return packs::read(request, item, &name);
      case key::kPath:
        return packs::read(request, item, &path);
      default:
        return packs::read(request, item, &uri);
    }
  }
};

// One row of the table below: which code it answers, what to read from the request, whom to ask
// and what to do. The functions are plain pointers, so the lambdas in the table cannot capture
// anything; all they need must come in through Change.
struct ChangeMessage {
  int32_t code;
  std::array<FourCC, 4> items;  ///< Those of the request; the rest is 0.
  /// Asks the server's modules.
  HRESULT (*approve)(CTableTransactions& modules, const Change& change);
  // The change is not const here, because the creating functions write the new category's ID into
  // it.
  HRESULT (*apply)(IDBCategories& categories, Change* change);

  /// A new category has no ID yet.
  bool creates() const { return items[0] != key::kID; }
  // Unused places in items are 0, so asking for item 0 would be true for each row with fewer than
  // four items. Ask for real keys only.
  bool names(FourCC item) const { return std::ranges::count(items, item) > 0; }
};

using Modules = CTableTransactions;
using Categories = IDBCategories;

// changeCategories searches this table by code and takes the first match. The order of items
// matters in one respect: a row for an existing category must have kID first, since creates()
// looks at nothing else. A row without it is treated as a creation, and its ID goes into the
// reply.
constexpr ChangeMessage kChanges[] = {
    {message::kAdd,
     {key::kParentID, key::kName},
     [](Modules& modules, const Change& to) { return modules.addCategory(to.name, to.parentID); },
     [](Categories& categories, Change* to) { return categories.createCategory(to->parentID, to->name, &to->id); }},
    {message::kAddRelated,
     {key::kParentID, key::kOriginalID, key::kName},
     [](Modules& modules, const Change& to) { return modules.addRelatedCategory(to.name, to.parentID, to.originalID); },
     [](Categories& categories, Change* to) {
       return categories.createRelatedCategory(to->parentID, to->originalID, to->name, &to->id);
     }},
    {message::kAddNumbered,
     {key::kParentID, key::kVolumeID, key::kDirectoryID, key::kName},
     [](Modules& modules, const Change& to) {
       return modules.addMacOSDirectoryCategory(to.name, to.parentID, to.volumeID, to.directoryID);
     },
     [](Categories& categories, Change* to) {
       return categories.createNumberedCategory(to->parentID, to->volumeID, to->directoryID, to->name, &to->id);
     }},
    {message::kAddFolder,
     {key::kParentID, key::kPath, key::kName},
     [](Modules& modules, const Change& to) {
       return modules.addWindowsDirectoryCategory(to.name, to.parentID, to.path);
     },
     [](Categories& categories, Change* to) {
       return categories.createFolderCategory(to->parentID, to->path, to->name, &to->id);
     }},
    {message::kAddURI,
     {key::kParentID, key::kURI, key::kName},
     [](Modules& modules, const Change& to) { return modules.addURLDirectoryCategory(to.name, to.parentID, to.uri); },
     [](Categories& categories, Change* to) {
       return categories.createURICategory(to->parentID, to->uri, to->name, &to->id);
     }},
    {message::kDelete,
     {key::kID},
     [](Modules& modules, const Change& to) { return modules.deleteRecord(to.id); },
     [](Categories& categories, Change* to) { return categories.deleteCategory(to->id); }},
    {message::kMove,
     {key::kID, key::kParentID},
     [](Modules& modules, const Change& to) { return modules.setCategoryParent(to.id, to.parentID); },
     [](Categories& categories, Change* to) { return categories.moveCategory(to->id, to->parentID); }},
    {message::kMakeOrdinary,
     {key::kID},
     [](Modules& modules, const Change& to) { return modules.makeNormalCategory(to.id); },
     [](Categories& categories, Change* to) { return categories.makeOrdinaryCategory(to->id); }},
    {message::kMakeRelated,
     {key::kID, key::kOriginalID},
     [](Modules& modules, const Change& to) { return modules.makeRelatedCategory(to.id, to.originalID); },
     [](Categories& categories, Change* to) { return categories.makeRelatedCategory(to->id, to->originalID); }},
    {message::kMakeNumbered,
     {key::kID, key::kVolumeID, key::kDirectoryID},
     [](Modules& modules, const Change& to) { return modules.setMacOSDirectory(to.id, to.volumeID, to.directoryID); },
     [](Categories& categories, Change* to) {
       return categories.makeNumberedCategory(to->id, to->volumeID, to->directoryID);
     }},
    {message::kMakeFolder,
     {key::kID, key::kPath},
     [](Modules& modules, const Change& to) { return modules.setWindowsDirectory(to.id, to.path); },
     [](Categories& categories, Change* to) { return categories.makeFolderCategory(to->id, to->path); }},
    {message::kMakeURI,
     {key::kID, key::kURI},
     [](Modules& modules, const Change& to) { return modules.setURLDirectory(to.id, to.uri); },
     [](Categories& categories, Change* to) { return categories.makeURICategory(to->id, to->uri); }},
    {message::kMakeMaster,
     {key::kID},
     [](Modules&, const Change&) { return S_OK; },
     [](Categories& categories, Change* to) {
       // Master categories belong to a newer interface that the catalog may not have, so it is
       // asked for only when this change is applied. The modules have no say in this change: its
       // approve function agrees to everything.
       const auto masters = queryInterface<IDBCategories2>(&categories);
       return masters ? masters->makeMasterCategory(to->id) : HRESULT{fail(DatabaseError::kMissingInterface)};
     }},
    {message::kRename,
     {key::kID, key::kName},
     [](Modules& modules, const Change& to) { return modules.renameCategory(to.id, to.name); },
     [](Categories& categories, Change* to) { return categories.renameCategory(to->id, to->name); }},
};

/// Whether the user may put categories under the parent, relate one to the original, and change the category itself.
bool isVisible(ICollection* visible, const ChangeMessage& message, const Change& change) {
  // Which checks run follows from the items of the row. A move has kID and kParentID, so both the
  // new parent and the category itself are checked; a plain addition checks only the parent. A
  // collection without this interface can't answer, which counts as not visible.
  const auto checks = queryInterface<IEnterpriseCollection>(visible);
  return checks && (!message.names(key::kParentID) || SUCCEEDED(checks->checkCategoryUsable(change.parentID))) &&
         (!message.names(key::kOriginalID) || SUCCEEDED(checks->checkRecordB(change.originalID))) &&
         (message.creates() || SUCCEEDED(checks->checkRecordB(change.id)));
}

// A lookup that fails counts as not held, so an error hides a category instead of showing it.
bool holds(ICollection* collection, int32_t id) {
  bool found = false;
  return SUCCEEDED(collection->containsRecord(id, &found)) && found;
}

/// The names from the top of the tree down to the category. Empty for one that is not in the tree.
std::vector<CXString> pathOf(IDBCategoriesPrivate* tree, int32_t category) {
  // Bounds the walk to the top. Should the parents ever form a ring, the loop below would
  // otherwise not end.
  constexpr size_t kDeepest = 1000;
  const ErrorSilencer whatCannotBeFoundHasNoPath;
  std::vector<CXString> names;
  // Goes from the category upwards and puts each name in front of those found so far. For C below
  // B below A, the list grows from {C} to {B, C} to {A, B, C}.
  for (int32_t id = category; id != kTopLevelCategory;) {
    int32_t parent = kTopLevelCategory;
    CXString name;
    // A walk that breaks off returns nothing at all. Part of a path would look like a complete
    // path of another category.
    if (names.size() == kDeepest || FAILED(tree->getCategoryInfo(id, &parent, nullptr, nullptr, &name))) return {};
    names.insert(names.begin(), name);
    id = parent;
  }
  return names;
}

/// The category and all below it.
std::optional<std::vector<int32_t>> branchOf(IDBCategoriesPrivate* tree, int32_t category) {
  // Without a tree, a list or a successful walk there is no result, which differs from a branch
  // with few members. checkCategoryDeletion refuses the deletion then.
  const auto branch = newUnsortedIDList();
  return tree && branch && SUCCEEDED(tree->collectSubtreeTopDown(category, branch)) ? id_lists::read(branch)
                                                                                    : std::nullopt;
}

/// Finds the records that lose a category with it. Those of a related category stay with its original.
CInterfacePtr<IQuery> recordsInBranch(int32_t category) {
  // The condition takes in the descendants, so records that are only in a category further down
  // are found as well. Null means that the query could not be built.
  auto query = newQuery(table_name::kAssetRecords);
  return query && SUCCEEDED(query->addLinkCondition(Combination::kAnd, nullptr, table_name::kCategories,
                                                    table_name::kRecordCategoryRelations, QueryOperator::kEqual,
                                                    category, nullptr, IDBCategories3::kWithDescendants))
             ? query
             : nullptr;
}

// An empty list means that nothing matches, and no value means that the search failed. Callers
// must keep the two apart, or a failed search would look as if there were no records to protect.
std::optional<std::vector<int32_t>> findRecords(IDatabase* database, IQuery* query) {
  CInterfacePtr<ITable> table;
  const auto found = newIDList();
  if (!found || FAILED(database->getTable(table_name::kAssetRecords, table.out()))) return std::nullopt;
  const auto records = table.as<ITableBrowsing>();
  return records && SUCCEEDED(records->findRecords(query, found)) ? id_lists::read(found) : std::nullopt;
}

/// The numbers are digests of a file's path, which is another one on each computer. An unchanged file is also known by
/// its name, size and state. What lies inside one has no size there, and one that its disk knows may have another name.
CInterfacePtr<IQuery> mayShowAsset(IPack* asset, bool onlyUnchanged = false) {
  using namespace record_field_id;
  // Builds (state and size and name) or file identifier or asset ID, leaving out parts that the
  // asset doesn't have. This only narrows the candidates; showsAsset or showedAsset then decides
  // for each record found.
  auto query = newQuery(table_name::kAssetRecords);
  const auto allowNumber = [&](int32_t field, Combination combination) {
    // A number missing from the pack makes this fail, and with it the whole query. Optional fields
    // are therefore tested with packs::has first, while kAssetID is not tested and so is required
    // unless onlyUnchanged is set.
    const auto number = packs::get<int32_t>(asset, field);
    return number && SUCCEEDED(query->addFieldCondition(combination, field, nullptr, QueryOperator::kEqual,
                                                        pack_type::kLong, &*number, sizeof *number));
  };
  // The length is passed in bytes, not characters: a text of 3 UTF-16 units gives 6.
  const auto allowText = [&](int32_t field, QueryOperator op, Combination combination) {
    const auto text = packs::get<CXString>(asset, field);
    return text &&
           SUCCEEDED(query->addFieldCondition(combination, field, nullptr, op, pack_type::kUnicode, text->data(),
                                              static_cast<int32_t>(text->length() * sizeof(char16_t))));
  };
  // This comes first, since conditions are joined from left to right.
  const bool allowsState =
      query && (!packs::has(asset, kAssetModificationID) ||
                (allowText(kAssetModificationID, QueryOperator::kBeginsWith, Combination::kOr) &&
                 (!packs::has(asset, kDataSize) || allowNumber(kDataSize, Combination::kAnd)) &&
                 (packs::has(asset, kAssetRef) || allowText(kAssetName, QueryOperator::kEqual, Combination::kAnd))));
  // With onlyUnchanged the numbers are left out and the state is the only condition. The pack must
  // then have kAssetModificationID, or the query would have no condition at all; hasHiddenRecord
  // makes sure of that before it asks.
  const bool isComplete = allowsState && (onlyUnchanged || ((!packs::has(asset, kUnixFileIdentifier) ||
                                                             allowNumber(kUnixFileIdentifier, Combination::kOr)) &&
                                                            allowNumber(kAssetID, Combination::kOr)));
  // isShownByHidden takes a null query as a failure, not as a search without results.
  return isComplete ? query : nullptr;
}

// For an asset inside another file: looks for the container among the master references stored in
// the record. A record without such references, or with some that can't be parsed, doesn't lie in
// it.
bool liesIn(IRecord* record, int32_t container) {
  const auto stored = record_values::bytes(record, record_field_id::kRelatedMasterAssets);
  CAssetXRefField masters;
  return stored && masters.setData(*stored) && masters.findAssetXRef({}, container);
}

/// Of a record that the query above has found. Where a part of the server's folders is mounted, the path of a file's
/// folder begins there, and ends as on the server. A copy lies in another folder.
bool showsAsset(IEnterpriseTable* records, int32_t id, IPack* asset) {
  using namespace record_field_id;
  const ErrorSilencer oneThatHasGoneNeedsNothing;
  // Only fields that the asset has are fetched, as nothing else can be compared. A field that is
  // compared further down must also be in this list, or the record would come without it.
  std::vector<int32_t> fields;
  for (const int32_t field :
       {kAssetID, kUnixFileIdentifier, kFolderName, kRelatedMasterAssets, kAssetRef, kAssetName}) {
    if (packs::has(asset, field)) fields.push_back(field);
  }
  CInterfacePtr<IRecord> record;
  // A record that can't be read shows nothing, so it doesn't count as a match.
  if (FAILED(records->getRecord(id, newIDList(fields), record.out()))) return false;
  // For an asset inside a container the container alone decides. The numbers and folders below are
  // not compared then.
  if (const auto container = packs::find<int32_t>(asset, kRelatedMasterAssets)) return liesIn(record, *container);
  // The file's identity is searched for as UTF-8 anywhere in the bytes of the stored reference,
  // and finding it settles the matter. If it isn't there, the record can still match by number or
  // folder, but only if the names are equal apart from case.
  if (const auto identity = packs::find<CXString>(asset, kAssetRef)) {
    const auto reference = record_values::bytes(record, kAssetRef).value_or(std::vector<uint8_t>());
    if (!std::ranges::search(reference, identity->toUtf8()).empty()) return true;
    CXString name;
    record->getString(kAssetName, &name);
    if (!name.equals(packs::find<CXString>(asset, kAssetName).value_or(CXString()), kCompareIgnoreCase)) return false;
  }
  // A number missing on either side is no match, so two absent values are not taken for equal
  // ones.
  const auto hasNumber = [&](int32_t field) {
    int32_t number = 0;
    return packs::has(asset, field) && SUCCEEDED(record->getLong(field, &number)) &&
           packs::get<int32_t>(asset, field) == number;
  };
  // Compared in both directions, since either side may have the shorter path. With "Photos/2024"
  // in the asset and "Server/Photos/2024" in the record, the second test succeeds; with the two
  // exchanged, the first one does.
  const CXString folder = packs::find<CXString>(asset, kFolderName).value_or(CXString());
  CXString recorded;
  if (!folder.isEmpty()) record->getString(kFolderName, &recorded);
  return hasNumber(kAssetID) || hasNumber(kUnixFileIdentifier) || folder.endsWith(recorded) ||
         recorded.endsWith(folder);
}

/// For a file that may have changed since: whatever others have written into it, its disk still knows it by the same
/// mark, or the photo was taken at the same moment, or the document begun so. Copies have that, too, but lie elsewhere.
bool showedAsset(IEnterpriseTable* records, int32_t id, IPack* asset) {
  using namespace record_field_id;
  const ErrorSilencer oneThatHasGoneNeedsNothing;
  CInterfacePtr<IRecord> record;
  if (FAILED(records->getRecord(id, newIDList(std::array{kAssetID, kAssetRef}), record.out()))) return false;
  const auto reference = record_values::bytes(record, kAssetRef).value_or(std::vector<uint8_t>());
  // Looks for the text of a mark anywhere in the stored reference. An asset without the mark gives
  // an empty text, which never counts as noted.
  const auto isNoted = [&](int32_t mark) {
    const std::string text = packs::find<CXString>(asset, mark).value_or(CXString()).toUtf8();
    return !text.empty() && !std::ranges::search(reference, text).empty();
  };
  int32_t number = 0;
  // The kAssetRef mark is enough by itself. The kAssetCreated mark counts only if the record also
  // has the same asset ID, because different files can share that mark.
  const bool isInPlace =
      SUCCEEDED(record->getLong(kAssetID, &number)) && packs::get<int32_t>(asset, kAssetID) == number;
  return isNoted(kAssetRef) || (isInPlace && isNoted(kAssetCreated));
}

// Field IDs of this kind are looked up by GUID in the table at hand, since a catalog may not have
// the field. No value stands for that as well as for a table that can't be asked, and no error is
// left behind for what is a normal case.
std::optional<int32_t> fieldIn(IUnknown* records, const GUID& uid) {
  const ErrorSilencer mayHaveNone;
  const auto fields = queryInterface<IFieldProperties>(records);
  int32_t field = 0;
  const bool isFound = fields && SUCCEEDED(fields->findFieldByGUID(uid, &field, nullptr, nullptr, nullptr, nullptr));
  return isFound ? std::optional(field) : std::nullopt;
}

/// Of the asset's copies, as in a central folder. Null where the catalog knows no sources.
CInterfacePtr<IQuery> mayShowCopyOf(IDatabase* catalog, IPack* asset) {
  // Null also when the table can't be opened or the asset has no ID. hasHiddenRecord takes any
  // null as "no copies to compare" and skips that step, unlike a null from mayShowAsset, which
  // fails the request.
  CInterfacePtr<ITable> records;
  if (FAILED(catalog->getTable(table_name::kAssetRecords, records.out()))) return nullptr;
  const auto source = fieldIn(records, record_field_uid::kSourceAssetID);
  const auto number = packs::find<int32_t>(asset, record_field_id::kAssetID);
  auto query = source && number ? newQuery(table_name::kAssetRecords) : nullptr;
  return query && SUCCEEDED(query->addFieldCondition(Combination::kAnd, *source, nullptr, QueryOperator::kEqual,
                                                     pack_type::kLong, &*number, sizeof *number))
             ? query
             : nullptr;
}

/// Other computers have other files at the same path, and cards get the next photos. The copy may have changed since.
bool showsCopyOf(IEnterpriseTable* records, int32_t id, IPack* asset) {
  const ErrorSilencer oneThatHasGoneNeedsNothing;
  const auto field = fieldIn(records, record_field_uid::kSourceAssetState);
  const auto state = packs::find<CXString>(asset, record_field_id::kAssetModificationID);
  const auto size = packs::find<int32_t>(asset, record_field_id::kDataSize);
  // All three are needed to tell a copy of this file from one of another file that had the same
  // path. If one is missing, the record doesn't count.
  if (!field || !state || !size) return false;
  // Builds the beginning that the recorded source state must have. The closing separator keeps
  // sizes apart: written with | as separator, "S|120|" doesn't match a record that begins with
  // "S|1205|". At INT32_MAX the exact size isn't known, so only the state is compared.
  CXString known = *state + record_field_uid::kSourceFile;
  if (*size < INT32_MAX) known = known + std::to_string(*size) + record_field_uid::kSourceFile;  // Else it is larger.
  CInterfacePtr<IRecord> record;
  CXString source;
  return SUCCEEDED(records->getRecord(id, newIDList(std::array{*field}), record.out())) &&
         SUCCEEDED(record->getString(*field, &source)) && source.startsWith(known);
}

// ---- The categories of a record

std::vector<int32_t> categoriesOf(IRecord* record) {
  // The first getBytes has no buffer and only asks for the size; the second one fetches the bytes.
  // A missing value, an empty one and a failure all give an empty list, so callers can't tell them
  // apart here.
  int32_t size = 0;
  bool present = false;
  if (FAILED(record->hasValue(pseudo_field::kCategories, &present)) || !present ||
      FAILED(record->getBytes(pseudo_field::kCategories, nullptr, &size)) || size <= 0) {
    return {};
  }
  // The division drops bytes that don't make a whole ID, and the size is then set to match the
  // buffer: 10 stored bytes give 2 IDs and a request for 8 bytes.
  std::vector<int32_t> stored(size / sizeof(int32_t));
  size = static_cast<int32_t>(stored.size() * sizeof(int32_t));
  if (FAILED(record->getBytes(pseudo_field::kCategories, stored.data(), &size))) return {};
  // The record holds the IDs in big-endian order. They are converted in place, and setCategoriesOf
  // does the reverse before it writes.
  for (int32_t& category : stored) category = loadValue<int32_t>(&category, ByteOrder::kBig);
  return stored;
}

// The counterpart of categoriesOf. An empty list removes the value instead of storing one of zero
// length. The list is taken by value because the byte order is changed in place, after which its
// numbers are no longer usable as IDs.
HRESULT setCategoriesOf(IRecord* record, std::vector<int32_t> categories) {
  if (categories.empty()) return record->deleteValue(pseudo_field::kCategories);
  for (int32_t& category : categories) storeValue(&category, category, ByteOrder::kBig);
  return record->putBytes(pseudo_field::kCategories, categories.data(),
                          static_cast<int32_t>(categories.size() * sizeof(int32_t)));
}

/// Such a field loses its value.
bool isMarkedUndefined(IRecord* record, int32_t field) {
  // If the list of marked fields can't be obtained, the field counts as not marked, and
  // keepHiddenCategories then leaves the categories as they are.
  const auto marked = newIDList();
  bool found = false;
  return marked && SUCCEEDED(record->getUndefinedFieldIDs(marked)) &&
         SUCCEEDED(marked->findID(field, &found, nullptr)) && found;
}

/// The category of exactly that text, and below the parent if there is one, among the visible ones; null means all.
std::optional<int32_t> findExisting(IDatabase* database, ICollection* visible, std::optional<int32_t> parentID,
                                    const GUID& textField, const CXString& text) {
  // The table is searched by text first, and each hit is then read and checked for parent and
  // visibility. Any failure gives the same result as no match, after which changeCategories goes
  // on to create the category.
  CInterfacePtr<ITable> table;
  if (FAILED(database->getTable(table_name::kCategories, table.out()))) return std::nullopt;
  const auto fields = table.as<IFieldProperties>();
  const auto records = table.as<IEnterpriseTable>();
  const auto browsing = table.as<ITableBrowsing>();
  const auto found = newIDList();
  int32_t field = 0;
  int32_t parentField = 0;
  using namespace category_field_uid;
  if (!fields || !records || !browsing ||
      FAILED(fields->findFieldByGUID(textField, &field, nullptr, nullptr, nullptr, nullptr)) ||
      FAILED(fields->findFieldByGUID(kParentID, &parentField, nullptr, nullptr, nullptr, nullptr)) ||
      FAILED(browsing->findByText(field, QueryOperator::kEqual, text, found))) {
    return std::nullopt;
  }
  for (const int32_t id : id_lists::read(found).value_or(std::vector<int32_t>())) {
    CInterfacePtr<IRecord> category;
    CXString itsText;
    int32_t itsParent = 0;
    // The text is compared again, so the result doesn't depend on how strictly the search
    // compares. Without a wanted parent, value_or compares the category's parent with itself,
    // which is always true; with parent 5, a hit below 7 is passed over. The first hit that passes
    // wins.
    if (SUCCEEDED(records->getRecord(id, newIDList(std::array{field, parentField}), category.out())) &&
        SUCCEEDED(category->getString(field, &itsText)) && SUCCEEDED(category->getLong(parentField, &itsParent)) &&
        itsText == text && itsParent == parentID.value_or(itsParent) && (!visible || holds(visible, id))) {
      return id;
    }
  }
  return std::nullopt;
}

}  // namespace

// ---- What a user sees

HRESULT CDatabaseServer::getUserFilter(IUserInfo* user, const CXString& tableName, IQuery** filter) {
  *filter = nullptr;
  // Success with a null filter means that nothing is hidden: there is no manager, no user, or the
  // table is neither categories nor asset records. Callers must therefore test both the result and
  // the filter, and treat a failure as unknown, not as unrestricted.
  const bool isCategories = tableName == table_name::kCategories;
  const auto manager = manager_.get();
  if (!manager || !user || (!isCategories && tableName != table_name::kAssetRecords)) return S_OK;
  const LayoutKind kind = isCategories ? LayoutKind::kCategories : LayoutKind::kRecords;
  return manager->getRecordFilter(catalogID_, user, kind, filter);
}

// Gives the query what this user may see: the record filter and, if the categories are restricted,
// their IDs. If any part can't be determined the whole call fails, so that a query isn't run with
// too wide a view.
HRESULT CDatabaseServer::limitQuery(IUserInfo* user, IQuery* query) {
  const auto limited = queryInterface<IUserQuery>(query);
  const auto view = viewOf(user, served());
  const auto seen = std::make_shared<QueryView>();
  if (!limited || !view || FAILED(getUserFilter(user, table_name::kAssetRecords, seen->records.out()))) return E_FAIL;
  if (view->categories) {
    int32_t count = 0;
    CInterfacePtr<IUnsortedIDList> ids;
    if (FAILED(view->categories->getCount(&count)) || FAILED(view->categories->getRecordIDs(0, count, ids.out()))) {
      return E_FAIL;
    }
    seen->categories = id_lists::read(ids);
    if (!seen->categories) return E_FAIL;
    // The collection hands out its IDs as an unsorted list; the view passes them on in ascending
    // order.
    std::ranges::sort(*seen->categories);
  }
  // Also a user who sees everything here: the query may have searched another catalog before.
  return limited->setView(seen->records || seen->categories ? seen : nullptr);
}

// Without a user the view is empty, which means no restriction and no modules to ask. A null
// result is different: the view could not be built, and each caller must stop instead of going on
// without limits.
UserViewPtr CDatabaseServer::viewOf(IUserInfo* user, IDatabase* database) {
  if (!user) return std::make_shared<UserView>();
  return views_.get(user, [&] { return makeView(user, database); });
}

// In the result, null categories mean that the user sees all of them, and null categoryChecks mean
// that there are no modules to ask. Since both would loosen the limits, a failure on the way must
// return null for the whole view and not a half-filled one.
UserViewPtr CDatabaseServer::makeView(IUserInfo* user, IDatabase* database) {
  const auto view = std::make_shared<UserView>();
  CInterfacePtr<IQuery> filter;
  if (FAILED(getUserFilter(user, table_name::kCategories, filter.out()))) return nullptr;
  if (filter) {
    const auto all = newQuery(table_name::kCategories);
    const auto restricted = queryInterface<IEnterpriseDatabase>(database);
    if (!all || !restricted || FAILED(all->setQueryType(QueryType::kAllRecords)) ||
        FAILED(restricted->createCollection(all, false, filter, view->categories.out()))) {
      return nullptr;
    }
    // It gains the ancestors of what the user may see.
    CInterfacePtr<IPack> tree;
    // The pack is not used. The call is made for its effect on the collection, so it must stay
    // although its result is dropped, and it must come before anything looks up categories in this
    // view.
    const auto visible = view->categories.as<IEnterpriseCollection>();
    if (!visible || FAILED(visible->getCollectionCategories(1, tree.out()))) return nullptr;
  }
  if (const CServerPlugIns* plugIns = tablePlugIns()) {
    CInterfacePtr<ITable> table;
    if (FAILED(database->getTable(table_name::kCategories, table.out()))) return nullptr;
    // The modules are bound to this user and to the category table. Once there are plug-ins,
    // failing to get their checks fails the view, as changeCategories would otherwise take the
    // null for "nobody to ask".
    view->categoryChecks = plugIns->createTableTransactions(database, user, table_name::kCategories, table);
    if (!view->categoryChecks) return nullptr;
  }
  return view;
}

// No value means that it could not be found out. Without a filter each record is shown; otherwise
// the filter is applied to a list with just this ID, and the record is shown if the ID is still in
// it afterwards.
std::optional<bool> CDatabaseServer::showsRecord(IUserInfo* user, int32_t id) {
  CInterfacePtr<IQuery> filter;
  CInterfacePtr<ITable> table;
  const auto database = served();
  if (!database || FAILED(getUserFilter(user, table_name::kAssetRecords, filter.out()))) return std::nullopt;
  if (!filter) return true;
  if (FAILED(database->getTable(table_name::kAssetRecords, table.out()))) return std::nullopt;
  const auto records = table.as<ITableBrowsing>();
  const auto shown = newIDList(std::array{id});
  if (!records || !shown || FAILED(records->keepFound(filter, shown))) return std::nullopt;
  return id_lists::contains(shown, id);
}

// Replies with positions in the list of the request, not with record IDs: if only the second of
// three assets is hidden, the answer is {1}. Without a filter the answer is an empty list. One
// asset that can't be checked fails the whole request, since leaving it out would report it as not
// hidden.
HRESULT CDatabaseServer::findHiddenAssets(const Request& request) {
  const auto assets = packs::getPack(request.pack, database_key::kAssets);
  const auto wanted = assets ? packs::listPacks(assets) : std::nullopt;
  CInterfacePtr<IQuery> filter;
  if (!wanted || FAILED(getUserFilter(request.user, table_name::kAssetRecords, filter.out()))) return E_FAIL;
  std::vector<int32_t> hidden;
  for (size_t index = 0; filter && index < wanted->size(); ++index) {
    const auto& asset = (*wanted)[index];
    // The query finds candidates generously and showsAsset sorts them out. The user is passed
    // along so that records of their own don't count as hidden.
    const auto isHidden = isShownByHidden(request.object, filter, request.user, asset, mayShowAsset(asset), showsAsset);
    if (!isHidden) return E_FAIL;
    if (*isHidden) hidden.push_back(static_cast<int32_t>(index));
  }
  return packs::record(database_key::kAssets, hidden).handOut(request.reply);
}

// Asks up to three questions, from the strictest comparison to looser ones, and stops at the first
// that finds a hidden record. No user is passed to them, so here a record counts as hidden even if
// it is the user's own.
HRESULT CDatabaseServer::hasHiddenRecord(const Request& request) {
  CInterfacePtr<IQuery> filter;
  if (FAILED(getUserFilter(request.user, table_name::kAssetRecords, filter.out()))) return E_FAIL;
  // Stays false if there is no filter or the asset has no modification state to compare.
  std::optional<bool> isHidden = false;
  // Other computers have other files at the same path, so the path alone doesn't tell.
  if (filter && packs::has(request.pack, record_field_id::kAssetModificationID)) {
    const auto copies = mayShowCopyOf(request.object, request.pack);
    isHidden =
        isShownByHidden(request.object, filter, nullptr, request.pack, mayShowAsset(request.pack, true), showsAsset);
    // Comparing with false also rules out the case without a value: once a step has failed, the
    // later ones are skipped and the request fails at the end. The asset ID is required because
    // the full query of mayShowAsset can't be built without it.
    if (isHidden == false && packs::has(request.pack, record_field_id::kAssetID)) {
      isHidden =
          isShownByHidden(request.object, filter, nullptr, request.pack, mayShowAsset(request.pack), showedAsset);
    }
    if (isHidden == false && copies) {
      isHidden = isShownByHidden(request.object, filter, nullptr, request.pack, copies, showsCopyOf);
    }
  }
  return isHidden ? packs::record(database_message::kHasHiddenRecord, *isHidden).handOut(request.reply) : E_FAIL;
}

// Finds all records that fit the query, lets the filter reduce a copy of the list, and compares
// the asset with those that dropped out. If the query finds 4, 7 and 9 and the filter keeps 4 and
// 9, only 7 is compared. No value means that some step failed.
std::optional<bool> CDatabaseServer::isShownByHidden(IDatabase* catalog, IQuery* filter, IUserInfo* user, IPack* asset,
                                                     IQuery* query, Comparison* shows) {
  CInterfacePtr<ITable> table;
  if (!query || FAILED(catalog->getTable(table_name::kAssetRecords, table.out()))) return std::nullopt;
  const auto browsing = table.as<ITableBrowsing>();
  const auto records = table.as<IEnterpriseTable>();
  const auto all = findRecords(catalog, query);
  const auto shown = all ? newIDList(*all) : nullptr;
  // An empty result is not passed to the filter, since there is nothing to keep; the answer is
  // then false.
  if (!browsing || !records || !shown || (!all->empty() && FAILED(browsing->keepFound(filter, shown)))) {
    return std::nullopt;
  }
  return std::ranges::any_of(*all, [&](int32_t id) {
    // The comparison comes last because it reads the record from the table, while the tests before
    // it only consult lists and notes.
    return !id_lists::contains(shown, id) && !(user && openRecords_.isOwn(user, table_name::kAssetRecords, id)) &&
           shows(records, id, asset);
  });
}

// Tables other than these two are not limited here and pass. For a limited one there are three
// outcomes: allowed, not allowed, and E_FAIL if it could not be found out. What the user has added
// counts as changeable even if the filter hides it.
HRESULT CDatabaseServer::checkChangeable(IUserInfo* user, const CXString& tableName, int32_t id) {
  std::optional<bool> shown = true;
  if (tableName == table_name::kCategories) {
    const auto view = viewOf(user, served());
    shown = view ? std::optional(!view->categories || holds(view->categories, id)) : std::nullopt;
  } else if (tableName == table_name::kAssetRecords) {
    shown = openRecords_.isShown(user, id, [&] { return showsRecord(user, id); });
  }
  if (!shown) return E_FAIL;
  return *shown || openRecords_.isOwn(user, tableName, id) ? S_OK : fail(AccessError::kNotAllowed, CXString(id));
}

// A restricted user gets the tree of their own collection, everyone else that of the whole
// catalog.
HRESULT CDatabaseServer::exportCategories(const Request& request) {
  const auto view = viewOf(request.user, request.object);
  if (!view) return E_FAIL;
  if (view->categories) {
    const auto visible = view->categories.as<IEnterpriseCollection>();
    return visible ? visible->getCollectionCategories(1, request.reply) : E_FAIL;
  }
  const auto categories = request.object.as<IDBCategories>();
  return categories ? categories->exportCategories(request.reply) : fail(DatabaseError::kNoCategories);
}

// ---- Changes

HRESULT CDatabaseServer::changeCategories(int32_t code, IUserInfo* user, IPack* request, bool approved, IPack** reply) {
  const auto database = served();
  const auto categories = database.as<IDBCategories>();
  if (!categories) return fail(DatabaseError::kNoCategories);
  const auto known = std::ranges::find(kChanges, code, &ChangeMessage::code);
  if (known == std::end(kChanges)) return fail(AccessError::kUnknownMessage);
  if (!request) return fail(AccessError::kNullResult);

  Change change;
  // Places filled with 0 are skipped. Each remaining item is required: if one can't be read, the
  // request fails before anything is asked or changed.
  for (const FourCC item : known->items) {
    if (item && !change.read(request, item)) return E_FAIL;
  }
  const auto view = viewOf(user, database);
  if (!view) return E_FAIL;
  // Declared outside the block so that the lock is held until the function returns. It has to
  // cover both the search and the creation; otherwise two requests for the same new category could
  // both find nothing and both create it.
  std::unique_lock<std::recursive_mutex> creating;
  if ((code == message::kAdd || code == message::kAddFolder) && reply && packs::has(request, key::kExisting)) {
    creating = lockNewCategories(database);
    const ErrorSilencer quiet;
    // An ordinary category is the same only below the same parent, but a folder category is
    // recognized by its path wherever it is in the tree. Only visible ones are searched, so the
    // reply doesn't give away a hidden one.
    const auto existing =
        code == message::kAdd
            ? findExisting(database, view->categories, change.parentID, category_field_uid::kName, change.name)
            : findExisting(database, view->categories, {}, category_field_uid::kWindowsFolderPath, change.path);
    if (existing) return packs::record(key::kID, *existing, key::kExisting, true).handOut(reply);
  }
  // With approved set, the modules are not asked. The scope gets the same pointer, null included,
  // and lasts until the function returns, so it spans both the approval and the change itself.
  CTableTransactions* const modules = approved ? nullptr : view->categoryChecks.get();
  const CTableTransactions::ChangeScope scope(modules);
  if (modules && FAILED(known->approve(*modules, change))) return E_FAIL;
  if (view->categories && !isVisible(view->categories, *known, change)) return E_FAIL;
  // Deletion takes the whole branch with it, so seeing the category itself is not enough.
  if (code == message::kDelete && FAILED(checkCategoryDeletion(user, change.id))) return E_FAIL;
  const auto apply = [&] { return known->apply(*categories, &change); };
  // A new related category may put records of its original below others.
  const int32_t changed = known->creates() ? change.originalID : change.id;
  // In a creating request the name belongs to the new category and must not be passed on as a new
  // name for the original. Of the other changes only a rename has a name, so the rest pass an
  // empty one.
  const CXString newName = known->creates() ? CXString() : change.name;
  if (FAILED(changed ? changeCategory(changed, newName, apply) : apply())) return E_FAIL;
  // Must come after the change, which is what sets the ID. Users without a category restriction
  // see the new category anyway.
  if (known->creates() && view->categories) noteAdded(user, table_name::kCategories, change.id);
  return known->creates() && reply ? packs::record(key::kID, change.id).handOut(reply) : S_OK;
}

// Wraps a change so that the manager learns how the category's path differs before and after it.
// The old path must be read first, since the tree no longer has it afterwards. Without such a
// manager or tree, the change is simply made.
HRESULT CDatabaseServer::changeCategory(int32_t id, const CXString& newName, const std::function<HRESULT()>& change) {
  const auto manager = manager_.get().as<IDBManagerServer4>();
  const auto tree = served().as<IDBCategoriesPrivate>();
  if (!manager || !tree) return change();
  const auto before = pathOf(tree, id);
  // Only a real rename is announced ahead. Renaming B to C turns {A, B} into {A, C}, which can be
  // worked out before the change; other changes pass no name and are reported only once they are
  // done.
  if (!before.empty() && !newName.isEmpty() && newName != before.back()) {
    auto after = before;
    after.back() = newName;
    // Else its records would be shown meanwhile, and for good if the server fails at that moment.
    if (FAILED(manager->followCategory(catalogID_, {id, before, after, true}))) return E_FAIL;
  }
  if (FAILED(change())) return E_FAIL;
  // The path is read anew, since a move may have changed the names above the category as well. If
  // the category had no path before, there is nothing to follow.
  return before.empty() ? S_OK : manager->followCategory(catalogID_, {id, before, pathOf(tree, id)});
}

// Without a manager of this kind there are no filters to look after, so that counts as success.
HRESULT CDatabaseServer::keepFilterNames() {
  const auto manager = manager_.get().as<IDBManagerServer4>();
  return manager ? manager->keepFilterNames(catalogID_) : S_OK;
}

// Answers in advance whether a deletion would be refused, by the same rules that changeCategories
// applies, and deletes nothing.
HRESULT CDatabaseServer::checkDeletion(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kID);
  return id ? checkCategoryDeletion(request.user, *id) : E_FAIL;
}

HRESULT CDatabaseServer::checkCategoryDeletion(IUserInfo* user, int32_t id) {
  const auto database = served();
  const auto view = viewOf(user, database);
  const auto tree = database.as<IDBCategoriesPrivate>();
  int32_t original = id;
  // The ID comes back unchanged for a category that is not related to another, which is what the
  // comparison with original below relies on.
  if (!view || !tree || FAILED(tree->getRelatedOriginal(id, &original))) return E_FAIL;
  // Records and categories that the user has added count as seen, even if the filter doesn't show
  // them. An empty list passes.
  const auto seesAll = [&](const std::vector<int32_t>& ids, const CXString& table, const auto& isShown) {
    return std::ranges::all_of(ids,
                               [&](int32_t each) { return isShown(each) || openRecords_.isOwn(user, table, each); });
  };
  if (view->categories) {
    const auto branch = branchOf(tree, id);
    if (!branch) return E_FAIL;
    if (!seesAll(*branch, table_name::kCategories, [&](int32_t each) { return holds(view->categories, each); })) {
      return fail(AccessError::kNotAllowed, u"you do not see all categories below");
    }
  }
  const auto query = recordsInBranch(id);
  CInterfacePtr<IUnsortedIDList> visible;
  if (!query || FAILED(findVisibleRecords(user, query, visible.out()))) return E_FAIL;
  // Two cases need no comparison: no list of visible records, which means no restriction, and a
  // related category, whose deletion takes no records away from the original.
  if (visible && original == id) {
    const auto all = findRecords(database, query);
    const auto shown = id_lists::read(visible);
    if (!all || !shown) return E_FAIL;
    // A set, because each record of the branch is looked up in it and there may be many.
    const std::unordered_set<int32_t> known(shown->begin(), shown->end());
    if (!seesAll(*all, table_name::kAssetRecords, [&](int32_t each) { return known.contains(each); })) {
      return fail(AccessError::kNotAllowed, u"you do not see all records in the category");
    }
  }
  // Asked last, once the user's own view has nothing against the deletion. The manager can still
  // refuse it.
  const auto manager = manager_.get().as<IDBManagerServer4>();
  return manager ? manager->checkCategoryDeletion(catalogID_, id) : S_OK;
}

// Changes the given record itself, so that it leaves without the IDs of hidden categories. With 3,
// 5 and 8 in the record and only 3 and 8 visible, {3, 8} is written back. If nothing is left, the
// value is removed; if nothing was hidden, the record isn't touched.
HRESULT CDatabaseServer::filterVisibleCategories(IUserInfo* user, IRecord* record) {
  const auto view = viewOf(user, served());
  if (!view) return E_FAIL;
  if (!view->categories) return S_OK;
  auto categories = categoriesOf(record);
  const auto hidden = std::erase_if(categories, [&](int32_t id) { return !holds(view->categories, id); });
  return hidden > 0 ? setCategoriesOf(record, std::move(categories)) : S_OK;
}

// The counterpart of filterVisibleCategories for writing. Users send back a list that lacks the
// categories hidden from them, and storing it as it is would take the record out of those. With
// {3, 5, 8} stored, 5 hidden and {3} sent, {3, 5} is stored: 8 was removed on purpose, 5 was not.
HRESULT CDatabaseServer::keepHiddenCategories(IUserInfo* user, ITable* table, int32_t recordID, IRecord* changed) {
  const auto view = viewOf(user, served());
  if (!view) return E_FAIL;
  if (!view->categories) return S_OK;
  const auto records = queryInterface<IEnterpriseTable>(table);
  CInterfacePtr<IRecord> stored;
  if (!records || FAILED(records->getRecord(recordID, newIDList(), stored.out()))) return E_FAIL;

  bool given = false;
  if (FAILED(changed->hasValue(pseudo_field::kCategories, &given))) return E_FAIL;
  // A change that neither gives categories nor marks them undefined leaves the stored ones alone.
  // If they are marked undefined, the list starts empty and the hidden ones are put back, so only
  // the visible ones are lost.
  if (!given && !isMarkedUndefined(changed, pseudo_field::kCategories)) return S_OK;
  auto categories = categoriesOf(changed);
  const size_t count = categories.size();
  for (const int32_t id : categoriesOf(stored)) {
    // Only hidden categories are added. Adding a visible one would undo its removal by the user,
    // and the search keeps an ID that was sent anyway from appearing twice.
    if (!holds(view->categories, id) && std::ranges::find(categories, id) == categories.end()) categories.push_back(id);
  }
  return categories.size() > count ? setCategoriesOf(changed, std::move(categories)) : S_OK;
}
