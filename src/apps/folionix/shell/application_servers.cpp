// Opening the catalogs of servers in windows, and what happens when a server goes.
#include <algorithm>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/background_log_on.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/reconnection.h"
#include "apps/folionix/shell/served_catalogs.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/notify/updates.h"
#include "base/resources/module_resources.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "framework/menus/menu_bar.h"
#include "framework/windows/desktop.h"
#include "interfaces/network/target.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_servers.h"
#include "model/server/server.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/text_widget.h"
#include "platform/gui/typing_guard.h"
#include "services/classes_error.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr std::chrono::seconds kLastErrorsLimit{1};
/// What the panels of a window report that has lost its catalogs.
constexpr int32_t kLostCatalogErrors[] = {
    static_cast<int32_t>(Error::kCatalogNotOpen), static_cast<int32_t>(ClassesError::kCollectionNotOpen),
    static_cast<int32_t>(NetworkError::kConnectionLost), static_cast<int32_t>(NetworkError::kTimeout),
    static_cast<int32_t>(NetworkError::kObjectGone)};
/// What people do then, such as to close the window, doesn't wait for the connection.
constexpr std::chrono::seconds kLongestWaitOfInput{15};
/// While windows leave the catalogs of a server that has gone. Main thread only.
bool leavesCatalogs = false;

}  // namespace

void CApplication::OpenFromServer() {
  const auto login = shell::askForServer();
  const auto server = login ? shell::connectTo(*login) : nullptr;
  const auto ids = server ? shell::chooseServedCatalogs(*server.get()) : std::vector<int32_t>();
  if (!ids.empty()) OpenServedCatalogs(*server.get(), ids);
}

CCollectionWindow* CApplication::OpenServedCatalogs(CServer& server, const std::vector<int32_t>& ids) {
  for (CCollectionWindow* window : GetCollectionWindows()) {
    if (!window->ShowsServedCatalogs(server, ids)) continue;
    window->BringToFront();
    return window;
  }
  CRefPtr<CMultiCatalogCollection> collection;
  if (!server.newMultiCatalogCollection(collection.out())) return nullptr;
  if (!collection->addRemoteDatabases(CListOf<int32_t>(ids))) {
    collection->close();
    return nullptr;
  }
  CCollectionWindow* window = CreateCollectionWindow();
  if (!window->OpenCollection(collection, nullptr)) return nullptr;
  for (const shell::Document& catalog : window->GetDocuments()) NoteRecentFile(catalog);
  return window;
}

CCollectionWindow* CApplication::OpenServed(const shell::Document& catalog) {
  for (CCollectionWindow* window : GetCollectionWindows()) {
    if (window->IsSavedCollection() || !window->HasCatalog(catalog.path)) continue;
    window->BringToFront();
    return window;
  }
  auto login = shell::loginFor(catalog);
  auto server = login ? FindServer(*login) : nullptr;
  if (!server && login && shell::completeLogin(&*login)) server = shell::connectTo(*login);
  return server ? OpenServed(*server.get(), {catalog}) : nullptr;
}

CCollectionWindow* CApplication::OpenServed(CServer& server, const shell::Documents& catalogs) {
  std::vector<int32_t> ids;
  for (const shell::Document& catalog : catalogs) {
    if (const auto id = shell::findServedCatalog(server, catalog)) ids.push_back(*id);
  }
  return ids.empty() ? nullptr : OpenServedCatalogs(server, ids);
}

CRefPtr<CServer> CApplication::FindServer(const shell::ServerLogin& login) const {
  for (const CCollectionWindow* window : GetCollectionWindows()) {
    CRefPtr<CServer> server;
    window->GetCollection()->getServer(server.out());
    if (server && shell::loginOf(*server.get()) == login && server->isAlive()) return server;
  }
  return nullptr;
}

// ---- At the start

void CApplication::ReopenServedWindows(std::vector<shell::Documents> windows) {
  while (!windows.empty()) {
    auto login = shell::loginFor(windows.front().front());
    // Also for a reference that cannot be read, which leads nowhere.
    const auto others = std::ranges::stable_partition(
        windows, [&](const shell::Documents& catalogs) { return shell::loginFor(catalogs.front()) == login; });
    std::vector<shell::Documents> group(windows.begin(), others.begin());
    windows.erase(windows.begin(), others.begin());
    if (login && shell::completeLogin(&*login)) {
      const auto server = std::make_shared<CRefPtr<CServer>>();
      const auto open = [this, server, group = std::move(group)] {
        for (const shell::Documents& catalogs : group) {
          if (*server && OpenServed(*server->get(), catalogs)) awaitedWindows_.noteBack(catalogs);
        }
      };
      logOns_.push_back(std::make_unique<BackgroundLogOn>([=] { *server = shell::connectTo(*login); }, open));
    }
    ShowLastError();
  }
}

void CApplication::ReopenCollectionFile(const CXString& path) {
  const auto servers = std::make_shared<CollectionServers>(path);
  if (servers->isEmpty()) {
    OpenCollectionFile(path);
    return;
  }
  logOns_.push_back(std::make_unique<BackgroundLogOn>([=] { servers->logOn(); },
                                                      [=, this] { OpenCollectionFile(path, servers.get()); }));
}

void CApplication::FinishLogOns() {
  for (size_t index = 0; index < logOns_.size() && !ZT_Desktop::Instance()->HasModalScope();) {
    if (!logOns_[index]->isDone()) {
      ++index;
      continue;
    }
    // Taken first, since opening a window lets events through.
    const auto logOn = std::move(logOns_[index]);
    logOns_.erase(logOns_.begin() + index);
    logOn->open();
    ShowLastError();
  }
}

// ---- While catalogs are open

void CApplication::FollowRights() {
  if (!rightsHaveChanged_ || ZT_Desktop::Instance()->HasModalScope()) return;
  rightsHaveChanged_ = false;
  for (CCollectionWindow* window : GetCollectionWindows()) window->FollowRights();
  UpdateMenus();
}

// ---- At the end

void CApplication::OnUpdate(void*, int32_t kind, intptr_t value) {
  if (kind == update_kind::kUserRightsChanged) {
    postToMainThread([] {
      if (CApplication* application = Instance()) application->rightsHaveChanged_ = true;
    });
  }
  if (kind != update_kind::kServerHasClosed) return;
  postToMainThread([announcement = *reinterpret_cast<const std::pair<CXString, CXString>*>(value)] {
    const auto& [title, text] = announcement;
    if (CApplication* application = Instance()) application->closeNotices_[text] = title;
  });
}

/// What fails for want of a catalog is told once, when it leaves its windows.
bool CApplication::WantsErrorShown(int32_t code) {
  const auto windows = GetCollectionWindows();
  const auto leavesSoon = [](const CCollectionWindow* window) {
    return window->HasLostCatalogs() && !window->IsCutOff();
  };
  if (leavesCatalogs || std::ranges::any_of(windows, leavesSoon)) return false;
  // Such a window may wait for its server for hours, while the work in the others goes on.
  if (std::ranges::any_of(windows, &CCollectionWindow::IsCutOff)) {
    return !GetFrontCollectionWindow()->IsCutOff() &&
           std::ranges::find(kLostCatalogErrors, code) == std::end(kLostCatalogErrors);
  }
  // The last errors of a window that has just closed may still be on their way.
  return std::chrono::steady_clock::now() - lastCutOff_ > kLastErrorsLimit;
}

std::vector<CCollectionWindow*> CApplication::WindowsCutOffFrom(const CServer& server) const {
  std::vector<CCollectionWindow*> windows = GetCollectionWindows();
  std::erase_if(windows, [&](const CCollectionWindow* window) { return window->GetCutOffServer().get() != &server; });
  return windows;
}

bool CApplication::KeepForNewConnection(const gui::Message& input) {
  const bool isMeant = input.code == gui::MessageCode::kKeyDown || input.code == gui::MessageCode::kSysKeyDown ||
                       input.code == gui::MessageCode::kLeftButtonDown;
  CCollectionWindow* const window = isMeant ? GetFrontCollectionWindow() : nullptr;
  if (!window || !window->IsCutOff()) return false;
  const auto now = std::chrono::steady_clock::now();
  if (!cutOffSince_) cutOffSince_ = now;
  const auto end = *cutOffSince_ + kLongestWaitOfInput;
  if (now >= end || gui::whenMade(input) >= *cutOffSince_) {
    // What has waited until now is given up, and with it the step to the next photo.
    if (std::exchange(hasKeptInput_, false)) window->NoteLostResult();
    return false;
  }
  if (window->IsResultLost()) {
    NoteWorkWasCutOff();
    return true;
  }
  // A text goes on without a connection. What waited would be missing in it after a longer sentence.
  const bool hasModifier = input.keyState & (gui::kControl | gui::kAlt);
  const bool isCommand = input.code == gui::MessageCode::kSysKeyDown ||
                         (input.code == gui::MessageCode::kKeyDown && hasModifier && !gui::isTextCommand(input));
  const bool saves = isCommand && gui::findAccelerator(ZT_MenuBar::Instance()->GetAcceleratorTable(), input) ==
                                      std::optional<int32_t>(kCmd_SaveChanges);
  if ((!isCommand || saves) && info::isInTextThatStays(*window, input)) {
    // His step to the next photo still waits, with what he types there.
    cutOffSince_ = now + gui::kPauseWhileTyping;
    if (saves) window->SaveOnceBack();
    return saves;
  }
  const auto isCutOff = [] {
    const CApplication* const application = Instance();
    const CCollectionWindow* const front = application ? application->GetFrontCollectionWindow() : nullptr;
    return front && front->IsCutOff();
  };
  const bool isKept = gui::keepForLater(input, isCutOff, end);
  hasKeptInput_ |= isKept;
  return isKept;
}

void CApplication::RestoreConnections() {
  const bool isCutOff = std::ranges::any_of(GetCollectionWindows(), &CCollectionWindow::IsCutOff);
  if (isCutOff) NoteCutOff();
  if (!isCutOff) {
    cutOffSince_.reset();
    hasKeptInput_ = false;
  }
  if (isCutOff && !cutOffSince_) {
    // Whoever is looking for the next word sees it only then.
    cutOffSince_ = lastCutOff_ + (gui::isTypingText() ? gui::kPauseWhileTyping : std::chrono::seconds(0));
  }
  if (ZT_Desktop::Instance()->HasModalScope()) return;
  if (!isCutOff && std::exchange(workWasCutOff_, false)) {
    dlgShowDialog(kDlgIconWarning, moduleString(shell::Text::kWorkWasCutOff), kDlgOK);
  }
  for (const CCollectionWindow* window : GetCollectionWindows()) {
    const auto server = window->GetCutOffServer();
    const auto isOfIt = [&](const auto& reconnection) { return &reconnection->lost() == server.get(); };
    if (!server || std::ranges::any_of(reconnections_, isOfIt)) continue;
    std::ranges::for_each(WindowsCutOffFrom(*server.get()), &CCollectionWindow::ShowCutOff);
    reconnections_.push_back(std::make_unique<Reconnection>(*server.get(), *server.get()));
  }
  const auto done =
      std::ranges::find_if(reconnections_, [](const auto& reconnection) { return reconnection->isDone(); });
  if (done == reconnections_.end()) return;
  // Taken first, since a question lets events through.
  const auto reconnection = std::move(*done);
  reconnections_.erase(done);
  FinishReconnection(reconnection->lost(), reconnection->server(), reconnection->wasRefused());
}

void CApplication::FinishReconnection(CServer& lost, const CRefPtr<CServer>& server, bool wasRefused) {
  // The user may have entered his new password for another window.
  if (const auto other = wasRefused ? FindServer(shell::loginOf(lost)) : nullptr) {
    return FinishReconnection(lost, other, false);
  }
  const auto goOn = [&](std::optional<CXString>* lostEdits = nullptr) {
    if (!server) return;
    {
      const ErrorSilencer theUserIsAsked;
      for (CCollectionWindow* window : WindowsCutOffFrom(lost)) window->GoOnWith(*server.get(), lostEdits);
    }
    // The log-on may have taken long, and errors of the time before it are still on their way.
    NoteCutOff();
    UpdateMenus();
    // What somebody typed meanwhile comes next, and was meant for what he had selected.
    if (const CCollectionWindow* front = GetFrontCollectionWindow()) info::followSelection(*front);
    // A question can close windows.
    const auto findSaving = [&]() -> CCollectionWindow* {
      const auto windows = GetCollectionWindows();
      const auto saving = std::ranges::find_if(windows, &CCollectionWindow::TakeRequestToSave);
      return saving == windows.end() ? nullptr : *saving;
    };
    while (CCollectionWindow* const window = findSaving()) info::handleCommand(*window, kCmd_SaveChanges);
  };
  // As the user who may have entered a new password.
  const auto logOnAgain = [&] {
    reconnections_.push_back(std::make_unique<Reconnection>(lost, server ? *server.get() : lost));
  };
  const auto hasGoneAgain = [&] {
    if (!server || server->isAlive()) return false;
    logOnAgain();
    return true;
  };
  goOn();
  if (WindowsCutOffFrom(lost).empty() || hasGoneAgain()) return;
  // A server that is there lacks some of their catalogs.
  const CXString question =
      CXString::formatted(moduleString(server ? shell::Text::kAskForMissingCatalogs : shell::Text::kAskLogOnAgain),
                          shell::loginOf(lost).address);
  const CXString tryAgain = moduleString(shell::Text::kTryAgain);
  const CXString close = moduleString(server ? shell::Text::kCloseMissingCatalogs : shell::Text::kCloseWindows);
  // Whoever dismisses the question loses nothing.
  if (dlgShowDialog2(kDlgIconQuestion, question, &close, &tryAgain, {}, {}, &tryAgain) == &close) {
    gui::giveUpKeptInput();
    goOn(&lostEdits_);
    if (hasGoneAgain()) return;
    for (CCollectionWindow* window : WindowsCutOffFrom(lost)) {
      info::takeOrphanedEdits(*window, &lostEdits_);
      window->Abandon();
    }
    // The question has told of it.
    workWasCutOff_ = false;
    return;
  }
  if (const auto renewed = wasRefused ? shell::connectWithNewPassword(lost) : nullptr) {
    FinishReconnection(lost, renewed, false);
  } else if (!WindowsCutOffFrom(lost).empty()) {
    logOnAgain();
  }
}

/// The windows first: they can do no more with these catalogs, and the message stays until the user has seen it.
void CApplication::LeaveClosedServers() {
  if (ZT_Desktop::Instance()->HasModalScope()) return;
  // The collections hear of it themselves, but perhaps before their catalogs know.
  const bool oneHasClosed = !closeNotices_.empty();
  {
    const ScopedValue leaving(leavesCatalogs, true);
    bool oneHasLeft = false;
    for (CCollectionWindow* window : GetCollectionWindows()) {
      if (window->IsCutOff() || (!window->HearsOfClosing() && !oneHasClosed)) continue;
      if (window->LeaveClosedCatalogs(&lostEdits_)) {
        closeNotices_[moduleString(shell::Text::kCatalogHasClosed)] = {};
      }
      oneHasLeft = true;
    }
    // The errors of runs that ended with their windows are on their way.
    if (oneHasLeft) runMainThreadActions();
  }
  CXString title;
  CXString message;
  for (const auto& [text, textTitle] : std::exchange(closeNotices_, {})) {
    message += message.isEmpty() ? text : u"\n\n" + text;
    title = textTitle;
  }
  const auto lostEdits = std::exchange(lostEdits_, std::nullopt);
  if (lostEdits) {
    // A catalog that this user may no longer open leaves without a notice.
    message = message.isEmpty() ? moduleString(info::Text::kEditsHaveNoPlace)
                                : message + u"\n\n" + moduleString(shell::Text::kEditsAreLost);
  }
  if (message.isEmpty()) return;
  info::tellOfLostEdits(message, lostEdits.value_or(CXString()), title.isEmpty() ? nullptr : &title);
}
