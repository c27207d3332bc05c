// The tabs above the category trees: one for all categories, and one for each name that a master category of any
// catalog has. It broadcasts kMessageType_Selection when the user picks a tab. Main thread only.
#pragma once

#include <vector>

#include "apps/folionix/categories/category_row.h"
#include "framework/controls/tabbed_view.h"

class CategoryOutline;

/// Shortens the titles of the tabs that are not selected until all fit.
void fitTabTitles(ZT_TabbedView& tabs);

struct tCategoryTabRec {
  /// Never used again within a strip.
  int32_t id = 0;
  CXString name;
  std::vector<CategoryKey> categories{};
};

class CCategoryTab final : public ZT_TabbedView {
 public:
  static constexpr int32_t kAllTabID = 1;
  static constexpr char16_t kAllTabName[] = u"$All";

  CCategoryTab(ZT_View* superview, const ZT_S_PaneInfo& info);

  /// Makes the tabs match the outline's master categories. A tab keeps its ID when its categories are renamed, and
  /// stays selected. `permitted`, unless null, limits the names; there is always at least one tab.
  void ReloadCategories(const CategoryOutline& outline, const std::vector<CXString>* permitted);

  /// In the order of their titles.
  const std::vector<tCategoryTabRec>& GetTabs() const { return records_; }
  const tCategoryTabRec* FindTabRecordById(int32_t id) const;
  const tCategoryTabRec* FindTabByName(const CXString& name) const;
  bool HoldsCategory(const CategoryKey& key) const;
  /// Null before the first ReloadCategories.
  const tCategoryTabRec* GetSelectedRecord() const;
  /// Tells no listener. An unknown ID stands for the tab of all categories, or else the first.
  void SelectTabById(int32_t id);

  void FitTabTitles() { fitTabTitles(*this); }
  void OnSetSize(const ZT_Size& size) override;

 private:
  static constexpr int32_t kFirstMasterTabID = 101;

  void GiveIDs(std::vector<tCategoryTabRec>& tabs);

  std::vector<tCategoryTabRec> records_;
  int32_t nextTabID_ = kFirstMasterTabID;
};
