// window-driver: a collection window with its information panel, in which everyday.py works as a user does. It takes
// commands from standard input, one a line, with tabs between the words:
//
//   open CATALOG...    click PLACE        press KEYS        type TEXT        edit FIELD TEXT
//   choose COMMAND     drag PLACE PLACE   rate STARS        sort FIELD       search WORDS
//   answer BUTTON      drop FILE...       save FILE         close            look
//
// A catalog is a file, or "//HOST:PORT/NAME" for one of a server, with the log-on in the variables CATALOG_USER and
// CATALOG_PASSWORD; in place of catalogs, "open" takes a saved collection. A place is the row of a record, or the name
// of a category. "drop" brings files from a file manager.
//
// Input is queued, so it also arrives while a question is open. As soon as the window rests, each command is answered
// by what is to be seen: the names of the records that are marked and of those that the panel shows, a question with
// its buttons, each record of the list with its values, and each category with the one above it and its records. The
// last line is "done".
#include <cstdio>
#include <iostream>
#include <map>
#include <sstream>
#include <thread>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/shell/commands.h"
#include "framework/commander/commands.h"
#include "model/files/collection_file.h"
#include "model/server/server.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "platform/gui/application.h"
#include "tests/served/client_program.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using Words = std::vector<std::string>;

const std::map<std::string, GUID> kFields{{"Name", kRecordName}, {"Caption", kCaption}, {"Notes", kDescription}};
const std::map<std::string, int32_t> kCommands{
    {"Save", kCmd_SaveChanges},
    {"Select All", kCmd_SelectAll},
    {"Delete", kCmd_Clear},
    {"Show All", kCmd_ShowAllRecords},
    {"Ascending", kCmd_SortAscending},
    {"Descending", kCmd_SortDescending},
    {"Remove", kCmd_RemoveFromCollection},
    {"Categories", kCmd_ToggleCategoryPane},
    {"New Category", kCmd_NewCategory},
    {"New Related Category", kCmd_DuplicateCategories},
    {"Rename Category", kCmd_RenameCategory},
    {"Delete Categories", kCmd_DeleteCategories},
};

class User {
 public:
  User() = default;
  User(const User&) = delete;
  User& operator=(const User&) = delete;
  ~User() { leave(); }

  /// One step of the event loop.
  void wait() {
    if (!catalogs_.empty()) {
      leave();
      open(std::exchange(catalogs_, {}));
      look();
    }
    if (desk_) {
      desk_->application.HandleNextEvent(true);
    } else {
      gui::processEvents(true);
    }
  }

  /// From the event loop, those of open questions included.
  void act(const Words& words) {
    const std::string argument = words.size() > 1 ? words[1] : "";
    if (words[0] == "open") {
      catalogs_.assign(words.begin() + 1, words.end());
      return;
    }
    // No window manager gives the keyboard back after a question.
    if (!frontDialog()) thenRun([this] { desk_->window->GetPlatformWindow()->activateWindow(); });
    if (words[0] == "click") clickPlace(argument);
    if (words[0] == "drag") drag(argument, words.at(2));
    if (words[0] == "drop") desk_->window->DropFiles({words.begin() + 1, words.end()});
    if (words[0] == "save") thenRun([=, this] { desk_->window->SaveCollectionAs(argument); });
    if (words[0] == "close") clickCloseBox(*desk_->window->GetShell());
    if (words[0] == "press") pressKey(argument);
    if (words[0] == "type") typeText(CXString(argument));
    if (words[0] == "answer") clickButton(argument);
    if (words[0] == "edit") {
      thenRun([=, this] { contents().FocusRow(*contents().FindRow(kFields.at(argument))); });
      pressKey("Ctrl+A");
      typeText(CXString(words.at(2)));
    }
    if (words[0] == "choose") thenRun([=, this] { desk_->window->DoMenuCommand(kCommands.at(argument)); });
    if (words[0] == "rate")
      thenRun([=, this] { desk_->window->DoMenuCommand(kCmd_RatingFirst + std::stoi(argument)); });
    if (words[0] == "sort") thenRun([=, this] { view().SortByField(kFields.at(argument)); });
    if (words[0] == "search") thenRun([=, this] { view().QuickSearch(argument); });
    // Behind the input.
    thenRun([this] { look(); });
  }

 private:
  static constexpr std::chrono::milliseconds kPause{60};
  /// The panel goes on showing what has unsaved edits, so it isn't waited for any longer.
  static constexpr int kMostPauses = 10;

  CRecordView& view() const { return *desk_->window->GetCurrentRecordView(); }
  CInfoContents& contents() const { return desk_->contents(); }

  void open(const Words& catalogs) {
    desk_.emplace();
    CRefPtr<CMultiCatalogCollection> collection;
    if (catalogs[0].ends_with(".kfe")) {
      CCollectionSpec spec;
      require(CCollectionFileMCC::LoadUnicode(catalogs[0], &spec, collection.out(), nullptr));
      desk_->open(collection, catalogs[0], &spec);
    } else if (catalogs[0].starts_with("//")) {
      const size_t end = catalogs[0].rfind('/');
      require(CServer::connectToServer(catalogs[0].substr(2, end - 2), std::getenv("CATALOG_USER"),
                                       std::getenv("CATALOG_PASSWORD"), nullptr, server_.out()) &&
              server_->newMultiCatalogCollection(collection.out()));
      CRefPtr<CServerCatalogs> listed;
      CRefPtr<CServerCatalog> catalog;
      int32_t id = 0;
      require(server_->getServerCatalogs(listed.out()) &&
              listed->getServerCatalog(catalogs[0].substr(end + 1), catalog.out()) && catalog->getID(&id));
      CListOf<int32_t> ids;
      ids.append(id);
      require(collection->addRemoteDatabases(ids));
      desk_->open(collection);
    } else {
      desk_->openFiles(catalogs);
    }
    window_ = desk_->window->GetWeakPointer();
  }
  void leave() {
    desk_.reset();
    if (server_) server_->reset();
    server_ = nullptr;
  }

  struct Place {
    gui::Widget* widget;
    gui::Point point;
    bool isMarked;
    IDataObject* data;  ///< What a drag from there carries.
    CDropTarget* target;
  };

  CTreeView* tree() const {
    CCategoryView* const pane = desk_->window->GetCategoryView();
    return pane ? pane->GetCurrentTree() : nullptr;
  }
  std::vector<CategoryRow> categories() const {
    std::vector<CategoryRow> rows;
    if (!tree()) return rows;
    // It would end the renaming of a category.
    if (!tree()->IsEditing()) tree()->ChangeExpansion([](CategoryOutline& outline) { outline.ExpandAll(); });
    tree()->GetOutline().EnumerateRows(0, INT32_MAX, [&](const CategoryRow& row) {
      rows.push_back(row);
      return true;
    });
    return rows;
  }

  std::optional<Place> find(const std::string& name) const {
    if (!std::isdigit(name[0])) {
      for (const CategoryRow& row : categories()) {
        if (row.name == CXString(name)) {
          return Place{tree()->GetPlatformWindow(), tree()->GetTextRect(row).GetLeftTop() + ZT_Point(6, 6),
                       tree()->GetOutline().selection().contains(row.key), tree()->GetIDataObject(),
                       tree()->GetDropTarget()};
        }
      }
      return std::nullopt;
    }
    CRecordListView& list = *view().GetRecordList();
    const int32_t row = std::stoi(name);
    ZT_Rect place;
    if (!list.GetItemRect(row, place)) return std::nullopt;
    return Place{list.GetPlatformWindow(),
                 {place.left() + 20, place.top() + 10},
                 list.IsSelected(row),
                 list.GetIDataObject(),
                 list.GetDropTarget()};
  }
  void clickPlace(const std::string& name) const {
    const auto place = find(name);
    if (place) dragMouse(*place->widget, place->point, place->point);
  }
  /// Takes along what is marked. Qt's offscreen platform carries nothing from widget to widget, so the target is told.
  void drag(const std::string& from, const std::string& to) const {
    const auto start = find(from);
    if (start && !start->isMarked) clickPlace(from);
    thenRun([=, this] {
      const auto end = find(to);
      if (!start || !end) return;
      const auto& data = dynamic_cast<const gui::DataSource&>(*start->data);
      const gui::DragState state{end->widget->toScreen(end->point), 0, gui::kDropCopy | gui::kDropMove};
      end->target->dragEnter(data, state);
      end->target->drop(data, state);
    });
  }

  static void forEachButton(CUI_Dialog& dialog, const std::function<void(const tDialogItemRec&, std::string)>& visit) {
    for (const tDialogItemRec& item : dialog.GetDescription().items) {
      if (item.type == DialogItemKind::kButton && item.pane && item.pane->IsVisible()) {
        std::string label = dialog.GetItemText(item.id).toUtf8();
        std::erase(label, '&');
        visit(item, label);
      }
    }
  }

  static void clickButton(const std::string& text) {
    if (CUI_Dialog* const dialog = frontDialog()) {
      forEachButton(*dialog, [&](const tDialogItemRec& item, const std::string& label) {
        if (label == text) clickItem(*dialog, item.id);
      });
    }
  }

  static std::string question() {
    CUI_Dialog* const dialog = frontDialog();
    if (!dialog) return {};
    std::string text = "asked";
    for (const tDialogItemRec& item : dialog->GetDescription().items) {
      if (item.type == DialogItemKind::kStatic) text += '\t' + dialog->GetItemText(item.id).toUtf8();
    }
    std::ranges::replace_if(
        text, [](char character) { return character == '\n' || character == '\r'; }, ' ');
    text += "\nbuttons";
    forEachButton(*dialog, [&](const tDialogItemRec&, const std::string& label) { text += '\t' + label; });
    return text + '\n';
  }

  std::string namesOf(const std::vector<tRecordRec>& records) const {
    ShownItems items(contents().GetCollectionData(), LayoutKind::kRecords);
    items.assign(records);
    std::string names;
    for (const tRecordRec& record : records) {
      const auto item = items.fetch(record);
      names += '\t' + (item ? item->name().toUtf8() : "");
    }
    return names;
  }

  /// Answers once nothing changes any more.
  void look() {
    pauses_ = 0;
    seen_.clear();
    rest_.startOnce(kPause);
  }
  void lookAgain() {
    if (window_.expired()) {
      std::puts("closed\ndone");
      std::fflush(stdout);
      return;
    }
    if (desk_->window->IsCataloging()) return look();
    const auto marked = CInfoView::SelectionOf(*desk_->window, LayoutKind::kRecords);
    const auto& shown = desk_->view().GetShownItems().ids();
    const std::string asked = question();
    const std::string before =
        std::exchange(seen_, "marked" + namesOf(marked) + "\nshown" + namesOf(shown) + '\n' + asked);
    const bool follows = marked == shown && !contents().IsLoading();
    if (contents().IsBeingTyped()) pauses_ = 0;
    if (seen_ != before || (!follows && asked.empty() && ++pauses_ < kMostPauses)) {
      rest_.startOnce(kPause);
      return;
    }
    std::fputs(seen_.c_str(), stdout);
    printRecords();
    printCategories();
    std::puts("done");
    std::fflush(stdout);
  }

  void printRecords() const {
    const CCollectionData& data = contents().GetCollectionData();
    const auto ratings = data.GetValueList(kRating);
    ShownItems items(data, LayoutKind::kRecords);
    items.assign(data.GetRecordsAt(0, data.CountRecords()));
    for (const tRecordRec& record : items.ids()) {
      const auto item = items.fetch(record);
      if (!item) continue;
      std::string line = "record\t" + item->name().toUtf8();
      for (const GUID& field : {kCaption, kDescription}) {
        const auto value = item->read(field, BaseType::kString);
        line += '\t' + (value ? std::get<CXString>(*value).toUtf8() : "");
      }
      std::ranges::replace(line, '\r', ' ');
      const auto rating = item->read(kRating, BaseType::kStringList);
      const auto ids = rating ? std::get<StringListValue>(*rating) : StringListValue();
      const auto entry = std::ranges::find(ratings, ids.empty() ? 0 : ids.front(), &tValueListEntry::id);
      const int32_t stars = entry == ratings.end() ? 0 : rating::starsOf(ratings, entry - ratings.begin());
      std::printf("%s\t%d\n", line.c_str(), stars);
    }
  }

  void printCategories() const {
    const CCollectionData& data = contents().GetCollectionData();
    const auto rows = categories();
    if (rows.empty()) return;
    std::map<CategoryKey, std::string> members;
    for (const tRecordRec& record : data.GetRecordsAt(0, data.CountRecords())) {
      const auto tag = data.GetAssetTag(record);
      const auto assigned = tag.as<IAssetTagCategories>();
      int32_t count = 0;
      if (assigned) assigned->countCategories(&count);
      for (int32_t index = 0, id = 0; index < count && SUCCEEDED(assigned->getCategoryID(index, &id)); ++index) {
        members[{id, record.catalogID}] += namesOf({record});
      }
    }
    for (const CategoryRow& row : rows) {
      const auto above = std::ranges::find(rows, CategoryKey{row.parentID, row.key.catalogID}, &CategoryRow::key);
      std::printf("category\t%s\t%s%s\n", row.name.toUtf8().c_str(),
                  row.isRoot() || above == rows.end() ? "" : above->name.toUtf8().c_str(), members[row.key].c_str());
    }
  }

  CRefPtr<CServer> server_;
  std::optional<InfoDesk> desk_;
  std::weak_ptr<ZT_Window> window_;
  Words catalogs_;
  std::string seen_;
  int pauses_ = 0;
  gui::Timer rest_{[this] { lookAgain(); }};
};

Words wordsIn(const std::string& line) {
  Words words;
  std::istringstream text(line);
  for (std::string word; std::getline(text, word, '\t');) words.push_back(word);
  return words;
}

void workUntilInputEnds() {
  User user;
  bool ended = false;
  const std::jthread reader([&] {
    for (std::string line; std::getline(std::cin, line);)
      gui::post([&user, words = wordsIn(line)] { user.act(words); });
    gui::post([&] { ended = true; });
  });
  while (!ended) user.wait();
}

}  // namespace

int main() {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  becomeClientProgram();
  const records_testing::StartedModel model;
  gui::ensureApplication();
  workUntilInputEnds();
  gui::endApplication();  // At exit it would be too late for windows that are left.
}
