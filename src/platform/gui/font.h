// A typeface at one size and style, and the measures of text set in it. An immutable value that
// any thread may use; fonts with equal descriptions share one record.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/gui/types.h"

class QFont;

namespace gui {

/// Logical pixels to the inch on every screen.
inline constexpr int32_t kPixelsPerInch = 96;
inline constexpr int32_t kPointsPerInch = 72;

struct FontDescription {
  std::u16string family{};  ///< Empty for the desktop's font.
  int32_t pixelSize = 0;    ///< 0 for the size of the desktop's font.
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strikeOut = false;

  auto operator<=>(const FontDescription&) const = default;
};

struct TextFormat {
  Alignment alignment = Alignment::kLeft;
  bool wordBreak = false;
  bool singleLine = false;
  bool centerVertically = false;
  bool mnemonics = false;  ///< An ampersand underlines the next letter.
  bool endEllipsis = false;
  bool expandTabs = false;
};

class Font {
 public:
  /// The desktop's font.
  Font() = default;
  explicit Font(const FontDescription& description);

  const FontDescription& description() const;
  /// The family and size that the description resolves to.
  std::u16string family() const;
  int32_t pixelSize() const;
  int32_t ascent() const;
  int32_t cellHeight() const;
  int32_t lineHeight() const;  ///< The cell and the space between two lines.

  int32_t width(std::u16string_view text) const;
  /// How many UTF-16 units from the start of `text` fit into `width`; never half a character.
  size_t fittingLength(std::u16string_view text, int32_t width) const;
  /// The room that `text` takes when it is laid out `width` wide.
  Size measure(std::u16string_view text, int32_t width, const TextFormat& format) const;

  bool sharesRecordWith(const Font& other) const { return record_ == other.record_; }
  QFont native() const;

 private:
  struct Record;

  const Record& record() const;

  std::shared_ptr<const Record> record_;
};

}  // namespace gui
