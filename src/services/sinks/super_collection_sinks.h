// The sinks for a collection of several catalogs. See notify_sink.h.
#pragma once

#include "interfaces/notify/super_collection_events.h"
#include "services/sinks/notify_sink.h"

// Passes the events of a collection of catalogs on to plain functions. Every event starts with the
// ID of the catalog concerned, so one sink can serve the whole collection and its callback can
// tell the catalogs apart. The classes do not depend on each other: each lists its events once for
// the base class, which keeps one callback slot for each, and its overrides only forward to
// `deliver`. Registering and unregistering are inherited.
class CNotifyClosingSC final : public NotifySink<INotifyClosingSC, &INotifyClosingSC::hasClosed> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT hasClosed(int32_t catalogID) override { return deliver<&Events::hasClosed>(catalogID); }
};

// `recordAdded` and `recordDeleted` take the same three numbers, so the compiler does not notice
// if their callbacks, the first and the third, are swapped.
class CNotifySuperCollectionRecords final
    : public NotifySink<INotifySuperCollectionRecords, &INotifySuperCollectionRecords::recordAdded,
                        &INotifySuperCollectionRecords::recordUpdated, &INotifySuperCollectionRecords::recordDeleted,
                        &INotifySuperCollectionRecords::collectionChanged> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT recordAdded(int32_t catalogID, int32_t id, int32_t position) override {
    return deliver<&Events::recordAdded>(catalogID, id, position);
  }
  // With the context in front, the callback for this event has six parameters; both positions and
  // `moved` are passed on unchanged.
  HRESULT recordUpdated(int32_t catalogID, int32_t id, int32_t from, int32_t to, bool moved) override {
    return deliver<&Events::recordUpdated>(catalogID, id, from, to, moved);
  }
  HRESULT recordDeleted(int32_t catalogID, int32_t id, int32_t position) override {
    return deliver<&Events::recordDeleted>(catalogID, id, position);
  }
  HRESULT collectionChanged(int32_t catalogID, int32_t count) override {
    return deliver<&Events::collectionChanged>(catalogID, count);
  }
};

// All three callbacks have the same type, and only their order tells them apart. `deliver` still
// finds the right one, because a slot's type is made from the event itself and not from the
// signature.
class CNotifyTableRecordsSC final
    : public NotifySink<INotifyTableRecordsSC, &INotifyTableRecordsSC::recordAdded,
                        &INotifyTableRecordsSC::recordUpdated, &INotifyTableRecordsSC::recordDeleted> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT recordAdded(int32_t catalogID, int32_t id) override { return deliver<&Events::recordAdded>(catalogID, id); }
  HRESULT recordUpdated(int32_t catalogID, int32_t id) override {
    return deliver<&Events::recordUpdated>(catalogID, id);
  }
  HRESULT recordDeleted(int32_t catalogID, int32_t id) override {
    return deliver<&Events::recordDeleted>(catalogID, id);
  }
};

// Catalog and field are both `int32_t`, so a callback that declares them the other way round
// compiles and gets them mixed up. The catalog comes first.
class CNotifyTableLayoutSC final
    : public NotifySink<INotifyTableLayoutSC, &INotifyTableLayoutSC::fieldAdded, &INotifyTableLayoutSC::fieldUpdated,
                        &INotifyTableLayoutSC::fieldDeleted> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT fieldAdded(int32_t catalogID, int32_t field) override {
    return deliver<&Events::fieldAdded>(catalogID, field);
  }
  HRESULT fieldUpdated(int32_t catalogID, int32_t field) override {
    return deliver<&Events::fieldUpdated>(catalogID, field);
  }
  HRESULT fieldDeleted(int32_t catalogID, int32_t field) override {
    return deliver<&Events::fieldDeleted>(catalogID, field);
  }
};

// The four events in the middle carry only the catalog ID and share a signature, so their
// callbacks must be given in exactly this order. The first and the last differ, by the name and
// the flag.
class CNotifyDBPropertiesSC final
    : public NotifySink<INotifyDBPropertiesSC, &INotifyDBPropertiesSC::nameChanged,
                        &INotifyDBPropertiesSC::writeAccessPasswordChanged,
                        &INotifyDBPropertiesSC::catalogPropertiesChanged, &INotifyDBPropertiesSC::isDamaged,
                        &INotifyDBPropertiesSC::userPermsChanged, &INotifyDBPropertiesSC::accessibleHasChanged> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT nameChanged(int32_t catalogID, const CXString& name) override {
    return deliver<&Events::nameChanged>(catalogID, name);
  }
  HRESULT writeAccessPasswordChanged(int32_t catalogID) override {
    return deliver<&Events::writeAccessPasswordChanged>(catalogID);
  }
  HRESULT catalogPropertiesChanged(int32_t catalogID) override {
    return deliver<&Events::catalogPropertiesChanged>(catalogID);
  }
  // An event, not a question: the result is that of `deliver`, and `S_OK` says nothing about the
  // state of the catalog.
  HRESULT isDamaged(int32_t catalogID) override { return deliver<&Events::isDamaged>(catalogID); }
  HRESULT userPermsChanged(int32_t catalogID) override { return deliver<&Events::userPermsChanged>(catalogID); }
  // A posted call carries the value from the time of the event, so a callback may see false and
  // then true although the catalog is already accessible again.
  HRESULT accessibleHasChanged(int32_t catalogID, bool accessible) override {
    return deliver<&Events::accessibleHasChanged>(catalogID, accessible);
  }
};
