// One open catalog, local or served, as the programs work with it. Safe to call from any thread. Its IUpdateSource
// offers INotifyClosing and INotifyDBProperties. A `progress` may be null.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalogProperties;
struct ICategories;
struct IDatabase;
struct IDBManagerServer3;
struct IIDList;
struct IPack;
struct IProgress;
struct IQuery;
struct IRecordBrowser;
struct IRecordCache;
struct IStringListTable;
struct ITableLayout;
struct IUserInfo;

inline constexpr CLSID CLSID_Catalog = "2C7E00C0-3B4D-11D2-8CB2-0000C000CDD3"_guid;

/// The bits of `ICatalog::getAccessRights`.
namespace catalog_rights {

inline constexpr int32_t kRead = 0x0001;
inline constexpr int32_t kWrite = 0x0006;
inline constexpr int32_t kReadOnly = 0x0010;
inline constexpr int32_t kAdminister = 0x8000;
inline constexpr int32_t kAll = kRead | kWrite | kAdminister;

}  // namespace catalog_rights

struct ICatalog : IUnknown {
  static constexpr IID kIID = "D007251D-3B39-11D2-8CB2-0000C000CDD3"_guid;

  /// All but the database may be null. Without the write-access password, if there is one, the catalog is locked.
  virtual HRESULT initialize(IDatabase* database, IUserInfo* user, const CXString* password, IRecordCache* cache) = 0;
  /// The query names the table. The caller closes the collection.
  virtual HRESULT newAssetTagCollection(IQuery* query, IAssetTagCollection** collection) = 0;
  /// A collection that is bound to nothing.
  virtual HRESULT newNamedAssetTagCollection(const CXString& name, IAssetTagCollection** collection) = 0;
  virtual HRESULT getRecordLayout(ITableLayout** layout) = 0;

  virtual HRESULT canRecoverDeletedRecords(bool* possible) = 0;
  virtual HRESULT getRecordsDeleted(int32_t* count) = 0;
  virtual HRESULT recoverDeletedRecords(IProgress* progress) = 0;
  /// A record that is added by its first save.
  virtual HRESULT newAssetTag(IAssetTag** tag) = 0;

  /// On a local catalog these five fail without an error.
  virtual HRESULT getAllowSharing(bool* shared) = 0;
  virtual HRESULT allowSharing() = 0;
  virtual HRESULT disallowSharing() = 0;
  virtual HRESULT getPublishToWWW(bool* published) = 0;
  virtual HRESULT setPublishToWWW(bool published) = 0;

  virtual HRESULT getUserName(CXString* name) = 0;
  virtual HRESULT setRestrictedPermissions(bool restricted) = 0;
  virtual HRESULT getRestrictedPermissions(bool* restricted) = 0;
  virtual HRESULT getUserPermissions(IPack** permissions) = 0;
  virtual HRESULT setUserPermissions(IPack* permissions) = 0;

  /// The caller closes the categories object.
  virtual HRESULT newCategories(ICategories** categories) = 0;
  virtual HRESULT getCategoryLayout(ITableLayout** layout) = 0;
  virtual HRESULT getCatalogName(CXString* name) = 0;
  virtual HRESULT getPropertiesObject(ICatalogProperties** properties) = 0;
  virtual HRESULT newRecordBrowser(IQuery* query, IIDList* fields, IRecordBrowser** browser) = 0;
  virtual HRESULT getStringListTable(const CXString& name, IStringListTable** table) = 0;

  virtual HRESULT canCompact(bool* possible) = 0;
  virtual HRESULT compactCatalog(IProgress* progress) = 0;
  virtual HRESULT canRepair(bool* possible) = 0;
  /// Both replace the layouts.
  virtual HRESULT repairCatalog(IProgress* progress) = 0;
  virtual HRESULT repairCatalogLocally(IProgress* progress) = 0;
  virtual HRESULT canBackup(bool* possible) = 0;

  /// Gives back one open reference, and closes the database unless another is left.
  virtual HRESULT close() = 0;
  virtual HRESULT getIsRemote(bool* remote) = 0;
  /// Hands out null when the catalog has none.
  virtual HRESULT getUserInfo(IUserInfo** user) = 0;
  virtual HRESULT getDatabase(IDatabase** database) = 0;
  virtual HRESULT getAccessRights(int32_t* rights) = 0;
  virtual HRESULT getIsLocked(bool* locked) = 0;
  /// A wrong password fails without an error.
  virtual HRESULT unlock(const CXString& password) = 0;
  virtual HRESULT getHasFullAccess(bool* full) = 0;
};

struct ICatalog2 : IUnknown {
  static constexpr IID kIID = "51D3A866-F642-4771-BB30-BED2B7D83D53"_guid;

  /// Saves a new record with the source's permissions and those of its values for which this catalog has a field.
  virtual HRESULT copyAssetTag(IUnknown* source, IAssetTag** copy) = 0;
  virtual HRESULT addOpenReference() = 0;
};

/// The stored properties as one pack.
struct ICatalog3 : IUnknown {
  static constexpr IID kIID = "797E986E-58A0-4D53-9DFE-9879353B7065"_guid;

  virtual HRESULT getProperties(IPack** properties) = 0;
  virtual HRESULT setProperties(IPack* properties) = 0;
};

struct ICatalog4 : IUnknown {
  static constexpr IID kIID = "F0B69340-A1EB-4FD1-B14F-CB653AEC0430"_guid;

  /// Given both categories objects, it also carries the categories over, by path.
  virtual HRESULT copyAssetTagWithCategories(IUnknown* source, ICategories* sourceCategories,
                                             ICategories* targetCategories, IAssetTag** copy) = 0;
};

struct ICatalog5 : IUnknown {
  static constexpr IID kIID = "3D18F675-E92E-46F4-8DD3-C7C5F847B716"_guid;

  /// On a server: collections and categories then show only what the user's filter queries select.
  virtual HRESULT initializeFromManager(int32_t catalogID, IUserInfo* user, const CXString* password,
                                        IRecordCache* cache, IDBManagerServer3* manager) = 0;
};

struct IEnterpriseCatalog : IUnknown {
  static constexpr IID kIID = "0B45FB60-24B8-11D4-BC92-0080AD78309B"_guid;

  virtual HRESULT newAssetTagCollectionEx(IQuery* query, bool unfiltered, IAssetTagCollection** collection) = 0;
  /// The categories object that all callers share. It is closed with the catalog.
  virtual HRESULT getCategories(ICategories** categories) = 0;
};
