// Messages between two objects in different processes: one end sends through a target, the other is a sink.
// Targets are safe to call from any thread, and sinks are called from several at once. See docs/protocol.md.
#pragma once

#include "platform/com/unknown.h"

struct IMessageSink;
struct IPack;
struct IUserInfo;

/// The errors of the network layer.
enum class NetworkError : int32_t {
  kNotRunning = 21,
  kUnknownServerClass = 80,
  kObjectGone = 81,
  kCannotConnect = 82,
  kCannotListen = 83,
  kProtocolViolation = 84,
  kMessageTooLarge = 85,
  kLogOnRefused = 86,
  kServerFull = 87,
  kHandlerFailed = 88,  ///< In a way that its object did not foresee.
  kTooManyObjects = 89,
  kTimeout = 94,
  kConnectionLost = 95,
  kBadAddress = 3015,
};

/// The message, without a pack, that tells a sink that its peer has gone. It comes once for each connection. A server
/// may also post it to a client's sink, when only the object that this one listens to has gone.
inline constexpr int32_t kMessagePeerGone = -1;

/// Posted by a progress client to the server object whose work the user has cancelled.
inline constexpr int32_t kMessageCancelProgress = "SCcp"_fcc;

/// What a sink answers when its object is closed. The sender gets `kObjectGone`, and its target is dropped.
inline constexpr HRESULT kSinkClosed = 17;

/// An object at the other end of a connection. Releasing the target tells that end.
struct ITarget : IUnknown {
  static constexpr IID kIID = "075DE0C0-38D2-11D2-83D9-008048E85C63"_guid;

  /// The peer's handler gets a target for `caller`, and may hand back a new object as `newTarget`. Every pointer may
  /// be null. The handler's error becomes the calling thread's. Only with no `reply`, no `newTarget` and a time-out of
  /// 0 is the answer not waited for; otherwise 0 waits without limit.
  virtual HRESULT sendAndWait(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                              uint32_t timeoutMs) = 0;
  /// The same, run on the server's long-task thread.
  virtual HRESULT sendLongTask(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                               uint32_t timeoutMs) = 0;

  /// Never blocks or calls back. Posts keep their order, and are handled before a reply that was sent after them.
  virtual HRESULT post(int32_t code, IPack* pack, IMessageSink* caller = nullptr) = 0;

  /// Closes nothing: fails only when the connection manager is not running.
  virtual HRESULT closeConnection() = 0;
  virtual HRESULT isConnected(bool* connected) = 0;
};

struct ITarget2 : IUnknown {
  static constexpr IID kIID = "94CD6E37-4710-48A7-880D-7174F00B0774"_guid;

  /// The ID that the peer knows the object by.
  virtual HRESULT getTargetID(int32_t* id) = 0;
  virtual HRESULT getConnection(IUnknown** connection) = 0;
  /// Follows the server's `moveTargetToChannelOf`.
  virtual HRESULT setConnection(IUnknown* connection) = 0;
};

/// A target also answers queries for IConnectionManager, with its manager.
struct ITarget3 : IUnknown {
  static constexpr IID kIID = "AA207B98-23A7-474F-A7E8-07E0C25E00B6"_guid;

  /// Ends the connection once what has been posted is written.
  virtual HRESULT quitConnection() = 0;
};

struct ITarget4 : IUnknown {
  static constexpr IID kIID = "7E0C4B9D-35A1-4F86-9D2E-B8136C5F70A4"_guid;

  /// The protocol version that the peer stated when the connection was opened.
  virtual HRESULT getPeerVersion(int32_t* version) = 0;
};

struct ITarget5 : IUnknown {
  static constexpr IID kIID = "C1B0E3A6-5D42-4F7B-9A08-3E6D1F2C8B75"_guid;

  /// Whether the connection has ended without a word from either side, as when a machine sleeps or a line breaks.
  virtual HRESULT wasCutOff(bool* cutOff) = 0;
};

struct IMessageSink : IUnknown {
  static constexpr IID kIID = "CC316680-38EF-11D2-83D9-008048E85C63"_guid;

  /// `request` and `sender` may be null; `reply` and `newSink` never are. In a server, `user` is also the thread's
  /// current user. A failure goes back to the sender with the thread's pending error.
  virtual HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                IMessageSink** newSink) = 0;

  /// Called when the sink becomes a server object or one of its sub-objects.
  virtual HRESULT setConnectionManager(IUnknown* manager) = 0;
};

/// A proxy, which is given the target of its server object.
struct IMessageClient : IUnknown {
  static constexpr IID kIID = "AED60F60-38ED-11D2-83D9-008048E85C63"_guid;

  virtual HRESULT attachTarget(ITarget* target) = 0;
};

/// A proxy that shows a dialog as soon as it has its target. `owner` is the dialog's parent window, or 0.
struct IMessageClient2 : IUnknown {
  static constexpr IID kIID = "309BA7D8-BC6A-47FA-80C9-8E6C3EA6F164"_guid;

  virtual HRESULT attachTarget(ITarget* target, intptr_t owner) = 0;
};

/// A stub, which is given the object that it serves.
struct ISetBaseObject : IUnknown {
  static constexpr IID kIID = "E4BA1A40-51FB-11D2-83EC-008048E85C63"_guid;

  virtual HRESULT setBaseObject(IUnknown* object) = 0;
};
