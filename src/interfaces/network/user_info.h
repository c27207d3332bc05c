// Who is behind a connection, and how a server object checks a log-on. All of it is safe to call from any thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IPack;

/// The object also answers IObjectPack, and passes queries for other interfaces on to its user context.
inline constexpr CLSID CLSID_UserInfo = "05B2D560-56B0-11D2-83EF-008048E85C63"_guid;

struct IUserInfo : IUnknown {
  static constexpr IID kIID = "BFF77350-5493-11D2-83EE-008048E85C63"_guid;

  /// The name to show.
  virtual HRESULT setName(const CXString& name) = 0;
  /// The login name; empty for a guest.
  virtual HRESULT setUserName(const CXString& name) = 0;
  virtual HRESULT setPassword(const CXString& password) = 0;
  /// The other end, as "host" or "host:port": the server in a client, the client in a server.
  virtual HRESULT setServerName(const CXString& address) = 0;

  virtual HRESULT getName(CXString* name) = 0;
  virtual HRESULT getUserName(CXString* name) = 0;
  virtual HRESULT getPassword(CXString* password) = 0;
  virtual HRESULT getServerName(CXString* address) = 0;

  virtual HRESULT setAdministrator(bool administrator) = 0;
  /// Both are false until the flag has been set. Either may be null.
  virtual HRESULT getAdministrator(bool* isSet, bool* administrator) = 0;
};

struct IUserInfo2 : IUnknown {
  static constexpr IID kIID = "477C600F-321D-4F3B-A966-8548EDF3C52F"_guid;

  virtual HRESULT setClientID(const CXString& id) = 0;
  virtual HRESULT getClientID(CXString* id) = 0;
};

inline constexpr uint32_t kUserMayModify = 2;
inline constexpr uint32_t kAllUserCapabilities = 15;

struct IUserInfo3 : IUnknown {
  static constexpr IID kIID = "D67C1C9E-C7F4-4EE0-BB4D-BF925273FC10"_guid;

  /// `kAllUserCapabilities` at first.
  virtual HRESULT setCapabilities(uint32_t flags) = 0;
  virtual HRESULT getCapabilities(uint32_t* flags) = 0;
};

struct IUserInfo4 : IUnknown {
  static constexpr IID kIID = "6B0F3C52-7E41-4A9D-9C27-51D8E0A4B713"_guid;

  /// With `change`, the next log-on first asks the server to change the password. The texts may be null.
  virtual HRESULT setPasswordChange(bool change, const CXString* oldPassword, const CXString* newPassword) = 0;
  virtual HRESULT getPasswordChange(bool* change, CXString* oldPassword, CXString* newPassword) = 0;
};

/// Clients of this version and later expect dates in UTC.
inline constexpr int32_t kFirstUTCClientVersion = 0x700;

struct IUserInfo5 : IUnknown {
  static constexpr IID kIID = "24AD9EEC-C257-4806-B4D6-D9AE4C5BADC3"_guid;

  virtual HRESULT setLanguage(uint8_t language) = 0;
  virtual HRESULT getLanguage(uint8_t* language) = 0;

  /// The client program's version and the protocol version, both 0 at first. `protocolVersion` may be null.
  virtual HRESULT setClientVersion(int32_t version, int32_t protocolVersion) = 0;
  virtual HRESULT getClientVersion(int32_t* version, int32_t* protocolVersion) = 0;

  /// The object that answers for the user's rights; null for none.
  virtual HRESULT setUserContext(IUnknown* context) = 0;
};

/// Asked of a server object before anything else of a log-on.
struct ILoginGuard : IUnknown {
  static constexpr IID kIID = "0AD02CE0-56BA-11D2-83EF-008048E85C63"_guid;

  virtual HRESULT mayLogIn(IUserInfo* user, bool* allowed) = 0;
};

/// A server object without it admits the accounts of the server's machine.
struct IUserAuthentication : IUnknown {
  static constexpr IID kIID = "546BE73C-739A-49CB-BA59-C8CEF4AA1911"_guid;

  /// A failure refuses the log-on.
  virtual HRESULT logIn(const CXString& userName, const CXString& password, bool* administrator) = 0;
};

struct IUserAuthentication2 : IUnknown {
  static constexpr IID kIID = "FED86D93-1365-467A-B5B8-61CCD417DE90"_guid;

  /// Runs before `logIn`, so it must check the old password itself.
  virtual HRESULT changePassword(const CXString& userName, const CXString& oldPassword,
                                 const CXString& newPassword) = 0;
};

struct IUserAuthentication3 : IUnknown {
  static constexpr IID kIID = "66211752-CD67-4C93-9925-60444D5A2A5E"_guid;

  /// Runs after `logIn` has succeeded.
  virtual HRESULT setUserContext(const CXString& userName, IUserInfo* user) = 0;
  virtual HRESULT getUserPackByKey(const CXString& key, IPack** pack) = 0;
};
