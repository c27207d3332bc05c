// What every view that plays a movie has: the player, its picture and controls, the keys, and the commands for the
// zoom. A subclass says where picture and controls lie. Main thread only.
#pragma once

#include <memory>

#include "apps/folionix/preview/movie_bar.h"
#include "apps/folionix/preview/movie_zoom.h"
#include "apps/folionix/preview/preview_content.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/image.h"
#include "platform/media/player/player.h"

struct CAppEnv;

class CMovieView : public ZT_View, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  /// Positions run from 0 to this, over the part of the movie that is played.
  static constexpr int32_t kSliderUnits = 10000;

  ~CMovieView() override;

  /// Null without a movie. What follows then does nothing.
  media::Player* GetController() const { return player_.get(); }

  void Play();
  void Pause();
  /// Also goes back to the start.
  void Stop();
  /// Until a final seek the movie is paused, as while the slider is dragged; then it plays again if it did before.
  void Seek(int32_t amount, bool absolute, bool final);
  void ChangeVolume(bool louder);

  MovieZoom GetZoom() const { return zoom_; }
  void SetZoom(MovieZoom zoom);
  /// As the preferences say, or the last command for fitting. It stays so while the view is resized, until the user
  /// zooms.
  void FitMovie();
  /// Of the zoomed movie with its controls.
  gui::Size GetFullSize() const;

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  void OnSetSize(const ZT_Size& size) override;

 protected:
  struct Layout {
    gui::Rect picture;
    gui::Rect bar;
  };

  /// `host` and `collection` are null outside a preview.
  CMovieView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, PreviewHost* host,
             CMultiCatalogCollection* collection);

  /// The movie's source must stay until `StopPlayer`.
  bool StartPlayer(const media::Movie& movie);
  void StopPlayer();
  /// Null when the record's catalog has none.
  CAppEnv* EnvironmentOf(const tRecordRec& record) const;

  virtual Layout LayoutMovie() const = 0;
  virtual void ZoomIn() = 0;
  virtual void ZoomOut() = 0;
  /// The size in which frames are shown, and the repainting of a new one.
  virtual gui::Size FrameSize() const { return zoom_.scaled(naturalSize_); }
  virtual void ShowFrame();
  void UpdateFrameSize();
  /// False for a key that does not control the movie.
  bool HandleKey(uint16_t key, bool isCharacter);
  void TogglePlaying();

  void OnDrawSelf(ZT_Region& region) override;
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void SetTargetSelf() override;
  void HideSelf() override;

  PreviewHost* const host_;
  /// Empty for a sound.
  gui::Size naturalSize_;
  gui::Image frame_;

 private:
  MovieBar Bar() const;
  void DragTo(int32_t x, bool final);
  void DrawSoundSign(gui::Port& port) const;
  void FitCommand(MovieFit fit);
  /// `message` goes with the broadcast of the change.
  void FitInto(const ZT_Size& room, int32_t message);
  void Rescale(MovieZoom zoom, int32_t message);
  std::optional<int32_t> PreviewSize() const;
  /// Shows what the player has now, and goes on doing so while it is busy.
  void FollowPlayer();
  void Tick();

  CMultiCatalogCollection* const collection_;
  std::unique_ptr<media::Player> player_;
  gui::Timer ticker_{[this] { Tick(); }};
  tPreviewPreferencesRec preferences_;
  MovieZoom zoom_;
  bool isFitted_ = false;
  /// Hundredths of a decibel below the full volume.
  int32_t attenuation_ = 0;
  /// While a seek is under way, whether the movie played before it.
  std::optional<bool> playedBeforeSeek_;
  double shownPosition_ = 0;
};
