// The font of a canvas or a control: a name, a size in points and style bits. One thread at a
// time may use a font; equal fonts share their platform font across threads.
#pragma once

#include <optional>

#include "framework/graphics/text_trait.h"
#include "platform/gui/font.h"

class ZT_Canvas;
namespace gui {
class Widget;
}

class ZT_Font {
 public:
  explicit ZT_Font(ZT_Canvas* canvas = nullptr) : canvas_(canvas) {}

  /// Also takes over the description of the font that the canvas draws with.
  void SetCanvas(ZT_Canvas* canvas);
  ZT_Canvas* GetCanvas() const { return canvas_; }
  void UseInCanvas(ZT_Canvas* canvas);
  /// Gives the port its previous font back and leaves the canvas.
  void ResetCanvas();

  /// A new name starts from the plain style again; a new size keeps the style.
  void SetName(const CXString& name);
  void SetNameAndSize(const CXString& name, int16_t points);
  /// 0 is the size of the desktop's font.
  void SetSize(int16_t points);
  /// ZT_E_FONT_FACE bits.
  void SetFace(int16_t face);
  void SetFromTextTrait(const ZT_TextTrait& trait);
  CXString GetName() const { return name_; }
  int16_t GetPointSize() const { return pointSize_; }
  int16_t GetFace() const { return face_; }

  gui::FontDescription GetLogFont() const { return description_; }
  void SetLogFont(const gui::FontDescription& description);
  /// As SetLogFont, but takes the name too. Null keeps the description.
  void WrapLogFont(const gui::FontDescription* description);
  void WrapFont(const gui::Font& font);
  const gui::Font& GetWinFontObject() const { return font_; }

  /// On a printer a point is one unit. Applies from the next change of size.
  void SetPrinting(bool printing) { printing_ = printing; }
  static void SetIgnoreSystemSizing(bool ignore);
  /// The control is given the font after every change.
  void SetUpdateWindow(gui::Widget* window);

  /// Of the font that the canvas draws with: from line to line, and of the cell alone.
  int16_t Height() const;
  int16_t AscentHeight() const;

 private:
  bool IsFixedSystemFont() const;
  int32_t PixelSize() const;
  void DescribePlainFace();
  void UpdateFont();

  ZT_Canvas* canvas_;
  CXString name_;
  int16_t pointSize_ = 12;
  int16_t face_ = kFace_Plain;
  bool printing_ = false;
  gui::FontDescription description_;
  gui::Font font_;
  std::optional<gui::Font> previous_;
  std::weak_ptr<gui::Widget> updateWindow_;
};
