// What the three families of descriptors share: bit packing, and the exported functions around a codec.
#pragma once

#include <algorithm>
#include <array>
#include <cstdio>

#include "interfaces/descriptors/descriptor_library.h"

namespace descriptors {

inline constexpr int32_t kSuccess = 0;
inline constexpr int32_t kFailure = -1;

/// A stream's bits, the most significant first. The caller has checked its size.
class Bits {
 public:
  explicit Bits(uint8_t* bytes) : bytes_(bytes) {}

  int32_t read(int32_t width) {
    int32_t value = 0;
    for (; width > 0; --width, ++position_) value = value << 1 | (bytes_[position_ / 8] >> (7 - position_ % 8) & 1);
    return value;
  }

  /// Into bytes that are zero. A value that does not fit becomes the nearest one that does.
  void write(int32_t value, int32_t width) {
    value = std::clamp(value, 0, (1 << width) - 1);
    for (; width > 0; --width, ++position_) bytes_[position_ / 8] |= (value >> (width - 1) & 1) << (7 - position_ % 8);
  }

 private:
  uint8_t* bytes_;
  int32_t position_ = 0;
};

struct Color {
  double luma() const { return 0.299 * red + 0.587 * green + 0.114 * blue; }

  double red = 0;
  double green = 0;
  double blue = 0;
};

/// The mean colour of one cell of a square grid over the image.
inline Color cellColor(const DescriptorImage& image, int64_t grid, int64_t column, int64_t row) {
  const int64_t left = column * image.width / grid;
  const int64_t top = row * image.height / grid;
  const int64_t right = std::max(left + 1, (column + 1) * image.width / grid);
  const int64_t bottom = std::max(top + 1, (row + 1) * image.height / grid);
  Color sum;
  for (int64_t y = top; y < bottom; ++y) {
    for (int64_t x = left; x < right; ++x) {
      const uint8_t* pixel = image.pixels + 3 * (y * image.width + x);
      sum = {sum.red + pixel[0], sum.green + pixel[1], sum.blue + pixel[2]};
    }
  }
  const auto area = static_cast<double>((right - left) * (bottom - top));
  return {sum.red / area, sum.green / area, sum.blue / area};
}

/// `Codec` holds a descriptor's values and offers `lend`, `extract`, `encode` and `decode`. Its binary form begins with
/// `kMarkBits` bits of `kMark`.
template <typename Codec>
struct Family {
  using Descriptor = typename Codec::Descriptor;

  static int32_t initialize(Descriptor* descriptor) {
    return descriptor && codec.lend(*descriptor) ? kSuccess : kFailure;
  }

  static int32_t extract(const DescriptorImage* image) {
    if (!image || !image->pixels || image->width <= 0 || image->height <= 0) return kFailure;
    codec.extract(*image);
    return kSuccess;
  }

  static int32_t encode(DescriptorBitStream* stream) {
    if (!holdsDescriptor(stream)) return kFailure;
    std::fill_n(stream->bytes, Descriptor::kEncodedSize, 0);
    Bits bits(stream->bytes);
    bits.write(Codec::kMark, Codec::kMarkBits);
    codec.encode(bits);
    return kSuccess;
  }

  static int32_t decode(const DescriptorBitStream* stream) {
    if (!holdsDescriptor(stream)) return kFailure;
    Bits bits(stream->bytes);
    if (bits.read(Codec::kMarkBits) != Codec::kMark) return kFailure;
    codec.decode(bits);
    return kSuccess;
  }

  static void print() {
    for (const double value : codec.values) std::printf("%g ", value);
    std::puts("");
  }

  static bool holdsDescriptor(const DescriptorBitStream* stream) {
    return stream && stream->bytes && stream->size >= Descriptor::kEncodedSize;
  }

  static inline thread_local Codec codec{};
};

}  // namespace descriptors

// The descriptor arguments point into the thread's codec, which is why most functions need not look at them.
#define DESCRIPTOR_FAMILY(prefix, Codec)                                                                               \
  using prefix##Family = descriptors::Family<Codec>;                                                                   \
  extern "C" {                                                                                                         \
  int32_t prefix##initialize(Codec::Descriptor* descriptor) { return prefix##Family::initialize(descriptor); }         \
  int32_t prefix##Extract(const DescriptorImage* image, Codec::Descriptor*) { return prefix##Family::extract(image); } \
  int32_t prefix##Encode(DescriptorBitStream* bits, const Codec::Descriptor*) { return prefix##Family::encode(bits); } \
  int32_t prefix##Decode(const DescriptorBitStream* bits, Codec::Descriptor*) { return prefix##Family::decode(bits); } \
  void prefix##deinitialize() { prefix##Family::codec = {}; }                                                          \
  void prefix##print(const Codec::Descriptor*) { prefix##Family::print(); }                                            \
  }
