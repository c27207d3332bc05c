// The values that tag files hold, apart from our libraries: trees of records and lists. What a value lacks is absent,
// and damaged bytes are never read past their end.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

/// Of four characters, the first one highest.
using TagCode = uint32_t;

consteval TagCode operator""_tag(const char* text, size_t) {
  TagCode code = 0;
  for (int i = 0; i < 4; ++i) code = code << 8 | static_cast<uint8_t>(text[i]);
  return code;
}

class CTagPack {
 public:
  using Bytes = std::span<const uint8_t>;

  struct Item {
    TagCode key = 0;  ///< 0 in a list.
    TagCode type = 0;
    Bytes data;  ///< In this machine's byte order.
    size_t offset = 0;
    size_t end = 0;  ///< Behind the padding.
  };

  /// Holds nothing.
  CTagPack() = default;
  static CTagPack newRecord();
  static CTagPack newList();
  /// From an item, whose value may be a pack again.
  explicit CTagPack(const Item& item);

  /// Takes stored bytes of either byte order. Fails for damaged ones, and for packs in packs beyond measure.
  bool loadBytes(Bytes stored);
  /// Big-endian; empty for a pack that holds nothing.
  std::vector<uint8_t> storeBytes() const;

  TagCode type() const;
  bool isRecord() const { return type() == "reco"_tag; }
  bool isList() const { return type() == "list"_tag; }
  /// Up to the first one that is damaged. They last until the pack changes.
  std::vector<Item> items() const;

  // ---- Records
  std::optional<Item> recGetItem(TagCode key) const;
  bool recHasKey(TagCode key) const { return recGetItem(key).has_value(); }
  /// An item that is there keeps its place.
  void recPut(TagCode key, TagCode type, Bytes data);
  void recPutLong(TagCode key, int32_t value);
  void recPutUString(TagCode key, std::u16string_view text);
  void recPutPack(TagCode key, const CTagPack& pack) { recPut(key, pack.type(), pack.payload()); }
  void recDelete(TagCode key);

  // ---- Lists
  void listAppend(TagCode type, Bytes data);
  void listAppendPack(const CTagPack& pack) { listAppend(pack.type(), pack.payload()); }
  void listAppendUString(std::u16string_view text);

 private:
  explicit CTagPack(TagCode type);

  Bytes payload() const { return Bytes(bytes_).subspan(sizeof(TagCode)); }
  uint32_t wordAt(size_t offset) const;
  void setWordAt(size_t offset, uint32_t word);
  void replace(size_t start, size_t end, std::span<const uint32_t> header, Bytes data);

  std::vector<uint8_t> bytes_;  ///< In this machine's byte order.
};
