// The listeners of option paths, each kept alive while it is registered. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/options/options_mgr.h"
#include "platform/com/interface_ptr.h"

class CNotifyOptionsMgr {
 public:
  /// A listener is registered at most once for a path.
  bool addListener(const CXString& path, INotifyPrefsChanged* listener);
  /// False when the path has an entry, but not this listener.
  bool removeListener(const CXString& path, INotifyPrefsChanged* listener);
  void removeListenerEverywhere(INotifyPrefsChanged* listener);

  /// Calls, with no lock held, the listeners of the paths that `changedPath` begins with; or only those of one of them.
  void notify(const CXString& changedPath, const CXString* registeredPath = nullptr);

  bool hasListeners(const CXString& path);
  /// An entry outlasts its last listener until `purgeEmpty`, which answers the paths that it has dropped.
  bool hasEntries();
  std::vector<CXString> purgeEmpty();

 private:
  using Listener = CInterfacePtr<INotifyPrefsChanged>;

  std::mutex lock_;
  std::map<CXString, std::vector<Listener>> listeners_;
};
