/*
 * Reads the headers of MPEG video into sequence_, picture_ and the four quantiser matrices, which
 * the decoding of blocks uses later. The parsers expect the reader just behind a start code or,
 * for an extension, behind its id. Sequence and picture headers look by themselves for the one
 * extension that completes them, while ParseExtensionsAndUserData takes the others and stops
 * before the first code of another kind. The sequence header has to come first, because it resets
 * what the rest builds on.
 */
#include "plugins/sdk/video/mpeg_video.h"

namespace {

constexpr size_t kLongestUserData = 1 << 16;

enum ExtensionId : uint32_t {
  kSequenceExtension = 1,
  kSequenceDisplayExtension = 2,
  kQuantMatrixExtension = 3,
  kSequenceScalableExtension = 5,
  kPictureCodingExtension = 8,
};
constexpr uint32_t kExtensionIdBits = 4;

enum ScalableMode : uint32_t { kDataPartitioning = 0, kTemporalScalability = 3 };

/// 0 for an unknown code.
double MpegFrameRateFromCode(uint32_t code) {
  constexpr std::array<double, 9> kRates = {0, 23.976, 24, 25, 29.97, 30, 50, 59.94, 60};
  // Four bits can hold up to 15, so 9 and above miss the table. ParseSequenceHeader refuses a rate
  // of 0.
  return code < kRates.size() ? kRates[code] : 0;
}

bool isText(std::string_view bytes) {
  return std::ranges::all_of(bytes, [](char byte) {
    // Where char is signed, 0xE9 would be negative and fail, so bytes are compared unsigned. Those
    // from 0x80 on pass as text.
    const auto code = static_cast<uint8_t>(byte);
    return code >= ' ' || (code >= '\t' && code <= '\r');
  });
}

}  // namespace

bool CMpegVideo::ParseSequenceHeader() {
  sequence_ = {.version = 1};
  isUpperLayer_ = isPartitioned_ = false;
  SetDefaultQuantMatrices();
  sequence_.width = bits_.ReadBits(12);
  sequence_.height = bits_.ReadBits(12);
  bits_.skipBits(4);  // The pixels' aspect.
  sequence_.frameRate = MpegFrameRateFromCode(bits_.ReadBits(4));
  sequence_.bitRateValue = bits_.ReadBits(18);
  const bool marker = bits_.readFlag();
  bits_.skipBits(11);  // Buffer size, constrained parameters.
  // Matrices 0 and 1 serve the brightness of intra and other blocks, 2 and 3 the colour. This
  // header has none for colour alone, so each one goes to both.
  if (bits_.readFlag()) loadMatrix({0, 2});
  if (bits_.readFlag()) loadMatrix({1, 3});
  if (!marker || !bits_.ok() || sequence_.frameRate == 0) return false;
  if (enterExtension(kSequenceExtension) && !ParseSequenceExtension()) return false;
  // This waits for the extension, which adds the upper bits: a width of 4096 is 0 in the header's
  // 12 bits and 1 in the extension.
  return sequence_.width > 0 && sequence_.height > 0;
}

bool CMpegVideo::ParseSequenceExtension() {
  sequence_.version = 2;
  bits_.skipBits(8);  // Profile and level.
  sequence_.progressive = bits_.readFlag();
  sequence_.chromaFormat = bits_.ReadBits(2);
  sequence_.width |= bits_.ReadBits(2) << 12;
  sequence_.height |= bits_.ReadBits(2) << 12;
  sequence_.bitRateValue |= bits_.ReadBits(12) << 18;
  const bool marker = bits_.readFlag();
  bits_.skipBits(9);  // Buffer size, low delay.
  const uint32_t times = bits_.ReadBits(2) + 1;
  const uint32_t parts = bits_.ReadBits(5) + 1;
  // Both numbers are stored less one: 1 and 2 in the stream turn 30 into 30 * 2 / 3 = 20.
  sequence_.frameRate = sequence_.frameRate * times / parts;
  // DecodeMacroblock shifts by the chroma format less one, so 0 must not get through.
  return marker && bits_.ok() && sequence_.chromaFormat > 0;
}

void CMpegVideo::ParseSequenceDisplayExtension() { sequence_.videoFormat = bits_.ReadBits(3); }

void CMpegVideo::ParseSequenceScalableExtension() {
  const uint32_t mode = bits_.ReadBits(2);
  const uint32_t layer = bits_.ReadBits(4);
  isPartitioned_ = mode == kDataPartitioning;
  // DecodePictureData refuses an upper layer. Of partitioned data, layer 0 counts as decodable,
  // and so does temporal scalability.
  isUpperLayer_ = isPartitioned_ ? layer > 0 : mode != kTemporalScalability;
}

void CMpegVideo::ParseQuantMatrixExtension() {
  if (bits_.readFlag()) loadMatrix({0, 2});
  if (bits_.readFlag()) loadMatrix({1, 3});
  // The matrices for colour come last and replace the copies made above.
  if (bits_.readFlag()) loadMatrix({2});
  if (bits_.readFlag()) loadMatrix({3});
}

double CMpegVideo::ParseGopHeader() {
  bits_.skipBits(1);
  const uint32_t hours = bits_.ReadBits(5);
  const uint32_t minutes = bits_.ReadBits(6);
  bits_.skipBits(1);
  const uint32_t seconds = bits_.ReadBits(6);
  const uint32_t pictures = bits_.ReadBits(6);
  // 1:02:03 and 12 pictures at 24 a second give 3723.5 seconds. Without a rate the pictures are
  // left out, as they would be divided by zero.
  const double fraction = sequence_.frameRate > 0 ? pictures / sequence_.frameRate : 0;
  return hours * 3600.0 + minutes * 60.0 + seconds + fraction;
}

bool CMpegVideo::ParsePictureHeader() {
  picture_ = {};
  bits_.skipBits(10);  // The place in its group.
  picture_.type = bits_.ReadBits(3);
  bits_.skipBits(16);
  // Type 1 has no vectors, type 2 has one direction and type 3 has two. One code serves both axes
  // here; the extension replaces it by one for each.
  for (size_t direction = 0; direction + 2 <= picture_.type && direction < 2; ++direction) {
    bits_.skipBits(1);  // The unit of the vectors.
    picture_.vectorCodes[direction].fill(bits_.ReadBits(3));
  }
  while (bits_.readFlag()) bits_.skipBits(8);
  if (enterExtension(kPictureCodingExtension)) ParsePictureCodingExtension();
  return bits_.ok() && picture_.type >= 1 && picture_.type <= 3 && picture_.structure > 0;
}

void CMpegVideo::ParsePictureCodingExtension() {
  for (auto& direction : picture_.vectorCodes) {
    for (uint32_t& code : direction) code = bits_.ReadBits(4);
  }
  picture_.dcPrecision = bits_.ReadBits(2);
  picture_.structure = bits_.ReadBits(2);
  bits_.skipBits(1);  // Which field is first.
  picture_.framePredictionOnly = bits_.readFlag();
  picture_.concealmentVectors = bits_.readFlag();
  picture_.linearScale = !bits_.readFlag();
  picture_.intraTable = bits_.readFlag();
  picture_.alternateScan = bits_.readFlag();
}

bool CMpegVideo::enterExtension(uint32_t id) {
  if (bits_.SkipToNextStartCode() != mpeg::kExtension) return false;
  const uint64_t start = bits_.position();
  bits_.skipBits(mpeg::kStartCodeBits);
  if (bits_.ReadBits(kExtensionIdBits) == id) return true;
  // Back before the start code, so that ParseExtensionsAndUserData still finds this extension.
  bits_.seek(start);
  return false;
}

bool CMpegVideo::ParseExtensionsAndUserData() {
  while (const auto code = bits_.SkipToNextStartCode()) {
    if (*code != mpeg::kExtension && *code != mpeg::kUserData) break;
    bits_.skipBits(mpeg::kStartCodeBits);
    if (*code == mpeg::kUserData) {
      appendUserData();
      continue;
    }
    switch (bits_.ReadBits(kExtensionIdBits)) {
      case kSequenceDisplayExtension:
        ParseSequenceDisplayExtension();
        break;
      case kQuantMatrixExtension:
        ParseQuantMatrixExtension();
        break;
      case kSequenceScalableExtension:
        ParseSequenceScalableExtension();
        break;
      // What is left unread needs no skipping, as the next search for a start code passes over it.
      default:
        break;
    }
  }
  return bits_.ok();
}

void CMpegVideo::appendUserData() {
  const uint64_t start = bits_.position();
  bits_.SkipToNextStartCode();
  const uint64_t length = std::min<uint64_t>(bits_.position() - start, kLongestUserData);
  bits_.seek(start);
  std::string text = bits_.readText(length);
  // If there are only zeros, npos + 1 wraps to 0 and the text becomes empty.
  text.resize(text.find_last_not_of('\0') + 1);
  // Captions and the like are bytes for decoders.
  if (text.empty() || !isText(text) || userData_.size() + text.size() > kLongestUserData) return;
  if (!userData_.empty()) userData_ += '\n';
  userData_ += text;
}

void CMpegVideo::SetDefaultQuantMatrices() {
  matrices_[0] = matrices_[2] = mpeg::kDefaultIntraMatrix;
  matrices_[1].fill(16);
  matrices_[3].fill(16);
}

void CMpegVideo::loadMatrix(std::initializer_list<size_t> matrices) {
  Matrix loaded{};
  // The weights come in zigzag order whatever scan the picture uses. They are stored by place in
  // the block, which is how readBlock looks them up.
  for (const size_t place : kZigZag) loaded[place] = static_cast<uint8_t>(bits_.ReadBits(8));
  for (const size_t matrix : matrices) matrices_[matrix] = loaded;
}
