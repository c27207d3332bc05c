// The steps but for the records.
#include "operations/old_catalogs/version4_catalog.h"

#include "base/file/file_ref.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/fields/layout_table.h"
#include "operations/old_catalogs/old_values.h"

namespace {

// Limits both how many entries of the old list are read and the numbers that they may have, 0 to
// 255.
constexpr int32_t kMostStatusNames = 256;

/// Old rights without those that no longer exist.
constexpr int32_t convertRights(int32_t old) { return (old & 7) | (((old >> 4) << 3) & 0x1F); }

/// Adds categories as rows of their table. The tree is read from there when all have been added.
class CategoryRows {
 public:
  // Looks up the IDs of the fields by their GUIDs. The chain stops at the first one that is not
  // found; `usable_` is then false, and the IDs not yet reached are still 0, so add() must not be
  // called.
  explicit CategoryRows(IDatabase* database) {
    using namespace category_field_uid;
    database->getTable(table_name::kCategories, table_.out());
    const auto fields = table_.as<IFieldProperties>();
    const auto find = [&](const GUID& uid, int32_t* id) {
      return SUCCEEDED(fields->findFieldByGUID(uid, id, nullptr, nullptr, nullptr, nullptr));
    };
    usable_ = fields && find(kName, &name_) && find(kParentID, &parent_) && find(kCategoryType, &type_) &&
              find(kOriginalID, &original_) && find(kWindowsFolderPath, &path_) && find(kMacintoshVolumeID, &volume_) &&
              find(kMacintoshDirectoryID, &directory_);
  }

  explicit operator bool() const { return usable_; }

  // The row is filled before it is added, so a refused value leaves no row behind. Callers need
  // the ID that comes back to place later categories.
  bool add(const tDb4CategoryEntry& entry, int32_t parentID, int32_t originalID, int32_t* id) const {
    const auto record = newRecord();
    return record && SUCCEEDED(record->putString(name_, entry.name)) && SUCCEEDED(record->putLong(parent_, parentID)) &&
           putForm(record, entry, originalID) && SUCCEEDED(table_->addRecord(record, id));
  }

 private:
  bool putForm(IRecord* record, const tDb4CategoryEntry& entry, int32_t originalID) const {
    using namespace db4_category;
    // The first flag that matches decides, so the order counts when an entry has several. Flags of
    // 24 are kFolder and kHasPath: the category becomes kNumbered and its path is not written.
    // Flags of 2, kHasKids alone, give kOrdinary.
    const auto type = entry.has(kRelated)   ? CategoryType::kRelated
                      : entry.has(kFolder)  ? CategoryType::kNumbered
                      : entry.has(kHasPath) ? CategoryType::kFolder
                                            : CategoryType::kOrdinary;
    if (FAILED(record->putLong(type_, static_cast<int32_t>(type)))) return false;
    switch (type) {
      case CategoryType::kRelated:
        return SUCCEEDED(record->putLong(original_, originalID));
      case CategoryType::kNumbered:
        return SUCCEEDED(record->putLong(volume_, entry.volumeID)) &&
               SUCCEEDED(record->putLong(directory_, entry.directoryID));
      case CategoryType::kFolder:
        // There is a path here, since readCategoryTable() refuses a table in which an entry with
        // kHasPath gets none.
        return SUCCEEDED(record->putString(path_, *entry.path));
      default:
        return true;
    }
  }

  CInterfacePtr<ITable> table_;
  bool usable_ = false;
  int32_t name_ = 0;
  int32_t parent_ = 0;
  int32_t type_ = 0;
  int32_t original_ = 0;
  int32_t path_ = 0;
  int32_t volume_ = 0;
  int32_t directory_ = 0;
};

/// In every language: an entry that the new list has already may be translated.
bool setStatusName(IStringListTable* names, int32_t id, const CXString& name) {
  {
    // An ID that the list does not have yet can't be removed, which does not matter here. The
    // scope ends before the append, whose failure does count.
    const ErrorSilencer mayBeNew;
    names->removeStringByID(id);
  }
  return SUCCEEDED(names->appendStringWithID(oiuGetModuleDefaultLanguage(), name, id));
}

/// The folder may be on a computer that no longer exists.
bool setAssetFolder(const Pack& reference, int32_t oldMode, ICatalogProperties* properties, IAssetStoreMgr* stores) {
  CXString path;
  {
    const ErrorSilencer toldBelow;
    if (!ofiResolveWinFileRef(reference.get(), &path)) path.clear();
  }
  if (path.isEmpty()) {
    // The false that fail() answers is not passed on: the conversion continues with usage 0 and
    // without a central location.
    fail(OldCatalogError::kAssetFolderMissing);
    return SUCCEEDED(properties->setCentralAssetLocationUsage(0));
  }
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAsset> asset;
  // The usage is set last, when the location is in place. Old mode 0 becomes 2, 2 becomes 1, and
  // others become 0; so does a missing mode, for which the caller passes 1.
  return SUCCEEDED(stores->CreateFileAssetAccess(path, folder.out())) && SUCCEEDED(stores->NewAsset(asset.out())) &&
         SUCCEEDED(asset->SetFromAssetAccess(folder)) && SUCCEEDED(properties->setCentralAssetLocation(asset)) &&
         SUCCEEDED(properties->setCentralAssetLocationUsage(oldMode == 0   ? 2
                                                            : oldMode == 2 ? 1
                                                                           : 0));
}

}  // namespace

std::unique_ptr<Version4Catalog> Version4Catalog::open(const CXString& path) {
  auto catalog = std::make_unique<Version4Catalog>();
  return db4Open(path, &catalog->file_) ? std::move(catalog) : nullptr;
}

bool Version4Catalog::convertInto(const Target& target, ConversionProgress* progress) {
  const auto& [database, catalog, stores] = target;
  CategoryIDs categories;
  // Categories have to come before records, which look up their new IDs in `categories`. Damaged
  // old data end the chain only when they leave no record to convert; otherwise the steps note a
  // loss and answer true.
  return db4ConvertStatusList(&file_, catalog, progress) && db4ConvertUsers(&file_, database, progress) &&
         db4ConvertCategories(&file_, database, progress, &categories) &&
         db4ConvertRecords(&file_, catalog, stores, categories, progress) &&
         db4ConvertSettings(&file_, catalog, stores, progress);
}

bool db4ConvertStatusList(tDb4File* old, ICatalog* catalog, ConversionProgress* progress) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  CInterfacePtr<IStringListTable> names;
  if (!layout || FAILED(layout->getStringListTable(record_field_uid::kStatus, nullptr, names.out()))) return false;
  const Pack list = db4LoadStatusList(old);
  if (!list) progress->noteLoss();

  // The names are offered in the order of their numbers, which is not always that of the list.
  std::map<int32_t, std::pair<int32_t, CXString>> byNumber;
  // The position in the old list becomes the ID of the name, and STIX only the order in which
  // names are added. Entries with STIX 3 and 1 get IDs 0 and 1, and the one with ID 1 is added
  // first.
  int32_t position = 0;
  for (const PackItem& item : list.view()) {
    if (position >= kMostStatusNames) break;
    const auto number = old_values::number(item.value["STIX"_fcc], old->file.order());
    const auto name = old_values::text(item.value["STAT"_fcc], old->file.order());
    if (number && name && *number >= 0 && *number < kMostStatusNames) {
      byNumber.emplace(*number, std::pair(position, CXString(*name)));
    } else {
      progress->noteLoss();
    }
    // Counted for refused entries too. Otherwise the names after them would get IDs one too low
    // for the records.
    ++position;
  }
  return std::ranges::all_of(byNumber, [&](const auto& entry) {
    const auto& [id, name] = entry.second;
    return setStatusName(names, id, name);
  });
}

bool db4ConvertUsers(tDb4File* old, IDatabase* database, ConversionProgress* progress) {
  const Pack users = db4LoadUsers(old);
  if (!users) progress->noteLoss();
  CInterfacePtr<IPack> list;
  // The list begins with what the new database has. Old users replace its entries from the front;
  // entries beyond the last old user stay.
  if (FAILED(database->getUserPermissions(list.out()))) return false;
  int32_t index = 0;
  for (const PackItem& item : users.view()) {
    CInterfacePtr<IPack> user;
    if (index < packs::count(list)) {
      // An existing entry is taken out, changed and put back, which keeps its other values. It is
      // fetched first, while `index` still means it.
      if (FAILED(list->listGetPack(index, user.out())) || FAILED(list->listDeleteItem(index))) return false;
    } else {
      user = newRecordPack();
    }
    const CXString name = old_values::text(item.value["PUsr"_fcc], old->file.order()).value_or(u"");
    // Missing rights count as 0. convertRights() keeps bits 0 to 2, drops bit 3 and moves bits 4
    // and 5 down by one: 26 is 2 + 8 + 16 and becomes 2 + 8, which is 10.
    const int32_t rights = old_values::number(item.value["PPrm"_fcc], old->file.order()).value_or(0);
    // The count is taken anew after the deletion. With two entries and index 1, one is left, so
    // the user is appended and is at 1 again; with index 0 it is inserted before the other.
    if (!packs::put(user, "User"_fcc, name, "Prms"_fcc, convertRights(rights)) ||
        FAILED(index < packs::count(list) ? list->listInsertPack(index, user) : list->listAppendPack(user))) {
      return false;
    }
    ++index;
  }
  return SUCCEEDED(database->setUserPermissions(list));
}

bool db4ConvertCategories(tDb4File* old, IDatabase* database, ConversionProgress* progress, CategoryIDs* ids) {
  const CategoryRows rows(database);
  if (!rows) return false;
  const auto table = db4LoadCategoryTable(old);
  // An unreadable table does not fail the conversion. `ids` stays empty, which db4ConvertRecords()
  // takes, together with the noted loss, as a sign of damaged page maps.
  if (!table) {
    progress->noteLoss();
    return true;
  }

  progress->begin(OldCatalogText::kConvertingCategories, table->size());
  const auto idOf = [&](int32_t oldID) -> std::optional<int32_t> {
    const auto found = ids->find(oldID);
    if (oldID == kTopLevelCategory) return kTopLevelCategory;
    return found == ids->end() ? std::nullopt : std::optional(found->second);
  };
  size_t converted = 0;
  // Related categories come last, when all that they can stand for is there.
  for (const bool related : {false, true}) {
    const bool finished = table->walk([&](const tDb4CategoryEntry& entry) {
      if (entry.has(db4_category::kRelated) != related) return true;
      const auto parentID = idOf(entry.parentID);
      // For other categories the top level only fills the place, so that the test below passes;
      // putForm() does not use it for them.
      const auto originalID = related ? idOf(entry.originalID) : kTopLevelCategory;
      // Skipped, not failed: the walk goes on. As a skipped category gets no new ID, its kids find
      // no parent and are skipped as well.
      if (!parentID || !originalID || (related && *originalID == kTopLevelCategory)) return true;
      int32_t id = 0;
      if (!rows.add(entry, *parentID, *originalID, &id)) return false;
      (*ids)[entry.id] = id;
      ++converted;
      return progress->advance();
    });
    if (!finished) return false;
  }
  // Also covers categories that walk() did not reach. With 10 in the table and 8 converted, one
  // loss is noted.
  if (converted < table->size()) progress->noteLoss();
  const auto tree = queryInterface<IDBCategoriesPrivate2>(database);
  return tree && SUCCEEDED(tree->rebuildCategoryCache(progress->dialog()));
}

bool db4ConvertSettings(tDb4File* old, ICatalog* catalog, IAssetStoreMgr* stores, ConversionProgress* progress) {
  const Pack settings = db4LoadSettings(old);
  if (!settings) {
    progress->noteLoss();
    return true;
  }
  CInterfacePtr<ICatalogProperties> properties;
  if (FAILED(catalog->getPropertiesObject(properties.out()))) return false;
  const ByteOrder order = old->file.order();
  // Nothing, rather than 0, when the setting is missing. So a stored 0 turns a setting off below,
  // while a missing one leaves the new catalog's value alone.
  const auto number = [&](FourCC key) { return old_values::number(settings.view()[key], order); };
  const auto text = [&](FourCC key) { return CXString(old_values::text(settings.view()[key], order).value_or(u"")); };

  const auto keepDeleted = number("RECV"_fcc);
  const auto restricted = number("UPON"_fcc);
  const auto thumbnailSize = number("THSZ"_fcc);
  const auto uniqueNames = number("UKWN"_fcc);
  const CXString password = text("WRPW"_fcc);
  const CXString name = text("DBNA"_fcc);
  const Pack assetFolder = old_values::pack(settings.view()["COFO"_fcc]);
  // save() comes last and is not reached when a setter fails. An asset folder that can't be found
  // does not break the chain, as setAssetFolder() then only has to set the usage.
  return (!keepDeleted || SUCCEEDED(properties->setKeepDeleted(*keepDeleted != 0))) &&
         (password.isEmpty() || SUCCEEDED(properties->setWriteAccessPassword(password))) &&
         (!restricted || SUCCEEDED(properties->setRestrictedPermissions(*restricted != 0))) &&
         (!thumbnailSize || SUCCEEDED(properties->setNativeThumbnailSize(*thumbnailSize))) &&
         (!uniqueNames || SUCCEEDED(properties->setKeepCategoryNamesUnique(*uniqueNames != 0))) &&
         (name.isEmpty() || SUCCEEDED(properties->setName(name))) &&
         (!assetFolder || setAssetFolder(assetFolder, number("COUS"_fcc).value_or(1), properties, stores)) &&
         SUCCEEDED(properties->save());
}
