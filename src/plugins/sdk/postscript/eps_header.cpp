/*
 * Collects what an EPS file states about itself in its comments. ParseEPSHeader clears the result
 * and runs a HeaderParser, which checks the version line and then goes on line by line: handleLine
 * finds the comment in a table and calls the matching action with the rest of the line. The
 * actions share the current line, the reader's position and a failure flag, and some of them read
 * further lines themselves. A bounding box deferred to the end and the resolution in the Photoshop
 * resources are dealt with after the loop.
 */
#include "plugins/sdk/postscript/eps_header.h"

#include <algorithm>
#include <utility>

#include "base/bytes/byte_reader.h"
#include "plugins/sdk/metadata/photoshop_resources.h"

namespace {

constexpr double kPointsPerInch = 72;

// Setting bit 0x20 makes the two cases of a letter equal: C is 0x43 and c is 0x63, and both become
// 0x63.
bool startsWithIgnoringCase(std::string_view text, std::string_view start) {
  return text.size() >= start.size() &&
         std::equal(start.begin(), start.end(), text.begin(), [](char a, char b) { return (a | 0x20) == (b | 0x20); });
}

bool containsIgnoringCase(std::string_view text, std::string_view part) {
  for (; text.size() >= part.size(); text.remove_prefix(1)) {
    if (startsWithIgnoringCase(text, part)) return true;
  }
  return false;
}

class HeaderParser {
 public:
  HeaderParser(CPSData& reader, tEPSDocInfo& info, EPSExtent extent) : reader_(reader), info_(info), extent_(extent) {}

  bool parse() {
    if (!reader_.PSRewind() || !readVersions()) return false;
    // A failure of an action is noticed on the next round, or behind the loop if it came with the
    // last line.
    while (countedLines_ <= kMostOtherLines && nextLine()) {
      if (!isOK_) return false;
      handleLine();
    }
    if (!isOK_) return false;
    if (isBoxAtEnd_) findBoxAtEnd();
    // Runs last, so that a resolution found there replaces the one computed from %ImageData:.
    readResolutionResource();
    return true;
  }

 private:
  using Action = void (HeaderParser::*)(std::string_view);
  struct Comment {
    std::string_view start;
    Action action;
  };
  static const Comment kComments[];
  static constexpr int kMostOtherLines = 20;

  bool readVersions() {
    std::string first;
    if (!reader_.PSGetLine(&first)) return false;
    std::string_view line = first;
    if (!PSMatchPrefix(line, "%!PS-Adobe-")) return false;
    info_.postScriptVersion = PSGetVersion(line);
    // In "%!PS-Adobe-3.0 EPSF-3.0" the first version has been consumed by now, which leaves "
    // EPSF-3.0". Without that part epsfVersion keeps its default.
    if (PSMatchPrefix(line, " EPSF-")) info_.epsfVersion = PSGetVersion(line);
    return true;
  }

  bool nextLine() {
    if (std::exchange(isReadAhead_, false)) return true;
    // Taken before the line is read, so it is the position of the line's first byte.
    // readPhotoshopBlock reports it as the start of its block.
    lineStart_ = reader_.position();
    return reader_.PSGetLine(&line_);
  }

  void handleLine();

  /// Data may look like anything, so they are passed over, unless their end is not where it should be.
  void skipData(std::string_view line) {
    constexpr int kLinesToTheEnd = 3;
    const uint64_t start = reader_.position();
    const int32_t length = PSGetInteger(line);
    // A length counted in lines cannot be used to seek. In that case, and when the length is not
    // positive or exceeds the input, the data are read as ordinary lines.
    if (length <= 0 || static_cast<uint64_t>(length) > reader_.remaining() || line.ends_with("Lines")) return;
    reader_.seek(start + length);
    std::string next;
    // Several lines are tried because the seek can land just before a line break, which then
    // yields a line without the end comment.
    for (int i = 0; i < kLinesToTheEnd && reader_.PSGetLine(&next); ++i) {
      if (next.starts_with("%%EndData") || next.starts_with("%%EndBinary")) return;
    }
    reader_.seek(start);
  }

  void readCreator(std::string_view value) { replace(info_.creator, value); }
  void readCopyright(std::string_view value) { replace(info_.copyright, value); }

  void readBox(std::string_view value) {
    // A deferred box leaves the size as it is and only asks for the search at the end.
    isBoxAtEnd_ |= isDeferred(value);
    if (isDeferred(value)) return;
    const double left = PSGetReal(value);
    const double bottom = PSGetReal(value);
    const double right = PSGetReal(value);
    const double top = PSGetReal(value);
    // Only the size is kept, in inches: the box 0 0 144 72 gives 2 by 1. Corners in the wrong
    // order give 0.
    info_.width = std::max(right - left, 0.0) / kPointsPerInch;
    info_.height = std::max(top - bottom, 0.0) / kPointsPerInch;
  }

  // Searches the last 64 KB, or the whole input if it is shorter, and then restores the position.
  // It does not stop at the first box, so the last one outside embedded documents counts.
  void findBoxAtEnd() {
    constexpr uint64_t kReach = 64 << 10;
    const uint64_t start = reader_.position();
    reader_.PSRewind();
    if (reader_.remaining() > kReach) reader_.seek(reader_.end() - kReach);
    // The count starts afresh, since the scan does not continue where the main loop stopped.
    embeddedDepth_ = 0;
    while (reader_.PSGetLine(&line_)) {
      std::string_view line = line_;
      if (line.starts_with("%%BeginDocument")) ++embeddedDepth_;
      if (line.starts_with("%%EndDocument")) {
        // What came before the end of a document that began further up was its own.
        if (embeddedDepth_ == 0) info_.width = info_.height = 0;
        embeddedDepth_ = std::max(embeddedDepth_ - 1, 0);
      }
      if (embeddedDepth_ > 0) continue;
      if (PSMatchPrefix(line, "%%BoundingBox:") || PSMatchPrefix(line, "%%HiResBoundingBox:")) readBox(line);
    }
    reader_.seek(start);
  }

  void readProcessColors(std::string_view value) {
    // All three inks must be named; black is not asked for.
    for (const char* ink : {"CYAN", "MAGENTA", "YELLOW"}) {
      if (!containsIgnoringCase(value, ink)) return;
    }
    info_.colorFlag = EPSColorFlag::kColor;
    info_.previewColors = EPSColorType::kCMYK;
  }

  void readImageData(std::string_view value) {
    const double columns = PSGetReal(value);
    const double rows = PSGetReal(value);
    // 600 columns over 2 inches give 300. This needs a bounding box further up; without one the
    // resolution stays unchanged, and nothing is divided by 0.
    if (info_.width > 0) info_.horizontalResolution = columns / info_.width;
    if (info_.height > 0) info_.verticalResolution = rows / info_.height;
    const auto set = [&](EPSColorFlag flag, EPSColorType type) {
      info_.colorFlag = flag;
      info_.previewColors = type;
    };
    // Returns before the mode is read, so a depth of 1 decides alone.
    if (PSGetInteger(value) == 1) return set(EPSColorFlag::kUnknown, EPSColorType::kBitmap);
    constexpr int32_t kGrey = 1;
    constexpr int32_t kLab = 2;
    constexpr int32_t kRGB = 3;
    constexpr int32_t kCMYK = 4;
    const int32_t mode = PSGetInteger(value);
    if (mode == kGrey) set(EPSColorFlag::kColorPreview, EPSColorType::kGrey);
    if (mode == kLab) set(EPSColorFlag::kColor, EPSColorType::kLab);
    if (mode == kRGB) set(EPSColorFlag::kColor, EPSColorType::kRGB);
    if (mode == kCMYK) set(EPSColorFlag::kColor, EPSColorType::kCMYK);
  }

  void readPhotoshopBlock(std::string_view value) {
    // Offset and length span the block as it lies in the file, from its opening comment to the end
    // of its closing line, not the decoded bytes.
    const uint64_t start = lineStart_;
    const int32_t stated = PSGetInteger(value);
    std::vector<uint8_t> resources;
    // Each byte takes two digits.
    isOK_ = stated >= 0 && static_cast<uint64_t>(stated) <= reader_.remaining() / 2 && reader_.PSGetLine(&line_);
    // A negative count becomes a huge number here, but isOK_ is false by then and neither loop
    // runs.
    const auto length = static_cast<size_t>(stated);
    while (isOK_ && resources.size() < length && line_.starts_with('%')) {
      std::string_view digits = std::string_view(line_).substr(1);
      PSSkipBlanks(digits);
      // Passing the number of bytes still missing limits what a line may add.
      isOK_ = PSHexToBytes(digits, length - resources.size(), resources) && reader_.PSGetLine(&line_);
    }
    isOK_ = isOK_ && resources.size() == length;
    // The closing line is accepted with or without its percent sign. If the input ends first, the
    // whole parse fails.
    while (isOK_ && !line_.starts_with("%EndPhotoshop") && !line_.starts_with("EndPhotoshop")) {
      isOK_ = reader_.PSGetLine(&line_);
    }
    if (!isOK_) return;
    info_.photoshopResources = std::move(resources);
    info_.photoshopOffset = start;
    info_.photoshopLength = reader_.position() - start;
  }

  void readColorUsage(std::string_view value) {
    PSSkipBlanks(value);
    if (value.starts_with("Color")) info_.colorFlag = EPSColorFlag::kColor;
  }

  void readPreviewKind(std::string_view value) {
    PSSkipBlanks(value);
    const bool hasColors = value.starts_with("Macintosh_ColorPic") || value.starts_with("PC_ColorTIFF");
    // Fills the flag only while it is unknown, so a kColor set earlier by a colour usage comment
    // stays.
    if (info_.colorFlag == EPSColorFlag::kUnknown && hasColors) info_.colorFlag = EPSColorFlag::kColorPreview;
  }

  void readFonts(std::string_view value) { readList(value, info_.fonts, PSGetString); }
  void readCustomColors(std::string_view value) { readList(value, info_.colors, PSGetString); }
  void readFiles(std::string_view value) { readList(value, info_.files, PSGetFileName); }
  void readInks(std::string_view value) {
    readList(value, info_.colors, [](std::string_view& line) {
      // Four ink amounts stand before each name and are read only to get past them.
      for (int ink = 0; ink < 4; ++ink) PSGetReal(line);
      return PSGetString(line);
    });
  }

  void readEnd(std::string_view) { info_.isWhole = true; }

  void readXmpStart(std::string_view value) {
    info_.xmpLength = std::max(PSGetInteger(value), 0);
    // The packet starts right behind this comment's line. It is not skipped, so its lines pass
    // through the main loop.
    info_.xmpOffset = reader_.position();
  }

  void readProfile(std::string_view value) {
    info_.profileName = PSGetString(value);
    // Steps over the number between the name and the word Hex.
    PSGetInteger(value);
    PSSkipBlanks(value);
    if (!value.starts_with("Hex")) return;
    std::vector<uint8_t> profile;
    for (bool isWhole = true;;) {
      isOK_ = reader_.PSGetLine(&line_);
      if (!isOK_) return;
      std::string_view line = line_;
      if (!PSMatchPrefix(line, "%")) continue;
      if (line.starts_with("%EndICCProfile")) break;
      PSSkipBlanks(line);
      // After a line that cannot be decoded no other is tried, but reading goes on to the end
      // comment, so the remaining digits never reach handleLine.
      isWhole = isWhole && PSHexToBytes(line, line.size(), profile);
    }
    info_.profile = std::move(profile);
  }

  void readCyanPlate(std::string_view) { info_.dcsKind = DCSKind::kDCS; }
  void readLinoPlate(std::string_view) { info_.dcsKind = DCSKind::kLino; }

  void readPlateFile(std::string_view value) {
    info_.dcsKind = DCSKind::kDCS;
    const std::string name = PSGetFileName(value);
    PSSkipBlanks(value);
    if (!PSMatchPrefix(value, "EPS")) return;
    PSSkipBlanks(value);
    if (!PSMatchPrefix(value, "#")) return;
    constexpr std::string_view kInks[] = {"Cyan", "Magenta", "Yellow", "Black"};
    const auto ink = std::ranges::find_if(kInks, [&](std::string_view each) { return name.starts_with(each); });
    if (ink == std::end(kInks)) return;
    // The place in kInks is the index of the plate: a name that starts with Yellow fills
    // plates[2]. Other names have set only the kind.
    DOSEPSHeader::Section& plate = info_.plates[ink - std::begin(kInks)];
    plate.offset = std::max(PSGetInteger(value), 0);
    plate.length = std::max(PSGetInteger(value), 0);
  }

  void readResolutionResource() {
    constexpr uint16_t kResolutionInfo = 1005;
    constexpr size_t kVerticalAt = 8;
    constexpr double kFixedOne = 65536;
    const std::vector<uint8_t> found = metadata::findPhotoshopResource(info_.photoshopResources, kResolutionInfo);
    ByteReader reader(found, ByteOrder::kBig);
    // Both values have 16 bits of fraction, so 0x012C0000 is 300. The reader is checked after
    // both, so a resource that is too short changes neither.
    const double horizontal = reader.u32() / kFixedOne;
    reader.seek(kVerticalAt);
    const double vertical = reader.u32() / kFixedOne;
    if (!reader.ok()) return;
    info_.horizontalResolution = horizontal;
    info_.verticalResolution = vertical;
  }

  // Works on its own copy of the view, so the caller's text is not advanced past the blanks.
  static bool isDeferred(std::string_view value) {
    PSSkipBlanks(value);
    return value.starts_with("(atend)");
  }

  static void replace(std::string& text, std::string_view value) {
    if (isDeferred(value)) return;
    // An empty string does not wipe out a text found earlier; a later one that is not empty
    // replaces it.
    if (std::string found = PSGetString(value); !found.empty()) text = std::move(found);
  }

  /// With the lines that continue it. The first other line is handled next.
  template <class TakeItem>
  void readList(std::string_view value, std::vector<std::string>& list, TakeItem takeItem) {
    if (isDeferred(value)) return;
    do {
      if (std::string item = takeItem(value); !item.empty()) list.push_back(std::move(item));
      // Kept up to date here as well, because the line that ends the list is handled without being
      // read again.
      lineStart_ = reader_.position();
      if (!reader_.PSGetLine(&line_)) return;
      value = line_;
    } while (PSMatchPrefix(value, "%%+"));
    // That line has already been fetched, so nextLine must hand it out once before it reads on.
    isReadAhead_ = true;
  }

  CPSData& reader_;
  tEPSDocInfo& info_;
  const EPSExtent extent_;
  std::string line_;
  uint64_t lineStart_ = 0;
  bool isReadAhead_ = false;
  // Cleared by the Photoshop and profile actions when their data are broken or cut short; it makes
  // the whole parse fail.
  bool isOK_ = true;
  bool isBoxAtEnd_ = false;
  int embeddedDepth_ = 0;
  int countedLines_ = 0;
};

// The first match wins, so a start that extends another one has to stand above it. An action
// receives the text behind the start.
constexpr HeaderParser::Comment HeaderParser::kComments[] = {
    {"%%Creator:", &HeaderParser::readCreator},
    {"%%BoundingBox:", &HeaderParser::readBox},
    {"%%HiResBoundingBox:", &HeaderParser::readBox},
    {"%%DocumentProcessColors:", &HeaderParser::readProcessColors},
    {"%ImageData:", &HeaderParser::readImageData},
    {"%BeginPhotoshop:", &HeaderParser::readPhotoshopBlock},
    {"%%ColorUsage:", &HeaderParser::readColorUsage},
    {"%AI3_ColorUsage:", &HeaderParser::readColorUsage},
    {"%%DocumentPreview:", &HeaderParser::readPreviewKind},
    {"%AI3_DocumentPreview:", &HeaderParser::readPreviewKind},
    {"%%DocumentFonts:", &HeaderParser::readFonts},
    {"%%DocumentCustomColors:", &HeaderParser::readCustomColors},
    {"%%CMYKProcessColor:", &HeaderParser::readInks},
    {"%%CMYKCustomColor:", &HeaderParser::readInks},
    {"%begin_xml_packet:", &HeaderParser::readXmpStart},
    {"%%BeginICCProfile:", &HeaderParser::readProfile},
    {"%%DocumentFiles:", &HeaderParser::readFiles},
    {"%ALDImageFileName:", &HeaderParser::readFiles},
    {"%%Copyright:", &HeaderParser::readCopyright},
    {"%%CyanPlate:", &HeaderParser::readCyanPlate},
    {"%%PlateFile:", &HeaderParser::readPlateFile},
    {"%LINOCyanPlate:", &HeaderParser::readLinoPlate},
    {"%%EOF", &HeaderParser::readEnd},
};

void HeaderParser::handleLine() {
  // This view and the value made from it point into line_, so an action must be done with its
  // value before it reads another line.
  std::string_view line = line_;
  if (!line.starts_with('%')) {
    // Only lines that are no comments count, and only for kHeader, where the 21st ends the loop.
    // Otherwise it runs to the end of the input.
    if (extent_ == EPSExtent::kHeader) ++countedLines_;
    return;
  }
  if (line.starts_with("%%BeginDocument")) ++embeddedDepth_;
  if (line.starts_with("%%EndDocument") && embeddedDepth_ > 0) --embeddedDepth_;
  // Comes before the test for embedded documents, because binary data inside one could otherwise
  // look like its end and upset the depth.
  if (PSMatchPrefix(line, "%%BeginData:") || PSMatchPrefix(line, "%%BeginBinary:")) return skipData(line);
  if (embeddedDepth_ > 0) return;
  for (const Comment& comment : kComments) {
    if (PSMatchPrefix(line, comment.start)) return (this->*comment.action)(line);
  }
}

}  // namespace

bool ParseEPSHeader(CPSData& reader, tEPSDocInfo* info, EPSExtent extent) {
  *info = {};
  return HeaderParser(reader, *info, extent).parse();
}
