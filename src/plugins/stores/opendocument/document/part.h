// Reads the XML parts of a package. A part is never held as a whole, so its size matters for the time alone.
#pragma once

#include <initializer_list>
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
  virtual void startElement(const ElementPath& path, const ElementAttributes& attributes) = 0;
  virtual void endElement(const ElementPath&) {}
  /// One text may come in several pieces.
  virtual void characters(const ElementPath&, std::string_view) {}

 protected:
  ~PartListener() = default;
};

/// False for a part that is missing, is no XML, or has another root. Nothing is reported. `part` may be null.
bool odfReadPart(IAssetAccess* part, std::string_view root, std::initializer_list<PartListener*> listeners);
