// The preview's first choice for a movie or sound: it plays the asset's file, or the scene of it that the asset stands
// for, centred below a strip of controls. Main thread only.
#pragma once

#include "apps/folionix/preview/movie_view.h"

class MovieFile;

class CPreviewDirectShowView final : public CMovieView, public PreviewMovieContent {
 public:
  CPreviewDirectShowView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                         PreviewHost& host, CMultiCatalogCollection* collection);
  ~CPreviewDirectShowView() override;

  ZT_View& AsView() override { return *this; }
  ZT_M_Commander& AsCommander() override { return *this; }
  ZT_M_Broadcaster& AsBroadcaster() override { return *this; }
  bool OpenMovie(const tRecordRec& record, IAssetAccess* access) override;
  void ReleaseMovie() override;
  /// The asset's name, the length and the zoom.
  CXString GetTitle() const override;
  ZT_Size GetPreferredSize() const override { return ZT_Size(GetFullSize()); }
  void FitContent() override { FitMovie(); }

 private:
  Layout LayoutMovie() const override;
  void ZoomIn() override { SetZoom(GetZoom().larger().value_or(GetZoom())); }
  void ZoomOut() override { SetZoom(GetZoom().smaller().value_or(GetZoom())); }

  std::unique_ptr<MovieFile> file_;
  CXString name_;
};
