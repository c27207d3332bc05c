#include "plugins/stores/zip/zipit_info.h"

#include "base/text/encoding.h"

namespace zip {
namespace {

constexpr uint16_t kLongBlock = 0x2605;
constexpr uint16_t kShortBlock = 0x2705;
constexpr size_t kCodeLength = 4;

/// The data behind the mark; a failed reader for any other block.
ByteReader openBlock(ByteSpan extra, uint16_t* id) {
  ByteReader reader(extra);
  *id = reader.u16();
  ByteReader block = reader.subReader(reader.u16());
  if (!block.consume("ZPIT")) block.invalidate();
  block.setOrder(ByteOrder::kBig);
  return block;
}

}  // namespace

std::optional<FinderInfo> readZipItInfo(ByteSpan extra) {
  uint16_t id = 0;
  ByteReader block = openBlock(extra, &id);
  if (id == kLongBlock) {
    block.skip(block.u8());
  } else if (id != kShortBlock) {
    return std::nullopt;
  }
  const std::string_view type = block.text(kCodeLength);
  const std::string_view creator = block.text(kCodeLength);
  if (!block.ok()) return std::nullopt;
  return FinderInfo{text::decode(kEncodingMacRoman, type).value_or(u""),
                    text::decode(kEncodingMacRoman, creator).value_or(u"")};
}

std::optional<uint16_t> readZipItFlags(ByteSpan extra) {
  uint16_t id = 0;
  ByteReader block = openBlock(extra, &id);
  block.skip(2 * kCodeLength);
  const uint16_t flags = block.u16();
  return id == kShortBlock && block.ok() ? std::optional(flags) : std::nullopt;
}

}  // namespace zip
