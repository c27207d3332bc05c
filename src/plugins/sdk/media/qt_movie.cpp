/*
 * Opens a movie when it is first needed and gives it out as a player's object, as a poster or as
 * values in a record. WriteInformation first finds out what the record wants, then prefers a
 * summary that another filter left there, and opens the file only when that is not enough. The
 * poster and the summary are both taken from the one movie that OpenMovie keeps.
 */
#include "plugins/sdk/media/qt_movie.h"

#include <algorithm>

#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

using namespace record_field_uid;
using media::Annotation;

constexpr size_t kLongestAnnotation = 255;
constexpr int32_t kDefaultPoster = 2002;

constexpr std::pair<Annotation, GUID> kAnnotationFields[] = {
    {Annotation::kOriginalFormat, movie_field_uid::kOriginalFormat},
    {Annotation::kRequirements, movie_field_uid::kRequirements},
    {Annotation::kCopyright, kCopyrightNotice},
    {Annotation::kDirector, movie_field_uid::kDirector},
    {Annotation::kProducer, movie_field_uid::kProducer},
    {Annotation::kPerformers, movie_field_uid::kPerformers},
    {Annotation::kSource, kSource},
    {Annotation::kInformation, movie_field_uid::kInformation},
    {Annotation::kWriter, movie_field_uid::kWriter},
};

std::optional<bool> wantsAnything(IAssetInformation* record) {
  // Only a clear "no" goes on to the fields. A wanted picture settles the matter, and no answer is
  // returned as it is, which makes WriteInformation fail.
  if (const auto picture = filter::wantsPicture(record); picture.value_or(true)) return picture;
  std::vector<GUID> fields = {kDuration};
  for (const auto& [annotation, field] : kAnnotationFields) fields.push_back(field);
  return filter::wantsAny(record, fields);
}

/// Sounds and films in RIFF files have theirs in the encoding of the computer that wrote them.
CXString asOneLine(std::string_view annotation) {
  std::string line(text::utf8Prefix(annotation, kLongestAnnotation));
  // Each character is replaced by itself, so a line break of two characters leaves two spaces.
  std::ranges::replace(line, '\r', ' ');
  std::ranges::replace(line, '\n', ' ');
  return text::isValidUtf8(line) ? text::fromUtf8(line) : text::fromForeign(line);
}

bool writeSummary(IAssetInformation* record, const MovieSummary& movie) {
  // Sounds have no picture size, and their measures are left out; the duration is stored for them
  // too.
  const bool hasMeasures = (movie.size.empty() || filter::storeMeasures(record, movie.size, {}, color_mode::kColor)) &&
                           filter::storeReal(record, kDuration, movie.duration);
  return hasMeasures && std::ranges::all_of(kAnnotationFields, [&](const auto& row) {
           return SUCCEEDED(CFilterModule::SetStringField(record, row.second, asOneLine(movie.annotation(row.first))));
         });
}

}  // namespace

CInterfacePtr<IPixmap> LoadDefaultPosterPixmap() { return filter::builtInPixmap(kDefaultPoster); }

media::Movie* CQTMovie::OpenMovie() {
  // Later calls get the same movie. After a failure nothing is kept, so the next call tries again.
  if (movie_) return movie_.get();
  // Kept in the object because the movie is opened on this source.
  source_ = StreamSource::open(asset_);
  if (!source_) return nullptr;
  CXString extension = filter::extensionOf(asset_);
  extension.toLower();
  auto opened = media::Movie::open(*source_, extension.toUtf8());
  if (!opened) {
    plug_in::fail(plug_in::KitError::kMovieUnreadable, static_cast<int32_t>(opened.status()));
    return nullptr;
  }
  movie_ = std::move(*opened);
  return movie_.get();
}

CInterfacePtr<IPixmap> CQTMovie::GetPosterPixmap(media::Size box) {
  // The movie must be open by now. Only one without a picture gets the built-in poster; when a
  // film's own cannot be made, the answer is null.
  auto poster = movie_->poster(box);
  if (poster) return makeObject<CGWorldPixmap>(std::move(*poster));
  return movie_->info().size.empty() ? LoadDefaultPosterPixmap() : nullptr;
}

HRESULT CQTMovie::WriteInformation(IAssetInformation* record) {
  const auto wanted = wantsAnything(record);
  if (!wanted) return E_FAIL;
  if (!*wanted) return S_OK;
  // A summary holds no frames, so a wanted thumbnail calls for the file itself.
  const MovieSummary* known = filter::wants(record, kThumbnail) ? nullptr : FindMovieSummary(record, asset_);
  if (known) return toResult(writeSummary(record, *known));
  // The order matters: the movie may be used only after OpenMovie has succeeded, and the values
  // are stored before the thumbnail is tried.
  return toResult(OpenMovie() && writeSummary(record, MovieSummary(*movie_)) && writeThumbnail(record));
}

void CQTMovie::LeaveSummary(IAssetInformation* record) const {
  // Does nothing unless the movie has been opened; it is not opened for this.
  if (movie_) LeaveMovieSummary(record, asset_, MovieSummary(*movie_));
}

bool CQTMovie::writeThumbnail(IAssetInformation* record) {
  if (!filter::wants(record, kThumbnail)) return true;
  const uint32_t side = filter::thumbnailSize(options_);
  // A movie whose frames cannot be decoded still has its other values.
  const auto poster = GetPosterPixmap({side, side});
  return !poster || SUCCEEDED(record->setPixmap(kThumbnail, poster));
}

HRESULT CQTMovie::GetObject(const IID& iid, void** object) {
  // Other interfaces are refused before the file is touched.
  if (iid != IQuickTimeMovie::kIID && iid != IPixmap::kIID) return E_NOTIMPL;
  if (!OpenMovie()) return E_FAIL;
  return iid == IPixmap::kIID ? filter::handOutObject(GetPosterPixmap({}), object) : QueryInterface(iid, object);
}

HRESULT CQTMovie::GetMovie(media::Movie** movie) {
  *movie = movie_.get();
  return S_OK;
}
