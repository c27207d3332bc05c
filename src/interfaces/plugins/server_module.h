// The contract between a server and the modules that extend it. Every method may be called on any thread. Texts that
// are handed out are system strings, which the receiver frees.
#pragma once

#include "platform/com/unknown.h"

struct IDBManagerServer;
struct IOptions;
struct ITableFields;
struct ITableTransaction;

/// Server modules, which lie in the folder "ServerModules".
inline constexpr GUID CATID_ServerModule = "35C1E980-3AE7-11D4-9FE3-0080AD783050"_guid;

/// The object also answers IDatabase, with the catalog itself.
struct ICatalogInfo : IUnknown {
  static constexpr IID kIID = "BEC0EFA0-3DDB-11D4-9FE8-0080AD783050"_guid;

  virtual HRESULT getCatalogName(char16_t** name) = 0;
  /// The pack from which the catalog can be opened, in the byte order in which packs are exchanged.
  virtual HRESULT getConnectDataSize(int32_t* size) = 0;
  /// Copies what fits.
  virtual HRESULT getConnectData(void* buffer, int32_t size) = 0;
};

/// The object also answers IUserInfo, with the client's own.
struct IClientInfo : IUnknown {
  static constexpr IID kIID = "2D211DB0-3DE0-11D4-9FE8-0080AD783050"_guid;

  virtual HRESULT getUserName(char16_t** name) = 0;
  virtual HRESULT getHostName(char16_t** name) = 0;
  virtual HRESULT isAdministrator(bool* administrator) = 0;
};

struct IServerPlugInModule : IUnknown {
  static constexpr IID kIID = "01EB0D40-3ADF-11D4-9FE3-0080AD783050"_guid;

  /// A module that fails here is left out.
  virtual HRESULT initialize(IDBManagerServer* server, IOptions* options) = 0;
  virtual HRESULT getName(uint8_t language, char16_t** name) = 0;
};

/// Offered by a module that has work to do in idle time, or that answers the messages of clients.
struct IServerPlugInModule2 : IUnknown {
  static constexpr IID kIID = "47DC2508-86E8-4874-BA2C-DD8633B7B58D"_guid;

  virtual HRESULT hasPendingWork(bool* pending) = 0;
  /// The answer is a block of the module; null is no answer.
  virtual HRESULT processData(IClientInfo* client, const void* data, int32_t size, void** result,
                              int32_t* resultSize) = 0;
  virtual HRESULT freeData(void* data, int32_t size) = 0;
};

/// Offered by a module that watches record and category tables.
struct ICatalogTransaction : IUnknown {
  static constexpr IID kIID = "B108F610-3AFC-11D4-9FE3-0080AD783050"_guid;

  /// A failure means that the module does not follow this table.
  virtual HRESULT createTableTransaction(ICatalogInfo* catalog, IClientInfo* client, const char16_t* tableName,
                                         ITableFields* fields, ITableTransaction** transaction) = 0;
  /// A null `*result` is no answer.
  virtual HRESULT processMessage(ICatalogInfo* catalog, IClientInfo* client, const char16_t* message,
                                 const char16_t* parameter, char16_t** result) = 0;
};

/// The fields that a directory knows of its users. A field that the users catalog has too goes by the same ID there.
struct IUserFieldDefs : IUnknown {
  static constexpr IID kIID = "24C067C5-7B40-4EF0-9557-2227C43E6DE7"_guid;

  virtual HRESULT GetCount(int32_t* count) = 0;
  virtual HRESULT GetFieldID(int32_t index, GUID* field) = 0;
  /// 0 for text, 2 and 9 for integers of 32 and 64 bits, 3 for real numbers. Other values are not taken over.
  virtual HRESULT GetFieldType(const GUID& field, int32_t* type) = 0;
  /// Null for a language in which the field has no name.
  virtual HRESULT GetFieldName(const GUID& field, uint8_t language, char16_t** name) = 0;
};

/// One user of a directory.
struct IUserFields : IUnknown {
  static constexpr IID kIID = "24C067C4-7B40-4EF0-9557-2227C43E6DE7"_guid;

  /// As text; empty or null without a value.
  virtual HRESULT GetValue(const GUID& field, char16_t** value) = 0;
  /// The user gets the roles that are named like one of the groups.
  virtual HRESULT GetGroupCount(int32_t* count) = 0;
  virtual HRESULT GetGroupName(int32_t index, char16_t** name) = 0;
};

/// Offered by a module that is a directory of users.
struct IAuthenticator : IUnknown {
  static constexpr IID kIID = "24C067C2-7B40-4EF0-9557-2227C43E6DE7"_guid;

  /// A name that contains "***" is not translated yet.
  virtual HRESULT GetName(uint8_t language, char16_t** name) = 0;
  virtual HRESULT GetFieldDefinitions(IUserFieldDefs** definitions) = 0;
  /// A failure refuses them.
  virtual HRESULT CheckPassword(const char16_t* loginName, const char16_t* password) = 0;
  /// Fails for a name that the directory does not know.
  virtual HRESULT GetUserFields(const char16_t* loginName, IUserFields** user) = 0;
};

/// Offered by a directory that can be searched.
struct IAuthenticator2 : IUnknown {
  static constexpr IID kIID = "24C067C3-7B40-4EF0-9557-2227C43E6DE7"_guid;

  /// Fills in up to `capacity` users, and leaves the rest null. `*more` tells that there are others.
  virtual HRESULT FindUsers(const char16_t* text, IUserFields** users, int32_t capacity, bool* more) = 0;
  virtual HRESULT GetUser(const char16_t* userID, IUserFields** user) = 0;
};
