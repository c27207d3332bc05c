// The variable-length codes of H.263 video.
#pragma once

#include "plugins/sdk/video/vlc_table.h"

namespace h263 {

/// Which of a macroblock's vectors and blocks are there.
struct MacroblockType {
  enum Kind : uint8_t { kInter, kInterQuant, kInterFour, kIntra, kIntraQuant, kInterFourQuant, kStuffing };
  Kind kind = kInter;
  uint8_t colourPattern = 0;

  bool isIntra() const { return kind == kIntra || kind == kIntraQuant; }
  bool changesQuantiser() const { return kind == kInterQuant || kind == kIntraQuant || kind == kInterFourQuant; }
  bool hasFourVectors() const { return kind == kInterFour || kind == kInterFourQuant; }
};

/// `run` zeros, then a value that a sign follows.
struct Coefficient {
  uint8_t run = 0;
  uint8_t level = 0;  ///< 0 for an escape.
  bool isLast = false;
};

const VlcTable<MacroblockType>& macroblockTypes(bool inIntraPicture);
/// As macroblocks that stand alone have them; for others the bits are inverted.
const VlcTable<uint8_t>& luminancePatterns();
const VlcTable<Coefficient>& coefficients();

}  // namespace h263
