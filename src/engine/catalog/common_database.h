// One local catalog file while it is open: the owner of its container, settings, tables and category tree.
//
// Safe to call from any thread, except that opening or creating comes before any other use. Readers hold the shared
// lock and writers the exclusive one; both nest, and the outermost exclusive release saves. Every other lock of the
// engine is taken inside these. The last release closes the catalog.
#pragma once

#include <chrono>
#include <memory>
#include <thread>

#include "base/util/scope_guard.h"
#include "engine/catalog/catalog_categories.h"
#include "engine/catalog/catalog_mirroring.h"
#include "engine/catalog/common_db_misc_table.h"
#include "engine/catalog/database_update_source.h"
#include "engine/layout/default_layout_link.h"
#include "engine/storage/master/master_table.h"
#include "engine/storage/physical_file.h"
#include "engine/storage/temp_file.h"
#include "engine/tables/table_list.h"
#include "interfaces/database/broken_off_file.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_mirroring.h"
#include "interfaces/database/db_triggers.h"
#include "interfaces/database/object_permissions.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/related_categories.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/values/progress.h"
#include "platform/system/file_system.h"

class CTriggerList;

namespace layout {
struct Table;
}

/// Queries for IMasterTable to IMasterTable4 are answered by the master table itself.
class CCommonDatabase final
    : public ComObject<IDatabase, IQorDB, IDatabasePrivate, IEnterpriseDatabase, IGroups, IPersistence, IUpdateSource,
                       IDBCategories, IDBCategories2, IDBCategories3, IDBCategoriesPrivate, IDBCategoriesPrivate2,
                       IObjectPermissions, IDatabaseTriggers, IDBMisc, IQorDBSettings, IDirectDatabase,
                       IDatabaseStatistics, IDBRebuild, IDBMirroring2, IRelatedCategories, IBrokenOffFile>,
      private TableCatalog,
      private CDefaultLayoutLink {
 public:
  CCommonDatabase();

  // ---- For tables, queries and collections
  bool lockShared();
  bool tryLockShared();
  bool unlockShared();
  bool lockExclusive();
  bool unlockExclusive();

  /// Runs `work`, which answers bool, under the lock and with the catalog usable.
  template <class Work>
  bool reading(Work&& work) {
    return checkUsable() && lockShared() &&
           finish([&] { return checkUsable() && work(); }, &CCommonDatabase::unlockShared);
  }
  template <class Work>
  bool writing(Work&& work) {
    return checkUsable() && lockExclusive() &&
           finish([&] { return checkUsable() && work(); }, &CCommonDatabase::unlockExclusive);
  }

  /// Error 8038 when the catalog is closed.
  bool checkOpen() const;
  /// The same, and 2006 (writable) or 8054 and 8059 (usable) while another thread repairs or compacts it.
  bool checkWritable() const;
  bool checkUsable() const;
  /// Error 2006 when the catalog is read-only.
  bool checkNotReadOnly() const;
  /// Whether the calling thread's user holds a right in this catalog, or on that category. Error 3006 when not.
  bool checkPermission(const CXString& permission, int32_t categoryID = kTopLevelCategory);

  /// These report nothing, and also answer when the catalog is closed.
  bool isReadOnly() const;
  bool isMirrored() const { return mirroring_.activeID().has_value(); }
  CXString name() const { return miscTable_->getCatalogName(); }
  int32_t formatVersion() const { return formatVersion_; }
  int64_t getMaxCatalogSize() const;
  bool markDamaged(bool storage = true, bool categories = false);

  CPhysicalFile* container() const { return container_; }
  CTempFile& tempFile() { return tempFile_; }
  CatalogCategories& categories() { return categories_; }
  CDBMasterTable& masterTable() const { return *masterTable_; }
  CCommonDBMiscTable& miscTable() const { return *miscTable_; }
  CTableList& tables() const { return *tables_; }
  std::vector<CInterfacePtr<ITablePrivate>> allTables() const;

  /// Tells the listeners.
  template <class Event, class... Arguments>
  bool announce(Event event, const Arguments&... arguments) {
    return updateSource_.load()->broadcast(event, arguments...);
  }

  /// For tests and tools: the format of the catalog that this object is going to create.
  void setFormatForCreation(const ContainerFormat& format) { creationFormat_ = format; }

  // ---- IDatabase
  HRESULT isReadOnly(bool* readOnly) override;
  HRESULT queryDamaged(bool* damaged) override;
  HRESULT getContainerMark(bool* marked) override;
  HRESULT hasWriteAccessPassword(bool* present) override;
  HRESULT getWriteAccessPassword(CXString* stored) override;
  HRESULT setWriteAccessPassword(const CXString& password) override;
  HRESULT removeWriteAccessPassword() override;
  HRESULT getCatalogName(CXString* name) override;
  HRESULT setCatalogName(const CXString& name) override;
  HRESULT getFilePath(CXString* path) override;
  HRESULT getFileRef(IFileRef** file, bool* known) override;
  HRESULT getCatalogProperties(IPack** properties) override;
  HRESULT setCatalogProperties(IPack* properties) override;
  HRESULT hasPropertiesDialog(bool* present) override;
  HRESULT showPropertiesDialog(intptr_t owner) override;
  HRESULT createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) override;
  HRESULT createCollection(IQuery* query, ICollection** collection) override;
  HRESULT getTable(const CXString& name, ITable** table) override;
  HRESULT getStringListTable(const CXString& name, IStringListTable** table) override;
  HRESULT getIDPairTable(const CXString& name, IIDPairTable** table) override;
  HRESULT getUserPermissions(IPack** permissions) override;
  HRESULT setUserPermissions(IPack* permissions) override;
  HRESULT getCategoryCacheRecord(IPack** cache) override;
  HRESULT putCategoryCacheRecord(IPack* cache) override;
  HRESULT createTable(const CXString& name, ITable** table) override;
  HRESULT createTableKind1(const CXString& name, ITable** table) override;
  HRESULT createStringListTable(const CXString& name, IStringListTable** table) override;
  HRESULT createIDPairTable(const CXString& name, IIDPairTable** table) override;
  HRESULT deleteTable(const CXString& name) override;
  HRESULT makeUniqueTableName(const CXString& wanted, CXString* name) override;
  HRESULT canCompact(bool* possible) override;
  HRESULT compact(IProgress* progress) override;
  HRESULT canRepair(bool* possible) override;
  HRESULT canRebuild(bool* possible) override;
  HRESULT repairCatalog(IProgress* progress) override;
  HRESULT repairCatalogLocally(IProgress* progress) override;
  HRESULT canBackup(bool* possible) override;
  HRESULT backupTo(const CXString& path, IPack* options, IProgress* progress) override;
  HRESULT closeCatalog() override;
  HRESULT storeAsDefaultLayout() override;
  HRESULT reloadDefaultLayout() override;
  HRESULT processIdle(bool* moreWork) override { return processIdleAt(std::chrono::steady_clock::now(), moreWork); }
  HRESULT processIdleAt(std::chrono::steady_clock::time_point now, bool* moreWork);
  HRESULT queryWritable(bool* accessible) override;

  // ---- IQorDB, IDBMisc
  HRESULT open(IFileRef* file) override;
  HRESULT convert(IFileRef* backup, IFileRef* target, IProgress* progress, bool* cancelled) override;
  HRESULT createWithLayout(IDatabasePrivate* layout, IFileRef* target) override;
  HRESULT copyFrom(IDatabase* source, IFileRef* target, IProgress* progress, bool* cancelled) override;
  HRESULT writeMinimalBackup(IFileRef* target, IProgress* progress) override;
  HRESULT writeFullBackup(IFileRef* target, IProgress* progress) override;
  HRESULT copyFileTo(const CXString& path) override;
  HRESULT getFileRef(IFileRef** file) override;
  HRESULT getFileKind(IFileRef* file, CatalogFileKind* kind) override;
  HRESULT setReadOnly() override;
  HRESULT saveAtOnce() override;
  HRESULT saveWhenClosed() override { return container_->suspendCommit(); }
  HRESULT commitForShutdown() override;
  HRESULT hasTroubleSaving(bool* trouble) override;
  HRESULT isBrokenOff(bool* brokenOff) override;
  HRESULT isOverwritten(bool* overwritten) override;
  HRESULT getFormatVersion(int32_t* version, int32_t* minorVersion) override;
  HRESULT getSortLanguages(std::vector<uint8_t>* languages) override;
  HRESULT markDamagedFromContainer() override;
  HRESULT openKindOne(IFileRef* file) override;
  HRESULT takeOverPassword(const CXString& stored) override;

  // ---- IDatabasePrivate, IEnterpriseDatabase, IGroups, IPersistence, IUpdateSource
  HRESULT getTableCount(int32_t* count) override;
  HRESULT getTableAt(int32_t index, ITablePrivate** table) override;
  HRESULT createRelation(const CXString& name, const CXString& leftTable, const CXString& rightTable) override;
  HRESULT countRelations(int32_t* count) override;
  HRESULT getRelationAt(int32_t index, CXString* name, CXString* leftTable, CXString* rightTable) override;
  HRESULT getCommandsClassID(CLSID* id) override;
  HRESULT getPropertiesDialogClassIDs(CLSID* server, CLSID* client) override;
  HRESULT createCollection(IQuery* query, bool unfiltered, IQuery* permissionQuery, ICollection** collection) override;
  HRESULT exportCollectionCategories(ICollection* collection, IPack** tree) override;
  HRESULT getGroups(IPack** groups) override;
  HRESULT setGroups(IPack* groups) override;
  HRESULT getClassID(CLSID* id) override;
  HRESULT saveLocation(IPack** location) override;
  HRESULT loadLocation(IPack* location) override;
  HRESULT isSameLocation(IPack* location, bool* same) override;
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  // ---- The category interfaces
  HRESULT exportCategories(IPack** tree) override;
  HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) override;
  HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) override;
  HRESULT createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID, const CXString& name,
                                 int32_t* id) override;
  HRESULT createFolderCategory(int32_t parentID, const CXString& path, const CXString& name, int32_t* id) override;
  HRESULT createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) override;
  HRESULT deleteCategory(int32_t id) override;
  HRESULT moveCategory(int32_t id, int32_t parentID) override;
  HRESULT makeOrdinaryCategory(int32_t id) override;
  HRESULT makeRelatedCategory(int32_t id, int32_t originalID) override;
  HRESULT makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) override;
  HRESULT makeFolderCategory(int32_t id, const CXString& path) override;
  HRESULT makeURICategory(int32_t id, const CXString& uri) override;
  HRESULT renameCategory(int32_t id, const CXString& name) override;
  HRESULT makeMasterCategory(int32_t id) override;
  HRESULT findQueryCategories(IQuery* query, int32_t flags, Handle* ids) override;
  HRESULT addCategoryAncestors(int32_t id, Handle ids) override;
  HRESULT addCategoryDescendants(int32_t id, AliasMode mode, Handle ids) override;
  HRESULT getRelatedOriginal(int32_t id, int32_t* originalID) override;
  HRESULT rebuildCategoryCache() override;
  HRESULT rebuildCategoryCache(IProgress* progress) override;
  HRESULT announceCategoryTreeReset() override;
  HRESULT collectSubtreeBottomUp(int32_t id, IUnsortedIDList* ids) override;
  HRESULT collectSubtreeTopDown(int32_t id, IUnsortedIDList* ids) override;
  HRESULT getCategoryInfo(int32_t id, int32_t* parentID, uint32_t* flags, int32_t* originalID, CXString* name) override;
  HRESULT getRelatedCategories(std::span<const int32_t> categories, std::vector<int32_t>* related) override;

  // ---- IObjectPermissions, IDatabaseTriggers
  HRESULT getObjectPermissions(int32_t key, CPermissions* permissions) override;
  HRESULT setObjectPermissions(int32_t key, CPermissions* permissions) override;
  HRESULT installTrigger(CatalogTriggerKind kind, IPack* trigger, int32_t* key) override;
  HRESULT removeTrigger(CatalogTriggerKind kind, IPack* trigger) override;
  HRESULT removeTriggerByKey(CatalogTriggerKind kind, int32_t key) override;
  HRESULT getTriggers(CatalogTriggerKind kind, IPack** triggers) override;
  HRESULT getAllTriggers(CatalogTriggerKind kind, IPack** triggers) override;
  HRESULT saveTrigger(CatalogTriggerKind kind, int32_t key, IPack* trigger) override;

  // ---- IQorDBSettings, IDirectDatabase, IDatabaseStatistics
  HRESULT getMemoryFigures(int32_t* usedInTotal, int32_t* usedByCatalog, int32_t* recommended,
                           int32_t* required) override;
  HRESULT getDiskFigures(int32_t* reclaimable, int32_t* freeOnDisk) override;
  HRESULT getSaveMode(bool* atOnce) override;
  HRESULT setSaveMode(bool atOnce) override;
  HRESULT getDeletedRecordCount(int32_t* count) override;
  HRESULT getSerial(int32_t* serial) override;
  HRESULT getStatistics(IPack** statistics) override;

  // ---- IDBRebuild, IDBMirroring2
  HRESULT beginRebuildPhase(MirrorEntryKind phase, const CXString& table, int32_t count) override;
  HRESULT addRebuildRecord(int32_t id, IPack* data) override;
  HRESULT putRebuildData(const CXString& name, IPack* entry) override;
  HRESULT endRebuildPhase() override;
  HRESULT isMirrorResetPending(bool* pending) override;
  HRESULT resetMirrorSettings() override;
  HRESULT beginMirrorReload() override;
  HRESULT endMirrorReload() override;
  HRESULT applyAddedRecord(const CXString& table, int32_t id, IPack* data) override;
  HRESULT applySettings(MirrorEntryKind kind, const CXString& name, IPack* entry) override;
  HRESULT applyChangedRecord(const CXString& table, int32_t id, IPack* data) override;
  HRESULT applyStructureChange(MirrorEntryKind kind, const CXString& name, IPack* entry) override;
  HRESULT applyDeletedRecord(const CXString& table, int32_t id) override;
  HRESULT applyTableDeletion(MirrorEntryKind kind, const CXString& table) override;
  HRESULT getRecordCount(const CXString& table, int32_t* count) override;
  HRESULT getSettingsCount(MirrorEntryKind kind, int32_t* count) override;
  HRESULT readRecordAt(const CXString& table, int32_t position, int32_t* id, IPack** data) override;
  HRESULT readSettingsAt(MirrorEntryKind kind, int32_t index, IPack** entry) override;

 private:
  enum class State { kNew, kOpen, kRepairing, kCompacting, kClosed };
  enum class CopyMode { kCopy, kConversion };
  struct RepairSwitches;

  ~CCommonDatabase() override;
  void finalRelease() override;
  HRESULT forwardQuery(const IID& iid, void** object) override;
  /// Runs `work`, which answers bool, under a lock that the caller has taken, and gives that back.
  template <class Work>
  bool finish(Work&& work, bool (CCommonDatabase::*unlock)()) {
    ScopeGuard unlockAfterException([&] { (this->*unlock)(); });
    const bool worked = work();
    unlockAfterException.dismiss();
    return (this->*unlock)() && worked;
  }
  /// `writing`, for a change of a catalog that is not read-only.
  template <class Work>
  bool changing(Work&& work) {
    return writing([&] { return checkNotReadOnly() && mirroring_.prepareChange() && work(); });
  }
  State stateForCaller() const;
  bool checkNew() const;

  // TableCatalog
  IDatabase* asDatabase() override { return this; }
  IUpdateSource* asUpdateSource() override { return this; }
  CXString nameForPermissions() override { return name(); }
  bool acceptsChanges() override { return stateForCaller() == State::kOpen && !isReadOnly(); }
  std::optional<GUID> activeMirroringID() override { return mirroring_.activeID(); }
  bool prepareMirroring(std::optional<GUID>* id) override {
    const bool prepared = mirroring_.prepareChange();
    *id = mirroring_.activeID();
    return prepared;
  }
  bool markCatalogDamaged() override { return markDamaged(); }
  int32_t assignedCategory(int32_t id) override { return categories_.tree().getAssigned(id); }
  bool hasAllCategories() override { return categories_.isLoaded(); }

  // Opening, creating and closing
  bool openContainer(IFileRef* file, ContainerKind kind);
  void makeStores(ContainerKind kind);
  bool createStructure();
  bool applyStoredSettings();
  /// False when the catalog has to be opened again.
  bool updateToThisVersion();
  bool hasNewFile();
  /// For a catalog that an older version has made.
  bool completeTextIndexes();
  bool recordsAgreeWithIndexes() const;
  bool applySaveMode();
  bool createFile(const CXString& path, const ContainerFormat& format);
  bool createInPlaceOf(IFileRef* target, const std::function<bool(CCommonDatabase& draft)>& fill);
  bool closeContents();
  bool wipe();

  // Tables and copying
  template <class Interface>
  HRESULT getTableAs(const CXString& name, Interface** table);
  template <class Interface>
  HRESULT createTableAs(const CXString& name, TableKind kind, Interface** table);
  bool createTableOfKind(const CXString& name, TableKind kind);
  bool addTable(const CXString& name, PackView definition);
  bool isObsoleteTable(const CXString& name) const;
  bool copyTable(ITablePrivate* source);
  bool copyCatalogContents(IDatabasePrivate* source);
  bool copyRecordsFrom(IDatabasePrivate* source, IProgress* progress, bool* cancelled);
  bool copySettingsFrom(IDatabase* source, CopyMode mode);
  bool copyCatalog(IDatabase* source, IFileRef* target, CopyMode mode, IProgress* progress, bool* cancelled);

  // Repair and mirroring
  bool maintain(State state, const std::function<bool()>& work);
  bool repair(IProgress* progress, bool mirrorAllowed);
  bool repairLocally(const RepairSwitches& switches, IProgress* progress, bool* cancelled);
  bool repairTables(const RepairSwitches& switches, IProgress* progress, bool* cancelled);
  /// Leaves the file as the repair found it. The catalog takes no more changes until it is opened again.
  void giveUpRepair();
  bool restoreDefinitions();
  bool restoreSettings();
  bool makeListedFiles();
  /// The record file of a table whose definition is lost.
  std::optional<int32_t> findUnlistedRecords(const layout::Table& table);
  bool restoreBuiltInTable(const layout::Table& table);
  bool createStringList(const CXString& name);
  bool loadMissingTables();
  bool checkStringListFields();
  bool rebuildFromMirror(const MirrorSettings& settings, IProgress* progress);
  bool takeOverContent(CCommonDatabase& rebuilt);
  bool applying(const std::function<bool()>& work);
  static CInterfacePtr<IRecord> recordOfValues(IPack* values);
  bool changesTree(const CXString& table) const;
  bool beginCategoryChange(const CXString& table);
  bool addMirroredTable(const CXString& name, IPack* definition);
  bool applyMirroredPreferences(IPack* record);
  bool writeSettingsRecord(const CXString& name, IPack* record);

  // Triggers
  bool checkUserPermission(const CXString& permission);
  bool changeTriggers(CatalogTriggerKind kind, const std::function<bool(CTriggerList& list, bool* changed)>& edit);

  const int32_t serial_;
  std::atomic<State> state_ = State::kNew;
  std::atomic<std::thread::id> maintainer_;  ///< The thread that repairs or compacts, to which all stays usable.
  std::atomic<bool> forcedReadOnly_ = false;
  std::atomic<bool> damaged_ = false;
  std::atomic<bool> categoriesDamaged_ = false;
  /// The state in which `isOverwritten` has last found it to be the open one.
  std::optional<platform::FileStatus> ownFile_;
  std::atomic<std::chrono::steady_clock::time_point> lastCategorySave_ = std::chrono::steady_clock::now();
  ContainerFormat creationFormat_;
  int32_t formatVersion_ = 0;

  // Never null, and replaced only before the catalog is open.
  CInterfacePtr<CPhysicalFile> container_;
  CTempFile tempFile_;
  CInterfacePtr<CDBMasterTable> masterTable_;
  std::unique_ptr<CCommonDBMiscTable> miscTable_;
  std::unique_ptr<CTableList> tables_;
  /// Closing lets go of the listeners by putting a new source here.
  std::atomic<std::shared_ptr<CDatabaseUpdateSource>> updateSource_ = std::make_shared<CDatabaseUpdateSource>();
  CatalogCategories categories_{*this};
  CatalogMirroring mirroring_{*this};

  std::atomic<std::thread::id> mirrorWriter_;  ///< The thread that may write into a mirror copy.
  bool closing_ = false;
  std::atomic<bool> savesAtOnce_ = false;  ///< Whatever is stored.
  std::atomic<bool> reloadingFromMirror_ = false;
  MirrorEntryKind rebuildPhase_ = MirrorEntryKind::kNone;
  CInterfacePtr<ITablePrivate> rebuildTable_;
  CInterfacePtr<IProgress> rebuildProgress_;
};

/// The name under which the class is registered.
using CQorDatabase = CCommonDatabase;
