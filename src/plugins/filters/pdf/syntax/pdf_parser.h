// Reads PDF syntax from bytes that it borrows. How deep a value may nest and how many it may hold is limited.
#pragma once

#include "base/bytes/byte_order.h"
#include "plugins/filters/pdf/syntax/pdf_value.h"

class PdfParser {
 public:
  explicit PdfParser(ByteSpan bytes) : bytes_(bytes) {}

  size_t position() const { return position_; }
  /// What reading up to here has cost, counted as bytes. A value that is made takes longer than its few bytes, and most
  /// of all one that needs memory of its own.
  uint64_t work() const { return position_ + kWorkPerValue * values_ + kWorkPerBlock * blocks_; }
  bool atEnd() const { return position_ >= bytes_.size(); }
  /// Whether anything so far depended on the bytes ending where they do. More bytes may then give another result.
  bool hasMetEnd() const { return hasMetEnd_; }

  /// Passes over white space and comments; false at the end.
  bool skipBlanks();
  void skip(size_t count) { position_ = std::min(bytes_.size(), position_ + count); }
  /// One line end of any form.
  void skipLineEnd();
  /// Skips `expected` if it comes next, behind blanks, as a word of its own.
  bool consumeWord(std::string_view expected);

  /// Goes behind the next place where the word stands between blanks; false when there is none.
  bool skipPast(std::string_view word);

  /// Empty, with the position somewhere behind, when there is no value.
  std::optional<PdfValue> readValue();
  /// A number without sign or point.
  std::optional<uint64_t> readUnsigned();

 private:
  static constexpr int32_t kDeepest = 100;
  static constexpr uint64_t kMostValues = 1'000'000;
  static constexpr uint64_t kWorkPerValue = 8;
  static constexpr uint64_t kWorkPerBlock = 16;

  /// -1 at the end.
  int peek(size_t ahead = 0);
  std::string_view readWord();
  std::optional<PdfValue> readValue(int32_t depth);
  std::optional<PdfValue> readArray(int32_t depth);
  std::optional<PdfValue> readDictionary(int32_t depth);
  void countLongList(size_t items);
  PdfValue readWordValue();
  PdfValue readNumberOrReference(double number);
  std::string readName();
  std::string readLiteral();
  void readEscape(std::string& text);
  std::string readHex();

  ByteSpan bytes_;
  size_t position_ = 0;
  uint64_t values_ = 0;
  uint64_t mostValues_ = 0;
  uint64_t blocks_ = 0;
  bool hasMetEnd_ = false;
};

namespace pdf_syntax {

constexpr bool isBlank(int c) { return c == ' ' || c == '\n' || c == '\r' || c == '\f' || c == '\0' || c == '\t'; }
constexpr int hexDigit(int c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}
/// The number at the start of the word; a comma serves as a point too.
std::optional<double> parseNumber(std::string_view word);

}  // namespace pdf_syntax
