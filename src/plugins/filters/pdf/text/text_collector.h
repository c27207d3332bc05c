// Gathers the text of a document up to a limit, in the order in which it comes or the largest letters first. Where a
// text lies on its page decides whether it goes on with the word before it, begins a new one, or another line.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "base/text/cxstring.h"
#include "plugins/filters/pdf/text/page_matrix.h"

/// A text that is shown in one go.
struct PlacedText {
  std::u16string_view text;
  /// From a letter of size 1 at the text's start to the page.
  PageMatrix start;
  PagePoint end;
  /// Of a value that nobody has drawn. Drawn texts show their letters from left to right, whatever the script.
  bool isInReadingOrder = false;
};

class TextCollector {
 public:
  TextCollector(bool groupBySize, uint32_t maximumBytes) : groupBySize_(groupBySize), maximumBytes_(maximumBytes) {}

  void add(const PlacedText& shown);
  /// What follows lies elsewhere, such as on another page.
  void breakLine();
  bool isFull() const { return bytes_ > limit(); }
  CXString result();

 private:
  /// How the text of a group ends.
  struct Tail {
    size_t length = 0;
    PagePoint end;
    double letterSize = 0;
    char16_t last = 0;
  };
  /// A text of the line at hand, and where it lies along this line.
  struct Part {
    std::u16string text;
    double start = 0;
    double end = 0;
    double letterSize = 0;
  };
  struct Group {
    std::string text;
    Tail tail;
    /// What it was without its last letter, which may be an accent for the next one.
    Tail before;
    bool isLineOpen = false;
    size_t lineStart = 0;
    std::vector<Part> line;
  };
  /// How far a text begins from the end of the one before it, in letter sizes.
  struct Gap {
    double along = 0;
    double across = 0;
  };

  static Gap gapBetween(const Tail& tail, const PlacedText& next);
  /// What parts a text from the one before it.
  static std::string_view separator(const Group& group, const PlacedText& next);
  /// The first letter of a text with the accent that was set above it before; empty where there is none.
  static std::u16string accentedStart(const Group& group, const PlacedText& next);
  Group& groupFor(const PlacedText& shown);
  /// Browsers name the text of several glyphs with the first one, and a zero with the others.
  void addSilent(const PlacedText& shown);
  static void addPart(Group& group, const PlacedText& shown, std::u16string text);
  /// Puts a line of Hebrew or Arabic into the order in which it is read.
  void endLine(Group& group);
  /// Each group has a line end of its own, which does not count.
  size_t limit() const { return maximumBytes_ + (groupBySize_ ? groups_.size() : 0); }

  const bool groupBySize_;
  const size_t maximumBytes_;
  size_t bytes_ = 0;
  std::map<int32_t, Group, std::greater<>> groups_;
  Group* latest_ = nullptr;
};
