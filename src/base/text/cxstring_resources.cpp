// The members of CXString that need texts from resources: loading, sizes and measurements.
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "base/resources/module_resources.h"
#include "base/resources/resource_strings.h"
#include "base/text/cxstring.h"
#include "base/text/number_text.h"
#include "base/time/field_scanner.h"

namespace {

constexpr uint32_t kLongestResourceText = 1022;

constexpr std::pair<const char16_t*, const char16_t*> kProductPlaceholders[] = {
    {u"__APPLICATION__", u"Folionix"}, {u"__COMPANY__", u"Orvid"}, {u"__HOMEPAGE__", u"http://www.orvid.example"}};

// Numbers of the module's texts, as passed to `moduleString`. Members without a value follow on
// from the one before, so inserting one in the middle would shift the rest.
enum class UnitText : uint32_t {
  kInches = 100,
  kCentimetres,
  kMillimetres,
  kPixels,
  kPoints,
  kPicas,
  kBytes = 200,
  kKilobytes,
  kMegabytes,
  kGigabytes,
};

/// Each is 1,024 times the one before.
constexpr std::array kByteUnits = {UnitText::kBytes, UnitText::kKilobytes, UnitText::kMegabytes, UnitText::kGigabytes};
constexpr double kByteUnitStep = 1024;

// The defaults describe inches and are what `lengthUnit` answers for an unknown unit.
struct LengthUnit {
  MeasurementUnit unit = MeasurementUnit::kInches;
  UnitText text = UnitText::kInches;
  /// 0 stands for the resolution.
  double perInch = 1;
  int decimals = 0;
};

constexpr double kPointsPerInch = 72;
constexpr int64_t kPointsPerPica = 12;
// Indexed by the value of `MeasurementUnit`, so the rows must keep the order of that enum. Picas
// are given in points per inch, because they are computed through whole points.
constexpr LengthUnit kLengthUnits[] = {
    {MeasurementUnit::kInches, UnitText::kInches, 1, 2},
    {MeasurementUnit::kCentimetres, UnitText::kCentimetres, 2.54, 1},
    {MeasurementUnit::kMillimetres, UnitText::kMillimetres, 25.4, 1},
    {MeasurementUnit::kPoints, UnitText::kPoints, kPointsPerInch, 0},
    {MeasurementUnit::kPixels, UnitText::kPixels, 0, 0},
    {MeasurementUnit::kPicas, UnitText::kPicas, kPointsPerInch, 0},
};

LengthUnit lengthUnit(MeasurementUnit unit) {
  const auto index = static_cast<size_t>(unit);
  return index < std::size(kLengthUnits) ? kLengthUnits[index] : LengthUnit();
}

/// The number at the start of a text, with either decimal separator.
double leadingNumber(const CXString& text) {
  // Trimmed first, as a leading blank would end the number before it began.
  const std::string plain = text.trimmed().toUtf8();
  return text::parseDecimal(plain.substr(0, plain.find_first_not_of("+-0123456789.,")));
}

/// The value with four significant digits.
std::string fourDigits(double value) {
  // Each comparison that holds adds a decimal: 97.65625 meets two and becomes "97.66". The limits
  // lie below the powers of ten so that 9.9996 rounds to "10.00" and not to a fifth digit.
  const int decimals = (value <= 9.999) + (value <= 99.99) + (value <= 999.9);
  char buffer[32];
  std::string digits(buffer, std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr);
  // `to_chars` writes a point in any locale; it is exchanged for the user's separator.
  if (decimals > 0) digits[digits.size() - decimals - 1] = oiuGetDecimalPtChar();
  return digits;
}

/// A pica's text is part of those of points and pixels, so it counts only when no letters follow.
bool namesPicas(const CXString& text) {
  const CXString mark = moduleString(UnitText::kPicas);
  const int32_t at = text.indexOf(mark);
  return at != CXString::kNotFound &&
         text.substring(at + mark.length()).view().find_first_not_of(u" 0123456789") == std::u16string_view::npos;
}

double pointsOfPicaText(CXString text) {
  // The mark becomes a blank so that picas and points scan as two fields; `text` is a copy, so the
  // caller's string is unchanged.
  text.replaceAllSubstrings(moduleString(UnitText::kPicas), u" ");
  auto fields = scanFields(text.toUtf8(), " ");
  // Makes both indexes valid for shorter input and drops further fields. Fields 3 and 6 give 3 *
  // 12 + 6 = 42 points.
  fields.resize(2);
  return static_cast<double>(fields[0] * kPointsPerPica + fields[1]);
}

}  // namespace

void CXString::loadRsrc(const tRsrcFileRec* list, uint32_t id, uint8_t language) {
  CXString raw;
  rsrcLoadString(list, language, static_cast<int32_t>(id), &raw);
  *this = raw.substring(0, kLongestResourceText);
  // Resources spell a line break as a backslash and an "n". The length limit was applied before
  // this, so product names may lengthen the text beyond it.
  replaceAllSubstrings(u"\\n", u"\r");
  AdaptToProduct();
}

CXString CXString::fromRsrc(const tRsrcFileRec* list, uint32_t id, uint8_t language) {
  CXString result;
  result.loadRsrc(list, id, language);
  return result;
}

void CXString::AdaptToProduct() {
  // Spares texts without placeholders the three searches.
  if (text_.find(u"__") == std::u16string::npos) return;
  for (const auto& [placeholder, value] : kProductPlaceholders) replaceAllSubstrings(placeholder, value);
}

void CXString::MessageBoxMe() const {
  // Printing may change `errno`, so it is put back for the caller.
  const int reason = errno;
  std::fprintf(stderr, "Debugging: %s\n", getCharBuf());
  errno = reason;
}

void CXString::floatToString(double value, uint32_t decimals) {
  *this = text::formatDecimal(value, static_cast<int>(decimals));
}

bool CXString::stringToFloat(double* value) const {
  *value = text::parseDecimal(toUtf8());
  return true;
}

void CXString::byteCountToString(uint64_t bytes) {
  constexpr double kLargestShown = 9999;
  auto value = static_cast<double>(static_cast<int64_t>(bytes));
  size_t unit = 0;
  // Moves up a unit while more than four digits would show, but never past gigabytes. 9999 stays
  // in bytes; 10000 becomes 9.765625 kilobytes, shown as "9.766".
  for (; value > kLargestShown && unit + 1 < kByteUnits.size(); ++unit) value /= kByteUnitStep;
  *this = (unit == 0 ? fromNumber(static_cast<int64_t>(bytes)) : CXString(fourDigits(value))) + u' ' +
          moduleString(kByteUnits[unit]);
}

uint64_t CXString::byteCountFromString() const {
  // Tries the units from the largest down. Bytes are not tested: index 0 is what remains when no
  // other name matches, so a bare number counts as bytes.
  size_t unit = kByteUnits.size() - 1;
  while (unit > 0 && !endsWith(moduleString(kByteUnits[unit]), kCompareIgnoreCase)) --unit;
  const double bytes = leadingNumber(*this) * std::pow(kByteUnitStep, unit);
  // Converting a double of 2^64 or more to the integer is undefined, so it is capped here; the
  // next line turns negative values into 0.
  if (bytes >= 0x1p64) return UINT64_MAX;
  return bytes > 0 ? static_cast<uint64_t>(bytes) : 0;
}

void CXString::measurementToString(double inches, MeasurementUnit unit, double resolution) {
  const LengthUnit shown = lengthUnit(unit);
  const double value = inches * (unit == MeasurementUnit::kPixels ? resolution : shown.perInch);
  // Without a resolution there is no pixel count to show.
  if (unit == MeasurementUnit::kPixels && resolution == 0) {
    *this = u"-";
  } else if (unit == MeasurementUnit::kPicas) {
    // Part points are cut off, not rounded up. 1.25 inches are 90 points, shown as 7 picas and
    // "06" points.
    const int64_t points = std::llround(std::trunc(value));
    Format(u"%d%s%02d", points / kPointsPerPica, moduleString(shown.text), points % kPointsPerPica);
  } else {
    *this = CXString(text::formatDecimal(value, shown.decimals)) + u' ' + moduleString(shown.text);
  }
}

double CXString::measurementFromString(MeasurementUnit unit, double resolution) const {
  // A unit named in the text overrides the one passed in. The loop does not stop at a match, so
  // the last one in the table wins; picas come last and so prevail over points.
  for (const LengthUnit& candidate : kLengthUnits) {
    const bool isNamed =
        candidate.unit == MeasurementUnit::kPicas ? namesPicas(*this) : contains(moduleString(candidate.text));
    if (isNamed) unit = candidate.unit;
  }
  if (unit == MeasurementUnit::kPicas) return pointsOfPicaText(*this) / kPointsPerInch;
  // A resolution of 0 counts as 72 pixels per inch, which also avoids dividing by zero.
  if (unit == MeasurementUnit::kPixels) return leadingNumber(*this) / (resolution != 0 ? resolution : kPointsPerInch);
  // An unknown unit has 1 per inch, so its number is read as inches.
  return leadingNumber(*this) / lengthUnit(unit).perInch;
}
