// The values that PDF files are written with. What they write ends its lines with a single CR. Every write is true only
// when all of it reached the stream; after a failure the file is to be given up.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct IDataStream;

/// The number of an object in a PDF file. Number 0 stands for none.
struct PDFReference {
  uint32_t number = 0;
  uint16_t generation = 0;

  explicit operator bool() const { return number != 0; }
  friend auto operator<=>(const PDFReference&, const PDFReference&) = default;
};

class CPDFObject {
 public:
  virtual ~CPDFObject() = default;

  /// The value in PDF syntax.
  virtual std::string toSyntax() const = 0;

  bool WriteBody(IDataStream* stream) const;
  /// As an object of the file.
  bool WriteIndirect(PDFReference id, IDataStream* stream) const;
  /// As an entry of a dictionary. The key is given without its slash.
  bool WriteEntry(std::string_view key, bool addLineEnd, IDataStream* stream) const;
};

enum class PDFTextKind : uint8_t { kToken, kLiteral, kHex, kComment, kName };

/// A string of bytes without its delimiters and escapes. The kind steers only how it is written.
class CPDFText final : public CPDFObject {
 public:
  CPDFText() = default;
  CPDFText(std::string_view bytes, PDFTextKind kind = PDFTextKind::kToken) : bytes(bytes), kind(kind) {}

  std::string toSyntax() const override;
  friend bool operator==(const CPDFText& a, const CPDFText& b) { return a.bytes == b.bytes; }

  std::string bytes;
  PDFTextKind kind = PDFTextKind::kToken;
};

class CPDFRect final : public CPDFObject {
 public:
  static constexpr int32_t kDefaultDecimals = 5;

  CPDFRect() = default;
  CPDFRect(double left, double bottom, double right, double top, int32_t decimals = kDefaultDecimals)
      : left(left), bottom(bottom), right(right), top(top), decimals(decimals) {}

  std::string toSyntax() const override;

  double Width() const { return right - left; }
  double Height() const { return top - bottom; }
  int64_t RoundedWidth() const { return rounded(Width()); }
  int64_t RoundedHeight() const { return rounded(Height()); }

  double left = 0;
  double bottom = 0;
  double right = 0;
  double top = 0;
  int32_t decimals = kDefaultDecimals;

 private:
  /// Halves go up. 0 for what no page can measure.
  static int64_t rounded(double side);
};

/// At most that many decimal places, without trailing zeros. Halves are rounded away from zero.
std::string FormatPDFNumber(double value, int32_t decimals);

/// The time now, as the body of a PDF date.
std::string FormatPDFDate();

/// The object that names this product as the file's producer, and the time as that of its making.
bool WriteInfoObject(IDataStream* stream, PDFReference id);
