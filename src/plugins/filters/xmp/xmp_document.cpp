#include "plugins/filters/xmp/xmp_document.h"

#include <charconv>
#include <iostream>
#include <mutex>
#include <optional>
#include <set>
#include <streambuf>
#include <string>
#include <string_view>
#include <vector>

#include "base/text/utf8.h"
#include "plugins/sdk/metadata/xmp_text.h"

namespace {

/// The library follows elements by recursion, and it would expand entities.
bool isHarmless(std::string_view packet) {
  using metadata::XmlTag;
  constexpr int kDeepest = 100;
  int depth = 0;
  metadata::XmlTags tags(packet);
  while (const auto tag = tags.next()) {
    if (tag->kind == XmlTag::Kind::kDeclaration) return false;
    if (tag->kind == XmlTag::Kind::kClose) --depth;
    if (tag->kind == XmlTag::Kind::kOpen && ++depth > kDeepest) return false;
  }
  // Files hold their packets in UTF-8. In another encoding the tags would not have been seen.
  return packet.find('\0') == std::string_view::npos;
}

/// The list of files from which Photoshop has copied something can be a hundred times as long as all the rest.
std::string withoutAncestors(std::string_view packet) {
  constexpr std::string_view kStart = "<photoshop:DocumentAncestors>";
  constexpr std::string_view kEnd = "</photoshop:DocumentAncestors>";
  const size_t start = packet.find(kStart);
  const size_t end = packet.find(kEnd, std::min(start, packet.size()));
  if (end == std::string_view::npos) return std::string(packet);
  return std::string(packet.substr(0, start)).append(packet.substr(end + kEnd.size()));
}

/// The library reads a letter beyond ASCII as a blank when it is written as a reference.
std::string withLetters(std::string_view packet) {
  constexpr std::string_view kStart = "&#";
  constexpr uint32_t kFirstBeyondAscii = 0x80;
  const auto isLetter = [](uint32_t code) {
    return code >= kFirstBeyondAscii && code < 0x110000 && (code < 0xD800 || code > 0xDFFF) &&
           (code & 0xFFFE) != 0xFFFE;
  };
  std::string result;
  for (size_t start; (start = packet.find(kStart)) != std::string_view::npos;) {
    result += packet.substr(0, start);
    packet.remove_prefix(start);
    const bool isHexadecimal = packet.substr(kStart.size()).starts_with('x');
    const char* const digits = packet.data() + kStart.size() + isHexadecimal;
    const char* const end = packet.data() + packet.size();
    uint32_t code = 0;
    const auto [last, error] = std::from_chars(digits, end, code, isHexadecimal ? 16 : 10);
    const bool isReplaced = error == std::errc() && last != end && *last == ';' && isLetter(code);
    if (isReplaced) {
      text::appendCodePoint(result, code);
    } else {
      result += kStart;
    }
    packet.remove_prefix(isReplaced ? last + 1 - packet.data() : kStart.size());
  }
  result += packet;
  return result;
}

/// Swallows what the library writes to std::cerr about a damaged packet, and nothing from other threads.
class QuietLibrary {
 public:
  QuietLibrary() {
    const std::scoped_lock guard(lock_);
    if (users_++ == 0) target_ = std::cerr.rdbuf(&filter_);
    isQuiet_ = true;
  }
  QuietLibrary(const QuietLibrary&) = delete;
  QuietLibrary& operator=(const QuietLibrary&) = delete;
  ~QuietLibrary() {
    const std::scoped_lock guard(lock_);
    isQuiet_ = false;
    if (--users_ == 0) std::cerr.rdbuf(target_);
  }

 private:
  struct Filter final : std::streambuf {
    int_type overflow(int_type c) override {
      return isQuiet_ ? traits_type::not_eof(c) : target_->sputc(traits_type::to_char_type(c));
    }
    std::streamsize xsputn(const char* text, std::streamsize count) override {
      return isQuiet_ ? count : target_->sputn(text, count);
    }
    int sync() override { return isQuiet_ ? 0 : target_->pubsync(); }
  };

  static inline std::mutex lock_;
  static inline int users_ = 0;
  static inline Filter filter_;
  static inline std::streambuf* target_ = nullptr;
  static inline thread_local bool isQuiet_ = false;
};

}  // namespace

XmpDocument parseXmp(std::span<const uint8_t> bytes) {
  std::string_view packet(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // Containers may pad the packet, and some programs add a second one to a JPEG file.
  packet = packet.substr(0, packet.find("<?xpacket end"));
  packet = packet.substr(0, packet.rfind('>') + 1);
  const std::string described = withoutAncestors(packet);
  packet = described;
  static const bool started = xmp_init();
  if (packet.empty() || !started || !isHarmless(packet)) return {nullptr, xmp_free};

  const std::string text = withLetters(packet);
  packet = text;
  const QuietLibrary quiet;
  XmpDocument document(xmp_new(packet.data(), packet.size()), xmp_free);
  if (document) return document;
  const std::string single = metadata::withoutRepeatedProperties(packet);
  if (single.size() < packet.size()) document.reset(xmp_new(single.data(), single.size()));
  return document;
}
