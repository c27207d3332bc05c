/*
 * Decodes a single H.263 or Flash video picture from a bit stream into planes, and finds pictures
 * to start from in a stream. A header reader sets the size, the quantiser and the flags;
 * startPlanes turns the size into a macroblock grid, which the group, slice and macroblock steps
 * then rely on. Everything shares one bit reader, so even vectors and blocks that are not used
 * must be read exactly, or all that follows is misread. Damage makes the reader invalid, and the
 * steps above see it through bits_.ok().
 */
#include "plugins/sdk/video/h263_picture.h"

#include "plugins/sdk/video/mpeg_codes.h"

namespace {

// A group's start code, sixteen zeros and a one, followed by the group number 0 in five bits: 1 <<
// 5 is 0x20.
constexpr uint32_t kPictureStart = 0x20;  ///< 22 bits.
constexpr uint32_t kGroupStartBits = 17;
constexpr uint32_t kExtendedFormat = 7;
constexpr uint32_t kCustomFormat = 6;
constexpr int32_t kLargestQuantiser = 31;

/// How many bits the address of a slice has, by the number of macroblocks.
uint32_t addressBits(uint32_t macroblocks) {
  // Each pair is the largest count that still uses that many bits. 352 by 288 has 22 * 18 = 396
  // macroblocks and so takes 9 bits.
  constexpr std::pair<uint32_t, uint32_t> kBits[] = {{48, 6}, {99, 7}, {396, 9}, {1584, 11}, {6336, 13}};
  for (const auto& [most, bits] : kBits) {
    if (macroblocks <= most) return bits;
  }
  return 14;
}

/// The same for the width of a slice, by the width of the picture.
uint32_t widthBits(uint32_t columns) { return columns <= 11 ? 4 : columns <= 22 ? 5 : columns <= 44 ? 6 : 7; }

}  // namespace

media::Size H263PictureSize(uint32_t sourceFormat) {
  constexpr media::Size kSizes[] = {{}, {128, 96}, {176, 144}, {352, 288}, {704, 576}, {1408, 1152}};
  return sourceFormat < std::size(kSizes) ? kSizes[sourceFormat] : media::Size();
}

media::Size SparkPictureSize(StreamBits& bits) {
  constexpr media::Size kSizes[] = {{352, 288}, {176, 144}, {128, 96}, {320, 240}, {160, 120}};
  constexpr uint32_t kNamedSizes = 2;
  const uint32_t code = bits.ReadBits(3);
  // Codes 2 to 6 pick a size from the table, so 3 is 176 by 144, and 7 gives an empty size. Codes
  // 0 and 1 are followed by both sides, in 8 or 16 bits each.
  if (code >= kNamedSizes) return code - kNamedSizes < std::size(kSizes) ? kSizes[code - kNamedSizes] : media::Size();
  const uint32_t sideBits = code == 0 ? 8 : 16;
  const uint32_t width = bits.ReadBits(sideBits);
  return {width, bits.ReadBits(sideBits)};
}

bool CH263Picture::DecodeH263Picture() {
  // The order matters: the planes need the size from the header, and hasSlices_ is known only once
  // the header has been read.
  return readPictureHeader() && startPlanes() && (hasSlices_ ? decodeSlices() : decodeGroups());
}

bool CH263Picture::DecodeSparkPicture() {
  if (!readSparkHeader() || !startPlanes()) return false;
  // Stops at the first macroblock that fails but still reports success, so the part decoded so far
  // is kept.
  for (uint32_t address = 0; address < macroblockCount() && decodeMacroblock(address); ++address) {
  }
  return true;
}

bool CH263Picture::readPictureHeader() {
  const bool isStart = bits_.ReadBits(22) == kPictureStart;
  bits_.skipBits(8);  // The time.
  if (!isStart || bits_.ReadBits(2) != 2) return false;
  bits_.skipBits(3);  // How it is shown.
  const uint32_t format = bits_.ReadBits(3);
  const bool isExtended = format == kExtendedFormat;
  if (isExtended) {
    if (!readExtendedType()) return false;
  } else {
    size_ = H263PictureSize(format);
    isIntra_ = !bits_.readFlag();
    bits_.skipBits(1);                   // Vectors may leave the picture.
    if (bits_.readFlag()) return false;  // Arithmetic coding.
    bits_.skipBits(1);
    isBidirectional_ = bits_.readFlag();
    quantiser_ = static_cast<int32_t>(bits_.ReadBits(5));
    hasSubBitstreams_ = bits_.readFlag();
    if (hasSubBitstreams_) bits_.skipBits(2);
  }
  // These bits belong to the second picture, which is not decoded; they are skipped so that the
  // flags behind them are read at the right place.
  if (isBidirectional_) bits_.skipBits(isExtended ? 7 : 5);
  skipFurtherInformation();
  // A quantiser of 0 is refused because readBlock multiplies by it.
  return bits_.ok() && quantiser_ > 0 && !size_.empty();
}

bool CH263Picture::readExtendedType() {
  constexpr uint32_t kBidirectional = 2;
  constexpr uint32_t kFirstScalable = 3;
  constexpr uint32_t kEndOfOptions = 8;
  // Without this, the size is that of an earlier picture.
  if (bits_.ReadBits(3) != 1) return false;
  const uint32_t format = bits_.ReadBits(3);
  const bool hasCustomClock = bits_.readFlag();
  hasLongVectors_ = bits_.readFlag();
  const bool isArithmetic = bits_.readFlag();
  bits_.skipBits(1);
  const bool predictsIntra = bits_.readFlag();
  bits_.skipBits(1);
  hasSlices_ = bits_.readFlag();
  const bool selectsReference = bits_.readFlag();
  bits_.skipBits(3);
  // Arithmetic coding and intra prediction would change how the macroblocks are read, so such
  // pictures are refused. The last four bits are fixed and show that the options were read in
  // step.
  if (isArithmetic || predictsIntra || bits_.ReadBits(4) != kEndOfOptions) return false;

  const uint32_t type = bits_.ReadBits(3);
  isIntra_ = type == 0;
  isBidirectional_ = type == kBidirectional;
  bits_.skipBits(1);
  isReduced_ = bits_.readFlag();
  bits_.skipBits(4);
  hasSubBitstreams_ = bits_.readFlag();
  if (hasSubBitstreams_) bits_.skipBits(2);
  size_ = H263PictureSize(format);
  if (format == kCustomFormat) readCustomSize();
  if (hasCustomClock) bits_.skipBits(10);
  // This field is a single 1, or a 0 with one more bit behind it, and it is present only with long
  // vectors.
  if (hasLongVectors_ && !bits_.readFlag()) bits_.skipBits(1);
  if (hasSlices_) {
    hasRectangles_ = bits_.readFlag();
    bits_.skipBits(1);
  }
  if (type >= kFirstScalable) bits_.skipBits(8);
  if (selectsReference) {
    bits_.skipBits(3);
    if (bits_.readFlag()) bits_.skipBits(10);
    if (!bits_.readFlag()) bits_.skipBits(1);
  }
  quantiser_ = static_cast<int32_t>(bits_.ReadBits(5));
  return true;
}

void CH263Picture::readCustomSize() {
  constexpr uint32_t kOtherAspect = 15;
  const uint32_t aspect = bits_.ReadBits(4);
  // The width is stored less one and the height is not, both in units of 4: 79 gives (79 + 1) * 4
  // = 320, and 60 gives 240.
  size_.width = (bits_.ReadBits(9) + 1) * 4;
  bits_.skipBits(1);
  size_.height = bits_.ReadBits(9) * 4;
  if (aspect == kOtherAspect) bits_.skipBits(16);
}

bool CH263Picture::readSparkHeader() {
  if (bits_.ReadBits(kGroupStartBits) != 1) return false;
  const uint32_t version = bits_.ReadBits(5);
  if (version > 1) return false;
  // The five bits that hold a group number in plain H.263 are a version here. It decides how
  // readCoefficient reads the level behind an escape.
  coding_ = version == 0 ? Coding::kSpark0 : Coding::kSpark1;
  bits_.skipBits(8);  // The time.
  size_ = SparkPictureSize(bits_);
  isIntra_ = bits_.ReadBits(2) == 0;
  bits_.skipBits(1);  // Whether edges are smoothed.
  quantiser_ = static_cast<int32_t>(bits_.ReadBits(5));
  skipFurtherInformation();
  // Unlike readPictureHeader, this refuses pictures that are not intra.
  return bits_.ok() && isIntra_ && quantiser_ > 0 && !size_.empty();
}

void CH263Picture::skipFurtherInformation() {
  while (bits_.readFlag()) bits_.skipBits(8);
}

bool CH263Picture::startPlanes() {
  // A reduced picture has macroblocks of twice the side, because each decoded sample is spread
  // over 2 by 2. Both counts round up, so a height of 180 with a side of 16 gives 12 rows and
  // planes 192 high.
  const uint32_t side = kMacroblockSide * (isReduced_ ? 2 : 1);
  columns_ = (size_.width + side - 1) / side;
  rows_ = (size_.height + side - 1) / side;
  return planes_.reset(columns_ * side, rows_ * side);
}

bool CH263Picture::decodeGroups() {
  constexpr uint32_t kLastGroup = 31;
  const uint32_t groupRows = size_.height <= 400 ? 1 : size_.height <= 800 ? 2 : 4;
  for (uint32_t address = 0; address < macroblockCount(); ++address) {
    // A start code is optional at a group boundary; without one, the quantiser simply carries on.
    // 704 by 576 has two rows to a group, so with 44 columns a boundary comes every 88
    // macroblocks.
    const bool startsGroup = address > 0 && address % (columns_ * groupRows) == 0;
    if (startsGroup && enterStartCode()) {
      const uint32_t group = bits_.ReadBits(5);
      if (group == 0 || group == kLastGroup) return false;  // The next picture, or the end.
      if (hasSubBitstreams_) bits_.skipBits(2);
      bits_.skipBits(2);
      quantiser_ = static_cast<int32_t>(bits_.ReadBits(5));
    }
    if (!decodeMacroblock(address)) return false;
  }
  return true;
}

bool CH263Picture::decodeSlices() {
  // Slices may come in any order, so this records which macroblocks are done. An address that is
  // outside the picture or comes twice ends the decoding, and the loop finishes once each one has
  // been decoded.
  std::vector<bool> decoded(macroblockCount());
  for (size_t left = decoded.size(); left > 0;) {
    const bool isFirst = left == decoded.size();
    // The first slice follows the picture header directly, without a start code of its own.
    const auto slice = isFirst || enterStartCode() ? DecodeVideoPacketHeader(isFirst) : std::nullopt;
    if (!slice) return false;
    // A slice has at least one macroblock and runs until a start code is in sight. That code is
    // only looked at here, since the outer loop has to consume it.
    for (uint32_t i = 0; left > 0 && (i == 0 || !enterStartCode(true)); ++i) {
      // Within a rectangle the address wraps at the slice's width: with 22 columns, a first
      // address of 24 and a width of 3, the macroblock at i = 4 is 24 + 22 + 1 = 47.
      const uint32_t address = slice->first + (slice->width ? i / slice->width * columns_ + i % slice->width : i);
      if (address >= decoded.size() || decoded[address] || !decodeMacroblock(address)) return false;
      decoded[address] = true;
      --left;
    }
  }
  return true;
}

std::optional<CH263Picture::Slice> CH263Picture::DecodeVideoPacketHeader(bool isFirst) {
  constexpr uint32_t kLongAddress = 11;
  bool sound = bits_.readFlag();
  if (hasSubBitstreams_) bits_.skipBits(4);
  const uint32_t fullBits = addressBits(macroblockCount() * (isReduced_ ? 4 : 1));
  // The width is looked up for macroblocks of normal size, then cut for a reduced picture, which
  // has a quarter as many. At 352 by 288 that is 11 * 9 = 99 large ones, looked up as 396: 9 bits
  // less 2 leaves 7.
  Slice slice{.first = bits_.ReadBits(fullBits - (!isReduced_ ? 0 : fullBits <= 7 ? 1 : 2))};
  if (!isFirst) {
    if (fullBits > kLongAddress) bits_.skipBits(1);
    quantiser_ = static_cast<int32_t>(bits_.ReadBits(5));
  }
  if (hasRectangles_) slice.width = bits_.ReadBits(widthBits(columns_)) + 1;
  // The flag is read before sound is tested; the other way round, a bad first marker would leave
  // this bit unread.
  sound = bits_.readFlag() && sound;
  if (!isFirst) bits_.skipBits(2);
  return sound && bits_.ok() && quantiser_ > 0 ? std::optional(slice) : std::nullopt;
}

bool CH263Picture::enterStartCode(bool onlyLook) {
  // The zeros that fill up the byte are checked together with the code. With 3 bits to go, 20 bits
  // are peeked and must be 19 zeros and a one. If they are not, the reader stays where it was.
  const uint32_t length = bits_.bitsToByte() + kGroupStartBits;
  if (bits_.PeekBits(length) != 1) return false;
  if (!onlyLook) bits_.skipBits(length);
  return true;
}

bool CH263Picture::decodeMacroblock(uint32_t address) {
  constexpr std::array<int32_t, 4> kQuantiserSteps = {-1, -2, 1, 2};
  constexpr uint32_t kBlocks = 6;
  h263::MacroblockType type;
  do {
    // This flag comes before each type code, so it is read again after stuffing. When it is set,
    // nothing else is stored for the macroblock and its place in the planes is left as it is.
    if (!isIntra_ && bits_.readFlag()) return bits_.ok();  // As in the picture before.
    type = h263::macroblockTypes(isIntra_).read(bits_);
  } while (type.kind == h263::MacroblockType::kStuffing && bits_.ok());

  // 0 means nothing for the second picture, 10 a further vector, and 11 a further vector and a
  // pattern of blocks.
  const bool hasSecond = isBidirectional_ && bits_.readFlag();
  const uint32_t secondPattern = hasSecond && bits_.readFlag() ? bits_.ReadBits(kBlocks) : 0;
  const uint32_t luminance = h263::luminancePatterns().read(bits_) ^ (type.isIntra() ? 0 : 15);
  if (type.changesQuantiser()) {
    // Steps add up from macroblock to macroblock, and the clamp keeps the result in 1 to 31: 30
    // with a step of 2 stays at 31.
    quantiser_ = std::clamp(quantiser_ + kQuantiserSteps[bits_.ReadBits(2)], 1, kLargestQuantiser);
  }
  // The vectors are read only to get past them. Where a second picture is interleaved, intra
  // macroblocks have them too.
  if (!type.isIntra() || isBidirectional_) decodeVectors(type, hasSecond);

  // The highest of the six bits is block 0. Luminance 1010 with colour 01 gives 101001, so blocks
  // 0, 2 and 5 are coded.
  const uint32_t pattern = luminance << 2 | type.colourPattern;
  const uint32_t scale = isReduced_ ? 2 : 1;
  const uint32_t x = address % columns_ * kMacroblockSide * scale;
  const uint32_t y = address / columns_ * kMacroblockSide * scale;
  for (uint32_t index = 0; index < kBlocks; ++index) {
    const bool isCoded = pattern >> (kBlocks - 1 - index) & 1;
    // An intra block has its mean even when no coefficients are coded, so it must still be read.
    if (!isCoded && !type.isIntra()) continue;
    const DctBlock block = InverseDct(readBlock(type.isIntra(), isCoded));
    if (!bits_.ok()) return false;
    const uint32_t offset = kBlockSide * scale;
    if (index < 4) {
      planes_.store(block, 0, x + index % 2 * offset, y + index / 2 * offset, scale, scale);
    } else {
      // A colour block covers the area of all four luminance blocks, hence the macroblock's own
      // corner and twice the scale.
      planes_.store(block, index - 3, x, y, 2 * scale, 2 * scale);
    }
  }
  for (uint32_t index = 0; index < kBlocks; ++index) {
    // The second picture's blocks are read and dropped, to bring the reader to the next
    // macroblock.
    if (secondPattern >> index & 1) readBlock(false, true);
  }
  return bits_.ok();
}

void CH263Picture::decodeVectors(h263::MacroblockType type, bool hasAnother) {
  for (int count = (type.hasFourVectors() ? 4 : 1) + hasAnother; count > 0; --count) {
    const int32_t across = DecodeH263VectorDifference();
    const int32_t down = DecodeH263VectorDifference();
    // A further bit keeps these from looking like a start code.
    if (hasLongVectors_ && across == 1 && down == 1) bits_.skipBits(1);
  }
}

int32_t CH263Picture::DecodeH263VectorDifference() {
  if (!hasLongVectors_) {
    const int32_t length = mpeg::motionCodes().read(bits_);
    return length != 0 && bits_.readFlag() ? -length : length;
  }
  if (bits_.readFlag()) return 0;
  constexpr uint32_t kLongest = 1 << 15;
  // The leading 1 marks the top of the number, later bits are appended while a set flag announces
  // them, and the lowest bit ends up as the sign. The bits 0 1 1 0 0 give 3, then 6, which is a
  // length of 3 with a positive sign. The limit keeps code within 16 bits on damaged input.
  uint32_t code = 2 | bits_.ReadBits(1);
  while (bits_.readFlag() && code < kLongest) code = code << 1 | bits_.ReadBits(1);
  const auto length = static_cast<int32_t>(code >> 1);
  return code & 1 ? -length : length;
}

DctBlock CH263Picture::readBlock(bool intra, bool isCoded) {
  constexpr int32_t kLargest = 2047;
  DctBlock block{};
  size_t next = 0;
  if (intra) {
    constexpr uint32_t kMiddle = 255;  // Stands for 128, which would look like part of a start code.
    const uint32_t mean = bits_.ReadBits(8);
    if (mean == 0 || mean == 128) bits_.invalidate();
    // The mean is stored in steps of 8, so 100 becomes 800, which InverseDct turns back into
    // samples of 100.
    block[0] = static_cast<int16_t>((mean == kMiddle ? 128 : mean) * 8);
    next = 1;
  }
  for (bool more = isCoded; more && bits_.ok(); ++next) {
    int32_t level = 0;
    const h263::Coefficient code = readCoefficient(level);
    next += code.run;
    more = !code.isLast;
    // A run beyond the 64 places or an escaped level of 0 is damage; the check must come before
    // the write, as next indexes kZigZag.
    if (next >= block.size() || level == 0) {
      bits_.invalidate();
      break;
    }
    // Even quantisers lose one, which makes each size odd: quantiser 6 and level -3 give 6 * 7 - 1
    // = 41, stored as -41.
    const int32_t size = quantiser_ * (2 * std::abs(level) + 1) - (quantiser_ % 2 == 0);
    block[kZigZag[next]] = static_cast<int16_t>(std::clamp(level > 0 ? size : -size, -kLargest - 1, kLargest));
  }
  return block;
}

h263::Coefficient CH263Picture::readCoefficient(int32_t& level) {
  h263::Coefficient code = h263::coefficients().read(bits_);
  if (code.level != 0) {
    level = bits_.readFlag() ? -code.level : code.level;
    return code;
  }
  // The second Flash variant puts a flag in front of the other fields to choose between 11 and 7
  // bits; the rest use 8. The level comes last and has its own sign, so no sign bit follows.
  const uint32_t levelBits = coding_ != Coding::kSpark1 ? 8 : bits_.readFlag() ? 11 : 7;
  code.isLast = bits_.readFlag();
  code.run = static_cast<uint8_t>(bits_.ReadBits(6));
  level = bits_.readSigned(levelBits);
  return code;
}

uint64_t SeekH263Picture(IDataStream* stream, double seconds) {
  constexpr double kPeriod = 1 / 29.97;
  constexpr uint32_t kExtended = 7;
  // What follows the two zero bytes of a start code, up to the bits that tell the type.
  const auto standsAlone = [](StreamBits& bits) {
    // Starts at the byte behind the zeros: 6 bits finish the start code and 8 are the time.
    bits.skipBits(14);
    if (bits.ReadBits(2) != 2) return false;
    bits.skipBits(3);
    if (bits.ReadBits(3) != kExtended) return !bits.readFlag();
    // The 18 bits are the options that readExtendedType reads; they are there only when this field
    // is 1, and the picture type follows either way.
    if (bits.ReadBits(3) == 1) bits.skipBits(18);
    return bits.ReadBits(3) == 0;
  };

  StreamBits bits(stream);
  uint64_t found = 0;
  double foundTime = 0;
  int zeros = 0;
  for (double next = 0; !bits.atEnd();) {
    const uint32_t byte = bits.ReadBits(8);
    // After sixteen zeros, 0x80 to 0x83 hold the one, the five zeros of the group number and two
    // bits of the time. Group starts have other values and are passed over.
    if (zeros < 2 || byte < 0x80 || byte > 0x83) {
      zeros = byte == 0 ? zeros + 1 : 0;
      continue;
    }
    zeros = 0;
    const double time = std::exchange(next, next + kPeriod);
    // Each start code counts as one period. Once the picture found is closer to the wanted time
    // than this one, later ones can only be further off: for 1.0, one at 0.9 beats one at 1.2.
    if (seconds - foundTime < time - seconds) break;
    const uint64_t place = bits.position();
    bits.seek(place - 1);
    if (standsAlone(bits)) {
      // Three bytes back is the first of the two zeros, the position that the CH263Picture
      // constructor expects.
      found = place - 3;
      foundTime = time;
      if (next >= seconds) break;
    }
    // standsAlone has moved the reader, so the scan goes back to just behind the byte it had
    // reached.
    bits.seek(place);
  }
  return found;
}
