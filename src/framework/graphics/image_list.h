// Small images of one size, as tabs and tool bars show them. They count from 1. Reference counted;
// main thread only.
#pragma once

#include <optional>
#include <vector>

#include "framework/graphics/icon.h"
#include "framework/graphics/rgb_color.h"

class ZT_ImageList : public ZT_M_ReferenceCounted {
 public:
  static constexpr int32_t kAllImages = -1;

  /// Only a masked list honours mask colours.
  explicit ZT_ImageList(int16_t width = 16, int16_t height = 16, bool masked = false);

  /// Changes nothing when the program has no such "ZTil" resource.
  void LoadImageList(int16_t resourceNumber);
  /// A bitmap several times as wide as the list's images is cut into as many.
  void AddBitmap(const gui::Image& bitmap, std::optional<ZT_RGBColor> maskColor = {});
  void AddBitmap(int16_t resourceNumber, std::optional<ZT_RGBColor> maskColor = {});
  void AddIcon(const ZT_Icon& icon) { images_.push_back(icon.GetIconData()); }
  void AddIcon(int16_t resourceNumber) { AddIcon(ZT_Icon(resourceNumber)); }
  void RemoveImage(int32_t index);
  void RemoveAllImages() { images_.clear(); }
  /// Also removes all images.
  void SetImageSize(const ZT_Size& size);

  ZT_Size GetImageSize() const { return size_; }
  int32_t GetImageCount() const { return static_cast<int32_t>(images_.size()); }
  /// Null outside the list.
  gui::Image GetImage(int32_t index) const;
  void Draw(ZT_Canvas* canvas, int32_t index, const ZT_Point& leftTop, bool selected = false) const;

 private:
  ZT_Size size_;
  bool masked_;
  std::vector<gui::Image> images_;
};
