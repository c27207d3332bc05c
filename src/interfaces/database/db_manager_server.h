// A server's database manager, as its host and the objects inside the server see it. Safe to call from any thread. The
// object also answers IMessageSink and the interfaces of a log-on: it is what clients connect to.
#pragma once

#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/server_databases.h"

struct CategoryRename;
struct IDatabase;
struct IQuery;
struct IUserInfo;

enum class ServerStop : int32_t {
  kAtOnce = 0,
  kWithNotice = 1,  ///< The clients are told, and have the configured time to finish.
};

struct IDBManagerServer : IUnknown {
  static constexpr IID kIID = "D3C25062-BA82-11D2-A761-0000C000CDD3"_guid;

  /// Loads the server's modules, and opens the catalogs of its list. A catalog that cannot be opened stays listed.
  virtual HRESULT start() = 0;
  /// From now on nobody can log on or open a catalog. The catalogs close when the clients' time is over.
  virtual HRESULT stop(ServerStop mode) = 0;
  /// Of the open catalogs.
  virtual HRESULT getDatabaseCount(int32_t* count) = 0;
};

/// Both take what the clients of this server get; call one of them before `start`.
struct IDBManagerServer2 : IUnknown {
  static constexpr IID kIID = "71000C40-63F3-11D5-A0CE-0080AD783050"_guid;

  virtual HRESULT setEnvironment(IOptions* options, IAssetStoreMgr* stores, IFilterMgr* filters) = 0;
};

struct IDBManagerServer3 : IUnknown {
  static constexpr IID kIID = "8741970E-087D-4E7C-8FD4-8BED33757956"_guid;

  /// Fails for an ID that the manager does not serve.
  virtual HRESULT getDatabase(int32_t catalogID, IDatabase** database) = 0;
  virtual HRESULT isShared(int32_t catalogID, bool* shared) = 0;
  virtual HRESULT setShared(int32_t catalogID, bool shared) = 0;
  virtual HRESULT isWebShared(int32_t catalogID, bool* shared) = 0;
  virtual HRESULT setWebShared(int32_t catalogID, bool shared) = 0;
  /// The query that selects what the user may see of a table; null when that is everything.
  virtual HRESULT getRecordFilter(int32_t catalogID, IUserInfo* user, LayoutKind kind, IQuery** filter) = 0;
};

struct IDBManagerServer4 : IUnknown {
  static constexpr IID kIID = "DFE48A95-3805-4AA9-AF84-1BDD54D340D3"_guid;

  virtual HRESULT setEnvironment2(IOptions* options, IAssetStoreMgr* stores, IFilterMgr* filters,
                                  IOptionsMgr* optionsMgr) = 0;
  virtual HRESULT getDatabaseAt(int32_t index, IDatabase** database) = 0;
  /// Without a catalog it concerns a server permission.
  virtual HRESULT getPermission(const CXString& userName, IDatabase* database, const CXString& permission,
                                bool* granted) = 0;
  /// Roles know catalogs by name. So a catalog cannot get one that begins with "$", that another catalog has, or that a
  /// role names already, whose catalog may be closed.
  virtual HRESULT checkCatalogName(int32_t catalogID, const CXString& oldName, const CXString& newName) = 0;
  /// In the roles, after the catalog got its new name. They keep the old one if another catalog has it too, or if this
  /// one should not have got the new one.
  virtual HRESULT renameCatalog(int32_t catalogID, const CXString& oldName, const CXString& newName) = 0;
  /// The open catalog that a saved collection knows by that path, also when it has moved since; -1 without one.
  virtual HRESULT findCatalogAt(const CXString& location, int32_t* catalogID) = 0;
  /// Once a category of the catalog has another name, place or kind, so that the filters of roles go on to mean it, and
  /// open lists hide what they hide by now. Without a new path it has gone. For a new name also before, with `isAhead`.
  virtual HRESULT followCategory(int32_t catalogID, const CategoryRename& rename) = 0;
  /// To be called before a field of the catalog, or an entry of its lists, is renamed or removed, and after one was
  /// added. For the same reason.
  virtual HRESULT keepFilterNames(int32_t catalogID) = 0;
  /// Fails for a category by which a role hides records.
  virtual HRESULT checkCategoryDeletion(int32_t catalogID, int32_t categoryID) = 0;
  /// With `restarts` the clients read that the server will be back.
  virtual HRESULT stop2(ServerStop mode, bool restarts) = 0;
};

struct IDBManagerServer5 : IUnknown {
  static constexpr IID kIID = "20BFB7FF-A3FD-4BB7-856F-A5C8CF41858F"_guid;

  /// The reply is a block from `ommNewPtr`, which belongs to the caller.
  virtual HRESULT sendTriggerMessage(const void* message, uint32_t length, void** reply) = 0;
  virtual HRESULT getUserFieldString(const CXString& userName, const GUID& field, bool* exists, CXString* value) = 0;
  virtual HRESULT getUserFieldLong(const CXString& userName, const GUID& field, bool* exists, int32_t* value) = 0;
};

struct IDBManagerServer7 : IUnknown {
  static constexpr IID kIID = "3E59124F-22AF-4BE5-B321-89FBE8226671"_guid;

  /// For a server that does not run: the catalog is served from its next start on. It is shared, unless another one of
  /// the list has its name, which `takenName` then tells: roles would open both to the same users.
  virtual HRESULT addToCatalogList(const CXString& location, const CLSID& engine, CXString* takenName) = 0;
};

struct IWebPublishedDatabases : IUnknown {
  static constexpr IID kIID = "7A85EF88-B6E3-11D3-9AC4-0080AD783086"_guid;

  /// Fills as many IDs as `*count` says, and answers how many there are. `ids` may be null.
  virtual HRESULT getWebPublishedIDs(int32_t* ids, int32_t* count) = 0;
  /// Null for a catalog that is not published.
  virtual HRESULT getWebPublishedDatabase(int32_t catalogID, IDatabase** database) = 0;
};
