/*
 * Answers each question from the raw words, with nothing cached. Container access rests on the
 * iterator, which loads an item as it arrives there and marks the end by an item without a value.
 * Lookup by key walks from the first item, so its cost grows with the item's position.
 */
#include "base/pack/pack_view.h"

#include "base/pack/pack_layout.h"
#include "base/text/code_page.h"

using namespace pack_layout;

int32_t PackView::count() const {
  if (!pack_type::isContainer(type()) || bytes_.size() < kEmptyContainerSize) return 0;
  // A list of 24 bytes that claims 1000 items gives (24 - 8) / 8 = 2.
  const size_t room = (bytes_.size() - kEmptyContainerSize) / itemHeaderSize(type());
  return static_cast<int32_t>(std::min<size_t>(storedCount(*this), room));
}

PackView PackView::operator[](FourCC key) const {
  if (!isRecord()) return {};
  for (const PackItem& item : *this) {
    if (item.key == key) return item.value;
  }
  return {};
}

std::optional<bool> PackView::asBool() const {
  const std::optional<uint8_t> byte = as<uint8_t>();
  return byte ? std::optional(*byte != 0) : std::nullopt;
}

std::optional<std::u16string> PackView::asString() const {
  const ByteSpan value = data();
  if (type() == pack_type::kText) return text::fromForeign({reinterpret_cast<const char*>(value.data()), value.size()});
  if (type() != pack_type::kUnicode) return std::nullopt;
  // An odd last byte is dropped: 5 bytes give 2 code units.
  std::u16string characters(value.size() / sizeof(char16_t), u'\0');
  std::memcpy(characters.data(), value.data(), characters.size() * sizeof(char16_t));
  return characters;
}

PackIterator::PackIterator(PackView container, uint32_t index, size_t offset)
    : container_(container), index_(index), offset_(offset) {
  if (!pack_type::isContainer(container.type())) return;
  // Tested before `readItem`, whose `subspan` needs an offset inside the bytes.
  damaged_ = offset < kFirstOffset || offset > container.bytes().size();
  if (!damaged_) readItem();
}

PackIterator& PackIterator::operator++() {
  ++index_;
  offset_ = endOffset_;
  readItem();
  return *this;
}

void PackIterator::readItem() {
  item_ = {};
  if (index_ >= storedCount(container_)) return;

  const FourCC kind = container_.type();
  const size_t header = itemHeaderSize(kind);
  const ByteSpan rest = container_.bytes().subspan(offset_);
  // Subtracting after the size test keeps a huge length from overflowing a sum.
  damaged_ = rest.size() < header || loadValue<uint32_t>(rest.data()) > rest.size() - header;
  if (damaged_) return;

  const size_t length = loadValue<uint32_t>(rest.data());
  if (kind == pack_type::kRecord) item_.key = loadValue<FourCC>(rest.data() + kWord);
  item_.value = PackView(rest.subspan(header - kWord, kWord + length));
  // The last item may lack its padding: with length 5 in a list it takes 16 bytes, but 14 are
  // enough.
  endOffset_ = offset_ + std::min(itemSize(kind, length), rest.size());
}
