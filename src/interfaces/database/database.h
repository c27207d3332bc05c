// An open catalog, local or served. Safe to call from any thread. A `progress` may be null.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct ICollection;
struct IFileRef;
struct IIDList;
struct IIDPairTable;
struct IPack;
struct IProgress;
struct IQuery;
struct IRecordBrowser;
struct IStringListTable;
struct ITable;
struct ITablePrivate;

struct IDatabase : IUnknown {
  static constexpr IID kIID = "44594660-4172-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT isReadOnly(bool* readOnly) = 0;
  /// Also answers when the catalog is closed.
  virtual HRESULT queryDamaged(bool* damaged) = 0;
  /// Whether the file is marked as needing repair.
  virtual HRESULT getContainerMark(bool* marked) = 0;

  virtual HRESULT hasWriteAccessPassword(bool* present) = 0;
  /// The stored form, for `passwordMatches` (base/security/password_hash.h); empty without a password.
  virtual HRESULT getWriteAccessPassword(CXString* stored) = 0;
  /// Takes the password as it was typed.
  virtual HRESULT setWriteAccessPassword(const CXString& password) = 0;
  virtual HRESULT removeWriteAccessPassword() = 0;

  virtual HRESULT getCatalogName(CXString* name) = 0;
  virtual HRESULT setCatalogName(const CXString& name) = 0;
  virtual HRESULT getFilePath(CXString* path) = 0;
  /// `known` may be null.
  virtual HRESULT getFileRef(IFileRef** file, bool* known) = 0;
  /// A copy. The keys are in catalog_properties.h.
  virtual HRESULT getCatalogProperties(IPack** properties) = 0;
  virtual HRESULT setCatalogProperties(IPack* properties) = 0;
  virtual HRESULT hasPropertiesDialog(bool* present) = 0;
  /// Main thread only. `owner` is the dialog's parent window, or 0.
  virtual HRESULT showPropertiesDialog(intptr_t owner) = 0;

  /// The query names the table.
  virtual HRESULT createRecordBrowser(IQuery* query, IIDList* fieldIDs, IRecordBrowser** browser) = 0;
  virtual HRESULT createCollection(IQuery* query, ICollection** collection) = 0;
  virtual HRESULT getTable(const CXString& name, ITable** table) = 0;
  virtual HRESULT getStringListTable(const CXString& name, IStringListTable** table) = 0;
  virtual HRESULT getIDPairTable(const CXString& name, IIDPairTable** table) = 0;

  virtual HRESULT getUserPermissions(IPack** permissions) = 0;
  virtual HRESULT setUserPermissions(IPack* permissions) = 0;
  /// The stored form of the category tree; an empty record when there is none.
  virtual HRESULT getCategoryCacheRecord(IPack** cache) = 0;
  virtual HRESULT putCategoryCacheRecord(IPack* cache) = 0;

  virtual HRESULT createTable(const CXString& name, ITable** table) = 0;
  /// A record table whose fields have GUIDs, display names and properties.
  virtual HRESULT createTableKind1(const CXString& name, ITable** table) = 0;
  virtual HRESULT createStringListTable(const CXString& name, IStringListTable** table) = 0;
  virtual HRESULT createIDPairTable(const CXString& name, IIDPairTable** table) = 0;
  virtual HRESULT deleteTable(const CXString& name) = 0;
  virtual HRESULT makeUniqueTableName(const CXString& wanted, CXString* name) = 0;

  virtual HRESULT canCompact(bool* possible) = 0;
  virtual HRESULT compact(IProgress* progress) = 0;
  virtual HRESULT canRepair(bool* possible) = 0;
  virtual HRESULT canRebuild(bool* possible) = 0;
  /// Rebuilds a mirrored catalog from its mirror, and repairs any other from its own data.
  virtual HRESULT repairCatalog(IProgress* progress) = 0;
  virtual HRESULT repairCatalogLocally(IProgress* progress) = 0;
  virtual HRESULT canBackup(bool* possible) = 0;
  /// `options` may be null.
  virtual HRESULT backupTo(const CXString& path, IPack* options, IProgress* progress) = 0;

  /// Closing twice does nothing. Afterwards nearly every call fails.
  virtual HRESULT closeCatalog() = 0;
  /// New catalogs start with this one's layout from now on, or with the built-in one again.
  virtual HRESULT storeAsDefaultLayout() = 0;
  virtual HRESULT reloadDefaultLayout() = 0;
  /// A short step of background work that never waits. Sets `*moreWork` when more is left.
  virtual HRESULT processIdle(bool* moreWork) = 0;
  /// False while the catalog is closed, or being repaired or compacted.
  virtual HRESULT queryWritable(bool* accessible) = 0;
};

/// The structure of a catalog, or of the layout for new catalogs.
struct IDatabasePrivate : IUnknown {
  static constexpr IID kIID = "4EF28CC5-52C9-11D2-A7F2-0000C000CDD3"_guid;

  virtual HRESULT getTableCount(int32_t* count) = 0;
  virtual HRESULT getTableAt(int32_t index, ITablePrivate** table) = 0;
  /// The ID-pair table `name` must exist.
  virtual HRESULT createRelation(const CXString& name, const CXString& leftTable, const CXString& rightTable) = 0;
  virtual HRESULT countRelations(int32_t* count) = 0;
  virtual HRESULT getRelationAt(int32_t index, CXString* name, CXString* leftTable, CXString* rightTable) = 0;
  virtual HRESULT getCommandsClassID(CLSID* id) = 0;
  /// A layout that has none hands out null.
  virtual HRESULT getCatalogProperties(IPack** properties) = 0;
  virtual HRESULT getPropertiesDialogClassIDs(CLSID* server, CLSID* client) = 0;
};

struct IEnterpriseDatabase : IUnknown {
  static constexpr IID kIID = "0B45FB61-24B8-11D4-BC92-0080AD78309B"_guid;

  /// The collection never shows more than `permissionQuery` (may be null) selects, unless `unfiltered` is set.
  virtual HRESULT createCollection(IQuery* query, bool unfiltered, IQuery* permissionQuery,
                                   ICollection** collection) = 0;
  /// The part of the category tree that a collection of categories shows. The collection gains their ancestors.
  virtual HRESULT exportCollectionCategories(ICollection* collection, IPack** tree) = 0;
};

struct IGroups : IUnknown {
  static constexpr IID kIID = "77133A50-15EF-11D4-BC88-0080AD78309B"_guid;

  /// A list pack.
  virtual HRESULT getGroups(IPack** groups) = 0;
  virtual HRESULT setGroups(IPack* groups) = 0;
};

struct IDatabaseStatistics : IUnknown {
  static constexpr IID kIID = "A5F4CFF5-D329-49AA-8575-DCC819D3F7A5"_guid;
  static constexpr FourCC kFormatVersionKey = "FVer"_fcc;  ///< Text
  static constexpr FourCC kCurrentSizeKey = "CSiz"_fcc;    ///< 64 bits, in bytes
  static constexpr FourCC kMaximumSizeKey = "MSiz"_fcc;

  virtual HRESULT getStatistics(IPack** statistics) = 0;
};

/// Offered by a catalog that is open in this process.
struct IDirectDatabase : IUnknown {
  static constexpr IID kIID = "51530E9B-43D4-4276-994F-1F4109F28EBB"_guid;

  /// Differs for every catalog object of the process.
  virtual HRESULT getSerial(int32_t* serial) = 0;
};
