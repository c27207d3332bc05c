/*
 * Runs the stream filters on small inputs and compares the bytes that come out. Most cases go
 * through `filtered`, which calls `ApplyFilter` as a reader of a document would; the predictor
 * cases call `ApplyPredictor` directly through `unpredicted`. LZW input is put together bit by bit
 * with `packed`, and the pictures are made by `makePicture` when the test runs. An expected
 * failure is an empty optional.
 */
#include "plugins/filters/pdf/streams/stream_filters.h"

#include "tests/support/test_pictures.h"

namespace {

using namespace pdf_streams;

Bytes bytes(std::string_view text) { return {text.begin(), text.end()}; }

// Each call gets a fresh budget, so no case can use up the work of the next one.
std::optional<Bytes> filtered(std::string_view name, const Bytes& data, const ImageShape& image = {},
                              const tPDFFilterParams& parameters = {}) {
  WorkBudget work;
  return ApplyFilter(name, data, image, parameters, work);
}

// The data are taken by value because the predictor is undone in place.
std::optional<Bytes> unpredicted(Bytes data, const tPDFFilterParams& parameters) {
  return ApplyPredictor(parameters, data) ? std::optional(data) : std::nullopt;
}

TEST(PdfStreams, DecodeTextForms) {
  // In "4 14>zz" the blank is ignored, 41 gives 'A', the lone 4 gives 0x40, which is '@', and
  // nothing behind '>' is read. The RL literal is split after \x02 because a hex escape would
  // otherwise swallow the letters "abc" as digits.
  const std::tuple<const char*, std::string_view, std::optional<std::string_view>> cases[] = {
      {"AHx", "48656C6C6F>", "Hello"},
      {"ASCIIHexDecode", "4 14>zz", "A@"},
      {"AHx", "G", std::nullopt},
      {"A85", "87cURD]j7BEbo7~>", "Hello world"},
      {"A85", "rr~>", "\xFF"},
      {"A85", "!z", std::nullopt},
      {"RL",
       std::string_view("\x02"
                        "abc\xFEx\x80y"),
       "abcxxx"},
      {"Crypt", "as it is", "as it is"},
      {"JPXDecode", "", std::nullopt},
  };
  for (const auto& [name, data, expected] : cases) {
    const auto decoded = filtered(name, bytes(data));
    ASSERT_EQ(decoded.has_value(), expected.has_value()) << name << data;
    if (decoded) {
      EXPECT_EQ(*decoded, bytes(*expected)) << name << data;
    }
  }
}

/// Codes of the given widths, most significant bit first.
Bytes packed(const std::vector<std::pair<uint32_t, uint32_t>>& codes) {
  std::string bits;
  for (const auto& [code, width] : codes) {
    for (uint32_t i = width; i-- > 0;) bits += static_cast<char>('0' + (code >> i & 1));
  }
  // The size is rounded up to whole bytes and the unused low bits stay 0: code 5 of width 3
  // becomes 0b10100000.
  Bytes result((bits.size() + 7) / 8);
  for (size_t i = 0; i < bits.size(); ++i) result[i / 8] |= static_cast<uint8_t>((bits[i] - '0') << (7 - i % 8));
  return result;
}

TEST(PdfStreams, LzwCodesGrowWhenTheFileSaysSo) {
  const auto decode = [](const std::vector<std::pair<uint32_t, uint32_t>>& codes, bool early = true) {
    return filtered("LZW", packed(codes), {}, {.earlyChange = early});
  };
  for (const bool early : {true, false}) {
    // A new entry follows every code but the first, so the code behind entry 510 or 511 is a bit wider.
    std::vector<std::pair<uint32_t, uint32_t>> codes = {{256, 9}};
    // Code i makes entry 257 + i, so entry 510 comes from i = 253 and the code at 254 is the first
    // with 10 bits. Without the early change, entry 511 comes from i = 254 and the wider codes
    // start at 255.
    const size_t narrow = early ? 254 : 255;
    for (size_t i = 0; i < 300; ++i) codes.emplace_back(i % 256, i < narrow ? 9 : 10);
    codes.emplace_back(257, 10);
    const auto decoded = decode(codes, early);
    ASSERT_TRUE(decoded);
    ASSERT_EQ(decoded->size(), 300u) << early;
    EXPECT_EQ((*decoded)[299], 299 % 256);
  }
  // Code 258 is used while it is still being made: it is the previous "a" plus its own first
  // letter, so "a" and "aa" follow each other.
  EXPECT_EQ(decode({{256, 9}, {'a', 9}, {258, 9}, {257, 9}}), bytes("aaa"));
  // This list lacks the leading 256; the next one names entry 300 when 258 is the first to be
  // made.
  EXPECT_FALSE(decode({{'a', 9}}));
  EXPECT_FALSE(decode({{256, 9}, {'a', 9}, {300, 9}}));
  // A table that is full and never cleared.
  std::vector<std::pair<uint32_t, uint32_t>> endless = {{256, 9}};
  for (uint32_t i = 0; i < 6000; ++i) {
    const uint32_t free = std::min(258 + i, 4096U) + 1;
    // The width follows 258 + i: 10 bits from i = 254, 11 from 766 and 12 from 1790. It stays at
    // 12 once the table is full.
    endless.emplace_back('a', i == 0 ? 9 : free - 1 >= 2048 ? 12 : free - 1 >= 1024 ? 11 : free - 1 >= 512 ? 10 : 9);
  }
  EXPECT_EQ(decode(endless), Bytes(6000, 'a'));
}

TEST(PdfStreams, LongResultsUseUpTheWorkOfADocument) {
  const Bytes runs = bytes("\x81x\x81x\x81x\x81x");
  // The budget is 8 * 64 = 512 units. The first call makes 512 bytes and takes 256 of them; the
  // second takes the other 256, which leaves nothing and therefore fails.
  WorkBudget work(runs.size() * 64);
  EXPECT_EQ(ApplyFilter("RL", runs, {}, {}, work), Bytes(4 * 128, 'x'));
  EXPECT_FALSE(ApplyFilter("RL", runs, {}, {}, work));
}

TEST(PdfStreams, PredictorsFollowTheTagOfEachRow) {
  const tPDFFilterParams png{.predictor = 12, .columns = 3};
  // Each row is a tag and three bytes. The tags 0 to 4 add nothing, the left byte, the byte above,
  // the average of both, and the Paeth choice; the average row starts with 1 + (0 + 2) / 2 = 2.
  EXPECT_EQ(unpredicted({0, 1, 2, 3, 1, 1, 1, 1, 2, 1, 1, 1, 3, 1, 1, 1, 4, 1, 1, 1}, png),
            (Bytes{1, 2, 3, 1, 2, 3, 2, 3, 4, 2, 3, 4, 3, 4, 5}));
  EXPECT_EQ(unpredicted({4, 1, 1, 1, 2, 1}, png), (Bytes{1, 2, 3, 2})) << "nothing above, and a row cut short";
  EXPECT_EQ(unpredicted({3, 2, 2, 2}, png), (Bytes{2, 3, 3}));
  // Predictor 2 has no tags and adds the sample of the same colour one pixel to the left, here two
  // bytes back.
  EXPECT_EQ(unpredicted({1, 1, 1, 1, 0, 0, 1, 1}, {.predictor = 2, .colors = 2, .columns = 4}),
            (Bytes{1, 1, 2, 2, 2, 2, 3, 3}));
  // Samples of 16 bits are added as a whole, so the carry crosses bytes: 0x00FF + 0x0002 = 0x0101.
  EXPECT_EQ(unpredicted({0, 0xFF, 0, 2, 1, 0}, {.predictor = 2, .bitsPerComponent = 16, .columns = 3}),
            (Bytes{0, 0xFF, 1, 1, 2, 1}));
  // Sums of single bits wrap: 1, 1, 0, 1 become 1, 0, 0, 1.
  EXPECT_EQ(unpredicted({0b11010000}, {.predictor = 2, .bitsPerComponent = 1, .columns = 4}), Bytes{0b10010000});
  EXPECT_FALSE(unpredicted({0, 1}, {.predictor = 12, .columns = 0}));
  EXPECT_FALSE(unpredicted({0, 1}, {.predictor = 7}));
}

TEST(PdfStreams, PicturesKeepTheirPixels) {
  const Bytes jpeg = makePicture("-size 24x16 xc:gray25 -colorspace Gray", "jpg");
  const auto grey = filtered("DCT", jpeg, {24, 16, ColorModel::kGray});
  ASSERT_TRUE(grey);
  // A grey of 25 percent is about 64 of 255, and JPEG is lossy, hence the tolerance. A sample left
  // as a negative would be near 191.
  EXPECT_NEAR(grey->at(100), 64, 3);
  EXPECT_FALSE(filtered("DCT", jpeg, {24, 17, ColorModel::kGray})) << "another size than the dictionary's";
  EXPECT_FALSE(filtered("DCT", jpeg, {24, 16, ColorModel::kRGB}));

  // A strip of a TIFF file lies behind its header of 8 bytes.
  const Bytes tiff = makePicture(
      "-size 8x8 xc:black -gravity center -background white -extent 24x16 -monochrome "
      "-define quantum:polarity=min-is-white -compress Group4",
      "tif");
  const ImageShape shape{24, 16, ColorModel::kGray};
  const auto fax = filtered("CCF", {tiff.begin() + 8, tiff.end()}, shape, {.fax = {.k = -1, .columns = 24}});
  ASSERT_TRUE(fax);
  ASSERT_EQ(fax->size(), 48u);
  // A row is 24 / 8 = 3 bytes. Bytes 9 to 14 are row 3, all white, and row 4, where the black
  // square of 8 by 8 begins in the middle byte.
  EXPECT_EQ(Bytes(fax->begin() + 9, fax->begin() + 15), (Bytes{255, 255, 255, 255, 0, 255}));
  EXPECT_FALSE(filtered("CCF", tiff, shape, {.fax = {.k = 1}}));
}

TEST(PdfStreams, DamagedDeflateGivesWhatCameBefore) {
  Bytes data = {0x78, 0x9C, 0xCB, 0x48, 0xCD, 0xC9, 0xC9, 0x07, 0x00, 0x06, 0x2C, 0x02, 0x15};
  EXPECT_EQ(filtered("Fl", data), bytes("hello"));
  // The cut takes away the end of the compressed data and the checksum, yet the call must still
  // succeed.
  data.resize(7);
  const auto start = filtered("Fl", data);
  ASSERT_TRUE(start && start->size() >= 2);
  EXPECT_EQ(start->front(), 'h');
}

}  // namespace
