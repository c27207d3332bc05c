// The functions of the library of visual descriptors, which is loaded by name. Each family (`cla_` colour layout,
// `edg_` edge histogram, `scla_` scalable colour) exports the six of `DescriptorFunctions` under its prefix.
//
// They answer 0 for success. A descriptor's arrays belong to the library and to the calling thread, from `initialize`
// to `deinitialize`.
#pragma once

#include <cstdint>

inline constexpr char kDescriptorLibraryName[] = "MPEG7AVADLL";

struct DescriptorBitStream {
  uint8_t* bytes = nullptr;
  int32_t size = 0;
  int32_t descriptorCount = 1;
};

/// Rows of red, green and blue bytes, without padding.
struct DescriptorImage {
  const uint8_t* pixels = nullptr;
  int32_t width = 0;
  int32_t height = 0;
};

struct ColorLayoutDescriptor {
  static constexpr char kPrefix[] = "cla_";
  static constexpr int32_t kEncodedSize = 9;
  static constexpr int32_t kLumaCount = 6;
  static constexpr int32_t kChromaCount = 3;

  int32_t lumaCount = kLumaCount;
  int32_t chromaCount = kChromaCount;
  int32_t* y = nullptr;
  int32_t* cb = nullptr;
  int32_t* cr = nullptr;
};

struct EdgeHistogramDescriptor {
  static constexpr char kPrefix[] = "edg_";
  static constexpr int32_t kEncodedSize = 31;
  static constexpr int32_t kEdgeTypes = 5;
  static constexpr int32_t kSubImages = 16;

  double* bins = nullptr;  ///< The edge types of one sub-image after another.
};

struct ScalableColorDescriptor {
  static constexpr char kPrefix[] = "scla_";
  static constexpr int32_t kEncodedSize = 129;
  static constexpr int32_t kCoefficientCount = 256;

  int32_t coefficientCount = kCoefficientCount;
  int32_t discardedBitPlanes = 0;
  int32_t* coefficients = nullptr;
};

template <typename Descriptor>
struct DescriptorFunctions {
  int32_t (*initialize)(Descriptor* descriptor);
  int32_t (*Extract)(const DescriptorImage* image, Descriptor* descriptor);
  int32_t (*Encode)(DescriptorBitStream* stream, const Descriptor* descriptor);
  int32_t (*Decode)(const DescriptorBitStream* stream, Descriptor* descriptor);
  void (*deinitialize)();
  void (*print)(const Descriptor* descriptor);
};
