// The base of all preferences objects: a view of one pack of a session's cached options. A change made through one
// object is seen by all others over that pack. One thread uses an object at a time.
//
// `child` makes the object hold its session by a child reference (see session_ref.h).
#pragma once

#include "interfaces/options/options_mgr.h"
#include "services/heap/object_heap.h"
#include "services/preferences/pack_lookup.h"
#include "services/preferences/session_ref.h"

// Without a session these ask the process's options manager, for the calling thread's user.
bool getOptionsUserName(CPictaraSession* session, CXString* name);
bool getOptionsUserID(CPictaraSession* session, CXString* id);
CInterfacePtr<IOptionsMgr> getOptionsManager(CPictaraSession* session);
bool getRootOptionPack(IPack** root, CPictaraSession* session);

/// With `create`, a missing record is made but not put into the options.
bool findUserRecord(CPictaraSession* session, bool create, const CXString& userID, IPack** record);
bool getUserRecordOfSession(CPictaraSession* session, bool create, IPack** record);
bool getSharedSetsRecordOfSession(IPack** record, CPictaraSession* session, bool create);

class CBasePrefs : public CObjectHeap {
 public:
  /// False for a null pack.
  bool initialize(CPictaraSession* session, bool child, IPack* pack);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const { return session_.handOut(session); }
  bool getUserRecord(bool create, IPack** record) const { return getUserRecordOfSession(session(), create, record); }
  bool getSharedSetsRecord(bool create, IPack** record) const {
    return getSharedSetsRecordOfSession(record, session(), create);
  }
  /// Replaces the record with the same user name, in the cached options only.
  bool storeUserRecord(IPack* record);

 protected:
  using CObjectHeap::CObjectHeap;

  void initializeBase(CPictaraSession* session, bool child);
  bool setPack(IPack* pack);

  CPictaraSession* session() const { return session_.get(); }
  bool isChild() const { return session_.isChild(); }
  IPack* pack() const { return pack_; }

 private:
  SessionRef session_;
  CInterfacePtr<IPack> pack_;
};

namespace prefs {

/// Makes an object, and hands it out if its `initialize` succeeds.
template <class Prefs, class... Args>
bool create(Prefs** result, Args&&... args) {
  *result = nullptr;
  const auto object = makeObject<Prefs>();
  return object->initialize(std::forward<Args>(args)...) && SUCCEEDED(object.handOut(result));
}

}  // namespace prefs
