/*
 * Shows a movie that is owned elsewhere, and can move its picture to a window over the whole
 * screen. While that window exists, the frame size and the repainting are taken from it instead of
 * the view, and its keys come back to the view. The preview variant gets its movie from a filter's
 * object and holds on to that object for as long as the player runs.
 */
#include "apps/folionix/preview/movie_object_view.h"

#include "apps/folionix/preview/movie_screen.h"
#include "apps/folionix/preview/preview_commands.h"
#include "base/error/error.h"
#include "framework/menus/menu_enabler.h"
#include "interfaces/assets/asset_access.h"
#include "model/session/app_env.h"
#include "platform/media/formats.h"

namespace {

/// Spares the filters the question for the great mass of assets.
bool isNamedAsPicture(IAssetAccess* access) {
  CXString extension;
  access->GetExtension(&extension);
  const media::Format* format = media::formatForExtension(extension.toUtf8());
  return format && format->kind == media::FormatKind::kStill;
}

}  // namespace

CQuickTimeView::CQuickTimeView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                               PreviewHost* host, CMultiCatalogCollection* collection)
    : CMovieView(superview, superCommander, info, host, collection) {}

// Defined here because destroying the unique_ptr needs the complete MovieScreen, which the header
// only declares.
CQuickTimeView::~CQuickTimeView() = default;

bool CQuickTimeView::AttachMovie(const media::Movie& movie) {
  DetachMovie();
  if (!StartPlayer(movie)) return false;
  FitMovie();
  return true;
}

void CQuickTimeView::DetachMovie() {
  // The screen holds a reference to the view's frame, so it goes before the player and the frame
  // are cleared.
  screen_.reset();
  StopPlayer();
}

void CQuickTimeView::SetLooping(bool looping) {
  if (media::Player* player = GetController()) player->setLooping(looping);
}

CMovieView::Layout CQuickTimeView::LayoutMovie() const {
  const gui::Size full = GetFullSize();
  const gui::Rect box =
      gui::Rect::at({std::max(0, (Width() - full.width) / 2), std::max(0, (Height() - full.height) / 2)}, full);
  // A picture narrower than the controls is centred above them: at 100 wide in a box of 240 it
  // starts 70 from the left.
  const gui::Size size{naturalSize_.width > 0 ? GetZoom().scaled(naturalSize_.width) : full.width,
                       full.height - MovieBar::kHeight};
  // The controls stay within reach when the movie is larger than the view.
  const int32_t bottom = std::min<int32_t>(box.bottom, Height());
  return {gui::Rect::at({box.left + (full.width - size.width) / 2, box.top}, size),
          {box.left, bottom - MovieBar::kHeight, std::min<int32_t>(box.right, Width()), bottom}};
}

// ---- Full screen

void CQuickTimeView::ToggleFullScreen() {
  // Escape on the full screen arrives here from the screen's own message handler, so this destroys
  // the window while its handler is still running.
  if (screen_) {
    screen_.reset();
    Pause();
    GetPlatformWindow()->invalidate();
    GetPlatformWindow()->activateWindow();
    GetPlatformWindow()->setFocus();
  } else if (GetController()) {
    const auto onKey = [this](uint16_t key, bool isCharacter) {
      if (key == gui::kKeyEscape) return ToggleFullScreen();
      HandleKey(key, isCharacter);
    };
    // The frame is passed by reference, so each new one that Tick stores is there for the screen
    // to draw, and a repaint is enough.
    screen_ = std::make_unique<MovieScreen>(frame_, naturalSize_, GetBackgroundColor(), onKey);
  }
  // Must follow the change of screen_, which decides the size that FrameSize reports.
  UpdateFrameSize();
}

gui::Size CQuickTimeView::FrameSize() const {
  return screen_ ? screen_->PictureRect().size() : CMovieView::FrameSize();
}

void CQuickTimeView::ShowFrame() { screen_ ? screen_->Refresh() : CMovieView::ShowFrame(); }

// Covers Escape when the view has the keys. When the screen has them, they come through onKey.
bool CQuickTimeView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key != gui::kKeyEscape || !screen_) return CMovieView::OnKeyDown(key, event);
  ToggleFullScreen();
  return true;
}

// ---- Commands

int16_t CQuickTimeView::DoMenuCommand(int32_t command) {
  if (command == kCmd_Loop) {
    SetLooping(!IsLooping());
  } else if (command == kCmd_FullScreen && HasOwnFullScreen()) {
    ToggleFullScreen();
  } else {
    return CMovieView::DoMenuCommand(command);
  }
  return kCommandHandled;
}

void CQuickTimeView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command == kCmd_Loop) enabler->SetItemMark(command, 0, IsLooping());
  // Looping can be chosen even without a movie, but then has no effect. Full screen goes to the
  // base class when the view has none of its own.
  if (command == kCmd_Loop || (command == kCmd_FullScreen && HasOwnFullScreen())) {
    enabler->EnableMenuCommand(command);
  } else {
    CMovieView::UpdateMenuStatus(command, enabler);
  }
}

// ---- In a preview

bool CPreviewQuickTimeView::OpenMovie(const tRecordRec& record, IAssetAccess* access) {
  const ErrorSilencer silence;
  ReleaseMovie();
  // A picture is left without an environment, which ends the attempt below before a filter is
  // asked.
  const CAppEnv* env = isNamedAsPicture(access) ? nullptr : EnvironmentOf(record);
  CInterfacePtr<IQuickTimeMovie> object;
  media::Movie* movie = nullptr;
  if (!env ||
      FAILED(env->filterMgr->GetAssetObject(access, IQuickTimeMovie::kIID, 0, 0, reinterpret_cast<void**>(object.out()),
                                            nullptr)) ||
      !object || FAILED(object->GetMovie(&movie)) || !movie) {
    return false;
  }
  name_ = previewAssetName(access);
  if (!AttachMovie(*movie)) return false;
  // Until here the local pointer keeps the movie alive. If attaching fails, the object is let go
  // and no player is left that uses it.
  movieObject_ = object;
  return true;
}

void CPreviewQuickTimeView::ReleaseMovie() {
  // The player has to stop before the object that owns its movie is released.
  DetachMovie();
  movieObject_ = nullptr;
}
