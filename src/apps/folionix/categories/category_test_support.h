// What the tests of the category view share.
#pragma once

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "base/thread/main_thread.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/gui.h"
#include "tests/support/temp_folder.h"

namespace categories_testing {

using records_testing::OpenCatalog;
using records_testing::require;

// Drag data in a single format. It answers with the same bytes whichever format is asked for.
struct FixedData : gui::DataSource {
  FixedData(gui::DataFormat format, gui::DataBytes bytes) : format(format), bytes(std::move(bytes)) {}
  std::vector<gui::DataFormat> formats() const override { return {format}; }
  std::optional<gui::DataBytes> data(gui::DataFormat) const override { return bytes; }
  gui::DataFormat format;
  gui::DataBytes bytes;
};

/// A window with a category view on a collection of its own.
struct Pane {
  // The host's handlers capture this pane, so it must stay where it was constructed. They record
  // what the view asks for, in cataloged, editsNotStarted and refusedName, for the tests to look
  // at; a find replaces the collection's records. The trailing settle lets work queued by the
  // start finish before the first check.
  Pane(TestProgram& program, std::initializer_list<OpenCatalog*> catalogs, IPack* layout = nullptr)
      : window(program.openWindow("Categories", {280, 300})) {
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    for (OpenCatalog* catalog : catalogs) require(collection->addCatalogCollection(catalog->collection));
    const CategoryHost host{
        .collection = collection,
        .findRecords = [this](const auto& queries) { collection->findRecords(queries, tQueryCombine::kReplace); },
        .catalogPaths =
            [this](std::vector<CXString> paths, CategoryKey target) {
              cataloged = {paths, target};
            },
        .isBusy = [] { return false; },
        .closeCatalog = [](int32_t) {},
        .markChanged = [] {},
        .selectionChanged = [] {},
        .namesChanged = [] {},
        .editDidNotStart = [this] { ++editsNotStarted; },
        .nameWasRefused = [this](const CXString& name, bool) { refusedName = name; }};
    view = new CCategoryView(window, window, host, layout);
    view->SetSize(window->GetSize());
    require(view->initialize());
    tree().TakeKeyboard();
    settle();
  }
  ~Pane() {
    // The view is finalized while its window still exists. The collection is a member and is
    // released only after this body, so it outlasts the view.
    view->finalize();
    window->DeleteSubPane(view);
    delete window;
  }

  static void settle() {
    // Handling events can queue further actions for the main thread, so these run once more
    // afterwards.
    runMainThreadActions();
    settleEvents();
    runMainThreadActions();
  }
  CTreeView& tree() const { return *view->GetCurrentTree(); }
  CategoryOutline& outline() const { return tree().GetOutline(); }

  /// The rows in sight, with a blank for each level below the catalog's name.
  std::vector<std::string> rows() const {
    settle();
    std::vector<std::string> names;
    outline().EnumerateRows(0, INT32_MAX, [&](const CategoryRow& row) {
      // The catalog's name is at level 1 and gets no blank; a category at level 3 gets two.
      names.push_back(std::string(row.level - 1, ' ') + row.name.toUtf8());
      return true;
    });
    return names;
  }
  std::vector<std::string> selected() const {
    settle();
    std::vector<std::string> names;
    // Keeps the order in which the rows were selected. A selected key that the outline can't
    // describe breaks the dereference, so the selection must hold existing categories.
    for (const CategoryKey& key : outline().selection().keys()) names.push_back(outline().Describe(key)->name.toUtf8());
    return names;
  }
  std::vector<std::string> tabs() const {
    settle();
    std::vector<std::string> names;
    // These are the names of the records, with any leading dollar sign, and not the titles on
    // display.
    for (const tCategoryTabRec& tab : view->GetTabs()->GetTabs()) names.push_back(tab.name.toUtf8());
    return names;
  }
  std::vector<std::string> found() const {
    int32_t count = 0;
    std::vector<std::string> names;
    require(collection->countRecords(&count));
    // Counts down, so the last record of the collection comes first.
    for (CRefPtr<CRecord> record; count > 0 && collection->getRecord(--count, record.out());) {
      names.push_back(records_testing::nameOf(record));
    }
    return names;
  }

  CategoryRow row(const CXString& name) const {
    settle();
    // The name is matched as a prefix, so a short one may find another row than was meant. A name
    // without a row makes value() throw.
    return outline().GetRowInfo(outline().FindRowByPrefix(name)).value();
  }
  // A few pixels inside the text, so that the click meets the name and not its edge.
  gui::Point pointOn(const CXString& name) const { return tree().GetTextRect(row(name)).GetLeftTop() + ZT_Point(6, 6); }
  void clickRow(const CXString& name) const {
    click(*tree().GetPlatformWindow(), pointOn(name));
    settle();
  }
  void clickArrow(const CXString& name) const {
    click(*tree().GetPlatformWindow(), tree().GetArrowRect(row(name)).GetLeftTop() + ZT_Point(8, 8));
    settle();
  }
  void run(int32_t command) const {
    // A failed assertion leaves only this function: the command is not run, but the calling test
    // goes on.
    ASSERT_EQ(tree().IsCommandEnabled(command), true) << command;
    tree().HandleCommand(command);
    settle();
  }
  FixedData drag(const CXString& name) const {
    // Selects the row first, because the data object stands for the tree's selection. The
    // selection stays changed afterwards.
    tree().SelectEntries(std::array{row(name).key});
    FixedData data(gui::registerDataFormat("Cat6"), {});
    require(SUCCEEDED(tree().GetIDataObject()->GetData(data.format, &data.bytes)));
    return data;
  }
  uint32_t drop(const FixedData& data, const CXString& name) const {
    // The target gets dragEnter before drop, as in a real drag, with the same data and state.
    // Copying and moving are both allowed, and the result is what the target made of them. Nothing
    // is settled here; rows() and the other queries that settle do so before they look.
    const gui::DragState state{tree().GetPlatformWindow()->toScreen(pointOn(name)), 0, gui::kDropCopy | gui::kDropMove};
    tree().GetDropTarget()->dragEnter(data, state);
    return tree().GetDropTarget()->drop(data, state);
  }

  ZT_Window* window;
  CRefPtr<CMultiCatalogCollection> collection;
  CCategoryView* view;
  // The arguments of the latest catalogPaths call.
  std::pair<std::vector<CXString>, CategoryKey> cataloged;
  int32_t editsNotStarted = 0;
  CXString refusedName;
};

/// A catalog that starts without any category.
struct Catalog : OpenCatalog {
  explicit Catalog(const std::string& path) : OpenCatalog(path) {
    require(SUCCEEDED(catalog.as<IEnterpriseCatalog>()->getCategories(tree.out())));
    // Deletes the first top-level category again and again, since the rest move up after each
    // deletion. The loop can end only by a failing getIndKid, hence the call after it that drops
    // the error.
    for (int32_t id = 0; SUCCEEDED(tree->getIndKid(kTopLevelCategory, 0, &id));) {
      require(SUCCEEDED(tree->deleteCategory(id)));
    }
    uerIgnoreError();
  }
  int32_t category(const CXString& path) {
    int32_t id = 0;
    require(SUCCEEDED(tree->createCategoryPath(path, &id, false)));
    return id;
  }
  int32_t addIn(const CXString& name, const CXString& path) {
    // The category path is created while the record is being added, so the record has its category
    // from the start.
    return add(name, [&](IAssetTag* tag) { queryInterface<IAssetTagCategories>(tag)->addCategory(category(path)); });
  }
  CInterfacePtr<IAssetTag> tag(int32_t id) const {
    CInterfacePtr<IAssetTag> found;
    require(SUCCEEDED(collection->peekIAssetTagCollection()->getAssetTagByID(id, nullptr, found.out())));
    return found;
  }
  CInterfacePtr<ICategories> tree;
};

}  // namespace categories_testing
