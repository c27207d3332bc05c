// Views for a movie that somebody else has opened: it is shown with its controls beneath it, can loop, and can take the
// whole screen. Main thread only.
#pragma once

#include "apps/folionix/preview/movie_view.h"
#include "interfaces/plugins/movie_object.h"

class MovieScreen;

class CQuickTimeView : public CMovieView {
 public:
  CQuickTimeView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                 PreviewHost* host = nullptr, CMultiCatalogCollection* collection = nullptr);
  ~CQuickTimeView() override;

  /// The movie's source must stay until it is detached, another one is attached, or the view goes.
  bool AttachMovie(const media::Movie& movie);
  void DetachMovie();
  CXString GetZoomText() const { return GetZoom().text(); }

  bool IsLooping() const { return GetController() && GetController()->isLooping(); }
  void SetLooping(bool looping);
  bool IsFullScreen() const { return screen_ != nullptr; }
  /// Leaving pauses the movie.
  void ToggleFullScreen();

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;

 private:
  Layout LayoutMovie() const override;
  void ZoomIn() override { SetZoom(GetZoom().larger().value_or(kLargestMovieZoom)); }
  void ZoomOut() override { SetZoom(GetZoom().smaller().value_or(kSmallestMovieZoom)); }
  gui::Size FrameSize() const override;
  void ShowFrame() override;
  /// A preview window has a full screen of its own.
  bool HasOwnFullScreen() const { return naturalSize_.width > 0 && !(host_ && host_->IsInPreviewWindow()); }

  std::unique_ptr<MovieScreen> screen_;
};

/// The preview's second choice: the movie that one of the filters makes of the asset.
class CPreviewQuickTimeView final : public CQuickTimeView, public PreviewMovieContent {
 public:
  CPreviewQuickTimeView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                        PreviewHost& host, CMultiCatalogCollection* collection)
      : CQuickTimeView(superview, superCommander, info, &host, collection) {}
  ~CPreviewQuickTimeView() override { ReleaseMovie(); }

  ZT_View& AsView() override { return *this; }
  ZT_M_Commander& AsCommander() override { return *this; }
  ZT_M_Broadcaster& AsBroadcaster() override { return *this; }
  bool OpenMovie(const tRecordRec& record, IAssetAccess* access) override;
  void ReleaseMovie() override;
  CXString GetTitle() const override { return name_ + ' ' + GetZoomText(); }
  ZT_Size GetPreferredSize() const override { return ZT_Size(GetFullSize()); }
  void FitContent() override { FitMovie(); }

 private:
  CInterfacePtr<IQuickTimeMovie> movieObject_;
  CXString name_;
};
