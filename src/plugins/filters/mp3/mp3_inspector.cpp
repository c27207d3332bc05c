/*
 * Fills a record with what is known about an MP3 file, and hands out movie objects that play it.
 * The values have three sources: the first frame header, the ID3 tags, and the sound opened as a
 * movie, which supplies measures of the whole file and covers that the tags do not yield. One
 * movie object serves a whole call of GetAssetInformation and is passed to the helpers that may
 * open it. Without a frame header nothing is stored and the call fails.
 */
#include "plugins/filters/mp3/mp3_inspector.h"

#include <cmath>

#include "base/error/error.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/plugins/movie_object.h"
#include "platform/media/formats.h"
#include "plugins/filters/mp3/mp3_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/active_movie.h"
#include "plugins/sdk/media/qt_movie.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace {

using namespace record_field_uid;
using namespace sound_field_uid;
using enum BaseType;

constexpr GUID kYear = "D9C43856-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kComment = "7E5DD21C-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kVersion = "7E5DD21F-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kLayer = "7E5DD220-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kIsUnprotected = "7E5DD221-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kBitRate = "7E5DD222-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kIsPadded = "7E5DD224-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kIsPrivate = "7E5DD225-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kModeExtension = "7E5DD227-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kIsCopyrighted = "D0B55C54-E642-11D4-B4EB-0050BAEBA6C7"_guid;
constexpr GUID kIsOriginal = "7E5DD228-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kEmphasis = "7E5DD229-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kComposer = "38ECF971-12DC-11D5-B519-0050BAEBA6C7"_guid;
constexpr GUID kURL = "BEBB6E50-E83A-11D3-9010-0080AD80C556"_guid;

// Each entry gives a field, its type and the number of a string. The values stored further down
// must be of the type stated here.
constexpr tFieldInfoRec kFields[] = {
    {kFileFormat, kString, 300},      {kDuration, kReal, 319},        {kTitle, kString, 301},
    {kAuthor, kString, 302},          {kAlbum, kString, 303},         {kYear, kString, 304},
    {kComment, kString, 305},         {kGenre, kString, 306},         {kVersion, kString, 307},
    {kLayer, kString, 308},           {kIsUnprotected, kBool, 309},   {kBitRate, kInteger, 310},
    {kSampleRate, kInteger, 311},     {kIsPadded, kBool, 312},        {kIsPrivate, kBool, 313},
    {kChannelMode, kString, 314},     {kModeExtension, kString, 315}, {kIsCopyrighted, kBool, 316},
    {kIsOriginal, kBool, 321},        {kEmphasis, kString, 317},      {kComposer, kString, 478},
    {kCopyrightNotice, kString, 479}, {kURL, kString, 480},           {kThumbnail, kPicture, 318},
    {kSoftware, kString, 504},
};
constexpr tFormatInfoRec kFormats[] = {{"mp3", 200, "Mp3 ", "TVOD"}, {"mp3", 200, "MPG3", "hook"}};

constexpr int32_t kDefaultPicture = 2005;
constexpr char kExtension[] = "mp3";

/// The first of several texts that follow each other in the string list.
enum class Names : int32_t { kEmphases = 324, kVersions = 328, kLayers = 332, kChannelModes = 336 };

// The header's value is added to the first number: layer value 1 gives string 332 + 1 = 333.
CXString nameOf(Names first, int32_t value) { return plug_in::string(static_cast<int32_t>(first) + value); }

// Only the value 1 has the second text; all others share the first.
CXString nameOfExtension(int32_t value) { return plug_in::string(value == 1 ? 477 : 476); }

/// Folders full of pictures need not be opened for this.
bool isNamedAsPicture(IAssetAccess* asset) {
  // Looks at the extension alone, without opening the data. An unknown extension does not count as
  // a picture.
  const ErrorSilencer silence;
  const media::Format* format = media::formatForExtension(filter::extensionOf(asset).toUtf8());
  return format && format->kind == media::FormatKind::kStill;
}

// Pairs a record field with the getter that supplies it, so that one loop can store them all. The
// getters are called on a CMP3Reader, which therefore has to derive from CID3TagUtils.
struct TextField {
  GUID field;
  CID3TagUtils::Text (CID3TagUtils::*text)() const;
};
constexpr TextField kTextFields[] = {
    {kTitle, &CID3TagUtils::GetTitle},       {kAuthor, &CID3TagUtils::GetArtist},
    {kAlbum, &CID3TagUtils::GetAlbum},       {kYear, &CID3TagUtils::GetYear},
    {kComment, &CID3TagUtils::GetComment},   {kGenre, &CID3TagUtils::GetGenre},
    {kComposer, &CID3TagUtils::GetComposer}, {kCopyrightNotice, &CID3TagUtils::GetCopyright},
    {kURL, &CID3TagUtils::GetUserURL},       {kSoftware, &CID3TagUtils::GetEncodedBy},
};

// The bit rate is in thousands of bits per second, as the division in measure shows.
struct Measures {
  double duration;
  int32_t bitRate;
  int32_t sampleRate;
};

/// Over the whole file, since its bit rate may vary. The first frame serves where the sound cannot be opened.
Measures measure(CQTMovie* sound, const tMP3FrameInfo& frame) {
  // Starts with the values of the first frame. Each is replaced only by a positive one from the
  // movie, so that a gap there does not wipe out what the header told.
  Measures measures{frame.duration, frame.bitRate(), frame.sampleRate()};
  const ErrorSilencer silence;
  const media::Movie* opened = sound->OpenMovie();
  if (!opened) return measures;
  const media::MovieInfo& info = opened->info();
  if (info.duration > 0) measures.duration = info.duration;
  const media::Track* track = info.firstTrack(media::TrackKind::kSound);
  if (!track) return measures;
  // Rounded, not cut: 127,950 bits per second become 128.
  if (track->bitRate > 0) measures.bitRate = static_cast<int32_t>(std::lround(track->bitRate / 1000.0));
  if (track->sampleRate > 0) measures.sampleRate = track->sampleRate;
  return measures;
}

/// The covers of old tags, and those in unusual formats.
CInterfacePtr<IPixmap> coverOf(CQTMovie* sound, uint32_t side) {
  const ErrorSilencer silence;
  media::Movie* opened = sound->OpenMovie();
  // Without a cover track the result is null, and the caller goes on to the icon.
  if (!opened || !opened->info().firstTrack(media::TrackKind::kCoverArt)) return nullptr;
  auto cover = opened->poster({side, side});
  return cover ? makeObject<CGWorldPixmap>(std::move(*cover)) : nullptr;
}

void storeMeasures(IAssetInformation* record, CQTMovie* sound, const tMP3FrameInfo& frame) {
  constexpr GUID kMeasured[] = {kDuration, kBitRate, kSampleRate};
  // Opening the sound just for these three is spared if none is wanted. If the record cannot tell,
  // that counts as not wanted.
  if (!filter::wantsAny(record, kMeasured).value_or(false)) return;
  const Measures measures = measure(sound, frame);
  // A duration of zero means unknown, and the field is then left out.
  if (measures.duration > 0) filter::storeReal(record, kDuration, measures.duration);
  record->setLong(kBitRate, measures.bitRate);
  record->setLong(kSampleRate, measures.sampleRate);
}

void storeHeader(IAssetInformation* record, const tMP3FrameInfo& frame) {
  // All of this comes from the one frame header, which is taken to speak for the whole file.
  CFilterModule::SetStringField(record, kVersion, nameOf(Names::kVersions, frame.version));
  CFilterModule::SetStringField(record, kLayer, nameOf(Names::kLayers, frame.layer));
  record->setBool(kIsUnprotected, frame.isUnprotected);
  record->setBool(kIsPadded, frame.isPadded);
  record->setBool(kIsPrivate, frame.isPrivate);
  CFilterModule::SetStringField(record, kChannelMode, nameOf(Names::kChannelModes, frame.channelMode));
  CFilterModule::SetStringField(record, kModeExtension, nameOfExtension(frame.modeExtension));
  record->setBool(kIsCopyrighted, frame.isCopyrighted);
  record->setBool(kIsOriginal, frame.isOriginal);
  CFilterModule::SetStringField(record, kEmphasis, nameOf(Names::kEmphases, frame.emphasis));
}

}  // namespace

CMp3Inspector::CMp3Inspector() : CFilterModule(kFields, kFormats) {}

HRESULT CMp3Inspector::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  // The answer is the same for every format number.
  return S_OK;
}

HRESULT CMp3Inspector::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  // Comes before the reader is made, which is what spares the opening of picture files.
  if (isNamedAsPicture(asset)) return E_FAIL;
  const CMP3Reader reader(asset);
  const auto frame = reader.GetFrameInfo();
  // Checked before anything is stored, so a file that is no MP3 leaves the record untouched.
  if (!frame) return E_FAIL;
  filter::noteReadableFile(record);
  SetFileFormatField(record, format);
  // Shared by the cover, the measures and the summary below.
  const auto sound = makeObject<CQTMovie>(options(), asset);
  if (filter::wants(record, kThumbnail)) {
    // Tried from the most specific to the most general: the picture in the tag, the cover found by
    // the movie, then an icon for the file type. The later steps run only if the earlier ones gave
    // nothing.
    CInterfacePtr<IPixmap> picture = reader.GetPicture();
    if (!picture) picture = coverOf(sound, filter::thumbnailSize(options()));
    if (!picture) picture = icon(asset);
    if (picture) record->setPixmap(kThumbnail, picture);
  }
  storeHeader(record, *frame);
  storeMeasures(record, sound, *frame);
  for (const auto& [field, text] : kTextFields) {
    // A text that is missing from the tags leaves its field unset, rather than set to an empty
    // string.
    if (const auto value = (reader.*text)()) SetStringField(record, field, *value);
  }
  // Uses the object that the steps above may have opened, so it must live until here.
  sound->LeaveSummary(record);
  return S_OK;
}

CInterfacePtr<IPixmap> CMp3Inspector::icon(IAssetAccess* asset) {
  // Having no icon for the type is no error to report, as a built-in picture takes its place.
  const ErrorSilencer silence;
  CInterfacePtr<IPixmap> icon;
  GetTypeIconPixmap(asset, {kExtension, "MPG3", "hook"}, icon.out());
  return icon ? icon : filter::builtInPixmap(kDefaultPicture);
}

HRESULT CMp3Inspector::GetAssetObject(IAssetAccess* asset, int32_t, const IID& iid, int32_t, int32_t, void** object) {
  // Two kinds of object are offered. Any other request, also one for a picture, is refused before
  // the data is opened.
  if (iid != IQuickTimeMovie::kIID && iid != IActiveMovie::kIID) return E_NOTIMPL;
  // The content decides here, not the extension.
  if (!IsMP3Stream(filter::openData(asset))) return E_FAIL;
  if (iid == IActiveMovie::kIID) return CWMV_ActiveMovie::Create(asset, object);
  // The temporary pointer ends with this statement, so the caller depends on the reference that
  // GetObject hands out. The requested format and size play no part.
  return makeObject<CQTMovie>(options(), asset)->GetObject(iid, object);
}
