/*
 * Turns the parameters of a conversion into a text of pairs and back. Reading cuts the text at
 * blanks and hands each key and value to a fresh PairReader, which tries one kind of key after the
 * other and writes straight into the parameters being filled. Writing goes through PairWriter in a
 * fixed order and leaves out several pairs that would only repeat a default. Both directions share
 * the tables of names. One bad value makes the whole result empty, though the remaining pairs are
 * still read.
 */
#include "plugins/processors/pixel/parameters.h"

#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "base/error/error.h"

namespace {

// A row that joins a spelling to a value. Readers look for the name, whatever the case of its
// letters, and take the value; nameOf goes the other way.
template <class T>
struct Named {
  std::string_view name;
  T value;
};

constexpr Named<PictureFilter> kFilters[] = {{"None", PictureFilter::kNone},
                                             {"Blur", PictureFilter::kBlur},
                                             {"Gauss", PictureFilter::kGauss},
                                             {"Sharp", PictureFilter::kSharp}};
constexpr Named<FilterSize> kFilterSizes[] = {
    {"s", FilterSize::kSmall}, {"m", FilterSize::kMedium}, {"l", FilterSize::kLarge}};
constexpr Named<OutputFormat> kFormats[] = {{"JPEG", OutputFormat::kJpeg},  {"TIFF", OutputFormat::kTiff},
                                            {"BMP", OutputFormat::kBmp},    {"PDF", OutputFormat::kPdf},
                                            {"SCT", OutputFormat::kScitex}, {"PNG", OutputFormat::kPng},
                                            {"PCX", OutputFormat::kPcx},    {"GIF", OutputFormat::kGif}};
constexpr Named<Compression> kCompressions[] = {{"None", Compression::kNone},
                                                {"Flate", Compression::kFlate},
                                                {"RLE", Compression::kRunLength},
                                                {"JPEG", Compression::kJpeg}};
// No row stands for kKeep, so a text cannot ask for it by name. "ColorSpace=None" is a wrong
// value, and toText leaves the pair out instead.
constexpr Named<ColorSpace> kColorSpaces[] = {{"LineArt", ColorSpace::kLineArt},
                                              {"GRAY", ColorSpace::kGrey},
                                              {"RGB", ColorSpace::kRgb},
                                              {"CMYK", ColorSpace::kCmyk},
                                              {"LAB", ColorSpace::kLab}};
/// The longer endings first. Pixels have none.
constexpr Named<SizeUnit> kUnits[] = {{"%in", SizeUnit::kPercentOfPaper},
                                      {"%", SizeUnit::kPercent},
                                      {"in", SizeUnit::kInches},
                                      {"cm", SizeUnit::kCentimetres},
                                      {"pc", SizeUnit::kPicas}};

constexpr Named<bool CParameters::*> kSwitches[] = {
    {"BBox", &CParameters::isBox},
    {"EnlargeImage", &CParameters::enlarge},
    {"FlipH", &CParameters::flipHorizontally},
    {"FlipV", &CParameters::flipVertically},
    {"StoreIPTC", &CParameters::storeIptc},
    {"UseICM", &CParameters::keepProfile},
    {"UseInterlace", &CParameters::interlace},
};
constexpr Named<double CParameters::*> kCrops[] = {{"CropLeft", &CParameters::cropLeft},
                                                   {"CropTop", &CParameters::cropTop},
                                                   {"CropRight", &CParameters::cropRight},
                                                   {"CropBottom", &CParameters::cropBottom}};

bool isSame(const CXString& a, std::string_view b) { return a.equals(CXString(b), kCompareIgnoreCase); }

// A value without a row gives an empty name. toText relies on this: pixels get no unit ending, and
// a colour space without a name gets no pair.
template <class T, size_t kCount>
std::string_view nameOf(const Named<T> (&table)[kCount], T value) {
  for (const auto& entry : table) {
    if (entry.value == value) return entry.name;
  }
  return {};
}

/// The whole text as a decimal number, with a point or a comma.
std::optional<double> numberIn(const CXString& text) {
  std::string digits = text.toUtf8();
  std::ranges::replace(digits, ',', '.');
  double value = 0;
  const char* const start = digits.data() + digits.starts_with('+');
  const char* const end = digits.data() + digits.size();
  // The fixed format knows no exponent, so "1e400" stops at the e and fails because text is left
  // over. Words such as "inf" would still be taken, which the check for a finite value catches.
  const auto [rest, problem] = std::from_chars(start, end, value, std::chars_format::fixed);
  return problem == std::errc() && rest == end && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// Takes the digits at the start and ignores what follows, so "8x" is 8. Nothing comes back for an
// empty text, a leading plus or a number too large for 32 bits.
std::optional<int32_t> leadingInteger(const CXString& text) {
  const std::string digits = text.toUtf8();
  int32_t value = 0;
  const bool found = std::from_chars(digits.data(), digits.data() + digits.size(), value).ec == std::errc();
  return found ? std::optional(value) : std::nullopt;
}

/// Rounded as whole degrees and flags always were.
std::optional<int32_t> wholeNumberIn(const CXString& text) {
  const auto number = numberIn(text);
  // Adding a half before the cast turns 89.6 into 90. The bound is checked first because casting a
  // number that int32_t cannot hold is undefined.
  return number && std::abs(*number) < INT32_MAX ? std::optional(static_cast<int32_t>(*number + 0.5)) : std::nullopt;
}

bool isOn(const CXString& text) { return isSame(text, "TRUE") || leadingInteger(text).value_or(0) != 0; }

struct Measure {
  double value;
  SizeUnit unit;
};

std::optional<Measure> measureIn(CXString text) {
  SizeUnit unit = SizeUnit::kPixels;
  for (const auto& [ending, candidate] : kUnits) {
    if (!text.endsWith(CXString(ending), kCompareIgnoreCase)) continue;
    text = text.substring(0, text.length() - static_cast<uint32_t>(ending.size()));
    unit = candidate;
    break;
  }
  const auto number = numberIn(text);
  return number ? std::optional(Measure{*number, unit}) : std::nullopt;
}

/// One pair of a parameter text at a time. A reader that does not know the key leaves it to the next.
class PairReader {
 public:
  PairReader(CParameters& parameters, const CXString& key, const CXString& value)
      : parameters_(parameters), key_(key), value_(value) {}

  /// Whether the value is sound, or the key unknown.
  bool read() {
    // The chain stops at the first reader that returns true, which means that it knows the key and
    // not that the value was good. The verdict on the value is kept in isSound_, which stays true
    // when no reader knows the key.
    static_cast<void>(readSwitch() || readLoosely() || readName("Filter", kFilters, parameters_.filter) ||
                      readName("FilterSize", kFilterSizes, parameters_.filterSize) ||
                      readName("Format", kFormats, parameters_.format) ||
                      readName("Compression", kCompressions, parameters_.compression) ||
                      readName("ColorSpace", kColorSpaces, parameters_.colorSpace) || readQuality() || readMeasure());
    return isSound_;
  }

 private:
  bool is(std::string_view key) const { return isSame(key_, key); }

  bool readSwitch() {
    for (const auto& [name, member] : kSwitches) {
      if (!is(name)) continue;
      parameters_.*member = isOn(value_);
      return true;
    }
    return false;
  }

  /// Of these, a value that is no number changes nothing.
  bool readLoosely() {
    if (is("SourceDPI")) {
      parameters_.sourceResolution = numberIn(value_).value_or(parameters_.sourceResolution);
    } else if (is("RotD")) {
      parameters_.rotation = wholeNumberIn(value_).value_or(parameters_.rotation);
    } else if (is("CSExclude")) {
      parameters_.excludedSpaces = static_cast<uint8_t>(wholeNumberIn(value_).value_or(parameters_.excludedSpaces));
    } else {
      return false;
    }
    return true;
  }

  template <class T, size_t kCount>
  bool readName(std::string_view key, const Named<T> (&table)[kCount], T& member) {
    if (!is(key)) return false;
    // The value counts as wrong until a row matches. An unknown name therefore leaves the member
    // as it was and still ends the search for a reader.
    isSound_ = false;
    for (const auto& [name, value] : table) {
      if (!isSame(value_, name)) continue;
      member = value;
      isSound_ = true;
    }
    return true;
  }

  bool readQuality() {
    if (!is("JPEGQuality")) return false;
    const auto quality = leadingInteger(value_);
    isSound_ = quality && *quality >= 0 && *quality <= CParameters::kBestQuality;
    if (isSound_) parameters_.jpegQuality = *quality;
    return true;
  }

  // Several keys share this one reader, and a key may set more than one member. "Scale=50%" sets
  // width and height to 50 percent and makes them a box, while "MaxWidth=800" sets the width alone
  // and the box.
  bool readMeasure() {
    const bool isScale = is("Scale");
    const bool isWidth = isScale || is("Width") || is("MaxWidth");
    const bool isHeight = isScale || is("Height") || is("MaxHeight");
    const bool isResolution = is("Resolution");
    const auto crop = std::ranges::find_if(kCrops, [&](const auto& each) { return is(each.name); });
    if (!isWidth && !isHeight && !isResolution && crop == std::end(kCrops)) return false;

    const auto measure = measureIn(value_);
    isSound_ = measure.has_value();
    if (!measure) return true;
    const auto [number, unit] = *measure;
    // For Scale a percentage stays one, but any other unit is dropped and the number taken as
    // pixels: "Scale=2in" is a box of 2 by 2 pixels.
    const SizeUnit sizeUnit = isScale && unit != SizeUnit::kPercent ? SizeUnit::kPixels : unit;
    if (isWidth) parameters_.width = number, parameters_.widthUnit = sizeUnit;
    if (isHeight) parameters_.height = number, parameters_.heightUnit = sizeUnit;
    // This only switches the box on, so the order of the pairs matters: a BBox=0 takes effect
    // after a Scale, but not before it.
    if (isScale || is("MaxWidth") || is("MaxHeight")) parameters_.isBox = true;
    if (isResolution) {
      parameters_.resolution = number;
      // Units other than the percent sign do not count here, so "150cm" means 150 per inch.
      parameters_.resolutionMode = unit == SizeUnit::kPercent ? ResolutionMode::kPercent : ResolutionMode::kPerInch;
    }
    if (crop != std::end(kCrops)) {
      parameters_.*crop->value = number;
      // The four crops share one unit, and the last pair read decides it. After "CropLeft=10%
      // CropTop=5" both count as pixels.
      parameters_.cropUnit = unit;
    }
    return true;
  }

  CParameters& parameters_;
  const CXString& key_;
  const CXString& value_;
  bool isSound_ = true;
};

class PairWriter {
 public:
  PairWriter& add(std::string_view key, std::string_view value) {
    if (!text_.empty()) text_ += ' ';
    text_.append(key).append("=").append(value);
    return *this;
  }
  PairWriter& add(std::string_view key, int32_t value) { return add(key, std::to_string(value)); }
  PairWriter& add(std::string_view key, double value, int decimals, std::string_view unit = {}) {
    std::array<char, 400> digits{};
    const auto end = std::to_chars(digits.begin(), digits.end(), value, std::chars_format::fixed, decimals).ptr;
    return add(key, std::string(digits.data(), end).append(unit));
  }

  CXString text() const { return text_; }

 private:
  std::string text_;
};

}  // namespace

std::optional<CParameters> CParameters::read(const CXString& text) {
  constexpr std::u16string_view kBlanks = u" \t";
  CParameters parameters;
  bool isSound = true;
  std::u16string_view rest = text;
  while (true) {
    rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
    const size_t equals = rest.find(u'=');
    // Trailing words without an equals sign are dropped here. Further forward such a word joins
    // the next key: in "foo Width=10" the key is "foo Width", which no reader knows and which is
    // skipped.
    if (equals == rest.npos) break;
    // A value ends at the first blank, so "Width=10 cm" is read as 10 pixels and "cm" is left for
    // the next round.
    const size_t end = std::min(rest.find_first_of(kBlanks, equals + 1), rest.size());
    const CXString key = rest.substr(0, equals);
    const CXString value = rest.substr(equals + 1, end - equals - 1);
    if (!PairReader(parameters, key, value).read())
      isSound = reportError(PixelError::kBadParameters, key + u'=' + value);
    rest.remove_prefix(end);
  }
  return isSound ? std::optional(parameters) : std::nullopt;
}

CXString CParameters::toText() const {
  constexpr double kSmallestCrop = 0.009;
  PairWriter pairs;
  pairs.add("Resolution", resolution, 1, resolutionMode == ResolutionMode::kPercent ? "%" : "");
  if (sourceResolution > 1) pairs.add("SourceDPI", sourceResolution, 1);
  pairs.add("Width", width, 2, nameOf(kUnits, widthUnit)).add("Height", height, 2, nameOf(kUnits, heightUnit));
  for (const auto& [name, member] : kCrops) {
    // Crops up to 0.009, such as 0.005, are left out. Each written crop repeats the shared unit,
    // so whichever of them is present restores it on reading.
    if (this->*member > kSmallestCrop) pairs.add(name, this->*member, 2, nameOf(kUnits, cropUnit));
  }
  if (isBox) pairs.add("BBox", 1).add("EnlargeImage", enlarge);
  if (filter != PictureFilter::kNone) {
    pairs.add("Filter", nameOf(kFilters, filter)).add("FilterSize", nameOf(kFilterSizes, filterSize));
  }
  if (flipHorizontally) pairs.add("FlipH", 1);
  if (flipVertically) pairs.add("FlipV", 1);
  if (rotation > 0) pairs.add("RotD", rotation);
  pairs.add("JPEGQuality", jpegQuality)
      .add("Format", nameOf(kFormats, format))
      .add("Compression", nameOf(kCompressions, compression));
  if (const std::string_view name = nameOf(kColorSpaces, colorSpace); !name.empty()) pairs.add("ColorSpace", name);
  pairs.add("StoreIPTC", storeIptc).add("UseInterlace", interlace).add("UseICM", keepProfile);
  if (excludedSpaces != 0) pairs.add("CSExclude", excludedSpaces);
  return pairs.text();
}
