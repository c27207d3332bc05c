// The borderless window in which a preview window presents its pictures, with a small tool bar in one corner. It only
// lends its surface: the picture view draws on it, and keys and commands go on to that view. Main thread only.
#pragma once

#include <optional>

#include "framework/windows/window.h"

class COrvidPreviewView;
class CUI_Toolbar;
class ZT_TextField_SingleLine;

class FullScreenWindow final : public ZT_Window {
 public:
  FullScreenWindow(COrvidPreviewView& view, bool withToolbar, int32_t loopInterval);

  /// What the user has typed into the tool bar, if that is a number of seconds.
  std::optional<int32_t> GetTypedInterval() const;
  void ShowLooping(bool looping);
  void UpdateButtons();
  /// While the picture is being dragged.
  bool IsBusy() const { return dragScrolling_; }

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  gui::Result HandleCommonWinProcMessages(const gui::Message& message) override;
  ZT_Menu* GetContextMenu(const ZT_Point& point) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnEraseSelf(ZT_Region&) override {}
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;

 private:
  void CreateToolbar(int32_t loopInterval);

  COrvidPreviewView& view_;
  CUI_Toolbar* toolbar_ = nullptr;
  ZT_TextField_SingleLine* intervalField_ = nullptr;
  bool dragScrolling_ = false;
};
