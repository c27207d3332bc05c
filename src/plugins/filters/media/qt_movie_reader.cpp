/*
 * Answers as a filter for the formats in the media layer's table, where a format's index is its
 * number in every call. Questions about a format go through describe(). Questions about an asset
 * first pass matchingFormat(), which turns down foreign extensions, and then go to a CQTGraphic
 * for stills or a CQTMovie for everything else, made for that one call. NewReadAhead prepares the
 * thumbnail that CQTGraphic looks for later.
 */
#include "plugins/filters/media/qt_movie_reader.h"

#include "interfaces/assets/filter_mgr.h"
#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/media/formats.h"
#include "plugins/filters/media/early_thumbnail.h"
#include "plugins/filters/media/qt_graphic.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/media/qt_movie.h"
#include "plugins/sdk/media/stream_source.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

using namespace record_field_uid;
using enum BaseType;

constexpr auto kMovieFields = std::to_array<tFieldInfoRec>({
    {kSource, kString, 10001},
    {movie_field_uid::kRequirements, kString, 10002},
    {movie_field_uid::kDirector, kString, 10003},
    {movie_field_uid::kProducer, kString, 10004},
    {movie_field_uid::kPerformers, kString, 10005},
    {movie_field_uid::kInformation, kString, 10006},
    {movie_field_uid::kWriter, kString, 10007},
    {movie_field_uid::kOriginalFormat, kString, 10008},
    {kDuration, kReal, 10023},
    {kCopyrightNotice, kString, 10009},
});
// The test expects 17 fields from this joined list, so a new field changes that number as well.
constexpr auto kFields = joinFields(filter::kPictureFields, kMovieFields);

/// The formats that have a name in the string list, by Mac type. The others keep the media layer's.
constexpr std::pair<std::string_view, int32_t> kFormatNames[] = {
    {"MooV", 1000}, {"VfW ", 1001}, {"FLI ", 1002}, {"GIFf", 1003}, {"dvc!", 1004}, {"AIFF", 1006},
    {"WAVE", 1008}, {"ULAW", 1010}, {"celp", 1011}, {"PICT", 1012}, {".SGI", 1013}, {"BMPf", 1014},
    {"JPEG", 1015}, {"PNGf", 1017}, {"8BPS", 1018}, {"TPIC", 1020}, {"TIFF", 1021}, {"MPEG", 1025},
};

// The number comes from the caller, so both ends are checked: -1 and the number of formats both
// give null.
const media::Format* formatAt(int32_t index) {
  return index >= 0 && index < std::ssize(media::formats()) ? &media::formats()[index] : nullptr;
}

// The four characters are compared as a whole, so the space in "VfW " counts.
CXString nameOf(const media::Format& format) {
  for (const auto& [macType, name] : kFormatNames) {
    if (macType == format.macType) return plug_in::string(name);
  }
  return format.name;
}

/// Recorded television, whose extension is also that of translations.
bool isRecording(IAssetAccess* asset) {
  // The extension is checked first, so that only .ts files are opened. Errors are silenced because
  // a translation with this extension is a foreign file, not a damaged one.
  if (!filter::hasExtension(asset, {"ts"})) return false;
  const ErrorSilencer silence;
  const auto source = StreamSource::open(asset);
  return source && media::IsRegisteredMediaFile(*source);
}

/// The format, if the asset has one of its extensions. No decoder starts for the many calls that end here.
const media::Format* matchingFormat(IAssetAccess* asset, int32_t index) {
  const media::Format* format = formatAt(index);
  // One return serves two cases: null for a number out of range, and the format for a fitting
  // extension.
  if (!format || filter::hasExtension(asset, format->extensions)) return format;
  // Looked up once, and comparable by address because it points into the same table. A .ts file
  // can thus match only the format that owns "mts", and is opened for no other.
  static const media::Format* const recordings = media::formatForExtension("mts");
  return format == recordings && isRecording(asset) ? format : nullptr;
}

template <class Describe>
HRESULT describe(int32_t index, CXString* text, Describe textOf) {
  const media::Format* format = formatAt(index);
  if (!format) return E_FAIL;
  *text = textOf(*format);
  return S_OK;
}

}  // namespace

CQtMovieReader::CQtMovieReader() : ComDerived(kFields) {}

HRESULT CQtMovieReader::GetFormatCount(int32_t* count) {
  *count = static_cast<int32_t>(media::formats().size());
  return S_OK;
}

HRESULT CQtMovieReader::GetFormatName(int32_t format, uint8_t, CXString* name) {
  return describe(format, name, nameOf);
}

HRESULT CQtMovieReader::GetFormatExtension(int32_t format, CXString* extension) {
  // The first extension of the list stands for the format, so the list must not be empty.
  return describe(format, extension, [](const media::Format& each) { return each.extensions.front(); });
}

HRESULT CQtMovieReader::GetFormatMacType(int32_t format, CXString* type) {
  return describe(format, type, [](const media::Format& each) { return each.macType; });
}

HRESULT CQtMovieReader::GetFormatMacCreator(int32_t format, CXString* creator) {
  // A valid number gets an empty creator and success; a wrong one still fails in describe().
  return describe(format, creator, [](const media::Format&) { return CXString(); });
}

HRESULT CQtMovieReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const media::Format* matched = matchingFormat(asset, format);
  if (!matched) return E_FAIL;
  const HRESULT result = matched->kind == media::FormatKind::kStill
                             ? CQTGraphic(options(), asset).GetAssetInformation(record)
                             : makeObject<CQTMovie>(options(), asset)->WriteInformation(record);
  // Written even after a failure, so that a damaged file still shows its format. Only a success
  // marks the file as readable.
  SetStringField(record, kFileFormat, nameOf(*matched));
  if (SUCCEEDED(result)) filter::noteReadableFile(record);
  return result;
}

HRESULT CQtMovieReader::NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) {
  // The kind is checked before the asset, because matchingFormat() may have to open a file.
  // S_FALSE says that there is nothing to prepare, which is no error.
  const media::Format* offered = formatAt(format);
  if (!offered || offered->kind != media::FormatKind::kStill || !matchingFormat(asset, format)) return S_FALSE;
  // The side must come from the same option as in CQTGraphic, which discards a thumbnail of
  // another side.
  const auto thumbnail = readThumbnailAhead(asset, filter::thumbnailSize(options()));
  return thumbnail ? thumbnail.handOut(work) : S_FALSE;
}

HRESULT CQtMovieReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t,
                                       void** object) {
  if (iid != IQuickTimeMovie::kIID && iid != IPixmap::kIID && iid != IColorSyncPixmap::kIID) return E_NOTIMPL;
  const media::Format* matched = matchingFormat(asset, format);
  if (!matched) return E_FAIL;
  // The width alone decides; the height isn't looked at. Every other width, such as 0, means a
  // preview, and its value doesn't set the size.
  const auto use = width == kEveryPixel ? CQTGraphic::Use::kEveryPixel : CQTGraphic::Use::kPreview;
  // Only success or failure gets through, so the E_NOTIMPL of a CQTGraphic can't be told from its
  // E_FAIL here. A still that is asked for IQuickTimeMovie ends this way.
  return toResult(SUCCEEDED(matched->kind == media::FormatKind::kStill
                                ? CQTGraphic(options(), asset).GetObject(iid, use, object)
                                : makeObject<CQTMovie>(options(), asset)->GetObject(iid, object)));
}
