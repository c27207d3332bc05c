/*
 * Fills catalog records for videos and hands out their pictures and movies. Each request first
 * passes IdentifyVideo, then splits: scenes use the key frame and range they carry, other videos
 * are opened with CVideoReader and described or decoded. NewReadAhead can do the describing
 * beforehand, and GetAssetInformation takes that result if there is one. Both use the same options
 * for the thumbnail.
 */
#include "plugins/stores/video/filter/mpeg_filter.h"

#include "plugins/sdk/filter/early_result.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/active_movie.h"
#include "plugins/sdk/media/qt_movie.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/stores/video/filter/filter_options.h"
#include "plugins/stores/video/filter/filter_setup_dialog.h"
#include "plugins/stores/video/filter/scene_movie.h"
#include "plugins/stores/video/filter/video_description.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/video_fields.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace sound_field_uid;
using namespace video_field_uid;
using enum BaseType;

constexpr PlugInTexts kTexts = {104, 106};
constexpr double kScreenResolution = 72;
// The place of "mov" in kFormats, used for scenes whose container has no known format.
constexpr int32_t kQuickTimeFormat = 1;

// The order matters: a format number is a place in this table, and IdentifyVideo relies on 0 for
// "mpg" and 13 for "h263". New formats belong at the end.
constexpr tFormatInfoRec kFormats[] = {
    {"mpg", 200, "MPG ", "TVOD"}, {"mov", 201, "MOOV", "TVOD"},  {"avi", 202, "AVI ", "TVOD"},
    {"dv", 203, "DV  ", "TVOD"},  {"swf", 204, "SWF ", "TVOD"},  {"flc", 205, "FLC ", "TVOD"},
    {"3gp", 206, "3GP ", "TVOD"}, {"rmvb", 208, "RMVB", "TVOD"}, {"divx", 209, "DIVX", "TVOD"},
    {"yuv", 210, "YUV ", "TVOD"}, {"mxf", 211, "MXF ", "TVOD"},  {"flv", 212, "FLV ", "TVOD"},
    {"wmv", 207, "WMV ", "TVOD"}, {"h263", 213, "H263", "TVOD"},
};

// The types fit the setters in VideoDescription::storeIn: kReal for double, kInteger for int32_t
// and kString for text.
constexpr tFieldInfoRec kFields[] = {
    {kFileFormat, kString, 340},
    {kIsReadOnly, kBool, 346},
    {kMpegStandard, kString, 300},
    {kMpegAudioVersion, kString, 301},
    {kWidth, kReal, 302},
    {kHeight, kReal, 303},
    {kHorizontalResolution, kReal, 304},
    {kVerticalResolution, kReal, 305},
    {kFrameRate, kReal, 307},
    {kVideoBitRate, kReal, 308},
    {kAudioBitRate, kReal, 309},
    {kTotalBitRate, kReal, 310},
    {kAudioLayer, kString, 312},
    {kSampleRate, kInteger, 314},
    {kChannelMode, kString, 315},
    {kTelevisionSystem, kString, 317},
    {kDuration, kReal, 325},
    {kThumbnail, kPicture, 316},
    {kTitle, kString, 350},
    {kAuthor, kString, 351},
    {kCopyrightNotice, kString, 352},
    {kComment, kString, 353},
    {kTargetAudiences, kString, 354},
    {kAudioFormat, kString, 355},
    {kVideoQuality, kString, 356},
    {kGeneratedBy, kString, 357},
    {kKeywords, kString, 358},
    {kAbstract, kString, 359},
    {kFileID, kString, 360},
    {kRuleBook, kString, 361},
    {kAudiences, kString, 362},
    {kAudioMode, kString, 363},
    {kVideoMode, kString, 364},
    {kDescription, kString, 365},
    {kVideoCodec, kString, 366},
    {kEncoder, kString, 367},
    {kMetadataCreator, kString, 368},
    {kAudioCodec, kString, 369},
};

// A scene record gets no measures, only the key frame. A missing picture is no failure.
HRESULT storeScene(IVideoScene* scene, IAssetInformation* record) {
  CInterfacePtr<IPixmap> picture;
  // Asks the record first, so that no key frame is fetched for nothing.
  if (filter::wants(record, kThumbnail) && SUCCEEDED(scene->GetKeyFrame(picture.out()))) {
    record->setPixmap(kThumbnail, picture);
  }
  return S_OK;
}

}  // namespace

CMPEGFilter::CMPEGFilter() : ComDerived(kFields, kFormats, FieldTable(), kTexts) {}

HRESULT CMPEGFilter::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CMPEGFilter::FormatSetup(int32_t, bool* optionsChanged) {
  return editOptions<CMPEGFilterSetupDlg>(kVideoFilterOptions, options(), optionsChanged);
}

HRESULT CMPEGFilter::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const ErrorSilencer silence;
  FilterVideo video;
  if (!IdentifyVideo(asset, format, video)) return E_FAIL;
  // Called only once success is certain, so that a refused asset leaves no half-filled record for
  // another filter.
  const auto storeFormat = [&] {
    SetFileFormatField(record, video.format < 0 ? kQuickTimeFormat : video.format);
    record->setDouble(kHorizontalResolution, kScreenResolution);
    record->setDouble(kVerticalResolution, kScreenResolution);
  };
  // Scenes leave here, before a reader is opened or a read-ahead result is looked for.
  if (const auto scene = filter::sourceAs<IVideoScene>(asset)) {
    storeFormat();
    return storeScene(scene, record);
  }
  // Empty unless NewReadAhead has already described this asset; then the work is done here.
  auto description = filter::takeReadAhead<VideoDescription>(record, asset);
  if (!description) {
    const auto reader = CVideoReader::open(asset);
    if (!reader) return E_FAIL;
    const uint32_t side = filter::thumbnailSize(options());
    const ThumbnailWish wish{kVideoFilterOptions.load(options()).thumbnailTime(), {side, side}};
    // Without a wish the description skips the thumbnail, which spares decoding for records that
    // do not want one.
    description = DescribeVideo(*reader, video, filter::wants(record, kThumbnail) ? std::optional(wish) : std::nullopt);
  }
  if (!description) return E_FAIL;
  storeFormat();
  description->storeIn(record);
  if (description->summary) LeaveMovieSummary(record, asset, *description->summary);
  return S_OK;
}

HRESULT CMPEGFilter::NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) {
  const ErrorSilencer silence;
  FilterVideo video;
  // S_FALSE says that there is nothing to read ahead, which is no error. GetAssetInformation makes
  // its own decision later.
  if (!IdentifyVideo(asset, format, video)) return S_FALSE;
  // Shared, because the work keeps the reader alive after this method has returned.
  std::shared_ptr<CVideoReader> reader = CVideoReader::open(asset);
  if (!reader) return S_FALSE;
  // The options are read now and captured by value, so the work does not touch the filter when it
  // runs. No record is at hand to ask, so a thumbnail is always wished for.
  const uint32_t side = filter::thumbnailSize(options());
  const ThumbnailWish wish{kVideoFilterOptions.load(options()).thumbnailTime(), {side, side}};
  return filter::newReadAhead(asset, [reader, video, wish] { return DescribeVideo(*reader, video, wish); })
      .handOut(work);
}

HRESULT CMPEGFilter::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t, int32_t,
                                    void** object) {
  // Other interfaces are turned down before the asset is read at all.
  if (iid != IPixmap::kIID && iid != IQuickTimeMovie::kIID && iid != IActiveMovie::kIID) return E_NOTIMPL;
  const ErrorSilencer silence;
  FilterVideo video;
  if (!IdentifyVideo(asset, format, video)) return E_FAIL;
  const auto scene = filter::sourceAs<IVideoScene>(asset);
  if (iid == IActiveMovie::kIID) return CWMV_ActiveMovie::Create(asset, object);
  if (iid == IQuickTimeMovie::kIID) {
    // A scene gets a movie limited to its range, any other video the whole movie.
    return scene ? CMPEG_QTMovie::Create(filter::sourceOf(asset), scene->GetScene(), object)
                 : toResult(SUCCEEDED(makeObject<CQTMovie>(options(), asset)->GetObject(iid, object)));
  }
  // A scene whose key frame cannot be had falls through to decoding a still frame.
  if (CInterfacePtr<IPixmap> picture; scene && SUCCEEDED(scene->GetKeyFrame(picture.out()))) {
    return filter::handOutObject(picture, object);
  }
  const auto reader = CVideoReader::open(asset);
  // The same moment as for the catalog thumbnail, but no size limit is passed on.
  const double seconds = kVideoFilterOptions.load(options()).thumbnailTime();
  return reader ? filter::handOutObject(DecodeStillFrame(*reader, video, seconds), object) : E_FAIL;
}
