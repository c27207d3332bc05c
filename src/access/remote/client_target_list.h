// A proxy's link to its stub, and its registration there for notices. Derive the proxy from it, beside ComObject:
//
//   class CNotesClient final : public ComObject<INotes, IMessageClient, IMessageSink>, public CClientTargetList {
//     CNotesClient() : CGDBObject("NotesClient") {}
//     HRESULT attachTarget(ITarget* target) override { return setTarget(target, kRegisterForNotes); }
//     ... listeners_.add(listener); return ensureRegistered(this);
//
// The stub does not keep the proxy alive: one that is released unregisters. Safe to call from any thread.
#pragma once

#include <functional>
#include <mutex>

#include "access/remote/gdb_object.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

class CClientTargetList : public virtual CGDBObject {
 public:
  CClientTargetList();

  /// The stub takes registrations under that message code. A proxy gets its target once.
  HRESULT setTarget(ITarget* target, int32_t registrationCode);

  /// From now on the stub's notices come to the proxy's `handleMessage`. Fails when it is registered already.
  template <class Proxy>
  HRESULT registerWithServer(Proxy* proxy) {
    return registerSink(weakly(proxy));
  }

  /// For each new listener, and before a cache is filled: registers unless that is done or under way.
  template <class Proxy>
  HRESULT ensureRegistered(Proxy* proxy) {
    return needsRegistration() ? registerSink(weakly(proxy)) : S_OK;
  }

  /// Does not wait for the stub. Nothing happens for a proxy that is not registered.
  HRESULT unregisterFromServer();
  void releaseTarget();

  /// What is cached stays true only while this holds.
  bool isRegistered() const;
  /// Null before `setTarget`.
  CInterfacePtr<ITarget> getTarget() const;

 protected:
  ~CClientTargetList() override;

 private:
  /// Answers the proxy, or null when its last reference has gone.
  using Finder = std::function<CInterfacePtr<IMessageSink>()>;
  class NoticeSink;
  enum class State { kNone, kAsking, kRegistered };

  template <class Proxy>
  static Finder weakly(Proxy* proxy) {
    if (!proxy) return nullptr;
    return [proxy] { return CInterfacePtr<IMessageSink>::adopt(proxy->tryAddRef() ? proxy : nullptr); };
  }

  bool needsRegistration() const;
  HRESULT registerSink(Finder finder);
  HRESULT postUnregister(ITarget* target, int32_t registrationID) const;

  mutable std::mutex lock_;
  CInterfacePtr<ITarget> target_;
  int32_t registrationCode_ = 0;
  State state_ = State::kNone;
  int32_t registrationID_ = 0;
  CInterfacePtr<NoticeSink> sink_;
};
