/*
 * Finds the PostScript part of a file and hands it out as lines, single bytes or blocks. Bytes
 * come from the stream through peek(), which keeps a window of the file; the reading methods look
 * at what it returns and then move position_ on themselves. PSRewind() sets the start and end of
 * the text, so it comes before the first line is read; until then the range is the whole file. The
 * free helpers shorten the view they are given, so they must be called in the order in which the
 * values stand in the line.
 */
#include "plugins/sdk/postscript/ps_data.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

// No request to peek() may be larger, since its view can cover only what the window holds. read()
// splits bigger blocks for this reason.
constexpr size_t kWindowSize = 32768;
constexpr std::string_view kLineEnds = "\r\n";
constexpr std::string_view kDosSignature = "\xC5\xD0\xD3\xC6";

bool isDigit(char c) { return c >= '0' && c <= '9'; }

// The result points into the same text as `line` and stays valid after the line is shortened.
std::string_view takeDigits(std::string_view& line, size_t most = std::string_view::npos) {
  size_t count = 0;
  while (count < line.size() && count < most && isDigit(line[count])) ++count;
  const std::string_view digits = line.substr(0, count);
  line.remove_prefix(count);
  return digits;
}

/// Reads what follows a backslash.
char takeEscape(std::string_view& line) {
  // The caller makes sure that a character is left. Up to three octal digits form one byte: "101"
  // gives (1 * 8 + 0) * 8 + 1 = 65, an 'A'.
  if (line.front() >= '0' && line.front() <= '7') {
    int value = 0;
    for (int digit = 0; digit < 3 && !line.empty() && line.front() >= '0' && line.front() <= '7'; ++digit) {
      value = value * 8 + line.front() - '0';
      line.remove_prefix(1);
    }
    return static_cast<char>(value);
  }
  constexpr std::string_view kLetters = "bfnrt";
  constexpr std::string_view kMeanings = "\b\f\n\r\t";
  const char letter = line.front();
  line.remove_prefix(1);
  // A character without a meaning of its own, such as a parenthesis or a backslash, stands for
  // itself.
  const size_t known = kLetters.find(letter);
  return known == kLetters.npos ? letter : kMeanings[known];
}

std::string takeText(std::string_view& line, bool hasEscapes) {
  PSSkipBlanks(line);
  const bool isQuoted = PSMatchPrefix(line, "\"");
  const bool isInParentheses = !isQuoted && PSMatchPrefix(line, "(");
  std::string text;
  for (int level = 0; !line.empty();) {
    const char c = line.front();
    line.remove_prefix(1);
    // Only a closing mark at level 0 ends the text, so "(a(b)c)" gives "a(b)c". Without escapes
    // the level stays 0, and the first ")" ends it. With no opening mark neither test can hold,
    // and the rest of the line is taken.
    if (level == 0 && ((isQuoted && c == '"') || (isInParentheses && c == ')'))) break;
    if (hasEscapes && c == '\\' && !line.empty()) {
      text += takeEscape(line);
      continue;
    }
    if (hasEscapes && isInParentheses) level += c == '(' ? 1 : c == ')' ? -1 : 0;
    text += c;
  }
  return text;
}

}  // namespace

// The signature and three pairs of 32-bit numbers fill the 4 + 3 * 8 = 28 bytes of kSize. One
// check of ok() at the end covers all the reads.
std::optional<DOSEPSHeader> DOSEPSHeader::read(ByteSpan bytes) {
  ByteReader reader(bytes);
  if (!reader.consume(kDosSignature)) return std::nullopt;
  DOSEPSHeader header;
  for (Section* section : {&header.postScript, &header.metafile, &header.tiff}) {
    section->offset = reader.u32();
    section->length = reader.u32();
  }
  return reader.ok() ? std::optional(header) : std::nullopt;
}

bool mayBePostScript(IAssetAccess* asset) {
  return filter::startsWith(asset, "%!PS") || filter::startsWith(asset, kDosSignature);
}

CPSData::CPSData(IDataStream* stream) : stream_(stream) {
  const ErrorSilencer silence;
  fileSize_ = stream ? streams::size(stream).value_or(0) : 0;
  // Must be set before the call of peek(), which returns nothing beyond end_. Without a stream the
  // size is 0, and peek() returns before it would use the stream.
  end_ = fileSize_;
  const std::string_view head = peek(DOSEPSHeader::kSize);
  header_ = DOSEPSHeader::read({reinterpret_cast<const uint8_t*>(head.data()), head.size()});
}

bool CPSData::PSRewind() {
  position_ = 0;
  end_ = fileSize_;
  if (!header_) return fileSize_ > 0;
  position_ = header_->postScript.offset;
  // A length of 0 leaves the end at that of the file. The sum has 64 bits and can't wrap, and a
  // part that claims to reach past the file is cut there.
  if (header_->postScript.length > 0) end_ = std::min(end_, position_ + header_->postScript.length);
  return position_ != 0 && position_ < end_;
}

// The view points into window_ and holds only until a later call loads the window anew.
std::string_view CPSData::peek(size_t count) {
  count = std::min<uint64_t>(count, remaining());
  if (count == 0) return {};
  if (position_ < windowStart_ || position_ + count > windowStart_ + window_.size()) {
    const ErrorSilencer silence;
    window_.resize(std::min<uint64_t>(kWindowSize, fileSize_ - position_));
    windowStart_ = position_;
    if (!streams::readAt(stream_, position_, {reinterpret_cast<uint8_t*>(window_.data()), window_.size()})) {
      window_.clear();
      // Moving the end here makes IsAtEnd() true, so loops over lines or bytes stop after a failed
      // read instead of trying again.
      end_ = position_;
      return {};
    }
  }
  return std::string_view(window_).substr(position_ - windowStart_, count);
}

bool CPSData::PSGetLine(std::string* line) {
  // Two characters more than the longest line, so that a line of full length is seen together with
  // its pair of line ends.
  const std::string_view next = peek(kLongestLine + kLineEnds.size());
  if (next.empty()) return false;
  // When there is no line end, find_first_of() gives npos, the largest value, and the other two
  // limits decide.
  const size_t length = std::min({next.find_first_of(kLineEnds), next.size(), kLongestLine});
  line->assign(next.substr(0, length));
  const std::string_view behind = next.substr(length);
  size_t lineEnd = 0;
  if (!behind.empty() && kLineEnds.find(behind[0]) != kLineEnds.npos) {
    const bool isPair = behind.size() > 1 && behind[0] != behind[1] && kLineEnds.find(behind[1]) != kLineEnds.npos;
    lineEnd = isPair ? 2 : 1;
  }
  position_ += length + lineEnd;
  return true;
}

std::optional<uint8_t> CPSData::readByte() {
  const std::string_view next = peek(1);
  if (next.empty()) return std::nullopt;
  ++position_;
  return static_cast<uint8_t>(next.front());
}

bool CPSData::read(MutableByteSpan buffer) {
  // Tested before anything is copied, so a request that is too large leaves the position where it
  // was.
  if (buffer.size() > remaining()) return false;
  while (!buffer.empty()) {
    const std::string_view next = peek(std::min(buffer.size(), kWindowSize));
    if (next.empty()) return false;
    std::ranges::copy(next, buffer.begin());
    buffer = buffer.subspan(next.size());
    position_ += next.size();
  }
  return true;
}

bool PSMatchPrefix(std::string_view& line, std::string_view prefix) {
  if (!line.starts_with(prefix)) return false;
  line.remove_prefix(prefix.size());
  return true;
}

void PSSkipBlanks(std::string_view& line) { line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size())); }

int32_t PSGetInteger(std::string_view& line) {
  PSSkipBlanks(line);
  const bool isNegative = PSMatchPrefix(line, "-");
  const std::string_view digits = takeDigits(line);
  int32_t value = 0;
  // Without digits, or when the number is too large, from_chars() leaves the value at 0; the next
  // line handles the second case. "-99999999999" thus becomes -2147483647.
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
  if (error == std::errc::result_out_of_range) value = std::numeric_limits<int32_t>::max();
  return isNegative ? -value : value;
}

double PSGetReal(std::string_view& line) {
  PSSkipBlanks(line);
  const bool isNegative = PSMatchPrefix(line, "-");
  if (!isNegative) PSMatchPrefix(line, "+");
  double value = 0;
  for (const char digit : takeDigits(line)) value = value * 10 + digit - '0';
  // A comma counts as a decimal point too. "-12.5" gives 12, then 5 * 0.1 on top, and the sign
  // last. Exponents are not read and stay in the line.
  if (PSMatchPrefix(line, ".") || PSMatchPrefix(line, ",")) {
    double place = 1;
    for (const char digit : takeDigits(line)) value += (digit - '0') * (place /= 10);
  }
  return isNegative ? -value : value;
}

std::string PSGetWord(std::string_view& line) {
  PSSkipBlanks(line);
  const size_t length = std::min(line.find(' '), line.size());
  std::string word(line.substr(0, length));
  line.remove_prefix(length);
  return word;
}

std::string PSGetString(std::string_view& line) { return takeText(line, /*hasEscapes=*/true); }

std::string PSGetFileName(std::string_view& line) { return takeText(line, /*hasEscapes=*/false); }

// Blanks in front are not skipped. "3.02" stays as it is, "3.20" becomes "3.2", "03" becomes
// "3.0", and "0.0" counts as no version.
std::string PSGetVersion(std::string_view& line) {
  constexpr size_t kMostDigits = 2;
  std::string_view major = takeDigits(line, kMostDigits);
  const std::string_view minor = PSMatchPrefix(line, ".") ? takeDigits(line, kMostDigits) : std::string_view();
  if (major.size() > 1 && major.front() == '0') major.remove_prefix(1);
  if (major.find_first_not_of('0') == major.npos && minor.find_first_not_of('0') == minor.npos) return {};
  std::string version(major.empty() ? "0" : major);
  version += '.';
  version += minor.empty() ? '0' : minor.front();
  if (minor.size() > 1 && minor.back() != '0') version += minor.back();
  return version;
}

std::optional<uint8_t> PSHexDigit(uint8_t character) {
  if (character >= '0' && character <= '9') return character - '0';
  // Setting this bit turns capital letters into small ones, so one range covers both.
  const uint8_t small = character | 0x20;
  return small >= 'a' && small <= 'f' ? std::optional<uint8_t>(small - 'a' + 10) : std::nullopt;
}

bool PSHexToBytes(std::string_view line, size_t limit, std::vector<uint8_t>& bytes) {
  // i / 2 is the number of bytes added by this call, so what the list held before does not count
  // towards the limit. Bytes from before a wrong digit stay in the list.
  for (size_t i = 0; i + 1 < line.size() && i / 2 < limit; i += 2) {
    const auto high = PSHexDigit(line[i]);
    const auto low = PSHexDigit(line[i + 1]);
    if (!high || !low) return false;
    bytes.push_back(*high << 4 | *low);
  }
  return true;
}
