// A window that waits for its server, which has gone without a word, and work in another one meanwhile.
#include <filesystem>

#include "apps/folionix/find/find_window.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error_state.h"
#include "framework/menus/menu_enabler.h"
#include "framework/text/text_field.h"
#include "framework/windows/mdi_main_window.h"
#include "model/catalog/catalog.h"
#include "platform/gui/idle_timer.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/text_widget.h"
#include "platform/gui/typing_guard.h"
#include "services/classes_error.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

// The tests share one course: serve a catalog, open a window on it, kill the server or change its
// password, and wait until the window is cut off. After that most of them start the server again
// on the same folder and handle events until the window is back. SIGKILL leaves the server no
// chance to say goodbye, so the client has to notice the loss by itself.
class WaitingWindow : public ServedCollection {
 protected:
  // The server program is run a second time on the same folder and reads the password as a line
  // from its input. The method waits for its end, so the new password is in force when it returns.
  void setPassword(const std::string& password) const {
    Program setting({CATALOG_SERVER, "--folder", serverFolder_, "--set-password"}, password + '\n');
    EXPECT_EQ(setting.waitForEnd(), 0);
  }

  /// Serves "Team".
  void startWithCatalog() {
    folder_.write("plans/team.txt", "everybody's");
    makeCatalog("Team", "plans");
    ASSERT_NO_FATAL_FAILURE(start());
  }

  /// "Own.kcf" has the same records, and needs no server.
  void startBesideOwnCatalog() {
    ASSERT_NO_FATAL_FAILURE(startWithCatalog());
    run({"add", folder_ / "Own.kcf", folder_ / "plans"});
  }

  // The caller gets the connection in `server` and resets it only after the window has gone.
  CCollectionWindow* openServed(CApplication& application, CRefPtr<CServer>* server) const {
    auto* const window = new CCollectionWindow(&application);
    records_testing::require(window->OpenCollection(connect(address_, server), nullptr));
    return window;
  }
};

/// Of a user who tries again, enters the new password, and closes only what is missing.
class Answers {
 public:
  // Given to setPassword() by the tests and typed into the dialog here, so the two have to agree.
  static constexpr char kNewPassword[] = "next";
  int passwords = 0;

 private:
  static constexpr int32_t kPasswordField = 10;

  // Each WhenDialogShows is made anew for the next dialog, and that happens before a button is
  // clicked, because the click may bring up another one. The handler that is running right now
  // moves to former_: destroying it here would destroy the function that is being executed.
  void answer(CUI_Dialog& dialog) {
    former_ = std::move(next_);
    next_ = std::make_unique<WhenDialogShows>([this](CUI_Dialog& shown) { answer(shown); });
    // The outer loop runs over the captions, so their order is their rank. A dialog that has both
    // "Close Missing" and "Try Again" gets the first one clicked. Only the start of a caption is
    // compared, so it may go on after these words.
    for (const char16_t* wanted : {u"Close Missing", u"Try Again", u"&Copy"}) {
      for (const tDialogItemRec& item : dialog.GetDescription().items) {
        const bool isMeant = item.type == DialogItemKind::kButton && dialog.GetItemText(item.id).startsWith(wanted);
        if (isMeant) return clickItem(dialog, item.id);
      }
    }
    // A dialog with none of these buttons is taken for the question for the password. Tests read
    // this count to see how often the user was asked.
    ++passwords;
    dialog.SetItemText(kPasswordField, kNewPassword);
    clickItem(dialog, kDialogOK);
  }

  std::unique_ptr<WhenDialogShows> former_;
  // The function holds `this`, so the object has to stay where it was made.
  std::unique_ptr<WhenDialogShows> next_ =
      std::make_unique<WhenDialogShows>([this](CUI_Dialog& shown) { answer(shown); });
};

/// Which of the commands that write what a window shows are offered.
std::vector<int32_t> offeredBy(CCollectionWindow& window) {
  // Only enabling is noted. A command that the window disables, or does not answer for, is simply
  // absent from the list.
  struct Enabler final : ZT_M_MenuEnabler {
    void EnableMenuCommand(int32_t command) override { enabled.push_back(command); }
    void DisableMenuCommand(int32_t /*command*/) override {}
    void SetItemMark(int32_t /*command*/, int16_t /*mark*/, bool /*on*/) override {}
    void GetItemText(int32_t /*command*/, std::string& /*text*/) override {}
    void SetItemText(int32_t /*command*/, const std::string& /*text*/) override {}
    void SetItemText_Unicode(int32_t /*command*/, const CXString& /*text*/) override {}
    std::vector<int32_t> enabled;
  } enabler;
  // Three commands are asked for, so a result of three means that everything is offered and an
  // empty one that nothing is.
  for (const int32_t command : {kCmd_SaveCollection, kCmd_ExportFoundRecords, kCmd_ExportAllCategories}) {
    window.UpdateMenuStatus(command, &enabler);
  }
  return enabler.enabled;
}

// A whole program for a test. The members are made in the order of their declaration: first the
// platform setting, then the model and the startup, and last the application that needs them. The
// constructor's body then gives the application its frame window.
struct Desktop {
  Desktop() {
    ZT_M_Commander::SwitchTarget(&application);
    application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {1400, 1000}, "Test"));
  }

  // The window is destroyed some time after DoClose(), while events are handled. The weak pointer
  // tells when, and the plain pointer must not be used after that.
  void close(CCollectionWindow* window) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    while (!alive.expired()) application.HandleNextEvent(true);
  }

  /// Into the captions of all its records.
  CInfoContents& typeInto(CCollectionWindow& window) {
    // The selection fills the info panel, which loads its items while events are handled. The loop
    // below waits for that, since the caption row could not be relied on before.
    window.BringToFront();
    window.DoMenuCommand(kCmd_SelectAll);
    const auto* panel = dynamic_cast<CInfoSubView*>(window.FindMiniView(CInfoSubView::ViewID(LayoutKind::kRecords)));
    CInfoContents& contents = panel->GetInfoView()->GetContents();
    while (contents.GetShownItems().size() == 0 || contents.IsLoading()) application.HandleNextEvent(true);
    // Keys go to the active window, so it is activated and the events settle before the row gets
    // the focus and the text is typed.
    window.GetPlatformWindow()->activateWindow();
    settleEvents();
    contents.FocusRow(*contents.FindRow(record_field_uid::kCaption));
    typeText(u"typed");
    settleEvents();
    // The text stays unsaved on return, which is what the callers need. The reference they get
    // belongs to the window and ends with it.
    EXPECT_TRUE(contents.IsModified());
    return contents;
  }

  // The last argument, 0, keeps a platform that the caller has already chosen. It has to be set
  // before the application is made.
  const int offscreen = setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const ZT_Startup startup{nullptr, u"", gui::WindowState::kNormal, true};
  CApplication application{{}, nullptr};
};

TEST_F(WaitingWindow, KeepsNoErrorsOfOthersFromTheUser) {
  ASSERT_NO_FATAL_FAILURE(startBesideOwnCatalog());
  Desktop desktop;
  CApplication& application = desktop.application;
  CCollectionWindow* const own = application.OpenLocalCatalog(folder_ / "Own.kcf");
  CRefPtr<CServer> server;
  CCollectionWindow* const served = openServed(application, &server);
  ASSERT_TRUE(own);

  const auto fullDisk = static_cast<int32_t>(Error::kDiskFull);
  // The wait below only sleeps and handles no events, so being cut off has to show without the
  // help of the event loop.
  server_->signal(SIGKILL);
  while (!served->IsCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  // The same error is asked about twice, and only the window in front differs: it is held back
  // over the waiting window and shown over the local one.
  served->BringToFront();
  EXPECT_FALSE(application.WantsErrorShown(fullDisk));
  own->BringToFront();
  EXPECT_TRUE(application.WantsErrorShown(fullDisk));
  // The error of a collection that is not open stays hidden even when the window in front does not
  // wait.
  EXPECT_FALSE(application.WantsErrorShown(static_cast<int32_t>(ClassesError::kCollectionNotOpen)));

  // Whoever looks for its catalogs all the time leaves no error that would hide the next one.
  const ErrorKeeper keeper;
  // Whatever is pending is dropped first, so that the code read below could come only from
  // GetCatalogAt().
  uerIgnoreError();
  EXPECT_FALSE(served->GetCatalogAt(0));
  EXPECT_EQ(pendingErrorCode(), 0);

  // The served window is closed while its server is still gone, so closing must not depend on an
  // answer.
  for (CCollectionWindow* window : {served, own}) desktop.close(window);
  server->reset();
}

TEST_F(WaitingWindow, SavesNothingMeanwhileWithoutAWord) {
  ASSERT_NO_FATAL_FAILURE(startWithCatalog());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const window = openServed(desktop.application, &server);
  CFindWindow* const find = window->ShowFindWindow(LayoutKind::kRecords);
  find->SetComplexView(true);
  find->GetComplexField().SetText_Unicode("Rating = 5");
  // All three commands are offered now. Without this the empty list further down would prove
  // nothing.
  EXPECT_EQ(offeredBy(*window).size(), 3u);

  server_->signal(SIGKILL);
  server_->waitForEnd();
  while (!window->IsCutOff()) desktop.application.HandleNextEvent(true);
  EXPECT_TRUE(offeredBy(*window).empty());
  {
    // This handler lives for the one call only, so that later dialogs go to the handler of the
    // notice instead.
    const WhenDialogShows save([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
    find->SaveQuery();
  }
  ASSERT_NO_FATAL_FAILURE(start());
  bool isTold = false;
  // Set up before the window can come back, because the notice may appear during any pass of the
  // loop below.
  const WhenDialogShows notice([&](CUI_Dialog& dialog) {
    isTold = true;
    clickItem(dialog, kDialogOK);
  });
  while (window->IsCutOff()) {
    desktop.application.HandleNextEvent(false);
    desktop.application.OnIdle();
  }
  // The loop stops as soon as the window is back, perhaps before the notice has been shown. One
  // more idle call gives it the occasion.
  desktop.application.OnIdle();
  EXPECT_TRUE(isTold);
  EXPECT_EQ(offeredBy(*window).size(), 3u);
  desktop.close(window);
  server->reset();
}

// "Plans" has two records and "Photos" one. One window shows both catalogs; the other shows a
// single one over its own connection and holds text that nobody has saved.
TEST_F(WaitingWindow, GoesOnWithoutACatalogThatItsServerHasNoMore) {
  folder_.write("plans/team.txt", "everybody's");
  folder_.write("plans/budget.txt", "everybody's");
  makeCatalog("Plans", "plans");
  folder_.write("photos/team.txt", "everybody's");
  makeCatalog("Photos", "photos");
  ASSERT_NO_FATAL_FAILURE(start());
  Desktop desktop;
  CRefPtr<CServer> server;
  const auto shown = connect(address_, &server);
  int32_t second = 0;
  // Positions count from zero, so this is the second catalog; connect() has already opened one.
  ASSERT_TRUE(server->getIndDatabaseInfo(1, &second, nullptr, nullptr, nullptr, nullptr) &&
              shown->addRemoteDatabase(second, nullptr));
  auto* const window = new CCollectionWindow(&desktop.application);
  ASSERT_TRUE(window->OpenCollection(shown, nullptr));
  const CCollectionData& records = *window->GetCurrentRecordView()->GetCollectionData();
  // Two records of "Plans" and one of "Photos". The reference is kept on purpose: the same object
  // must show the new state after the server is back.
  EXPECT_EQ(records.CountRecords(), 3);
  CRefPtr<CServer> other;
  auto* const plans = new CCollectionWindow(&desktop.application);
  ASSERT_TRUE(plans->OpenCollection(connect(address_, &other), nullptr));
  desktop.typeInto(*plans);

  server_->signal(SIGKILL);
  server_->waitForEnd();
  // The file is moved only after the server has ended, and before it starts again, so the new
  // server does not find "Plans".
  std::filesystem::rename(file("Plans"), file("Plans") + ".away");
  setPassword(Answers::kNewPassword);
  ASSERT_NO_FATAL_FAILURE(start());
  const Answers user;
  // The loops below only handle events. The timer brings in the idle work, also while a dialog
  // runs its own loop.
  gui::Timer idle([&] { desktop.application.OnIdle(); });
  idle.start(std::chrono::milliseconds(100));
  const auto alive = window->GetWeakPointer();
  // The weak pointer is asked first, since the other conditions use the window. The wait is over
  // when the window is back and no longer counts two catalogs.
  while (!alive.expired() && (window->IsCutOff() || window->CountCatalogs() == 2)) {
    desktop.application.HandleNextEvent(true);
  }
  ASSERT_FALSE(alive.expired());
  EXPECT_EQ(window->GetCollectionTitle(), "Photos");
  // Three records less the two of "Plans". The window was not closed, only the missing catalog
  // was.
  EXPECT_EQ(records.CountRecords(), 1);
  // What was typed in a window that closes can be copied.
  while (gui::clipboardText() != u"typed") desktop.application.HandleNextEvent(true);
  desktop.close(window);
  // Only the first window was closed here by hand. The other one lost its only catalog and closes
  // by itself.
  for (const auto& connection : {server, other}) connection->reset();
}

TEST_F(WaitingWindow, GoesOnWithWhatTheLiveFilterNarrowed) {
  for (const char* name : {"Rome beach", "Rome market", "Oslo beach", "Oslo market"}) {
    folder_.write("photos/" + std::string(name) + ".txt", "a day there");
  }
  makeCatalog("Photos", "photos");
  ASSERT_NO_FATAL_FAILURE(start());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const window = openServed(desktop.application, &server);
  CRecordView& view = *window->GetCurrentRecordView();
  // The search finds "Rome beach" and "Rome market", and the filter leaves the first of them. Both
  // steps have to outlast the loss of the server.
  ASSERT_TRUE(view.QuickSearch("Rome") && view.ApplyLiveFilter("beach"));
  gui::Timer idle([&] { desktop.application.OnIdle(); });
  idle.start(std::chrono::milliseconds(100));
  // A window notes what it shows once nothing has changed for a moment.
  const auto noted = std::chrono::steady_clock::now() + std::chrono::milliseconds(600);
  while (std::chrono::steady_clock::now() < noted) desktop.application.HandleNextEvent(true);
  const CCollectionData& records = *view.GetCollectionData();
  EXPECT_EQ(records.CountRecords(), 1);

  server_->signal(SIGKILL);
  server_->waitForEnd();
  while (!window->IsCutOff()) desktop.application.HandleNextEvent(true);
  ASSERT_NO_FATAL_FAILURE(start());
  while (window->IsCutOff()) desktop.application.HandleNextEvent(true);
  // Again one record, so the filter is in force after the return. Clearing it must give two: four
  // would mean that the search for "Rome" had been lost.
  EXPECT_EQ(records.CountRecords(), 1);
  ASSERT_TRUE(view.ClearLiveFilter());
  EXPECT_EQ(records.CountRecords(), 2);
  // Whoever deletes them all is told of one that a colleague has taken out.
  const std::vector found{*records.GetRecordAt(0), *records.GetRecordAt(1)};
  // Nothing has changed yet, so both records are still found. `found` holds copies, which stay as
  // they are when the window's own list changes.
  EXPECT_THAT(window->GetCollection()->noLongerFound(found), testing::IsEmpty());
  CInterfacePtr<IAssetTag> first;
  ASSERT_OK(records.GetSuperCollection()->getAssetTag(found[0].catalogID, found[0].recordID, nullptr, first.out()));
  // With the new name the record no longer matches "Rome", though it still exists. That is enough
  // for it to be reported, and the other one must not be.
  first.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"Paris");
  ASSERT_OK(first->saveRecord());
  EXPECT_THAT(window->GetCollection()->noLongerFound(found), testing::ElementsAre(found[0]));
  desktop.close(window);
  server->reset();
}

TEST_F(WaitingWindow, AsksOnceForANewPasswordAlsoForOthersWithConnectionsOfTheirOwn) {
  ASSERT_NO_FATAL_FAILURE(startWithCatalog());
  Desktop desktop;
  CRefPtr<CServer> servers[2];
  std::vector<CCollectionWindow*> windows;
  for (auto& server : servers) {
    windows.push_back(new CCollectionWindow(&desktop.application));
    ASSERT_TRUE(windows.back()->OpenCollection(connect(address_, &server), nullptr));
  }
  // The server still runs here. That the password has changed is what cuts the windows off.
  setPassword(Answers::kNewPassword);
  // Both windows have to be waiting before anybody answers, and no events are handled meanwhile.
  // Otherwise one could be back before the other had asked.
  while (!std::ranges::all_of(windows, &CCollectionWindow::IsCutOff)) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  const Answers user;
  gui::Timer idle([&] { desktop.application.OnIdle(); });
  idle.start(std::chrono::milliseconds(100));
  while (std::ranges::any_of(windows, &CCollectionWindow::IsCutOff)) desktop.application.HandleNextEvent(true);
  // One answer serves both windows, although each has a connection of its own.
  EXPECT_EQ(user.passwords, 1);
  std::ranges::for_each(windows, [&](CCollectionWindow* window) { desktop.close(window); });
  for (const auto& server : servers) server->reset();
}

TEST_F(WaitingWindow, TakesTheRestOfASentenceAtOnceAndWhatIsBehindItLater) {
  ASSERT_NO_FATAL_FAILURE(startWithCatalog());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const window = openServed(desktop.application, &server);
  desktop.application.BuildMenus();
  CInfoContents& contents = desktop.typeInto(*window);
  const CInfoItem& caption = *contents.FindRow(record_field_uid::kCaption);
  server_->signal(SIGKILL);
  server_->waitForEnd();
  while (!window->IsCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  // The number of passes is fixed because there is no event to wait for: the server stays away,
  // and the test wants to see the state in between.
  const auto handleInput = [&] {
    for (int event = 0; event < 50; ++event) desktop.application.HandleNextEvent(false);
  };
  // The program has noticed it before the next word comes.
  desktop.application.OnIdle();
  // Traced through: "typed" becomes "typed in sprang", the deleted word leaves "typed in ", and
  // "spring" follows. Ctrl+S changes no text. The click puts the cursor near the start, Ctrl+End
  // takes it back, and ", too" goes to the end.
  typeText(u" in sprang");
  pressKey("Ctrl+Backspace");
  typeText(u"spring");
  pressKey("Ctrl+S");
  click(*caption.GetEditor()->GetPlatformWindow(), {5, 5});
  pressKey("Ctrl+End");
  typeText(u", too");
  handleInput();
  // Everything up to here was taken at once, the save and the click within the text included.
  // Nothing is left waiting.
  EXPECT_FALSE(gui::isInputKept());
  EXPECT_EQ(caption.PrintText(), u"typed in spring, too");
  // This key leads out of the text, so it has to be kept until the server answers.
  pressKey("Ctrl+PgDown");
  handleInput();
  EXPECT_TRUE(gui::isInputKept());

  ASSERT_NO_FATAL_FAILURE(start());
  // Ctrl+S could not save without a server, so the text still counts as modified. Once the window
  // is back it must be saved with no further key from the user.
  EXPECT_TRUE(contents.IsModified());
  while (window->IsCutOff()) {
    desktop.application.HandleNextEvent(false);
    desktop.application.OnIdle();
  }
  EXPECT_FALSE(contents.IsModified()) << "nobody has saved it";
  desktop.close(window);
  server->reset();
}

TEST_F(WaitingWindow, TakesNothingIntoATextThatTheUserHasLeftInVain) {
  ASSERT_NO_FATAL_FAILURE(startWithCatalog());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const window = openServed(desktop.application, &server);
  CInfoContents& contents = desktop.typeInto(*window);
  // The row is looked up at each call, as the panel may have been filled anew since the last one.
  const auto clickCaption = [&] {
    click(*contents.FindRow(record_field_uid::kCaption)->GetEditor()->GetPlatformWindow(), {5, 5});
  };
  // Two ways to leave the text: a command to the info view, and a click into the record list.
  // Either has to wait for the server, and so must everything that comes after it.
  const std::function<void()> ways[] = {
      [&] { CInfoView::ViewsOf(*window).front()->DoMenuCommand(kCmd_NextItem); },
      [&] {
        click(*window->GetCurrentRecordView()->GetRecordList()->GetPlatformWindow(), {40, 40});
      }};
  for (const auto& leave : ways) {
    // Nobody is in the middle of a sentence.
    while (gui::isTypingText()) desktop.application.HandleNextEvent(true);
    // The server is killed only after typing has ceased. In the middle of a sentence the keys
    // would go into the text at once, which is the case of the test before.
    server_->signal(SIGKILL);
    server_->waitForEnd();
    while (!window->IsCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    desktop.application.OnIdle();
    leave();
    clickCaption();
    typeText(u" for the next");
    settleEvents();
    // The click back and the words after it are behind the attempt to leave, so the caption must
    // not have changed.
    EXPECT_EQ(contents.FindRow(record_field_uid::kCaption)->PrintText(), u"typed");
    ASSERT_NO_FATAL_FAILURE(start());
    // Confirms a dialog that may come up when the kept input is carried out. It lives until the
    // end of this round.
    const WhenDialogShows save([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
    while (window->IsCutOff()) {
      desktop.application.HandleNextEvent(false);
      desktop.application.OnIdle();
    }
    typeText(u" one");
    settleEvents();
  }
  EXPECT_TRUE(contents.GetShownItems().empty()) << "he has clicked another one";
  desktop.close(window);
  server->reset();
}

TEST_F(WaitingWindow, ComesBackWhereItWas) {
  constexpr int32_t kTop = 60;
  // A hundred files, enough to scroll. The names run from 100 to 199, all with three digits, so
  // their order as text is also their order as numbers.
  for (int count = 100; count < 200; ++count) folder_.write("plans/" + std::to_string(count) + ".txt", "everybody's");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const window = openServed(desktop.application, &server);
  CRecordListView& list = *window->GetCurrentRecordView()->GetRecordList();
  const auto first = window->GetCurrentRecordView()->GetCollectionData()->GetRecordAt(0);
  list.SelectRecords({&*first, 1});
  // The info window opens on the first record and is then moved to the next, so its title differs
  // from the one it would have if it were merely opened again.
  CInfoView& view = *CInfoWindow::OpenInfoWindow(*window, LayoutKind::kRecords, {*first})->GetInfoView();
  view.DoMenuCommand(kCmd_NextItem);
  list.VScrollTo(kTop, true);
  // The list is compared with what it reports itself, not with kTop, since it may end up at
  // another item than the one asked for.
  const int32_t top = list.GetFirstVisItem();
  const CXString title = view.BuildTitle();
  int idles = 0;
  gui::Timer idle([&] {
    ++idles;
    desktop.application.OnIdle();
  });
  idle.start(std::chrono::milliseconds(100));
  // A window notes what is selected once nothing has changed for a moment.
  const auto settle = [&] {
    // Waits for seven more ticks of the timer, about 700 milliseconds, so that the idle work has
    // run several times with nothing changing.
    for (const int last = idles + 7; idles < last;) desktop.application.HandleNextEvent(true);
  };
  settle();

  server_->signal(SIGKILL);
  server_->waitForEnd();
  while (!window->IsCutOff()) desktop.application.HandleNextEvent(true);
  // Time passes while the list is empty as well. If the window noted this state over the earlier
  // one, the comparison at the end would fail.
  settle();
  EXPECT_EQ(list.GetItemCount(), 0);
  ASSERT_NO_FATAL_FAILURE(start());
  while (window->IsCutOff()) desktop.application.HandleNextEvent(true);
  settle();
  // Makes sure that the list had been scrolled at all. With 0 the next comparison would also hold
  // for a list that starts from the top.
  EXPECT_GT(top, 0);
  EXPECT_EQ(list.GetFirstVisItem(), top) << "a click that waits would select another record";
  EXPECT_EQ(view.BuildTitle(), title) << "the rest of a sentence would go to the selected one";
  desktop.close(window);
  server->reset();
}

/// The question whether to log on again has another one behind it, which asks for the new password.
TEST_F(WaitingWindow, KeepsNothingThatWasTypedInOthersFromBeingSavedWhenTheSessionEnds) {
  ASSERT_NO_FATAL_FAILURE(startBesideOwnCatalog());
  Desktop desktop;
  CApplication& application = desktop.application;
  CRefPtr<CServer> server;
  CCollectionWindow* const served = openServed(application, &server);
  // Both windows hold unsaved text, but only the local one can save its own while the served one
  // is cut off.
  desktop.typeInto(*served);
  CCollectionWindow* const own = application.OpenLocalCatalog(folder_ / "Own.kcf");
  ASSERT_TRUE(own);
  const CInfoContents& typed = desktop.typeInto(*own);

  setPassword("next");
  gui::IdleTimer idle([&application] { application.OnIdle(); });
  idle.start(std::chrono::milliseconds(100));
  bool isAsked = false;
  // Polls until a dialog is up and then ends the session once. It has to be a timer, because the
  // dialog runs its own loop inside HandleNextEvent() and the test's loop stands still.
  gui::Timer shutdown([&] {
    if (!isAsked && dlgIsVisible()) {
      isAsked = true;
      application.EndSession(std::chrono::minutes(2));
    }
  });
  shutdown.start(std::chrono::milliseconds(20));
  while (typed.IsModified()) application.HandleNextEvent(true);
  // The local text has been saved although the served window is still waiting.
  EXPECT_TRUE(served->IsCutOff());
  // The text in this window cannot be saved without its server. Giving it up lets the rest of the
  // ending go on, and the windows then close by themselves.
  served->Abandon();
  while (!application.GetCollectionWindows().empty()) application.HandleNextEvent(true);
  EXPECT_TRUE(application.IsQuitting());
  server->reset();
}

TEST_F(WaitingWindow, KeepsNothingThatWasTypedInOthersFromBeingSavedWhenTheDisplayGoes) {
  ASSERT_NO_FATAL_FAILURE(startBesideOwnCatalog());
  Desktop desktop;
  CRefPtr<CServer> server;
  CCollectionWindow* const served = openServed(desktop.application, &server);
  CCollectionWindow* const own = desktop.application.OpenLocalCatalog(folder_ / "Own.kcf");
  ASSERT_TRUE(own);
  const CInfoContents& typed = desktop.typeInto(*own);

  server_->signal(SIGKILL);
  while (!served->IsCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  // No event is handled between this call and the check, so the text has to be saved by the time
  // it returns.
  desktop.application.SaveAtOnce();
  EXPECT_FALSE(typed.IsModified());
  for (CCollectionWindow* window : {served, own}) desktop.close(window);
  server->reset();
}

}  // namespace
