// Records of a server that somebody drags to another program while the line breaks.
#include "apps/folionix/categories/category_section.h"
#include "apps/folionix/categories/category_test_support.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/catalog/catalog.h"
#include "model/catalog/same_catalog.h"
#include "tests/served/breaking_line.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"

using records_testing::require;

namespace {

/// Writes how many bytes had gone over the line before and after the drag, and what the other program got.
const ProcessStep kDrag("distantDrag", [](const StepArguments& arguments) {
  // The using-declaration gives connect public access here, so a step outside a fixture can call
  // it.
  struct Connection : ServedCollection {
    using ServedCollection::connect;
  };
  // The arguments are the line's own port, the server's port, the number of bytes after which the
  // line breaks, and the file for the result. The line is declared first and so destroyed last,
  // after the model and the program that talk through it.
  BreakingLine line(arguments[0], arguments[1], std::stoll(arguments[2]));
  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  auto* window = new CCollectionWindow(&program.application);
  require(window->OpenCollection(Connection::connect(CXString("127.0.0.1:" + arguments[0]), &server), nullptr));
  program.handleEvents();
  CRecordListView& list = *window->GetCurrentRecordView()->GetRecordList();
  list.SelectRecords(window->GetCurrentRecordView()->GetCollectionData()->GetRecordsAt(0, 3));
  program.handleEvents();

  // The count is taken once the window is filled and its events are handled, so that what is added
  // later belongs to the drag alone.
  std::string result = std::to_string(line.bytes());
  categories_testing::FixedData records(record_transfer::exportFormat(), {});
  list.GetIDataObject()->GetData(records.format, &records.bytes);
  // The result is two numbers, a newline and then the raw bytes, as in "5200 9100", newline, data.
  // If the drag gives nothing, the newline is still there.
  result += ' ' + std::to_string(line.bytes()) + '\n' + std::string(records.bytes.begin(), records.bytes.end());
  writeTestFile(arguments[3], result);
  // The window goes first and its events are handled while the server object still exists. The
  // reset comes last.
  window->DoClose();
  program.handleEvents();
  server->reset();
});

/// Shows the same catalog in two windows, which know the server by its name and by its number.
const ProcessStep kTwoNames("twoNamesOfAServer", [](const StepArguments& arguments) {
  struct Connection : ServedCollection {
    using ServedCollection::connect;
  };
  const records_testing::StartedModel model;
  TestProgram program;
  const CCollectionData* shown[2];
  CCollectionWindow* windows[2];
  CRefPtr<CServer> servers[2];
  for (const int index : {0, 1}) {
    windows[index] = new CCollectionWindow(&program.application);
    const std::string address = (index == 0 ? "localhost:" : "127.0.0.1:") + arguments[0];
    require(windows[index]->OpenCollection(Connection::connect(CXString(address), &servers[index]), nullptr));
    shown[index] = windows[index]->GetCurrentRecordView()->GetCollectionData();
  }
  program.handleEvents();
  windows[0]->GetCurrentRecordView()->GetRecordList()->SelectRecords(shown[0]->GetRecordsAt(0, 2));
  int32_t files = 0;
  // The records are packed from the first window's collection and unpacked against the second's,
  // as if they were dragged from one to the other. Records that the second recognizes as its own
  // land in listed.own.
  const auto ids = record_transfer::packSelection(*shown[0], record_transfer::idFormat(), &files);
  const auto listed = record_transfer::unpackIDs(*shown[1], ids.value());
  EXPECT_EQ(listed.own, shown[1]->GetRecordsAt(0, 2)) << "the user would get each of them a second time";
  const auto catalogOf = [](CCollectionWindow* window) { return window->GetCatalogAt(0)->peekICatalog(); };
  EXPECT_TRUE(isSameCatalog(catalogOf(windows[0]), catalogOf(windows[1])));
  std::shared_ptr<CCategoryRec> trees[2];
  for (const int index : {0, 1}) {
    trees[index] = std::make_shared<CCategoryRec>(catalogOf(windows[index]), index);
    CInterfacePtr<ICategories> categories;
    require(SUCCEEDED(catalogOf(windows[index])->newCategories(categories.out())));
    require(trees[index]->Open(categories, {}));
  }
  EXPECT_TRUE(trees[0]->IsSameCatalog(*trees[1])) << "a category would be copied beside itself in place of moved";
  // The trees were opened on the windows' catalogs, so they are released before the windows close.
  for (const auto& tree : trees) tree->Release();
  for (CCollectionWindow* window : windows) window->DoClose();
  program.handleEvents();
  for (const auto& server : servers) server->reset();
});

class DistantDrag : public ServerFixture {};

TEST_F(DistantDrag, KnowsTheCatalogByWhateverNameTheServerHas) {
  copies("photos", 2);
  makeCatalog("Trip", "photos");
  start();
  EXPECT_TRUE(kTwoNames.run({port()}));
  stop();
}

TEST_F(DistantDrag, GivesTheOtherProgramAllRecordsOrNone) {
  constexpr int kParts = 10;
  copies("photos", 3);
  makeCatalog("Trip", "photos");
  start();
  const std::string line = portOf(configureFreePort());
  const auto drag = [&](int64_t bytes, int64_t* before, int64_t* after) {
    EXPECT_TRUE(kDrag.run({line, port(), std::to_string(bytes), folder_ / "dragged"})) << bytes;
    std::istringstream result(folder_.read("dragged"));
    result >> *before >> *after;
    // The stream operators stop before the newline, and these iterators skip no white space. The
    // returned text therefore starts with that newline.
    return std::string(std::istreambuf_iterator<char>(result), {});
  };
  int64_t before = 0;
  int64_t after = 0;
  const std::string whole = drag(INT64_MAX, &before, &after);
  EXPECT_NE(whole.find("2.png"), std::string::npos);
  // Without bytes of its own the drag could not be cut, and the ten breaks below would fall on the
  // same point.
  EXPECT_GT(after, before);
  for (int part = 0; part < kParts; ++part) {
    int64_t ignored = 0;
    // With 1000 bytes before and 2000 after, the line breaks at 1000, 1100 and so on up to 1900.
    // Part 0 breaks it just as the drag starts.
    const std::string dragged = drag(before + (after - before) * part / kParts, &ignored, &ignored);
    // A lone newline means that no record came.
    EXPECT_TRUE(dragged == "\n" || dragged == whole) << part;
  }
  stop();
}

}  // namespace
