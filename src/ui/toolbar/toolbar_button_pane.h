// Shows a push button or a separator of a tool bar, and sends the button's command when it is clicked. A command may
// delete the pane. Main thread only.
#pragma once

#include "framework/panes/pane.h"
#include "ui/toolbar/toolbar_button.h"

class CUI_ToolbarButtonPane : public CUI_AbstractToolbarButton, public ZT_Pane {
 public:
  using PopupWillShow = std::function<void(void* userData)>;
  using PopupItemChosen = std::function<void(void* userData, int32_t item)>;

  CUI_ToolbarButtonPane(CUI_Toolbar* toolbar, ZT_View* view, const ZT_S_PaneInfo& info, CUI_ToolbarButton* button);

  ZT_Pane& getPane() override { return *this; }
  bool enableButton() override { return showState(CUI_ToolbarButton::kEnabled, true); }
  bool disableButton() override { return showState(CUI_ToolbarButton::kEnabled, false); }
  bool checkButton() override { return showState(CUI_ToolbarButton::kChecked, true); }
  bool uncheckButton() override { return showState(CUI_ToolbarButton::kChecked, false); }
  bool setPicture(tPictureStyle style, CUI_Image* image) override;
  bool setPicture(tPictureStyle style, ZT_Icon* icon);
  void setTooltip(const CXString& text) { getButton()->setTooltip(text); }
  CXString getTooltip() const { return getButton()->getTooltip(); }

  /// Adds an arrow that opens the menu, which is not owned. Either callback may be null.
  void setPopupMenu(ZT_Menu* menu, PopupWillShow willShow, PopupItemChosen itemChosen, void* userData);
  void DoPopupMenuClick();
  /// False for a push button without a picture.
  bool drawButton();
  void drawPopupArrow();

  void OnMouseIn() override { showState(CUI_ToolbarButton::kMouseInside, isEnabledButton()); }
  void OnMouseOut() override { showState(CUI_ToolbarButton::kMouseInside, false); }
  void OnMouseOn(ZT_Point& point) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  virtual void On_WM_LBUTTONDOWN(const ZT_Point& point);
  virtual void On_WM_RBUTTONDOWN(const ZT_Point& point) { On_WM_LBUTTONDOWN(point); }
  virtual void On_WM_LBUTTONUP(const ZT_Point& point);
  virtual void OnMouseUp(const ZT_Point& point);
  void OnDrawSelf(ZT_Region& region) override;

 private:
  bool isEnabledButton() const { return getButton()->isButton() && getButton()->hasState(CUI_ToolbarButton::kEnabled); }
  bool showState(CUI_ToolbarButton::State bit, bool on);
  tPictureStyle pictureStyle() const;
  void drawHighlight();
  bool drawPicture(const ZT_Rect& area);
  void endPress();

  ZT_Menu* popupMenu_ = nullptr;
  PopupWillShow popupWillShow_;
  PopupItemChosen popupItemChosen_;
  void* popupUserData_ = nullptr;
  bool pressed_ = false;
};
