// The row of the categories that all shown records hold. They are added by dropping them from a category tree.
#include <algorithm>
#include <map>

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/texts.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/tabbed_list_item.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "model/catalog/same_catalog.h"
#include "ui/list/list_view.h"

namespace info {
namespace {

std::vector<int32_t> categoriesOf(const ShownItem& item) {
  const auto assigned = item.tag().as<IAssetTagCategories>();
  int32_t count = 0;
  assigned->countCategories(&count);
  std::vector<int32_t> ids(count);
  for (int32_t index = 0; index < count; ++index) assigned->getCategoryID(index, &ids[index]);
  return ids;
}

class CategoriesItem final : public TabbedListItem {
 public:
  CategoriesItem(CInfoContents& contents, const tViewFieldInfo& field) : TabbedListItem(contents, field) {
    List().ShowToolTips([this](int32_t row, void*) { return ToolTipOf(row); });
  }

  bool IsModified() const override { return !added_.empty() || !removed_.empty(); }

  void RevertDisplay() override {
    added_.clear();
    removed_.clear();
    FillCategoryTabs();
    FillList();
  }

  void DropDeletedParts() override {
    const auto hasGone = [this](int32_t id) { return !Exists(id); };
    std::erase_if(added_, hasGone);
    std::erase_if(removed_, hasGone);
  }

  bool CanDrop(IDataObject* data) const override { return !DroppedCategories(data).empty(); }

  void Drop(IDataObject* data) override {
    for (const int32_t id : DroppedCategories(data)) AddCategory(id);
    // The user should see what has been dropped.
    if (!std::ranges::all_of(added_, [this](int32_t id) { return IsOnSelectedTab(id); })) SelectTab(0);
    FillList();
  }

 private:
  /// Null unless all records are of one catalog, since an ID means another category in each.
  const ShownCatalog* Catalog() const { return Items().catalogs().size() == 1 ? Items().catalogs()[0].get() : nullptr; }
  CCategoryView* CategoryView() const { return contents_.GetCollectionWindow().GetCategoryView(); }

  /// Also of a category that the window hides. What can't be asked is left to the save.
  bool Exists(int32_t id) const {
    const ErrorSilencer silence;
    bool exists = true;
    if (!Catalog() || FAILED(Catalog()->categories->categoryExists(id, &exists)) || exists) return true;
    CInterfacePtr<ICategories> whole;
    if (FAILED(Catalog()->catalog->newCategories(whole.out()))) return true;
    const bool isKnown = SUCCEEDED(whole->categoryExists(id, &exists));
    whole->close();
    return !isKnown || exists;
  }

  void FillCategoryTabs() {
    const CCategoryTab* strip = CategoryView() ? CategoryView()->GetTabs() : nullptr;
    tabs_.clear();
    std::vector<CXString> titles;
    for (int16_t tab = 1; strip && tab <= std::ssize(strip->GetTabs()); ++tab) {
      tabs_.push_back(strip->GetTabs()[tab - 1]);
      titles.push_back(strip->GetTabProperty(tab)->title);
    }
    if (tabs_.empty()) {
      tabs_.push_back({CCategoryTab::kAllTabID, CCategoryTab::kAllTabName});
      titles.push_back(moduleString(categories::Text::kTabAll));
    }
    SetTabs(titles);
  }

  bool IsOnSelectedTab(int32_t id) const {
    const tCategoryTabRec& tab = tabs_.at(SelectedTab());
    if (tab.id == CCategoryTab::kAllTabID) return true;
    while (id > 0 && std::ranges::count(tab.categories, CategoryKey{id, Catalog()->id}) == 0) {
      if (FAILED(Catalog()->categories->getParent(id, &id))) return false;
    }
    return id > 0;
  }

  std::vector<Row> Rows() const override {
    const ErrorSilencer silence;
    std::set<int32_t> ids = stored_.inAll;
    ids.insert(added_.begin(), added_.end());
    std::vector<Row> rows;
    for (const int32_t id : ids) {
      CXString name;
      if (Catalog() && !removed_.contains(id) && IsOnSelectedTab(id) &&
          SUCCEEDED(Catalog()->categories->getCategoryName(id, &name))) {
        rows.push_back({name, id});
      }
    }
    NameParents(rows);
    return rows;
  }

  /// Where rows have the same name, such as a folder's and that of the user's own category, it would be left to luck
  /// which of them he removes.
  void NameParents(std::vector<Row>& rows) const {
    std::map<CXString, int32_t> counts;
    for (const Row& row : rows) ++counts[row.text];
    for (Row& row : rows) {
      int32_t parent = 0;
      CXString name;
      if (counts[row.text] > 1 && SUCCEEDED(Catalog()->categories->getParent(row.key, &parent)) && parent > 0 &&
          SUCCEEDED(Catalog()->categories->getCategoryName(parent, &name))) {
        row.text += u" (" + name + u")";
      }
    }
  }

  CXString ToolTipOf(int32_t row) const {
    const ErrorSilencer silence;
    CXString path;
    if (Catalog() && row >= 0 && row < List().GetItemCount()) {
      Catalog()->categories->getCategoryPath(static_cast<int32_t>(List().GetItemData(row)), &path);
    }
    return path.isEmpty() && !IsReadOnly() ? moduleString(Text::kCategoriesHelp) : path;
  }

  /// None when any of them cannot be assigned.
  std::vector<int32_t> DroppedCategories(IDataObject* data) const {
    if (IsReadOnly() || !Catalog()) return {};
    std::vector<int32_t> ids;
    for (const CategoryRow& row : CTreeView::DescribeDragged(data)) {
      if (row.isRoot() || !isSameCatalog(row.section->GetCatalog(), Catalog()->catalog)) return {};
      ids.push_back(row.key.categoryID);
    }
    return ids;
  }

  void AddCategory(int32_t id) {
    // A related category stands for its original.
    if (FAILED(Catalog()->categories->getAliasOriginal(id, &id, nullptr))) return;
    removed_.erase(id);
    if (!stored_.inAll.contains(id)) added_.insert(id);
  }

  void RemoveRows(std::vector<int32_t> ids) override {
    for (const int32_t id : ids) {
      if (added_.erase(id) == 0) removed_.insert(id);
    }
  }

  void OpenRows(const std::vector<int32_t>& ids) override {
    if (!CategoryView() || !Catalog()) return;
    std::vector<CategoryKey> keys;
    for (const int32_t id : ids) keys.push_back({id, Catalog()->id});
    CategoryView()->ShowTab(tabs_.at(SelectedTab()).name);
    CategoryView()->GetCurrentTree()->SelectEntries(keys);
  }

  std::optional<FieldValue> Read(const ShownItem& item, const GUID&) const override {
    return Catalog() ? std::optional<FieldValue>(categoriesOf(item)) : std::nullopt;
  }
  bool IsSettled(const CommonValue& gathered) const override { return gathered.inAll.empty(); }

  bool Write(const ShownItem& item, const GUID&, const SaveRequest&) override {
    const auto assigned = item.tag().as<IAssetTagCategories>();
    const std::vector<int32_t> held = categoriesOf(item);
    const auto holds = [&held](int32_t id) { return std::ranges::count(held, id) > 0; };
    return std::ranges::all_of(removed_,
                               [&](int32_t id) { return !holds(id) || SUCCEEDED(assigned->removeCategory(id)); }) &&
           std::ranges::all_of(added_, [&](int32_t id) { return holds(id) || SUCCEEDED(assigned->addCategory(id)); });
  }
  bool MergesEdits() const override { return true; }

  std::vector<tCategoryTabRec> tabs_;
  std::set<int32_t> added_;
  std::set<int32_t> removed_;
};

}  // namespace

CInfoItem* makeCategoriesItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new CategoriesItem(contents, field);
}

}  // namespace info
