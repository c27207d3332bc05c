#include "base/containers/interface_list.h"

#include "base/error/error.h"

// An element is released only once the list is whole again, since its destructor may come back to the list.

bool CInterfaceList::checkIndex(int32_t index) const {
  return (index >= 0 && index < getCount()) || reportError(Error::kIndexOutOfRange);
}

bool CInterfaceList::insert(IUnknown* element, int32_t index) {
  if (index != getCount() && !checkIndex(index)) return false;
  try {
    elements_.emplace(elements_.begin() + index, element);
  } catch (const std::bad_alloc&) {
    return fail(Error::kListCannotGrow);
  }
  return true;
}

bool CInterfaceList::put(IUnknown* element, int32_t index) {
  if (!checkIndex(index)) return false;
  elements_[index] = element;
  return true;
}

bool CInterfaceList::remove(int32_t index) {
  if (!checkIndex(index)) return false;
  const CInterfacePtr<IUnknown> removed = std::move(elements_[index]);
  elements_.erase(elements_.begin() + index);
  return true;
}

bool CInterfaceList::removeAll() {
  const auto removed = std::exchange(elements_, {});
  return true;
}

bool CInterfaceList::get(int32_t index, IUnknown** element) const {
  if (!checkIndex(index)) return false;
  *element = CInterfacePtr(elements_[index]).detach();
  return true;
}

bool CInterfaceList::getIndex(IUnknown* element, int32_t* index) const {
  const auto found = std::ranges::find(elements_, element, &CInterfacePtr<IUnknown>::get);
  *index = static_cast<int32_t>(found - begin());
  return found != end();
}
