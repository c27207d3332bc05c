// Ascending record IDs in memory, four bytes each. They lie in blocks, so that a change moves few of them however long
// the list is, and a million are taken over in a few milliseconds. For one thread at a time, reads included.
#pragma once

#include <span>
#include <vector>

#include "interfaces/values/id_list.h"
#include "platform/com/com_object.h"

namespace query {

class RankedIDList final : public ComObject<IIDList> {
 public:
  /// `ids` ascend, without repeats.
  explicit RankedIDList(std::span<const int32_t> ids = {}) { assign(ids); }

  HRESULT getCount(int32_t* count) override;
  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override;
  HRESULT removeID(int32_t id, bool* found, int32_t* position) override;
  HRESULT addID(int32_t id, bool* found, int32_t* position) override;
  HRESULT findID(int32_t id, bool* found, int32_t* position) override;
  HRESULT intersect(IIDList* other) override;
  HRESULT subtract(IIDList* other) override;
  HRESULT unite(IIDList* other) override;
  HRESULT clear() override;
  HRESULT copyFrom(IIDList* other) override;

 private:
  using Block = std::vector<int32_t>;

  /// Where an ID is or would be.
  struct Slot {
    size_t block;
    size_t offset;
    bool found;
  };

  void assign(std::span<const int32_t> ids);
  Slot locate(int32_t id, bool* found, int32_t* position);
  void changed(size_t block, int32_t difference);
  /// Counts up to that block, so that changes whose positions nobody asks for cost no counting.
  int32_t startOf(size_t block);

  /// Never none. Only a sole block may be empty.
  std::vector<Block> blocks_;
  /// For each block but the first, an ID above all of those before it and not above any of its own.
  std::vector<int32_t> bounds_;
  /// The positions at which the blocks begin, as far as they are known.
  std::vector<int32_t> starts_;
  int32_t count_ = 0;
};

}  // namespace query
