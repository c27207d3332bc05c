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

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

struct Tag {
  enum class Kind { kOpen, kClose, kEmpty, kDeclaration };

  Kind kind;
  std::string_view name;
  size_t start;
  size_t end;
};

/// Finds the tags of XML text, as far as it is well formed.
class TagScanner {
 public:
  explicit TagScanner(std::string_view text) : text_(text) {}

  std::optional<Tag> next() {
    constexpr std::pair<std::string_view, std::string_view> kSkipped[] = {
        {"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};
    for (size_t start; (start = text_.find('<', at_)) != std::string_view::npos;) {
      const auto skipped =
          std::ranges::find_if(kSkipped, [&](const auto& each) { return text_.substr(start).starts_with(each.first); });
      if (skipped == std::end(kSkipped)) return tagAt(start);
      const size_t end = text_.find(skipped->second, start + skipped->first.size());
      if (end == std::string_view::npos) break;
      at_ = end + skipped->second.size();
    }
    return std::nullopt;
  }

 private:
  std::optional<Tag> tagAt(size_t start) {
    size_t end = start + 1;
    while (end < text_.size() && text_[end] != '>') {
      const char c = text_[end];
      if (c == '"' || c == '\'') end = text_.find(c, end + 1);
      if (end == std::string_view::npos) return std::nullopt;
      ++end;
    }
    if (end >= text_.size()) return std::nullopt;
    at_ = end + 1;
    const char first = text_[start + 1];
    const Tag::Kind kind = first == '/'            ? Tag::Kind::kClose
                           : first == '!'          ? Tag::Kind::kDeclaration
                           : text_[end - 1] == '/' ? Tag::Kind::kEmpty
                                                   : Tag::Kind::kOpen;
    const std::string_view inner = text_.substr(start + 1, end - start - 1);
    return Tag{kind, inner.substr(0, inner.find_first_of(" \t\r\n/")), start, at_};
  }

  const std::string_view text_;
  size_t at_ = 0;
};

/// The library follows elements by recursion, and it would expand entities.
bool isHarmless(std::string_view packet) {
  constexpr int kDeepest = 100;
  int depth = 0;
  TagScanner tags(packet);
  while (const auto tag = tags.next()) {
    if (tag->kind == Tag::Kind::kDeclaration) return false;
    if (tag->kind == Tag::Kind::kClose) --depth;
    if (tag->kind == Tag::Kind::kOpen && ++depth > kDeepest) return false;
  }
  // Files hold their packets in UTF-8. In another encoding the tags would not have been seen.
  return packet.find('\0') == std::string_view::npos;
}

/// Copies a packet without the second and later occurrences of its properties, for which the library refuses it whole.
class RepeatRemover {
 public:
  explicit RepeatRemover(std::string_view packet) : packet_(packet) {}

  std::string run() {
    TagScanner tags(packet_);
    while (const auto tag = tags.next()) visit(*tag);
    kept_ += packet_.substr(copied_);
    return std::move(kept_);
  }

 private:
  static bool isNamed(std::string_view name, std::string_view local) {
    return name.substr(name.find(':') + 1) == local;
  }

  bool isInDescription() const {
    return open_.size() >= 2 && isNamed(open_.back(), "Description") && isNamed(open_[open_.size() - 2], "RDF");
  }

  void visit(const Tag& tag) {
    if (tag.kind == Tag::Kind::kClose) {
      if (!open_.empty()) open_.pop_back();
      if (repeat_ && open_.size() == repeatDepth_) drop(*std::exchange(repeat_, std::nullopt), tag.end);
      return;
    }
    if (!repeat_ && isInDescription() && !seen_.insert(tag.name).second) {
      if (tag.kind == Tag::Kind::kEmpty) return drop(tag.start, tag.end);
      repeat_ = tag.start;
      repeatDepth_ = open_.size();
    }
    const bool isDescription = !open_.empty() && isNamed(open_.back(), "RDF") && isNamed(tag.name, "Description");
    if (!repeat_ && isDescription) visitAttributes(tag);
    if (tag.kind == Tag::Kind::kOpen) open_.push_back(tag.name);
  }

  /// Simple properties may be attributes.
  void visitAttributes(const Tag& tag) {
    const std::string_view text = packet_.substr(0, tag.end);
    size_t start = tag.start + 1 + tag.name.size();
    while ((start = text.find_first_not_of(kBlanks, start)) != std::string_view::npos) {
      const size_t quote = text.find_first_of("\"'", start);
      if (quote == std::string_view::npos) break;
      const size_t partner = text.find(text[quote], quote + 1);
      if (partner == std::string_view::npos) break;
      const std::string_view name = text.substr(start, text.find_first_of(" \t\r\n=", start) - start);
      const bool isProperty = !name.starts_with("xmlns") && !name.starts_with("rdf:") && !name.starts_with("xml:");
      if (isProperty && !seen_.insert(name).second) drop(start, partner + 1);
      start = partner + 1;
    }
  }

  void drop(size_t start, size_t end) {
    kept_ += packet_.substr(copied_, start - copied_);
    copied_ = end;
  }

  const std::string_view packet_;
  std::string kept_;
  size_t copied_ = 0;
  std::vector<std::string_view> open_;
  std::set<std::string_view> seen_;
  /// The start of the repeated element that is being passed over.
  std::optional<size_t> repeat_;
  size_t repeatDepth_ = 0;
};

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
  static const bool started = xmp_init();
  if (packet.empty() || !started || !isHarmless(packet)) return {nullptr, xmp_free};

  const std::string text = withLetters(packet);
  packet = text;
  const QuietLibrary quiet;
  XmpDocument document(xmp_new(packet.data(), packet.size()), xmp_free);
  if (document) return document;
  const std::string single = RepeatRemover(packet).run();
  if (single.size() < packet.size()) document.reset(xmp_new(single.data(), single.size()));
  return document;
}
