// Reads the XML parts of a package. A part is never held as a whole, so its size matters for the time alone.
#pragma once

#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "base/xml/xml_parser.h"

struct IAssetAccess;

/// The names of the elements that are open, the root first. Names are local names.
class ElementPath {
 public:
  size_t depth() const { return depth_; }
  std::string_view operator[](size_t level) const { return names_[level]; }
  std::string_view name() const { return names_[depth_ - 1]; }
  std::string_view parent() const { return depth_ > 1 ? std::string_view(names_[depth_ - 2]) : std::string_view(); }

  void push(std::string_view name);
  void pop() { --depth_; }

 private:
  std::vector<std::string> names_;
  size_t depth_ = 0;
};

class ElementAttributes {
 public:
  explicit ElementAttributes(std::span<const xml::Attribute> attributes) : attributes_(attributes) {}

  bool has(std::string_view name) const { return find(name) != nullptr; }
  /// Empty when there is none.
  CXString operator[](std::string_view name) const;

 private:
  const xml::Attribute* find(std::string_view name) const;

  std::span<const xml::Attribute> attributes_;
};

/// Hears one part or several in document order. The path ends with the element that starts or ends, or has the text.
class PartListener {
 public:
  /// Its size is in bytes.
  virtual void startPart(uint64_t) {}
  virtual void startElement(const ElementPath& path, const ElementAttributes& attributes) = 0;
  virtual void endElement(const ElementPath&) {}
  /// One text may come in several pieces.
  virtual void characters(const ElementPath&, std::string_view) {}
  /// Whether the rest of the part says nothing new. When no listener wants it, it is not read.
  virtual bool isSatisfied() const { return false; }

 protected:
  ~PartListener() = default;
};

/// The most fonts, objects and the like that a listener keeps. Only a document that means harm has more.
inline constexpr size_t kMostKept = 100'000;

/// A few kilobytes can stand for gigabytes of XML, which would take minutes.
inline constexpr uint64_t kLargestPart = 256 << 20;

/// False for a part that is missing, is no XML, has another root, or is larger than `limit`. Nothing is reported.
/// `part` may be null.
bool odfReadPart(IAssetAccess* part, std::string_view root, const std::vector<PartListener*>& listeners,
                 uint64_t limit = kLargestPart);
