/*
 * Feeds short texts from memory to the EPS comment parser, and one to the line reader beneath it,
 * and compares what comes out. The helpers turn a refusal into an empty optional, so a test can
 * tell a refused file from one whose fields are merely empty.
 */
#include "plugins/sdk/postscript/eps_header.h"

#include "base/values/value_objects.h"

namespace {

constexpr std::string_view kStart = "%!PS-Adobe-3.0 EPSF-3.02\r\n";

std::optional<tEPSDocInfo> parse(std::string_view text, EPSExtent extent = EPSExtent::kHeader) {
  CPSData reader(newMemoryStream(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size())));
  tEPSDocInfo info;
  return ParseEPSHeader(reader, &info, extent) ? std::optional(info) : std::nullopt;
}

std::optional<tEPSDocInfo> parseComments(const std::string& comments, EPSExtent extent = EPSExtent::kHeader) {
  return parse(std::string(kStart) + comments, extent);
}

TEST(EPSHeader, TellsWhatItsCommentsSay) {
  // The exact box wins over the one in whole numbers: 612.5 points are 612.5 / 72 inches, and 1225
  // pixels across them make 1225 * 72 / 612.5 = 144 per inch.
  const auto info = parseComments(
      "%%Creator: (Some \\(good\\) program)\n%%BoundingBox: 0 0 612 792\n%%HiResBoundingBox: 0 0 612.5 792\n"
      "%%DocumentFonts: Helvetica\n%%+ Times\n%%Copyright: (me)\n%%CMYKCustomColor: 0 .5 1 0 (Pumpkin)\n"
      "%%+ 1 0 0 0 (Sea)\n%%PlateFile: (Cyan) EPS #1000 2000\n%ImageData: 1225 1584 8 3 0 1 1 \"x\"\n");
  ASSERT_TRUE(info);
  EXPECT_EQ(info->postScriptVersion, "3.0");
  EXPECT_EQ(info->epsfVersion, "3.02");
  EXPECT_EQ(info->creator, "Some (good) program");
  EXPECT_EQ(info->copyright, "me");
  EXPECT_DOUBLE_EQ(info->width, 612.5 / 72);
  EXPECT_DOUBLE_EQ(info->horizontalResolution, 144);
  EXPECT_EQ(info->fonts, (std::vector<std::string>{"Helvetica", "Times"}));
  EXPECT_EQ(info->colors, (std::vector<std::string>{"Pumpkin", "Sea"}));
  EXPECT_EQ(info->plates[0].offset, 1000u);
  EXPECT_EQ(info->plates[0].length, 2000u);
  EXPECT_EQ(info->previewColors, EPSColorType::kRGB);
}

TEST(EPSHeader, IgnoresPlacedDocumentsAndData) {
  // These lines look like real comments. The parser has to pass over them by the byte count in
  // %%BeginData, or the creator and the box would change.
  const std::string data = "%%Creator: data\n%%BoundingBox: 0 0 1 1\n";
  const auto info = parseComments(
      "%%Creator: outer\n%%BoundingBox: (atend)\n%%BeginDocument: a\n%%Creator: inner\n"
      "%%BoundingBox: 0 0 9 9\n%%EndDocument\n%%BeginData: " +
      std::to_string(data.size()) + " Binary Bytes\n" + data +
      "%%EndData\n%%Trailer\n%%BoundingBox: 0 0 72 144\n%%EOF\n");
  ASSERT_TRUE(info);
  EXPECT_EQ(info->creator, "outer");
  EXPECT_EQ(info->width, 1);
  EXPECT_EQ(info->height, 2);
}

TEST(EPSHeader, ReadsAFileListAtTheEndOnlyWhenAsked) {
  std::string comments;
  // So many lines of drawing code put the list out of reach of the header scan. Its last line has
  // no line end and must count all the same.
  for (int line = 0; line < 30; ++line) comments += "0 0 moveto\n";
  comments += "%%DocumentFiles: a.tif\n%%+ b.tif";
  EXPECT_TRUE(parseComments(comments)->files.empty());
  EXPECT_EQ(parseComments(comments, EPSExtent::kWholeFile)->files, (std::vector<std::string>{"a.tif", "b.tif"}));
}

TEST(EPSHeader, RefusesDamagedBlocks) {
  EXPECT_TRUE(parseComments("%BeginPhotoshop: 2\n% 0A0B\n%EndPhotoshop\n"));
  // In turn: fewer bytes than announced, a huge announced size with one byte behind it, characters
  // that are no hex digits, and a profile that breaks off.
  for (const char* block : {"%BeginPhotoshop: 3\n% 0A0B\n%EndPhotoshop\n", "%BeginPhotoshop: 2000000000\n% 0A\n",
                            "%BeginPhotoshop: 2\n% 0AXX\n%EndPhotoshop\n", "%%BeginICCProfile: (a) 9 Hex\n% 00\n"}) {
    EXPECT_FALSE(parseComments(block)) << block;
  }
  EXPECT_FALSE(parse("%PDF-1.4"));
  // The signature fits, but the PostScript part is said to begin at 0, which PSRewind() refuses.
  EXPECT_FALSE(parse(std::string("\xC5\xD0\xD3\xC6", 4) + std::string(40, '\0')));
}

TEST(PSData, KeepsLineEndsTogether) {
  // The first pair of line ends lies at 254 and 255, across the limit of 255 characters, and must
  // still count as one. Two equal characters are two line ends, hence the empty line; "\n\r" is
  // one.
  const std::string text = std::string(254, 'a') + "\r\nb\r\rc\n\rd";
  CPSData reader(newMemoryStream(std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size())));
  std::vector<std::string> lines;
  for (std::string line; reader.PSGetLine(&line);) lines.push_back(line);
  EXPECT_EQ(lines, (std::vector<std::string>{std::string(254, 'a'), "b", "", "c", "d"}));
}

}  // namespace
