// Opens catalogs from packs that describe them, and makes such packs. The process has one manager, which knows the
// local catalogs that it opened until they close. Safe to call from any thread.
//
// The pack of a remote catalog holds a password that is only scrambled: store it in files that only the owner can read.
#pragma once

#include "platform/com/unknown.h"

class CServer;
class CXString;
struct IConnectionManager;
struct IDatabase;
struct IPack;
struct IUserInfo;

inline constexpr CLSID CLSID_DBPersistenceMgr = "142803A1-D0B3-11D2-A769-0000C000CDD3"_guid;

namespace persist_key {

inline constexpr FourCC kLocation = "Orig"_fcc;  ///< What the catalog's IPersistence saved.
inline constexpr FourCC kClass = "ClID"_fcc;
inline constexpr FourCC kAddress = "Addr"_fcc;  ///< Marks a remote catalog.
inline constexpr FourCC kNumericAddress = "AAdr"_fcc;
inline constexpr FourCC kUserName = "Logi"_fcc;
inline constexpr FourCC kPassword = "Pass"_fcc;

}  // namespace persist_key

struct IDBPersistenceMgr : IUnknown {
  static constexpr IID kIID = "541A5F77-D0A8-11D2-A769-0000C000CDD3"_guid;

  virtual HRESULT setConnectionManager(IConnectionManager* manager) = 0;
  /// Until it closes, opening the catalog gives this object.
  virtual HRESULT storeDatabase(IDatabase* database) = 0;
};

struct IDBPersistenceMgr2 : IUnknown {
  static constexpr IID kIID = "83C24E08-2801-11D4-AB68-000502BBDBCD"_guid;

  virtual HRESULT isRemotePack(IPack* pack, bool* remote) = 0;
  virtual HRESULT getConnectParams(IPack* pack, CXString* address, CXString* userName, CXString* password) = 0;
  virtual HRESULT setConnectParams(IPack* pack, const CXString& address, const CXString& userName,
                                   const CXString& password) = 0;
};

struct IDBPersistenceMgr3 : IUnknown {
  static constexpr IID kIID = "9273007F-6E20-46C6-91F5-C5C38B501472"_guid;

  virtual HRESULT openLocalDatabase(const CXString& path, const CLSID& catalogClass, IDatabase** database) = 0;
  /// `server`, which may be null, receives a reference to the connection of a remote catalog, also where that server no
  /// longer has the catalog. `askLogin` allows the log-on dialog, and then needs the main thread.
  virtual HRESULT openDatabase(IPack* persistPack, IDatabase** database, CServer** server, bool askLogin) = 0;
  /// `userInfo` is null for a local catalog.
  virtual HRESULT getPersistPack(IDatabase* database, IUserInfo* userInfo, IPack** pack) = 0;
};
