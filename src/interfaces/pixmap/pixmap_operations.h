// What a memory pixmap can do to its own pixels. Every operation but setFormat() fails while it has
// none. Blocks and rectangles are those of interfaces/pixmap/pixmap.h.
#pragma once

#include "interfaces/pixmap/pixmap.h"

struct IDataStream;
struct IPack;
struct WindowsBitmap;

enum class PixelFilterKind : int32_t { kDiscBlur = 0, kGaussianBlur = 2, kSharpen = 3 };

struct PixelFilterParams {
  /// Callers may also pass 1, 4 and 5, which have no kernel and fail.
  PixelFilterKind kind = PixelFilterKind::kDiscBlur;
  /// In pixels. Below 0.5 the filter changes nothing.
  double radius = 0;
  /// The strength of kSharpen, from 0 up to about 1.
  double amount = 0;
};

struct IPixmapOperations : IUnknown {
  static constexpr IID kIID = "A3636B81-61E5-11D2-8F22-0000C0E166DC"_guid;

  /// An existing image is resampled to the new depth and size.
  virtual HRESULT setFormat(uint32_t depth, uint32_t width, uint32_t height) = 0;
  /// Draws the whole source, scaled, into the rectangle.
  virtual HRESULT copyFromPixmap(IPixmap* source, uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) = 0;
  /// Stretches the contrast. S_FALSE when that could not be done.
  virtual HRESULT optimize() = 0;
  /// Clockwise. S_FALSE when that could not be done.
  virtual HRESULT rotate(int32_t quarterTurns) = 0;
  /// Draws the caller's block, scaled, into the rectangle.
  virtual HRESULT setPixels(uint32_t depth, uint32_t width, uint32_t height, uint32_t dataSize, const void* data,
                            uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) = 0;
  virtual HRESULT convertToNativeBitmap(WindowsBitmap* bitmap) = 0;
  virtual HRESULT getThumbnailPack(IPack** thumbnail) = 0;
  /// Replaces the stream's contents. The quality runs from 0 to 1.
  virtual HRESULT writeJPEG(double quality, IDataStream* stream) = 0;
  /// The mean luminance (0 to 255), and the mean absolute deviation from it.
  virtual HRESULT measure(int32_t* mean, int32_t* deviation) = 0;
};

struct IPixmapOperations2 : IUnknown {
  static constexpr IID kIID = "D3AD135E-33DC-4EE0-A8C7-8801C771DB4F"_guid;

  virtual HRESULT flip(bool horizontal, bool vertical) = 0;
};

struct IPixmapOperations3 : IUnknown {
  static constexpr IID kIID = "FDFFA29C-3053-4178-A567-AB1E443574C5"_guid;

  virtual HRESULT filter(const PixelFilterParams* params) = 0;
  /// Width and height are cut back to what lies inside. S_FALSE when the corner lies outside.
  virtual HRESULT crop(uint32_t left, uint32_t top, uint32_t width, uint32_t height) = 0;
};
