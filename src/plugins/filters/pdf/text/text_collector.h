// Gathers the text of a document up to a limit, in the order in which it comes or the largest letters first. Where a
// text lies on its page decides whether it goes on with the word before it, begins a new one, or another line.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/text/cxstring.h"
#include "plugins/filters/pdf/text/matrix.h"

/// A text that is shown in one go.
struct PlacedText {
  std::u16string_view text;
  /// From a letter of size 1 at the text's start to the page.
  Matrix start;
  Point end;
};

class TextCollector {
 public:
  TextCollector(bool groupBySize, uint32_t maximumBytes) : groupBySize_(groupBySize), maximumBytes_(maximumBytes) {}

  void add(const PlacedText& shown);
  /// What follows lies elsewhere, such as on another page.
  void breakLine();
  bool isFull() const { return bytes_ > limit(); }
  CXString result() const;

 private:
  struct Group {
    std::string text;
    Point end;
    double letterSize = 0;
    bool isLineOpen = false;
  };

  /// What parts the text from the one before it.
  static std::string_view separator(const Group& before, const PlacedText& next);
  /// Each group has a line end of its own, which does not count.
  size_t limit() const { return maximumBytes_ + (groupBySize_ ? groups_.size() : 0); }

  const bool groupBySize_;
  const size_t maximumBytes_;
  size_t bytes_ = 0;
  std::map<int32_t, Group, std::greater<>> groups_;
};
