// Listeners by the interface that they listen with. Holds a reference to each. It takes no lock, but a list that it has
// handed out never changes, so its owner can walk that outside its own lock.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <vector>

#include "platform/com/interface_ptr.h"

class CIndexedInterfaceList {
 public:
  using List = std::vector<CInterfacePtr<IUnknown>>;

  void addIndex(const IID& iid) { lists_.try_emplace(iid); }
  bool hasIndex(const IID& iid) const { return lists_.contains(iid); }

  /// A listener that is added twice is listed twice.
  void append(const IID& iid, IUnknown* listener) {
    std::shared_ptr<const List>& list = lists_[iid];
    List longer = list ? *list : List();
    longer.emplace_back(listener);
    list = std::make_shared<const List>(std::move(longer));
  }

  /// Null when nobody listens.
  std::shared_ptr<const List> getList(const IID& iid) const {
    const auto entry = lists_.find(iid);
    return entry == lists_.end() ? nullptr : entry->second;
  }

  /// Takes out the first registration of that very pointer and hands over its reference; empty when there is none.
  CInterfacePtr<IUnknown> remove(IUnknown* listener) {
    for (auto& [iid, list] : lists_) {
      if (!list) continue;
      const auto found = std::ranges::find(*list, listener, &CInterfacePtr<IUnknown>::get);
      if (found == list->end()) continue;
      CInterfacePtr<IUnknown> removed = *found;
      List shorter(list->begin(), found);
      shorter.insert(shorter.end(), found + 1, list->end());
      list = shorter.empty() ? nullptr : std::make_shared<const List>(std::move(shorter));
      return removed;
    }
    return nullptr;
  }

 private:
  struct LargestFirst {
    bool operator()(const IID& left, const IID& right) const { return std::memcmp(&left, &right, sizeof(IID)) > 0; }
  };

  std::map<IID, std::shared_ptr<const List>, LargestFirst> lists_;
};
