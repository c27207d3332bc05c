// A view with a row of tabs, each with a list of panes of which only the selected tab's are shown. Tabs count from 1,
// and 0 is none. A change of tab broadcasts kMessageType_Selection with the new tab as its message. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/graphics/image_list.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "framework/tooltips/tool_tip.h"

namespace gui {
class TabWidget;
}

/// A bit of a tab style.
inline constexpr int32_t kTabStyle_ToolTips = 0x4000;

struct ZT_S_TabInfo {
  static constexpr int16_t kNoBitmap = -1;

  ZT_S_TabInfo() = default;
  explicit ZT_S_TabInfo(CXString title, int16_t bitmap = kNoBitmap) : title(std::move(title)), bitmap(bitmap) {}

  CXString title;
  int16_t bitmap = kNoBitmap;
};

struct ZT_S_TabbedViewProperty {
  ZT_S_TabbedViewProperty() = default;
  explicit ZT_S_TabbedViewProperty(const ZT_S_PaneInfo& info, int16_t tabCount = 0, int32_t tabStyle = 0,
                                   int16_t toolTipMode = kToolTip_OwnText)
      : paneInfo(info), tabCount(tabCount), tabStyle(tabStyle), toolTipMode(toolTipMode) {}

  ZT_S_PaneInfo paneInfo;
  int16_t tabCount = 0;
  int32_t tabStyle = 0;
  int16_t toolTipMode = kToolTip_OwnText;
};

struct ZT_S_TabProperty : ZT_S_TabInfo {
  static constexpr int16_t kNoImage = -1;

  using ZT_S_TabInfo::ZT_S_TabInfo;

  int16_t imageIndex = kNoImage;
  std::vector<ZT_Pane*> subPanes;  ///< Not owned.
  intptr_t data = 0;               ///< For the owner.
};

class ZT_TabbedView : public ZT_View, public ZT_M_Broadcaster, public ZT_M_Commander {
 public:
  /// `tabs` is null or holds the property's number of tabs. Without `resizeFreely` the view refuses to become narrower
  /// than its tabs.
  ZT_TabbedView(ZT_View* superview, const ZT_S_TabbedViewProperty& property, const ZT_S_TabInfo* tabs = nullptr,
                bool resizeFreely = true);

  // ---- Tabs
  int16_t GetNumberTabs() const { return static_cast<int16_t>(tabs_.size()); }
  void InsertTab(int16_t n, const ZT_S_TabInfo& info);
  /// Neither deletes any pane.
  void DeleteTab(int16_t n);
  void DeleteAllTabs();
  /// Null for a tab that does not exist.
  ZT_S_TabProperty* GetTabProperty(int16_t n) const;
  /// Answers the record that it replaces.
  std::unique_ptr<ZT_S_TabProperty> SetTabProperty(int16_t n, std::unique_ptr<ZT_S_TabProperty> property);
  void SetTabText(int16_t n, const CXString& text);
  /// Throws ZT_MemoryException for a tab that does not exist.
  void RemoveImage(int16_t n);
  /// The text that is shown, which may be shorter than the title. Items count from 0.
  bool TabCtrl_SetItem_Unicode(int32_t item, const CXString& text);
  bool TabCtrl_GetItem_Unicode(int32_t item, CXString* text) const;

  // ---- Selection and panes
  void SelectTab(int16_t n, bool redraw = true, bool broadcast = true);
  int16_t GetSelectedTab() const;
  /// The tab that SelectTab left last.
  int16_t GetPreviousSelectedTab() const { return previousTab_; }
  void SetSelectedTabIndex(int16_t n) { selectedTab_ = n; }
  using ZT_View::AddSubPane;
  using ZT_View::DeleteSubPanes;
  using ZT_View::FindSubPane;
  void AddSubPane(int16_t n, ZT_Pane* pane);
  ZT_Pane* FindSubPane(int16_t n, int32_t paneID, bool deep) const;
  void ShowSubPanes(int16_t n);
  void HideSubPanes(int16_t n);
  void DeleteSubPanes(int16_t n);

  // ---- Look
  ZT_Rect GetTabBounds(int16_t n) const;
  /// The tab at a point of the view's window, or 0.
  int16_t GetTabHeight() const;
  /// A width of 0 fits each tab to its title.
  void SetTabSize(int16_t width, int16_t height);
  void SetPadding(int16_t padding);
  /// Scrolls the selected tab into sight.
  void UpdateSpinControl();
  ZT_ToolTip* GetToolTips() const { return toolTips_.get(); }
  void SetToolTips(std::unique_ptr<ZT_ToolTip> toolTips);
  ZT_ImageList* GetImageList() const { return imageList_.get(); }
  void SetImageList(ZT_ImageList* list) { imageList_ = list; }

  // ---- As a view and a commander
  void Show() override { ZT_Pane::Show(); }
  void SuperviewShow() override { ZT_Pane::SuperviewShow(); }
  ZT_Rect GetContentBounds() const override;
  int16_t ContentWidth() const override;
  int16_t ContentHeight() const override;
  ZT_Rect GetContentInsets() override;
  void OnSetSize(const ZT_Size& size) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_NOTIFY(const gui::Message& message) override;
  bool CanBecomeTarget() override { return IsVisible() && IsEnabled(); }

 protected:
  void ShowSelf() override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override { SetFocus(false); }

 private:
  gui::TabWidget& Tabs() const;
  std::vector<ZT_Pane*> PanesOf(int16_t n) const;
  bool BelongsToATab(const ZT_Pane* pane) const;
  void ChangeTab(int16_t n, bool broadcast);
  void UpdateToolTips();

  const bool resizeFreely_;
  std::unique_ptr<ZT_ToolTip> toolTips_;
  ZT_Ref<ZT_ImageList> imageList_;
  int16_t selectedTab_ = 0;
  int16_t previousTab_ = 0;
  std::vector<std::unique_ptr<ZT_S_TabProperty>> tabs_;
};
