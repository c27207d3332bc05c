// A bar of texts and pictures, which can keep to the top or bottom edge of its superview. Parts count from 1; until
// SetParts there is one text as wide as the bar. Main thread only.
#pragma once

#include <string>

#include "framework/graphics/picture.h"
#include "framework/panes/pane.h"

/// Bits of a part's drawing type.
inline constexpr int32_t kStatusPart_NoBorders = 0x0100;
inline constexpr int32_t kStatusPart_PopOut = 0x0200;
inline constexpr int32_t kStatusPart_OwnerDraw = 0x1000;

struct ZT_S_StatusBarPart {
  std::string text;
  int32_t drawingType = 0;
  ZT_Ref<ZT_Picture> picture;
};

class ZT_StatusBar : public ZT_Pane {
 public:
  /// As a right edge: up to the end of the bar.
  static constexpr int32_t kToEnd = -1;

  ZT_StatusBar(ZT_View* superview, const ZT_S_PaneInfo& info, bool docked, bool atBottom, bool sizeGrip);

  bool SetParts(const int32_t* rightEdges, int16_t count);
  /// Fills in up to `count` right edges, and answers how many parts are shown.
  int16_t GetParts(int32_t* rightEdges, int16_t count) const;
  int16_t GetNumberParts() const { return static_cast<int16_t>(parts_.size()); }
  /// Three numbers: the horizontal border, the vertical border and the space between parts.
  bool GetBorders(int32_t* widths) const;
  ZT_Rect GetRect(int16_t part) const;
  std::string GetText(int16_t part) const;
  /// The length in the low 16 bits, the drawing type in the high ones.
  int32_t GetTextLength(int16_t part) const;
  bool SetText(const CXString& text, int16_t part = 1, int32_t type = 0);
  void SetMinHeight(int16_t height);
  /// Shows the first text alone, as wide as the bar.
  bool SetSimpleDisplay(bool simple);
  bool SetPicture(int16_t part, int16_t pictureNumber);
  virtual void OnOwnerDrawPart(int16_t part, const ZT_Rect& rect);

  void OnSetSize(const ZT_Size& size) override;

 protected:
  ZT_S_StatusBarPart GetPartInfo(int16_t part) const;
  void SetPartInfo(const ZT_S_StatusBarPart& info, int16_t part);
  void OnDrawSelf(ZT_Region& region) override;

 private:
  struct Cell {
    int32_t rightEdge = kToEnd;
    CXString text{};
    int32_t type = 0;
  };

  bool HasCell(int16_t part) const { return part >= 1 && part <= std::ssize(cells_); }
  void DrawCell(int16_t part);
  void DrawPicture(int16_t part);
  void Dock(int16_t height);

  const bool docked_;
  const bool atBottom_;
  bool simple_ = false;
  std::vector<Cell> cells_{1};
  std::vector<ZT_S_StatusBarPart> parts_;
  std::unique_ptr<gui::Widget> sizeGrip_;
};
