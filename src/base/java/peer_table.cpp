#include "base/java/peer_table.h"

#include <deque>

#include "base/error/error.h"

namespace {

// A handle is, from its low end, the number of a part of the table, a place in it, and the generation of that place.
constexpr uint32_t kPartBits = 6;
constexpr uint32_t kPlaceBits = 16;
constexpr uint32_t kParts = 1 << kPartBits;
constexpr uint32_t kPlaces = 1 << kPlaceBits;
constexpr uint32_t kGenerations = 1 << (32 - kPartBits - kPlaceBits);
/// So many places of a part must be free before one is used again, which keeps old handles from fitting for long.
constexpr size_t kRested = 64;

struct Place {
  void* object = nullptr;
  const PeerType* type = nullptr;
  uint32_t generation = 1;
};

class Part {
 public:
  /// 0 when it is full.
  uint32_t add(void* object, const PeerType& type) {
    const std::scoped_lock guard(lock_);
    uint32_t index = static_cast<uint32_t>(places_.size());
    if (free_.size() > kRested || (index == kPlaces && !free_.empty())) {
      index = free_.front();
      free_.pop_front();
    } else if (index == kPlaces) {
      return 0;
    } else {
      places_.emplace_back();
    }
    Place& place = places_[index];
    place.object = object;
    place.type = &type;
    return place.generation << kPlaceBits | index;
  }

  void* find(uint32_t key, const PeerType& type) {
    const std::scoped_lock guard(lock_);
    const Place* place = at(key);
    if (!place || *place->type->type != *type.type) return nullptr;
    type.add(place->object);
    return place->object;
  }

  Place take(uint32_t key) {
    const std::scoped_lock guard(lock_);
    Place* place = at(key);
    return place ? empty(*place) : Place();
  }

  std::vector<Place> takeAll() {
    const std::scoped_lock guard(lock_);
    std::vector<Place> taken;
    for (Place& place : places_) {
      if (place.object) taken.push_back(empty(place));
    }
    return taken;
  }

  size_t count() {
    const std::scoped_lock guard(lock_);
    return places_.size() - free_.size();
  }

 private:
  Place* at(uint32_t key) {
    const uint32_t index = key & (kPlaces - 1);
    if (index >= places_.size()) return nullptr;
    Place& place = places_[index];
    return place.object && place.generation == key >> kPlaceBits ? &place : nullptr;
  }

  Place empty(Place& place) {
    const Place taken = place;
    place.object = nullptr;
    place.generation = place.generation + 1 < kGenerations ? place.generation + 1 : 1;
    free_.push_back(static_cast<uint32_t>(&place - places_.data()));
    return taken;
  }

  std::mutex lock_;
  std::vector<Place> places_;
  std::deque<uint32_t> free_;
};

/// Never destroyed, since Java's threads outlive `main`.
std::array<Part, kParts>& parts() {
  static auto& instance = *new std::array<Part, kParts>;
  return instance;
}

Part& partOf(PeerHandle handle) { return parts()[static_cast<uint32_t>(handle) % kParts]; }
uint32_t keyOf(PeerHandle handle) { return static_cast<uint32_t>(handle) >> kPartBits; }

}  // namespace

PeerHandle peer_table::add(void* object, const PeerType& type) {
  static std::atomic<uint32_t> next = 0;
  for (uint32_t tries = 0; tries < kParts; ++tries) {
    const uint32_t part = next++ % kParts;
    if (const uint32_t key = parts()[part].add(object, type)) return static_cast<PeerHandle>(key << kPartBits | part);
  }
  type.release(object);
  fail(Error::kOutOfMemory);
  return 0;
}

void* peer_table::find(PeerHandle handle, const PeerType& type) { return partOf(handle).find(keyOf(handle), type); }

bool dropPeer(PeerHandle handle) {
  const Place place = partOf(handle).take(keyOf(handle));
  if (place.object) place.type->release(place.object);
  return place.object != nullptr;
}

void dropAllPeers() {
  for (Part& part : parts()) {
    for (const Place& place : part.takeAll()) place.type->release(place.object);
  }
}

int32_t countPeers() {
  size_t count = 0;
  for (Part& part : parts()) count += part.count();
  return static_cast<int32_t>(count);
}
