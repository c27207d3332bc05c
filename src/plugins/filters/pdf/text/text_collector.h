// Gathers the text of a document up to a limit, in the order in which it comes or the largest letters first.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/text/cxstring.h"

class TextCollector {
 public:
  TextCollector(bool groupBySize, uint32_t maximumBytes) : groupBySize_(groupBySize), maximumBytes_(maximumBytes) {}

  void add(int32_t letterSize, std::u16string_view text);
  bool isFull() const { return bytes_ > limit(); }
  CXString result() const;

 private:
  /// Each group has a line end of its own, which does not count.
  size_t limit() const { return maximumBytes_ + (groupBySize_ ? groups_.size() : 0); }

  const bool groupBySize_;
  const size_t maximumBytes_;
  size_t bytes_ = 0;
  std::map<int32_t, std::string, std::greater<>> groups_;
};
