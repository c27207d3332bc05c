/*
 * Reads the numbers, dates and lengths in the XML of documents, and builds lists and paths from
 * its strings. Numbers go through one lenient reader that gives 0 for unreadable text, and the
 * functions for dates, counts and lengths build on that 0 instead of reporting errors. For links,
 * odfResolveHref takes a leading "../" as the way out of the package, which is the form that
 * odfNormalizeHref gives to links beside it.
 */
#include "plugins/stores/opendocument/document/values.h"

#include <cmath>

#include "base/text/utf8.h"
#include "base/time/time_value.h"

namespace {

double numberIn(const CXString& text) {
  double number = 0;
  return text.stringToFloat(&number) ? number : 0;
}

std::optional<int> hexDigit(char16_t c) {
  if (c >= u'0' && c <= u'9') return c - u'0';
  if (c >= u'a' && c <= u'f') return c - u'a' + 10;
  if (c >= u'A' && c <= u'F') return c - u'A' + 10;
  return std::nullopt;
}

}  // namespace

std::optional<uint32_t> odfParseDate(const CXString& text) {
  const auto part = [&](uint32_t start, uint32_t count) {
    // A part behind the end counts as 0, so that "2006-12-07" means midnight.
    return start < text.length() ? static_cast<int>(numberIn(text.substring(start, count))) : 0;
  };
  constexpr int kFirstYear = 1970;
  std::tm local{};
  local.tm_year = part(0, 4) - 1900;
  local.tm_mon = part(5, 2) - 1;
  local.tm_mday = part(8, 2);
  local.tm_hour = part(11, 2);
  local.tm_min = part(14, 2);
  local.tm_sec = part(17, 2);
  local.tm_isdst = -1;
  // Unreadable text has the year 0 and is turned away here as well.
  if (part(0, 4) < kFirstYear) return std::nullopt;
  const uint32_t time = oiuTMToTime(&local);
  return time == kInvalidTime ? std::nullopt : std::optional(time);
}

int32_t odfParseCount(const CXString& text) {
  // Clamped before the cast, since a double out of range has no defined int32_t value; 12.5
  // becomes 13.
  return static_cast<int32_t>(std::clamp<double>(numberIn(text) + 0.5, INT32_MIN, INT32_MAX));
}

double odfParseLength(const CXString& text) {
  constexpr std::pair<std::u16string_view, double> kInches[] = {
      {u"inch", 1}, {u"in", 1}, {u"cm", 0.3937}, {u"mm", 0.03937}, {u"pt", 1.0 / 72}, {u"pc", 1.0 / 6},
  };
  for (const auto& [unit, inches] : kInches) {
    if (text.view().ends_with(unit)) return numberIn(text) * inches;
  }
  return 0;
}

void odfListAppend(CXString& list, const CXString& item) {
  if (!list.isEmpty()) list += u'\r';
  list += item;
}

CXString odfPercentDecode(const CXString& link) {
  const std::u16string_view text = link;
  std::u16string decoded;
  for (size_t i = 0; i < text.size();) {
    std::string bytes;
    // Takes a whole run of escapes, since one character may need several bytes: "%C3%BC" is a
    // single ü.
    for (; i + 2 < text.size() && text[i] == u'%'; i += 3) {
      const auto high = hexDigit(text[i + 1]);
      const auto low = hexDigit(text[i + 2]);
      // A broken escape or %00 ends the run, and its "%" is then copied as plain text.
      if (!high || !low || *high + *low == 0) break;
      bytes += static_cast<char>(*high * 16 + *low);
    }
    decoded += text::fromUtf8(bytes);
    if (bytes.empty()) decoded += text[i++];
  }
  return decoded;
}

CXString odfNormalizeHref(const CXString& link) {
  if (link.startsWith(u"#")) return link.substring(1);
  if (link.startsWith(u"./")) return u"." + link;
  return link.startsWith(u"http:") ? link : u"../" + link;
}

CXString odfResolveHref(const CXString& package, const CXString& link) {
  constexpr std::u16string_view kUp = u"../";
  constexpr std::u16string_view kLocalFile = u"file://";
  std::u16string_view rest = link;
  if (rest.starts_with(kLocalFile)) {
    const size_t path = rest.find(u'/', kLocalFile.size());  // Behind the name of a machine, which is mostly left out.
    return path == rest.npos ? link : CXString(rest.substr(path));
  }
  if (!rest.starts_with(kUp)) return link;
  std::u16string_view base = package;
  // Each "../" takes one name off the package's path, its file name first: "/docs/sub/Report.odt"
  // and "../../a.png" give "/docs/a.png".
  while (rest.starts_with(kUp)) {
    const size_t slash = base.rfind(u'/');
    base = slash == base.npos ? std::u16string_view() : base.substr(0, slash);
    rest.remove_prefix(kUp.size());
  }
  return CXString(base) + u'/' + CXString(rest);
}
