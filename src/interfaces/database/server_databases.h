// A connection to a catalog server: its catalogs, and the way to its other managers. Safe to call from any thread. The
// object also offers IDBSuperCollection, and an IUpdateSource for INotifyActivity.
//
// An `engine` is the text form of an engine's class id, or its display name. A `location` is a path on the server. A
// new catalog's `id` may be null.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAssetStoreMgr;
struct IAuthenticationManager;
struct IDatabase;
struct IFilterMgr;
struct IOptions;
struct IOptionsMgr;
struct IPack;
struct IProgress;
struct IRemoteFileManager;
struct IUserContext;
struct IUserInfo;

inline constexpr CLSID CLSID_DBManagerClient = "9560A3F0-47EF-11D2-AB9E-008048E82F96"_guid;
inline constexpr CLSID CLSID_DBManagerServer = "D9EB8A00-47EF-11D2-AB9E-008048E82F96"_guid;

struct IServerDatabases : IUnknown {
  static constexpr IID kIID = "16170250-423C-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT countDatabases(int32_t* count) = 0;
  /// Every out argument may be null.
  virtual HRESULT getIndDatabaseInfo(int32_t index, int32_t* id, bool* damaged, CXString* name, bool* shared,
                                     bool* webShared) = 0;

  /// These five ask the user for the location.
  virtual HRESULT addNew(int32_t* id) = 0;
  virtual HRESULT addExisting(int32_t* id) = 0;
  virtual HRESULT addFromBackup(int32_t* id) = 0;
  virtual HRESULT addCopy(int32_t sourceID, int32_t* id) = 0;
  virtual HRESULT copyDatabase(int32_t sourceID, IProgress* progress) = 0;

  /// `templateName` may be empty.
  virtual HRESULT addNew_silent(const CXString& engine, const CXString& templateName, const CXString& location,
                                int32_t* id) = 0;
  virtual HRESULT addExisting_silent(const CXString& engine, const CXString& location, int32_t* id) = 0;
  virtual HRESULT addFromBackup_silent(const CXString& engine, const CXString& backup, const CXString& location,
                                       int32_t* id) = 0;
  /// Serves a new, empty catalog with the layout of the source.
  virtual HRESULT addCopy_silent(int32_t sourceID, const CXString& engine, const CXString& location, int32_t* id) = 0;
  /// Writes a copy with all records, which is not served.
  virtual HRESULT copyDatabase_silent(int32_t sourceID, const CXString& engine, const CXString& location) = 0;

  virtual HRESULT countEngines(int32_t* count) = 0;
  virtual HRESULT getEngineAt(int32_t index, CXString* name, CLSID* engine) = 0;
  virtual HRESULT getDatabaseByID(int32_t id, IDatabase** database) = 0;
  /// Drops what the object knows of the server's catalogs.
  virtual HRESULT closeServerDBs() = 0;
  virtual HRESULT connectedAsAdmin(bool* administrator) = 0;
  virtual HRESULT getSharing(int32_t id, bool* shared) = 0;
  virtual HRESULT setSharing(int32_t id, bool shared) = 0;
  virtual HRESULT getWebSharing(int32_t id, bool* published) = 0;
  virtual HRESULT setWebSharing(int32_t id, bool published) = 0;
  /// Who has logged on; catalogs and further connections are opened for this user.
  virtual HRESULT setUserInfo(IUserInfo* user) = 0;
  virtual HRESULT connectAgain(IServerDatabases** connection) = 0;
};

struct IServerDatabases2 : IUnknown {
  static constexpr IID kIID = "C5DC60E1-663B-11D5-A0CF-0080AD783050"_guid;

  /// A negative ID stands for no catalog.
  virtual HRESULT getOptions(int32_t catalogID, IOptions** options) = 0;
  virtual HRESULT getAssetStoreMgr(IAssetStoreMgr** manager) = 0;
  virtual HRESULT getFilterMgr(IFilterMgr** manager) = 0;
};

struct IServerDatabases3 : IUnknown {
  static constexpr IID kIID = "08C6A05F-FB0C-446B-ABED-2BFA227CCD49"_guid;

  virtual HRESULT getUserContext(IUserContext** user) = 0;
};

enum class DatabaseLookup : int32_t { kNoAnswer = 0, kFound = 1, kNotFound = 2 };

struct IServerDatabases4 : IUnknown {
  static constexpr IID kIID = "807AD1A1-82F5-449A-8970-49E3F5393003"_guid;

  /// `location` is what IPersistence saves.
  virtual HRESULT getDatabaseIDByPack(IPack* location, int32_t* id, DatabaseLookup* outcome) = 0;
};

struct IServerDatabases5 : IUnknown {
  static constexpr IID kIID = "38B606F3-7E35-4479-A094-3E29F606DA67"_guid;

  virtual HRESULT getRemoteFileManager(IRemoteFileManager** manager) = 0;
  /// The reply is a block from `ommNewPtr`, which belongs to the caller.
  virtual HRESULT sendPlugInMessage(const CXString& plugIn, const void* data, uint32_t length, void** reply) = 0;
  virtual HRESULT changePassword(const CXString& oldPassword, const CXString& newPassword) = 0;
  virtual HRESULT getOptionsMgr(IOptionsMgr** manager) = 0;
  virtual HRESULT getAuthenticationManager(IAuthenticationManager** manager) = 0;
};

struct IServerDatabases6 : IUnknown {
  static constexpr IID kIID = "B8FE0912-BE29-4324-BE1B-23166E3AFFCE"_guid;

  virtual HRESULT getIDofDatabaseLocation(const CXString& location, int32_t* id) = 0;
  /// Gives up after two seconds.
  virtual HRESULT isAlive() = 0;
};

struct IServerDatabases7 : IUnknown {
  static constexpr IID kIID = "5A4E7F10-2B6C-4D93-8E51-A7C0D93B6F24"_guid;

  /// As the ITarget5 of the connection. Asks nobody.
  virtual HRESULT wasCutOff(bool* cutOff) = 0;
};

struct IServerInfo : IUnknown {
  static constexpr IID kIID = "BFCE5EE0-D885-11D3-9F80-0080AD783050"_guid;

  /// The program's version is 0x700 for 7.0. `protocolVersion` may be null.
  virtual HRESULT getServerVersion(int32_t* version, int32_t* protocolVersion) = 0;
};

struct IServerInfo2 : IUnknown {
  static constexpr IID kIID = "5C3FEAD9-2619-4234-AF62-9F2F4D2B4ADA"_guid;

  /// The server's base web addresses.
  virtual HRESULT getWebURL(IPack** urls) = 0;
};
