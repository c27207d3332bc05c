// The sinks for a server's catalog list and its authenticator. See notify_sink.h.
#pragma once

#include "interfaces/notify/server_events.h"
#include "services/sinks/notify_sink.h"

// Turns activity, field, user and role events into calls of plain functions. Each class names its
// interface and lists that interface's events, and the list fixes the order in which the inherited
// constructor takes the callbacks. The private overrides are reached through the interface. Each
// hands its event and arguments to `deliver`, which finds the callback by the event and calls or
// posts it, or drops the event if there is no callback or the sink is not registered.
class CNotifyActivity final : public NotifySink<INotifyActivity, &INotifyActivity::activityChanged> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT activityChanged(double activity) override { return deliver<&Events::activityChanged>(activity); }
};

// Takes ten callbacks: three for fields, three for users, four for roles. Many share a signature,
// so swapping those for `userAdded` and `userDeleted` still compiles and only sends the events to
// the wrong functions.
class CNotifyAuthenticator final
    : public NotifySink<INotifyAuthenticator, &INotifyAuthenticator::fieldAdded, &INotifyAuthenticator::fieldUpdated,
                        &INotifyAuthenticator::fieldDeleted, &INotifyAuthenticator::userAdded,
                        &INotifyAuthenticator::userUpdated, &INotifyAuthenticator::userDeleted,
                        &INotifyAuthenticator::roleAdded, &INotifyAuthenticator::roleUpdated,
                        &INotifyAuthenticator::roleDeleted, &INotifyAuthenticator::roleRenamed> {
 public:
  using NotifySink::NotifySink;

 private:
  // The GUID comes by reference. For `kMainThread`, `deliver` captures a copy, so the caller's may
  // go as soon as this returns.
  HRESULT fieldAdded(const GUID& field) override { return deliver<&Events::fieldAdded>(field); }
  HRESULT fieldUpdated(const GUID& field) override { return deliver<&Events::fieldUpdated>(field); }
  HRESULT fieldDeleted(const GUID& field) override { return deliver<&Events::fieldDeleted>(field); }
  HRESULT userAdded(const CXString& user) override { return deliver<&Events::userAdded>(user); }
  HRESULT userUpdated(const CXString& user) override { return deliver<&Events::userUpdated>(user); }
  HRESULT userDeleted(const CXString& user) override { return deliver<&Events::userDeleted>(user); }
  HRESULT roleAdded(const CXString& role) override { return deliver<&Events::roleAdded>(role); }
  HRESULT roleUpdated(const CXString& role) override { return deliver<&Events::roleUpdated>(role); }
  HRESULT roleDeleted(const CXString& role) override { return deliver<&Events::roleDeleted>(role); }
  HRESULT roleRenamed(const CXString& role, const CXString& newName) override {
    return deliver<&Events::roleRenamed>(role, newName);
  }
};
