// The one seam between the program and a host for Java extensions: the shell reports here what extensions may want to
// hear or to take over. As it stands the class is the host of a program without extensions. Main thread only, except
// for the reports of cataloging runs.
#pragma once

#include <cstdint>

#include "ui/menus/menu_node.h"

class CCatalogCollection;
class CXString;

enum class CategoryEvent { kAdded, kModified, kDeleted };

/// What a context menu belongs to.
struct ContextMenuPlace {
  int32_t windowID = 0;
  /// Of the tab whose category tree shows the menu.
  int32_t tabID = -1;
  bool isRecordList = false;
  /// Of a category tree: for its selected categories.
  bool isSelectionMenu = false;

  bool operator==(const ContextMenuPlace&) const = default;
};

class JavaHost {
 public:
  /// For the window's first record view.
  static constexpr int32_t kFirstRecordView = -1;

  virtual ~JavaHost() = default;

  static JavaHost& current();
  /// The host is not owned. Null goes back to running without extensions.
  static void install(JavaHost* host);

  /// These two answer true when an extension has taken over; a catalog it then removes itself, with RemoveCatalog. A
  /// command that it leaves alone is offered again by each commander that it reaches.
  virtual bool HandleCommand(int32_t /*command*/) { return false; }
  virtual bool FireCatalogClosed(int32_t /*windowID*/, int32_t /*catalogID*/) { return false; }
  /// Whether an extension has an enabled action of its own for the command.
  virtual bool IsCustomCommand(int32_t /*command*/) { return false; }

  /// False when there is nobody to answer. While it waits, the user can go on working.
  virtual bool CallPLX(const CXString& /*plugInClass*/, const CXString& /*command*/, CXString* /*result*/,
                       CXString* /*errorText*/) {
    return false;
  }
  virtual bool HasPLX(const CXString& /*plugInClass*/) { return false; }
  /// Nobody may go on waiting for an extension.
  virtual void ReleaseCallers() {}

  virtual void FireCatalogOpened(int32_t /*windowID*/, int32_t /*catalogID*/) {}
  /// On a new connection to their server. For extensions they have been open all along.
  virtual void FireCatalogsReopened(int32_t /*windowID*/) {}
  virtual void FireFrontCollectionChanged() {}
  virtual void FireThumbnailClicked(int32_t /*windowID*/, int32_t /*view*/, int32_t /*recordID*/) {}
  virtual void FireRecordSelectionChanged(int32_t /*windowID*/, int32_t /*view*/) {}
  virtual void FireCategorySelectionChanged(int32_t /*windowID*/, int32_t /*tabID*/) {}

  virtual void FireCategoryEvent(CategoryEvent /*event*/, int32_t /*windowID*/, int32_t /*tabID*/,
                                 int32_t /*categoryID*/, int32_t /*catalogID*/) {}

  /// Before the menu is shown: what an extension adds to it is there afterwards.
  virtual void FireContextMenuCreated(CUI_Menu& /*menu*/, const ContextMenuPlace& /*place*/) {}
  virtual void FireContextMenuDeleted(CUI_Menu& /*menu*/, const ContextMenuPlace& /*place*/) {}

  /// On the thread that catalogs, before its first asset and after its last.
  virtual void FireCatalogingStarted(CCatalogCollection& /*catalog*/) {}
  virtual void FireCatalogingFinished(CCatalogCollection& /*catalog*/) {}
};

/// Lets extensions add to a context menu that is about to be shown, and tells them when it has closed.
class ExtendedContextMenu {
 public:
  ExtendedContextMenu(CUI_Menu& menu, const ContextMenuPlace& place);
  ExtendedContextMenu(const ExtendedContextMenu&) = delete;
  ExtendedContextMenu& operator=(const ExtendedContextMenu&) = delete;
  ~ExtendedContextMenu();

 private:
  const CUI_MenuPtr menu_;
  const ContextMenuPlace place_;
};

inline bool DispatchCommandToJava(int32_t command) { return JavaHost::current().HandleCommand(command); }
