// A window with a served catalog, at the end of a slow line, while colleagues work in the same catalog.
#include <array>
#include <map>
#include <random>
#include <set>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/selection_helper.h"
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
  std::string caption;

  friend bool operator==(const Work&, const Work&) = default;
};

void PrintTo(const Work& work, std::ostream* out) { *out << work.stars << " stars, caption \"" << work.caption << '"'; }

class People : public ServedCollection, public testing::WithParamInterface<int> {
 protected:
  static constexpr int kPictures = 100;
  static constexpr int kSteps = 8;

  People() {
    // The colleagues' pictures come between these, and in front of them.
    pictures("photos", "m", kPictures);
    pictures("photos", "d", kPictures);
    pictures("more", "a", 60);
    pictures("others", "m0", 60);
    makeCatalog("Trip", "photos");
    start();
  }
  ~People() override {
    window->DoClose();
    program.handleEvents();
    server->reset();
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

  void open(const CXString& address) {
    const auto collection = connect(address, &server);
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
    view().SortByField(record_field_uid::kRecordName);
    program.handleEvents();
  }

  CRecordView& view() const { return *window->GetCurrentRecordView(); }
  CRecordListView& list() const { return *view().GetRecordList(); }
  CCollectionData& data() const { return *view().GetCollectionData(); }

  static CXString textOf(IAssetInformation* record, const GUID& field) {
    CXString text;
    bool isThere = false;
    if (SUCCEEDED(record->hasValue(field, &isThere)) && isThere) record->getString(field, &text);
    return text;
  }

  /// What users have done to a record, as the catalog has it.
  Work workOn(IAssetInformation* record) const {
    Work work{.caption = textOf(record, record_field_uid::kCaption).toUtf8()};
    bool isRated = false;
    int32_t entry = 0;
    record->hasValue(record_field_uid::kRating, &isRated);
    if (!isRated || FAILED(record->getStringListValue(record_field_uid::kRating, &entry))) return work;
    const auto ratings = data().GetValueList(record_field_uid::kRating);
    const auto found = std::ranges::find(ratings, entry, &tValueListEntry::id);
    if (found != ratings.end()) work.stars = rating::starsOf(ratings, found - ratings.begin());
    return work;
  }

  std::map<std::string, Work> read(std::vector<tRecordRec> records) const {
    constexpr std::array kFields{record_field_uid::kRecordName, record_field_uid::kRating, record_field_uid::kCaption};
    std::map<std::string, Work> found;
    while (!records.empty()) {
      auto items = data().GetItems(records, kFields);
      if (items.empty()) items.push_back({records.front(), data().GetAssetTag(records.front(), kFields)});
      records.erase(records.begin(), records.begin() + std::ssize(items));
      for (const tInfoItemRec& item : items) {
        // Somebody may just have deleted it.
        const auto values = item.tag.as<IAssetInformation>();
        if (values) found[textOf(values, record_field_uid::kRecordName).toUtf8()] = workOn(values);
      }
    }
    return found;
  }

  /// Those to which somebody has done something.
  std::map<std::string, Work> readAllWorked() const {
    view().FindRecords();
    auto all = read(data().GetRecordsAt(0, data().CountRecords()));
    std::erase_if(all, [](const auto& record) { return record.second == Work(); });
    return all;
  }

  std::set<std::string> files;
  std::optional<SlowLine> line;
  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
};

TEST_P(People, RateThePicturesThatTheySeeWhileOthersCatalog) {
  const std::string slowAddress = configureFreePort().toUtf8();
  configurePortOf(address_);
  line.emplace(portOf(slowAddress), port(), std::chrono::milliseconds(GetParam()));
  open(slowAddress);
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

/// A colleague who deletes all records whose names begin with "d", one after the other.
const ProcessStep kTidyUp("tidyUp", [](const StepArguments& arguments) {
  struct Connection : ServedCollection {
    using ServedCollection::connect;
  };
  const records_testing::StartedModel model;
  CRefPtr<CServer> server;
  const auto collection = Connection::connect(CXString(arguments[0]), &server);
  std::vector<tRecordRec> records;
  require(collection->getFoundRecords(&records));
  for (const tRecordRec& record : records) {
    CInterfacePtr<IAssetTag> tag;
    require(SUCCEEDED(collection->peekIAssetTagSuperCollection()->getAssetTag(record.catalogID, record.recordID,
                                                                              nullptr, tag.out())));
    CXString name;
    duGetRecordName(tag, &name);
    if (!name.startsWith(u"d")) continue;
    CSelectionHelper helper(collection.get(), nullptr, false, nullptr);
    helper.SetExternalWorkingList({record});
    EXPECT_TRUE(helper.DeleteSelectedAssetTags(false));
  }
});

TEST_P(People, DoWhatTheyMeanWhileOthersCatalogAndDelete) {
  std::minstd_rand random(1);
  const auto pick = [&](int32_t end) { return static_cast<int32_t>(random() % end); };
  const std::string slowAddress = configureFreePort().toUtf8();
  configurePortOf(address_);
  line.emplace(portOf(slowAddress), port(), std::chrono::milliseconds(GetParam()));
  open(slowAddress);
  std::map<std::string, Work> expected;
  Program first({CATALOG_DRIVER, "add", served("Trip"), folder_ / "more"});
  Program second({CATALOG_DRIVER, "add", served("Trip"), folder_ / "others"});
  StepProcess third = kTidyUp.start({address_});

  gui::Timer answers([] {
    CUI_Dialog* const dialog = frontDialog();
    if (!dialog || !dialog->GetWindow()->IsVisible()) return;
    for (const tDialogItemRec& item : dialog->GetDescription().items) {
      if (item.type != DialogItemKind::kButton || !item.pane || !item.pane->IsVisible()) continue;
      const std::string label = dialog->GetItemText(item.id).toUtf8();
      if (label == "Delete &Records" || label == "OK") return clickItem(*dialog, item.id);
    }
  });
  answers.start(std::chrono::milliseconds(20));

  std::set<std::string> deleted;
  auto* panel = dynamic_cast<CInfoSubView*>(window->FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
  ASSERT_TRUE(panel);
  CInfoView& info = *panel->GetInfoView();
  view().FocusRecords();
  for (int step = 0; step < 4 * kSteps; ++step) {
    if (pick(8) == 0) line->standStillFor(std::chrono::milliseconds(pick(1000)));
    std::string meant;
    if (pick(2) == 0) {
      pressKey(std::array{"Right", "Left", "Down", "Up"}[pick(4)]);
      program.handleEvents();
    } else {
      const int32_t row = list().GetFirstVisItem() + pick(12);
      ZT_Rect place;
      if (!list().GetItemRect(row, place)) continue;
      meant = list().GetSpokenText(row).toUtf8();
      const gui::Point point{place.left() + 20, place.top() + 10};
      dragMouse(*list().GetPlatformWindow(), point, point);
      program.handleEvents();
    }
    const auto selected = read(data().GetSelectedRecords());
    if (selected.size() != 1) continue;
    const std::string name = selected.begin()->first;
    EXPECT_TRUE(meant.empty() || meant.find(name) != std::string::npos) << meant << " was clicked, and not " << name;
    const bool mayGo = name.starts_with('d');
    switch (pick(3)) {
      case 0:
        if (!mayGo) expected[name].stars = 1 + step % 5;
        window->DoMenuCommand(kCmd_RatingFirst + 1 + step % 5);
        break;
      case 1:
        deleted.insert(name);
        expected.erase(name);
        window->DoMenuCommand(kCmd_Clear);
        break;
      default:
        if (mayGo) break;
        if (!program.runUntil([&] { return info.GetShownItems().ids() == data().GetSelectedRecords(); })) break;
        if (!program.runUntil([&] { return !info.GetContents().IsLoading(); })) break;
        window->GetPlatformWindow()->activateWindow();
        program.handleEvents();
        info.GetContents().FocusRow(*info.GetContents().FindRow(record_field_uid::kCaption));
        pressKey("Ctrl+A");
        typeText(CXString::fromNumber(step));
        program.handleEvents();
        window->DoMenuCommand(kCmd_SaveChanges);
        expected[name].caption = std::to_string(step);
        view().FocusRecords();
    }
    program.handleEvents();
  }
  EXPECT_EQ(first.waitForEnd(), 0);
  EXPECT_EQ(second.waitForEnd(), 0);
  EXPECT_TRUE(third.wait());
  EXPECT_EQ(readAllWorked(), expected);
  std::set<std::string> missing = files;
  for (const auto& [name, work] : read(data().GetRecordsAt(0, data().CountRecords()))) missing.erase(name);
  std::erase_if(missing, [](const std::string& name) { return name.starts_with('d'); });
  std::erase_if(deleted, [](const std::string& name) { return name.starts_with('d'); });
  EXPECT_EQ(missing, deleted);
}

INSTANTIATE_TEST_SUITE_P(OverALineOf, People, testing::Values(0, 50));

}  // namespace
