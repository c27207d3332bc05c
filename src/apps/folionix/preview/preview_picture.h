// The picture of an asset, one page at a time, ready to be drawn at any size and turned. One thread at a time.
#pragma once

#include "apps/folionix/preview/preview_color.h"
#include "platform/com/interface_ptr.h"

struct IAssetAccess;
struct IFilterMgr;

namespace gui {
class Port;
}

class PreviewPicture {
 public:
  /// These three leave the picture empty, with the reason reported, when they fail. They show the first page.
  bool load(IFilterMgr* filters, IAssetAccess* asset, const PreviewColorSettings& colors);
  /// `object` answers IPixmap, or IICCPixmap when its colours are to be matched.
  bool take(IUnknown* object, const PreviewColorSettings& colors = {});
  bool selectPage(int32_t page);

  bool isEmpty() const { return image_.isNull(); }
  int32_t pageCount() const { return pageCount_; }
  int32_t page() const { return page_; }
  /// Clockwise quarter turns, from 0 to 3.
  int32_t rotation() const { return rotation_; }
  void setRotation(int32_t quarterTurns);
  /// As it is turned.
  gui::Size size() const;

  /// Does now the reducing and turning that drawing it so large, in device pixels, will need.
  void prepare(gui::Size size) const;
  void draw(gui::Port& port, const gui::Rect& place) const;
  /// A part of the turned picture, with all of its pixels.
  gui::Image cut(const gui::Rect& part) const { return image_.rotated(rotation_).cropped(part); }

 private:
  bool decode(IUnknown* object);

  /// Kept only when there are more pages.
  CInterfacePtr<IUnknown> pages_;
  PreviewColorSettings colors_;
  gui::Image image_;
  mutable gui::Image prepared_;
  int32_t pageCount_ = 1;
  int32_t page_ = 0;
  int32_t rotation_ = 0;
};

struct LoadedPicture {
  PreviewPicture picture;
  /// Why there is none.
  CXString reason;
  bool isFromServer = false;
};
