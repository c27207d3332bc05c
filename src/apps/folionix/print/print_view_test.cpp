/*
 * Checks printed pages by their text and previewed pages by their pixels. The fixture prints into
 * a PDF file and has the pdftotext program turn it into one string per page, so that program must
 * be installed. A test first fills the catalog file, then calls open(), which opens it anew in a
 * collection and makes the window, and then builds the view to print. The names are numbered, so
 * lost, repeated or misplaced rows show up in a plain comparison of lists.
 */
#include "apps/folionix/print/print_view.h"

#include <gmock/gmock.h>

#include <regex>

#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/print/print_preview_window.h"
#include "apps/folionix/print/tree_print_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "platform/gui/port.h"
#include "tests/support/gui.h"

using namespace records_testing;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Names = std::vector<std::string>;

Names numberedNames(int count) {
  Names names;
  // Starting at 100 gives all names three digits for up to 900 items. None is then the beginning
  // of another, which the search by prefix relies on, and their order as text is that of their
  // numbers.
  for (int number = 100; number < 100 + count; ++number) names.push_back("Item" + std::to_string(number));
  return names;
}

/// In reading order.
Names namesOn(const Names& pages) {
  const std::regex name("Item[0-9]+");
  Names names;
  for (const std::string& page : pages) {
    names.insert(names.end(), std::sregex_token_iterator(page.begin(), page.end(), name), {});
  }
  return names;
}

class Printing : public GuiTest {
 protected:
  Printing() { require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out())); }

  // The window goes first, as its views use the collection. For a test that opened none this
  // deletes null.
  ~Printing() override {
    delete window;
    collection->close();
    CPrintView::ReleasePrinter();
  }

  void open() {
    // The file's own hold on the catalog ends here, so a test adds its content before it calls
    // this.
    file->closeCatalog();
    catalog.emplace(file.path(), false);
    require(collection->addCatalogCollection(catalog->collection));
    window = openWindow(u"Holidays", {600, 400});
  }

  /// The text of each page, as another program reads it.
  Names print(CPrintView&& view) const {
    const std::string pdf = file.folder() / "out.pdf";
    require(view.PrintToFile(pdf));
    require(std::system(("pdftotext -layout '" + pdf + "'").c_str()) == 0);
    std::istringstream text(file.folder().read("out.txt"));
    Names pages;
    // pdftotext ends each page with a form feed, so the last page leaves no empty string behind.
    for (std::string page; std::getline(text, page, '\f');) pages.push_back(page);
    return pages;
  }

  StartedModel model;
  TestCatalog file;
  std::optional<OpenCatalog> catalog;
  CRefPtr<CMultiCatalogCollection> collection;
  ZT_Window* window = nullptr;
};

TEST_F(Printing, ATreeHasEachRowOnceAndASelectionHasNoGaps) {
  const Names names = numberedNames(200);
  for (const std::string& name : names) file.addCategory(name);
  open();
  CategoryHost host;
  host.collection = collection;
  host.selectionChanged = host.markChanged = [] {};
  auto* tree = new CTreeView(window, window, {0, 0, 200, 300}, host, {}, nullptr);

  const Names pages = print(CTreePrintView(*tree, u"Holidays", false));
  EXPECT_GT(pages.size(), 2u);
  EXPECT_EQ(namesOn(pages), names);
  for (size_t page = 0; page < pages.size(); ++page) {
    // Looks for the footer: the title, then the page number counted from 1.
    EXPECT_THAT(pages[page], testing::ContainsRegex("Holidays +" + std::to_string(page + 1) + " "));
  }

  CategoryOutline& outline = tree->GetOutline();
  // Selected out of order on purpose, as the printout has to follow the rows of the tree.
  for (const char* name : {"Item290", "Item101", "Item200"}) {
    outline.selection().add(outline.GetRowInfo(outline.FindRowByPrefix(name))->key);
  }
  const Names selected = print(CTreePrintView(*tree, u"Holidays", true));
  EXPECT_EQ(selected.size(), 1u);
  EXPECT_THAT(namesOn(selected), ElementsAre("Item101", "Item200", "Item290"));

  // Somebody else adds a category while the user looks at the preview.
  CTreePrintView preview(*tree, u"Holidays", true);
  preview.PrepareForOutput();
  // Counting also makes the list of selected categories that RenderPage draws from.
  EXPECT_EQ(preview.CountPages(), 1);
  const gui::Image page = preview.RenderPage(1, 1);
  const int32_t formerRow = outline.FindRowByPrefix(u"Item101");
  CRefPtr<CCategories> categories;
  CRefPtr<CCategory> added;
  require(catalog->collection->getCategories(categories.out()) && categories->newCategory(u"Item000", added.out()));
  // Item000 sorts before the others and moves them down by one. Waiting for that makes sure that
  // the tree has taken in the new row before the page is drawn again.
  EXPECT_TRUE(runUntil([&] { return outline.FindRowByPrefix(u"Item101") == formerRow + 1; }));
  EXPECT_TRUE(preview.RenderPage(1, 1) == page);
  tree->Teardown();
}

TEST_F(Printing, RecordsComeOnceEachAsThumbnailsOrAsATable) {
  const Names names = numberedNames(70);
  for (const std::string& name : names) file.addRecord(name);
  open();
  auto* view = new CRecordView(window, window, collection, nullptr);
  require(view->initialize());

  const Names thumbnails = print(std::move(*view->MakePrintView(false)));
  EXPECT_GT(thumbnails.size(), 1u);
  EXPECT_EQ(namesOn(thumbnails), names);

  view->SetViewKind(tPreferredView::kDetails);
  const Names table = print(std::move(*view->MakePrintView(false)));
  EXPECT_EQ(namesOn(table), names);
  // The column titles have to be on each page, not just the first.
  EXPECT_THAT(table, Each(HasSubstr("Record Name")));

  view->GetRecordList()->SelectOne(42);
  // Rows count from 0 and names from 100, so row 42 is Item142.
  EXPECT_THAT(namesOn(print(std::move(*view->MakePrintView(true)))), ElementsAre("Item142"));
}

/// Fills the body of each of its pages.
class BlackPages final : public CPrintView {
 public:
  BlackPages() : CPrintView(u"Black") {}
  // Two by two makes four pages, which is where End leads in the test of the window.
  void CountTiles(ZT_Printer*, const ZT_Rect&, uint16_t* across, uint16_t* down) override {
    *across = 2;
    *down = 2;
  }

 private:
  void DrawPage(const ZT_Rect& body, int32_t) override { GetPort().fill(gui::Rect(body), {gui::kBlack}); }
};

TEST_F(Printing, APreviewShowsTheWholeSheetWithItsMarginsAtAnySize) {
  // In tenths of a millimetre: 1016 is 4 inches or 288 points, and each margin of 254 is 72
  // points.
  const tPrintViewSet fourInches{1016, 1016, 0, 254, 254, 254, 254};
  BlackPages view;
  view.PrepareForOutput(&fourInches);
  for (const double scale : {0.5, 2.0}) {
    const gui::Image sheet = view.RenderPage(1, scale);
    const auto isBlack = [&](int32_t h, int32_t v) {
      return sheet.pixel({int(h * scale), int(v * scale)}) == gui::kBlack;
    };
    EXPECT_EQ(sheet.size().width, 288 * scale);
    // The margins leave 72 to 216 both ways, and the footer takes the lowest 20 points, so the
    // body is black from 72 to 216 across and from 72 to 196 down. The points tried lie a few
    // units to either side of these edges.
    EXPECT_TRUE(isBlack(76, 76) && isBlack(212, 190)) << scale;
    EXPECT_FALSE(isBlack(68, 76) || isBlack(76, 68) || isBlack(220, 190) || isBlack(212, 222)) << scale;
  }
}

TEST_F(Printing, ThePreviewWindowTurnsPagesAndBlocksItsOwnerUntilItCloses) {
  open();
  auto view = std::make_unique<BlackPages>();
  view->PrepareForOutput();
  CPrintPreviewWindow* preview = CPrintPreviewWindow::Open(std::move(view), window);
  settleEvents();
  EXPECT_TRUE(window->IsInputBlocked());
  // PgUp on the first page and PgDown on the last must stay where they are.
  const std::pair<const char*, int32_t> steps[] = {{"PgUp", 1},   {"Down", 2}, {"End", 4},
                                                   {"PgDown", 4}, {"Up", 3},   {"Home", 1}};
  for (const auto& [key, page] : steps) {
    pressKey(key);
    settleEvents();
    EXPECT_EQ(preview->GetCurrentPage(), page) << key;
  }
  // The preview deletes itself some time after Esc, so from then on only this weak pointer may be
  // asked about it.
  const auto alive = preview->GetWeakPointer();
  pressKey("Esc");
  ASSERT_TRUE(runUntil([&] { return alive.expired(); }));
  EXPECT_FALSE(window->IsInputBlocked());
}

}  // namespace
