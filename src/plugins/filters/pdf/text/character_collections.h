// Characters by their numbers in the collections of Adobe, which fonts without a Unicode map use.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

/// Empty for a number that the collection lacks.
std::u16string_view japan1Text(uint16_t cid);
std::u16string_view gb1Text(uint16_t cid);

class CharacterCollection {
 public:
  /// The texts one by one, from number 0 on. One of several units has 0xE000 + their number before it.
  explicit CharacterCollection(std::u16string_view texts);

  std::u16string_view text(uint16_t cid) const { return cid < texts_.size() ? texts_[cid] : std::u16string_view(); }

 private:
  std::vector<std::u16string_view> texts_;
};
