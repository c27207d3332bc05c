// Start-up, menus, the tool bar and idle time.
#include "apps/folionix/shell/application.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "apps/folionix/find/query_menu.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/java/extensions.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/print/print_view.h"
#include "apps/folionix/records/asset_menus.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/background_log_on.h"
#include "apps/folionix/shell/broken_off_catalogs.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/command_state.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/file_questions.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/old_catalogs.h"
#include "apps/folionix/shell/panel_tab_group.h"
#include "apps/folionix/shell/reconnection.h"
#include "apps/folionix/shell/remembered.h"
#include "apps/folionix/shell/served_catalogs.h"
#include "apps/folionix/shell/single_instance.h"
#include "apps/folionix/shell/slide_addin.h"
#include "base/notify/updates.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/system/desktop.h"
#include "base/system/version.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "cataloging/progress/cataloging_progress_dialog.h"
#include "framework/app/event_pump.h"
#include "framework/menus/menu_bar.h"
#include "framework/menus/menu_enabler.h"
#include "framework/windows/desktop.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/notify/update_source.h"
#include "model/catalog/catalog.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/dialogs/plug_in_settings.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/mdi_hint.h"
#include "platform/gui/message_box.h"
#include "platform/system/file_system.h"
#include "services/databases/unsaved_changes.h"
#include "services/sets/print_sets.h"
#include "ui/application/main_window.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/menus/menu_bar.h"
#include "ui/menus/menu_loader.h"
#include "ui/toolbar/toolbar.h"

using shell::DocumentKind;
using shell::Text;

namespace {

constexpr int32_t kRecentMenuID = 140;
constexpr int32_t kToolbarHeight = 37;
constexpr char kHelpIndex[] = "-1";
constexpr char kToolbarPreference[] = "ShowToolbar";
constexpr std::chrono::milliseconds kIdleWorkPause{5};

/// A submenu whose items are those that the front window has for it when it opens.
struct ListMenu {
  int32_t id;
  std::vector<gui::MenuItem> (*makeItems)(const CCollectionData& data);
};

constexpr ListMenu kListMenus[] = {{145, labelMenuItems},
                                   {194, asset_menus::openWithItems},
                                   {195, asset_menus::printWithItems},
                                   {196, asset_menus::actionItems}};

tPrintViewSet printViewSetOf(const CPrintSet& set) {
  const auto tenths = [](double millimetres) { return static_cast<int32_t>(std::lround(millimetres * 10)); };
  return {.paperHeight = tenths(set.getPageHeight()),
          .paperWidth = tenths(set.getPageWidth()),
          .landscape = set.getLandscape(),
          .topMargin = tenths(set.getTopMargin()),
          .leftMargin = tenths(set.getLeftMargin()),
          .bottomMargin = tenths(set.getBottomMargin()),
          .rightMargin = tenths(set.getRightMargin())};
}

CXString recentMenuText(const shell::Document& file) {
  const std::string path = file.path.toUtf8();
  CXString text = file.isServed()
                      ? shell::describeServed(file)
                      : CXString(std::string(platform::fileName(path)) + "  (" + platform::parentPath(path) + ')');
  text.replaceAllSubstrings("&", "&&");
  return text;
}

/// So that a crash does not take the settings of the whole session with it.
void saveChangedOptions() {
  bool saved = false;
  if (const auto options = CPictara::g_pIOptionsMgr.as<INotifyIdle>()) options->onIdle(&saved);
}

/// How often the program tries to end when it is told to.
constexpr std::chrono::milliseconds kEndingPeriod{500};

/// As its close box does. False when none is open.
bool dismissDialog() {
  if (gui::dismissBox()) return true;
  const ZT_Desktop* desktop = ZT_Desktop::Instance();
  if (desktop->HasModalScope() && desktop->ModalWindowOpen()) {
    desktop->GetModalLayerList().back()->GetPlatformWindow()->send({.code = gui::MessageCode::kClose});
  }
  return desktop->HasModalScope();
}

/// From another program of the user.
std::optional<std::string> answerCall(const CXString& plugInClass, const CXString& command) {
  if (plugInClass == shell::kSlideAddInClass) {
    return shell::answerSlideAddIn(CApplication::Instance()->GetFrontCollectionWindow(), command).toUtf8();
  }
  CXString result;
  CXString errorText;
  const bool answered = CApplication::Instance()->CallPLX(plugInClass, command, &result, &errorText);
  return answered && errorText.isEmpty() ? std::optional(result.toUtf8()) : std::nullopt;
}

bool isRecentCommand(int32_t command) { return command >= kCmd_RecentFirst && command <= kCmd_RecentLast; }

}  // namespace

CApplication::CApplication(std::vector<std::string> paths, shell::SingleInstance* instance)
    : CUI_Application(&GetModuleRsrcFile()->module), instance_(instance), waitingDocuments_{std::move(paths)} {
  umsInstall(this, OnUpdate);
  setOpenCollectionsSource([] {
    std::vector<CRefPtr<CMultiCatalogCollection>> collections;
    for (const CCollectionWindow* window : Instance()->GetCollectionWindows()) {
      collections.emplace_back(window->GetCollection());
    }
    return collections;
  });
}

CApplication::~CApplication() {
  setOpenCollectionsSource(nullptr);
  if (extensions_) saveChangedOptions();  // One that hangs can end the process.
  extensions_ = nullptr;
  umsRemove(this, OnUpdate);
  if (instance_) instance_->stopListening();
  // The last progress dialog may still be waiting to be deleted.
  CCatalogingProgressDialog::DoIdle();
  CPrintView::ReleasePrinter();
  toolbar_ = nullptr;
}

// ---- Start and end

void CApplication::BuildMenus() {
  loadMenuBarFromXML("MBar Main.xml", GetModuleSpec());
  if (CUI_Menu* find = nullptr; CUI_MenuBar::Instance()->getMenuAndSubMenuByID(kFindMenuID, &find)) {
    find->setMenuOpenedCallback([this](CUI_Menu* menu) { BuildFindQueryMenu(menu, GetFrontCollectionWindow()); });
  }
  FillRecentMenu();
  for (const auto& [id, makeItems] : kListMenus) {
    CUI_Menu* list = nullptr;
    if (!CUI_MenuBar::Instance()->getMenuAndSubMenuByID(id, &list)) continue;
    list->setMenuOpenedCallback([this, makeItems](CUI_Menu* menu) {
      const CCollectionWindow* window = GetFrontCollectionWindow();
      if (!window) return;
      menu->getZTMenu()->GetMenuHandle()->items = makeItems(*window->GetCurrentRecordView()->GetCollectionData());
      UpdateMenu(menu->getZTMenu());
    });
  }
}

ZT_Rect CApplication::GetInitialAppFrameRect() { return shell::rememberedFrameRect(); }

void CApplication::SetInitialMainframeWindowPlacement(ZT_Window* frame) {
  if (shell::wasFrameMaximized()) frame->SetWindowState(gui::WindowState::kMaximized);
}

void CApplication::DoAppInit() {
  ZT_Window* frame = GetMainFrameWindow();
  frame->SetWindowCanAcceptDraggedFiles(true);
  gui::setMdiHint(*ZT_MDIMainWindow::GetMDIClientWindow(), moduleString(Text::kNothingOpen).view(),
                  moduleString(Text::kNothingOpenAdvice).view());
  const ZT_S_PaneInfo place(ZT_ZERO_POINT, {frame->GetSize().Width(), kToolbarHeight});
  toolbar_ =
      new CUI_Toolbar(frame, this, place, "Toolbar Main", moduleString(Text::kToolbarTitle), GetModuleSpec(), false);
  // The other buttons take their tips from the menus, where this one's text leans on its submenu.
  if (CUI_AbstractToolbarButton* item = nullptr; toolbar_->getButtonByID(kCmd_ExportFoundRecords, &item)) {
    item->getButton()->setTooltip(moduleString(Text::kExportFound));
  }
  if (!CPrefs().getPrefBool(kToolbarPreference, true)) toolbar_->Hide();
  StartExtensions();
}

void CApplication::StartExtensions() {
  const ScopedValue starting(doAppInitRunning_, true);
  extensions_ = JavaExtensions::start([this] { return quitWhenStarted_; });
  // After the windows of the last run have come back, so that they are remembered.
  if (quitWhenStarted_) gui::post([] { Instance()->DoMenuCommand(kCmd_Quit); });
}

void CApplication::HandleStartupAction() {
  // A query needs a catalog to run in.
  const auto isQuery = [](const std::string& path) { return shell::documentKindOf(path) == DocumentKind::kQuery; };
  if (std::ranges::all_of(waitingDocuments_.front(), isQuery)) ReopenLastWindows();
  OpenWaitingDocuments();
  UpdateMenus();
  if (!instance_) return;
  const auto openPaths = [](std::vector<std::string> paths) {
    postToMainThread([paths = std::move(paths)] {
      CApplication* application = Instance();
      if (!application) return;
      application->waitingDocuments_.push_back(paths);
      application->OpenWaitingDocuments();
    });
  };
  instance_->listen(openPaths, [](std::string plugInClass, std::string command, shell::SingleInstance::Reply reply) {
    postToMainThread([=] { reply(Instance() ? answerCall(plugInClass, command) : std::nullopt); });
  });
}

bool CApplication::HandleQuitCommand() {
  if (IsQuitting()) return IsFinished();
  quitWhenStarted_ = GetDoAppInitRunning();
  if (quitWhenStarted_) return false;
  const auto windows = GetCollectionWindows();
  const auto mustStay = [](CCollectionWindow* window) { return !window->ConfirmClosing(); };
  // A cancel in one window leaves the jobs of all running. Where nobody is asked, each one saves what it can.
  if (endingSession_ ? std::ranges::count_if(windows, mustStay) > 0 : std::ranges::any_of(windows, mustStay)) {
    std::ranges::for_each(windows, &CCollectionWindow::ForgetAcceptedLosses);
    return false;
  }
  std::ranges::for_each(windows, &CCollectionWindow::StopCataloging);
  RememberOpenWindows();
  shell::rememberFramePlacement(*GetMainFrameWindow());
  // The dialogs of cancelled jobs go now, as the desktop closes nothing while one is open.
  CCatalogingProgressDialog::DoIdle();
  const bool finished = CUI_Application::HandleQuitCommand();
  if (IsQuitting()) JavaHost::current().ReleaseCallers();
  if (IsQuitting() && instance_) instance_->stopListening();
  return finished;
}

void CApplication::EndSession(std::chrono::seconds patience) {
  endingTime_ = std::chrono::steady_clock::now() + patience;
  gui::setUnattended(true);
  FollowEndRequest();
}

void CApplication::SaveAtOnce() {
  if (isInOperation()) return;  // Nothing may come in between what an operation changes.
  const ScopedValue ending(endingSession_, true);
  for (CCollectionWindow* window : GetCollectionWindows()) {
    window->ConfirmClosing();
    for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
      // Without its connection a window has none.
      if (const auto catalog = window->GetCatalogAt(index)) duSaveToDisk(catalog->peekICatalog());
    }
  }
}

void CApplication::FollowEndRequest() {
  if (!endingTime_ || IsQuitting()) return;
  // Not in idle time, as that stands still while one of its questions is open.
  endRequest_.startOnce(kEndingPeriod);
  if (dismissDialog() || isInOperation() || gui::hasKeptInput()) return;
  const auto end = std::exchange(endingTime_, std::nullopt);
  const bool isOver = std::chrono::steady_clock::now() >= *end;
  const ScopedValue ending(endingSession_, true);
  const ScopedValue last(givesUpEdits_, isOver);
  HandleQuitCommand();
  // Jobs that have been cancelled keep the program from ending until their windows have gone.
  if (!IsQuitting() && !isOver) endingTime_ = end;
  gui::setUnattended(endingTime_.has_value());
  // It may have run out meanwhile.
  endRequest_.startOnce(kEndingPeriod);
}

void CApplication::DispatchEvent_Win(ZT_Event& event) {
  gui::Message input;
  event.ZTEventToWinMSG(input);
  if (!KeepForNewConnection(input)) CUI_Application::DispatchEvent_Win(event);
}

// ---- Idle time

void CApplication::OnIdle() {
  if (extensions_) extensions_->OnIdle();
  if (callingPLX_ || GetDoAppInitRunning()) return;
  CCatalogingProgressDialog::DoIdle();
  if (IsQuitting()) return;
  RestoreConnections();
  LeaveClosedServers();
  FollowRights();
  FinishLogOns();
  ReopenFilesThatAnswer();
  OpenWaitingDocuments();
  DoEngineIdleWork();
  if (!ZT_Desktop::Instance()->HasModalScope()) ReopenBrokenOffCatalogs();
  TellOfTroubleSaving();
  saveChangedOptions();
  UpdateToolbarButtons();
}

bool CApplication::ReopenBrokenOffCatalogs() {
  CXString notice;
  for (const CXString& path : shell::reopenBrokenOffCatalogs(GetCollectionWindows())) {
    if (!notice.isEmpty()) notice += u"\n\n";
    notice += CXString::formatted(moduleString(Text::kOpenedAnew), CXString(platform::fileName(path.toUtf8())));
  }
  if (notice.isEmpty()) return false;
  UpdateMenus();
  dlgShowDialog(kDlgIconWarning, notice, kDlgOK);
  return true;
}

/// Each trouble is told once.
void CApplication::TellOfTroubleSaving() {
  if (ZT_Desktop::Instance()->HasModalScope()) return;
  std::vector<CXString> troubled;
  CXString notice;
  for (const CCollectionWindow* window : GetCollectionWindows()) {
    for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
      const auto catalog = window->GetCatalogAt(index);
      const auto database = shell::databaseOf(catalog);
      const auto file = database.as<IQorDB>();
      bool trouble = false;
      if (!file || FAILED(file->hasTroubleSaving(&trouble)) || !trouble) continue;
      const CXString path = shell::pathOf(catalog);
      const bool isNews = std::ranges::count(troubled, path) + std::ranges::count(troubledCatalogs_, path) == 0;
      SavingTrouble kind = SavingTrouble::kPassing;
      const auto reason = isNews ? duSaveOrExplain(database, &kind) : std::nullopt;
      if (isNews && !reason) continue;
      troubled.push_back(path);
      if (!reason) continue;
      const CXString name(platform::fileName(path.toUtf8()));
      if (!notice.isEmpty()) notice += u"\n\n";
      const Text text = kind == SavingTrouble::kPassing ? Text::kSavedLater : Text::kNeverSaved;
      notice += CXString::formatted(moduleString(text), name, *reason);
    }
  }
  troubledCatalogs_ = std::move(troubled);
  if (!notice.isEmpty()) dlgShowDialog(kDlgIconWarning, notice, kDlgOK);
}

void CApplication::DoEngineIdleWork() {
  bool moreWork = false;
  for (const CCollectionWindow* window : GetCollectionWindows()) {
    for (int32_t index = 0; index < window->CountCatalogs(); ++index) {
      if (const auto database = shell::databaseOf(window->GetCatalogAt(index))) database->processIdle(&moreWork);
    }
  }
  if (moreWork) moreIdleWork_.startOnce(kIdleWorkPause);
}

void CApplication::HandleMDIFrameWinProcMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kDropFiles) return;
  std::vector<std::string> paths(message.files.begin(), message.files.end());
  // Whoever drops a folder beside the window in front means the catalog that he sees there, and not the default one.
  if (CCollectionWindow* const window = GetFrontCollectionWindow()) {
    const auto folders = std::ranges::stable_partition(paths, std::not_fn(platform::isFolder));
    if (!folders.empty()) window->DropFiles({folders.begin(), folders.end()});
    paths.erase(folders.begin(), folders.end());
  }
  if (!paths.empty()) waitingDocuments_.push_back(std::move(paths));
}

// ---- Commands

int16_t CApplication::DoMenuCommand(int32_t command) {
  if (DispatchCommandToJava(command)) return kCommandHandled;
  switch (command) {
    case kCmd_Help:
      CApplicationMgr().ShowHelp(kHelpIndex);
      break;
    case kCmd_NextControl:
      shell::switchToNextControl();
      break;
    case kCmd_PageSetup:
      CPrintView::GetPrinter().DoPageSetup(GetMainFrameWindow());
      break;
    case kCmd_New:
      NewCatalog();
      break;
    case kCmd_Open:
      if (const auto path = askFileToOpen(Text::kOpenCatalog, DocumentKind::kCatalog)) OpenDocument(path->toUtf8());
      break;
    case kCmd_OpenFromServer:
      OpenFromServer();
      break;
    case kCmd_OpenCollection:
      if (const auto path = askFileToOpen(Text::kOpenCollection, DocumentKind::kCollection)) OpenCollectionFile(*path);
      break;
    case kCmd_ConvertOldCatalog:
      shell::ConvertOldCatalog();
      break;
    case kCmd_AskForHandlingSet:
      shell::rememberAskingForHandlingSet(!shell::asksForHandlingSet());
      break;
    case kCmd_PlugInSettings:
      if (CPictaraSession* session = CPictara::peekLocalPictaraSession()) editPlugInSettings(*session);
      break;
    case kCmd_ShowToolbar:
      ShowToolbar(!IsToolbarShown());
      break;
    default:
      if (!isRecentCommand(command)) return CUI_Application::DoMenuCommand(command);
      OpenRecentFile(command - kCmd_RecentFirst);
  }
  return kCommandHandled;
}

void CApplication::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (JavaHost::current().IsCustomCommand(command)) enabler->EnableMenuCommand(command);
  switch (command) {
    case kCmd_AskForHandlingSet:
      enabler->SetItemMark(command, 0, shell::asksForHandlingSet());
      return enabler->EnableMenuCommand(command);
    case kCmd_ShowToolbar:
      enabler->SetItemMark(command, 0, IsToolbarShown());
      [[fallthrough]];
    case kCmd_New:
    case kCmd_Help:
    case kCmd_NextControl:
    case kCmd_PlugInSettings:
    case kCmd_PageSetup:
    case kCmd_Open:
    case kCmd_OpenFromServer:
    case kCmd_OpenCollection:
    case kCmd_ConvertOldCatalog:
      return enabler->EnableMenuCommand(command);
    case kCmd_OpenRecent:
      if (!recentFiles_.empty()) enabler->EnableMenuCommand(command);
      return;
    default:
      if (isRecentCommand(command)) return enabler->EnableMenuCommand(command);
      CUI_Application::UpdateMenuStatus(command, enabler);
  }
}

void CApplication::HandleAboutCommand() {
  CXString version;
  secGetVersionString2(&version, true);
  dlgShowDialog(kDlgIconNone, CXString::formatted(moduleString(Text::kAbout), version), kDlgOK);
}

void CApplication::PrintWithPrintSet(const CXString& setName, bool preview, bool selectionOnly) {
  postToMainThread([=] {
    const CCollectionWindow* window = Instance() ? Instance()->GetFrontCollectionWindow() : nullptr;
    CRefPtr<CPrintSets> sets;
    CRefPtr<CPrintSet> set;
    if (window && CPrintSets::createPrintSets(window->GetSession(), false, sets.out()) &&
        sets->getSet(setName, set.out()) && info::settleEditsBefore(preview ? kCmd_PrintPreview : kCmd_Print, window)) {
      const tPrintViewSet paper = printViewSetOf(*set.get());
      window->GetCurrentRecordView()->Print(preview, selectionOnly, &paper);
    }
  });
}

// ---- Extensions

bool CApplication::CallPLX(const CXString& plugInClass, const CXString& command, CXString* result,
                           CXString* errorText) {
  const ScopedValue calling(callingPLX_, true);
  return JavaHost::current().CallPLX(plugInClass, command, result, errorText);
}

bool CApplication::HasPLX(const CXString& plugInClass) { return JavaHost::current().HasPLX(plugInClass); }

void CApplication::SetJavaModalState(bool open) {
  const int32_t before = javaDialogs_;
  javaDialogs_ = std::max(before + (open ? 1 : -1), 0);
  if (before == 0 && javaDialogs_ > 0) DisableMainframe();
  if (before > 0 && javaDialogs_ == 0) EnableMainframe();
}

// ---- Recent files

void CApplication::NoteRecentFile(const shell::Document& file) {
  shell::addRecentFile(file);
  awaitedWindows_.noteOpened(file);
  FillRecentMenu();
}

void CApplication::FillRecentMenu() {
  CUI_Menu* menu = nullptr;
  if (!CUI_MenuBar::Instance()->getMenuAndSubMenuByID(kRecentMenuID, &menu)) return;
  for (size_t left = recentFiles_.size(); left > 0; --left) menu->removeMenuItemAt(0);
  recentFiles_ = shell::recentFiles();
  for (int32_t command = kCmd_RecentFirst; const shell::Document& file : recentFiles_) {
    const CUI_MenuItemPtr item = new CUI_MenuItem;
    item->initialize(command++, recentMenuText(file));
    menu->addMenuItem(item);
  }
}

void CApplication::OpenRecentFile(size_t index) {
  if (index >= recentFiles_.size()) return;
  const shell::Document file = recentFiles_[index];
  if (file.isServed()) {
    OpenServed(file);
    return;
  }
  const std::string path = file.path.toUtf8();
  if (platform::isMissing(path)) {
    shell::removeRecentFile(file);
    FillRecentMenu();
  }
  OpenDocument(path);
}

// ---- The tool bar

bool CApplication::IsToolbarShown() const { return toolbar_ && toolbar_->GetVisibleState() != kTriState_Off; }

void CApplication::ShowToolbar(bool show) {
  show ? toolbar_->Show() : toolbar_->Hide();
  CPrefs().setPrefBool(kToolbarPreference, show);
  GetMDIFrameWindow()->AdaptMDIClientWinToMainframe();
}

void CApplication::UpdateToolbarButtons() {
  if (!IsToolbarShown()) return;
  const bool usable = !MenuBarIsDisabled() && !ZT_Desktop::Instance()->HasModalScope();
  for (int32_t index = 0; index < toolbar_->countButtons(); ++index) {
    CUI_AbstractToolbarButton* item = nullptr;
    if (!toolbar_->getButton(index, &item) || !item->getButton()->isButton()) continue;
    const CommandState state(item->getButton()->command);
    const bool enabled = usable && state.enabled;
    enabled ? item->enableButton() : item->disableButton();
  }
}
