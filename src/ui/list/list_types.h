// What a list view and its owner exchange: modes, items, callbacks and messages.
#pragma once

#include <cstdint>
#include <functional>

#include "base/text/cxstring.h"
#include "framework/geometry/rect.h"
#include "framework/graphics/theme.h"
#include "framework/messages/message.h"

class ZT_Canvas;

/// Rows under a header, or tiles. The two tile modes differ only in their settings.
enum tListviewMode : int32_t { kListviewMode_Report = 0, kListviewMode_Thumbnails = 1, kListviewMode_Tiles = 2 };
enum tHeaderEventKind : int32_t { kHeaderEvent_ColumnClicked = 0 };

inline constexpr int32_t kNoItem = -1;
inline constexpr int32_t kAllColumns = -1;

/// A list broadcasts the first as kMessageType_Selection, and the second as kMessageType_ListClick. It also sends
/// kMessageType_ScrollBar, kMessageType_ListMouseDown and kMessageType_ColumnResized.
inline constexpr int32_t kListMessage_SelectionChanged = 512;
inline constexpr int32_t kListMessage_DoubleClick = 513;

/// A header broadcasts these with the column's number, counted from 1.
inline constexpr ZT_MESSAGE_TYPE kMessageType_ColumnResizeStarted{21};
inline constexpr ZT_MESSAGE_TYPE kMessageType_ColumnResizing{22};
inline constexpr ZT_MESSAGE_TYPE kMessageType_ColumnResized{23};
inline constexpr ZT_MESSAGE_TYPE kMessageType_ColumnClicked{24};

/// An item of a list that is not virtual.
struct tListItemRec {
  CXString text;
  intptr_t data = 0;
};

/// The style of one field.
struct tItemInfo {
  enum Justification : int16_t { kCenter = 1, kLeft = 2, kRight = 3 };

  /// The font and the colour count only when this is set.
  bool valid = false;
  CXString fontName;
  int32_t fontSize = 0;  ///< In points.
  int32_t fontFace = 0;  ///< ZT_E_FONT_FACE bits.
  ThemedColor color = gui::SystemColor::kWindowText;
  int16_t justification = kLeft;
};

// Items and columns count from 0, except in tListHeaderFunc. `record` is null in a virtual list.

/// `info` is null when only the text is wanted.
using tListTextFunc = std::function<void(int32_t item, int32_t column, tListItemRec* record, CXString& text,
                                         tItemInfo* info, bool forPrinting, void* userData)>;
/// True when it has drawn the field.
using tListDrawFieldFunc =
    std::function<bool(int32_t item, int32_t column, tListItemRec* record, ZT_Rect& field, bool selected,
                       bool forPrinting, int32_t scale, int32_t pass, ZT_Canvas* canvas, void* userData)>;
/// Draws on the list's canvas.
using tListDrawTileFunc = std::function<void(int32_t item, ZT_Rect& tile, bool selected, int32_t pass, void* userData)>;
/// The background of an item; `column` starts as kAllColumns.
using tListColorFunc = std::function<ZT_RGBColor(int32_t item, void* userData, int32_t& column)>;
/// Negative, 0 or positive.
using tListCompareFunc = std::function<int(const tListItemRec& a, const tListItemRec& b)>;
using tListHeaderFunc = std::function<void(tHeaderEventKind kind, int32_t column, void* userData)>;
using tListToolTipFunc = std::function<CXString(int32_t item, void* data)>;
