// Opening catalogs and collections in windows.
#include <algorithm>
#include <atomic>
#include <functional>

#include "apps/folionix/find/query_menu.h"
#include "apps/folionix/preview/asset_search.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/command_line.h"
#include "apps/folionix/shell/front_window.h"
#include "apps/folionix/shell/remembered.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/windows/desktop.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"

using shell::DocumentKind;

namespace {

// Turns paths, remembered files and lists of files into collection windows. The open functions
// first look for a window that already shows what is wanted, and only build a collection and a
// window when there is none. At the start, ReopenLastWindows sorts the remembered windows by
// whether their files answer at once: those that do go through ReopenFiles, silent ones wait in
// silentFiles_ for ReopenFilesThatAnswer, and served ones are handed on for log-on.
// RememberOpenWindows writes the list that the next start reads, so both must agree on its order.
bool confirmImport(const std::string& path, const CCollectionWindow& window) {
  const auto question = CXString::formatted(moduleString(shell::Text::kAskImport), CXString(platform::fileName(path)),
                                            window.GetCollectionTitle());
  return dlgShowDialog(kDlgIconQuestion, question, kDlgOK, kDlgCancel) == kDlgOK;
}

/// Only files have disks.
bool confirmDisksOf(CMultiCatalogCollection& collection) {
  // The check stops at the first disk that is not confirmed. A catalog that can't be fetched by
  // its ID counts as confirmed, so it does not keep the others from opening.
  std::vector<int32_t> ids;
  collection.getCatalogIDs(&ids);
  return std::ranges::all_of(ids, [&](int32_t id) {
    CRefPtr<CCatalog> catalog;
    return !collection.getCatalogByID(id, catalog.out()) || shell::isServed(catalog) ||
           shell::confirmDisk(shell::pathOf(catalog));
  });
}

/// What to open when no window was open at the last quit, unless its file has gone. In an empty catalog people would
/// take their work for lost, and begin anew.
std::optional<shell::Document> latestCatalog() {
  // Takes the first entry that is served or a catalog file, and passes over saved collections and
  // other kinds. A served one is returned at once, as there is no file to look for.
  const shell::Documents recent = shell::recentFiles();
  const auto latest = std::ranges::find_if(recent, [](const shell::Document& file) {
    return file.isServed() || shell::documentKindOf(file.path.toUtf8()) == DocumentKind::kCatalog;
  });
  if (latest == recent.end()) return std::nullopt;
  if (latest->isServed()) return *latest;
  // A silent disk is waited for later.
  const auto isMissing = std::make_shared<std::atomic<bool>>(false);
  // The flag is shared with the check, which can therefore still set it after this function has
  // returned. If no answer comes in time, the flag is still false and the file is returned as if
  // it were there.
  AssetSearch search([] {});
  search.isQuick([isMissing, path = latest->path.toUtf8()] { *isMissing = platform::isMissing(path); });
  return *isMissing ? std::nullopt : std::optional(*latest);
}

// The first entry decides for the whole window. An empty list must be ruled out before front() is
// called.
bool isCollectionFile(const shell::Documents& documents) {
  return !documents.empty() && !documents.front().isServed() &&
         shell::documentKindOf(documents.front().path.toUtf8()) == DocumentKind::kCollection;
}

/// The program has opened it by itself, and nobody has used it.
bool isEmptyDefault(const CCollectionWindow& window) {
  // A failed count makes the window pass for a used one, so it is remembered rather than dropped.
  // The error itself is of no interest to the user here. A window that shows the default catalog
  // together with a second one doesn't match either, since the whole list is compared.
  const ErrorSilencer silence;
  int32_t count = 0;
  return window.GetDocuments() == shell::Documents{shell::defaultCatalogPath()} &&
         SUCCEEDED(window.GetCollection()->peekIAssetTagSuperCollection()->getTotalCount(&count)) && count == 0;
}

}  // namespace

CCollectionWindow* CApplication::CreateCollectionWindow() { return new CCollectionWindow(this); }

std::vector<CCollectionWindow*> CApplication::GetCollectionWindows() {
  std::vector<CCollectionWindow*> windows;
  for (ZT_Window* window : ZT_Desktop::Instance()->GetRegularLayerList()) {
    auto* own = dynamic_cast<CCollectionWindow*>(window);
    if (own && own->IsCollectionOpen()) windows.push_back(own);
  }
  // Callers rely on this order: RememberOpenWindows stores it, and ReopenLastWindows takes the
  // last entry for the front window.
  std::ranges::sort(windows, {}, &ZT_Window::GetFrontOrder);
  return windows;
}

CCollectionWindow* CApplication::GetFrontCollectionWindow() const {
  const auto windows = GetCollectionWindows();
  const auto front = std::ranges::max_element(
      windows, {}, [](const CCollectionWindow* window) { return shell::frontOrderOf(*window); });
  return front == windows.end() ? nullptr : *front;
}

CCollectionWindow* CApplication::FindCollectionWindow(int32_t windowID) const {
  const auto windows = GetCollectionWindows();
  const auto found = std::ranges::find(windows, windowID, &CCollectionWindow::GetWindowID);
  return found == windows.end() ? nullptr : *found;
}

// All or nothing: when one catalog can't be added, the new collection is closed and no window
// appears. An empty list gives null, which ReopenFiles relies on when none of its files was opened
// as a catalog.
CCollectionWindow* CApplication::OpenWindowOn(const std::vector<CRefPtr<CCatalogCollection>>& catalogs) {
  CRefPtr<CMultiCatalogCollection> collection;
  if (catalogs.empty() || !CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out())) return nullptr;
  for (const auto& catalog : catalogs) {
    if (collection->addCatalogCollection(catalog)) continue;
    collection->close();
    return nullptr;
  }
  CCollectionWindow* window = CreateCollectionWindow();
  return window->OpenCollection(collection, nullptr) ? window : nullptr;
}

CCollectionWindow* CApplication::OpenLocalCatalog(const CXString& path, CCollectionWindow* target, bool asks) {
  for (CCollectionWindow* window : GetCollectionWindows()) {
    // A saved collection shows only some records of its catalogs.
    const bool suits = target ? window == target : !window->IsSavedCollection();
    if (!suits || !window->HasCatalog(path)) continue;
    // The window may wait for a disk that won't come back, such as one that was copied to a larger one.
    shell::confirmDisk(path);
    // The window comes to the front whatever the answer about the disk was.
    window->BringToFront();
    return window;
  }
  const auto catalog = shell::openCatalogFile(path);
  // `asks` matters only here, when the catalog joins an existing window.
  if (!catalog || (target && !target->AddCatalogCollection(catalog, asks))) return nullptr;
  CCollectionWindow* window = target ? target : OpenWindowOn({catalog});
  if (window) NoteRecentFile(path);
  return window;
}

CCollectionWindow* CApplication::OpenDefaultCatalog() {
  return shell::createDefaultCatalogIfMissing() ? OpenLocalCatalog(shell::defaultCatalogPath()) : nullptr;
}

void CApplication::NewCatalog(const CCatalog* pattern) {
  const auto catalog = shell::askAndCreateCatalog(pattern);
  // No catalog, as after a cancelled dialog, means no window, and then nothing is noted.
  if (const auto* window = catalog ? OpenWindowOn({catalog}) : nullptr) {
    const shell::Document document = shell::documentOf(window->GetCatalogAt(0));
    shell::noteDisk(document.path);
    NoteRecentFile(document);
  }
}

// Compares the files themselves and not their paths, so a file reached by another spelling of its
// path still finds its window. Null also when the wanted file has no status, for instance because
// it is gone.
CCollectionWindow* CApplication::FindWindowOfFile(const CXString& path) {
  const auto wanted = platform::fileStatus(path.toUtf8());
  for (CCollectionWindow* window : GetCollectionWindows()) {
    if (!wanted || !window->IsSavedCollection()) continue;
    // Must come before GetFiles, or a file renamed since it was opened would be looked up under
    // its old path.
    window->FollowRenamedFile();
    const auto shown = platform::fileStatus(window->GetFiles().front().toUtf8());
    if (shown && shown->isSameFile(*wanted)) return window;
  }
  return nullptr;
}

CCollectionWindow* CApplication::OpenCollectionFile(const CXString& path, const CollectionServers* servers) {
  if (CCollectionWindow* window = FindWindowOfFile(path)) {
    window->BringToFront();
    return window;
  }
  CCollectionSpec spec;
  CRefPtr<CMultiCatalogCollection> collection;
  if (!shell::checkReadable(path) ||
      !CCollectionFileMCC::LoadUnicode(path, &spec, collection.out(), nullptr, servers)) {
    return nullptr;
  }
  // Asked before there is a window, so that a refusal only has to close the collection.
  if (!confirmDisksOf(*collection.get())) {
    collection->close();
    return nullptr;
  }
  CCollectionWindow* window = CreateCollectionWindow();
  window->SetCollectionFile(path);
  if (!window->OpenCollection(collection, &spec)) return nullptr;
  NoteRecentFile(path);
  return window;
}

// Files of an unknown kind are tried as catalogs. The kinds that remain are imports, which need a
// front window; `window` stays in scope for the last branch and can't be null there.
void CApplication::OpenDocument(const std::string& path) {
  const DocumentKind kind = shell::documentKindOf(path);
  if (kind == DocumentKind::kCollection) {
    OpenCollectionFile(path);
  } else if (kind == DocumentKind::kQuery) {
    RunQueryFile(GetFrontCollectionWindow(), path);
  } else if (kind == DocumentKind::kCatalog || kind == DocumentKind::kOther) {
    OpenLocalCatalog(path);
  } else if (CCollectionWindow* window = GetFrontCollectionWindow(); !window) {
    reportError(shell::ShellError::kNoCatalogToImportInto, path);
  } else if (shell::checkReadable(path) && confirmImport(path, *window)) {
    window->Import(kind, path);
  }
}

void CApplication::OpenDocuments(const std::vector<std::string>& paths) {
  std::vector<CXString> folders;
  for (const std::string& path : paths) {
    if (platform::isFolder(path)) {
      folders.push_back(path);
    } else {
      OpenDocument(path);
      // Shown after each file, so that the failure of one is reported before the next is opened.
      ShowLastError();
    }
  }
  if (folders.empty()) return;
  // Folders come last and go together in one call, wherever they stood among the paths.
  if (CCollectionWindow* window = OpenDefaultCatalog()) window->CatalogPaths(std::move(folders));
}

void CApplication::OpenWaitingDocuments() {
  ZT_Window* frame = GetMainFrameWindow();
  // The conditions are checked again for each batch, since opening the one before may have led to
  // a dialog or to the end of the program.
  while (!waitingDocuments_.empty() && !IsQuitting() && !ZT_Desktop::Instance()->HasModalScope()) {
    const auto paths = std::move(waitingDocuments_.front());
    // The batch leaves the queue before it is opened, so it can't be opened twice if events run
    // meanwhile.
    waitingDocuments_.pop_front();
    if (frame->IsWindowMinimized()) frame->SetWindowState(gui::WindowState::kNormal);
    frame->GetShell()->raise();
    frame->GetShell()->activate();
    OpenDocuments(paths);
  }
}

void CApplication::ReopenLastWindows() {
  auto windows = shell::lastOpenWindows();
  // A list that is still empty after this leads to the default catalog below.
  if (const auto latest = windows.empty() ? latestCatalog() : std::nullopt) windows.push_back({*latest});
  std::vector<shell::Documents> served;
  if (windows.empty()) OpenDefaultCatalog();
  // Comes before anything is opened, so that RememberOpenWindows can add the windows that are not
  // back yet to those that are.
  awaitedWindows_.expect(windows);
  // Must be taken before the reordering below. With catalog A, collection C and catalog B, from
  // back to front, B is the front one, and the windows are then opened in the order A, B, C.
  const shell::Documents front = windows.empty() ? shell::Documents() : windows.back();
  // What is open tells which copy of its catalog a saved collection should show.
  std::ranges::stable_partition(windows, std::not_fn(isCollectionFile));
  for (const shell::Documents& documents : windows) {
    if (!documents.empty() && documents.front().isServed()) {
      served.push_back(documents);
      continue;
    }
    auto waiting = std::make_unique<SilentFiles>(documents);
    // Only touches each file to see whether its disk answers; whether the files exist doesn't
    // matter here. The list is copied, as the search may outlast this round of the loop.
    const auto ask = [documents] {
      for (const shell::Document& document : documents) platform::exists(document.path.toUtf8());
    };
    if (waiting->search.isQuick(ask)) {
      ReopenFiles(documents);
    } else {
      silentFiles_.push_back(std::move(waiting));
    }
  }
  // Opening has changed which window is in front. If the former front window still waits for a
  // disk or a server, none matches and the order stays as it is.
  for (CCollectionWindow* window : GetCollectionWindows()) {
    if (window->GetDocuments() == front) window->BringToFront();
  }
  ReopenServedWindows(std::move(served));
}

// The catalogs of the list share one window, while a collection file gets its own.
void CApplication::ReopenFiles(const shell::Documents& files) {
  std::vector<CRefPtr<CCatalogCollection>> catalogs;
  for (const shell::Document& file : files) {
    if (shell::documentKindOf(file.path.toUtf8()) == DocumentKind::kCollection) {
      ReopenCollectionFile(file.path);
    } else if (auto catalog = shell::openCatalogFile(file.path)) {
      catalogs.push_back(std::move(catalog));
    }
    ShowLastError();
  }
  // With three files of which one fails, a window opens on the other two, but 2 is not 3, so the
  // list is still awaited and isn't replaced by the shorter one.
  if (OpenWindowOn(catalogs) && catalogs.size() == files.size()) awaitedWindows_.noteBack(files);
}

void CApplication::ReopenFilesThatAnswer() {
  for (size_t index = 0; index < silentFiles_.size() && !ZT_Desktop::Instance()->HasModalScope();) {
    if (silentFiles_[index]->search.isRunning()) {
      ++index;
      continue;
    }
    // Taken first, since opening a window lets events through.
    const auto answered = std::move(silentFiles_[index]);
    // The index stays, because the next entry moves into this place.
    silentFiles_.erase(silentFiles_.begin() + index);
    ReopenFiles(answered->files);
  }
}

// Has to be called while the collection is still open, since afterwards the window is ignored.
void CApplication::NoteClosed(const CCollectionWindow& window) {
  if (IsQuitting() || !window.IsCollectionOpen() || isEmptyDefault(window)) return;
  for (const shell::Document& document : window.GetDocuments()) shell::addRecentFile(document);
  FillRecentMenu();
}

void CApplication::RememberOpenWindows() const {
  std::vector<shell::Documents> windows;
  for (const CCollectionWindow* window : GetCollectionWindows()) {
    // Without the unused default catalog the list may be empty, and the next start then turns to
    // latestCatalog.
    if (!isEmptyDefault(*window)) windows.push_back(window->GetDocuments());
  }
  shell::rememberOpenWindows(awaitedWindows_.with(std::move(windows)));
}
