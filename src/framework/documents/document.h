// A document is a commander with a main window, which knows it in turn. Neither owns the other. Main thread only.
#pragma once

#include "framework/windows/window.h"

class ZT_Document : public ZT_M_Commander {
 public:
  using ZT_M_Commander::ZT_M_Commander;

  /// Null once the window has gone.
  ZT_Window* GetMainWindow() const { return mainWindow_.lock().get(); }
  void SetMainWindow(ZT_Window* window) {
    mainWindow_ = window ? window->GetWeakPointer() : std::weak_ptr<ZT_Window>();
  }
  bool GetSaveInProgress() const { return saveInProgress_; }
  void SetSaveInProgress(bool saving) { saveInProgress_ = saving; }
  bool GetCloseInProgress() const { return closeInProgress_; }
  void SetCloseInProgress(bool closing) { closeInProgress_ = closing; }

 private:
  std::weak_ptr<ZT_Window> mainWindow_;
  bool saveInProgress_ = false;
  bool closeInProgress_ = false;
};

class ZT_DocumentWindow : public ZT_Window {
 public:
  using ZT_Window::ZT_Window;

  ZT_Document* GetOwnerDocument() const { return ownerDocument_; }
  void SetOwnerDocument(ZT_Document* document) { ownerDocument_ = document; }

 private:
  ZT_Document* ownerDocument_ = nullptr;
};
