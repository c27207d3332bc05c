// The base of every component class: one atomic reference count, and QueryInterface over the listed interfaces.
#pragma once

#include <atomic>
#include <type_traits>
#include <utility>

#include "platform/com/interface_ptr.h"

namespace com_detail {

/// `object` as the interface `iid`, if that is `I` or an interface that `I` extends.
template <class I>
void* match(I* object, const IID& iid) {
  if (iid == I::kIID) return object;
  if constexpr (std::is_void_v<typename I::Base>) {
    return nullptr;
  } else {
    return match<typename I::Base>(object, iid);
  }
}

template <class... Interfaces, class Object>
void* matchFirst(Object* object, const IID& iid) {
  void* found = nullptr;
  static_cast<void>((... || (found = match<Interfaces>(object, iid))));
  return found;
}

}  // namespace com_detail

/// Of two interfaces with the same id, the one listed first answers. Create objects with `makeObject`.
template <class First, class... Others>
class ComObject : public First, public Others... {
 public:
  ComObject() = default;
  ComObject(const ComObject&) = delete;
  ComObject& operator=(const ComObject&) = delete;

  HRESULT QueryInterface(const IID& iid, void** object) override {
    if (!object) return E_POINTER;
    *object = iid == IUnknown::kIID ? unknown() : findInterface(iid);
    if (!*object) return forwardQuery(iid, object);
    AddRef();
    return S_OK;
  }

  uint32_t AddRef() override { return references_.fetch_add(1, std::memory_order_relaxed) + 1; }

  uint32_t Release() override {
    const uint32_t left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
      references_.store(kDying, std::memory_order_relaxed);
      finalRelease();
      delete this;
    }
    return left;
  }

  /// Takes a reference unless the last one has gone: for registries that know objects without owning them.
  bool tryAddRef() {
    uint32_t count = references_.load(std::memory_order_relaxed);
    while (count != 0 && count < kDying) {
      if (references_.compare_exchange_weak(count, count + 1, std::memory_order_acquire)) return true;
    }
    return false;
  }

  /// The object's identity.
  IUnknown* unknown() { return static_cast<First*>(this); }

 protected:
  virtual ~ComObject() = default;

  /// Looks an id up in the object's own interfaces, taking no reference.
  virtual void* findInterface(const IID& iid) { return com_detail::matchFirst<First, Others...>(this, iid); }

  /// Asked for ids that the object does not know.
  virtual HRESULT forwardQuery(const IID& /*iid*/, void** /*object*/) { return E_NOINTERFACE; }

  /// Runs when the last reference has gone, while the object is still whole.
  virtual void finalRelease() {}

 private:
  /// The count during destruction, so that a passing reference does not destroy the object again.
  static constexpr uint32_t kDying = 1u << 30;

  std::atomic<uint32_t> references_ = 1;
};

/// The component class `Parent` with further interfaces.
template <class Parent, class... Interfaces>
class ComDerived : public Parent, public Interfaces... {
 public:
  using Parent::Parent;

  HRESULT QueryInterface(const IID& iid, void** object) override { return Parent::QueryInterface(iid, object); }
  uint32_t AddRef() override { return Parent::AddRef(); }
  uint32_t Release() override { return Parent::Release(); }

 protected:
  void* findInterface(const IID& iid) override {
    void* found = com_detail::matchFirst<Interfaces...>(this, iid);
    return found ? found : Parent::findInterface(iid);
  }
};

template <class T, class... Args>
CInterfacePtr<T> makeObject(Args&&... args) {
  return CInterfacePtr<T>::adopt(new T(std::forward<Args>(args)...));
}
