/*
 * Plays an asset from its own file. Opening drops the previous movie, turns away what is no movie,
 * starts a player on the newly opened file and only then keeps that file. The player works on the
 * file's movie, so the file must stay until the player has stopped.
 */
#include "apps/folionix/preview/movie_file_view.h"

#include "apps/folionix/preview/movie_file.h"
#include "base/error/error.h"
#include "model/session/app_env.h"

CPreviewDirectShowView::CPreviewDirectShowView(ZT_View* superview, ZT_M_Commander* superCommander,
                                               const ZT_S_PaneInfo& info, PreviewHost& host,
                                               CMultiCatalogCollection* collection)
    : CMovieView(superview, superCommander, info, &host, collection) {}

// The file is a member of this class and would go before the base's player, so the player is
// stopped here first.
CPreviewDirectShowView::~CPreviewDirectShowView() { ReleaseMovie(); }

bool CPreviewDirectShowView::OpenMovie(const tRecordRec& record, IAssetAccess* access) {
  const ErrorSilencer silence;
  ReleaseMovie();
  if (!MovieFile::isMovie(access)) return false;
  const CAppEnv* env = EnvironmentOf(record);
  auto file = MovieFile::open(access, env ? env->assetStoreMgr.get() : nullptr);
  if (!file || !StartPlayer(file->movie())) return false;
  file_ = std::move(file);
  name_ = previewAssetName(access);
  if (const auto& range = file_->range()) GetController()->setRange(range->start, range->stop);
  FitMovie();
  return true;
}

void CPreviewDirectShowView::ReleaseMovie() {
  StopPlayer();
  file_.reset();
}

CXString CPreviewDirectShowView::GetTitle() const {
  const media::Player* player = GetController();
  if (!player) return {};
  const double length = player->end() - player->start();
  const CXString title = length > 0 ? name_ + " (" + movieTimeText(length) + ')' : name_;
  return naturalSize_.width > 0 ? title + ' ' + GetZoom().text() : title;
}

// In a view of 800 by 628, a movie shown at 400 by 300 has its corner at (200, 178). One that is
// too large gets a negative offset and is cut evenly on both sides.
CMovieView::Layout CPreviewDirectShowView::LayoutMovie() const {
  const gui::Rect below{0, MovieBar::kHeight, Width(), Height()};
  const gui::Size size = naturalSize_.width > 0 ? GetZoom().scaled(naturalSize_) : below.size();
  const gui::Point corner{(below.width() - size.width) / 2, below.top + (below.height() - size.height) / 2};
  return {gui::Rect::at(corner, size), {0, 0, Width(), MovieBar::kHeight}};
}
