// The proxies of a served catalog's tables and lists by name, ignoring case. One that closes leaves the cache by
// itself. Safe to call from any thread.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"

class PartCache : public std::enable_shared_from_this<PartCache> {
 public:
  CInterfacePtr<IUnknown> find(const CXString& name) const;
  /// Replaces an earlier proxy of that name.
  void put(const CXString& name, IUnknown* proxy);
  void remove(const CXString& name);
  void remove(IUnknown* proxy);

 private:
  class Watcher;
  struct IgnoringCase {
    bool operator()(const CXString& left, const CXString& right) const {
      return left.compareTo(right, kCompareIgnoreCase) < 0;
    }
  };

  mutable std::mutex lock_;
  std::map<CXString, CInterfacePtr<IUnknown>, IgnoringCase> proxies_;
};
