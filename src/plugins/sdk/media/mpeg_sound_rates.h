// The rates that the numbers in MPEG audio headers stand for. They take the fields as stored, in which version 3 is
// MPEG-1 and layer 3 is layer I.
#pragma once

#include <array>
#include <cstdint>

/// In kbit/s; 0 when it is free or not known.
constexpr int32_t mpegSoundBitRate(int32_t version, int32_t layer, int32_t index) {
  using Rates = std::array<int16_t, 16>;
  constexpr Rates kMpeg1[] = {
      {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0},
      {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384, 0},
      {0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448, 0},
  };
  constexpr Rates kMpeg2 = {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0};
  constexpr Rates kMpeg2Layer1 = {0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256, 0};
  if (version == 1 || version < 0 || version > 3 || layer < 1 || layer > 3 || index < 0 || index > 15) return 0;
  if (version == 3) return kMpeg1[layer - 1][index];
  return (layer == 3 ? kMpeg2Layer1 : kMpeg2)[index];
}

/// In Hz; 0 when it is not known.
constexpr int32_t mpegSoundSampleRate(int32_t version, int32_t index) {
  constexpr int32_t kRates[4][4] = {
      {11025, 12000, 8000, 0}, {0, 0, 0, 0}, {22050, 24000, 16000, 0}, {44100, 48000, 32000, 0}};
  return version >= 0 && version < 4 && index >= 0 && index < 4 ? kRates[version][index] : 0;
}
