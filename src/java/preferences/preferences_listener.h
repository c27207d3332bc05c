// Tells Java when options of a session change.
#pragma once

#include "java/peers.h"
#include "services/heap/object_heap.h"
#include "services/sinks/notify_prefs.h"

/// Lives until Java stops, and keeps the session meanwhile.
class PreferencesListener final : public CObjectHeap {
 public:
  explicit PreferencesListener(CPictaraSession* session);

  bool add(const CXString& path);
  bool remove(const CXString& path);
  void reset() override;

 private:
  ~PreferencesListener() override { reset(); }

  CInterfacePtr<CNotifyPrefs> sink_;
};

template <>
struct PeerClass<PreferencesListener> {
  using Class = java::NotifyPrefs;
};

/// Listens to no path yet.
bool newPreferencesListener(CPictaraSession* session, PreferencesListener** listener);
