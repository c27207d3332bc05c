// Tells extensions what happens in the program, on the thread of the VM and in the order in which it happened, and
// gives them the commands that they have taken over. Nobody waits for them, except for a moment with a command or a
// context menu, and before and after a cataloging run. Main thread only, except where noted.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "apps/folionix/java/context_menus.h"
#include "apps/folionix/java/java_vm_thread.h"
#include "apps/folionix/shell/java_host.h"
#include "base/java/java_event.h"
#include "ui/menus/menu.h"

/// Command numbers. For any thread.
class CommandSet {
 public:
  /// Numbers below 0, such as a separator's, stay out.
  void set(int32_t command, bool on);
  bool contains(int32_t command) const;

 private:
  mutable std::mutex lock_;
  std::set<int32_t> commands_;
};

class CJavaEventManager final : public JavaHost {
 public:
  /// The thread must outlive it.
  explicit CJavaEventManager(CJavaVM& vm);
  ~CJavaEventManager() override;

  /// Null in a program without extensions.
  static CJavaEventManager* Instance() { return gInstance; }

  // ---- Commands. The first five are for any thread.
  void SetMenuCommandHandledByJava(int32_t command, bool on) { menuCommands_.set(command, on); }
  void SetToolbarCommandHandledByJava(int32_t command, bool on) { toolbarCommands_.set(command, on); }
  /// The program enables a button whose command Java handles, unless Java has disabled it.
  void SetToolbarCommandEnabled(int32_t command, bool on) { disabledToolbarCommands_.set(command, !on); }
  bool IsCustomMenuCommand(int32_t command) const { return menuCommands_.contains(command); }
  bool IsCustomToolbarCommand(int32_t command) const { return toolbarCommands_.contains(command); }
  /// What the program does with the command when no extension has taken it over.
  void RunDefaultCommand(int32_t command);
  bool HandleCommand(int32_t command) override;
  bool IsCustomCommand(int32_t command) override;

  // ---- Plug-ins
  bool CallPLX(const CXString& plugInClass, const CXString& command, CXString* result, CXString* errorText) override;
  bool HasPLX(const CXString& plugInClass) override { return vm_.HasPLX(plugInClass); }
  void ReleaseCallers() override { vm_.GetCalls().ReleaseCallers(); }

  // ---- Catalogs
  void FireCatalogOpened(int32_t windowID, int32_t catalogID) override;
  void FireCatalogsReopened(int32_t windowID) override;
  /// The catalog stays in its window until extensions have answered, or for half a minute.
  bool FireCatalogClosed(int32_t windowID, int32_t catalogID) override;
  /// Their answer. False when the window or the catalog is not there.
  static bool CatalogClosedOver(int32_t windowID, int32_t catalogID);
  void FireCatalogingStarted(CCatalogCollection& catalog) override;
  void FireCatalogingFinished(CCatalogCollection& catalog) override;

  // ---- Windows
  void FireFrontCollectionChanged() override;
  void FireThumbnailClicked(int32_t windowID, int32_t viewID, int32_t recordID) override;
  void FireRecordSelectionChanged(int32_t windowID, int32_t viewID) override;
  void FireCategorySelectionChanged(int32_t windowID, int32_t tabID) override;
  void FireCategoryEvent(CategoryEvent event, int32_t windowID, int32_t tabID, int32_t categoryID,
                         int32_t catalogID) override;
  void FireContextMenuCreated(CUI_Menu& menu, const ContextMenuPlace& place) override;
  void FireContextMenuDeleted(CUI_Menu& menu, const ContextMenuPlace& place) override;
  HeldContextMenus& GetContextMenus() { return heldMenus_; }
  /// Extensions have added to the menu what they want to.
  void MenuCreatedOver(const CUI_Menu& menu);

  /// To be called now and then: does what extensions have left undone.
  void OnIdle();

 private:
  struct Closing {
    int32_t windowID;
    int32_t catalogID;
    std::chrono::steady_clock::time_point deadline;
  };

  class RecordReporter;

  template <class Work>
  bool Post(Work work) {
    return vm_.PostAction(newJavaEvent(std::move(work)));
  }
  /// For what answers a command.
  bool PostCommand(std::function<void()> work);
  void WatchRecords(int32_t windowID);
  /// Null when it is in no menu any more.
  CUI_MenuItem* FindMenuItem(int32_t command) const;

  static CJavaEventManager* gInstance;

  CJavaVM& vm_;
  CommandSet menuCommands_;
  CommandSet toolbarCommands_;
  CommandSet disabledToolbarCommands_;
  bool runningDefault_ = false;
  std::vector<Closing> closings_;
  /// By window.
  std::map<int32_t, CInterfacePtr<RecordReporter>> reporters_;
  HeldContextMenus heldMenus_;
  /// The last one that was shown, whose commands may still arrive.
  CUI_MenuPtr contextMenu_;
  bool contextMenuDone_ = false;
};
