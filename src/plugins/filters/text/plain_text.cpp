/*
 * Decides whether an asset is plain text, then turns its beginning into a string or a small grey
 * picture. open() tests the first bytes and the name before it hands out a stream. excerpt() and
 * renderPreview() each read a bounded Block from such a stream and decode it. In between,
 * excerpt() lets applyLimit() rewrite the bytes in place, while renderPreview() draws the leading
 * lines and has toGrey() shrink the page.
 */
#include "plugins/filters/text/plain_text.h"

#include <algorithm>

#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "platform/gui/port.h"
#include "platform/media/importers/row_sink.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace plain_text {
namespace {

constexpr size_t kTestedBytes = 1024;
constexpr size_t kPreviewBytes = 16000;
constexpr size_t kLongestCharacter = 4;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
constexpr std::string_view kLineBreaks = "\r\n";

bool hasTextType(IAssetAccess* asset) {
  const CXString type = filter::macTypeOf(asset);
  return type.equals(u"TEXT", kCompareIgnoreCase) || type.equals(u"ttro", kCompareIgnoreCase);
}

std::string head(IDataStream* stream, uint64_t limit) {
  const auto bytes = filter::readHead(stream, limit);
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

bool looksLikeText(std::string_view start) {
  if (start.empty() || start.starts_with("%!PS-Adobe") || start.starts_with("%PDF") || start.starts_with("%JTF")) {
    return false;
  }
  // Bytes 254 and 255 occur nowhere in UTF-8 but do form the byte-order marks of UTF-16, so such
  // files are refused here. A zero byte is refused too, though just within the tested bytes; Block
  // cuts the text at a later one.
  return std::ranges::all_of(start,
                             [](uint8_t c) { return c == '\t' || c == '\n' || c == '\r' || (c >= ' ' && c < 254); });
}

/// The beginning of a file, up to any zero byte and without its byte-order mark.
struct Block {
  // Reads a little more than the limit, so that a byte-order mark does not use up room and a
  // character that straddles the limit is there in full when the encoding is judged.
  Block(IDataStream* stream, uint64_t limit) : bytes(head(stream, limit + kByteOrderMark.size() + kLongestCharacter)) {
    bytes.resize(std::min(bytes.size(), bytes.find('\0')));
    isMarked = bytes.starts_with(kByteOrderMark);
    if (isMarked) bytes.erase(0, kByteOrderMark.size());
  }

  /// The whole characters among the first bytes.
  CXString decode(size_t length) const {
    const std::string_view utf8 = text::utf8Prefix(bytes, length);
    CXString decoded;
    if (isMarked && decoded.setFromUTF8(utf8)) return decoded;
    return isMarked || text::isValidUtf8(utf8) ? text::fromUtf8(utf8) : text::fromForeign(bytes.substr(0, length));
  }

  std::string bytes;
  bool isMarked = false;
};

/// Answers how many bytes the allowed units take, once blank lines have been dropped from them if that is wanted.
size_t applyLimit(std::string& bytes, const CPlainTextOptions& options) {
  size_t read = 0;
  size_t kept = 0;
  for (uint32_t units = 0; units < options.maximumLength && read < bytes.size(); ++units) {
    // A unit is either one byte outside a line break (run is 0) or a whole run of breaks. With
    // blank lines dropped and 4 units, "ab\r\n\r\n\r\ncd" gives a, b, a run of six bytes of which
    // two are kept, and c: read is 9 and kept is 5.
    const size_t run = std::min(bytes.find_first_not_of(kLineBreaks, read), bytes.size()) - read;
    const size_t firstBreak = bytes.compare(read, kLineBreaks.size(), kLineBreaks) == 0 ? kLineBreaks.size() : 1;
    const size_t keep = run == 0 || options.dropBlankLines ? firstBreak : run;
    for (size_t i = 0; i < keep; ++i) bytes[kept++] = bytes[read + i];
    read += std::max<size_t>(run, 1);
  }
  // Closes the gap between the kept bytes and the unread ones. The unread bytes stay behind the
  // returned length, so decode() can still look past the cut.
  bytes.erase(kept, read - kept);
  return kept;
}

/// What lies below the page need not be laid out.
std::u16string_view firstLines(std::u16string_view text, int32_t count) {
  size_t end = 0;
  for (; count > 0 && end < text.size(); --count) {
    // Without a further break, find_first_of() gives npos and the end becomes the size of the
    // text. For "a\r\nb" and one line, the end is first 2 and then 3, as "\r\n" counts as one
    // break.
    end = std::min(text.find_first_of(u"\r\n", end), text.size() - 1) + 1;
    if (text[end - 1] == u'\r' && text.substr(end).starts_with(u'\n')) ++end;
  }
  return text.substr(0, end);
}

media::Picture toGrey(const gui::Image& page, uint32_t side) {
  constexpr size_t kPixelBytes = 4;
  constexpr size_t kGreen = 1;
  const auto width = static_cast<uint32_t>(page.size().width);
  media::RowSink sink({side, side}, 1);
  sink.begin({width, width}, media::RowLayout::kGrey);
  std::vector<uint8_t> row(width);
  // Green alone serves as the grey level. The pointer runs on from row to row, so the image must
  // have no padding between rows.
  const uint8_t* pixel = page.pixels().data() + kGreen;
  for (uint32_t y = 0; y < width; ++y) {
    for (uint8_t& level : row) {
      level = *pixel;
      pixel += kPixelBytes;
    }
    sink.write(row.data());
  }
  return sink.finish();
}

}  // namespace

CInterfacePtr<IDataStream> open(IAssetAccess* asset) {
  const filter::Head start(asset, kTestedBytes);
  if (!looksLikeText({reinterpret_cast<const char*>(start.bytes().data()), start.bytes().size()})) return nullptr;
  // The type may lie in a file of its own, so it is asked for last.
  const bool isText = filter::hasExtension(asset, {"txt", "log", "xml"}) || hasTextType(asset);
  return isText ? filter::openData(asset) : nullptr;
}

CXString excerpt(IDataStream* stream, const CPlainTextOptions& options) {
  // A run of line breaks is one unit however long it is, so there is generous room, but not without end.
  constexpr uint64_t kBytesPerUnit = 4;
  constexpr uint64_t kRoomForRuns = 64 << 10;
  constexpr uint64_t kMostBytes = 64 << 20;
  // The default of 16000 units gives 64000 + 65536 = 129536 bytes.
  const uint64_t limit = std::min(options.maximumLength * kBytesPerUnit + kRoomForRuns, kMostBytes);
  Block block(stream, limit);
  return block.decode(std::min(applyLimit(block.bytes, options), limit));
}

std::optional<media::Picture> renderPreview(IDataStream* stream, const PageSize& size) {
  gui::Image page({size.side, size.side}, gui::kWhite);
  if (page.isNull()) return std::nullopt;
  {
    // The port lives in a scope of its own, so that it is gone before toGrey() reads the pixels.
    gui::Port port(page);
    port.state().textBackground = gui::TextBackground::kTransparent;
    const CXString text = Block(stream, kPreviewBytes).decode(kPreviewBytes);
    // The added line covers the strip left by the division: a side of 64 with cells 12 high gives
    // 5 + 1 lines.
    port.drawText(page.bounds(), firstLines(text.view(), size.side / port.state().font.cellHeight() + 1),
                  {.wordBreak = true, .expandTabs = true});
  }
  return toGrey(page, static_cast<uint32_t>(std::min(size.side, size.pictureSide)));
}

}  // namespace plain_text
