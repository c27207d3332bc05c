// A movie view's player, zoom and drawing.
#include "apps/folionix/preview/movie_view.h"

#include <cmath>

#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "interfaces/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "platform/gui/screen.h"
#include "platform/system/sound_module.h"
#include "services/preferences/preferences.h"

namespace {

constexpr std::chrono::milliseconds kTick{8};
// In seconds of the movie: while it plays, the controls are redrawn about 25 times for each second
// of it.
constexpr double kBarRefreshSeconds = 0.04;
constexpr gui::Size kSoundSize{410, 96};
/// Beyond this, frames are enlarged only where they are drawn.
constexpr media::Size kLargestFrame{3840, 2400};
constexpr int32_t kLeastAttenuation = 100;
constexpr int32_t kMostAttenuation = 10000;

std::unique_ptr<sound::Stream> openSpeaker(const sound::Format& format) {
  sound::Device* device = sound::loadDevice();
  return device ? device->openStream(format) : nullptr;
}

// The attenuation is in hundredths of a decibel: 0 gives a gain of 1, and 2000 gives 0.1.
double gainOf(int32_t attenuation) { return std::pow(10, -attenuation / 2000.0); }

gui::Size toGui(media::Size size) { return {static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)}; }

}  // namespace

CMovieView::CMovieView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, PreviewHost* host,
                       CMultiCatalogCollection* collection)
    : ZT_View(superview, info), ZT_M_Commander(superCommander), host_(host), collection_(collection) {
  SetUseBackgroundColor(true);
  SetCanBecomeTarget(true);
}

CMovieView::~CMovieView() = default;

// Null without a collection, or when the record's catalog or its environment cannot be found.
CAppEnv* CMovieView::EnvironmentOf(const tRecordRec& record) const {
  CInterfacePtr<ICatalog> catalog;
  CAppEnv* env = nullptr;
  const bool found = collection_ &&
                     SUCCEEDED(collection_->peekIAssetTagSuperCollection()->getCatalogByID(
                         record.catalogID, catalog.out(), nullptr, nullptr)) &&
                     collection_->peekPictaraSession()->getDefaultAppEnvByICatalog(catalog, &env);
  return found ? env : nullptr;
}

// ---- Playing

bool CMovieView::StartPlayer(const media::Movie& movie) {
  // The old player goes first, so a failed start leaves the view empty. The volume belongs to the
  // view and carries over to the next movie. The preferences are read here, so callers fit the
  // movie only after this has succeeded.
  StopPlayer();
  auto opened = media::Player::open(movie, {.openSpeaker = openSpeaker});
  if (!opened) return false;
  player_ = std::move(*opened);
  player_->setVolume(gainOf(attenuation_));
  naturalSize_ = toGui(player_->size());
  if (host_) {
    preferences_ = host_->GetPreviewPreferences();
    SetBackgroundColor(host_->GetPreviewBackground());
  }
  return true;
}

void CMovieView::StopPlayer() {
  // Tick uses the player without a check, so the ticker must stop before the player goes.
  ticker_.stop();
  player_.reset();
  frame_ = {};
  naturalSize_ = {};
  playedBeforeSeek_.reset();
}

void CMovieView::Play() {
  if (player_) player_->play();
  FollowPlayer();
}

void CMovieView::Pause() {
  if (player_) player_->pause();
  FollowPlayer();
}

void CMovieView::TogglePlaying() { player_ && player_->isPlaying() ? Pause() : Play(); }

void CMovieView::Stop() {
  if (!player_) return;
  player_->pause();
  // Goes back to the start of the range, which for a scene is not the start of the file.
  player_->seek(player_->start());
  FollowPlayer();
}

// While the slider is dragged, calls come with `final` false: the first one notes whether the
// movie was playing and pauses it, and later ones leave that note alone. The final call takes the
// note and resumes if it says so, unless the end was reached. A single final call leaves the
// player playing or paused as it was.
void CMovieView::Seek(int32_t amount, bool absolute, bool final) {
  if (!player_ || player_->end() <= player_->start()) return;
  if (!final && !playedBeforeSeek_) {
    playedBeforeSeek_ = player_->isPlaying();
    player_->pause();
  }
  // A quarter of kSliderUnits in a movie of 60 s is 15 s, counted from the start or from the
  // current position.
  const double distance = (player_->end() - player_->start()) * amount / kSliderUnits;
  player_->seek((absolute ? player_->start() : player_->position()) + distance);
  const bool resume = final && std::exchange(playedBeforeSeek_, std::nullopt).value_or(false);
  if (resume && player_->position() < player_->end()) player_->play();
  FollowPlayer();
}

// Quieter goes from 0 to 100, 200, 400 and so on up to 6400, then stays at 10000. Louder halves
// the value, and whatever falls below 100 becomes 0, so full volume is reached.
void CMovieView::ChangeVolume(bool louder) {
  attenuation_ = louder ? attenuation_ / 2 : std::clamp(2 * attenuation_, kLeastAttenuation, kMostAttenuation);
  if (attenuation_ < kLeastAttenuation) attenuation_ = 0;
  if (player_) player_->setVolume(gainOf(attenuation_));
}

// Called after each change to the player. The ticker may have stopped while the player was idle,
// and without it no new frame would be fetched.
void CMovieView::FollowPlayer() {
  if (!player_) return;
  if (!ticker_.isRunning()) ticker_.start(kTick);
  GetPlatformWindow()->invalidate(LayoutMovie().bar, false);
}

void CMovieView::Tick() {
  // Noted before the update, which may reach the end and stop the playing. Only that change leads
  // to Stop, so a movie that was already paused is not rewound.
  const bool played = player_->isPlaying();
  if (const auto frame = player_->update()) {
    frame_ = gui::Image::fromPixels(toGui(frame->size), gui::PixelLayout::kBgrx32, frame->pixels, frame->rowBytes());
    ShowFrame();
  }
  // Returns with the ticker running, so that the next ticks can fetch the frame at the start.
  if (played && !player_->isPlaying()) return Stop();
  if (std::abs(player_->position() - shownPosition_) >= kBarRefreshSeconds) {
    shownPosition_ = player_->position();
    FollowPlayer();
  }
  // Comes last, because FollowPlayer above would start the ticker again.
  if (!player_->isBusy()) ticker_.stop();
}

void CMovieView::HideSelf() {
  Pause();
  ZT_View::HideSelf();
}

// ---- Zoom

void CMovieView::SetZoom(MovieZoom zoom) {
  // From now on a new size of a hosted view leaves the zoom alone. Without a host, OnSetSize still
  // fits the movie.
  isFitted_ = false;
  Rescale(zoom, 0);
}

void CMovieView::Rescale(MovieZoom zoom, int32_t message) {
  // Keeps both terms at 1 or more, so that scaling never divides by zero.
  zoom_ = {std::max(zoom.numerator, 1), std::max(zoom.denominator, 1)};
  UpdateFrameSize();
  GetPlatformWindow()->invalidate();
  BroadcastMessage({this, kMessageType_PreviewChanged, message});
}

// Asks the player for frames in screen pixels: a width of 640 at a scale of 1.5 asks for 960, as
// long as that fits kLargestFrame. The ticker is started so that a paused movie also gets its
// frame in the new size.
void CMovieView::UpdateFrameSize() {
  if (!player_) return;
  const auto inPixels = [](int32_t length) {
    return static_cast<uint32_t>(std::max(1.0, length * gui::screenScale()));
  };
  player_->setFrameSize(media::fitInside({inPixels(FrameSize().width), inPixels(FrameSize().height)}, kLargestFrame));
  FollowPlayer();
}

// Has a value only when the preferences choose the preview size and that size can be read.
std::optional<int32_t> CMovieView::PreviewSize() const {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CApplicationPreferences> application;
  int32_t size = 0;
  const bool found = collection_ && preferences_.imageSize == static_cast<int32_t>(MovieFit::kPreviewSize) &&
                     collection_->peekPictaraSession()->getPreferences(preferences.out()) &&
                     preferences->getApplicationPreferences(application.out()) &&
                     application->getPreviewSize(static_cast<tImageViewSize>(preferences_.otherSize), &size);
  return found ? std::optional(size) : std::nullopt;
}

void CMovieView::FitMovie() { FitInto(host_ ? host_->GetAvailableSize() : GetSize(), 0); }

void CMovieView::FitInto(const ZT_Size& room, int32_t message) {
  isFitted_ = true;
  // The controls take their share first: a room 600 high leaves 572 for the picture.
  Rescale(fittedZoom(preferences_, naturalSize_, {room.Width(), room.Height() - MovieBar::kHeight}, PreviewSize()),
          message);
}

void CMovieView::FitCommand(MovieFit fit) {
  chooseFit(preferences_, fit);
  FitMovie();
}

// A picture of 100 by 80 needs 240 by 108, since the controls set the least width. A sound takes
// 410 by 124.
gui::Size CMovieView::GetFullSize() const {
  const gui::Size picture = naturalSize_.width > 0 ? zoom_.scaled(naturalSize_) : kSoundSize;
  return {std::max(picture.width, MovieBar::kLeastWidth), picture.height + MovieBar::kHeight};
}

void CMovieView::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  // A window that has only followed the movie is smaller by what was lost in rounding.
  const bool snug = size == ZT_Size(GetFullSize());
  // The message differs from the 0 that FitMovie sends, so listeners can tell a fit that follows a
  // new size from one that was asked for.
  if (player_ && (isFitted_ || !host_) && !snug) FitInto(size, kPreviewMessage_KeepWindowSize);
  GetPlatformWindow()->invalidate();
}

// ---- Drawing

MovieBar CMovieView::Bar() const {
  // Needs a player. Time counts from the start of the range, so a scene begins at 0. During a drag
  // the noted state stands in for the paused player, which keeps the play button from changing.
  const double elapsed = player_->position() - player_->start();
  const bool playing = playedBeforeSeek_.value_or(player_->isPlaying());
  return {LayoutMovie().bar, {playing, playing || elapsed > 0, elapsed, player_->end() - player_->start()}};
}

void CMovieView::ShowFrame() { GetPlatformWindow()->invalidate(LayoutMovie().picture, false); }

void CMovieView::OnDrawSelf(ZT_Region&) {
  gui::Port* port = ZT_Canvas::PortOf(GetCanvas());
  if (!player_ || !port) return;
  // A sound has no picture size, so the sign fills the place of the picture. The controls are
  // drawn last, as a large picture may reach beneath them.
  if (naturalSize_.width == 0) DrawSoundSign(*port);
  port->drawImage(frame_, frame_.bounds(), LayoutMovie().picture);
  Bar().Draw(*port);
}

void CMovieView::DrawSoundSign(gui::Port& port) const {
  constexpr int32_t kSignSize = 56;
  // Restores the port's font and colours on return, so the controls drawn next do not inherit
  // them.
  const gui::PortStateGuard guard(port);
  const gui::Rect area = LayoutMovie().picture;
  const ZT_RGBColor background = GetBackgroundColor();
  port.fill(area, {background});
  port.state().font = gui::Font({.pixelSize = kSignSize});
  // Mixes the background with white when it is dark and with black when it is light, so the sign
  // stands out on either.
  port.state().textColor = theme::mixed(background, background.IsDarkColor() ? gui::kWhite : gui::kBlack, 50);
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText(area, u"\u266B", {.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true});
}
