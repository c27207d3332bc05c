// Pixels in memory. A value whose copies share the pixels until one of them is changed; different
// images may be used on different threads.
#pragma once

#include <cstddef>
#include <memory>
#include <span>

#include "platform/gui/types.h"

class QImage;

namespace gui {

/// The order of a pixel's bytes in memory.
enum class PixelLayout { kGray8, kRgb24, kBgr24, kRgba32, kBgra32, kBgrx32 };

enum class StandardIcon { kApplication, kError, kQuestion, kWarning, kInformation, kFolder, kFile };

class Image {
 public:
  Image();
  /// An opaque image with `scale` stored pixels for each logical one. Null when memory is short.
  Image(Size size, Color fill, double scale = 1);
  explicit Image(const QImage& native);
  Image(const Image& other);
  Image& operator=(const Image& other);
  ~Image();

  /// Copies rows that run from top to bottom. Null when `pixels` is too short.
  static Image fromPixels(Size size, PixelLayout layout, std::span<const uint8_t> pixels, size_t rowBytes);
  /// Reads a PNG, JPEG or BMP file's bytes. Null when they are none of these.
  static Image decode(std::span<const uint8_t> file);
  /// Main thread only.
  static Image standardIcon(StandardIcon icon, int32_t edge);

  bool isNull() const;
  Size size() const;
  Rect bounds() const { return Rect::at({}, size()); }
  double scale() const;
  Color pixel(Point point) const;  ///< Black outside the image.
  void setPixel(Point point, Color color);
  /// The stored rows from top to bottom, as kBgrx32 or kBgra32 without padding.
  std::span<const uint8_t> pixels() const;
  bool operator==(const Image& other) const;

  Image cropped(const Rect& area) const;
  /// Clockwise.
  Image rotated(int32_t quarterTurns) const;
  Image withTransparent(Color color) const;
  /// Mixed half and half with `color`, keeping the transparency: the selected or disabled look.
  Image tinted(Color color) const;

  const QImage& native() const { return *native_; }
  QImage& native() { return *native_; }

 private:
  std::unique_ptr<QImage> native_;
};

}  // namespace gui
