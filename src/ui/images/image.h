// The image that dialogs, buttons, lists and tool bars draw: decoded pixels of its own, or a reference to a
// CUI_Picture, or nothing. Every way of filling it empties it first, and a failure leaves it empty with the reason in
// the thread's error state. Main thread only.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"
#include "framework/core/reference_counted.h"
#include "framework/geometry/rect.h"
#include "platform/gui/image.h"
#include "ui/images/picture.h"

class ZT_Canvas;
struct IPixmap;

enum class ImageError : int32_t { kNotAnImage = 2019 };

class CUI_Image {
 public:
  bool initialize(CUI_Picture* picture);
  bool initialize(const gui::Image& bitmap);
  /// From the bytes of a PNG, JPEG or BMP file.
  bool initialize(const void* data, uint32_t length);
  /// From a file of the module's resources: in the folder of the language, else the common one, else the English one.
  bool initialize(const CXString& name, const osFileSpec* module);
  /// Copies the pixels. A null pixmap only empties the image.
  bool setIPixmap(IPixmap* pixmap);
  void cleanup();

  ZT_Size getSize() const { return ZT_Size(size_); }
  /// A new 24-bit pixmap, which shows `background` where the image is clear. Fails for an image that only refers to a
  /// picture.
  bool getIPixmap(IPixmap** pixmap, gui::Color background = gui::kWhite) const;
  CUI_Picture* getUI_Picture() const { return picture_.get(); }

  /// `rotation` counts clockwise quarter turns, and `source` is a part of the turned image. A picture ignores both.
  void Draw(ZT_Canvas* canvas, const ZT_Rect& destination, const ZT_Rect* source = nullptr,
            uint32_t rotation = 0) const;
  /// At its own size.
  void DrawAt(ZT_Canvas* canvas, const ZT_Point& leftTop) const { Draw(canvas, {leftTop, getSize()}); }
  void DrawCentered(ZT_Canvas* canvas, const ZT_Rect& area) const;

 private:
  bool keep(const gui::Image& bitmap, const CXString& name);
  const gui::Image& turned(uint32_t quarterTurns) const;
  /// What suits the canvas's background.
  const gui::Image& shownOn(const ZT_Canvas& canvas, uint32_t quarterTurns) const;

  ZT_Ref<CUI_Picture> picture_;
  gui::Image bitmap_;
  gui::Size size_;
  // A preview is drawn many times with one rotation.
  mutable gui::Image turned_;
  mutable uint32_t turnedBy_ = 0;
  /// A resource of a module, and not something that the user has cataloged.
  bool isSymbol_ = false;
  mutable gui::Image symbolOnDark_;
};

/// The module whose resources hold the pictures of the UI layer's own controls.
const osFileSpec* baseLibraryModule();
