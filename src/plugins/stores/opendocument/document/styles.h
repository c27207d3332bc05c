// The fonts and the page size that a document's parts declare.
#pragma once

#include <unordered_set>

#include "plugins/stores/opendocument/document/part.h"

/// Hears styles and content one after the other. A part that declares no fonts is searched for those of its styles.
class FontListener final : public PartListener {
 public:
  /// One a line.
  const CXString& fonts() const { return fonts_; }

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override;
  void endElement(const ElementPath& path) override;
  /// A part declares its fonts first.
  bool isSatisfied() const override { return hasDeclared_; }

 private:
  void add(const CXString& family);

  CXString fonts_;
  std::unordered_set<CXString> known_;
  bool declaresFonts_ = false;
  bool hasDeclared_ = false;  ///< All of them.
  std::vector<CXString> ofStyles_;
};

/// Finds the page of the standard layout, or else of the first one.
class PageSizeListener final : public PartListener {
 public:
  struct Size {
    double width = 0;  ///< In inches.
    double height = 0;
  };
  Size size() const;

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override;

 private:
  struct Layout {
    CXString name;
    std::optional<Size> size{};
  };

  std::vector<Layout> layouts_;
  std::optional<CXString> firstLayout_;  ///< Of the first master page.
  std::optional<CXString> standardLayout_;
};
