#include "plugins/filters/pdf/text/character_collections.h"

CharacterCollection::CharacterCollection(std::u16string_view texts) {
  constexpr char16_t kMark = 0xE000;
  constexpr char16_t kLongest = 8;
  for (size_t i = 0; i < texts.size();) {
    const bool isMarked = texts[i] > kMark && texts[i] <= kMark + kLongest;
    const size_t length = isMarked ? texts[i++] - kMark : 1;
    texts_.push_back(texts.substr(i, length));
    i += length;
  }
}
