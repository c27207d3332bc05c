// An ordered list of components that holds one reference to each; a copy holds its own. It takes no lock.
// A bad index reports `Error::kIndexOutOfRange` and changes nothing.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/com/interface_ptr.h"

class CInterfaceList {
 public:
  int32_t getCount() const { return static_cast<int32_t>(elements_.size()); }
  bool empty() const { return elements_.empty(); }

  /// The index may equal the count.
  bool insert(IUnknown* element, int32_t index);
  bool append(IUnknown* element) { return insert(element, getCount()); }
  bool put(IUnknown* element, int32_t index);
  bool remove(int32_t index);
  bool removeAll();

  /// Hands out a new reference.
  bool get(int32_t index, IUnknown** element) const;

  /// Compares pointers. When there is no such element: false, no error, and the count as index.
  bool getIndex(IUnknown* element, int32_t* index) const;

  /// `compare(IUnknown*, IUnknown*)` answers a negative number, 0 or a positive one. Equal elements keep their order.
  template <class Compare>
  void sort(Compare compare) {
    std::stable_sort(elements_.begin(), elements_.end(),
                     [&](const auto& a, const auto& b) { return compare(a.get(), b.get()) < 0; });
  }

  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }

 private:
  bool checkIndex(int32_t index) const;

  std::vector<CInterfacePtr<IUnknown>> elements_;
};
