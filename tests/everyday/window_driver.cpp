// window-driver: a collection window with its information panel, in which everyday.py works as a user does. It takes
// commands from standard input, one a line, with tabs between the words:
//
//   open CATALOG...    click ROW         press KEYS        type TEXT        edit FIELD TEXT
//   choose COMMAND     rate STARS        sort FIELD        search WORDS     answer BUTTON
//
// Input is queued, so it also arrives while a question is open. As soon as the window rests, each command is answered
// by what is to be seen: the names of the records that are marked and of those that the panel shows, a question with
// its buttons, and each record of the list with its values. The last line is "done".
#include <cstdio>
#include <iostream>
#include <map>
#include <sstream>
#include <thread>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/shell/commands.h"
#include "framework/commander/commands.h"
#include "platform/gui/application.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using Words = std::vector<std::string>;

const std::map<std::string, GUID> kFields{{"Name", kRecordName}, {"Caption", kCaption}, {"Notes", kDescription}};
const std::map<std::string, int32_t> kCommands{
    {"Save", kCmd_SaveChanges},        {"Select All", kCmd_SelectAll},    {"Delete", kCmd_Clear},
    {"Show All", kCmd_ShowAllRecords}, {"Ascending", kCmd_SortAscending}, {"Descending", kCmd_SortDescending},
};

class User {
 public:
  /// One step of the event loop.
  void wait() {
    if (!catalogs_.empty()) {
      desk_.reset();
      desk_.emplace(std::exchange(catalogs_, {}));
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
    if (words[0] == "click") clickRow(std::stoi(argument));
    if (words[0] == "press") pressKey(argument);
    if (words[0] == "type") typeText(CXString(argument));
    if (words[0] == "answer") clickButton(argument);
    if (words[0] == "edit") {
      // No window manager gives the keyboard back after a question.
      thenRun([this] { desk_->window->GetPlatformWindow()->activateWindow(); });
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

  void clickRow(int32_t row) const {
    CRecordListView& list = *view().GetRecordList();
    ZT_Rect place;
    if (list.GetItemRect(row, place)) {
      const gui::Point point{place.left() + 20, place.top() + 10};
      dragMouse(*list.GetPlatformWindow(), point, point);
    }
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
    std::ranges::replace(text, '\n', ' ');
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

  std::optional<InfoDesk> desk_;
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

}  // namespace

int main() {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  startTestRuntime();
  const records_testing::StartedModel model;
  gui::ensureApplication();
  User user;
  bool ended = false;
  const std::jthread reader([&] {
    for (std::string line; std::getline(std::cin, line);)
      gui::post([&user, words = wordsIn(line)] { user.act(words); });
    gui::post([&] { ended = true; });
  });
  while (!ended) user.wait();
}
