// The application object of the main program: its menus and tool bar, and the collection windows that it opens.
// Main thread only.
#pragma once

#include "ui/application/application.h"

class CCollectionWindow;

class CApplication final : public CUI_Application {
 public:
  /// Null in a process without one, such as the test of a single view.
  static CApplication* Instance() { return dynamic_cast<CApplication*>(gInstance); }

  CCollectionWindow* CreateCollectionWindow();
  /// Null when none is open.
  CCollectionWindow* GetFrontCollectionWindow() const;
  void UpdateToolbarButtons();
};
