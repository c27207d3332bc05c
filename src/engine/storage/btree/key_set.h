// An ordered set of keys in a logical file, addressed by key or by position.
// Reads may run side by side; a change needs a Container::Change and the set to itself. Damage is thrown.
#pragma once

#include <functional>

#include "engine/storage/btree/key.h"

namespace storage {

class KeySet {
 public:
  /// Where a key is or would be, and whether it was there before the call.
  struct Place {
    uint32_t position;
    bool found;
  };
  using Visitor = std::function<void(Bytes key)>;

  virtual ~KeySet() = default;

  virtual uint32_t count() const = 0;
  /// The first position whose key is not below `key`.
  virtual Place find(Bytes key) const = 0;
  virtual Place insert(Bytes key) = 0;
  virtual Place remove(Bytes key) = 0;
  /// The keys are in ascending order; those already present change nothing.
  virtual void insertSorted(const KeyList& keys) = 0;
  /// Visits up to `limit` keys from a position on. The visitor must not change the set.
  virtual void scan(uint32_t position, uint32_t limit, const Visitor& visit) const = 0;
};

}  // namespace storage
