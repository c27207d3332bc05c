/*
 * Holds the code tables with which CH263Picture reads macroblock headers and coefficients. A row
 * gives the length of its codes in bits, the first code, and the values of that code and of those
 * that count up from it, so {3, 2, {a, b}} stands for 010 and 011. Each table is a function-local
 * static, built at the first call and then shared by reference. Signs and the fields behind an
 * escape are not part of the tables; the caller has to read them right after the code.
 */
#include "plugins/sdk/video/h263_codes.h"

namespace h263 {

using enum MacroblockType::Kind;

const VlcTable<MacroblockType>& macroblockTypes(bool inIntraPicture) {
  static const VlcTable<MacroblockType> intra = {
      {1, 1, {{kIntra, 0}}},      {3, 1, {{kIntra, 1}, {kIntra, 2}, {kIntra, 3}}},
      {4, 1, {{kIntraQuant, 0}}}, {6, 1, {{kIntraQuant, 1}, {kIntraQuant, 2}, {kIntraQuant, 3}}},
      {9, 1, {{kStuffing}}},
  };
  // Stuffing is 000000001 here as in the intra table, so decodeMacroblock can skip it in the same
  // way for both. The two rows of 13 bits stay apart because 0000000001101 has no value.
  static const VlcTable<MacroblockType> inter = {
      {1, 1, {{kInter, 0}}},
      {3, 2, {{kInterFour, 0}, {kInterQuant, 0}}},
      {4, 2, {{kInter, 2}, {kInter, 1}}},
      {5, 3, {{kIntra, 0}}},
      {6, 4, {{kIntraQuant, 0}, {kInter, 3}}},
      {7, 3, {{kIntra, 3}, {kInterFour, 2}, {kInterFour, 1}, {kInterQuant, 2}, {kInterQuant, 1}}},
      {8, 3, {{kIntra, 2}, {kIntra, 1}, {kInterFour, 3}}},
      {9, 1, {{kStuffing}, {kIntraQuant, 3}, {kIntraQuant, 2}, {kIntraQuant, 1}, {kInterQuant, 3}}},
      {11, 2, {{kInterFourQuant, 0}}},
      {13, 12, {{kInterFourQuant, 1}}},
      {13, 14, {{kInterFourQuant, 2}, {kInterFourQuant, 3}}},
  };
  return inIntraPicture ? intra : inter;
}

const VlcTable<uint8_t>& luminancePatterns() {
  // The highest of the four bits is the first block. Code 0100 gives 12, the upper two blocks; for
  // an inter macroblock decodeMacroblock turns that into 12 ^ 15 = 3, the lower two.
  static const VlcTable<uint8_t> table = {
      {2, 3, {15}},
      {4, 3, {0, 12, 10, 14, 5, 13, 3, 11, 7}},
      {5, 2, {8, 4, 2, 1}},
      {6, 2, {6, 9}},
  };
  return table;
}

const VlcTable<Coefficient>& coefficients() {
  constexpr Coefficient kEscape{};
  // last(4) means four zeros and then a level of 1 that ends the block, while {9, 1} leaves the
  // block open.
  constexpr auto last = [](uint8_t run, uint8_t level = 1) { return Coefficient{run, level, true}; };
  static const VlcTable<Coefficient> table = {
      {2, 2, {{0, 1}}},
      {3, 6, {{1, 1}}},
      {4, 7, {last(0)}},
      {4, 14, {{2, 1}, {0, 2}}},
      {5, 11, {{5, 1}, {4, 1}, {3, 1}}},
      {6, 12, {last(4), last(3), last(2), last(1), {9, 1}, {8, 1}, {7, 1}, {6, 1}, {1, 2}, {0, 3}}},
      {7, 3, {kEscape}},
      {7, 16, {last(8), last(7), last(6), last(5), {12, 1}, {11, 1}, {10, 1}, {0, 4}}},
      {8,
       19,
       {last(16),
        last(15),
        last(14),
        last(13),
        last(12),
        last(11),
        last(10),
        last(9),
        {14, 1},
        {13, 1},
        {2, 2},
        {1, 3},
        {0, 5}}},
      {9, 17, {last(24), last(23),   last(22), last(21), last(20), last(19), last(18),
               last(17), last(0, 2), {22, 1},  {21, 1},  {20, 1},  {19, 1},  {18, 1},
               {17, 1},  {16, 1},    {15, 1},  {4, 2},   {3, 2},   {0, 7},   {0, 6}}},
      {10, 4, {last(28), last(27), last(26), last(25), {9, 2}, {8, 2}, {7, 2}, {6, 2}, {5, 2}, {3, 3}, {2, 3}, {1, 4}}},
      {10, 32, {{0, 9}, {0, 8}}},
      {11, 4, {last(1, 2), last(0, 3), {0, 11}, {0, 10}}},
      {11, 32, {{0, 12}, {1, 5}, {23, 1}, {24, 1}, last(29), last(30), last(31), last(32)}},
      {12,
       80,
       {{1, 6},
        {2, 4},
        {4, 3},
        {5, 3},
        {6, 3},
        {10, 2},
        {25, 1},
        {26, 1},
        last(33),
        last(34),
        last(35),
        last(36),
        last(37),
        last(38),
        last(39),
        last(40)}},
  };
  return table;
}

}  // namespace h263
