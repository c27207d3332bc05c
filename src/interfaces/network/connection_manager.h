// The owner of a process's connections. Safe to call from any thread; but for `start`, its methods fail with
// `NetworkError::kNotRunning` unless it has been started. An address is "host" or "host:port".
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IMessageSink;
struct IOrvidErrorInfo;
struct IUserInfo;

/// The object also answers IUpdateSource, for INotifyIdle listeners, which it does not own.
inline constexpr CLSID CLSID_ConnectionManager = "A3639880-2AC4-11D2-83CF-008048E85C63"_guid;
inline constexpr CLSID CLSID_NetworkProtoTCP = "4AEBFA90-2AC4-11D2-83CF-008048E85C63"_guid;

inline constexpr int32_t kDefaultProtocolVersion = 3;
inline constexpr int32_t kCurrentProtocolVersion = 7;

struct IConnectionManager : IUnknown {
  static constexpr IID kIID = "51B31E50-2AEF-11D2-83D0-008048E85C63"_guid;

  /// With `serve` it listens on the configured port. Without `idleThread`, idle listeners are called from `service`.
  /// Connections always have threads of their own; `ioThread` is only what `hasIOThread` answers.
  virtual HRESULT start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread) = 0;
  /// Gives queued messages that long to leave, ends every connection and releases the server objects.
  virtual HRESULT shutdown(uint32_t timeoutMs) = 0;

  /// Makes the sink the object that clients reach by that class id; null takes it away.
  virtual HRESULT registerServerObject(const CLSID& serverClass, IMessageSink* sink) = 0;

  /// Opens a connection, logs on, and hands out a new proxy of the client class, attached to the server object. The
  /// connection lasts as long as any of its targets.
  virtual HRESULT connect(const CLSID& clientClass, const CLSID& serverClass, const CXString& address, IUserInfo* user,
                          IUnknown** client) = 0;

  /// Asks the local network for servers of that class, in place of an earlier search for it.
  virtual HRESULT searchServers(const CLSID& serverClass, int32_t* search) = 0;
  /// The next server that has answered, without waiting; S_FALSE and an empty host when there is none.
  virtual HRESULT getServer(int32_t search, CXString* host, int32_t* port, CXString* alternateHost) = 0;

  /// Waits at most that long for a message to be handled; S_FALSE when none was.
  virtual HRESULT service(uint32_t timeoutMs) = 0;

  virtual HRESULT showProtocolSetup() = 0;
};

struct IConnectionManager2 : IUnknown {
  static constexpr IID kIID = "5271A068-B3A0-4A3B-B99E-10DBD8A5A17C"_guid;

  virtual HRESULT start(const CLSID& protocol, bool serve, bool ioThread, bool idleThread, int32_t protocolVersion) = 0;
};

struct IConnectionManager3 : IUnknown {
  static constexpr IID kIID = "ADCE54C0-6884-4548-9B65-A6500FD8F4D5"_guid;

  /// As `connect`.
  virtual HRESULT createRemoteObject(const CLSID& clientClass, const CLSID& serverClass, const CXString& address,
                                     IUserInfo* user, IUnknown** client) = 0;
};

struct IConnectionManager4 : IUnknown {
  static constexpr IID kIID = "00217486-3E67-4D1A-88DE-4C2F70EF32E4"_guid;

  virtual HRESULT hasIOThread(bool* has) = 0;
};

struct IConnectionManager5 : IUnknown {
  static constexpr IID kIID = "57247980-9AF8-4CF8-B3C6-0E27C7A86B52"_guid;

  /// As `connect`, giving up after that long.
  virtual HRESULT connectWithin(const CLSID& clientClass, const CLSID& serverClass, const CXString& address,
                                IUserInfo* user, uint32_t timeoutMs, IUnknown** client) = 0;
};

/// While the thread has a current user, only that user's targets are found.
struct IConnectionManager6 : IUnknown {
  static constexpr IID kIID = "71E7DDB8-F0DC-478F-A0B6-DC018A4842B7"_guid;

  /// With an `error` argument, a failure is handed out there instead of staying pending.
  virtual HRESULT getTargetSink(int32_t targetID, IMessageSink** sink, IOrvidErrorInfo** error = nullptr) = 0;
  /// From now on `owner` is reached through the connection of the target `targetID`.
  virtual HRESULT moveTargetToChannelOf(IMessageSink* owner, int32_t targetID) = 0;
};

/// A flag of a server that was found: it has the class that was asked for.
inline constexpr uint32_t kServerOffersClass = 1;

struct IConnectionManager7 : IUnknown {
  static constexpr IID kIID = "0CA73191-BEEC-4817-BDE8-D72564C3753A"_guid;

  /// The next server that has answered, by an address to connect to and its IPv4 number. Does not wait; E_FAIL, with
  /// no error, when there is none.
  virtual HRESULT getNextServer(int32_t search, CXString* name, uint32_t* addressNumber, uint32_t* flags) = 0;
};

struct IConnectionMgrServices : IUnknown {
  static constexpr IID kIID = "72108F16-9C1B-11D3-BA37-0050E4203624"_guid;

  /// How busy the server is, from 0 to 1.
  virtual HRESULT getActivity(double* activity) = 0;
  /// Puts the host's name in place of its number, and keeps the port.
  virtual HRESULT addressToName(const CXString& address, CXString* named) = 0;
};

struct IConnectionMgrServices2 : IUnknown {
  static constexpr IID kIID = "E67381F0-62EB-11D4-9FFB-0080AD783050"_guid;

  /// Puts the host's number in place of its name, and this machine's own in place of 127.0.0.1; keeps the port.
  virtual HRESULT resolveAddress(const CXString& address, CXString* numeric) = 0;
};
