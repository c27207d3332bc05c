/*
 * Turns the parameters into a line of text or a pack, and back. The tables of keys and member
 * pointers serve both toText and fromText, so a row added there is written and read alike. save
 * and load put the line into a pack, next to the pixel converter's own pack, and loadDefaults and
 * storeAsDefaults keep such a pack as bytes in the options.
 */
#include "plugins/stores/slides/processor_parameters.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/error/error.h"
#include "base/text/number_text.h"
#include "base/values/pack_access.h"
#include "plugins/sdk/processor/parameters.h"

namespace {

using Params = CPowerPointProcParams;

constexpr FourCC kConverterPackKey = "PixC"_fcc;
constexpr GUID kDefaultsOption = "FB7270E5-4D50-42BF-BF61-892939146059"_guid;
constexpr std::u16string_view kBlanks = u" \t";

// Written as a bare word when true. There is no form for false, so a missing word means off.
struct Flag {
  const char* key;
  bool Params::*member;
};
constexpr Flag kFlags[] = {{"PPT", &Params::takesDecks},
                           {"FirstPage", &Params::firstSlideOnly},
                           {"ImgPreProc", &Params::usesConverterPack},
                           {"ScaleD", &Params::scaleDown},
                           {"ScaleU", &Params::scaleUp}};

struct Alignment {
  const char* key;
  int8_t Params::*member;
};
constexpr Alignment kAlignments[] = {{"ImgHor", &Params::horizontal}, {"ImgVer", &Params::vertical}};

struct Margin {
  const char* key;
  double Params::*member;
};
constexpr Margin kMargins[] = {
    {"ImgTop", &Params::top}, {"ImgBottom", &Params::bottom}, {"ImgLeft", &Params::left}, {"ImgRight", &Params::right}};

/// The row of that key; null when the table has none.
template <class Row, size_t kCount>
const Row* rowOf(const Row (&table)[kCount], const CXString& key) {
  const auto* found =
      std::ranges::find_if(table, [&](const Row& row) { return key.equals(row.key, kCompareIgnoreCase); });
  return found == std::end(table) ? nullptr : found;
}

/// Three decimals and a point, wherever the user lives.
CXString fixed(double value) {
  // The largest double has 309 digits before the point. With a sign, the point and three decimals
  // that makes 314, so the buffer suffices for finite values and the error code needs no check.
  char digits[400];
  const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 3).ptr;
  return std::string(digits, end);
}

// Works on a view, so the text must outlive the reader. Each read removes what it took, together
// with the one character that ended it.
class Reader {
 public:
  explicit Reader(const CXString& text) : rest_(text.view()) {}

  bool atEnd() {
    skipBlanks();
    return rest_.empty();
  }

  CXString key() {
    // From "ImgHor=1 PPT" this takes ImgHor and leaves "1 PPT". Even an empty key uses up its
    // separator, so the loop in fromText advances on each pass.
    const CXString key = take(rest_.find_first_of(u"= "));
    skipBlanks();
    return key;
  }
  CXString word() { return take(rest_.find(u' ')); }
  CXString name() {
    // A quoted name may contain spaces. If the closing quote is missing, the name runs to the end
    // of the text.
    if (!rest_.starts_with(u'"')) return word();
    rest_.remove_prefix(1);
    return take(rest_.find(u'"'));
  }
  /// Nothing is taken when there are no braces.
  std::optional<CXString> braced() {
    // In "{a b} x" the braces are at 0 and 4. Once the opening one is removed, take(3) yields "a
    // b" and drops the closing one. The first closing brace ends the text, so braces cannot be
    // nested.
    const size_t open = rest_.find(u'{');
    const size_t close = open == rest_.npos ? open : rest_.find(u'}', open);
    if (close == rest_.npos) return std::nullopt;
    rest_.remove_prefix(open + 1);
    return take(close - open - 1);
  }

 private:
  void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(kBlanks), rest_.size())); }

  /// The text before the position, with the character there dropped.
  CXString take(size_t end) {
    const CXString taken = rest_.substr(0, end);
    // The position is npos when no separator is left. The limits then make this take all that
    // remains.
    rest_.remove_prefix(std::min(end, rest_.size()));
    rest_.remove_prefix(std::min<size_t>(1, rest_.size()));
    return taken;
  }

  std::u16string_view rest_;
};

// "25%" gives 0.25 of the slide, and "2.5cm" gives 2.5 with centimetres as the unit. All margins
// share one unit, so the last one read decides it.
double readMargin(const CXString& word, Params::Unit* unit) {
  const double value = text::parseDecimal(word.toUtf8());
  *unit = word.endsWith("in", kCompareIgnoreCase)   ? Params::Unit::kInches
          : word.endsWith("cm", kCompareIgnoreCase) ? Params::Unit::kCentimetres
                                                    : Params::Unit::kSlide;
  return word.endsWith("%") ? value / 100 : value;
}

}  // namespace

CXString CPowerPointProcParams::toText() const {
  // save relies on this empty text to refuse parameters without a name.
  if (fileName.isEmpty()) return {};
  CXString text = CXString("FileName=") + quotedName(fileName);
  for (const Flag& flag : kFlags) {
    if (this->*flag.member) text += CXString(' ') + CXString(flag.key);
  }
  for (const Alignment& alignment : kAlignments) {
    const int32_t value = this->*alignment.member;
    // Zero is the middle and also the default, so it can be left out.
    if (value != 0) text += CXString(' ') + CXString(alignment.key) + '=' + CXString(value);
  }
  // The unit travels only as a suffix of the margins. Fractions have none: 0.25 at the top is
  // written as ImgTop=0.250, and 2 inches as ImgTop=2.000in.
  const CXString suffix = unit == Unit::kInches ? "in" : unit == Unit::kCentimetres ? "cm" : "";
  for (const Margin& margin : kMargins) {
    constexpr double kLeast = 0.001;
    const double value = this->*margin.member;
    // Anything closer to zero than the third decimal is left out and read back as 0.
    if (std::abs(value) >= kLeast) text += CXString(' ') + CXString(margin.key) + '=' + fixed(value) + suffix;
  }
  if (!converterText.isEmpty()) text += CXString(" PixConv={") + converterText + '}';
  return text;
}

CPowerPointProcParams CPowerPointProcParams::fromText(const CXString& text) {
  CPowerPointProcParams read;
  // The member is on by default, but the text mentions ScaleD only when it is on. Without this
  // line, a user's choice to turn it off would be lost.
  read.scaleDown = false;
  for (Reader reader(text); !reader.atEnd();) {
    const CXString key = reader.key();
    if (key.equals("FileName", kCompareIgnoreCase)) {
      read.fileName = reader.name();
    } else if (key.equals("PixConv", kCompareIgnoreCase)) {
      read.converterText = reader.braced().value_or(read.converterText);
    } else if (const Flag* flag = rowOf(kFlags, key)) {
      read.*flag->member = true;
    } else if (const Alignment* alignment = rowOf(kAlignments, key)) {
      read.*alignment->member = static_cast<int8_t>(text::parseInteger(reader.word().toUtf8()));
    } else if (const Margin* margin = rowOf(kMargins, key)) {
      read.*margin->member = readMargin(reader.word(), &read.unit);
    }
  }
  return read;
}

bool CPowerPointProcParams::save(IPack* pack) const {
  const CXString text = toText();
  if (text.isEmpty() || !packs::put(pack, kParameterTextKey, text)) return false;
  // The line is in the pack by now, so a failure from here on can leave the pack with the text
  // alone.
  const auto converter = queryInterface<IPack>(converterPack.get());
  return !converter || SUCCEEDED(pack->recPutPack(kConverterPackKey, converter));
}

CPowerPointProcParams CPowerPointProcParams::load(IPack* pack) {
  CPowerPointProcParams loaded;
  CXString text;
  CInterfacePtr<IPack> converter;
  // This assignment replaces the whole struct, so it must come before the converter's pack is set.
  // Without a stored line the member defaults remain, with scaleDown on.
  if (packs::has(pack, kParameterTextKey) && packs::read(pack, kParameterTextKey, &text)) loaded = fromText(text);
  if (packs::has(pack, kConverterPackKey) && packs::read(pack, kConverterPackKey, &converter)) {
    loaded.converterPack = converter.as<IPackSDK>();
  }
  return loaded;
}

CPowerPointProcParams CPowerPointProcParams::loadDefaults(IOptions* options) {
  const ErrorSilencer quiet;
  uint32_t size = 0;
  // The first call only asks for the size, and the second fills a buffer of that size. Any failure
  // on the way ends in the defaults.
  if (!options || FAILED(options->getOptionBinaryValueSize(kDefaultsOption, &size)) || size == 0) return {};
  std::vector<uint8_t> stored(size);
  if (FAILED(options->getOptionBinaryValue(kDefaultsOption, stored.data(), size, &size))) return {};
  const auto pack = newPack(stored);
  // Reverses the swapByteOrder(true) of storeAsDefaults, and must do so before load reads any
  // value.
  return pack && SUCCEEDED(pack->swapByteOrder(false)) ? load(pack) : CPowerPointProcParams();
}

void CPowerPointProcParams::storeAsDefaults(IOptions* options) const {
  const ErrorSilencer quiet;
  const auto pack = newRecordPack();
  // The swap follows save, so that it covers all that was written. Any failure up to here, such as
  // a missing file name, leaves the stored defaults as they were.
  if (!options || !pack || !save(pack) || FAILED(pack->swapByteOrder(true))) return;
  const auto bytes = packs::bytes(pack);
  options->setOptionBinaryValue(kDefaultsOption, bytes.data(), static_cast<uint32_t>(bytes.size()));
}
