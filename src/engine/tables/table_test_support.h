// The tables of a real container, under the least of a catalog, and what their tests need around them.
#pragma once

#include <gmock/gmock.h>

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "engine/storage/physical_file.h"
#include "engine/storage/temp_file.h"
#include "engine/tables/qor_table.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/values/progress.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

namespace table_testing {

using IDs = std::vector<int32_t>;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

inline constexpr int32_t kName = 1;
inline constexpr int32_t kSize = 2;
inline constexpr int32_t kDate = 3;
inline constexpr int32_t kFlag = 4;
inline constexpr int32_t kNotes = 5;

class IdleSource final : public ComObject<IUpdateSource> {
 public:
  HRESULT addListener(const IID& iid, IUnknown* listener) override {
    return toResult(source.addListener(iid, listener));
  }
  HRESULT removeListener(IUnknown* listener) override { return toResult(source.removeListener(listener)); }

  CAbstractUpdateSource source{INotifyIdle::kIID};
};

/// Has the three tables of every catalog, without fields.
class BareCatalog final : public TableCatalog {
 public:
  explicit BareCatalog(uint16_t version = kCurrentFormatVersion) {
    EXPECT_OK(file->createPath(folder_ / "catalog", {.version = version}));
    EXPECT_TRUE(master->records().create());
    tables.emplace(file, master, *this, tempFile);
    addTable(table_name::kCategories, TableKind::kRecordsWithFieldProperties);
    addTable(table_name::kAssetRecords, TableKind::kRecordsWithFieldProperties);
    if (version == kCurrentFormatVersion) return;
    addTable(table_name::kRecordCategoryRelations, TableKind::kRelation);
    master->defineRelation({table_name::kRecordCategoryRelations, table_name::kAssetRecords, table_name::kCategories});
  }
  ~BareCatalog() { tables.reset(); }

  void addTable(const CXString& name, TableKind kind) {
    EXPECT_TRUE(master->createTable(name));
    EXPECT_OK(master->writeTableKind(name, kind));
    int32_t version = 0;
    file->getFormatVersion(&version, nullptr);
    if (name == table_name::kAssetRecords && version == kCurrentFormatVersion) {
      master->setIndexKind(name, pseudo_field::kCategories, index_bits::kWholeValue);
    }
    EXPECT_TRUE(tables->addTable(name, nullptr));
  }

  /// Afterwards `damaged` tells only what the file itself says.
  void reopen(const std::function<void(std::string& bytes)>& tamper = nullptr) {
    tables.reset();
    EXPECT_OK(file->close(false));
    if (tamper) {
      std::string bytes = folder_.read("catalog");
      tamper(bytes);
      folder_.write("catalog", bytes);
    }
    file = makeObject<CPhysicalFile>();
    master = makeObject<CDBMasterTable>(file);
    damaged = false;
    EXPECT_OK(file->openPath(folder_ / "catalog", &damaged));
    EXPECT_TRUE(master->records().open(&damaged));
    EXPECT_TRUE(tables.emplace(file, master, *this, tempFile).loadAll(&damaged));
  }

  CQorTable& recordTable(const CXString& name) { return static_cast<CQorTable&>(*tables->tableAs<ITable>(name)); }
  CQorTable& assets() { return recordTable(table_name::kAssetRecords); }
  CQorTable& categories() { return recordTable(table_name::kCategories); }
  CInterfacePtr<IIDPairTable> relations() {
    return tables->tableAs<IIDPairTable>(table_name::kRecordCategoryRelations);
  }

  /// Name, size, date and flag are indexed; the notes are not.
  void addAssetFields() {
    const std::pair<int32_t, BaseType> fields[] = {{kName, BaseType::kString},
                                                   {kSize, BaseType::kInteger},
                                                   {kDate, BaseType::kDate},
                                                   {kFlag, BaseType::kBool},
                                                   {kNotes, BaseType::kString}};
    for (const auto& [field, type] : fields) {
      EXPECT_OK(assets().addField(field, CXString(field), {type, {}}));
      EXPECT_OK(assets().setFieldIndexKind(field, field == kNotes ? 0 : index_bits::kWholeValue));
      EXPECT_OK(assets().buildFieldIndex(field, true, nullptr, false));
    }
  }

  IDatabase* asDatabase() override { return nullptr; }
  IUpdateSource* asUpdateSource() override { return idle; }
  CXString nameForPermissions() override { return u"Test"; }
  bool acceptsChanges() override { return true; }
  std::optional<GUID> activeMirroringID() override { return mirroringID; }
  bool prepareMirroring(std::optional<GUID>* id) override {
    *id = mirroringID;
    return true;
  }
  bool markCatalogDamaged() override { return damaged = true; }
  int32_t assignedCategory(int32_t id) override { return id; }
  bool hasAllCategories() override { return false; }

 private:
  TempFolder folder_;

 public:
  CInterfacePtr<CPhysicalFile> file = makeObject<CPhysicalFile>();
  CInterfacePtr<CDBMasterTable> master = makeObject<CDBMasterTable>(file);
  CInterfacePtr<IdleSource> idle = makeObject<IdleSource>();
  CTempFile tempFile;
  std::optional<CTableList> tables;
  std::optional<GUID> mirroringID;
  bool damaged = false;
};

/// A record of pairs of field and value.
template <class... Items>
CInterfacePtr<IRecord> record(const Items&... items) {
  const auto made = newRecord();
  if constexpr (sizeof...(items) > 0) made->setValuesPack(packs::record(items...));
  return made;
}

inline CInterfacePtr<IRecord> inCategories(const IDs& categories, CInterfacePtr<IRecord> values = record()) {
  WriteRecordIDListField(values, categories);
  return values;
}

inline CInterfacePtr<IRecord> without(int32_t field) {
  const auto made = newRecord();
  made->setUndefined(field);
  return made;
}

inline int32_t add(CQorTable& table, IRecord* values) {
  int32_t id = 0;
  EXPECT_OK(table.addRecord(values, &id));
  return id;
}

inline CInterfacePtr<IRecord> load(CQorTable& table, int32_t id, IIDList* fields = nullptr) {
  CInterfacePtr<IRecord> loaded;
  EXPECT_OK(table.getRecord(id, fields, loaded.out()));
  return loaded ? loaded : record();
}

template <class T>
std::optional<T> valueOf(IRecord* values, int32_t field) {
  CInterfacePtr<IPack> pack;
  values->getValuesPack(pack.out());
  return packs::find<T>(pack, field);
}

inline IDs idsOf(IIDList* list) { return id_lists::read(list).value(); }

/// The records of an index, in its order.
inline IDs idsOf(ISortedIndex* index) {
  int32_t count = 0;
  EXPECT_OK(index->count(&count));
  IDs ids(count);
  EXPECT_OK(index->readRecordIds(0, &count, ids.data()));
  return ids;
}

inline IDs sortedBy(CQorTable& table, int32_t field) {
  CInterfacePtr<ISortedIndex> index;
  EXPECT_OK(table.getFieldIndex(field, index.out()));
  return index ? idsOf(index) : IDs();
}

inline IDs allIDs(CQorTable& table) { return idsOf(static_cast<IIDList*>(&table)); }

}  // namespace table_testing
