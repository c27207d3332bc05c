// What a catalog on a server offers beside IDatabase. Safe to call from any thread. A delay is in seconds, during which
// the users concerned see the message. Where that is null, the caller's user is asked for both.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IProgress;
struct IServerDatabases;

struct IRemoteDatabase : IUnknown {
  static constexpr IID kIID = "1BE320D1-4BB9-11D2-A7F0-0000C000CDD3"_guid;
  static constexpr int32_t kNoClient = -1;

  virtual HRESULT countClients(int32_t* total, int32_t* administrators) = 0;
  virtual HRESULT getClientInfo(int32_t index, CXString* userName, CXString* host, bool* administrator,
                                int32_t* clientID) = 0;
  virtual HRESULT disconnectAllClients(int32_t delay, const CXString* message) = 0;
  virtual HRESULT disconnectClient(int32_t clientID, int32_t delay, const CXString* message) = 0;
  virtual HRESULT disconnectUser(const CXString& userName, int32_t delay, const CXString* message) = 0;
  virtual HRESULT closeOnServer(int32_t delay, const CXString* message) = 0;
  /// The catalog's ID on its server.
  virtual HRESULT getDatabaseID(int32_t* id) = 0;
  virtual HRESULT getServer(IServerDatabases** server) = 0;
  /// Each argument may be null.
  virtual HRESULT getUserRights(int32_t* permissions, bool* administrator, bool* guest) = 0;
  virtual HRESULT getServerActivity(double* activity) = 0;
  virtual HRESULT makeDefaultLayout() = 0;
  virtual HRESULT resetDefaultLayout() = 0;
  /// The client that holds the catalog's administration. `held` may be null.
  virtual HRESULT getAdministratorID(int32_t* clientID, bool* held) = 0;
  /// Sends that client away and closes this object, so that the catalog can be opened again as its administrator.
  virtual HRESULT closeWithDisconnect(int32_t clientID) = 0;
  /// Asks the other clients to leave, and waits for them.
  virtual HRESULT prepareExclusiveAccess() = 0;
  /// To a path on the server. `options` holds the word "full" or "minimal"; `progress` may be null.
  virtual HRESULT backupOnServer(const CXString& path, const CXString& options, IProgress* progress) = 0;
};

/// Messages to the modules of the server, which are named by the text form of their class id.
struct IServerModuleMessages : IUnknown {
  static constexpr IID kIID = "0B45FB62-24B8-11D4-BC92-0080AD78309B"_guid;

  virtual HRESULT sendServerModuleMessage(const CXString& module, const CXString& message, const CXString& parameters,
                                          CXString* reply) = 0;
};

struct IEnterpriseDatabase2 : IUnknown {
  static constexpr IID kIID = "08114D16-2CB4-4945-B393-0E2FF766782A"_guid;

  /// The reply is a block from `ommNewPtr`, which belongs to the caller.
  virtual HRESULT sendServerModuleData(const CXString& module, const void* data, uint32_t length, void** reply) = 0;
};
