// The data of one picture: slices, macroblocks and blocks.
#include <numeric>

#include "plugins/sdk/video/mpeg_video.h"

namespace {

// 2800 / 16 = 175 rows, as many as there are slice codes. Slices of taller pictures carry three
// more bits for the row.
constexpr uint32_t kTallPicture = 2800;
constexpr int32_t kLargestCoefficient = 2047;

enum MotionType : uint32_t { kFieldMotion = 1, kFrameMotion = 2, kDualPrime = 3 };
/// What 2 means in a picture of one field.
constexpr uint32_t kHalvesMotion = kFrameMotion;

/// The value of a difference of `size` bits, whose highest bit is its inverted sign.
int32_t differenceOf(uint32_t bits, uint32_t size) {
  const auto value = static_cast<int32_t>(bits);
  // With 3 bits, 101 is 5, while 010 is 2 - 8 + 1 = -5.
  return size == 0 || bits >> (size - 1) != 0 ? value : value - (1 << size) + 1;
}

// The steps widen from 1 to 2, 4 and 8: code 8 gives 8, 16 gives 24, 24 gives 56 and 31 gives 112.
int32_t nonLinearScale(int32_t code) {
  return code <= 8 ? code : code <= 16 ? 2 * code - 8 : code <= 24 ? 4 * code - 40 : 8 * code - 136;
}

}  // namespace

// Decodes slices until another kind of start code comes, which stays unread. The headers must have
// been parsed before. False means an upper layer, planes that could not be set up, a slice that
// failed or no slice at all.
bool CMpegVideo::DecodePictureData() {
  constexpr uint32_t kSide = kMacroblockSide;
  if (isUpperLayer_ || !planes_.reset(sequence_.macroblockColumns() * kSide, sequence_.macroblockRows() * kSide)) {
    return false;
  }
  // DecodeMacroblock counts this down, so slices that repeat in damaged data cannot add work
  // without end.
  macroblocksLeft_ = sequence_.macroblockColumns() * sequence_.macroblockRows();
  bool decoded = false;
  while (const auto code = bits_.SkipToNextStartCode()) {
    if (*code < mpeg::kFirstSlice || *code > mpeg::kLastSlice) break;
    bits_.skipBits(mpeg::kStartCodeBits);
    if (!DecodeSlice(*code)) return false;
    decoded = true;
  }
  if (!picture_.isFrame()) doubleLines();
  return decoded;
}

/// A field fills the upper half of the planes.
void CMpegVideo::doubleLines() {
  for (const auto& plane : planes_.samples) {
    for (size_t y = planes_.height; y-- > 1;) {
      std::copy_n(&plane[y / 2 * planes_.width], planes_.width, &plane[y * planes_.width]);
    }
  }
}

bool CMpegVideo::DecodeSlice(uint32_t position) {
  const uint32_t above = sequence_.height > kTallPicture ? bits_.ReadBits(3) << 7 : 0;
  // Positions count from 1. Extra bits of 1 and position 5 give row 128 + 5 - 1 = 132.
  const uint32_t row = above + position - 1;
  if (isPartitioned_) bits_.skipBits(7);  // Which details the other stream holds.
  readScale();
  while (bits_.readFlag()) bits_.skipBits(8);
  ResetDcPredictors();

  // One before the row's first macroblock, which an increment of 1 then reaches.
  auto address = static_cast<int32_t>(row * sequence_.macroblockColumns()) - 1;
  constexpr uint32_t kEndBits = 23;
  bool first = true;
  do {
    const int32_t increment = readAddressIncrement();
    // Skipped macroblocks break the chain of means. The first increment only tells the place in
    // the row.
    if (increment > 1 && !first) ResetDcPredictors();
    address += increment;
    first = false;
    if (!bits_.ok() || !DecodeMacroblock(address)) return false;
  } while (bits_.PeekBits(kEndBits) != 0);
  return true;
}

// An escape adds 33 and stuffing nothing, so an escape and then 2 give 35. The bound keeps the sum
// from overflowing. After a failure the caller must ask bits_.ok().
int32_t CMpegVideo::readAddressIncrement() {
  int32_t skipped = 0;
  while (bits_.ok()) {
    const int32_t increment = mpeg::addressIncrements().read(bits_);
    if (increment < mpeg::kIncrementEscape) return skipped + increment;
    if (increment == mpeg::kIncrementEscape) skipped += mpeg::kIncrementEscape - 1;
    if (skipped > static_cast<int32_t>(kMostDecodedPixels)) bits_.invalidate();
  }
  return 0;
}

bool CMpegVideo::DecodeMacroblock(int32_t address) {
  const uint32_t columns = sequence_.macroblockColumns();
  const uint32_t rows = sequence_.macroblockRows() / (picture_.isFrame() ? 1 : 2);
  const auto place = static_cast<uint32_t>(address);
  // As an unsigned number, a negative address is too large and is refused as well.
  if (place >= columns * rows || macroblocksLeft_-- == 0) return false;

  Macroblock macroblock = readMacroblockModes();
  macroblock.column = place % columns;
  macroblock.row = place / columns;
  const mpeg::MacroblockType& type = macroblock.type;
  if (type.quant) readScale();
  const bool conceals = type.intra && picture_.concealmentVectors;
  if (type.forward || conceals) DecodeMotionVectors(0, macroblock.motionType);
  if (type.backward) DecodeMotionVectors(1, macroblock.motionType);
  if (conceals) bits_.skipBits(1);

  // 6 blocks for chroma format 1, 8 for 2 and 12 for 3.
  const uint32_t blocks = 4 + (2u << (sequence_.chromaFormat - 1));
  const uint32_t pattern = type.intra ? ~0u : type.pattern ? readPattern() : 0;
  for (uint32_t index = 0; index < blocks && bits_.ok(); ++index) {
    // The highest bit stands for block 0: of 6 blocks, pattern 32 has just the first.
    if (!(pattern >> (blocks - 1 - index) & 1)) continue;
    const size_t component = index < 4 ? 0 : 1 + index % 2;
    storeBlock(InverseDct(readBlock(type.intra, component)), macroblock, index);
  }
  if (!type.intra) ResetDcPredictors();
  return bits_.ok();
}

CMpegVideo::Macroblock CMpegVideo::readMacroblockModes() {
  Macroblock macroblock{.type = mpeg::macroblockTypes(picture_.type).read(bits_)};
  const bool isFrame = picture_.isFrame();
  const bool mayUseFields = isFrame && !picture_.framePredictionOnly;
  // This default holds where the stream states no motion type, as with intra macroblocks, whose
  // concealment vectors still need one.
  macroblock.motionType = isFrame ? kFrameMotion : kFieldMotion;
  const bool moves = macroblock.type.forward || macroblock.type.backward;
  if (moves && (mayUseFields || !isFrame)) macroblock.motionType = bits_.ReadBits(2);
  if (mayUseFields && (macroblock.type.intra || macroblock.type.pattern)) macroblock.fieldTransform = bits_.readFlag();
  return macroblock;
}

/// Vectors are only read past, as nothing is predicted.
void CMpegVideo::DecodeMotionVectors(size_t direction, uint32_t motionType) {
  const bool isDualPrime = motionType == kDualPrime;
  const bool hasTwo = motionType == (picture_.isFrame() ? kFieldMotion : kHalvesMotion);
  const bool selectsField = hasTwo || (!picture_.isFrame() && !isDualPrime);
  for (int count = hasTwo ? 2 : 1; count > 0; --count) {
    if (selectsField) bits_.skipBits(1);
    decodeMotionVector(direction, isDualPrime);
  }
}

void CMpegVideo::decodeMotionVector(size_t direction, bool isDualPrime) {
  for (const uint32_t code : picture_.vectorCodes[direction]) {
    // A code of 3 means one bit of sign and two more. A difference of 0 has neither.
    if (mpeg::motionCodes().read(bits_) != 0) bits_.skipBits(std::max(code, 1u));  // The sign, then the rest.
    if (isDualPrime && bits_.readFlag()) bits_.skipBits(1);
  }
}

uint32_t CMpegVideo::readPattern() {
  const uint32_t pattern = mpeg::codedBlockPatterns().read(bits_);
  const uint32_t further = sequence_.chromaFormat == 1 ? 0 : sequence_.chromaFormat == 2 ? 2 : 6;
  // The table covers 6 blocks, and the larger formats append a bit for each further one. Pattern
  // 60 and the bits 01 become 60 * 4 + 1 = 241.
  return pattern << further | bits_.ReadBits(further);
}

void CMpegVideo::readScale() {
  const auto code = static_cast<int32_t>(bits_.ReadBits(5));
  if (code == 0) bits_.invalidate();
  // The linear scale is doubled for MPEG-1 too, so dequantise can use the same divisors for both
  // versions.
  scale_ = picture_.linearScale ? 2 * code : nonLinearScale(code);
}

// Times the factor in readMean this is 1024 at any precision: 128 * 8 at 0, 1024 * 1 at 3.
void CMpegVideo::ResetDcPredictors() { dcPredictors_.fill(128 << picture_.dcPrecision); }

// `next` runs along the scan order: a code's run moves it over zeros, and the loop moves it past
// the value. The mean of an intra block takes place 0, so its codes start at 1. A block that
// breaks off is still returned, and the caller has to ask bits_.ok().
DctBlock CMpegVideo::readBlock(bool intra, size_t component) {
  const auto& scan = picture_.alternateScan ? mpeg::kAlternateScan : kZigZag;
  // With chroma format 1, colour shares the matrices of brightness.
  const Matrix& weights = matrices_[(intra ? 0 : 1) + (component > 0 && sequence_.chromaFormat > 1 ? 2 : 0)];
  const auto& codes = mpeg::coefficients(intra && picture_.intraTable);
  DctBlock block{};
  size_t next = 0;
  if (intra) {
    readMean(block, component);
    next = 1;
  }
  for (; bits_.ok(); ++next) {
    mpeg::RunLevel code{0, 1};
    if (next == 0 && !intra && bits_.PeekBits(1)) {
      bits_.skipBits(1);  // An empty block has no code, so its end cannot be meant.
    } else {
      code = codes.read(bits_);
    }
    if (code.run == mpeg::kEndOfBlockRun) break;
    int32_t level = code.level;
    if (code.run == mpeg::kEscapeRun) {
      next += bits_.ReadBits(6);
      level = readEscapedLevel();
    } else {
      next += code.run;
      if (bits_.readFlag()) level = -level;
    }
    if (next >= block.size()) {
      bits_.invalidate();
      break;
    }
    const size_t place = scan[next];
    block[place] = dequantise(level, weights[place], intra);
  }
  // MPEG-2 keeps the rounding of different decoders from adding up by an odd sum.
  if (sequence_.version == 2 && std::accumulate(block.begin(), block.end(), 0) % 2 == 0) block.back() ^= 1;
  return block;
}

void CMpegVideo::readMean(DctBlock& block, size_t component) {
  const uint32_t size = mpeg::dcSizes(component > 0).read(bits_);
  int32_t& mean = dcPredictors_[component];
  // The result predicts the next mean of this component. At precision 0, 128 and a difference of
  // -5 give 123, stored as 984. The bound stops damaged differences from adding up.
  mean = std::clamp(mean + differenceOf(bits_.ReadBits(size), size), -kLargestCoefficient, kLargestCoefficient);
  block[0] = static_cast<int16_t>(
      std::clamp(mean * (8 >> picture_.dcPrecision), -kLargestCoefficient - 1, kLargestCoefficient));
}

int32_t CMpegVideo::readEscapedLevel() {
  if (sequence_.version == 2) return bits_.readSigned(12);
  // Here 0 and -128 announce another byte: 0 and 200 mean 200, -128 and 56 mean 56 - 256 = -200.
  const int32_t level = bits_.readSigned(8);
  if (level == 0) return static_cast<int32_t>(bits_.ReadBits(8));
  return level == INT8_MIN ? static_cast<int32_t>(bits_.ReadBits(8)) - 256 : level;
}

int16_t CMpegVideo::dequantise(int32_t level, int32_t weight, bool intra) const {
  const int32_t sign = level > 0 ? 1 : -1;
  // Level 3, scale 8 and weight 16 give 384 / 16 = 24 in an intra block and 7 * 128 / 32 = 28 in
  // others.
  int32_t value = intra ? level * scale_ * weight / 16 : (2 * level + sign) * scale_ * weight / 32;
  // MPEG-1 makes even values odd by one step towards zero: 24 becomes 23 and -24 becomes -23.
  if (sequence_.version == 1 && value % 2 == 0 && value != 0) value -= sign;
  return static_cast<int16_t>(std::clamp(value, -kLargestCoefficient - 1, kLargestCoefficient));
}

// Blocks 0 to 3 are the quarters of the brightness, row by row. From 4 on the two colours
// alternate, going down the left half before the right. Colour with fewer samples is stretched, so
// one index fits all planes.
void CMpegVideo::storeBlock(const DctBlock& block, const Macroblock& macroblock, uint32_t index) {
  const uint32_t colourIndex = index < 4 ? 0 : (index - 4) / 2;
  const bool isColour = index >= 4;
  const bool isLower = isColour ? colourIndex % 2 != 0 : index >= 2;
  const bool isRight = isColour ? colourIndex >= 2 : index % 2 != 0;
  const uint32_t across = isColour && sequence_.chromaFormat < 3 ? 2 : 1;
  uint32_t down = isColour && sequence_.chromaFormat == 1 ? 2 : 1;
  if (macroblock.fieldTransform && down == 1) {
    // The upper blocks hold one field and the lower ones the other, which is left out.
    if (isLower) return;
    // The 8 lines of one field now cover all 16 of the macroblock.
    down = 2;
  }
  planes_.store(block, isColour ? 1 + index % 2 : 0, macroblock.column * kMacroblockSide + (isRight ? kBlockSide : 0),
                macroblock.row * kMacroblockSide + (isLower ? kBlockSide : 0), across, down);
}
