/*
 * Edits XMP packets as plain text, so whatever is not removed is copied as it stands. A scanner
 * delivers tag after tag, from which the remover keeps a stack of open elements and asks about the
 * properties directly in an rdf:Description, be they elements or attributes. Unwanted spans are
 * cut out or overwritten with blanks. One entry point asks whether a name has occurred before, the
 * other whether it is among the names that the packet's own prefixes give to the listed
 * properties.
 */
#include "plugins/sdk/metadata/xmp_text.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>
#include <vector>

namespace metadata {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";

/// Copies a packet without some of its properties.
class PropertyRemover {
 public:
  /// Asks of each property, by its name with the prefix.
  using Question = std::function<bool(std::string_view name)>;

  PropertyRemover(std::string_view packet, Question isUnwanted, bool leavesBlanks)
      : packet_(packet), isUnwanted_(std::move(isUnwanted)), leavesBlanks_(leavesBlanks) {}

  // For one call only, since it moves the result out.
  std::string run() {
    XmlTags tags(packet_);
    while (const auto tag = tags.next()) visit(*tag);
    // The text behind the last dropped span, or the whole packet when nothing was dropped.
    kept_ += packet_.substr(copied_);
    return std::move(kept_);
  }

 private:
  static bool isNamed(std::string_view name, std::string_view local) {
    // Without a colon, npos + 1 wraps to 0 and the whole name is compared.
    return name.substr(name.find(':') + 1) == local;
  }

  bool isInDescription() const {
    return open_.size() >= 2 && isNamed(open_.back(), "Description") && isNamed(open_[open_.size() - 2], "RDF");
  }

  void visit(const XmlTag& tag) {
    if (tag.kind == XmlTag::Kind::kClose) {
      if (!open_.empty()) open_.pop_back();
      // The stack is popped first, so its size is back to what it was when the element began. With
      // RDF and Description open that is 2, and closing tags further inside leave 3 or more.
      if (unwanted_ && open_.size() == unwantedDepth_) drop(*std::exchange(unwanted_, std::nullopt), tag.end);
      return;
    }
    // Inside an element that is being dropped nothing is asked, which keeps dropped spans from
    // overlapping.
    if (!unwanted_ && isInDescription() && isUnwanted_(tag.name)) {
      // No closing tag will follow, so the span is complete already.
      if (tag.kind == XmlTag::Kind::kEmpty) return drop(tag.start, tag.end);
      unwanted_ = tag.start;
      unwantedDepth_ = open_.size();
    }
    // The tag itself is not on the stack yet, so its parent is the last entry.
    const bool isDescription = !open_.empty() && isNamed(open_.back(), "RDF") && isNamed(tag.name, "Description");
    if (!unwanted_ && isDescription) visitAttributes(tag);
    if (tag.kind == XmlTag::Kind::kOpen) open_.push_back(tag.name);
  }

  /// Simple properties may be attributes.
  void visitAttributes(const XmlTag& tag) {
    // Cut at the end of the tag, so that no search runs into the content behind it.
    const std::string_view text = packet_.substr(0, tag.end);
    size_t start = tag.start + 1 + tag.name.size();
    while ((start = text.find_first_not_of(kBlanks, start)) != std::string_view::npos) {
      const size_t quote = text.find_first_of("\"'", start);
      if (quote == std::string_view::npos) break;
      const size_t partner = text.find(text[quote], quote + 1);
      if (partner == std::string_view::npos) break;
      const std::string_view name = text.substr(start, text.find_first_of(" \t\r\n=", start) - start);
      const bool isOfSyntax = name.starts_with("xmlns") || name.starts_with("rdf:") || name.starts_with("xml:");
      // Declarations of namespaces must stay, since other names still use their prefixes. Of the
      // syntax attributes only `rdf:about` is asked about.
      if ((!isOfSyntax || name == "rdf:about") && isUnwanted_(name)) drop(start, partner + 1);
      start = partner + 1;
    }
  }

  void drop(size_t start, size_t end) {
    // Spans have to come in ascending order, or the length would wrap.
    kept_ += packet_.substr(copied_, start - copied_);
    // One blank for each dropped byte keeps the length of the packet.
    if (leavesBlanks_) kept_.append(end - start, ' ');
    copied_ = end;
  }

  const std::string_view packet_;
  const Question isUnwanted_;
  const bool leavesBlanks_;
  std::string kept_;
  size_t copied_ = 0;
  // Names of the open elements, outermost first, as views into the packet.
  std::vector<std::string_view> open_;
  /// The start of the unwanted element that is being passed over.
  std::optional<size_t> unwanted_;
  size_t unwantedDepth_ = 0;
};

/// With each prefix that the packet declares for the schema.
void addNames(std::string_view packet, const XmpProperty& property, std::set<std::string>& names) {
  constexpr std::string_view kDeclaration = "xmlns:";
  for (size_t at = 0; (at = packet.find(kDeclaration, at)) != std::string_view::npos;) {
    at += kDeclaration.size();
    const size_t quote = packet.find_first_of("\"'", at);
    if (quote == std::string_view::npos) return;
    const std::string_view value = packet.substr(quote + 1);
    // The value runs to the partner of its own quote, so the other kind of quote may occur in it.
    if (value.substr(0, value.find(packet[quote])) != property.schema) continue;
    // A packet that declares `ps` for the schema of Credit adds `ps:Credit`.
    names.insert(std::string(packet.substr(at, packet.find_first_of(" \t\r\n=", at) - at)) + ':' +
                 std::string(property.name));
  }
}

}  // namespace

std::optional<XmlTag> XmlTags::next() {
  constexpr std::pair<std::string_view, std::string_view> kSkipped[] = {
      {"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};
  for (size_t start; (start = text_.find('<', at_)) != std::string_view::npos;) {
    const auto skipped =
        std::ranges::find_if(kSkipped, [&](const auto& each) { return text_.substr(start).starts_with(each.first); });
    if (skipped == std::end(kSkipped)) return tagAt(start);
    // The search starts behind the opening, so `<!-->` does not count as a whole comment.
    const size_t end = text_.find(skipped->second, start + skipped->first.size());
    if (end == std::string_view::npos) break;
    at_ = end + skipped->second.size();
  }
  return std::nullopt;
}

std::optional<XmlTag> XmlTags::tagAt(size_t start) {
  size_t end = start + 1;
  while (end < text_.size() && text_[end] != '>') {
    const char c = text_[end];
    // A > within quotes does not end the tag.
    if (c == '"' || c == '\'') end = text_.find(c, end + 1);
    if (end == std::string_view::npos) return std::nullopt;
    ++end;
  }
  if (end >= text_.size()) return std::nullopt;
  at_ = end + 1;
  const char first = text_[start + 1];
  const XmlTag::Kind kind = first == '/'            ? XmlTag::Kind::kClose
                            : first == '!'          ? XmlTag::Kind::kDeclaration
                            : text_[end - 1] == '/' ? XmlTag::Kind::kEmpty
                                                    : XmlTag::Kind::kOpen;
  const std::string_view inner = text_.substr(start + 1, end - start - 1);
  // The name of a closing tag is empty, because its text starts with the slash at which the name
  // ends.
  return XmlTag{kind, inner.substr(0, inner.find_first_of(" \t\r\n/")), start, at_};
}

std::string withoutRepeatedProperties(std::string_view packet) {
  // One set serves attributes and elements of all descriptions, so a property given as an
  // attribute loses a later element of the same name.
  std::set<std::string_view> seen;
  return PropertyRemover(
             packet, [&](std::string_view name) { return !seen.insert(name).second; }, false)
      .run();
}

std::string withBlankProperties(std::string_view packet, std::span<const XmpProperty> properties) {
  std::set<std::string> names;
  for (const XmpProperty& property : properties) addNames(packet, property, names);
  return PropertyRemover(
             packet, [&](std::string_view name) { return names.contains(std::string(name)); }, true)
      .run();
}

}  // namespace metadata
