// The column titles of a list. Columns count from 1; a click on one is broadcast as
// kMessageType_Selection with its position counted from 0. Main thread only.
#pragma once

#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "platform/gui/header_widget.h"

/// A column's format: an alignment, and kHeaderFormat_OwnerDraw or not.
enum ZT_E_HEADER_FORMAT : uint16_t {
  kHeaderFormat_Left = 0,
  kHeaderFormat_Right = 1,
  kHeaderFormat_Center = 2,
  kHeaderFormat_OwnerDraw = 0x8000,
};

enum class ZT_E_HEADER_STYLE { kPlain, kButtons };

struct ZT_S_WindoListItemInfo {
  static constexpr int16_t kNoBitmap = -1;

  CXString title{};
  uint16_t format = kHeaderFormat_Left;
  int16_t bitmap = kNoBitmap;
  int16_t width = 10;
  intptr_t data = 0;
};

class ZT_WindowListHeader : public ZT_View, public ZT_M_Broadcaster {
 public:
  /// A column as the control holds it: with the width that the user has given it.
  using HD_ITEM_CXString = gui::HeaderColumn;

  ZT_WindowListHeader(ZT_View* superview, const ZT_S_PaneInfo& info,
                      ZT_E_HEADER_STYLE style = ZT_E_HEADER_STYLE::kButtons);

  void AddItem(const ZT_S_WindoListItemInfo& item) { InsertItem(item, GetItemCount() + 1); }
  void InsertItem(const ZT_S_WindoListItemInfo& item, int16_t position);
  /// These three ignore a position without a column.
  void DeleteItem(int16_t position);
  ZT_S_WindoListItemInfo GetItem(int16_t position) const;
  /// The control keeps the title it shows.
  void SetItem(const ZT_S_WindoListItemInfo& item, int16_t position);
  int16_t GetItemCount() const { return static_cast<int16_t>(Header().count()); }

  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_NOTIFY(const gui::Message& message) override;

 protected:
  std::vector<ZT_S_WindoListItemInfo>& GetWindowItemsArray() { return items_; }

  /// These go to the control alone, and count from 0.
  int32_t Header_InsertItem_Unicode(int32_t index, const HD_ITEM_CXString& item) {
    return Header().insert(index, item);
  }
  bool Header_SetItem_Unicode(int32_t index, const HD_ITEM_CXString& item) { return Header().set(index, item); }
  std::optional<HD_ITEM_CXString> Header_GetItem_Unicode(int32_t index) const { return Header().get(index); }

 private:
  gui::HeaderWidget& Header() const { return static_cast<gui::HeaderWidget&>(*GetPlatformWindow()); }
  bool HasItem(int16_t position) const { return position >= 1 && position <= std::ssize(items_); }

  std::vector<ZT_S_WindoListItemInfo> items_;
};
