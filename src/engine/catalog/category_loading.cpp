// Filling the category tree from its cache or from the table, and keeping the cache.
#include <unordered_map>

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "engine/catalog/category_links.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/progress_report.h"
#include "engine/storage/progress_meter.h"
#include "engine/tables/current_user.h"
#include "engine/tables/qor_table.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

constexpr FourCC kIDsKey = "ID# "_fcc;
constexpr FourCC kFlagsKey = "FLG#"_fcc;
constexpr FourCC kNamesKey = "NAM#"_fcc;
// Only the presence of this key counts, not its value.
constexpr FourCC kStaleKey = "InVa"_fcc;
// Lets a category whose record has no name be loaded all the same.
constexpr char16_t kMissingName[] = u"???";

bool hasValue(IRecord* record, int32_t field) {
  bool present = false;
  return SUCCEEDED(record->hasValue(field, &present)) && present;
}

// An absent value reads as 0, which as a parent means the top level and as a type an ordinary
// category.
int32_t numberOrZero(IRecord* record, int32_t field) {
  int32_t value = 0;
  if (hasValue(record, field)) record->getLongConverted(field, &value);
  return value;
}

}  // namespace

CatalogCategories::CatalogCategories(CCommonDatabase& catalog) : catalog_(catalog) {}

CatalogCategories::~CatalogCategories() = default;

bool CatalogCategories::checkReady() {
  return catalog_.checkWritable() && (loaded_ || reportError(CatalogError::kNoCategoryTree));
}

// Clearing the dirty flag keeps a later saveCache() from storing a tree that is no longer there.
void CatalogCategories::unload() {
  loaded_ = false;
  setCacheDirty(false);
  tree_.reset();
  table_.release();
}

// The field numbers are looked up by GUID. If one is missing the result is false, but table_ stays
// set, so the caller must release it if it relies on that.
bool CatalogCategories::bindCategoryFields() {
  table_ = catalog_.tables().tableAs<ITable>(table_name::kCategories);
  if (!table_) return false;
  const auto bind = [&](const GUID& uid, int32_t& field) {
    return SUCCEEDED(catalog_.masterTable().findFieldByGUID(table_name::kCategories, uid, &field, nullptr));
  };
  using namespace category_field_uid;
  return bind(kName, fields_.name) && bind(kCategoryType, fields_.type) && bind(kOriginalID, fields_.original) &&
         bind(kParentID, fields_.parent) && bind(kWindowsFolderPath, fields_.folderPath) &&
         bind(kURLFolderPath, fields_.folderURI) && bind(kMacintoshVolumeID, fields_.volume) &&
         bind(kMacintoshDirectoryID, fields_.directory);
}

// Always returns true, so that a catalog opens even without a usable tree. Damage is told by the
// flag alone. Without the table or its fields no tree is loaded, and checkReady() then refuses
// changes.
bool CatalogCategories::restoreCategoryTree(bool* damaged) {
  unload();
  const ErrorSilencer toldByTheFlag;
  if (!bindCategoryFields() || loadFromCache()) return true;
  *damaged = !loadCategoryTree(nullptr, Links::kLeave) || !linksAreSound_;
  return true;
}

bool CatalogCategories::loadFromCache() {
  const auto cache = catalog_.miscTable().getCategoryCache();
  if (!packs::has(cache, kIDsKey) || !packs::has(cache, kFlagsKey) || packs::has(cache, kStaleKey)) return false;
  int32_t records = 0;
  // saveCache() stores no tree with unsound links, so one that comes from the cache counts as
  // sound.
  linksAreSound_ = true;
  // The count is the last test: a cache that lists 4 categories for a table of 5 records is
  // refused, and the table is read instead.
  loaded_ = (packs::has(cache, kNamesKey) || refreshCategoryCacheNames(cache)) && tree_.packToList(cache) &&
            SUCCEEDED(table_->getRecordCount(&records)) && records == tree_.countKeywords();
  return loaded_;
}

// Completes a cache that has no names, in memory only. Names must be in the order of the ids, so
// one record that cannot be read ends the attempt, and the whole tree is read from the table.
bool CatalogCategories::refreshCategoryCacheNames(IPack* cache) {
  const auto nobody = engine_user::actAsNobody();
  const auto records = table_.as<ITableBrowsingPrivate>();
  const auto wanted = newIDList(std::array{fields_.name, fields_.type});
  std::vector<int32_t> ids;
  std::vector<int32_t> flags;
  if (!packs::read(cache, kIDsKey, &ids, kFlagsKey, &flags) || ids.size() != flags.size()) return false;

  Pack names = Pack::list();
  for (size_t index = 0; index < ids.size(); ++index) {
    CInterfacePtr<IRecord> record;
    if (FAILED(records->getRecordUnlocked(ids[index], wanted, record.out()))) return false;
    const CCategoryTree::Keyword keyword = keywordOf(record);
    if (!names.appendString(keyword.name)) return false;
    // The record decides on the type, while the other flags of the cache are kept. Without a type
    // in the record, the flags stay as they were.
    if (hasValue(record, fields_.type))
      flags[index] = static_cast<int32_t>((flags[index] & ~kwTypeBits) | keyword.flags);
  }
  return packs::put(cache, kNamesKey, newPack(names.bytes()).get(), kFlagsKey, std::span<const int32_t>(flags));
}

CCategoryTree::Keyword CatalogCategories::keywordOf(IRecord* record) const {
  CCategoryTree::Keyword keyword{.name = kMissingName,
                                 .parentID = numberOrZero(record, fields_.parent),
                                 .flags = static_cast<uint32_t>(numberOrZero(record, fields_.type)) & kwTypeBits};
  if (hasValue(record, fields_.name)) record->getString(fields_.name, &keyword.name);
  // An original is read only for a related category, so a value left over in another record has no
  // effect.
  if (keyword.isRelated()) keyword.originalID = numberOrZero(record, fields_.original);
  return keyword;
}

// Parents have to be entered before their kids, which is why loading goes through parentsFirst.
bool CatalogCategories::insert(int32_t id, const CCategoryTree::Keyword& keyword) {
  return keyword.isRelated() ? tree_.newAliasKeyword(keyword.name, keyword.parentID, keyword.originalID, id)
                             : tree_.newKeyword(keyword.name, id, keyword.parentID, keyword.flags);
}

bool CatalogCategories::writeRaw(int32_t id, int32_t field, int32_t value) {
  const auto record = newRecord();
  return record && SUCCEEDED(record->putLong(field, value)) &&
         SUCCEEDED(table_.as<ITablePrivate>()->updateRecordRawSimple(id, record));
}

// Reads all records, mends their links in memory and builds the tree from the result. With kMend
// the repairs are also written to the table, with kLeave they are only noted in linksAreSound_.
bool CatalogCategories::loadCategoryTree(IProgress* progress, Links links) {
  const auto nobody = engine_user::actAsNobody();
  const auto records = table_.as<ITableBrowsingPrivate>();
  const auto ids = id_lists::read(table_.as<IIDList>());
  const auto wanted = newIDList(
      std::array{fields_.name, fields_.type, fields_.original, fields_.parent, pseudo_field::kWithoutCategories});
  if (!ids || !wanted) return false;

  const ProgressReport report(progress);
  report.beginPhase(CatalogText::kReadingCategories, std::ssize(*ids));
  CategoryMap categories(ids->size());
  storage::ProgressMeter meter(progress);
  for (const int32_t id : *ids) {
    CInterfacePtr<IRecord> record;
    // A record that cannot be read ends the loading, as does a cancellation. Both happen before
    // the tree is reset, so the former one is still there.
    if (FAILED(records->getRecordUnlocked(id, wanted, record.out()))) return false;
    categories.emplace(id, keywordOf(record));
    if (!meter.advance()) return fail(Error::kUserCancel);
  }

  report.beginPhase(CatalogText::kCheckingCategories);
  const CategoryLinks sound = repairCategoryParents(*ids, categories);
  linksAreSound_ = links == Links::kMend || (sound.movedToTop.empty() && sound.madeOrdinary.empty());
  const auto reset = [&](const std::vector<int32_t>& mended, int32_t field) {
    // Writing 0 moves a category to the top level in the parent field, and makes it ordinary in
    // the type field.
    return links == Links::kLeave || std::ranges::all_of(mended, [&](int32_t id) { return writeRaw(id, field, 0); });
  };
  if (!reset(sound.movedToTop, fields_.parent) || !reset(sound.madeOrdinary, fields_.type)) return false;

  report.beginPhase(CatalogText::kBuildingCategoryTree);
  tree_.reset();
  loaded_ = std::ranges::all_of(sound.parentsFirst, [&](int32_t id) { return insert(id, categories.at(id)); });
  // Set directly, because setCacheDirty() would also forget that the stale mark is already
  // written.
  cacheDirty_ = true;
  return loaded_;
}

// Goes through the known tree from the top and hands over those categories that the table lacks. A
// parent is stored before its kids.
bool CatalogCategories::restoreFrom(const CCategoryTree& known, const std::function<bool(int32_t, IRecord*)>& store) {
  const auto present = table_.as<IIDListPrivate>();
  for (std::vector<int32_t> waiting = known.getKids(kTopLevelCategory); !waiting.empty();) {
    const int32_t id = waiting.back();
    waiting.pop_back();
    // Done before the test for existence, as a category that is present may have kids that are
    // lost.
    std::ranges::copy(known.getKids(id), std::back_inserter(waiting));
    bool exists = false;
    if (!present || FAILED(present->findIDUnlocked(id, &exists, nullptr))) return false;
    if (exists) continue;
    const CCategoryTree::Keyword category = known.getKeyword(id).value_or(CCategoryTree::Keyword());
    // Nothing tells where the folder of one lay.
    const auto form = category.isRelated()        ? CategoryForm::related(category.originalID)
                      : category.flags & kwMaster ? CategoryForm::master()
                                                  : CategoryForm::ordinary();
    const auto record = newRecord();
    if (!record || FAILED(record->putString(fields_.name, category.name)) ||
        FAILED(record->putLong(fields_.parent, category.parentID)) || !putForm(record, form) || !store(id, record)) {
      return false;
    }
  }
  return true;
}

// Any change marks the cache as stale before it is made. So what an intact one lists and the table lacks has been lost.
bool CatalogCategories::restoreLostCategories() {
  CCategoryTree cached;
  const auto cache = catalog_.miscTable().getCategoryCache();
  // Names are required here, since the restored records take theirs from the cache.
  const bool isIntact = packs::has(cache, kIDsKey) && packs::has(cache, kNamesKey) && !packs::has(cache, kStaleKey);
  // Having no table or nothing to restore from is no failure, so the errors are silenced and the
  // repair can go on.
  if (const ErrorSilencer worksWithout;
      !bindCategoryFields() || (!loaded_ && !(isIntact && cached.packToList(cache)))) {
    return true;
  }
  auto* const records = dynamic_cast<CQorTable*>(table_.get());
  const auto store = [&](int32_t id, IRecord* record) { return records && records->restoreRecord(id, record); };
  // A loaded tree is preferred, as it is at least as recent as the cache.
  return restoreFrom(loaded_ ? tree_ : cached, store);
}

// Works on the copy: whatever the tree of the original knows and this table lacks is added under
// its old id, so that links between categories still fit.
bool CatalogCategories::copyUnreadableOnes(const CatalogCategories& original) {
  if (const ErrorSilencer mayHaveNone; !original.loaded_ || !bindCategoryFields()) return true;
  const auto records = table_.as<ITable2>();
  return restoreFrom(original.tree_, [&](int32_t id, IRecord* record) {
    return records && SUCCEEDED(records->addRecordWithId(record, true, &id));
  });
}

bool CatalogCategories::reloadCategories(IProgress* progress) {
  // Releasing the table lets the test below cover both cases, no table and a missing field.
  if (const ErrorSilencer toldBelow; !bindCategoryFields()) table_.release();
  if (!table_) {
    unload();
    return fail(CatalogError::kNoCategoryFields);
  }
  // The mark comes first. If the rest is interrupted, the next opening finds the cache stale and
  // reads the table.
  return markCategoryCacheStale() && loadCategoryTree(progress, Links::kMend) && saveCache();
}

bool CatalogCategories::markCategoryCacheStale() {
  // Only the first change after a save writes the mark, which replaces the whole cache. Later ones
  // cost no write. If the mark cannot be written, the caller must give up its change, or an
  // outdated cache would pass as intact.
  if (!cacheIsMarked_) {
    const auto mark = packs::record(kStaleKey, int32_t{1});
    if (!mark || !catalog_.miscTable().setCategoryCache(mark)) return false;
  }
  cacheIsMarked_ = true;
  cacheDirty_ = true;
  return true;
}

void CatalogCategories::setCacheDirty(bool dirty) {
  cacheDirty_ = dirty;
  // Saving overwrites the mark, so the next change has to write it again.
  cacheIsMarked_ = false;
}

bool CatalogCategories::saveCache() {
  const std::scoped_lock guard(saveLock_);
  // With nothing to save, or no permission to write, this counts as success. A tree with unsound
  // links is not saved, because the cache would hide at the next opening that the table is still
  // damaged.
  if (!loaded_ || !cacheDirty_ || !linksAreSound_ || catalog_.isReadOnly()) return true;
  const auto cache = tree_.listToLimitedPack();
  const bool saved = cache && catalog_.miscTable().setCategoryCache(cache);
  // After a failure the cache stays dirty, so a later call tries again.
  setCacheDirty(!saved);
  return saved;
}
