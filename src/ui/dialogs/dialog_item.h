// One item of a dialog: what its description says, where the layout put it, and its control. Plain values.
#pragma once

#include <cstdint>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/gui/types.h"

class ZT_Pane;
class ZT_TabbedView;

/// The numbers are stored in the item cache.
enum class DialogItemKind : int32_t {
  kNone,
  kButton,
  kGroup,
  kGroupBox,
  kRadioGroup,
  kStatic,
  kEdit,
  kRadio,
  kCheckBox,
  kTabGroup,
  kTab,
  kPopup,
  kPicture,
  kProgress,
  kUpDownArrows,
  kMenuItem,
  kColumn,
  kList,
  kItemSeparator,
  kIcon,
  kRadioGroupEnd,
};

enum DialogKeyFilter : int32_t { kKeyFilter_All = 0, kKeyFilter_Number = 1, kKeyFilter_Float = 2 };

/// The picture of a picture button that is smaller than the others.
inline constexpr int32_t kSmallButtonImage = 32738;

struct tDialogItemRec {
  static constexpr int32_t kNoPage = -1;

  bool isContainer() const {
    using enum DialogItemKind;
    return type == kGroup || type == kGroupBox || type == kRadioGroup || type == kTabGroup || type == kTab ||
           type == kList;
  }
  bool isGroupOrBox() const { return type == DialogItemKind::kGroup || type == DialogItemKind::kGroupBox; }
  bool operator==(const tDialogItemRec&) const = default;

  DialogItemKind type = DialogItemKind::kNone;
  CXString text;
  int32_t id = 0;
  /// Sub-items follow their container, one level deeper.
  int32_t level = 0;
  int32_t layoutLevel = 0;
  char16_t accelerator = 0;

  // The cell, in the window or in the tab page: the control at its top, and gapBelow of empty space.
  int32_t x = 0;
  int32_t y = 0;
  int32_t width = 0;
  int32_t height = 0;
  int32_t gapBelow = 0;
  int32_t extraWidth = 0;
  int32_t textWidth = 0;
  int32_t lineCount = 1;

  // The numbers of other items, or 0.
  int32_t leftAlign = 0;
  int32_t rightAlign = 0;
  int32_t yRef = 0;
  int32_t yCenter = 0;
  int32_t xCenter = 0;
  int32_t bottomRef = 0;
  int32_t sameWidth = 0;
  int32_t sameWidthAsPopupEditPart = 0;
  int32_t keyItem = 0;

  int32_t indent = 0;
  int32_t lines = 1;
  int32_t keyFilter = kKeyFilter_All;
  int32_t image = 0;
  int32_t imageWidth = 0;
  int32_t imageHeight = 0;
  int32_t icon = 0;
  CXString imageFile;

  bool disabled = false;
  bool glue = false;
  bool smallFont = true;
  bool frame = false;
  bool bold = false;
  bool editable = false;
  bool hasSample = false;
  bool readOnly = false;
  bool password = false;
  bool hScroll = false;
  bool horizontal = false;
  bool checkbox = false;
  bool header = false;
  bool sorted = true;
  bool customDraw = false;

  // Set when the controls are made. The pane belongs to the dialog's window; pages count from 1.
  ZT_Pane* pane = nullptr;
  ZT_TabbedView* parentView = nullptr;
  int32_t page = kNoPage;
};

/// A dialog without its window.
struct DialogDescription {
  /// The first item with that number, or null. No item has the number 0.
  tDialogItemRec* find(int32_t id);
  bool operator==(const DialogDescription&) const = default;

  CXString title;
  gui::Size size;  ///< Of the window's content.
  std::vector<tDialogItemRec> items;
};
