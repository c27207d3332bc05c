// The objects that Java objects stand for, as 32-bit handles, since a Java object keeps its peer in an `int`.
//
// A handle that was dropped, made up or meant for another type leads to nothing. Safe to call from any thread, and
// threads that look up different objects rarely meet.
#pragma once

#include <cstdint>
#include <typeinfo>

#include "platform/com/interface_ptr.h"

using PeerHandle = int32_t;  ///< 0 for none.

/// How the references of a peer class are counted. Specialise it for a class whose last reference must be given back on
/// the main thread.
template <class T>
struct PeerCounting {
  static void add(T* object) { object->AddRef(); }
  static void release(T* object) { object->Release(); }
};

/// A counted reference to a peer.
template <class T>
class PeerRef {
 public:
  PeerRef() = default;
  /// Takes over a reference.
  explicit PeerRef(T* object) : object_(object) {}
  PeerRef(PeerRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  PeerRef& operator=(PeerRef&& other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~PeerRef() {
    if (object_) PeerCounting<T>::release(object_);
  }

  T* get() const { return object_; }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  T* object_ = nullptr;
};

struct PeerType {
  const std::type_info* type;
  void (*add)(void* object);
  void (*release)(void* object);
};

template <class T>
inline constexpr PeerType kPeerType{&typeid(T), [](void* object) { PeerCounting<T>::add(static_cast<T*>(object)); },
                                    [](void* object) { PeerCounting<T>::release(static_cast<T*>(object)); }};

namespace peer_table {

/// Takes over a reference; 0, with an error, when the table is full.
PeerHandle add(void* object, const PeerType& type);
/// With a new reference.
void* find(PeerHandle handle, const PeerType& type);

}  // namespace peer_table

/// Takes a new reference, which the table keeps until the handle is dropped.
template <class T>
PeerHandle newPeerHandle(T* object) {
  PeerCounting<T>::add(object);
  return peer_table::add(object, kPeerType<T>);
}

/// Empty when the handle leads to no such object.
template <class T>
PeerRef<T> findPeer(PeerHandle handle) {
  return PeerRef<T>(static_cast<T*>(peer_table::find(handle, kPeerType<T>)));
}

/// False when the handle led to nothing.
bool dropPeer(PeerHandle handle);

/// For when the objects' world ends while Java goes on.
void dropAllPeers();

int32_t countPeers();
