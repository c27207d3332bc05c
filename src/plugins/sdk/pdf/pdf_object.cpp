#include "plugins/sdk/pdf/pdf_object.h"

#include <charconv>
#include <cmath>
#include <ctime>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/pdf/pdf_writing.h"

using pdf_writing::write;

namespace {

constexpr std::string_view kHexDigits = "0123456789ABCDEF";

void appendHex(std::string& text, uint8_t byte) {
  text += kHexDigits[byte >> 4];
  text += kHexDigits[byte & 15];
}

std::string escapedLiteral(std::string_view bytes) {
  std::string text;
  for (const char c : bytes) {
    const auto byte = static_cast<uint8_t>(c);
    if (byte >= 8 && byte <= 13 && byte != 11) {
      text += {'\\', "btnvfr"[byte - 8]};
    } else if (c == '(' || c == ')' || c == '\\') {
      text += {'\\', c};
    } else if (byte >= 0x20 && byte <= 0x7E) {
      text += c;
    } else {
      text += {'\\', static_cast<char>('0' + (byte >> 6)), static_cast<char>('0' + (byte >> 3 & 7)),
               static_cast<char>('0' + (byte & 7))};
    }
  }
  return text;
}

std::string escapedName(std::string_view bytes) {
  constexpr std::string_view kSpecial("\0\t\n\v\f\r #%()/<>[]{}", 18);
  std::string text;
  for (const char c : bytes) {
    if (kSpecial.find(c) == std::string_view::npos) {
      text += c;
    } else {
      text += '#';
      appendHex(text, static_cast<uint8_t>(c));
    }
  }
  return text;
}

}  // namespace

bool pdf_writing::write(IDataStream* stream, std::string_view text) { return streams::write(stream, bytesOf(text)); }

std::string pdf_writing::referenceText(PDFReference id) {
  return std::to_string(id.number) + ' ' + std::to_string(id.generation);
}

bool CPDFObject::WriteBody(IDataStream* stream) const { return write(stream, toSyntax()); }

bool CPDFObject::WriteIndirect(PDFReference id, IDataStream* stream) const {
  return write(stream, pdf_writing::referenceText(id) + " obj\r" + toSyntax() + "\rendobj\r");
}

bool CPDFObject::WriteEntry(std::string_view key, bool addLineEnd, IDataStream* stream) const {
  return write(stream,
               CPDFText(key, PDFTextKind::kName).toSyntax() + ' ' + toSyntax() + (addLineEnd ? "\r" : std::string()));
}

std::string CPDFText::toSyntax() const {
  switch (kind) {
    case PDFTextKind::kToken:
      return bytes;
    case PDFTextKind::kLiteral:
      return '(' + escapedLiteral(bytes) + ')';
    case PDFTextKind::kHex: {
      std::string text = "<";
      for (const char c : bytes) appendHex(text, static_cast<uint8_t>(c));
      return text + '>';
    }
    case PDFTextKind::kComment:
      return '%' + bytes + '\r';
    case PDFTextKind::kName:
      return '/' + escapedName(bytes);
  }
  return bytes;
}

std::string CPDFRect::toSyntax() const {
  std::string text = "[ ";
  for (const double value : {left, bottom, right, top}) text += FormatPDFNumber(value, decimals) + ' ';
  return text + ']';
}

int64_t CPDFRect::rounded(double side) {
  constexpr double kLargest = 1e9;
  return std::abs(side) <= kLargest ? static_cast<int64_t>(side + 0.5) : 0;
}

std::string FormatPDFNumber(double value, int32_t decimals) {
  constexpr int32_t kMostDecimals = 15;
  constexpr double kWholeLimit = 0x1p63;
  decimals = std::clamp(decimals, 0, kMostDecimals);
  const double unit = std::pow(10.0, decimals);
  const double magnitude = std::abs(value);
  const double scaled = std::floor(magnitude * unit + 0.5);
  std::string text = value < 0 ? "-" : "";
  if (!(scaled < kWholeLimit)) {
    // So large that its fraction does not count.
    char digits[320] = "0";
    if (std::isfinite(magnitude)) {
      *std::to_chars(digits, std::end(digits) - 1, magnitude, std::chars_format::fixed, 0).ptr = 0;
    }
    return text + digits;
  }
  const auto units = static_cast<uint64_t>(scaled);
  const auto perWhole = static_cast<uint64_t>(unit);
  text += std::to_string(units / perWhole);
  if (units % perWhole == 0) return text;
  const std::string fraction = std::to_string(units % perWhole);
  text += '.' + std::string(decimals - fraction.size(), '0') + fraction;
  return text.substr(0, text.find_last_not_of('0') + 1);
}

std::string FormatPDFDate() {
  const time_t now = std::time(nullptr);
  tm local{};
  localtime_r(&now, &local);
  const auto minutes = (std::abs(local.tm_gmtoff) + 30) / 60;
  char text[64];
  const size_t length = std::strftime(text, sizeof text, "%Y%m%d%H%M%S", &local);
  std::snprintf(text + length, sizeof text - length, "%c%.2ld'%.2ld'", local.tm_gmtoff < 0 ? '-' : '+', minutes / 60,
                minutes % 60);
  return text;
}

bool WriteInfoObject(IDataStream* stream, PDFReference id) {
  CXString product = u"__APPLICATION__";
  product.AdaptToProduct();
  const std::string date = FormatPDFDate();
  return write(stream, pdf_writing::referenceText(id) + " obj\r<<\r") &&
         CPDFText(product.toUtf8(), PDFTextKind::kLiteral).WriteEntry("Producer", true, stream) &&
         write(stream, "/CreationDate (D:" + date + ")\r/ModDate (D:" + date + ")\r>>\rendobj\r");
}
