// The text of XMP packets, as far as it is well formed.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace metadata {

struct XmlTag {
  enum class Kind { kOpen, kClose, kEmpty, kDeclaration };

  Kind kind;
  std::string_view name;
  size_t start;
  size_t end;
};

/// The tags of a text that outlives the object.
class XmlTags {
 public:
  explicit XmlTags(std::string_view text) : text_(text) {}
  std::optional<XmlTag> next();

 private:
  std::optional<XmlTag> tagAt(size_t start);

  const std::string_view text_;
  size_t at_ = 0;
};

struct XmpProperty {
  std::string_view schema;
  std::string_view name;
};

/// Without the second and later occurrences of properties, and of the name that programs give the file, each its own.
/// For either, libraries refuse a packet whole.
std::string withoutRepeatedProperties(std::string_view packet);
/// With blanks in place of the properties, so that everything else keeps its place.
std::string withBlankProperties(std::string_view packet, std::span<const XmpProperty> properties);

}  // namespace metadata
