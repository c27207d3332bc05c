// The numbers of MPEG-1 and MPEG-2 video and of the streams that carry it: start codes, and variable-length codes.
#pragma once

#include "plugins/sdk/video/vlc_table.h"

namespace mpeg {

/// The last byte of each start code.
enum : uint8_t {
  kPicture = 0x00,
  kFirstSlice = 0x01,
  kLastSlice = 0xAF,
  kUserData = 0xB2,
  kSequence = 0xB3,
  kExtension = 0xB5,
  kSequenceEnd = 0xB7,
  kGroup = 0xB8,
  kSystemEnd = 0xB9,
  kPack = 0xBA,
  kSystemHeader = 0xBB,
  kFirstAudio = 0xC0,
  kFirstVideo = 0xE0,
};

/// The first byte of each packet in a transport stream.
inline constexpr uint8_t kPacketMark = 0x47;

constexpr uint32_t startCode(uint8_t last) { return 0x100u | last; }
inline constexpr uint32_t kStartCodeBits = 32;

/// The first sequence header lies before this place.
inline constexpr uint64_t kHeaderSearchBytes = 500000;

/// Besides its numbers, the table of address increments has these two.
inline constexpr uint8_t kIncrementEscape = 33 + 1;
inline constexpr uint8_t kIncrementStuffing = 33 + 2;

struct MacroblockType {
  bool quant = false;
  bool forward = false;
  bool backward = false;
  bool pattern = false;
  bool intra = false;
};

/// `run` zeros, then a value that a sign follows.
struct RunLevel {
  uint8_t run = 0;
  uint8_t level = 0;
};
/// What stands in `run` for the other codes.
inline constexpr uint8_t kEscapeRun = 64;
inline constexpr uint8_t kEndOfBlockRun = 65;

const VlcTable<uint8_t>& addressIncrements();
/// By picture coding type, from 1 to 3.
const VlcTable<MacroblockType>& macroblockTypes(uint32_t pictureType);
const VlcTable<uint8_t>& codedBlockPatterns();
/// How many bits the difference of a mean has.
const VlcTable<uint8_t>& dcSizes(bool ofColour);
const VlcTable<RunLevel>& coefficients(bool intraTable);

/// The lengths of motion vector differences; H.263 has them too. A sign follows all but 0.
const VlcTable<uint8_t>& motionCodes();

/// Row by row.
extern const std::array<uint8_t, 64> kDefaultIntraMatrix;
/// From each place in the scan order for interlaced pictures to its place in the block.
extern const std::array<uint8_t, 64> kAlternateScan;

}  // namespace mpeg
