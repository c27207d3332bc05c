#include "plugins/filters/windows_media/wmv_inspector.h"

#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/filters/windows_media/setup_dialog.h"
#include "plugins/filters/windows_media/wmv_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/media/active_movie.h"
#include "plugins/sdk/module/setup_dialog.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace sound_field_uid;
using enum BaseType;

constexpr GUID kContentDescription = "47544B91-ED41-11D5-B5E8-0050BAEBA6C7"_guid;
constexpr GUID kContentRating = "D379D37B-3E0A-448E-A897-8EED4897767F"_guid;
constexpr GUID kApplication = "57E632E8-931C-47C4-B30F-3CBF7AC374C2"_guid;
constexpr GUID kRuntimeVersion = "07DF6A42-8885-48A9-9136-896213F9D51C"_guid;
constexpr GUID kNeededRuntime = "1E016DA0-3A7E-4C58-A4E0-BDC5D088C142"_guid;
constexpr GUID kAspectX = "0D260E32-BE41-421C-BA47-D65B13DD44AA"_guid;
constexpr GUID kAspectY = "79C9119F-95F0-42F3-A30C-24EE22D149FF"_guid;
constexpr GUID kVideoCodecName = "78B5A0EB-63A4-44BC-8B6D-C6C9A5B76061"_guid;
constexpr GUID kVideoCodecDescription = "2A954176-C3BC-4ECA-850F-717A12324385"_guid;
constexpr GUID kVideoHasVariableBitRate = "37820EBE-63B1-423C-95DA-064C2654290D"_guid;
constexpr GUID kAudioCodecName = "0DDAD017-9465-4E45-9AFB-9D120F7DDFB9"_guid;
constexpr GUID kAudioCodecDescription = "9F9346C3-598E-43AD-9B2F-08EEEC6F16EF"_guid;
constexpr GUID kAudioHasVariableBitRate = "722B307B-C20B-4700-A208-DCE5BEA98B30"_guid;

constexpr auto kMediaFields = std::to_array<tFieldInfoRec>({
    {kVideoBitRate, kReal, 308},
    {kAudioBitRate, kReal, 309},
    {kTotalBitRate, kReal, 310},
    {kFrameRate, kReal, 307},
    {kDuration, kReal, 325},
    {kChannelMode, kString, 315},
    {kSampleRate, kInteger, 314},
    {kTitle, kString, 350},
    {kAuthor, kString, 351},
    {kCopyrightNotice, kString, 352},
    {kContentDescription, kString, 353},
    {kContentRating, kString, 354},
    {kApplication, kString, 355},
    {kRuntimeVersion, kString, 364},
    {kNeededRuntime, kString, 365},
    {kAspectX, kInteger, 366},
    {kAspectY, kInteger, 367},
    {kVideoCodecName, kString, 356},
    {kVideoCodecDescription, kString, 357},
    {kVideoCodec, kString, 358},
    {kVideoHasVariableBitRate, kBool, 362},
    {kAudioCodecName, kString, 359},
    {kAudioCodecDescription, kString, 360},
    {kAudioCodec, kString, 361},
    {kAudioHasVariableBitRate, kBool, 363},
});
constexpr auto kFields = joinFields(filter::kPictureFields, kMediaFields);
constexpr tFormatInfoRec kFormats[] = {{"asf", 200, "ASF ", "TVOD"}, {"wmv", 200, "WMV ", "TVOD"}};

bool isWindowsMedia(IAssetAccess* asset) { return filter::hasExtension(asset, {"asf", "wmv", "asx", "wm"}); }

/// Takes back what the record has from an earlier reading when the file no longer says it.
void storeOrClear(IAssetInformation* record, const GUID& field, auto value) {
  if (value <= 0) {
    record->deleteValue(field);
  } else if constexpr (std::is_integral_v<decltype(value)>) {
    record->setLong(field, value);
  } else {
    record->setDouble(field, value);
  }
}

void storeMeasures(IAssetInformation* record, const AsfHeader& header) {
  constexpr double kKilobit = 1000;
  constexpr int32_t kStereo = 336;
  constexpr int32_t kMono = 339;
  filter::storeReal(record, kDuration, header.duration);
  storeOrClear(record, kFrameRate, header.video.frameRate);
  storeOrClear(record, kTotalBitRate, header.bitRate / kKilobit);
  storeOrClear(record, kVideoBitRate, header.video.bitRate / kKilobit);
  storeOrClear(record, kAudioBitRate, header.audio.bitRate / kKilobit);
  storeOrClear(record, kSampleRate, header.sampleRate);
  if (header.channels == 1 || header.channels == 2) {
    CFilterModule::SetStringField(record, kChannelMode, plug_in::string(header.channels == 1 ? kMono : kStereo));
  }
}

void storeTexts(IAssetInformation* record, const AsfHeader& header) {
  const AsfCodec& video = header.videoCodec;
  const AsfCodec& audio = header.audioCodec;
  const std::pair<GUID, const CXString&> texts[] = {
      {kTitle, header.title},
      {kAuthor, header.author},
      {kCopyrightNotice, header.copyright},
      {kContentDescription, header.description},
      {kContentRating, header.rating},
      {kApplication, header.application},
      {kRuntimeVersion, header.runtimeVersion},
      {kNeededRuntime, header.neededRuntime},
      {kVideoCodecName, video.name},
      {kVideoCodecDescription, video.description},
      {kVideoCodec, video.information.isEmpty() ? video.name : video.information},
      {kAudioCodecName, audio.name},
      {kAudioCodecDescription, audio.description},
      {kAudioCodec, audio.information.isEmpty() ? audio.name : audio.information},
  };
  for (const auto& [field, text] : texts) CFilterModule::SetStringField(record, field, text);
  storeOrClear(record, kAspectX, header.aspectX);
  storeOrClear(record, kAspectY, header.aspectY);
  record->setBool(kVideoHasVariableBitRate, header.video.hasVariableBitRate);
  record->setBool(kAudioHasVariableBitRate, header.audio.hasVariableBitRate);
}

}  // namespace

CWmvInspector::CWmvInspector() : CFilterModule(kFields, kFormats) {}

/// Or the media filter's thumbnail would come first, which knows nothing of the options.
HRESULT CWmvInspector::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CWmvInspector::FormatSetup(int32_t, bool* optionsChanged) {
  return editOptions<CWmvInspectorSetupDlg>(kWmvOptions, options(), optionsChanged);
}

HRESULT CWmvInspector::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  if (!isWindowsMedia(asset)) return E_FAIL;
  SetFileFormatField(record, format);
  CWMVReader reader;
  if (!reader.Open(asset)) return S_OK;
  filter::noteReadableFile(record);
  storeTexts(record, reader.GetHeader());

  constexpr GUID kMeasured[] = {kThumbnail,  kWidth,        kHeight,       kDuration,     kFrameRate,
                                kSampleRate, kTotalBitRate, kVideoBitRate, kAudioBitRate, kChannelMode};
  if (!filter::wantsAny(record, kMeasured).value_or(false)) return S_OK;
  const AsfHeader& measured = reader.Measure();
  storeMeasures(record, measured);
  reader.LeaveSummary(record);
  const media::Size size{measured.width, measured.height};
  if (size.empty()) return S_OK;
  const uint32_t side = filter::thumbnailSize(options());
  filter::storePicture(record, size, {}, color_mode::kColor, [&] {
    return reader.GrabFrame(kWmvOptions.load(options()).frameTime(), {side, side});
  });
  return S_OK;
}

HRESULT CWmvInspector::GetAssetObject(IAssetAccess* asset, int32_t, const IID& iid, int32_t, int32_t, void** object) {
  if (iid != IPixmap::kIID && iid != IActiveMovie::kIID) return E_NOTIMPL;
  if (!isWindowsMedia(asset)) return E_FAIL;
  if (iid == IActiveMovie::kIID) return CWMV_ActiveMovie::Create(asset, object);
  CWMVReader reader;
  if (!reader.Open(asset)) return E_FAIL;
  reader.Measure();
  return filter::handOutObject(reader.GrabFrame(kWmvOptions.load(options()).frameTime(), {}), object);
}
