#include "base/resources/string_list_file.h"

#include <algorithm>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/text/iso_string.h"

namespace resources {
namespace {

constexpr uint32_t kVersion = 1;
constexpr uint32_t kMaxTextBytes = 16383;
constexpr size_t kSmallestEntry = 12;

}  // namespace

std::optional<StringEntries> decodeStringList(ByteSpan bytes) {
  ByteReader reader(bytes);
  const uint32_t version = reader.u32();
  const uint32_t count = reader.u32();
  if (version != kVersion || !reader.has(count, kSmallestEntry)) return std::nullopt;

  StringEntries entries(count);
  for (auto& [id, text] : entries) {
    id = reader.i32();
    ByteReader record = reader.subReader(reader.u32());
    text = record.utf16(record.u32());
    if (!record.ok() || record.size() > kMaxTextBytes) return std::nullopt;
  }
  if (!std::ranges::is_sorted(entries, {}, &CResourceStrings::Entry::id)) return std::nullopt;
  return entries;
}

std::vector<uint8_t> encodeStringList(const StringEntries& entries) {
  ByteWriter writer;
  writer.u32(kVersion).u32(static_cast<uint32_t>(entries.size()));
  for (const auto& [id, text] : entries) {
    writer.i32(id).u32(static_cast<uint32_t>(uisByteSize(text.length()))).u32(text.length()).utf16(text.view());
  }
  return writer.take();
}

}  // namespace resources
