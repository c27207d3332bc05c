#include "operations/old_catalogs/version6_catalog.h"

#include <set>
#include <unordered_set>

#include "base/com/registry.h"
#include "base/file/path.h"
#include "base/security/password_hash.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/record_numbers.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/common_fields.h"
#include "operations/old_catalogs/id_map.h"
#include "operations/old_catalogs/old_values.h"
#include "operations/old_catalogs/version6_layout.h"
#include "platform/system/file_system.h"
#include "services/values/asset_xref_field.h"

namespace {

constexpr char16_t kSettingsRecord[] = u"Prefs";
constexpr FourCC kRecordsPart = "StdR"_fcc;

/// A record of the new catalog that is being built from old values.
class NewRecord {
 public:
  NewRecord(const FieldMap& fields, ByteOrder order) : fields_(fields), order_(order) {}

  /// False when the value does not fit its field and was left out. Of those without a field it takes who may do what
  /// with the record, and the notes that tell what people have entered. The others are passed over.
  bool take(const PackItem& item) {
    const auto key = static_cast<int32_t>(item.key);
    if (key == pseudo_field::kPermissions || key == pseudo_field::kTriggers) {
      return isSoundList(item.value) && put(key, item.value);
    }
    if (key == pseudo_field::kAssetNotes) return put(key, item.value);
    const auto found = fields_.find(key);
    if (found == fields_.end()) return true;
    const auto& [id, type] = found->second;
    switch (type) {
      case BaseType::kString:
        return takeText(id, item.value);
      case BaseType::kDate: {
        const auto local = old_values::number(item.value, order_);
        uint32_t utc = 0;
        if (local) oiuConvertDateToUTC(static_cast<uint32_t>(*local), &utc);
        return local && pack_.putLong(id, static_cast<int32_t>(utc));
      }
      case BaseType::kBool:
      case BaseType::kInteger:
        return old_values::number(item.value, order_) && put(id, item.value);
      case BaseType::kStringList:
        return isNumberType(item.value.type()) && put(id, item.value);
      case BaseType::kReal:
        return item.value.data().size() == sizeof(double) && put(id, item.value);
      case BaseType::kInt64:
        return item.value.data().size() <= sizeof(int64_t) && put(id, item.value);
      default:
        return !pack_type::isContainer(item.value.type()) && (!isRelation(id) || isSoundRelation(item.value)) &&
               put(id, item.value);
    }
  }

  bool setCategories(std::vector<int32_t> categories) {
    if (categories.empty()) return true;
    for (int32_t& id : categories) id = byteSwapped(id);
    return pack_.putBytes(static_cast<FourCC>(pseudo_field::kCategories), bytesOf(categories));
  }

  CInterfacePtr<IRecord> finish() const {
    auto record = newRecord();
    return record && SUCCEEDED(record->setValuesPack(newPack(pack_.bytes()))) ? record : nullptr;
  }

 private:
  static bool isNumberType(FourCC type) {
    using namespace pack_type;
    return type == kLong || type == kShort || type == kByte || type == kBool;
  }
  static bool isRelation(int32_t id) {
    return id == record_field_id::kRelatedMasterAssets || id == record_field_id::kRelatedSubAssets;
  }
  /// The new catalog takes no record with a list that it can't read.
  static bool isSoundList(PackView value) {
    const ErrorSilencer quiet;
    const auto list = newPack(value.data());
    return !pack_type::isContainer(value.type()) && list && SUCCEEDED(list->swapByteOrder(false));
  }
  static bool isSoundRelation(PackView value) {
    const ErrorSilencer quiet;
    return CAssetXRefField().setData(value.data());
  }

  bool put(int32_t id, PackView value) { return pack_.put(static_cast<FourCC>(id), value.type(), value.data()); }

  bool takeText(int32_t id, PackView value) {
    const auto text = old_values::text(value, order_);
    return text && pack_.putString(static_cast<FourCC>(id), *text);
  }

  const FieldMap& fields_;
  const ByteOrder order_;
  Pack pack_ = Pack::record();
};

/// Numbers that follow a count, as many as there are.
CIDMap db6LoadRelations(tDb6File* old, ConversionProgress* progress) {
  constexpr size_t kPairSize = 2 * sizeof(int32_t);
  constexpr size_t kHeadSize = 8;
  CIDMap relations;
  const ErrorSilencer mayHaveNone;
  const Pack definition = db6FindNamedRecord(old, tDb6File::kDefinitions, table_name::kRecordCategoryRelations);
  const PagedPart& part = old->part(db6GetFileIndex(definition, "LefF"_fcc));
  if (part.pages.empty()) return relations;
  std::array<uint8_t, kHeadSize> head;
  bool isWhole = old->file.read(part, 0, head);
  const uint64_t room = part.end < kHeadSize ? 0 : (std::min(part.end, old->file.size()) - kHeadSize) / kPairSize;
  const uint64_t expected = loadValue<uint32_t>(head.data(), old->file.order());
  const uint64_t count = std::min(expected, room);
  isWhole = isWhole && count == expected;
  relations.reserve(count);
  std::array<uint8_t, kPairSize> pair;
  for (uint64_t index = 0; index < count; ++index) {
    if (!old->file.read(part, kHeadSize + index * kPairSize, pair)) {
      isWhole = false;
      continue;
    }
    ByteReader reader(pair, old->file.order());
    const int32_t record = reader.i32();
    const int32_t category = reader.i32();
    if (record == 0 || category == 0) isWhole = false;  // Such as where a disk has lost a sector.
    relations.insert(record, category);
  }
  if (!isWhole) progress->noteLoss();
  return relations;
}

/// Copies the definition and the records of a table, which keep their IDs.
class TableConversion {
 public:
  TableConversion(tDb6File* old, IDatabase* database, ConversionProgress* progress)
      : old_(old), database_(database), progress_(progress) {}

  bool db6ConvertTable(const CXString& name, OldCatalogText text) {
    CInterfacePtr<ITable> table;
    const Pack definition = db6FindNamedRecord(old_, tDb6File::kDefinitions, name);
    if (!definition || FAILED(database_->getTable(name, table.out()))) return false;
    FieldMap fields;
    if (!db6ConvertFieldLayout(old_, definition, database_, table, &fields)) return false;
    return copyRecords(old_->part(db6GetFileIndex(definition, kRecordsPart)), fields, table.as<ITable2>(), text);
  }

  /// For the table of the assets, once that of the categories has been converted.
  void assignCategories(CIDMap relations) {
    relations_ = std::move(relations);
    categories_ = std::exchange(converted_, {});
  }

 private:
  bool copyRecords(const PagedPart& part, const FieldMap& fields, const CInterfacePtr<ITable2>& table,
                   OldCatalogText text) {
    PagedFile& file = old_->file;
    const auto expected = file.readRecordCount(part);
    bool isDamaged = !expected;
    progress_->begin(text, expected.value_or(0));
    tDbBlockHeader block;
    while (file.nextBlock(part, &block)) {
      if (block.isDeleted()) continue;
      const Pack old = file.loadBlock(part, block);
      auto id = static_cast<int32_t>(block.key);
      if (!old.view().isRecord() || id <= 0 || !converted_.insert(id).second) {
        isDamaged = true;
        continue;
      }
      if (!copyRecord(old, id, fields, table) || !progress_->advance()) return false;
    }
    if (isDamaged || converted_.size() != expected) progress_->noteLoss();  // More are a sign of damage too.
    if (!useUpNumbers(file.readLastID(part), table)) return false;
    return !converted_.empty() || (!isDamaged && expected == 0) || reportError(OldCatalogError::kDamaged);
  }

  /// Saved collections go on to list records that were deleted, whose numbers no new one must get.
  static bool useUpNumbers(uint32_t last, ITable2* table) {
    constexpr uint32_t kHighestBelieved = INT32_MAX / 2;  // A damaged one could leave no numbers for new records.
    const auto numbers = queryInterface<IRecordNumbers>(table);
    int32_t present = 0;
    return last > kHighestBelieved ||
           (numbers && SUCCEEDED(numbers->continueBehind(static_cast<int32_t>(last), &present)));
  }

  bool copyRecord(PackView old, int32_t id, const FieldMap& fields, ITable2* table) {
    NewRecord record(fields, old_->file.order());
    for (const PackItem& item : old) {
      if (!record.take(item)) progress_->noteLoss();
    }
    std::vector<int32_t> categories = relations_.collect(id);
    std::erase_if(categories, [&](int32_t category) { return !categories_.contains(category); });
    const auto values = record.setCategories(std::move(categories)) ? record.finish() : nullptr;
    return values && SUCCEEDED(table->addRecordWithId(values, /*useGivenID=*/true, &id));
  }

  tDb6File* const old_;
  IDatabase* const database_;
  ConversionProgress* const progress_;
  CIDMap relations_;
  std::unordered_set<int32_t> categories_;
  std::unordered_set<int32_t> converted_;
};

/// All but the password and the way of saving, which come last.
bool convertSettings(PackView settings, IDatabase* database) {
  const PackView own = settings["CtPp"_fcc];
  Pack properties = Pack::copyOf(own.isRecord() ? own : settings);
  // A copy has no mirror.
  if (!properties.remove(catalog_property::kMirroring) || !properties.remove(catalog_property::kStatistics) ||
      FAILED(database->setCatalogProperties(newPack(properties.bytes())))) {
    return false;
  }
  const auto name = old_values::text(settings["DBNA"_fcc], ByteOrder::kNative);
  return !name || name->empty() || SUCCEEDED(database->setCatalogName(*name));
}

bool convertProtection(PackView settings, IDatabase* database) {
  const CXString password = settings.getString("Pass"_fcc).value_or(u"");
  const bool savesAtOnce = settings.getLong("FlIm"_fcc).value_or(0) != 0;
  const auto takeOver = [&] {
    // Catalogs that this generation of the program has changed hold a hash.
    return SUCCEEDED(isPasswordHash(password) ? queryInterface<IDBMisc>(database)->takeOverPassword(password)
                                              : database->setWriteAccessPassword(password));
  };
  return (password.isEmpty() || takeOver()) &&
         (!savesAtOnce || SUCCEEDED(queryInterface<IQorDBSettings>(database)->setSaveMode(true)));
}

/// The present program may have changed the file, and a crash have left its last changes in a journal beside it. Any
/// opening brings these into the file. One that is in use has them soon after each change.
void foldInJournal(const CXString& path) {
  const ErrorSilencer theFileHasTheOthers;
  const std::string file = nativePath(path);
  if (!db6IsCatalog(path) || platform::isMissing(platform::realPath(file).value_or(file) + "-journal")) return;
  const auto engine = createInstance<IQorDB>(CLSID_QorDatabase);
  if (engine && SUCCEEDED(engine->setReadOnly()) && SUCCEEDED(engine->open(newFileRef(path)))) {
    engine.as<IDatabase>()->closeCatalog();
  }
}

}  // namespace

std::unique_ptr<Version6Catalog> Version6Catalog::open(const CXString& path) {
  foldInJournal(path);
  auto catalog = std::make_unique<Version6Catalog>();
  return db6Open(path, &catalog->file_) ? std::move(catalog) : nullptr;
}

bool Version6Catalog::convertInto(const Target& target, ConversionProgress* progress) {
  IDatabase* const database = target.database;
  const Pack settings = db6FindNamedRecord(&file_, tDb6File::kSettings, kSettingsRecord);
  if (!settings || !convertSettings(settings, database)) return false;

  TableConversion tables(&file_, database, progress);
  const auto tree = queryInterface<IDBCategoriesPrivate2>(database);
  if (!tables.db6ConvertTable(table_name::kCategories, OldCatalogText::kConvertingCategories) || !tree ||
      FAILED(tree->rebuildCategoryCache(progress->dialog()))) {
    return false;
  }
  tables.assignCategories(db6LoadRelations(&file_, progress));
  return tables.db6ConvertTable(table_name::kAssetRecords, OldCatalogText::kConvertingRecords) &&
         convertProtection(settings, database);
}

bool Version6Catalog::hasUsersAndRoles() {
  const ErrorSilencer aDamagedFileHasNone;
  const auto fieldsOf = [&](std::u16string_view table) {
    std::map<GUID, int32_t> ids;
    const Pack definition = db6FindNamedRecord(&file_, tDb6File::kDefinitions, table);
    for (const PackItem& field : definition.view()["Flis"_fcc]) {
      const auto uid = field.value.getGUID("GlID"_fcc);
      if (uid) ids[*uid] = field.value.getLong("FiID"_fcc).value_or(0);
    }
    return std::pair(std::move(ids), db6GetFileIndex(definition, kRecordsPart));
  };
  const auto [recordFields, recordsPart] = fieldsOf(table_name::kAssetRecords);
  if (!recordFields.contains("53C7A211-DAC4-11D6-B6BE-0050BAEBA6C7"_guid) ||
      !recordFields.contains("24B7790B-6646-4CFE-9FEB-5879FD1B8DA4"_guid)) {
    return false;
  }

  auto [categoryFields, part] = fieldsOf(table_name::kCategories);
  std::set<std::u16string> missing = {u"$Roles", u"$Configuration"};
  tDbBlockHeader block;
  while (!missing.empty() && file_.file.nextBlock(file_.part(part), &block)) {
    const Pack category = block.isDeleted() ? Pack() : file_.file.loadBlock(file_.part(part), block);
    const auto valueOf = [&](const GUID& field) { return category.view()[static_cast<FourCC>(categoryFields[field])]; };
    if (valueOf(category_field_uid::kParentID).as<int32_t>().value_or(kTopLevelCategory) != kTopLevelCategory) continue;
    missing.erase(old_values::text(valueOf(category_field_uid::kName), file_.file.order()).value_or(u""));
  }
  return missing.empty();
}
