/*
 * Supplies the constant tables for MPEG-1 and MPEG-2 video, and the motion codes that H.263
 * shares. As in the H.263 tables, a row has a code length, the first code and the values for
 * successive codes. The functions choose a table by picture type, by colour or luminance, or by
 * coefficient format, and return references to statics built on first use. The tables hold
 * magnitudes without signs.
 */
#include "plugins/sdk/video/mpeg_codes.h"

namespace mpeg {
namespace {

constexpr MacroblockType kIntra{.intra = true};
constexpr MacroblockType kIntraQuant{.quant = true, .intra = true};
constexpr MacroblockType kForward{.forward = true};
constexpr MacroblockType kForwardPattern{.forward = true, .pattern = true};
constexpr MacroblockType kForwardPatternQuant{.quant = true, .forward = true, .pattern = true};

const VlcTable<MacroblockType>& intraPictureTypes() {
  static const VlcTable<MacroblockType> table = {{1, 1, {kIntra}}, {2, 1, {kIntraQuant}}};
  return table;
}

const VlcTable<MacroblockType>& predictedPictureTypes() {
  // The 5-bit row starts at 00001, so a pattern with a new quantiser is 00001, the same with a
  // forward vector is 00010, and intra is 00011.
  static const VlcTable<MacroblockType> table = {
      {1, 1, {kForwardPattern}}, {2, 1, {{.pattern = true}}},
      {3, 1, {kForward}},        {5, 1, {{.quant = true, .pattern = true}, kForwardPatternQuant, kIntra}},
      {6, 1, {kIntraQuant}},
  };
  return table;
}

const VlcTable<MacroblockType>& bidirectionalPictureTypes() {
  // For the types without a new quantiser, the last bit tells whether a pattern follows: 010 is a
  // backward vector alone and 011 the same with a pattern. From five bits on this no longer holds.
  static const VlcTable<MacroblockType> table = {
      {2, 2, {{.forward = true, .backward = true}, {.forward = true, .backward = true, .pattern = true}}},
      {3, 2, {{.backward = true}, {.backward = true, .pattern = true}}},
      {4, 2, {kForward, kForwardPattern}},
      {5, 2, {{.quant = true, .forward = true, .backward = true, .pattern = true}, kIntra}},
      {6, 1, {kIntraQuant, {.quant = true, .backward = true, .pattern = true}, kForwardPatternQuant}},
  };
  return table;
}

}  // namespace

const VlcTable<uint8_t>& addressIncrements() {
  // Within a row larger increments have smaller codes, so values are listed downwards: 010 is 3
  // and 011 is 2. The last two rows are markers rather than increments; in MPEG an escape adds 33
  // to the increment behind it, and stuffing adds nothing.
  static const VlcTable<uint8_t> table = {
      {1, 1, {1}},
      {3, 2, {3, 2}},
      {4, 2, {5, 4}},
      {5, 2, {7, 6}},
      {7, 6, {9, 8}},
      {8, 6, {15, 14, 13, 12, 11, 10}},
      {10, 18, {21, 20, 19, 18, 17, 16}},
      {11, 24, {33, 32, 31, 30, 29, 28, 27, 26, 25, 24, 23, 22}},
      {11, 8, {kIncrementEscape}},
      {11, 15, {kIncrementStuffing}},
  };
  return table;
}

const VlcTable<MacroblockType>& macroblockTypes(uint32_t pictureType) {
  // Type 1 is intra and 2 is predicted; any other number gets the bidirectional table, so the
  // caller has to rule out types that have none.
  return pictureType == 1   ? intraPictureTypes()
         : pictureType == 2 ? predictedPictureTypes()
                            : bidirectionalPictureTypes();
}

const VlcTable<uint8_t>& codedBlockPatterns() {
  // Six bits to a pattern, the first block highest and the two colour blocks lowest. The shortest
  // code, 111, gives 60, which is 111100: all four luminance blocks and no colour.
  static const VlcTable<uint8_t> table = {
      {3, 7, {60}},
      {4, 10, {32, 16, 8, 4}},
      {5, 8, {62, 2, 61, 1, 56, 52, 44, 28, 40, 20, 48, 12}},
      {6, 12, {63, 3, 36, 24}},
      {7, 16, {34, 18, 10, 6, 33, 17, 9, 5}},
      {8, 4, {58, 54, 46, 30, 57, 53, 45, 29, 38, 26, 37, 25, 43, 23,
              51, 15, 42, 22, 50, 14, 41, 21, 49, 13, 35, 19, 11, 7}},
      {9, 1, {0, 39, 27, 59, 55, 47, 31}},
  };
  return table;
}

const VlcTable<uint8_t>& dcSizes(bool ofColour) {
  // The value is the number of bits in the difference that follows, and 0 means that none follow.
  // Small sizes are not in order here: 00 is 1, 01 is 2, 100 is 0 and 101 is 3.
  static const VlcTable<uint8_t> luminance = {{2, 0, {1, 2}}, {3, 4, {0, 3}}, {3, 6, {4}},
                                              {4, 14, {5}},   {5, 30, {6}},   {6, 62, {7}},
                                              {7, 126, {8}},  {8, 254, {9}},  {9, 510, {10, 11}}};
  // Here the sizes do rise with the codes, from 00 for 0 up to 1111111111 for 11.
  static const VlcTable<uint8_t> colour = {{2, 0, {0, 1, 2}}, {3, 6, {3}},   {4, 14, {4}},
                                           {5, 30, {5}},      {6, 62, {6}},  {7, 126, {7}},
                                           {8, 254, {8}},     {9, 510, {9}}, {10, 1022, {10, 11}}};
  return ofColour ? colour : luminance;
}

const VlcTable<RunLevel>& coefficients(bool intraTable) {
  // The end of a block and the escape are told by special run values, so a reader has to test the
  // run before it moves on by it.
  constexpr RunLevel kEnd{kEndOfBlockRun};
  constexpr RunLevel kEscape{kEscapeRun};
  // Both tables have the same codes of 13 bits and more.
  static const std::vector<RunLevel> k13 = {{10, 2}, {9, 2},  {5, 3},  {3, 4},  {2, 5},  {1, 7},  {1, 6},  {0, 15},
                                            {0, 14}, {0, 13}, {0, 12}, {26, 1}, {25, 1}, {24, 1}, {23, 1}, {22, 1}};
  static const std::vector<RunLevel> k14 = {{0, 31}, {0, 30}, {0, 29}, {0, 28}, {0, 27}, {0, 26}, {0, 25}, {0, 24},
                                            {0, 23}, {0, 22}, {0, 21}, {0, 20}, {0, 19}, {0, 18}, {0, 17}, {0, 16}};
  static const std::vector<RunLevel> k15 = {{0, 40}, {0, 39}, {0, 38}, {0, 37}, {0, 36}, {0, 35}, {0, 34}, {0, 33},
                                            {0, 32}, {1, 14}, {1, 13}, {1, 12}, {1, 11}, {1, 10}, {1, 9},  {1, 8}};
  static const std::vector<RunLevel> k16 = {{1, 18}, {1, 17}, {1, 16}, {1, 15}, {6, 3},  {16, 2}, {15, 2}, {14, 2},
                                            {13, 2}, {12, 2}, {11, 2}, {31, 1}, {30, 1}, {29, 1}, {28, 1}, {27, 1}};
  // The 12-bit codes are shared as well. These lists must stay above both tables, which are built
  // from them when control first passes here.
  static const std::vector<RunLevel> k12 = {{0, 11}, {8, 2},  {4, 3},  {0, 10}, {2, 4}, {7, 2}, {21, 1}, {20, 1},
                                            {0, 9},  {19, 1}, {18, 1}, {1, 5},  {3, 3}, {0, 8}, {6, 2},  {17, 1}};
  // The end of a block is 10 and {0, 1} is 11. MPEG shortens {0, 1} to a single 1 when it comes
  // first in a non-intra block, a form this table does not have, so it needs handling before the
  // lookup.
  static const VlcTable<RunLevel> general = {
      {2, 2, {kEnd, {0, 1}}},
      {3, 3, {{1, 1}}},
      {4, 4, {{0, 2}, {2, 1}}},
      {5, 5, {{0, 3}, {4, 1}, {3, 1}}},
      {6, 1, {kEscape}},
      {6, 4, {{7, 1}, {6, 1}, {1, 2}, {5, 1}}},
      {7, 4, {{2, 2}, {9, 1}, {0, 4}, {8, 1}}},
      {8, 32, {{13, 1}, {0, 6}, {12, 1}, {11, 1}, {3, 2}, {1, 3}, {0, 5}, {10, 1}}},
      {10, 8, {{16, 1}, {5, 2}, {0, 7}, {2, 3}, {1, 4}, {15, 1}, {14, 1}, {4, 2}}},
      {12, 16, k12},
      {13, 16, k13},
      {14, 16, k14},
      {15, 16, k15},
      {16, 16, k16},
  };
  // Here 10 is {0, 1} and the end of a block is 0110, so reading with the wrong table goes astray
  // within a few bits. The escape is 000001 in both.
  static const VlcTable<RunLevel> intra = {
      {2, 2, {{0, 1}}},
      {3, 2, {{1, 1}}},
      {3, 6, {{0, 2}}},
      {4, 6, {kEnd, {0, 3}}},
      {5, 5, {{2, 1}, {1, 2}, {3, 1}}},
      {5, 28, {{0, 4}, {0, 5}}},
      {6, 1, {kEscape}},
      {6, 4, {{0, 7}, {0, 6}, {4, 1}, {5, 1}}},
      {7, 4, {{7, 1}, {8, 1}, {6, 1}, {2, 2}}},
      {7, 120, {{9, 1}, {1, 3}, {10, 1}, {0, 8}, {0, 9}}},
      {8, 32, {{1, 5}, {11, 1}, {0, 11}, {0, 10}, {13, 1}, {12, 1}, {3, 2}, {1, 4}}},
      {8, 250, {{0, 12}, {0, 13}, {2, 3}, {4, 2}, {0, 14}, {0, 15}}},
      {9, 4, {{5, 2}, {14, 1}}},
      {9, 7, {{15, 1}}},
      {10, 12, {{2, 4}, {16, 1}}},
      {12, 16, k12},
      {13, 16, k13},
      {14, 16, k14},
      {15, 16, k15},
      {16, 16, k16},
  };
  return intraTable ? intra : general;
}

const VlcTable<uint8_t>& motionCodes() {
  // Magnitudes only; a sign bit follows unless the value is 0, as DecodeH263VectorDifference
  // shows. MPEG uses values up to 16, and the larger ones, up to 32, are for H.263. Code 0000011
  // is the first of its row and gives 7.
  static const VlcTable<uint8_t> table = {
      {1, 1, {0}},
      {2, 1, {1}},
      {3, 1, {2}},
      {4, 1, {3}},
      {6, 3, {4}},
      {7, 3, {7, 6, 5}},
      {9, 9, {10, 9, 8}},
      {10, 4, {24, 23, 22, 21, 20, 19, 18, 17, 16, 15, 14, 13, 12, 11}},
      {11, 2, {30, 29, 28, 27, 26, 25}},
      {12, 2, {32, 31}},
  };
  return table;
}

// Row by row, from 8 at the mean to 83 at the highest frequencies, so fine detail is quantised
// more coarsely.
constexpr std::array<uint8_t, 64> kDefaultIntraMatrix = {
    8,  16, 19, 22, 26, 27, 29, 34, 16, 16, 22, 24, 27, 29, 34, 37, 19, 22, 26, 27, 29, 34,
    34, 38, 22, 22, 26, 27, 29, 34, 37, 40, 22, 26, 27, 29, 32, 35, 40, 48, 26, 27, 29, 32,
    35, 40, 48, 58, 26, 27, 29, 34, 38, 46, 56, 69, 27, 29, 35, 38, 46, 56, 69, 83};

// Maps a place in the scan to a place in the block, as kZigZag does, but runs down the columns
// sooner: the first four places are 0, 8, 16 and 24, all in the left column. MPEG-2 offers it
// mainly for interlaced pictures.
constexpr std::array<uint8_t, 64> kAlternateScan = {0,  8,  16, 24, 1, 9,  2,  10, 17, 25, 32, 40, 48, 56, 57, 49,
                                                    41, 33, 26, 18, 3, 11, 4,  12, 19, 27, 34, 42, 50, 58, 35, 43,
                                                    51, 59, 20, 28, 5, 13, 6,  14, 21, 29, 36, 44, 52, 60, 37, 45,
                                                    53, 61, 22, 30, 7, 15, 23, 31, 38, 46, 54, 62, 39, 47, 55, 63};

}  // namespace mpeg
