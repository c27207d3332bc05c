/*
 * Stores settings as one block of bytes: a magic line, nested counted lists of keys and values,
 * and a checksum over all before it. Decoding verifies the frame first and then reads in exactly
 * the order in which encodeSettings() writes, so the two must change together.
 */
#include "platform/system/settings_file.h"

#include <zlib.h>

namespace platform {
namespace {

constexpr std::string_view kMagic = "Folionix settings 1\n";
constexpr size_t kNumberSize = sizeof(uint32_t);

std::string numberBytes(size_t number) { return Setting::ofInteger(static_cast<uint32_t>(number)).bytes; }

// The length goes first, so a text may hold any bytes: "ab" takes 4 + 2.
void appendText(std::string& out, std::string_view text) { out.append(numberBytes(text.size())).append(text); }

std::string checksum(std::string_view bytes) {
  return numberBytes(::crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

/// Gives zeros and empty texts once it has run out of bytes.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  bool isGood() const { return good_; }
  bool isAtEnd() const { return rest_.empty(); }
  // Too few bytes make take() return nothing, and the number becomes 0.
  uint32_t number() { return Setting{SettingType::kInteger, take(kNumberSize)}.integer().value_or(0); }
  std::string text() { return take(number()); }

 private:
  std::string take(size_t count) {
    // Once false it stays false, so callers may read on and check at the end.
    good_ = good_ && count <= rest_.size();
    if (!good_) return {};
    std::string bytes(rest_.substr(0, count));
    rest_.remove_prefix(count);
    return bytes;
  }

  std::string_view rest_;
  bool good_ = true;
};

void readValues(Reader& reader, SettingValues& values) {
  // The count comes from the file and may be far too large; running out of bytes ends the loop.
  for (uint32_t left = reader.number(); left > 0 && reader.isGood(); --left) {
    // A name that comes twice keeps its last value.
    Setting& value = values[reader.text()];
    value.type = static_cast<SettingType>(reader.number());
    value.bytes = reader.text();
  }
}

}  // namespace

std::string encodeSettings(const SettingKeys& keys) {
  std::string out(kMagic);
  out += numberBytes(keys.size());
  for (const auto& [key, values] : keys) {
    appendText(out, key);
    out += numberBytes(values.size());
    for (const auto& [name, value] : values) {
      appendText(out, name);
      out += numberBytes(static_cast<uint32_t>(value.type));
      appendText(out, value.bytes);
    }
  }
  return out.append(checksum(out));
}

std::optional<SettingKeys> decodeSettings(std::string_view bytes) {
  // The size must be checked before the subtraction below, which would wrap around. Even without
  // keys there are 20 + 4 + 4 bytes.
  if (!bytes.starts_with(kMagic) || bytes.size() < kMagic.size() + kNumberSize) return std::nullopt;
  const std::string_view content = bytes.substr(0, bytes.size() - kNumberSize);
  if (!bytes.ends_with(checksum(content))) return std::nullopt;

  Reader reader(content.substr(kMagic.size()));
  SettingKeys keys;
  for (uint32_t left = reader.number(); left > 0 && reader.isGood(); --left) readValues(reader, keys[reader.text()]);
  // Bytes left over mean that the counts don't fit the content, so everything is rejected.
  if (!reader.isGood() || !reader.isAtEnd()) return std::nullopt;
  return keys;
}

}  // namespace platform
