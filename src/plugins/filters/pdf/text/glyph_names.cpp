#include "plugins/filters/pdf/text/glyph_names.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "base/text/utf8.h"
#include "plugins/filters/pdf/text/encodings.h"

namespace pdf_text {
namespace {

/// Names of glyphs in the order of their codes.
struct GlyphRun {
  char16_t first;
  std::string_view names;
};

/// In the encoding of PDF texts.
constexpr GlyphRun kDocumentGlyphs[] = {
    {0x18, "breve caron circumflex dotaccent hungarumlaut ogonek ring tilde"},
    {0x20,
     "space exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk plus "
     "comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less equal "
     "greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash "
     "bracketright asciicircum underscore grave a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft "
     "bar braceright asciitilde"},
    {0x80,
     "bullet dagger daggerdbl ellipsis emdash endash florin fraction guilsinglleft guilsinglright minus "
     "perthousand quotedblbase quotedblleft quotedblright quoteleft quoteright quotesinglbase trademark fi fl "
     "Lslash OE Scaron Ydieresis Zcaron dotlessi lslash oe scaron zcaron"},
    {0xA0,
     "Euro exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine guillemotleft "
     "logicalnot"},
    {0xAE,
     "registered macron degree plusminus twosuperior threesuperior acute mu paragraph periodcentered cedilla "
     "onesuperior ordmasculine guillemotright onequarter onehalf threequarters questiondown Agrave Aacute "
     "Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave Iacute "
     "Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute "
     "Ucircumflex Udieresis Yacute Thorn germandbls agrave aacute acircumflex atilde adieresis aring ae ccedilla "
     "egrave eacute ecircumflex edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute "
     "ocircumflex otilde odieresis divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis"}};

/// In Unicode.
constexpr GlyphRun kLetters[] = {
    {0x100,
     "Amacron amacron Abreve abreve Aogonek aogonek Cacute cacute Ccircumflex ccircumflex Cdotaccent cdotaccent Ccaron "
     "ccaron Dcaron dcaron Dcroat dcroat Emacron emacron Ebreve ebreve Edotaccent edotaccent Eogonek eogonek Ecaron "
     "ecaron Gcircumflex gcircumflex Gbreve gbreve Gdotaccent gdotaccent Gcommaaccent gcommaaccent Hcircumflex "
     "hcircumflex Hbar hbar Itilde itilde Imacron imacron Ibreve ibreve Iogonek iogonek Idotaccent dotlessi IJ ij "
     "Jcircumflex jcircumflex Kcommaaccent kcommaaccent kgreenlandic Lacute lacute Lcommaaccent lcommaaccent Lcaron "
     "lcaron Ldot ldot Lslash lslash Nacute nacute Ncommaaccent ncommaaccent Ncaron ncaron napostrophe Eng eng Omacron "
     "omacron Obreve obreve Ohungarumlaut ohungarumlaut OE oe Racute racute Rcommaaccent rcommaaccent Rcaron rcaron "
     "Sacute sacute Scircumflex scircumflex Scedilla scedilla Scaron scaron Tcommaaccent tcommaaccent Tcaron tcaron "
     "Tbar tbar Utilde utilde Umacron umacron Ubreve ubreve Uring uring Uhungarumlaut uhungarumlaut Uogonek uogonek "
     "Wcircumflex wcircumflex Ycircumflex ycircumflex Ydieresis Zacute zacute Zdotaccent zdotaccent Zcaron zcaron "
     "longs"},
    {0x2C6, "circumflex caron"},
    {0x2D8, "breve dotaccent ring ogonek tilde hungarumlaut"},
    {0x391, "Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu Nu Xi Omicron Pi Rho"},
    {0x3A3, "Sigma Tau Upsilon Phi Chi Psi Omega"},
    {0x3B1,
     "alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu nu xi omicron pi rho sigma1 sigma tau upsilon "
     "phi chi psi omega"},
    // Cyrillic letters are known by the numbers of a registry.
    {0x401,
     "afii10023 afii10051 afii10052 afii10053 afii10054 afii10055 afii10056 afii10057 afii10058 afii10059 afii10060 "
     "afii10061"},
    {0x40E, "afii10062 afii10145"},
    {0x410,
     "afii10017 afii10018 afii10019 afii10020 afii10021 afii10022 afii10024 afii10025 afii10026 afii10027 afii10028 "
     "afii10029 afii10030 afii10031 afii10032 afii10033 afii10034 afii10035 afii10036 afii10037 afii10038 afii10039 "
     "afii10040 afii10041 afii10042 afii10043 afii10044 afii10045 afii10046 afii10047 afii10048 afii10049 afii10065 "
     "afii10066 afii10067 afii10068 afii10069 afii10070 afii10072 afii10073 afii10074 afii10075 afii10076 afii10077 "
     "afii10078 afii10079 afii10080 afii10081 afii10082 afii10083 afii10084 afii10085 afii10086 afii10087 afii10088 "
     "afii10089 afii10090 afii10091 afii10092 afii10093 afii10094 afii10095 afii10096 afii10097"},
    {0x451,
     "afii10071 afii10099 afii10100 afii10101 afii10102 afii10103 afii10104 afii10105 afii10106 afii10107 "
     "afii10108 afii10109"},
    {0x45E, "afii10110 afii10193"},
    {0x490, "afii10050 afii10098"}};

using GlyphTexts = std::unordered_map<std::string_view, std::u16string>;

template <class TextOf>
void addNames(const GlyphRun& run, GlyphTexts& texts, TextOf textOf) {
  char16_t code = run.first;
  for (size_t start = 0; start < run.names.size(); ++code) {
    const size_t end = std::min(run.names.find(' ', start), run.names.size());
    texts.emplace(run.names.substr(start, end - start), textOf(code));
    start = end + 1;
  }
}

GlyphTexts makeGlyphTexts() {
  GlyphTexts texts = {{"ff", u"ff"},     {"ffi", u"ffi"},     {"ffl", u"ffl"},
                      {"nbspace", u" "}, {"sfthyphen", u"-"}, {"dotlessj", u"j"}};
  for (const GlyphRun& run : kLetters) addNames(run, texts, [](char16_t code) { return std::u16string(1, code); });
  for (const GlyphRun& run : kDocumentGlyphs) addNames(run, texts, [](char16_t code) { return pdfDocTable()[code]; });
  return texts;
}

/// What digits stand for, of which each character has `digits`.
std::u16string hexText(std::string_view hex, size_t digits) {
  constexpr uint32_t kLastCharacter = 0x10FFFF;
  std::u16string text;
  for (; hex.size() >= digits; hex.remove_prefix(digits)) {
    uint32_t character = 0;
    const auto [end, error] = std::from_chars(hex.data(), hex.data() + digits, character, 16);
    if (error != std::errc() || end != hex.data() + digits || character > kLastCharacter) return {};
    text::appendCodePoint(text, character);
  }
  return hex.empty() ? text : std::u16string();
}

std::u16string partText(std::string_view name) {
  constexpr size_t kFewestDigits = 4;
  constexpr size_t kMostDigits = 6;
  static const GlyphTexts kTexts = makeGlyphTexts();
  if (const auto found = kTexts.find(name); found != kTexts.end()) return found->second;
  if (name.starts_with("uni")) return hexText(name.substr(3), kFewestDigits);
  const size_t digits = name.starts_with('u') ? name.size() - 1 : 0;
  return digits >= kFewestDigits && digits <= kMostDigits ? hexText(name.substr(1), digits) : std::u16string();
}

}  // namespace

std::u16string glyphText(std::string_view name) {
  // A variant of a glyph has a suffix, and a ligature names its parts.
  name = name.substr(0, name.find('.'));
  std::u16string text;
  while (!name.empty()) {
    const size_t end = std::min(name.find('_'), name.size());
    text += partText(name.substr(0, end));
    name.remove_prefix(std::min(end + 1, name.size()));
  }
  return text;
}

std::u16string accentedLetter(char16_t accent, char16_t letter) {
  constexpr std::pair<char16_t, std::string_view> kAccents[] = {
      {u'`', "grave"},      {u'´', "acute"}, {u'¨', "dieresis"},    {u'¯', "macron"},    {u'¸', "cedilla"},
      {u'ˆ', "circumflex"}, {u'ˇ', "caron"}, {u'˘', "breve"},       {u'˙', "dotaccent"}, {u'˚', "ring"},
      {u'˛', "ogonek"},     {u'˜', "tilde"}, {u'˝', "hungarumlaut"}};
  const auto* found = std::ranges::find(kAccents, accent, &std::pair<char16_t, std::string_view>::first);
  if (letter == u'ı') letter = u'i';
  const bool isPlain = (letter >= u'A' && letter <= u'Z') || (letter >= u'a' && letter <= u'z');
  return found != std::end(kAccents) && isPlain ? partText(static_cast<char>(letter) + std::string(found->second))
                                                : std::u16string();
}

}  // namespace pdf_text
