// The frame of an MDI program: it carries the menu bar, and its client area holds the document windows. There is one,
// and the application deletes it. Main thread only.
#pragma once

#include "framework/windows/window.h"

class ZT_MDIMainWindow : public ZT_Window {
 public:
  /// Shows itself at once, in the state that ZT_Startup names.
  ZT_MDIMainWindow(ZT_M_Commander* superCommander, const ZT_Point& location, const ZT_Size& size,
                   const CXString& title);
  ~ZT_MDIMainWindow() override;

  static ZT_MDIMainWindow* Instance() { return gInstance; }
  /// The widget below the menu bar, which holds the client area and any bars.
  static gui::Widget* GetMDIFrameWindow() { return fsMDIFrameWin; }
  static gui::Widget* GetMDIClientWindow() { return fsMDIClientWin; }

  ZT_Rect GetFrameRect() const { return GetGlobalBounds(); }
  /// Of the client area.
  int16_t GetContentWidth() const { return ZT_Size(client_->size()).Width(); }
  int16_t GetContentHeight() const { return ZT_Size(client_->size()).Height(); }
  /// Keeps the client area clear of bars of these heights, now and whenever the frame is resized.
  void SetClientInsets(int16_t top, int16_t bottom);
  ZT_Window* GetActiveChild() const;

  gui::Result handleMessage(const gui::Message& message) override;
  /// Unlike other windows, the frame does not pass changes of its size on to its sub-panes.
  virtual gui::Result HandleMDIFrameWinProcMessage(const gui::Message& message);
  virtual gui::Result HandleMDIClientWinProcMessage(const gui::Message& message);

  static ZT_MDIMainWindow* gInstance;
  static gui::Widget* fsMDIFrameWin;
  static gui::Widget* fsMDIClientWin;

 private:
  struct ClientHandler final : gui::MessageHandler {
    gui::Result handleMessage(const gui::Message& message) override;
  };

  void CreateMDIFrameWindow(const CXString& title);
  void FitClient();
  void PassFocusToChild();

  ClientHandler clientHandler_;
  std::unique_ptr<gui::Widget> client_;
  int16_t topInset_ = 0;
  int16_t bottomInset_ = 0;
};
