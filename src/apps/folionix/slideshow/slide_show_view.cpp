/*
 * Makes a movie of the records selected in a collection window and plays it in a window of its
 * own. StartSlideShow takes the selection once; BuildAndShow turns those records into a movie, at
 * the start and again from ChangeSettings. The view reads the movie that show_ holds, so it is
 * detached before show_ is replaced or destroyed. The collection window is held weakly and can
 * close while a dialog is open, so it is fetched through Owner() again afterwards. The movie
 * commands work only while the view has a controller.
 */
#include "apps/folionix/slideshow/slide_show_view.h"

#include <algorithm>
#include <cerrno>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/preview/movie_object_view.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/slideshow/slide_show_properties.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/system/desktop.h"
#include "base/util/scope_guard.h"
#include "framework/menus/menu_enabler.h"
#include "framework/mouse/cursor.h"
#include "framework/windows/mdi_main_window.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
#include "ui/helpers/file_dialog.h"
#include "ui/menus/menu.h"
#include "ui/menus/menu_loader.h"

using slideshow::ShowError;
using slideshow::Text;

namespace {

// Serves as both the first and the least size; SizeToMovie sets the real one once a movie is
// attached.
constexpr ZT_Size kSmallestSize{MovieBar::kLeastWidth, 100};
constexpr int32_t kContextMenuID = 161;

ZT_S_WindowProperty windowProperty() { return {{ZT_ZERO_POINT, kSmallestSize}, kWindowLayer_Regular}; }

const CCollectionData& dataOf(const CCollectionWindow& owner) {
  return *owner.GetFirstRecordView()->GetCollectionData();
}

bool askForSettings(CCollectionWindow& owner, CSlideShowPrefs& prefs) {
  return CSlideShowProperties(&owner, dataOf(owner), prefs).DoModalDialog() == kDialogOK;
}

/// Keeps a window from being deleted while a progress dialog runs the event loop.
auto keepAlive(ZT_Window& window) {
  window.AddRef();
  return ScopeGuard([&window] { window.Release(); });
}

class SlideMovieView final : public CQuickTimeView {
 public:
  explicit SlideMovieView(ZT_Window& window) : CQuickTimeView(&window, &window, {ZT_ZERO_POINT, window.GetSize()}) {
    SetBindings(kZT_BindAllEdges);
  }

  bool DoContextMenu(const ZT_Point& point, bool fromKeyboard) override {
    const CUI_MenuPtr menu(new CUI_Menu);
    if (!loadMenuFromXML(u"Menu Context SlideShow", &GetModuleRsrcFile()->module, kContextMenuID, menu,
                         MenuKind::kPopup)) {
      return false;
    }
    AttachContextMenu(menu->getZTMenu());
    return CQuickTimeView::DoContextMenu(point, fromKeyboard);
  }
};

}  // namespace

void StartSlideShow(CCollectionWindow& owner) {
  const CCollectionData& current = *owner.GetCurrentRecordView()->GetCollectionData();
  auto selected = current.TakeSelectedRecords();
  if (!selected) return;
  // The records come from the current view, which may number its catalogs differently from the
  // first view, the one that dataOf reads later.
  std::vector<tRecordRec> records = owner.WithOwnIDs(current, *std::move(selected));
  CSlideShowPrefs prefs;
  prefs.Load();
  if (!askForSettings(owner, prefs)) return;
  auto* window = new CSlideShowView(owner, std::move(records));
  if (!window->BuildAndShow(prefs)) window->DoClose();
}

CSlideShowView::CSlideShowView(CCollectionWindow& owner, std::vector<tRecordRec> records)
    : ZT_Window(owner.GetSuperCommander(), windowProperty(), moduleString(Text::kWindowTitle)),
      owner_(owner.GetWeakPointer()),
      records_(std::move(records)),
      movieView_(new SlideMovieView(*this)) {
  // Reads the member, as the parameter is empty after the move. The set keeps a catalog once,
  // however many of its records are shown.
  for (const tRecordRec& record : records_) catalogIDs_.insert(record.catalogID);
  SetMinMaxSize(kSmallestSize, ZT_S_WindowProperty::kDefaultMaxSize, false);
}

/// The view goes later than the movie that it reads.
CSlideShowView::~CSlideShowView() { movieView_->DetachMovie(); }

void CSlideShowView::CleanupWindowContent() {
  movieView_->DetachMovie();
  ZT_Window::CleanupWindowContent();
}

// Null also while the window is closing but not yet deleted. The cast holds because the
// constructor takes the pointer from a CCollectionWindow.
CCollectionWindow* CSlideShowView::Owner() const {
  const auto window = owner_.lock();
  return window && !window->IsClosing() ? static_cast<CCollectionWindow*>(window.get()) : nullptr;
}

bool CSlideShowView::BuildAndShow(const CSlideShowPrefs& prefs) {
  CCollectionWindow* owner = Owner();
  if (!owner) return false;
  const auto keptOwner = keepAlive(*owner);
  const auto keptSelf = keepAlive(*this);
  // Has to be read before show_ is set: only the first movie takes over the owner's maximized
  // state, later ones leave the window's state alone.
  const bool maximize = !show_ && owner->IsWindowMaximized();
  const ZT_Cursor wait(gui::Cursor::kWait, true);
  auto show = BuildSlideShowMovie(prefs, owner->GetCollectionTitle(), dataOf(*owner), records_);
  // This window can be closed while the movie is being made. Up to here show_ and prefs_ are
  // untouched, so the old movie stays in the view.
  if (!show || IsClosing()) return false;

  movieView_->DetachMovie();
  show_ = std::move(show);
  prefs_ = prefs;
  movieView_->SetBackgroundColor(prefs.settings.background);
  if (!movieView_->AttachMovie(*show_->movie)) {
    return fail(ShowError::kMovieFailed, static_cast<int32_t>(media::Status::kDamaged));
  }
  movieView_->SetLooping(prefs.settings.loop);
  SetTitle_Unicode(moduleString(Text::kWindowTitle) + "  -  " + show_->name);
  if (!IsWindowMaximized()) SizeToMovie();
  SetLatentTarget(movieView_);
  Show();
  if (maximize) SetWindowState(gui::WindowState::kMaximized);
  Select();
  SwitchTarget(movieView_);
  if (prefs.settings.movieSize == slideshow::MovieSize::kScreen) movieView_->ToggleFullScreen();
  movieView_->Play();
  return true;
}

// Fits the window to the unzoomed movie, but keeps a margin inside the main window. Each side is
// limited by itself: with a content of 1000 x 700, a movie of 1024 x 500 gets a window of 940 x
// 500.
void CSlideShowView::SizeToMovie() {
  constexpr int32_t kMargin = 60;
  movieView_->SetZoom({});
  gui::Size size = movieView_->GetFullSize();
  if (const ZT_MDIMainWindow* frame = ZT_MDIMainWindow::Instance()) {
    size = {std::min<int32_t>(size.width, frame->GetContentWidth() - kMargin),
            std::min<int32_t>(size.height, frame->GetContentHeight() - kMargin)};
  }
  SetSize(ZT_Size(size));
}

// ---- Commands

bool CSlideShowView::CanRebuild() const {
  if (!Owner() || CSelectionHelper::IsSelectionHelperRunning()) return false;
  const std::vector<int32_t> open = dataOf(*Owner()).GetCatalogIDs();
  // Records name their catalogs by number, so each of those must still be open. With records from
  // 1 and 3 while 1 and 2 are open, the answer is false.
  return std::ranges::all_of(catalogIDs_, [&](int32_t id) { return std::ranges::count(open, id) > 0; });
}

int16_t CSlideShowView::DoMenuCommand(int32_t command) {
  if (DispatchCommandToJava(command)) return kCommandHandled;
  // Without a controller the switch sees kCmd_None and takes the default, which still passes on
  // the real command. UpdateMenuStatus does the same, so the two lists of cases have to match.
  switch (movieView_->GetController() ? command : kCmd_None) {
    case kCmd_CloseWindow:
      return ZT_Window::DoMenuCommand(kCmd_Close);
    case kCmd_SlideShowSettings:
      if (CanRebuild()) ChangeSettings();
      return kCommandHandled;
    case kCmd_SaveSlideShow:
      AskAndSave();
      return kCommandHandled;
    case kCmd_MailSlideShow:
      MailMovie();
      return kCommandHandled;
    case kCmd_FullScreen:
    case kCmd_Loop:
      return movieView_->DoMenuCommand(command);
    default:
      return ZT_Window::DoMenuCommand(command);
  }
}

void CSlideShowView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  switch (movieView_->GetController() ? command : kCmd_None) {
    case kCmd_SlideShowSettings:
      if (CanRebuild()) enabler->EnableMenuCommand(command);
      return;
    case kCmd_CloseWindow:
    case kCmd_SaveSlideShow:
    case kCmd_MailSlideShow:
      return enabler->EnableMenuCommand(command);
    case kCmd_FullScreen:
    case kCmd_Loop:
      return movieView_->UpdateMenuStatus(command, enabler);
    default:
      return ZT_Window::UpdateMenuStatus(command, enabler);
  }
}

void CSlideShowView::ChangeSettings() {
  movieView_->Pause();
  if (!info::settleEditsBefore(kCmd_SlideShow, Owner())) return;
  // It may have been closed while the question was open.
  CCollectionWindow* owner = Owner();
  // A copy, so that prefs_ keeps describing the movie on show until a new one is built.
  CSlideShowPrefs prefs = prefs_;
  if (owner && askForSettings(*owner, prefs)) BuildAndShow(prefs);
}

void CSlideShowView::AskAndSave() {
  const CXString extension = u"mov";
  const CXString name = show_->fileName;
  const CXString filter = moduleString(Text::kMovieFilter);
  CFileDialogUnicode dialog(false, &extension, &name, kFileDialog_OverwritePrompt, &filter, this);
  dialog.SetWindowTitle(moduleString(Text::kSaveMovie));
  if (dialog.DoModal() == CFileDialogUnicode::kConfirmed) SaveMovie(dialog.GetPathName());
}

// Copies the finished file and replaces one at the path without asking; AskAndSave leaves that
// question to the dialog's prompt. errno belongs to the failed copy, so no other call may come
// before it is read.
bool CSlideShowView::SaveMovie(const CXString& path) const {
  return platform::copyFile(show_->path(), path.toUtf8(), platform::Existing::kReplace) ||
         reportError(ShowError::kNotSaved, path, SystemError{errno});
}

// Attaches a copy named after the slide show, not the file at show_->path(). The copy goes away
// with its folder unless the mail was sent.
void CSlideShowView::MailMovie() const {
  CInternetMail mail;
  if (!mail.init()) return;
  platform::TemporaryFolder folder;
  const CXString path = folder.path() + '/' + show_->fileName;
  mail.setSubject(show_->name);
  if (!folder) {
    reportError(ShowError::kNotSaved, show_->fileName, SystemError{errno});
  } else if (SaveMovie(path) && mail.attachFile(path) && mail.send()) {
    // The mail program reads an attachment whenever it likes, also when this program has ended.
    folder.keep();
  }
}
