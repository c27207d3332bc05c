// Shows the pages of a print view one at a time, as large as the screen allows. The rest of the program waits until it
// is closed. Main thread only.
#pragma once

#include <memory>
#include <optional>

#include "framework/windows/desktop.h"
#include "framework/windows/window.h"
#include "platform/gui/image.h"
#include "platform/gui/scroll_bar_widget.h"

class CPrintView;

class CPrintPreviewWindow final : public ZT_Window {
 public:
  /// The window deletes itself and the view when it is closed. `owner` may be null.
  static CPrintPreviewWindow* Open(std::unique_ptr<CPrintView> view, ZT_Window* owner);
  ~CPrintPreviewWindow() override;

  int32_t CountPages() const { return pageCount_; }
  /// From 1.
  int32_t GetCurrentPage() const { return currentPage_; }

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  bool WantsWheelScrolling() override { return true; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  void CleanupWindowContent() override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  CPrintPreviewWindow(std::unique_ptr<CPrintView> view, int32_t pageCount, ZT_Window* owner);

  void GoToPage(int64_t page);
  void TakeDesktop();
  void ReturnDesktop();

  std::unique_ptr<CPrintView> view_;
  const int32_t pageCount_;
  int32_t currentPage_ = 1;
  /// The current page; null until it is first drawn.
  gui::Image sheet_;
  gui::ScrollBarWidget scrollBar_;
  std::weak_ptr<ZT_Window> owner_;
  std::optional<ZT_ModalScope> modal_;
};
