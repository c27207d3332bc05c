// One log-on of this process to a catalog server, with the session of that user. Safe to call from any thread: a call
// that waits for the server delays no other. Objects that are handed out carry a reference.
#pragma once

#include <chrono>
#include <optional>

#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "services/heap/identity.h"
#include "services/heap/object_heap.h"

class CCatalogCollection;
class CMultiCatalogCollection;
class CPictaraSession;
class CServerCatalogs;
class CSuperCollection;
struct IDatabase;
struct IPack;
struct IServerDatabases;
struct IUserInfo;
enum class DatabaseLookup : int32_t;

class CServer final : public CObjectHeap {
 public:
  /// `address` is "host" or "host:port". A null `clientID` stands for that of the process. Where the server demands a
  /// new password and there is a user interface, the user is asked for it.
  static bool connectToServer(const CXString& address, const CXString& userName, const CXString& password,
                              const CXString* clientID, CServer** server);
  /// Whether the pending error says that the server knows the user by another password, or not at all.
  static bool wasLogOnRefused();
  /// Logs on only for that.
  static bool changePassword(const CXString& address, const CXString& userName, const CXString& oldPassword,
                             const CXString& newPassword);

  CServer(const CXString& address, const CXString& userName, const CXString& password, const CXString* clientID);
  ~CServer() override;

  void reset() override;
  /// Ends the connection. Calls to the server fail with error 3003 from then on.
  void closeServerDBs();
  /// A further connection as the same user. `user` and `administrator` may be null.
  bool createNewConnection(IServerDatabases** databases, IUserInfo** user = nullptr, bool* administrator = nullptr);

  /// A new log-on of the same user, with the password that this one has in memory, within that time.
  bool logOnAgain(std::chrono::milliseconds limit, CServer** server);

  // ---- Answered without asking the server

  bool getPictaraSession(CPictaraSession** session);
  bool getParent(IRef** parent);
  bool getName(CXString* name);
  bool getUserInfo(IUserInfo** user);
  /// Hands out null once the connection has ended.
  bool getServerDatabases(IServerDatabases** databases);
  bool getIsAdministrator(bool* administrator);
  bool getRememberPassword() const { return rememberPassword_; }
  /// Lists what the server offers from now on.
  bool getServerCatalogs(CServerCatalogs** catalogs);
  int32_t getSerial() const { return serial_; }
  /// Whether the connection has ended, though neither side had said that it would.
  bool wasCutOff();
  uint32_t hashCode() const { return identityHash(serial_); }
  bool equals(const CServer* other) const { return other == this; }

  // ---- The server and its catalogs. `engine` is the text form of a class id.

  /// Reports nothing.
  bool isAlive();
  bool connectedAsAdmin(bool* administrator);
  bool changePassword(const CXString& oldPassword, const CXString& newPassword);
  bool getBaseWebURLs(IPack** urls);
  /// So that it is read anew, with what others have added, renamed and removed.
  void forgetListOfCatalogs();
  bool countDatabases(int32_t* count);
  /// Every out argument may be null.
  bool getIndDatabaseInfo(int32_t index, int32_t* id, bool* damaged, CXString* name, bool* shared, bool* webShared);
  bool getIDofDatabaseLocation(const osFileSpec& location, int32_t* id);
  bool addExisting_silent(const CXString& engine, const CXString& specification, int32_t* id);
  /// `templateName` may be null.
  bool addNew_silent(const CXString& engine, const CXString* templateName, const CXString& specification, int32_t* id);
  bool addFromBackup_silent(const CXString& engine, const CXString& specification, const CXString& backup, int32_t* id);
  bool getSharing(int32_t id, bool* shared);
  bool setSharing(int32_t id, bool shared);
  bool getWebSharing(int32_t id, bool* published);
  bool setWebSharing(int32_t id, bool published);
  bool getDatabaseByID(int32_t id, IDatabase** database);
  /// Both take what IPersistence saves.
  DatabaseLookup lookUpLocation(IPack* location, int32_t* id);
  bool getDatabaseByPack(IPack* location, IDatabase** database);

  /// `writePassword` may be null.
  bool openCatalogByID(int32_t id, const CXString* writePassword, CCatalogCollection** collection);
  bool getEmptySuperCollection(CSuperCollection** collection);
  bool newMultiCatalogCollection(CMultiCatalogCollection** collection);

 private:
  bool reconnect();
  /// What a call to the server uses, so that the connection may end meanwhile. Nothing, with an error, without one.
  struct Link {
    CRefPtr<CPictaraSession> session;
    CInterfacePtr<IUserInfo> user;
    CInterfacePtr<IServerDatabases> databases;
  };
  std::optional<Link> link();
  CInterfacePtr<IUserInfo> newIdentity() const;
  CInterfacePtr<IUnknown> logOn(IUserInfo* user);
  bool askForNewPassword();
  bool repairAsAdministrator(int32_t id, CInterfacePtr<IDatabase>& database);
  /// Calls a method of one of the connection's interfaces.
  template <class Interface, class... Parameters, class... Arguments>
  bool call(HRESULT (Interface::*method)(Parameters...), Arguments&&... arguments);

  const int32_t serial_ = newSerialNumber();
  const CXString address_;
  const CXString userName_;
  const CXString clientID_;
  const bool rememberPassword_;

  CZthRecursiveLock logOnLock_;  ///< Held while the server decides; taken before `lock_`.
  CXString password_;
  std::optional<CXString> newPassword_;
  std::optional<std::chrono::milliseconds> logOnLimit_;

  CZthRecursiveLock lock_;  ///< Never held during a call to the server.
  bool administrator_ = false;
  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IUserInfo> userInfo_;
  CInterfacePtr<IServerDatabases> databases_;
};
