/*
 * Finds out which fine picture a layout picture stands for. ReadReference lets DetectFileKind look
 * at the first bytes and then calls the one reader that fits: header comments for PostScript, a
 * tag for TIFF, segments for JPEG. Each reader returns an OpiReference, and ReadReference drops
 * those without a name. A PDF file is recognised but has no reader here.
 */
#include "plugins/processors/opi/opi_reference.h"

#include "base/bytes/byte_reader.h"
#include "base/text/code_page.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/postscript/ps_data.h"

namespace {

using namespace std::string_view_literals;

/// How a comment gives the name.
enum class Value { kText, kCleanedText, kLine, kFolder, kNone };

// One row ties the start of a comment line to the kind of reference and to the way its name is
// read.
struct Comment {
  std::string_view keyword;
  OpiKind kind;
  int32_t kindName;
  Value value;
  // Equals `keyword` unless a row names another comment, and then the name needs a second scan.
  std::string_view valueKeyword = keyword;  ///< Of the comment that has the name.
};

// The first line of the file that matches any row decides the kind. A file with
// "%ALDImageFileName:" above "%%IPTSourceType: " therefore counts as kImageComment and not as
// kPressTouch.
constexpr Comment kComments[] = {
    {"%HELRefID:", OpiKind::kHelios, kHeliosName, Value::kCleanedText},
    {"%%HeliosRefID:", OpiKind::kHelios, kHeliosName, Value::kCleanedText},
    {"%%HeliosIncludeEPS:", OpiKind::kHelios, kHeliosName, Value::kText},
    {"%%CompFileName:", OpiKind::kComposite, 1208, Value::kLine},
    {"%%For: 4Sight LinoPrint", OpiKind::kLinoPrint, 1202, Value::kNone},
    {"%%FSSampleHiResBinPath:", OpiKind::kSamplePath, 1203, Value::kFolder},
    {"%%IPTSourceType: ", OpiKind::kPressTouch, 1204, Value::kLine, "%ALDImageFileName:"},
    {"%9BitsRef:", OpiKind::kNineBits, 1205, Value::kNone},
    {"%ALDImageFileName:", OpiKind::kImageComment, 1206, Value::kFolder},
};

/// Of the lines that are no comments, so many are read.
constexpr int kMostOtherLines = 20;

CXString decoded(std::string_view bytes) { return text::fromForeign(bytes); }

/// Without a server's name in braces and without escapes.
CXString CleanReference(std::string_view reference) {
  // Without a brace, find gives npos, and npos + 1 wraps to 0, so the whole text is kept.
  // "{srv}pic.tif" becomes "pic.tif".
  std::string cleaned(reference.substr(reference.find('}') + 1));
  std::erase(cleaned, '\\');
  return decoded(cleaned);
}

CXString valueOf(std::string_view line, Value value, const CXString& ownName) {
  PSSkipBlanks(line);
  switch (value) {
    case Value::kText:
      return decoded(PSGetString(line));
    case Value::kCleanedText:
      return CleanReference(PSGetString(line));
    case Value::kLine:
      return decoded(line);
    case Value::kFolder:
      // The comment gives only a folder, and the picture there has the same name as this file. No
      // separator is put between them, so the folder must end with its own. An empty folder gives
      // no name, since `ownName` alone would make the file point to itself.
      return line.empty() ? CXString() : decoded(line) + ownName;
    case Value::kNone:
      break;
  }
  return {};
}

/// Hands on the lines of the header until `take` answers true.
template <class Take>
void scanHeader(CPSData& reader, Take take) {
  int otherLines = 0;
  std::string line;
  while (reader.PSGetLine(&line) && !take(std::string_view(line))) {
    // Lines that start with a percent sign are not counted, so a long header is read in full. The
    // twenty-first other line ends the scan, after `take` has seen it.
    if (!line.starts_with('%') && ++otherLines > kMostOtherLines) break;
  }
}

std::optional<OpiReference> ReadPostScriptReference(IDataStream* stream, const CXString& ownName) {
  CPSData reader(stream);
  std::string first;
  // Stricter than DetectFileKind, which does not ask for the last hyphen, so a file of that kind
  // may still end here.
  if (!reader.PSRewind() || !reader.PSGetLine(&first) || !first.starts_with("%!PS-Adobe-")) return std::nullopt;
  const Comment* comment = nullptr;
  CXString name;
  scanHeader(reader, [&](std::string_view line) {
    for (const Comment& each : kComments) {
      if (!PSMatchPrefix(line, each.keyword)) continue;
      comment = &each;
      if (each.valueKeyword == each.keyword) name = valueOf(line, each.value, ownName);
      break;
    }
    return comment != nullptr;
  });
  if (!comment) return std::nullopt;
  // The comment with the name may stand above the one that told the kind, so the scan starts again
  // from the top. It also finds a later comment with the same keyword if the first one was empty.
  if (name.isEmpty() && comment->value != Value::kNone && reader.PSRewind()) {
    scanHeader(reader, [&](std::string_view line) {
      if (PSMatchPrefix(line, comment->valueKeyword)) name = valueOf(line, comment->value, ownName);
      return !name.isEmpty();
    });
  }
  return OpiReference{comment->kind, comment->kindName, name};
}

OpiReference heliosReference(const CXString& name) { return {OpiKind::kHelios, kHeliosName, name}; }

std::optional<OpiReference> ReadTIFFReference(IDataStream* stream) {
  constexpr uint16_t kImageId = 32781;
  constexpr size_t kLongestName = 259;
  const auto value = metadata::findTiffValue(stream, kImageId);
  if (value.empty() || value.size() > kLongestName) return std::nullopt;
  const std::string_view text(reinterpret_cast<const char*>(value.data()), value.size());
  // The tag's text may end with a zero byte or fill the value entirely; find then gives npos and
  // substr takes everything.
  return heliosReference(CleanReference(text.substr(0, text.find('\0'))));
}

std::optional<OpiReference> ReadJPEGReference(IDataStream* stream) {
  constexpr uint8_t kApp11 = 0xEB;
  // The sv literal keeps the zero byte as part of the signature; a plain literal would end before
  // it.
  const auto records = metadata::findJpegSegments(stream, kApp11, "HELIOS\0"sv);
  ByteReader reader(records, ByteOrder::kBig);
  reader.skip(4);
  // Each record has 8 bytes of tag and 2 bytes of length, the higher byte first, and then the
  // value. Fewer than 10 bytes left cannot be a record.
  while (reader.has(10)) {
    const std::string_view tag = reader.text(8);
    const std::string_view value = reader.text(reader.u16());
    // ok() comes first, so a record whose length runs past the data is not used. Backslashes stay
    // in the name here, unlike in CleanReference.
    if (reader.ok() && tag == "HSIDHOPI") return heliosReference(decoded(value.substr(value.find('}') + 1)));
  }
  return std::nullopt;
}

}  // namespace

std::optional<PictureFileKind> DetectFileKind(IDataStream* stream) {
  std::array<uint8_t, 20> head{};
  // A file of 20 bytes or fewer has no kind, nor has one whose size or start cannot be read.
  if (streams::size(stream).value_or(0) <= head.size() || !streams::readAt(stream, 0, head)) return std::nullopt;
  const std::string_view start(reinterpret_cast<const char*>(head.data()), head.size());
  // Both signatures contain a zero byte. Without sv the second would shrink to "MM" and match any
  // file that starts with these letters.
  if (start.starts_with("II*\0"sv) || start.starts_with("MM\0*"sv)) return PictureFileKind::kTiff;
  if (start.starts_with("\xC5\xD0\xD3\xC6") || start.starts_with("%!PS-Adobe")) return PictureFileKind::kPostScript;
  if (start.starts_with("%PDF-")) return PictureFileKind::kPdf;
  if (start.starts_with("\xFF\xD8")) return PictureFileKind::kJpeg;
  return std::nullopt;
}

std::optional<OpiReference> ReadReference(IDataStream* stream, const CXString& ownName) {
  const auto kind = DetectFileKind(stream);
  std::optional<OpiReference> reference;
  if (kind == PictureFileKind::kPostScript) reference = ReadPostScriptReference(stream, ownName);
  if (kind == PictureFileKind::kTiff) reference = ReadTIFFReference(stream);
  if (kind == PictureFileKind::kJpeg) reference = ReadJPEGReference(stream);
  return reference && !reference->name.isEmpty() ? reference : std::nullopt;
}
