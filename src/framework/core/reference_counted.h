// Shared ownership for drawing objects, menus and the like. An object starts with no references and is deleted by the
// release that leaves it with none. The count is not atomic: an object belongs to one thread.
#pragma once

#include <cstdint>
#include <utility>

class ZT_M_ReferenceCounted {
 public:
  uint32_t AddReference() { return ++referenceCount_; }

  /// Deletes the object when this was the last reference, or when it never had one.
  uint32_t RemoveReference();

  uint32_t GetRefCount() const { return referenceCount_; }

 protected:
  ZT_M_ReferenceCounted() = default;
  ZT_M_ReferenceCounted(const ZT_M_ReferenceCounted&) {}
  ZT_M_ReferenceCounted& operator=(const ZT_M_ReferenceCounted& other) {
    if (this != &other) referenceCount_ = 0;
    return *this;
  }
  virtual ~ZT_M_ReferenceCounted() = default;

 private:
  uint32_t referenceCount_ = 0;
};

/// Holds one reference of a ZT_M_ReferenceCounted object.
template <class T>
class ZT_Ref {
 public:
  ZT_Ref() = default;
  ZT_Ref(T* object) : object_(object) {
    if (object_) object_->AddReference();
  }
  ZT_Ref(const ZT_Ref& other) : ZT_Ref(other.object_) {}
  ZT_Ref(ZT_Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ZT_Ref& operator=(ZT_Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~ZT_Ref() {
    if (object_) object_->RemoveReference();
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  T* object_ = nullptr;
};
