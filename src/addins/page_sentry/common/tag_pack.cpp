#include "addins/page_sentry/common/tag_pack.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

constexpr size_t kWord = sizeof(uint32_t);
constexpr size_t kFirstItem = 2 * kWord;
/// No tag file has so many packs in packs.
constexpr int kMaxDepth = 256;

constexpr bool isContainer(TagCode type) { return type == "reco"_tag || type == "list"_tag; }
constexpr size_t padded(size_t length) { return (length + kWord - 1) & ~(kWord - 1); }

/// Nothing for a type that is none of ours.
std::optional<size_t> unitOf(TagCode type) {
  switch (type) {
    case "Byte"_tag:
    case "Bool"_tag:
      return 1;
    case "Shrt"_tag:
    case "UChr"_tag:
      return 2;
    case "Long"_tag:
    case "reco"_tag:
    case "list"_tag:
      return kWord;
    case "Dble"_tag:
    case "Lo64"_tag:
      return 8;
    case "gUid"_tag:
      return 16;
    default:
      return std::nullopt;
  }
}

void reverseEach(std::span<uint8_t> data, size_t unit) {
  for (; data.size() >= unit; data = data.subspan(unit)) std::ranges::reverse(data.first(unit));
}

/// Between this machine's byte order and that of files, which are big-endian.
class ByteOrderWalk {
 public:
  explicit ByteOrderWalk(bool isFromFile) : isFromFile_(isFromFile) {}

  /// Of a whole value, type code first. False when an item does not lie within its pack.
  bool swap(std::span<uint8_t> value) { return swapData(swapWord(value.data()), value.subspan(kWord), 0); }

 private:
  /// Answers the word in this machine's order.
  uint32_t swapWord(uint8_t* bytes) const {
    uint32_t before = 0;
    std::memcpy(&before, bytes, kWord);
    if constexpr (std::endian::native == std::endian::big) return before;
    std::reverse(bytes, bytes + kWord);
    uint32_t after = 0;
    std::memcpy(&after, bytes, kWord);
    return isFromFile_ ? after : before;
  }

  bool swapData(TagCode type, std::span<uint8_t> data, int depth) {
    if (isContainer(type)) return depth < kMaxDepth && swapItems(type, data, depth);
    if constexpr (std::endian::native == std::endian::big) return true;
    if (type == "gUid"_tag) {
      for (; data.size() >= 16; data = data.subspan(16)) {
        reverseEach(data.first(4), 4);
        reverseEach(data.subspan(4, 4), 2);
      }
    } else if (const size_t unit = unitOf(type).value_or(1); unit > 1) {
      reverseEach(data, unit);
    }
    return true;
  }

  bool swapItems(TagCode type, std::span<uint8_t> data, int depth) {
    if (data.size() < kWord) return false;
    uint32_t count = swapWord(data.data());
    const size_t header = type == "reco"_tag ? 3 * kWord : 2 * kWord;
    for (data = data.subspan(kWord); count > 0; --count) {
      if (data.size() < header) return false;
      const uint32_t length = swapWord(data.data());
      if (type == "reco"_tag) swapWord(data.data() + kWord);
      const TagCode itemType = swapWord(data.data() + header - kWord);
      if (length > data.size() - header || !swapData(itemType, data.subspan(header, length), depth + 1)) return false;
      data = data.subspan(std::min(header + padded(length), data.size()));
    }
    return true;
  }

  const bool isFromFile_;
};

CTagPack::Bytes bytesOf(std::u16string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size() * sizeof(char16_t)};
}

}  // namespace

CTagPack::CTagPack(TagCode type) : bytes_(kFirstItem) { setWordAt(0, type); }
CTagPack CTagPack::newRecord() { return CTagPack("reco"_tag); }
CTagPack CTagPack::newList() { return CTagPack("list"_tag); }

CTagPack::CTagPack(const Item& item) : bytes_(kWord + item.data.size()) {
  setWordAt(0, item.type);
  std::ranges::copy(item.data, bytes_.begin() + kWord);
}

bool CTagPack::loadBytes(Bytes stored) {
  bytes_.clear();
  if (stored.size() < kWord) return false;
  const TagCode type = TagCode{stored[0]} << 24 | stored[1] << 16 | stored[2] << 8 | stored[3];
  bytes_.assign(stored.begin(), stored.end());
  // A value that begins with no known type is taken to be in this machine's order.
  const bool isSound =
      unitOf(type) ? ByteOrderWalk(true).swap(bytes_) : !isContainer(this->type()) || !storeBytes().empty();
  if (!isSound) bytes_.clear();
  if (!isContainer(this->type())) return isSound;
  // Items are appended behind the last one, whatever follows it in the file.
  const auto all = items();
  bytes_.resize(all.empty() ? kFirstItem : padded(all.back().end));
  return true;
}

std::vector<uint8_t> CTagPack::storeBytes() const {
  std::vector<uint8_t> stored = bytes_;
  if (!stored.empty() && !ByteOrderWalk(false).swap(stored)) stored.clear();
  return stored;
}

TagCode CTagPack::type() const { return bytes_.empty() ? 0 : wordAt(0); }

uint32_t CTagPack::wordAt(size_t offset) const {
  uint32_t word = 0;
  std::memcpy(&word, bytes_.data() + offset, kWord);
  return word;
}

void CTagPack::setWordAt(size_t offset, uint32_t word) { std::memcpy(bytes_.data() + offset, &word, kWord); }

std::vector<CTagPack::Item> CTagPack::items() const {
  std::vector<Item> items;
  if (!isContainer(type()) || bytes_.size() < kFirstItem) return items;
  const size_t header = isRecord() ? 3 * kWord : 2 * kWord;
  size_t offset = kFirstItem;
  for (uint32_t left = wordAt(kWord); left > 0 && bytes_.size() - offset >= header; --left) {
    const size_t length = wordAt(offset);
    const size_t start = offset + header;
    if (length > bytes_.size() - start) break;
    const size_t end = std::min(start + padded(length), bytes_.size());
    items.push_back({isRecord() ? wordAt(offset + kWord) : 0, wordAt(start - kWord),
                     Bytes(bytes_).subspan(start, length), offset, end});
    offset = end;
  }
  return items;
}

std::optional<CTagPack::Item> CTagPack::recGetItem(TagCode key) const {
  if (!isRecord()) return std::nullopt;
  const auto all = items();
  const auto found = std::ranges::find(all, key, &Item::key);
  return found == all.end() ? std::nullopt : std::optional(*found);
}

void CTagPack::replace(size_t start, size_t end, std::span<const uint32_t> header, Bytes data) {
  std::vector<uint8_t> item(header.size_bytes() + (header.empty() ? 0 : padded(data.size())));
  if (!header.empty()) std::memcpy(item.data(), header.data(), header.size_bytes());
  std::ranges::copy(data, item.begin() + static_cast<ptrdiff_t>(header.size_bytes()));
  const auto rest =
      bytes_.erase(bytes_.begin() + static_cast<ptrdiff_t>(start), bytes_.begin() + static_cast<ptrdiff_t>(end));
  bytes_.insert(rest, item.begin(), item.end());
}

void CTagPack::recPut(TagCode key, TagCode type, Bytes data) {
  const auto old = recGetItem(key);
  const uint32_t header[] = {static_cast<uint32_t>(data.size()), key, type};
  if (!old) setWordAt(kWord, wordAt(kWord) + 1);
  replace(old ? old->offset : bytes_.size(), old ? old->end : bytes_.size(), header, data);
}

void CTagPack::recPutLong(TagCode key, int32_t value) {
  recPut(key, "Long"_tag, {reinterpret_cast<const uint8_t*>(&value), sizeof value});
}

void CTagPack::recPutUString(TagCode key, std::u16string_view text) { recPut(key, "UChr"_tag, bytesOf(text)); }

void CTagPack::recDelete(TagCode key) {
  const auto old = recGetItem(key);
  if (!old) return;
  setWordAt(kWord, wordAt(kWord) - 1);
  replace(old->offset, old->end, {}, {});
}

void CTagPack::listAppend(TagCode type, Bytes data) {
  const uint32_t header[] = {static_cast<uint32_t>(data.size()), type};
  setWordAt(kWord, wordAt(kWord) + 1);
  replace(bytes_.size(), bytes_.size(), header, data);
}

void CTagPack::listAppendUString(std::u16string_view text) { listAppend("UChr"_tag, bytesOf(text)); }
