// The framework's drawing surface: a port, which it does not own, with a pen, a brush, a font and
// two colours. Without a port it only stores what it is given. One thread at a time may use a
// canvas; those of panes belong to the main thread.
#pragma once

#include "framework/geometry/region.h"
#include "framework/graphics/brush.h"
#include "framework/graphics/font.h"
#include "framework/graphics/pen.h"

class ZT_Bitmap;
class ZT_CanvasEnvironment;
class ZT_Pane;

class ZT_Canvas {
 public:
  /// For a scope, gives the canvas a port and no open pass. A pass that it interrupts, such as that
  /// of a mouse tracker, goes on afterwards with its port, pen and colours.
  class Redirection {
   public:
    Redirection(ZT_Canvas& canvas, gui::Port& port);
    ~Redirection();
    Redirection(const Redirection&) = delete;
    Redirection& operator=(const Redirection&) = delete;

   private:
    ZT_Canvas& canvas_;
    gui::Port* const port_;
    const int16_t drawNesting_;
    const ZT_Pen pen_;
    const ZT_Brush brush_;
    const ZT_RGBColor foreground_;
    const ZT_RGBColor background_;
  };

  explicit ZT_Canvas(ZT_Pane* destination = nullptr);
  explicit ZT_Canvas(gui::Port* port);
  virtual ~ZT_Canvas();
  ZT_Canvas(const ZT_Canvas&) = delete;
  ZT_Canvas& operator=(const ZT_Canvas&) = delete;

  /// Ignored while a drawing pass is open on another port.
  virtual void WrapPort(gui::Port* port);
  /// Replaces the port in any case.
  virtual void WrapPort(gui::Port* port, bool);
  void UnwrapPort() { port_ = nullptr; }
  virtual gui::Port* GetPlatformPort() const { return port_; }
  bool IsValid() const { return port_ != nullptr; }
  /// The port of `canvas`, or null when there is no canvas or no port.
  static gui::Port* PortOf(const ZT_Canvas* canvas) { return canvas ? canvas->port_ : nullptr; }

  /// Opens a drawing pass: sets origin, colours, pen, brush and font. Passes nest, and the inner
  /// ones share the settings of the first. Either argument may be null.
  virtual void BeginDraw(ZT_Pane* pane, ZT_CanvasEnvironment* environment = nullptr);
  virtual void EndDraw();

  /// The colour of lines and text.
  virtual void SetForegroundColor(const ZT_RGBColor& color);
  /// The colour behind text, and of the brush.
  virtual void SetBackgroundColor(const ZT_RGBColor& color);
  const ZT_RGBColor& GetForegroundColor() const { return foreground_; }
  const ZT_RGBColor& GetBackgroundColor() const { return background_; }
  ZT_Pen* GetPen() { return &pen_; }
  ZT_Brush* GetBrush() { return &brush_; }
  ZT_Font* GetFont() { return &font_; }
  virtual ZT_Bitmap* GetBitmap() { return nullptr; }
  ZT_Pane* GetDestinationPane() const { return destination_; }

  virtual void SetPixel(const ZT_RGBColor& color, int32_t h, int32_t v);
  virtual ZT_RGBColor GetPixelRGBColor(int32_t h, int32_t v);
  void SetTransferMode(gui::MixMode mode);
  gui::MixMode GetTransferMode() const;
  void SetTextTransferMode(gui::TextBackground mode);
  gui::TextBackground GetTextTransferMode() const;

  /// The font that text is drawn in now.
  const gui::Font& GetCurrentFont() const;
  ZT_Size GetTextSize(std::string_view utf8) const { return GetTextSize_Unicode(utf8); }
  ZT_Size GetTextSize_Unicode(const CXString& text) const;

  /// 1 without a bitmap, 0 with one in the screen's own format.
  int16_t GetBitDepth();
  bool IsColor() const { return true; }
  bool IsPortBuffered() const { return false; }

 protected:
  void AttachDrawingObjects();

 private:
  ZT_Pane* destination_ = nullptr;
  gui::Port* port_ = nullptr;
  ZT_Pen pen_{this};
  ZT_Brush brush_{this};
  ZT_Font font_{this};
  ZT_RGBColor foreground_ = ZT_RGB_BLACK_COLOR;
  ZT_RGBColor background_ = ZT_RGB_WHITE_COLOR;
  int16_t drawNesting_ = 0;
};
