// What tells files apart, and those that records have read.
#include <algorithm>
#include <cctype>
#include <cmath>
#include <ranges>
#include <set>
#include <tuple>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/time/time_value.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selected_record.h"
#include "operations/selection/thumbnails.h"
#include "platform/media/photo_moment.h"
#include "platform/media/still_image.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/waste_baskets.h"
#include "services/options/options_wrapper.h"

namespace cataloging {

using namespace record_field_uid;

namespace {

std::string inOne(const CXString& state, int32_t size) { return state.toUtf8() + '/' + std::to_string(size); }

/// Of a file, on its disk.
std::string_view numberIn(std::string_view identity) { return identity.substr(0, identity.find(' ')); }

uint64_t numberOnDisk(const std::string& identity) { return std::strtoull(identity.c_str(), nullptr, 10); }

/// There may be several in a folder, as with smaller copies of each photo.
std::string seriesOf(const std::string& path) {
  std::string name(platform::fileName(path));
  name.erase(std::min(name.rfind('.'), name.size()));
  std::erase_if(name, [](unsigned char letter) {
    return letter < 0x80 && (std::isdigit(letter) || std::ispunct(letter) || letter == ' ');
  });
  return name + endingOf(path);
}

/// As devices name what they make. People give other names to posters, maps and the like, of which they make new
/// versions.
bool isNumbered(const std::string& path) {
  const std::string_view name = platform::fileName(path);
  return std::ranges::any_of(name.substr(0, name.rfind('.')),
                             [](char letter) { return letter >= '0' && letter <= '9'; });
}

/// As programs do that name photos by when they were taken, whatever they write between the numbers.
bool isNamedByMoment(const std::string& path, std::string_view moment) {
  constexpr size_t kSeconds = 19;
  const auto digitsIn = [](std::string_view text) {
    std::string digits(text);
    std::erase_if(digits, [](char letter) { return letter < '0' || letter > '9'; });
    return digits;
  };
  return digitsIn(platform::fileName(path)) == digitsIn(moment.substr(0, kSeconds));
}

/// And not the icon that all files of a kind have, as raw ones do. Those don't tell how large their pictures are.
bool showsPicture(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  return values && hasValue(values, kWidth);
}

/// In seconds. 0 for what doesn't play.
double lengthOf(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  double length = 0;
  return values && hasValue(values, kDuration) && SUCCEEDED(values->getDouble(kDuration, &length)) ? length : 0;
}

/// And not copied there with its time.
bool isWrittenThere(const platform::FileStatus& file) {
  return std::tie(file.created.seconds, file.created.nanoseconds) <=
         std::tie(file.modified.seconds, file.modified.nanoseconds);
}

/// As a program does that keeps the folders of several computers alike.
bool isCopiedThere(const std::string& path) {
  const auto file = platform::fileStatus(path);
  return file && !isWrittenThere(*file);
}

/// The same also where the disk keeps no birth times, as many external ones. A copy gets its time once it is written.
bool isCopiedToAnyDisk(const std::string& path) {
  constexpr int64_t kSaving = 1;  // Programs write another file first, and then give it the name.
  const auto file = platform::identityOnDisk(path).empty() ? platform::fileStatus(path) : std::nullopt;
  return file ? file->changed.seconds > file->modified.seconds + kSaving : isCopiedThere(path);
}

/// Of the picture that the record has read, and of the one in the file. Nothing where either can't be told.
std::optional<std::pair<media::Size, media::Size>> sizesOf(IAssetTag* record, const std::string& path) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto source = media::openFileSource(path);
  const auto picture = source ? std::optional(media::StillImage::open(*source)) : std::nullopt;
  int32_t width = 0;
  int32_t height = 0;
  if (!picture || !*picture || !values || !hasValue(values, kHorizontalPixels) || !hasValue(values, kVerticalPixels) ||
      FAILED(values->getLong(kHorizontalPixels, &width)) || FAILED(values->getLong(kVerticalPixels, &height))) {
    return std::nullopt;
  }
  return std::pair(media::Size{static_cast<uint32_t>(width), static_cast<uint32_t>(height)}, (*picture)->info().size);
}

/// On paper.
std::optional<std::pair<double, double>> printedSizeOf(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  std::pair<double, double> size;
  const bool isKnown = values && hasValue(values, kWidth) && hasValue(values, kHeight) &&
                       SUCCEEDED(values->getDouble(kWidth, &size.first)) &&
                       SUCCEEDED(values->getDouble(kHeight, &size.second));
  return isKnown ? std::optional(size) : std::nullopt;
}

/// Programs that recognize words lay them over the picture of their page in letters without shapes, so that it can be
/// searched.
bool showsLetters(IAssetInformation* record) {
  constexpr std::u16string_view kWithoutShapes[] = {u"GlyphLessFont", u"HiddenHorzOCR", u"HiddenVertOCR", u"invisible"};
  const CXString fonts = textOf(record, kFonts).value_or(CXString());
  return !fonts.isEmpty() && !std::ranges::all_of(std::views::split(fonts.view(), u'\r'), [&](const auto& line) {
    const std::u16string_view font(line.begin(), line.end());
    return std::ranges::any_of(kWithoutShapes, [&](std::u16string_view name) { return font.ends_with(name); });
  });
}

/// Of a document that shows pictures of pages alone. Nothing for others: programs write these, and people export them
/// anew after any change.
std::optional<std::pair<double, double>> scannedSizeOf(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  return values && wants(values, kFonts) && !showsLetters(values) ? printedSizeOf(record) : std::nullopt;
}

/// Each has series of its own, as folders on a disk have.
std::string folderInArchive(IAssetAccess* member) {
  const auto archived = queryInterface<IZipAssetAccess>(member);
  CXString path;
  return archived && SUCCEEDED(archived->GetMemberPath(&path)) ? platform::parentPath(path.toUtf8()) + '/' : "";
}

/// Programs that recognize the words of scanned letters also straighten and clean these.
bool hasGotWords(IAssetTag* record, IAssetTag* reading) {
  return !hasValue(queryInterface<IAssetInformation>(record), kFonts) &&
         hasValue(queryInterface<IAssetInformation>(reading), kFonts);
}

/// Whether both are scanned pages of one size, and one is certainly no edited version of the other.
bool showOtherPages(IAssetTag* record, IAssetTag* reading, bool areDocuments) {
  if (areDocuments && hasGotWords(record, reading)) return false;
  const auto sizeOf = areDocuments ? scannedSizeOf : printedSizeOf;
  const auto size = sizeOf(record);
  const auto thumbnail = thumbnailIn(record);
  const auto picture = thumbnailIn(reading);
  if (!size || sizeOf(reading) != size || !thumbnail || !picture) return false;
  const auto former = turnedShadesOf(thumbnail);
  const auto present = turnedShadesOf(picture);
  return former && present && !lookAlike(*former, *present) && areOtherPages(thumbnail, picture);
}

/// Whether the other picture is certainly the same one, however it is turned.
bool isSamePicture(IPixmap* thumbnail, IPixmap* picture) {
  const auto former = turnedShadesOf(thumbnail);
  const auto present = turnedShadesOf(picture);
  return former && present && lookAlike(*former, *present) &&
         (isTelling(present->front()) || areIdentical(thumbnail, picture));
}

/// The same also in another light.
bool showSame(IPixmap* thumbnail, IPixmap* picture) {
  return isSamePicture(thumbnail, picture) || showSamePhoto(thumbnail, picture);
}

uint32_t longestEdgeOf(IPixmap* picture) {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  return SUCCEEDED(picture->getDimensions(&depth, &width, &height)) ? std::max(width, height) : 0;
}

/// For what has been read in a file, as people may have had the thumbnail of its record optimized.
bool optimizeThumbnailIn(IAssetTag* reading) {
  const ErrorSilencer mayHaveNone;
  return reading && optimizeThumbnail({.values = queryInterface<IAssetInformation>(reading)});
}

/// Of the thumbnail, and the size of its picture. Empty where there is none.
std::string pixelsIn(IAssetTag* record, media::Size size) {
  const auto thumbnail = record && showsPicture(record) ? thumbnailIn(record) : nullptr;
  const std::string digest = thumbnail ? digestOf(thumbnail) : std::string();
  return digest.empty() ? digest : std::to_string(size.width) + ' ' + std::to_string(size.height) + ' ' + digest;
}

/// As a photo is that somebody has cut out of the whole scan.
bool mayBeSmallPart(IAssetTag* record, const std::string& path) {
  const auto sizes = sizesOf(record, path);
  return sizes && 2 * sizes->second.area() < sizes->first.area();
}

}  // namespace

/// In which the record has read its file.
std::string FileMatching::stateOf(IAssetInformation* record) {
  int32_t size = 0;
  if (hasValue(record, kDataSize)) record->getLong(kDataSize, &size);
  return inOne(textOf(record, kAssetModificationID).value_or(CXString()), size);
}

std::string_view FileMatching::sizeTextIn(std::string_view state) { return state.substr(state.rfind('/')); }

CInterfacePtr<IAssetAccess> FileMatching::fileAt(const std::string& path) const {
  CInterfacePtr<IAssetAccess> file;
  const bool isThere = platform::exists(path) && !platform::isFolder(path) &&
                       SUCCEEDED(cataloger_.env_->assetStoreMgr->CreateFileAssetAccess(osFileSpec(path), file.out()));
  return isThere ? file : nullptr;
}

/// What a record would get from the file: its picture, or its place. It is not saved.
CInterfacePtr<IAssetTag> FileMatching::read(IAssetAccess* file, bool withPicture) const {
  CAppEnv* const env = cataloger_.env_;
  CInterfacePtr<IAssetTag> reading;
  const auto tag = makeObject<CCatalogerAssetTag>(env, cataloger_.catalog_, nullptr, nullptr, cataloger_.fieldMaps_);
  if (!file || FAILED(cataloger_.catalog_->newAssetTag(reading.out())) ||
      FAILED(tag->initialize(reading.as<IAssetInformation>(), CatalogingStep::kUpdating))) {
    return nullptr;
  }
  for (const GUID& field : {kCategories, kRelatedSubAssets, kRelatedMasterAssets}) tag->leaveOut(field);
  const bool isRead = SUCCEEDED(withPicture ? env->filterMgr->GetAssetInformation(file, tag)
                                            : env->assetStoreMgr->GetAssetInformation(file, tag));
  return isRead ? reading : nullptr;
}

/// Nothing for what is no file.
std::optional<FileMatching::Known> FileMatching::marksOf(IAssetTag* record) const {
  auto expected = referencedFile(cataloger_.env_, record);
  const auto values = queryInterface<IAssetInformation>(record);
  if (!expected || !values) return std::nullopt;
  std::string place = isOfOtherSystem(expected->path) ? std::string() : placeOnMedium(cataloger_.env_, record);
  if (!place.empty()) expected->path = std::move(place);
  const std::string path = placeOfWaiting(expected->path);
  const bool isWaiting = path != expected->path;
  Known known{{path, stateOf(values), seriesOf(path), cataloging::momentOf(cataloger_.env_, record),
               cataloging::identityOf(cataloger_.env_, record), cataloging::contentsOf(cataloger_.env_, record)},
              {idOf(record)},
              isWaiting};
  known.disk = std::move(expected->medium);
  return known;
}

/// Nothing for an empty file, which may have yet to be written.
std::optional<FileMatching::Present> FileMatching::marksOf(const std::string& path) const {
  const auto file = fileAt(path);
  const auto status = file ? platform::fileStatus(path) : std::nullopt;
  CXString state;
  if (!status || status->size == 0 || !cataloger_.GetAssetModID(file, &state)) return std::nullopt;
  return marksOf(path, *status, state);
}

FileMatching::Present FileMatching::marksOf(const std::string& path, const platform::FileStatus& status,
                                            const CXString& state) {
  const auto size = static_cast<int32_t>(std::min<uint64_t>(status.size, INT32_MAX));
  return {{path, inOne(state, size), seriesOf(path), {}, platform::lastingIdentityOnDisk(path)},
          status.modified.nanoseconds != 0};
}

/// Reads the file when somebody asks.
const std::string& FileMatching::momentOf(Present& file) {
  if (!std::exchange(file.isRead, true)) file.moment = media::photoMomentOf(file.path);
  return file.moment;
}

const std::string& FileMatching::contentsOf(Present& file) {
  if (!std::exchange(file.isMarked, true)) file.contents = platform::contentsOnDisk(file.path);
  return file.contents;
}

/// Nothing where that isn't known, as some programs keep the time of what they write into. What has another size isn't
/// read.
std::optional<bool> FileMatching::holdsSame(const Marks& known, Present& file) {
  if (known.contents.empty()) return std::nullopt;
  if (sizeTextIn(known.state) != sizeTextIn(file.state)) return false;
  const std::string& present = contentsOf(file);
  if (known.contents == present) return true;
  const bool mayBeWrittenInto = file.isOfExactTime && known.state == file.state;
  return present.empty() || mayBeWrittenInto ? std::nullopt : std::optional(false);
}

/// Contents tell better than time and size which files records have read. Files that need not be read for that aren't.
void FileMatching::compareContents(std::vector<Known>& lost, std::vector<Present>& files) {
  std::set<std::string_view> sizes;
  std::set<std::string_view> contents;
  for (const Known& known : lost) {
    if (known.contents.empty()) continue;
    contents.insert(known.contents);
    sizes.insert(sizeTextIn(known.state));
  }
  std::set<std::string_view> versions;
  for (Present& file : files) {
    const bool isRead = sizes.contains(sizeTextIn(file.state)) && !contentsOf(file).empty() &&
                        (file.isOfSharedTime || contents.contains(file.contents));
    file.version = isRead ? file.contents : file.state;
    file.isOfExactTime |= isRead;
    if (file.isOfExactTime) versions.insert(file.version);
  }
  for (Known& known : lost) {
    const bool isWrittenInto = !versions.contains(known.contents) && versions.contains(known.state);
    known.version = known.contents.empty() || isWrittenInto ? known.state : known.contents;
  }
}

/// The thumbnail that a record would get from the file. Null if there is none.
CInterfacePtr<IPixmap> FileMatching::pictureOf(const std::string& path) const {
  const auto reading = read(fileAt(path), /*withPicture=*/true);
  return reading && showsPicture(reading) ? thumbnailIn(reading) : nullptr;
}

/// Nothing where there is nothing to compare.
std::optional<bool> FileMatching::looksAlike(Known& known, Present& file) const {
  if (!known.picture) {
    const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
    const auto thumbnail = record && showsPicture(record) ? thumbnailIn(record) : nullptr;
    known.picture = thumbnail ? turnedShadesOf(thumbnail) : std::nullopt;
  }
  if (!*known.picture) return std::nullopt;
  if (!file.picture) {
    const auto picture = momentOf(file).empty() && !isPicture(file.path) ? nullptr : pictureOf(file.path);
    file.picture = picture ? turnedShadesOf(picture) : std::nullopt;
  }
  return *file.picture ? std::optional(lookAlike(**known.picture, **file.picture)) : std::nullopt;
}

/// As the record has read its own file, with whose thumbnail to compare it. People may have chosen others since.
CInterfacePtr<IAssetTag> FileMatching::readLike(uint32_t longestEdge, const std::string& path) const {
  const ThumbnailsOfSize asInRecord(longestEdge);
  return read(fileAt(path), /*withPicture=*/true);
}

/// Reads each only once, as there may be many copies of one picture.
bool FileMatching::haveSamePixels(Known& known, Present& file) const {
  if (!known.pixels || !file.pixels || known.longestEdge != file.longestEdge) {
    const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
    const auto sizes = record ? sizesOf(record, file.path) : std::nullopt;
    if (!sizes) return false;
    if (!known.pixels) {
      known.pixels = pixelsIn(record, sizes->first);
      known.longestEdge = known.pixels->empty() ? 0 : longestEdgeOf(thumbnailIn(record));
    }
    if (known.pixels->empty()) return false;
    if (!file.pixels || known.longestEdge != file.longestEdge) {
      const auto reading = readLike(known.longestEdge, file.path);
      file.longestEdge = known.longestEdge;
      file.pixels = pixelsIn(reading, sizes->second);
      file.optimizedPixels = optimizeThumbnailIn(reading) ? pixelsIn(reading, sizes->second) : std::string();
    }
  }
  return !known.pixels->empty() && (known.pixels == file.pixels || known.pixels == file.optimizedPixels);
}

/// Whether both records have certainly read the same picture. In another light, the next goods of a shop look the same.
bool FileMatching::haveSamePicture(IAssetTag* record, IAssetTag* other) {
  const auto thumbnail = showsPicture(record) ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail && showsPicture(other) ? thumbnailIn(other) : nullptr;
  return picture && isSamePicture(thumbnail, picture);
}

/// Whether that is the unchanged file of a disk which one computer shares and another one has mounted. They know it by
/// one number, but shares tell times in steps, and often another one of birth. A new file may have got the number of a
/// deleted one, and its time by chance, so that what they hold has the last word.
bool FileMatching::isSeenOverNetwork(const Marks& known, const Marks& file) {
  constexpr std::string_view kStepOnShares = "00";  // Of nanoseconds.
  return !known.state.empty() && numberIn(known.identity) == numberIn(file.identity) &&
         known.identity.ends_with(kStepOnShares) != file.identity.ends_with(kStepOnShares) &&
         sizeTextIn(known.state) == sizeTextIn(file.state) && areOfOneTime(file, known) &&
         (known.contents.empty() || known.contents == platform::contentsOnDisk(file.path));
}

/// Whether the photo was taken before the record was made, and its file written since. The next photos of a camera are
/// younger, and others that have got the names of deleted ones are as the camera has written them.
bool FileMatching::isWrittenSinceCataloging(const Known& known, Present& file) const {
  const int64_t cataloged = timeOfCataloging(known, kRecordCreated);
  const auto status = platform::fileStatus(file.path);
  if (!status || status->modified.seconds < cataloged) return false;
  uint32_t clock = 0;
  oiuConvertDateToLocal(static_cast<uint32_t>(cataloged), &clock);
  return media::secondsBetween(momentOf(file), media::movedBy(clock, "1970:01:01 00:00:00")).value_or(0) > 0;
}

/// For a photo of another moment: whether its clock was corrected. That leaves the picture as it is, while a camera
/// that stands still takes nearly the same one again and again.
bool FileMatching::isSameRedated(Known& known, Present& file, bool mayBeSavedAnew) const {
  if (looksAlike(known, file) != true) return false;
  if (areOneFile(known, file)) return true;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto thumbnail = record ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail ? pictureOf(file.path) : nullptr;
  if (!picture) return false;
  // Thumbnails that somebody has turned, alone or with their photos, were saved anew. Short letters differ as little,
  // and so do the photos of a camera that stands still.
  return differenceOf(thumbnail, picture) == 0 ||
         (mayBeSavedAnew && isSavedAnew(thumbnail, picture) && isTelling(file.picture->value().front()) &&
          isWrittenSinceCataloging(known, file));
}

/// Whether the file certainly has the picture that the record has read, in another format. Letters and filled forms
/// look like others of their kind.
bool FileMatching::isSavedIn(Known& known, Present& file) const {
  if (!looksAlike(known, file) || !lookAlike(**known.picture, **file.picture, /*areReducedAlike=*/false) ||
      !fillsPaper((*file.picture)->front())) {
    return false;
  }
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto thumbnail = record ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail ? pictureOf(file.path) : nullptr;
  return picture &&
         ((looksAlike(known, file) == true && isSavedAnew(thumbnail, picture)) || isReducedAnew(thumbnail, picture));
}

/// The same of a film or a sound, which begins and lasts as before. Other songs last as long, and other films begin
/// with a black picture, so none that a run had found missing.
bool FileMatching::isPlayedIn(const Known& known, const Present& file) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  return record && lengthOf(record) > 0 && isPlayedIn(record, read(fileAt(file.path), /*withPicture=*/true));
}

/// For what a record has got from the file, or would get.
bool FileMatching::isPlayedIn(IAssetTag* record, IAssetTag* reading) const {
  constexpr double kMostApart = 0.2;  // Formats have pictures and sounds in pieces of their own.
  const double length = lengthOf(record);
  if (!reading || length <= 0 || std::abs(lengthOf(reading) - length) > kMostApart ||
      hasGone(cataloger_.env_, record)) {
    return false;
  }
  const auto thumbnail = showsPicture(record) ? thumbnailIn(record) : nullptr;
  const auto picture = showsPicture(reading) ? thumbnailIn(reading) : nullptr;
  return thumbnail && picture ? isSavedAnew(thumbnail, picture) : !thumbnail && !picture;
}

/// Whether the photo is neither an edited version of the one that the record has read, nor the same with a corrected
/// time zone. Where there are no pictures to compare, the moments alone tell. Where one has no moment, as a scan or
/// what some editors save, the pictures do.
bool FileMatching::isOtherPhoto(Known& known, Present& file) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  if (!record) return false;
  if (isOfOtherMoment(cataloger_.env_, record, file.path, media::Clocks::kMayBeHoursApart)) {
    return !isSameRedated(known, file);
  }
  // Films get a new moment with each export, and begin with another picture once they are trimmed. But that writes them
  // there, while the next ones of a camera are copied.
  const bool isComparable = isPicture(file.path) || (lengthOf(record) > 0 && isCopiedThere(file.path));
  return !media::areOfOneMoment(known.moment, momentOf(file)) &&
         ((isComparable && showsOther(known, file)) || isNextSound(known, file));
}

/// As whoever edits a photo saves it under a name of its own, or has all named by their times. Another one of its burst
/// has the next name of the series. That may also go on from the original's name where the record is at a copy, but not
/// at a backup: people number anew what they have edited. Programs name the backups. Where the series is known to be
/// `isNumberedAnew`, names don't tell.
bool FileMatching::isNamedByPeople(const Known& original, const Marks& photo, bool isNumberedAnew) {
  const std::string& former = isBackup(original.path) ? original.path : formerPathOf(original);
  const bool isOfOtherSeries =
      photo.series != endingOf(photo.path) && photo.series != original.series && photo.series != seriesOf(former);
  const bool isNamedAnew =
      isNamedByMoment(photo.path, original.moment) && !isNamedByMoment(original.path, original.moment);
  const bool isBackupOfOther = isBackup(photo.path) && !isBackupOf(photo.path, original.path);
  return !isBackupOfOther && (isNumberedAnew || isOfOtherSeries || isNamedAnew) && media::isOfClock(original.moment) &&
         !hasNeighbour(original, photo);
}

/// Programs write a new version beside the former one, under an ending of their own, until it is whole. Pictures, films
/// and letters with another ending are people's own.
bool FileMatching::isNewVersion(Known& former, const Known& unfinished, Present& file) const {
  const auto record = cataloger_.fetchRecord(nullptr, unfinished.records.front());
  return record && endingOf(unfinished.path) != endingOf(file.path) &&
         !isWorkedOn(platform::fileName(unfinished.path)) && lengthOf(record) == 0 && !isOtherPhoto(former, file) &&
         looksAlike(former, file) != false;
}

bool FileMatching::hasSamePicture(int32_t id, const std::string& path) const {
  const auto record = cataloger_.fetchRecord(nullptr, id);
  const auto sizes = record ? sizesOf(record, path) : std::nullopt;
  const auto thumbnail = sizes && sizes->first == sizes->second ? thumbnailIn(record) : nullptr;
  const auto reading = thumbnail ? readLike(longestEdgeOf(thumbnail), path) : nullptr;
  return reading && showsPicture(reading) &&
         (areIdentical(thumbnail, thumbnailIn(reading)) ||
          (optimizeThumbnailIn(reading) && areIdentical(thumbnail, thumbnailIn(reading))));
}

bool FileMatching::holdsShownOf(int32_t id, const std::string& copy, const std::string& path) const {
  const auto record = cataloger_.fetchRecord(nullptr, id);
  if (!record) return false;
  if (!isPicture(path)) {
    return haveSameMiddle(path, copy) && isPlayedIn(record, read(fileAt(path), /*withPicture=*/true));
  }
  const auto thumbnail = thumbnailIn(record);
  const auto picture = thumbnail ? pictureOf(path) : nullptr;
  // The next one from a program's window has its tools in common.
  return picture && showsPhotoOf(thumbnail, picture) &&
         (isImproved(thumbnail, picture) || isSavedAnew(thumbnail, picture, /*mayBeUpright=*/false));
}

void FileMatching::drawAnew(IAssetTag* record, IAssetAccess* file) const {
  const auto thumbnail = AssetNotes::hasChosenThumbnail(record) ? nullptr : thumbnailIn(record);
  const auto reading = thumbnail ? read(file, /*withPicture=*/true) : nullptr;
  const auto picture = reading ? thumbnailIn(reading) : nullptr;
  if (!picture || !isSavedAnew(thumbnail, picture)) return;
  if (const auto drawn = readBinaryValue(reading.as<IAssetInformation>(), kThumbnail)) {
    queryInterface<IAssetInformation>(record)->setBinary(kThumbnail, drawn->data(),
                                                         static_cast<uint32_t>(drawn->size()));
  }
}

/// Whether the photo was only turned since the record has read it, or thumbnails are larger or smaller by now.
bool FileMatching::hasTurnedPicture(const Known& known, const Present& photo) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto sizes = record ? sizesOf(record, photo.path) : std::nullopt;
  const auto thumbnail = sizes && sizes->first.area() == sizes->second.area() ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail ? pictureOf(photo.path) : nullptr;
  return picture && (isSavedAnew(thumbnail, picture, /*mayBeUpright=*/false) ||
                     (longestEdgeOf(thumbnail) != longestEdgeOf(picture) && showSame(thumbnail, picture)));
}

/// For a record out of an older catalog: whether the photo may be the one that it has read, though a copy has lost its
/// time, or another program has written into it. Smaller versions and selections lie in other folders, while the
/// originals may be on a disk that isn't here.
bool FileMatching::isPhotoFromOtherSystem(Known& known, Present& photo) const {
  if (countCommonNames(known.path, photo.path) < 2 || looksAlike(known, photo) != true) return false;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto sizes = record ? sizesOf(record, photo.path) : std::nullopt;
  return isTelling(photo.picture->value().front()) && (!sizes || sizes->first.area() == sizes->second.area());
}

/// Whether the file's picture is certainly no edited version of the one that the record has read.
bool FileMatching::hasNothingOf(Known& known, Present& file) const {
  if (looksAlike(known, file) == true) return false;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const bool isComparable = record && showsPicture(record) && !mayBeSmallPart(record, file.path);
  const auto thumbnail = isComparable ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail ? pictureOf(file.path) : nullptr;
  return picture && showNothingInCommon(thumbnail, picture);
}

/// Whether a device has certainly given the name of the record's file to another one, as that shows something else.
bool FileMatching::showsOther(Known& known, Present& file) const {
  return !areOneFile(known, file) && isNumbered(file.path) && hasNothingOf(known, file);
}

/// The same for a letter that the scanner has saved as a document.
bool FileMatching::showsOtherScan(Known& known, Present& file) const {
  if (areOneFile(known, file) || !isNumbered(file.path) || endingOf(file.path) != ".pdf") return false;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto reading = record && scannedSizeOf(record) ? read(fileAt(file.path), /*withPicture=*/true) : nullptr;
  return reading && showOtherPages(record, reading, /*areDocuments=*/true);
}

/// The same for a written page, of which one alone doesn't tell.
bool FileMatching::showsOtherPage(Known& known, Present& file) const {
  if (areOneFile(known, file) || !isNumbered(file.path) || !isPicture(file.path) || looksAlike(known, file) != false) {
    return false;
  }
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto sizes = record ? sizesOf(record, file.path) : std::nullopt;
  const auto thumbnail = sizes && sizes->first == sizes->second ? thumbnailIn(record) : nullptr;
  const auto picture = thumbnail ? pictureOf(file.path) : nullptr;
  return picture && areOtherPages(thumbnail, picture);
}

/// Whether a device seems to have given the name of the record's file to its next one.
bool FileMatching::mayBeNext(Known& known, Present& file) const {
  if (media::areOfOneMoment(known.moment, momentOf(file))) return false;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  if (record && hasGone(cataloger_.env_, record)) return true;
  const double growth = growthOf(known, file);
  return growth > kMostGrowth || growth < 1 / kMostGrowth || showsOther(known, file) || showsOtherPage(known, file) ||
         showsOtherScan(known, file);
}

/// What the record would get from a picture that has its numbered name in an archive or a document. Null for others:
/// movies and scenes begin with another one once they are trimmed, and people go on working on slides.
CInterfacePtr<IAssetTag> FileMatching::readMember(IAssetTag* record, IAssetAccess* member) const {
  const auto name = getAssetName(member);
  CXString extension;
  if (!queryInterface<IAssetAccessInAsset>(member) || lengthOf(record) > 0 ||
      FAILED(member->GetExtension(&extension)) || isWorkedOn('.' + extension.toUtf8()) || !name ||
      !isNumbered(name->toUtf8()) || !showsPicture(record) || !thumbnailIn(record)) {
    return nullptr;
  }
  const auto reading = read(member, /*withPicture=*/true);
  return reading && showsPicture(reading) && thumbnailIn(reading) ? reading : nullptr;
}

/// Whether the member has only got the name of the record's one. Once another archive has taken the place of the former
/// one, that goes for all that don't show the same.
bool FileMatching::isOtherMember(IAssetTag* record, IAssetAccess* member) {
  const ErrorSilencer quiet;
  const auto reading = readMember(record, member);
  if (!reading) return false;
  // Comes first, since it compares those that nobody has changed yet.
  const bool isReplaced = isInReplacedSeries(record);
  const auto thumbnail = thumbnailIn(record);
  const auto picture = thumbnailIn(reading);
  return isReplaced ? !showSame(thumbnail, picture) : showNothingInCommon(thumbnail, picture);
}

/// Whether other pictures have got the names of most that lay beside the record's one.
bool FileMatching::isInReplacedSeries(IAssetTag* record) {
  const auto answered = replacedMembers_.find(idOf(record));
  if (answered != replacedMembers_.end()) return answered->second;
  CAppEnv* const env = cataloger_.env_;
  const auto fetch = [this](int32_t id) { return cataloger_.fetchRecord(nullptr, id); };
  struct Series {
    std::vector<int32_t> changed{};
    size_t unchanged = 0;
  };
  std::map<std::string, Series> all;
  std::map<int32_t, CInterfacePtr<IAssetAccess>> members;
  // What has come back to its place, as with a former archive, belongs to its own record alone.
  std::multimap<std::string, int32_t> current;
  for (const int32_t id : SubAssetLinks(env, fetch).recordsBeside(record)) {
    const auto other = fetch(id);
    const auto member = other ? accessOf(env, other) : nullptr;
    const auto name = member ? getAssetName(member) : std::nullopt;
    CXString state;
    if (!name || !cataloger_.GetAssetModID(member, &state)) continue;
    members[id] = member;
    Series& series = all[folderInArchive(member) + seriesOf(name->toUtf8())];
    const KnownState known(env, cataloger_.catalog_, queryInterface<IAssetInformation>(other.get()));
    if (known.isCurrent(member, state)) {
      ++series.unchanged;
      current.emplace(name->toUtf8(), id);
    } else {
      series.changed.push_back(id);
    }
  }
  const auto isOfAnother = [&](int32_t id) {
    const auto [first, last] = current.equal_range(getAssetName(members[id]).value_or(CXString()).toUtf8());
    return std::any_of(first, last, [&](const auto& other) { return isSameAsset(members[other.second], members[id]); });
  };
  for (const auto& entry : all) {
    const Series& series = entry.second;
    const bool areDocuments = entry.first.ends_with(".pdf");
    const auto successorAt = [&](size_t index) {
      const auto other = fetch(series.changed[index]);
      const auto member = other ? accessOf(env, other) : nullptr;
      const auto reading = member ? readMember(other, member) : nullptr;
      const bool isOther = reading && (showNothingInCommon(thumbnailIn(other), thumbnailIn(reading)) ||
                                       showOtherPages(other, reading, areDocuments));
      return isOther ? Successor::kOther : Successor::kMaybeSame;
    };
    const bool isReplaced =
        series.changed.size() > series.unchanged && isSeriesReplaced(series.changed.size(), successorAt);
    for (const int32_t id : series.changed) replacedMembers_[id] = isReplaced || isOfAnother(id);
  }
  return replacedMembers_[idOf(record)];
}

/// How many times as long as the record's sound that one is which now has its numbered name. 1 for all else.
double FileMatching::growthOf(const Known& known, const Present& file) const {
  if (areOneFile(known, file) || !isNumbered(file.path)) return 1;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const double former = record && !showsPicture(record) ? lengthOf(record) : 0;
  const auto reading = former > 0 ? read(fileAt(file.path), /*withPicture=*/true) : nullptr;
  const double present = reading ? lengthOf(reading) : 0;
  return present > 0 ? present / former : 1;
}

/// Whether a device has given the name of the record's sound to its next one, and somebody has copied that there.
/// Edited sounds are written there, and where people work on songs on another computer, programs drop their moments.
bool FileMatching::isNextSound(const Known& known, Present& file) const {
  if (platform::fileName(known.path) != platform::fileName(file.path) || !isCopiedThere(file.path)) return false;
  if (known.moment.empty() || momentOf(file).empty()) return false;
  const double growth = growthOf(known, file);
  return growth > kMostGrowth || growth < 1 / kMostGrowth;
}

/// Photos tell by their moments. What has none may have a new version, whose former one has gone. Films, which get a
/// new moment with each export, tell when they are certainly those of other records.
bool FileMatching::isOtherFile(IAssetTag* record, IAssetAccess* file) {
  const auto path = localFilePath(file);
  auto known = path ? marksOf(record) : std::nullopt;
  auto present = known ? marksOf(nativePath(*path)) : std::nullopt;
  if (!present) return false;
  if (known->state == present->state) {
    return hasOtherNumber(cataloger_.env_, record, known->path) && !ownersOfFileAt(*known).empty();
  }
  const bool haveMoments = !known->moment.empty() && !momentOf(*present).empty();
  const bool isOther = isOtherPhoto(*known, *present);
  if (isOther || (haveMoments && !media::isMovieMoment(known->moment, known->path))) return isOther;
  const bool isSameFile = known->identity.empty() || present->identity.empty() || known->identity == present->identity;
  // Links to one file lie in several places.
  const auto hasLost = [&](const Known& other) { return other.path != known->path && !isOwnFile(other, other.path); };
  const auto isOfOther = [&] { return std::ranges::any_of(recordsOfSameFile(*present), hasLost); };
  if (isSameFile) return false;
  if (haveMoments) return isOfOther();
  if (looksAlike(*known, *present) == true && isTelling(present->picture->value().front())) return false;
  if (isOfOther()) return true;
  // People may have kept the former version of a letter beside it, or a damaged folder beside its backup.
  std::string own = findNear(*known);
  if (own.empty()) own = findFiled(*known);
  const bool isFormerVersion =
      isWorkedOn(platform::fileName(known->path)) && platform::parentPath(own) == platform::parentPath(known->path);
  return !own.empty() && !isFormerVersion && !holdSameBytes(own, present->path);
}

/// Whole series of scans may be dated to one day, so that only a camera's clock tells more than the pictures.
bool FileMatching::isPlainlyOther(IAssetTag* record, const std::string& shown) {
  auto known = marksOf(record);
  auto file = known ? marksOf(shown) : std::nullopt;
  if (!file || areOneFile(*known, *file) || holdsSame(*known, *file) == true) return false;
  if (isOtherPhoto(*known, *file)) return true;
  const bool isTold = media::isOfClock(known->moment) && media::areOfOneMoment(known->moment, momentOf(*file));
  return !isTold && isPicture(shown) && (hasNothingOf(*known, *file) || showsOtherPage(*known, *file));
}

bool FileMatching::isCurrent(IAssetTag* record, const std::string& path) const {
  const KnownState known(cataloger_.env_, cataloger_.catalog_, queryInterface<IAssetInformation>(record));
  const auto status = platform::fileStatus(path);
  if (!status || known.isCurrent(*status)) return status.has_value();
  const auto file = fileAt(path);
  CXString state;
  return file && cataloger_.GetAssetModID(file, &state) && known.isCurrent(file, state);
}

/// Whether the file at its place is in another state, or has gone. False while nobody can tell, as without its disk.
bool FileMatching::mayHaveLostFile(IAssetTag* record, const Known& known) const {
  CInterfacePtr<IAssetAccess> file;
  const SavedError missing = SavedError::of([&] { file = accessOf(cataloger_.env_, record); });
  const auto path = file ? localFilePath(file) : std::nullopt;
  if (file) return path && nativePath(*path) == known.path;
  // Shares that it knew by their names are reached in other ways here.
  if (isOfOtherSystem(known.path)) return missing.code() != kOutOfReachError;
  return missing.code() == static_cast<int32_t>(Error::kFileNotFound) &&
         (known.isWaiting || platform::isMissing(known.path));
}

/// Whether a removable medium has certainly got another photo at the place of the record's.
bool FileMatching::hasLostPlace(IAssetTag* record, const Known& known) const {
  const SavedError missing = SavedError::of([&] { accessOf(cataloger_.env_, record); });
  // What can't be read there isn't found either, and has not gone.
  return missing.code() == static_cast<int32_t>(Error::kFileNotFound) && platform::exists(known.path) &&
         !placeOnMedium(cataloger_.env_, record).empty();
}

/// The very file that the record has read, with nothing written into it or copied over it since.
bool FileMatching::isSameUnchanged(const Marks& known, const Marks& present) {
  return areOneFile(known, present) && known.state == present.state;
}

/// Whether the very file has come from a folder that is here, too. The disk may be another computer's, which knows it
/// by another name than those that reach it over the network.
bool FileMatching::hasLeftFolderHere(const Known& known, const Present& present) {
  const auto former =
      areOneFile(known, present) ? platform::fileStatus(platform::parentPath(known.path)) : std::nullopt;
  const auto file = former ? platform::fileStatus(present.path) : std::nullopt;
  return file && file->device == former->device && platform::isMissing(known.path);
}

/// Whether the file is a copy in a folder of another name, while an older catalog's record names a stick or a disc that
/// isn't here. Shares that it knew by their names are reached in other ways.
bool FileMatching::isSelectedFromDiskAway(const Known& known, const Present& present) const {
  return isOfOtherSystem(known.path) && !known.path.starts_with("//") &&
         countCommonNames(known.path, present.path) < 2 && isOnDiskAway(known);
}

/// For a record of another folder, which has read the present file, or one in its state.
bool FileMatching::hasLostFile(Known& known, const Present& present) {
  if (known.isWaiting) return true;
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  if (!record || isSelectedFromDiskAway(known, present)) return false;
  if (!mayHaveLostFile(record, known)) return hasLostPlace(record, known) || hasLeftFolderHere(known, present);
  auto there = marksOf(known.path);
  if (!there) return platform::isMissing(known.path);
  if (holdsSame(known, *there).value_or(there->state == known.state)) {
    return isSameUnchanged(known, present) && there->identity != known.identity;
  }
  if (areOneFile(known, present) && renamedFolderOf(known) == platform::parentPath(present.path)) return true;
  const auto isOther = [&](const Known& reader) { return reader.path != known.path; };
  return std::ranges::any_of(readersOf(*there), isOther) ||
         (!media::areOfOneMoment(known.moment, momentOf(*there)) &&
          (isOtherPhoto(known, *there) || isOwnFile(known, present.path))) ||
         ((known.moment.empty() || media::isMovieMoment(known.moment, known.path)) && hasLeftPlace(known));
}

/// The other files of its folder may tell what this one alone doesn't.
bool FileMatching::hasLeftPlace(Known& known) {
  follow(fileAt(known.path), /*hasRecord=*/true);
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  auto present = record ? marksOf(record) : std::nullopt;
  if (!present || !present->isWaiting) return false;
  present->records = known.records;
  known = std::move(*present);
  return true;
}

/// That of the record's last change where `field` is `kRecordModified`.
int64_t FileMatching::timeOfCataloging(const Known& known, const GUID& field) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front()).as<IAssetInformation>();
  uint32_t time = 0;
  return record && hasValue(record, field) && SUCCEEDED(record->getDate(field, &time)) ? time : 0;
}

/// Whether the file lay on its disk before the record was made, or changed.
bool FileMatching::isOlder(const std::string& path, const Known& known, const GUID& field) const {
  const auto file = platform::fileStatus(path);
  return file && !platform::identityOnDisk(path).empty() && file->created.seconds <= timeOfCataloging(known, field);
}

/// Whether the record's file lay on another disk than the folder, so that only a copy can have come here. On a new
/// computer, the folders of that place are younger than the record.
bool FileMatching::isFromOtherDisk(const Known& known, const std::string& folder) const {
  std::string former = platform::parentPath(known.path);
  while (former != "/" && platform::isMissing(former)) former = platform::parentPath(former);
  const auto there = platform::fileStatus(former);
  const auto here = platform::fileStatus(folder);
  const bool isYounger = !platform::identityOnDisk(former).empty() && !isOlder(former, known, kRecordModified);
  return there && here && (there->device != here->device || isYounger);
}

/// Whether the disk tells that the file is no copy. A copy with the time of its original is younger than that time, and
/// than the record unless somebody has made it before.
bool FileMatching::isOriginal(const Known& known, const std::string& path) const {
  // A whole folder may have been copied and cataloged again, as on a new computer.
  if (!known.identity.empty() && platform::lastingIdentityOnDisk(path) == known.identity) return true;
  const auto file = platform::fileStatus(path);
  return isOlder(path, known) || (file && !platform::identityOnDisk(path).empty() && isWrittenThere(*file));
}

/// Whether the record's file still lies in its place, and is younger than what was last written into the other one. So
/// that can't be a copy of it, even if both hold the same.
bool FileMatching::isYounger(const Known& known, const Present& file) {
  const auto own = known.identity.empty() ? std::nullopt : platform::fileStatus(known.path);
  const auto other = own ? platform::fileStatus(file.path) : std::nullopt;
  if (!other || platform::lastingIdentityOnDisk(known.path) != known.identity) return false;
  // Moving it counts as a change, too.
  const platform::Timestamp& written = isWrittenThere(*other) ? other->modified : other->changed;
  return std::tie(own->created.seconds, own->created.nanoseconds) > std::tie(written.seconds, written.nanoseconds);
}

/// Whether what lies at the record's place is hardly its file. Who keeps a copy beside an edited photo still has
/// something of that under its name. Of written pages, that doesn't tell, and they are hardly edited.
bool FileMatching::isHardlyFileOf(Known known, Present& there) const {
  return looksAlike(known, there) == false && (!isTelling((*known.picture)->front()) || isOtherPhoto(known, there));
}

/// Whether another computer has sent the next file of a device to the record's place. An edited version was written
/// there, and people go on working on letters.
bool FileMatching::hasNextFromElsewhere(const Known& known) const {
  if (!isCopiedThere(known.path) || !isNumbered(known.path) || isWorkedOn(platform::fileName(known.path))) return false;
  auto there = marksOf(known.path);
  const auto page = there ? pictureOf(known.path) : nullptr;  // Also of a document, as most scanners make them.
  if (page) there->picture = turnedShadesOf(page);
  return page && isHardlyFileOf(known, *there);
}

/// Whether the record's file was a copy of one that has gone or got another place, and is one now of what has got the
/// name of that, as after a program has brought a backup up to date. Backups have the same folders, and there may be
/// several. What is oldest of all that hold the same was there first: the next file of that name has a younger record,
/// while an edited one keeps its own. Of an original whose record was deleted, only the inherited texts tell.
bool FileMatching::showsSuccessorOfOriginal(const Known& known) {
  const bool isTold = known.contents.empty() || !known.moment.empty() || !isCopiedToAnyDisk(known.path);
  const auto status = isTold ? std::nullopt : platform::fileStatus(known.path);
  // Otherwise, somebody has taken an older version out of a backup.
  const bool isYounger = status && status->modified.seconds > timeOfCataloging(known, kAssetModified);
  auto file = isYounger ? marksOf(known.path) : std::nullopt;
  const auto record = file ? cataloger_.fetchRecord(nullptr, known.records.front()) : nullptr;
  if (!record || contentsOf(*file).empty()) return false;
  const auto timeOf = [](const std::string& path) {
    const auto there = platform::fileStatus(path).value_or(platform::FileStatus());
    return std::pair(there.changed.seconds, there.changed.nanoseconds);
  };
  auto firstTime = timeOf(known.path);
  bool isFirstNext = false;
  const auto compare = [&](const std::string& path, bool isNext) {
    const auto time = timeOf(path);
    if (time >= firstTime || time.first == 0) return;
    firstTime = time;
    isFirstNext = isNext;
  };
  std::set<std::string> disks;
  for (const int32_t id : copiesOf(record)) {
    const auto original = cataloger_.fetchRecord(nullptr, id);
    const auto former = original ? marksOf(original) : std::nullopt;
    auto there = former ? marksOf(former->path) : std::nullopt;
    if (there && contentsOf(*there) == file->contents) {
      const bool hasLeft = former->isWaiting || hasGone(cataloger_.env_, original);
      compare(former->path, hasLeft && !hasSamePicture(id, former->path));
    }
    if (former) disks.insert(former->disk);
  }
  for (const Known& other : recordsOfNameAndSize(*file)) {
    if (other.isWaiting || other.contents != file->contents || countCommonNames(other.path, known.path) < 2) continue;
    compare(other.path, timeOfCataloging(other, kRecordCreated) > timeOfCataloging(known, kRecordModified) &&
                            (AssetNotes::hasInherited(record) || disks.contains(other.disk)));
  }
  return isFirstNext;
}

/// Whether a program that keeps the folders of several computers alike has written the record's file there anew, as
/// some do with those that somebody has moved on another one.
bool FileMatching::isSynchronised(const Known& known, const std::string& path) const {
  auto file = known.contents.empty() ? std::nullopt : marksOf(path);
  return file && holdsSame(known, *file) == true && !isOlder(path, known) && hasNextFromElsewhere(known);
}

/// Whether that is the very file which the record has read, and no copy.
bool FileMatching::isOwnFile(const Known& known, const std::string& path) const {
  if (!known.identity.empty()) {
    const std::string identity = platform::lastingIdentityOnDisk(path);
    const bool isSeenAnew = identity != known.identity && numberIn(identity) == numberIn(known.identity);
    const auto file = isSeenAnew ? marksOf(path) : std::nullopt;
    return identity == known.identity || (file && areOneFile(known, *file));
  }
  // Some disks number their files anew each time, and records of former versions don't know the number.
  const auto file = marksOf(path);
  const auto status = file && file->state == known.state ? platform::fileStatus(path) : std::nullopt;
  const auto folder = platform::fileStatus(platform::parentPath(known.path));
  const int64_t cataloged = timeOfCataloging(known, kRecordCreated);
  // Nothing tells a copy there.
  if (status && platform::identityOnDisk(path).empty()) {
    auto there = status->changed.seconds > cataloged ? marksOf(known.path) : std::nullopt;
    return there && isHardlyFileOf(known, *there);
  }
  if (!status || !folder || !isOriginal(known, path)) return false;
  // Most external disks don't tell when somebody has moved a file, but when its present folder has got something.
  const auto around = platform::fileStatus(platform::parentPath(path));
  const bool hasComeHere = status->created.seconds == timeOfCataloging(known, kAssetCreated) && around &&
                           around->modified.seconds > cataloged;
  return isWrittenThere(*status) || status->changed.seconds > cataloged || folder->created.seconds > cataloged ||
         hasComeHere;
}

/// Without links, and without hidden ones, where programs keep things for themselves.
std::vector<FileMatching::FolderOnDisk>& FileMatching::foldersIn(const std::string& folder) {
  const auto [folders, isNew] = foldersIn_.try_emplace(folder);
  if (!isNew) return folders->second;
  for (const platform::FolderEntry& entry :
       platform::listEntries(folder).value_or(std::vector<platform::FolderEntry>())) {
    std::string path = platform::joinPath(folder, entry.name);
    const bool isShown = entry.isFolder && !entry.name.starts_with('.');
    const auto status = isShown ? platform::fileStatus(path, platform::Links::kKeep) : std::nullopt;
    if (status && status->kind == platform::FileKind::kFolder) folders->second.emplace_back(std::move(path), *status);
  }
  return folders->second;
}

/// The folder with the record's own file, if that or one around it has got another name, and another folder its place.
/// Only those beside it are asked that were there when the record was last changed, and have changed since. Where its
/// own folder was there, too, somebody has put away single files. Who gives a new disk, or a link to a copy, the place
/// of the former one has renamed no folder.
std::string FileMatching::renamedFolderOf(const Known& known) {
  if (known.identity.empty() || isOwnFile(known, known.path)) return {};
  const int64_t changed = timeOfCataloging(known, kRecordModified);
  std::string inner(platform::fileName(known.path));
  for (std::string folder = platform::parentPath(known.path); folder != "/"; folder = platform::parentPath(folder)) {
    const auto status = platform::fileStatus(folder, platform::Links::kKeep);
    if (!status || status->kind != platform::FileKind::kFolder || status->created.seconds < changed) break;
    std::vector<FolderOnDisk>& sisters = foldersIn(platform::parentPath(folder));
    for (FolderOnDisk& each : sisters) {
      const auto& [sister, its] = each;
      const bool mayBeIt = its.device == status->device && its.inode != status->inode &&
                           its.created.seconds <= changed && its.changed.seconds >= changed;
      if (!mayBeIt) continue;
      const std::string path = platform::joinPath(sister, inner);
      if (isOwnFile(known, path)) {
        std::swap(sisters.front(), each);  // Most likely, it also has the next one.
        return platform::parentPath(path);
      }
      if (--leftToAsk_ < 0) return {};
    }
    inner = platform::joinPath(std::string(platform::fileName(folder)), inner);
  }
  return {};
}

/// Where the record's own file lies now, if that is in its folder, or inside or beside that. Somebody waits for each
/// file, so where there are many folders, most are only asked for its name.
std::string FileMatching::findNear(const Known& known) const {
  constexpr size_t kMostFolders = 1000;
  constexpr size_t kMostRead = 100;
  const std::string own = platform::parentPath(known.path);
  const uint64_t number = std::strtoull(known.identity.c_str(), nullptr, 10);
  std::vector<std::string> folders{own, platform::parentPath(own)};
  for (size_t index = 0; index < std::min(folders.size(), kMostFolders); ++index) {
    const std::string folder = folders[index];
    if (index >= kMostRead) {
      std::string path = platform::joinPath(folder, platform::fileName(known.path));
      if (isOwnFile(known, path)) return path;
      continue;
    }
    for (const platform::FolderEntry& entry :
         platform::listEntries(folder).value_or(std::vector<platform::FolderEntry>())) {
      if (entry.isFolder ? index >= 2 || entry.name.starts_with('.') : entry.inode != number) continue;
      std::string path = platform::joinPath(folder, entry.name);
      if (entry.isFolder) {
        if (path != own) folders.push_back(std::move(path));
      } else if (endingOf(path) == endingOf(known.path) && isOwnFile(known, path) && !isThrownAway(known, path)) {
        return path;
      }
    }
  }
  return {};
}

/// The same in folders a little further away, as where letters are filed once they have been scanned. Commands ask for
/// each edited file, so that few folders are read.
std::string FileMatching::findFiled(const Known& known) const {
  constexpr int32_t kMostRead = 100;
  if (known.identity.empty()) return {};
  int32_t further = kMostRead;
  return FilesAround(platform::parentPath(known.path), kMostRead)
      .findNumber(numberOnDisk(known.identity), &further, [&](const std::string& path) {
        return endingOf(path) == endingOf(known.path) && isOwnFile(known, path) && !isThrownAway(known, path);
      });
}

CInterfacePtr<IAssetAccess> FileMatching::findReplaced(int32_t record, IAssetAccess* present,
                                                       const std::string& identity) {
  const auto place = localFilePath(present);
  if (identity.empty() || !place) return nullptr;
  // Where people edit a photo, they may keep the former one elsewhere.
  if (!isWorkedOn(platform::fileName(nativePath(*place))) && endingOf(nativePath(*place)) != ".pdf") return nullptr;
  const Marks former{.path = nativePath(*place), .state = {}, .series = {}, .identity = identity};
  const Known known{former, {record}, false};
  std::string path = findNear(known);
  if (path.empty()) path = findPutAside(known);
  return path.empty() ? nullptr : fileAt(path);
}

bool FileMatching::followCopy(int32_t recordID) {
  const ErrorSilencer quiet;
  const auto record = cataloger_.fetchRecord(nullptr, recordID);
  const auto known = record ? marksOf(record) : std::nullopt;
  if (!known || known->identity.empty() || !mayChange({recordID})) return false;
  for (const std::string& path : cataloger_.centralFolder_->filesWithNumber(numberOnDisk(known->identity))) {
    if (!isOwnFile(*known, path) || recordsAt(path) != std::vector<int32_t>()) continue;
    leadTo(recordID, known->path, path);
    return true;
  }
  return false;
}

FilesAround& FileMatching::filesAround(const std::string& folder) {
  constexpr size_t kMostKept = 8;  // Each may hold the names of a hundred thousand files.
  const auto known = std::ranges::find_if(filesAround_, [&](const FilesAround& files) { return files.isOf(folder); });
  if (known != filesAround_.end()) return *known;
  if (filesAround_.size() == kMostKept) filesAround_.pop_back();
  return filesAround_.emplace_front(folder);
}

/// Whether the record's file was thrown away to make room for a new version. Devices give the names of deleted files to
/// the next ones, whose sounds can't be told apart.
bool FileMatching::isThrownAway(const Known& known, const std::string& path) const {
  if (!platform::isInWasteBasket(path)) return false;
  const bool mayBeNext = isCopiedThere(known.path) && isNumbered(known.path);
  return !mayBeNext || (pictureOf(known.path) && !hasNextFromElsewhere(known));
}

/// Where the record's own file lies now, if that is in one of the folders around its own. What a program may have
/// written there anew may also be a backup. For a file of another folder, it may also have been renamed in its own one.
std::string FileMatching::findPutAside(const Known& known, bool orSynchronised, bool orRenamed) {
  const std::string folder = platform::parentPath(known.path);
  const auto find = [&](bool byName, const auto& isIt) {
    const auto mayBeIt = [&](const std::string& path) {
      return path != known.path && (orRenamed || platform::parentPath(path) != folder) &&
             endingOf(path) == endingOf(known.path) && isIt(path) &&
             (!byName || recordsAt(path) == std::vector<int32_t>());
    };
    return byName ? filesAround(folder).findName(platform::fileName(known.path), &furtherFolders_, mayBeIt)
                  : filesAround(folder).findNumber(numberOnDisk(known.identity), &furtherFolders_, mayBeIt);
  };
  const bool hasNumber = !known.identity.empty();
  std::string own =
      find(!hasNumber, [&](const std::string& path) { return isOwnFile(known, path) && !isThrownAway(known, path); });
  if (!own.empty() || !orSynchronised || !hasNumber || known.contents.empty() || !isCopiedThere(known.path)) return own;
  return find(true, [&](const std::string& path) { return isSynchronised(known, path); });
}

/// Whether the record's own file is not this one, and lies in one of those folders.
bool FileMatching::liesElsewhere(const Known& known, const Present& file) {
  const std::string own = findPutAside(known, /*orSynchronised=*/true, /*orRenamed=*/true);
  return !own.empty() && own != file.path;
}

}  // namespace cataloging
