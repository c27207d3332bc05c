// The panel with the categories of a window's catalogs: a status strip, the tabs, and a tree for each tab, made when
// the tab is first picked. Main thread only.
#pragma once

#include <map>

#include "apps/folionix/categories/category_host.h"
#include "apps/folionix/categories/category_watcher.h"
#include "services/heap/ref.h"
#include "ui/views/base_view.h"

class CCategoryTab;
class CCategoryViewSets;
class CCollectionSpec;
class CStatusItem;
class CTreeView;
class CUI_ImageButton;
class ZT_M_Commander;
class ZT_M_MenuEnabler;
struct TreeAppearance;

class CCategoryView final : public CUI_BaseView {
 public:
  /// `layout` is what GetLayout gave, or null.
  CCategoryView(ZT_View* superview, ZT_M_Commander* superCommander, CategoryHost host, IPack* layout);
  ~CCategoryView() override;

  bool initialize() override;
  /// Lets go of the catalogs. The trees are empty from then on.
  void finalize() override;
  bool GetLayout(IPack** layout) override;

  // ---- After `initialize`
  /// Call it when catalogs have joined or left the collection, or have been renamed or rebuilt.
  void UpdateTreeTabs();
  /// Gives the master categories their tabs, as far as the user may see them.
  void ReloadCategories();
  /// Which categories are shown, and which are expanded, in the tree of all categories.
  void SaveState(CCollectionSpec* spec) const;
  /// Only which are expanded, for which no catalog has to be read.
  void SaveExpansion(CCollectionSpec* spec) const;
  void RestoreState(const CCollectionSpec& spec);

  CTreeView* GetCurrentTree() const { return currentTree_; }
  /// Null when there is no such tab.
  CTreeView* GetTreeOfTab(int32_t tabID);
  CCategoryTab* GetTabs() const { return tabs_; }
  int32_t GetCurrentTabID() const;
  CStatusItem* GetStatusItem() const { return status_; }
  /// By the name of its master categories. Without such a tab, all categories are shown.
  void ShowTab(const CXString& name);
  const CXString& GetViewSetName() const { return viewSetName_; }
  void SwitchViewSet(const CXString& name);

  /// The category commands, wherever the keyboard is. False for a command that is not the view's.
  bool HandleCommand(int32_t command);
  bool UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler);

  void ListenForMessage(ZT_Message& message) override;
  void OnSetSize(const ZT_Size& size) override;
  ZT_Size GetMinSize() override;

 private:
  void CreateStatusBar();
  void PlacePanes();
  ZT_Rect TreeFrame() const;
  CTreeView* CreateTreeForTab(int32_t tabID, const CXString& master);
  void ActivateTab();
  void OnCategoriesChanged(int32_t catalogID, const CategoryChanges& changes);
  void UpdateStatusBar();
  void ChooseViewSet();
  std::vector<CXString> PermittedViewSets() const;
  TreeAppearance Appearance() const;

  ZT_M_Commander* const superCommander_;
  const CategoryHost host_;
  CStatusItem* status_ = nullptr;
  CUI_ImageButton* viewSetButton_ = nullptr;
  CUI_ImageButton* searchButton_ = nullptr;  ///< None where there is no page to choose the options on.
  CCategoryTab* tabs_ = nullptr;
  /// By tab ID. That of all categories is always there, since the tabs are read from it.
  std::map<int32_t, CTreeView*> trees_;
  CTreeView* currentTree_ = nullptr;
  CXString viewSetName_;
};
