// A window with a served catalog, at the end of a slow line, while colleagues work in the same catalog.
#include <array>
#include <map>
#include <random>
#include <set>

#include "apps/folionix/categories/category_test_support.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_drag.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "tests/served/served_collection.h"
#include "tests/served/slow_line.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/test_resources.h"

using records_testing::require;

namespace {

/// What users have done to a record.
struct Work {
  int32_t stars = 0;
  int32_t label = 0;
  bool isChosen = false;  ///< By a drag into a category.
  std::string caption;

  friend bool operator==(const Work&, const Work&) = default;
};

void PrintTo(const Work& work, std::ostream* out) {
  *out << work.stars << " stars, label " << work.label << (work.isChosen ? ", chosen" : "") << ", caption \""
       << work.caption << '"';
}

struct Found {
  tRecordRec id;
  Work work;
};

/// A user at a window that shows the served catalog by name.
class Desk {
 public:
  void open(const CXString& address) {
    struct Connection : ServedCollection {
      using ServedCollection::connect;
    };
    const auto collection = Connection::connect(address, &server);
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
    view().SortByField(record_field_uid::kRecordName);
    program.handleEvents();
  }
  void close() {
    window->DoClose();
    program.handleEvents();
    server->reset();
  }

  CRecordView& view() const { return *window->GetCurrentRecordView(); }
  CRecordListView& list() const { return *view().GetRecordList(); }
  CCollectionData& data() const { return *view().GetCollectionData(); }

  std::map<std::string, Found> read(std::vector<tRecordRec> records) const {
    constexpr std::array kFields{record_field_uid::kRecordName, record_field_uid::kRating, record_field_uid::kLabel,
                                 record_field_uid::kCaption, record_field_uid::kCategories};
    std::map<std::string, Found> found;
    while (!records.empty()) {
      auto items = data().GetItems(records, kFields);
      if (items.empty()) items.push_back({records.front(), data().GetAssetTag(records.front(), kFields)});
      records.erase(records.begin(), records.begin() + std::ssize(items));
      for (const tInfoItemRec& item : items) {
        // Somebody may just have deleted it.
        const auto values = item.tag.as<IAssetInformation>();
        if (values) found[textOf(values, record_field_uid::kRecordName).toUtf8()] = {item.record, workOn(values)};
      }
    }
    return found;
  }
  std::map<std::string, Found> readAll() const {
    view().FindRecords();
    return read(data().GetRecordsAt(0, data().CountRecords()));
  }

  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
  int32_t chosen = 0;  ///< The category.

 private:
  static CXString textOf(IAssetInformation* record, const GUID& field) {
    CXString text;
    bool isThere = false;
    if (SUCCEEDED(record->hasValue(field, &isThere)) && isThere) record->getString(field, &text);
    return text;
  }

  /// The position in the field's list, from 1 on.
  int32_t entryOf(IAssetInformation* record, const GUID& field) const {
    bool isThere = false;
    int32_t entry = 0;
    record->hasValue(field, &isThere);
    if (!isThere || FAILED(record->getStringListValue(field, &entry))) return 0;
    const auto list = data().GetValueList(field);
    return static_cast<int32_t>(std::ranges::find(list, entry, &tValueListEntry::id) - list.begin()) + 1;
  }

  /// As the catalog has it.
  Work workOn(IAssetInformation* record) const {
    Work work{.label = entryOf(record, record_field_uid::kLabel),
              .caption = textOf(record, record_field_uid::kCaption).toUtf8()};
    const int32_t rating = entryOf(record, record_field_uid::kRating);
    if (rating > 0) work.stars = rating::starsOf(data().GetValueList(record_field_uid::kRating), rating - 1);
    const auto categories = queryInterface<IAssetTagCategories>(record);
    int32_t count = 0;
    int32_t id = 0;
    categories->countCategories(&count);
    while (count > 0 && SUCCEEDED(categories->getCategoryID(--count, &id))) work.isChosen |= id == chosen;
    return work;
  }
};

/// Deletes nothing but records, and confirms what is told.
class Answers {
 public:
  Answers() { timer_.start(std::chrono::milliseconds(20)); }

 private:
  gui::Timer timer_{[] {
    CUI_Dialog* const dialog = frontDialog();
    if (!dialog || !dialog->GetWindow()->IsVisible()) return;
    for (const tDialogItemRec& item : dialog->GetDescription().items) {
      if (item.type != DialogItemKind::kButton || !item.pane || !item.pane->IsVisible()) continue;
      const std::string label = dialog->GetItemText(item.id).toUtf8();
      if (label == "Delete &Records" || label == "OK") return clickItem(*dialog, item.id);
    }
  }};
};

/// The parameter is the delay of the line in milliseconds.
class People : public ServedCollection, protected Desk, public testing::WithParamInterface<int> {
 protected:
  static constexpr int kPictures = 100;
  static constexpr int kSteps = 8;
  static constexpr char kCategory[] = "!Chosen";

  People() {
    // The colleagues' pictures come between these, and in front of them.
    pictures("photos", "m", kPictures);
    pictures("photos", "d", kPictures / 2);
    pictures("more", "a", 60);
    pictures("others", "m0", 60);
    makeCatalog("Trip", "photos");
    {
      const records_testing::OpenCatalog trip(file("Trip"), /*create=*/false);
      CInterfacePtr<ICategories> categories;
      require(SUCCEEDED(trip.catalog.as<IEnterpriseCatalog>()->getCategories(categories.out())) &&
              SUCCEEDED(categories->createCategoryPath(kCategory, &chosen, false)));
      trip.collection->reset();
    }
    start();
    const std::string slowAddress = configureFreePort().toUtf8();
    configurePortOf(address_);
    line.emplace(portOf(slowAddress), port(), std::chrono::milliseconds(GetParam()));
    open(slowAddress);
    program.frame->SetSize({1400, 1000});
    EXPECT_TRUE(program.runUntil([&] { return categoryRow().has_value(); }));
  }
  ~People() override {
    close();
    stop();
  }

  void pictures(const std::string& folder, const std::string& prefix, int count) {
    const auto bytes = makePicture(quadrantArguments(8, 6), "png");
    for (int index = 0; index < count; ++index) {
      const std::string name = prefix + std::to_string(1000 + index) + ".png";
      folder_.write(folder + '/' + name, std::string(bytes.begin(), bytes.end()));
      files.insert(name);
    }
  }

  /// Those to which somebody has done something.
  std::map<std::string, Work> readAllWorked() const {
    std::map<std::string, Work> worked;
    for (const auto& [name, found] : readAll()) {
      if (found.work != Work()) worked[name] = found.work;
    }
    return worked;
  }

  bool hasGone(const tRecordRec& record) const { return !data().GetAssetTag(record); }

  /// Clicks the place of a row in sight. The event loop may draw another record there before the click arrives.
  void click(int32_t row) {
    ZT_Rect place;
    if (!list().GetItemRect(row, place)) return;
    const ZT_Point point(place.left() + 20, place.top() + 10);
    std::optional<tRecordRec> meant;
    gui::post([&] {
      if (list().HitTest(point, &row)) meant = list().GetDrawnRecord(row);
    });
    dragMouse(*list().GetPlatformWindow(), point, point);
    bool isOver = false;
    gui::post([&] { isOver = true; });
    require(program.runUntil([&] { return isOver; }));
    program.handleEvents();
    const auto selected = data().GetSelectedRecords();
    if (meant && selected != std::vector{*meant} && !hasGone(*meant)) ++misses;
  }

  std::optional<CategoryRow> categoryRow() const {
    const CategoryOutline& outline = window->GetCategoryView()->GetCurrentTree()->GetOutline();
    const auto row = outline.GetRowInfo(outline.FindRowByPrefix(kCategory));
    return row && row->name == kCategory ? row : std::nullopt;
  }

  /// Takes what is selected, and lets go over the category a while later.
  uint32_t dragIntoCategory() {
    categories_testing::FixedData data(recordDragFormat(), {});
    require(SUCCEEDED(list().GetIDataObject()->GetData(data.format, &data.bytes)));
    program.handleEvents();
    CTreeView& tree = *window->GetCategoryView()->GetCurrentTree();
    const gui::Point point = tree.GetTextRect(categoryRow().value()).GetLeftTop() + ZT_Point(6, 6);
    const gui::DragState state{tree.GetPlatformWindow()->toScreen(point), 0, gui::kDropCopy | gui::kDropMove};
    tree.GetDropTarget()->dragEnter(data, state);
    return tree.GetDropTarget()->drop(data, state);
  }

  std::set<std::string> files;
  std::optional<SlowLine> line;
  /// Clicks that have marked another record.
  int misses = 0;
};

TEST_P(People, RateThePicturesThatTheySeeWhileOthersCatalog) {
  std::map<std::string, Work> expected;
  Program first({CATALOG_DRIVER, "add", served("Trip"), folder_ / "more"});
  Program second({CATALOG_DRIVER, "add", served("Trip"), folder_ / "others"});

  view().FocusRecords();
  const tRecordRec middle = data().GetRecordAt(kPictures / 2).value();
  list().SelectRecords({&middle, 1});
  for (int step = 0; step < kSteps; ++step) {
    pressKey("Right");
    const auto selected = read(data().GetSelectedRecords());
    ASSERT_EQ(selected.size(), 1u);
    expected[selected.begin()->first].stars = 3;
    window->DoMenuCommand(kCmd_RatingFirst + 3);
    program.handleEvents();
  }
  EXPECT_EQ(first.waitForEnd(), 0);
  EXPECT_EQ(second.waitForEnd(), 0);
  EXPECT_EQ(expected.size(), size_t{kSteps});
  EXPECT_EQ(readAllWorked(), expected);
}

TEST_P(People, GoOnToTheNextPictureWhileOthersCatalog) {
  const auto nameOf = [](int32_t picture) { return "m" + std::to_string(1000 + picture) + ".png"; };
  const tRecordRec first = readAll().at(nameOf(0)).id;
  Program one({CATALOG_DRIVER, "add", served("Trip"), folder_ / "more"});
  Program another({CATALOG_DRIVER, "add", served("Trip"), folder_ / "others"});
  list().SelectRecords({&first, 1});
  window->DoMenuCommand(kCmd_ShowPreviewView);
  auto* panel = dynamic_cast<CInfoSubView*>(window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
  ASSERT_TRUE(panel);
  CInfoView& info = *panel->GetInfoView();
  COrvidPreviewView& preview = *view().GetPreviewView();

  for (int32_t picture = 1; picture <= kSteps; ++picture) {
    const auto shown = data().GetSelectedRecords();
    ASSERT_TRUE(program.runUntil([&] {
      return info.GetShownItems().ids() == shown && !preview.IsLoadPending() && !preview.IsWaitingForDisk();
    }));
    switch (picture % 3) {
      case 0:
        preview.GoToRecord(kCmd_PreviewNextRecord);
        break;
      case 1:
        info.DoMenuCommand(kCmd_NextItem);
        break;
      default:
        ASSERT_EQ(data().GetAssetTag(shown.front())->deleteRecord(), S_OK);
    }
    ASSERT_TRUE(program.runUntil([&] {
      const auto selected = data().GetSelectedRecords();
      return selected.size() == 1 && selected != shown;
    })) << picture;
    ASSERT_EQ(read(data().GetSelectedRecords()).begin()->first, nameOf(picture));
    EXPECT_EQ(data().GetSelectedRecords(), std::vector{preview.GetRecord().value()});
  }
  EXPECT_EQ(one.waitForEnd(), 0);
  EXPECT_EQ(another.waitForEnd(), 0);
}

/// A colleague who deletes all records whose names begin with "d", one after the other. Some may go before he comes to
/// them.
const ProcessStep kTidyUp("tidyUp", [](const StepArguments& arguments) {
  Desk desk;
  desk.open(CXString(arguments[0]));
  const Answers answers;
  for (const auto& [name, found] : desk.readAll()) {
    if (!name.starts_with('d')) continue;
    desk.list().SelectRecords({&found.id, 1});
    if (desk.data().GetSelectedRecords() == std::vector{found.id}) desk.window->DoMenuCommand(kCmd_Clear);
    desk.program.handleEvents();
  }
  desk.close();
});

TEST_P(People, DoWhatTheyMeanWhileOthersCatalogAndDelete) {
  std::minstd_rand random(1);
  const auto pick = [&](int32_t end) { return static_cast<int32_t>(random() % end); };
  std::map<std::string, Work> expected;
  Program first({CATALOG_DRIVER, "add", served("Trip"), folder_ / "more"});
  Program second({CATALOG_DRIVER, "add", served("Trip"), folder_ / "others"});
  StepProcess third = kTidyUp.start({address_});
  const Answers answers;

  std::set<std::string> deleted;
  auto* panel = dynamic_cast<CInfoSubView*>(window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
  ASSERT_TRUE(panel);
  CInfoView& info = *panel->GetInfoView();
  view().FocusRecords();
  for (int step = 0; step < 5 * kSteps; ++step) {
    if (pick(8) == 0) line->standStillFor(std::chrono::milliseconds(pick(1000)));
    if (pick(2) == 0) {
      pressKey(std::array{"Right", "Left", "Down", "Up"}[pick(4)]);
      program.handleEvents();
    } else {
      click(list().GetFirstVisItem() + pick(12));
    }
    const auto selected = read(data().GetSelectedRecords());
    if (selected.size() != 1) continue;
    const std::string name = selected.begin()->first;
    Work ofNobody;
    // The colleague deletes these.
    Work& work = name.starts_with('d') ? ofNobody : expected[name];
    switch (pick(5)) {
      case 0:
        work.stars = 1 + step % 5;
        window->DoMenuCommand(kCmd_RatingFirst + work.stars);
        break;
      case 1:
        work.label = 1 + step % 5;
        window->DoMenuCommand(kCmd_LabelFirst + work.label);
        break;
      case 2:
        work.isChosen = true;
        EXPECT_TRUE(dragIntoCategory() == gui::kDropCopy || &work == &ofNobody);
        break;
      case 3:
        deleted.insert(name);
        expected.erase(name);
        window->DoMenuCommand(kCmd_Clear);
        break;
      default:
        if (&work == &ofNobody) break;
        if (!program.runUntil([&] { return info.GetShownItems().ids() == data().GetSelectedRecords(); })) break;
        if (!program.runUntil([&] { return !info.GetContents().IsLoading(); })) break;
        window->GetPlatformWindow()->activateWindow();
        program.handleEvents();
        info.GetContents().FocusRow(*info.GetContents().FindRow(record_field_uid::kCaption));
        pressKey("Ctrl+A");
        work.caption = std::to_string(step);
        typeText(CXString(work.caption));
        program.handleEvents();
        window->DoMenuCommand(kCmd_SaveChanges);
        view().FocusRecords();
    }
    program.handleEvents();
  }
  EXPECT_EQ(first.waitForEnd(), 0);
  EXPECT_EQ(second.waitForEnd(), 0);
  EXPECT_TRUE(third.wait());
  EXPECT_EQ(misses, 0);
  std::erase_if(expected, [](const auto& record) { return record.second == Work(); });
  EXPECT_EQ(readAllWorked(), expected);
  std::set<std::string> missing = files;
  for (const auto& [name, found] : readAll()) missing.erase(name);
  std::ranges::copy_if(files, std::inserter(deleted, deleted.end()),
                       [](const std::string& name) { return name.starts_with('d'); });
  EXPECT_EQ(missing, deleted);
}

INSTANTIATE_TEST_SUITE_P(OverALineOf, People, testing::Values(0, 20, 100));

}  // namespace
