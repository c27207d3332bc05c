// The owner of one reference to a component. Like a raw pointer, one instance is not for several threads to change.
#pragma once

#include <concepts>
#include <cstddef>
#include <utility>

#include "platform/com/unknown.h"

template <class T>
class CInterfacePtr {
 public:
  CInterfacePtr() = default;
  CInterfacePtr(std::nullptr_t) {}

  /// Takes a new reference.
  CInterfacePtr(T* object) : object_(object) {
    if (object_) object_->AddRef();
  }
  CInterfacePtr(const CInterfacePtr& other) : CInterfacePtr(other.object_) {}
  CInterfacePtr(CInterfacePtr&& other) noexcept : object_(other.detach()) {}
  template <class U>
  requires std::convertible_to<U*, T*> CInterfacePtr(CInterfacePtr<U> other) : object_(other.detach()) {}
  ~CInterfacePtr() { release(); }

  CInterfacePtr& operator=(CInterfacePtr other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }

  /// Takes over a reference that the caller holds.
  static CInterfacePtr adopt(T* object) {
    CInterfacePtr owner;
    owner.object_ = object;
    return owner;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  operator T*() const { return object_; }

  CInterfacePtr& release() {
    if (T* object = detach()) object->Release();
    return *this;
  }

  /// Gives the reference to the caller.
  [[nodiscard]] T* detach() { return std::exchange(object_, nullptr); }

  /// Empties the pointer for a call to fill: `table->getRecord(id, record.out())`.
  T** out() { return &release().object_; }
  T** releaseForOutput() { return out(); }
  void** outVoid() { return reinterpret_cast<void**>(out()); }

  /// Puts a new reference into an out argument. E_FAIL when empty: whatever left it so has recorded the error.
  template <class U>
  HRESULT handOut(U** result) const {
    if (!result) return E_POINTER;
    *result = CInterfacePtr(*this).detach();
    return toResult(object_ != nullptr);
  }

  /// Another interface of the same object; empty when it has none.
  template <class I>
  CInterfacePtr<I> as() const;

 private:
  T* object_ = nullptr;
};

/// The interface `I` of an object; empty when it has none or is null.
template <class I, class T>
CInterfacePtr<I> queryInterface(T* object) {
  void* found = nullptr;
  if (!object || FAILED(object->QueryInterface(I::kIID, &found))) return nullptr;
  return CInterfacePtr<I>::adopt(static_cast<I*>(found));
}

template <class T>
template <class I>
CInterfacePtr<I> CInterfacePtr<T>::as() const {
  return queryInterface<I>(object_);
}

/// Whether two interface pointers lead to one object.
inline bool isSameObject(IUnknown* a, IUnknown* b) {
  return queryInterface<IUnknown>(a).get() == queryInterface<IUnknown>(b).get();
}
