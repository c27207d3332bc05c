// Errors are not shown while a window has no connection. This tells the user nevertheless that his work may have
// failed.
#pragma once

#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"

/// To live while one of the user's commands is carried out in a window, which may close meanwhile. Main thread only.
class CutOffWatch {
 public:
  /// Null is a window that needs no connection.
  explicit CutOffWatch(const CCollectionWindow* window) {
    if (window && !window->IsCutOff()) window_ = window->GetWeakPointer();
  }
  ~CutOffWatch() {
    const auto window = window_.lock();
    CApplication* application = CApplication::Instance();
    if (application && window && static_cast<CCollectionWindow&>(*window).IsCutOff()) application->NoteWorkWasCutOff();
  }
  CutOffWatch(const CutOffWatch&) = delete;
  CutOffWatch& operator=(const CutOffWatch&) = delete;

 private:
  std::weak_ptr<ZT_Window> window_;
};
