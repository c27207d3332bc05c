/*
 * Copies an asset with the files that belong to it, under a name where it joins no strangers, and
 * tells later whether source and copy still match. AssetCopy::create picks the place, copyData and
 * addCompanion fill it, and keep or discard ends it; what they learn goes into FoldersOfRun, which
 * steers the names of later files. CarriedFiles offers copies that are there already, from this
 * run or an earlier one, so that create can take them over. Marks on the copies, or notes where a
 * disk takes no attributes, lead from a copy back to its source, and areSettled compares both with
 * the state taken before copying.
 */
#include "operations/selection/asset_copy.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <tuple>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/security/md5.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/database.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/selection_texts.h"
#include "platform/media/byte_source.h"
#include "platform/media/formats.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/folders.h"
#include "services/databases/catalog_utilities.h"

namespace {

// The value is the identity of the two files, a line break and the path of the source.
// markedSourceOf splits it at the first line break, so the identity must not contain one.
constexpr const char* kMovedFrom = "user.folionix.moved-from";
// The value is the identity of the catalog for which the copy was made. noteMade writes it and
// findUnmarked compares it.
constexpr const char* kMadeFor = "user.folionix.made-for";
constexpr int64_t kCoarsestTime = 2;  ///< FAT counts in steps of two seconds.

// The result of the call is dropped, so callers have to test the pointer before they read.
CInterfacePtr<IDataStream> dataOf(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> data;
  asset->OpenDataStream(StreamMode::kRead, data.out());
  return data;
}

CXString nameOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString name;
  asset->GetName(&name);
  return name;
}

// Nullopt for what has no local path, such as a member of another file. isSettled takes files
// without a state as settled, as there is nothing on a disk to compare.
std::optional<platform::FileStatus> stateOf(IAssetAccess* asset) {
  const auto path = localFilePath(asset);
  return path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
}

/// A copy has the time of its source.
bool haveSameSizeAndTime(const platform::FileStatus& a, const platform::FileStatus& b) {
  return std::tie(a.size, a.modified.seconds, a.modified.nanoseconds) ==
         std::tie(b.size, b.modified.seconds, b.modified.nanoseconds);
}

/// The same on a disk that keeps coarser times.
bool haveSameSizeAndAlmostTime(const platform::FileStatus& a, const platform::FileStatus& b) {
  // Whole seconds count here, and two of them are allowed either way: times ending in :01 and :03
  // match, :01 and :04 don't. The size must still be equal.
  return a.size == b.size && std::abs(a.modified.seconds - b.modified.seconds) <= kCoarsestTime;
}

/// What no later file at one of the two places has in common with them. Cards give their files new inodes each time.
std::string identityOf(const platform::FileStatus& source, const platform::FileStatus& copy) {
  // The inode is that of the copy and the change time that of the source. The source's inode stays
  // out, since it may differ the next time a card is mounted.
  return std::to_string(copy.inode) + ' ' + std::to_string(source.changed.seconds) + ' ' +
         std::to_string(source.changed.nanoseconds);
}

/// Another catalog may get the place and the name of this one, and so may a backup of this one. Only the latter has its
/// origin, which those of former versions lack.
std::string identityOf(ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<ICatalogProperties> properties;
  CXString place;
  // An empty identity stands for a catalog that can't be told apart; addUnrecorded then looks for
  // no copies at all.
  if (FAILED(catalog->getPropertiesObject(properties.out())) || FAILED(properties->getFullName(&place))) return {};
  CInterfacePtr<IPack> stored;
  const auto database = databaseOf(catalog);
  const auto origin = database && SUCCEEDED(database->getCatalogProperties(stored.out()))
                          ? packs::find<int32_t>(stored, catalog_property::kOrigin)
                          : std::nullopt;
  return place.toUtf8() + '\n' + (origin ? std::to_string(*origin) : platform::lastingIdentityOnDisk(place.toUtf8()));
}

/// Holds the mark of a copy on a disk that takes no attributes.
std::string noteAbout(const std::string& copy) {
  // The digest turns a path of any length, slashes included, into one flat file name. The same
  // spelling of the path has to be used for writing, reading and removing the note.
  char digest[kMD5TextSize];
  MD5String(digest, copy.data(), copy.size());
  return platform::joinPath(platform::joinPath(nativePath(ospGetAppDataDir()), "Moves"), digest);
}

/// By what the disks tell, without reading the files.
std::optional<std::string> markedSourceOf(const std::string& copy) {
  auto mark = platform::readOwnAttribute(copy, kMovedFrom);
  // Disks without attributes may number their files anew at any time, too.
  const bool isNoted = !mark && !platform::takesAttributes(copy);
  if (isNoted) mark = platform::readFile(noteAbout(copy));
  const size_t end = mark ? mark->find('\n') : std::string::npos;
  if (end == std::string::npos) return std::nullopt;
  std::string source = mark->substr(end + 1);
  const auto ofSource = platform::fileStatus(source);
  const auto ofCopy = platform::fileStatus(copy);
  // Two paths may lead to one and the same file. It must not pass for a source with a copy, as
  // deleting the one would then lose the other.
  if (!ofSource || !ofCopy || ofCopy->isSameFile(*ofSource)) return std::nullopt;
  const bool isAlike =
      isNoted ? haveSameSizeAndAlmostTime(*ofSource, *ofCopy) : haveSameSizeAndTime(*ofSource, *ofCopy);
  // For a note the inode of an empty status goes into the comparison, as it did when markAsMoving
  // wrote it. What remains is the change time of the source, which also moves on when the file is
  // altered and its old modification time put back.
  return isAlike && mark->substr(0, end) == identityOf(*ofSource, isNoted ? platform::FileStatus{} : *ofCopy)
             ? std::optional(std::move(source))
             : std::nullopt;
}

// The marks are asked first because they cost little. The bytes then decide, at the price of
// reading both files in full.
std::optional<std::string> remainingSourceOf(const std::string& copy) {
  auto source = markedSourceOf(copy);
  return source && holdSameBytes(*source, copy) ? source : std::nullopt;
}

/// Whether a program still writes the file, and may only have paused.
bool isGrowing(const std::string& path, const platform::FileStatus& state) {
  constexpr int64_t kLongestPause = 10;  // Seconds.
  // The distance counts in both directions, so a time slightly ahead of the clock is recent too.
  // With a last change 25 seconds ago the answer is false, even if a program has the file open.
  return std::abs(std::time(nullptr) - state.modified.seconds) <= kLongestPause && platform::isOpenForWriting(path);
}

// Sources that are to go face the stricter test: the copy must be one of its own, and no program
// may have the source open for writing, however long ago it last wrote. For sources that stay, an
// open file matters only while it is growing.
bool isSettled(const CopiedFile& file, SourcesAre sources) {
  if (!file.state || file.hasGone()) return true;
  if (!(sources == SourcesAre::kToGo ? file.hasOwnCopy() : file.hasCopy())) {
    return reportError(SelectionError::kCopyHasGone, nameOf(file.source));
  }
  const std::string path = nativePath(*localFilePath(file.source));
  // The size is asked from the disk itself, besides the status below. On failure errno must be
  // read at once, before another call replaces it.
  const auto size = platform::sizeOnDisk(path);
  if (!size) return cataloging::failToRead(file.source, errno);
  const auto state = platform::fileStatus(path);
  // Size and time must be what they were before copying began. Otherwise the source has changed
  // meanwhile, and the copy may hold an older or mixed content.
  return (size == file.state->size && state && haveSameSizeAndTime(*state, *file.state) &&
          !(sources == SourcesAre::kToGo ? platform::isOpenForWriting(path) : isGrowing(path, *state))) ||
         reportError(SelectionError::kStillWritten, nameOf(file.source));
}

/// Names a counterpart that is made after it.
AssetPtr modelNamed(CAppEnv* env, const CXString& name, IAssetAccess* file) {
  // Makes an asset that has the name, type codes and extension of the file but none of its data,
  // for createContainedAsset to name the new one after. Missing type codes or extension don't
  // matter; without the stream asset itself the result is null.
  const ErrorSilencer quiet;
  StreamAssetDescription description{.name = name};
  file->GetMacTypeCreator(&description.macType, &description.macCreator);
  file->GetExtension(&description.extension);
  AssetPtr model;
  return SUCCEEDED(env->assetStoreMgr->CreateStreamAssetAccess(description, model.out())) ? model : nullptr;
}

// Gives the name that files of one family share. Only the last ending goes, so "/a/b.jpg.json"
// becomes "/a/b.jpg", and a dot in a folder's name doesn't count: "/a.b/c" stays whole.
std::string withoutEnding(const std::string& path) {
  const size_t dot = path.rfind('.');
  return dot == path.npos || path.find('/', dot) != path.npos ? path : path.substr(0, dot);
}

/// Whether the source's XMP file would describe another picture too where the copy is. One that lies there already is
/// not asked about.
bool wouldDescribeStranger(IAssetAccess* xmpFile, IAssetAccess* source, IAssetAccess* copy, FoldersOfRun& folders) {
  const auto xmpPath = localFilePath(xmpFile);
  const auto sourcePath = localFilePath(source);
  const auto copyPath = localFilePath(copy);
  if (!xmpPath || !sourcePath || !copyPath) return false;
  const std::string from = nativePath(*xmpPath);
  const std::string folder = platform::parentPath(nativePath(*copyPath));
  const CXString newName = companionName(nameOf(xmpFile), nameOf(source), nameOf(copy));
  // A companion takes over the new name of its asset. Under a changed name it is meant for this
  // copy alone, so every other asset that it would describe there is a stranger.
  const bool isRenamed = newName != nameOf(xmpFile);
  // "a_01.jpg.xmp" would be that of any "a_01.jpg".
  const bool isNumbered = !describes(platform::fileName(from), nativePath(nameOf(source)));
  const bool isForOneAlone = isRenamed || isNumbered;
  const std::string to =
      platform::joinPath(folder, isRenamed ? nativePath(osFileSpec(newName)) : std::string(platform::fileName(from)));
  if (!isNumbered && platform::exists(to)) return false;

  // A file for one asset alone is judged by what it would describe at its new place. One that
  // several assets may share is judged by those it describes where it is now, looked up under the
  // same names in the target.
  const auto assets = isForOneAlone ? folders.targets.assetsOf(to) : folders.sources.assetsOf(from);
  const auto family = folders.families.find(withoutEnding(nativePath(*sourcePath)));
  return assets && std::ranges::any_of(*assets, [&](const std::string& name) {
           const std::string other = platform::joinPath(folder, name);
           const auto ofOther = platform::fileStatus(other);
           if (!ofOther || other == nativePath(*copyPath) || platform::isFolder(other)) return false;
           // A raw picture may follow its JPEG, which a move may have deleted by now where it was.
           if (family != folders.families.end() && family->second.path == withoutEnding(other)) return false;
           // A file of the same name in the target is no stranger if it looks like a copy of the
           // one beside the source, which shares the XMP file there as well. The looser comparison
           // of times allows for a target on another kind of disk.
           const auto ofSource = platform::fileStatus(platform::joinPath(platform::parentPath(from), name));
           return isForOneAlone || !ofSource || !haveSameSizeAndAlmostTime(*ofSource, *ofOther);
         });
}

/// Of the file with that name in a folder on a server or inside another file.
std::optional<uint64_t> sizeIn(IAssetAccess* folder, const std::string& name) {
  // A file that is missing and one that can't be opened both give nullopt, and so does a null
  // folder. No error is reported for either, as asking is all that is meant here.
  const ErrorSilencer quiet;
  AssetPtr file;
  const bool isThere =
      folder && SUCCEEDED(folder->CreateChild(kFileAssetType, osFileSpec(name), 0, file.out())) && file;
  const auto data = isThere ? dataOf(file) : nullptr;
  return data ? streams::size(data) : std::nullopt;
}

AssetPtr folderOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  AssetPtr folder;
  return SUCCEEDED(asset->GetContainer(folder.out())) ? folder : nullptr;
}

/// Whether such a file is another one than `there`.
bool hasOtherBeside(IAssetAccess* asset, const std::string& name, const platform::FileStatus& there) {
  const auto path = localFilePath(asset);
  // Without a local path only the sizes are compared. A size that can't be had is replaced by that
  // of `there`, so a missing file counts as no other: with 500 bytes there and nothing here, 500
  // != 500 is false.
  if (!path) return sizeIn(folderOf(asset), name).value_or(there.size) != there.size;
  const auto own = platform::fileStatus(platform::joinPath(platform::parentPath(nativePath(*path)), name));
  return own && !haveSameSizeAndAlmostTime(*own, there);
}

/// An XMP file that goes alone is meant for the picture there, unless its own one has the same name and stays.
bool isForAnother(IAssetAccess* xmpFile, IAssetAccess* copy, FoldersOfRun& folders) {
  const auto copyPath = isXmpFile(xmpFile) ? localFilePath(copy) : std::nullopt;
  if (!copyPath) return false;
  const auto xmpPath = localFilePath(xmpFile);
  const std::string from = nativePath(xmpPath ? *xmpPath : osFileSpec(nameOf(xmpFile)));
  const std::string to = nativePath(*copyPath);
  // A new name means that its own picture can't be meant, so anything it describes there is
  // another's. Under the old name the picture there is compared with the one beside the XMP file.
  const bool isRenamed = platform::fileName(from) != platform::fileName(to);
  const auto assets = folders.targets.assetsOf(to);
  return assets && std::ranges::any_of(*assets, [&](const std::string& name) {
           const std::string other = platform::joinPath(platform::parentPath(to), name);
           const auto there = platform::fileStatus(other);
           return there && !platform::isFolder(other) && (isRenamed || hasOtherBeside(xmpFile, name, *there));
         });
}

/// What a file shows, or several of one name.
struct Shown {
  void add(media::ByteSource& source) {
    // The first photo's moment stays. That of a movie is cleared again, so a later file of the
    // same name can still supply one, while hasMovie remembers that a movie was among them.
    if (photoMoment.empty()) photoMoment = media::photoMomentOf(source);
    if (media::isMovieMoment(photoMoment, {})) photoMoment.clear();
    hasMovie |= media::IsRegisteredMediaFile(source);
  }
  /// Of two that come from different folders. The movie of a photo lies beside it.
  bool isOther(const Shown& other) const {
    // Two photos are compared by their moments, with room for clocks that are hours apart. If only
    // one side has a photo's moment, a movie on the other side makes them strangers. Where neither
    // has one, nothing speaks against them and the answer is false.
    return !photoMoment.empty() && !other.photoMoment.empty()
               ? !media::areOfOneMoment(photoMoment, other.photoMoment, media::Clocks::kMayBeHoursApart)
               : (hasMovie && !other.photoMoment.empty()) || (other.hasMovie && !photoMoment.empty());
  }

  std::string photoMoment{};
  bool hasMovie = false;
};

// Files that can't be opened add nothing, so an empty result may also mean that none could be
// read.
Shown shownAt(std::span<const std::string> paths) {
  Shown shown;
  for (const std::string& path : paths) {
    if (const auto source = media::openFileSource(path)) shown.add(*source);
  }
  return shown;
}

std::string photoMomentAt(const std::string& path) { return shownAt({&path, 1}).photoMoment; }

/// For what lies on a server or inside another file, from where a whole movie would take long to come.
Shown shownBy(IAssetAccess* asset) {
  constexpr uint64_t kStart = 1 << 20;  // Photos tell their moment there.
  const ErrorSilencer quiet;
  const auto data = dataOf(asset);
  const auto size = data ? streams::size(data) : std::nullopt;
  // At most 1,048,576 bytes are fetched; a file of 300,000 bytes is read whole. If the size or the
  // range can't be had, the result shows nothing, which callers take as no evidence.
  const auto start = size ? streams::readRange(data, 0, std::min(*size, kStart)) : std::nullopt;
  Shown shown;
  if (start) {
    media::MemorySource source(*start);
    shown.add(source);
  }
  return shown;
}

/// Whether one of the files is certainly another photo.
bool areOfOtherMoment(const std::string& moment, const std::string& folder, std::span<const std::string> names) {
  // Only two known moments can contradict each other. A missing one on either side therefore never
  // makes a stranger, which is why joinsStranger has further tests.
  return !moment.empty() && std::ranges::any_of(names, [&](const std::string& name) {
    const std::string other = photoMomentAt(platform::joinPath(folder, name));
    return !other.empty() && !media::areOfOneMoment(moment, other, media::Clocks::kMayBeHoursApart);
  });
}

/// Of the assets with the file's name in its folder.
std::vector<std::string> pathsOf(XmpFileUse& folder, const std::string& path) {
  auto paths = folder.assetsOf(path).value_or(std::vector<std::string>());
  for (std::string& name : paths) name = platform::joinPath(platform::parentPath(path), name);
  return paths;
}

/// Files of one name in another folder that the run copies, of which some may have still to come, have theirs in the
/// target for themselves. They share it with those that show nothing else and have no ending in common with them, as
/// where a camera keeps its raw pictures in a folder of their own. `own` are the paths of the source, which comes
/// first, and of those beside it.
bool isNameOfOthers(std::span<const std::string> own, const Shown& shown, const std::string& to,
                    FoldersOfRun& folders) {
  const std::string name = withoutEnding(to);
  const auto isOfOther = [&](const std::string& theirs) {
    // The family of the source may have been entered under this name by an earlier file, and must
    // not count as a stranger to itself.
    if (theirs == withoutEnding(own.front())) return false;
    const auto distant = folders.distantSources.find(platform::parentPath(theirs));
    // Looks for a clash of endings. With "/b/x.jpg" on its way to "/t/x.jpg" and a family "/a/x",
    // an existing "/a/x.jpg" needs that name itself, even before it has been copied. The first
    // test does the same for files beside the source, such as "/b/x.raw" when "/t/x.raw" is there;
    // `to` is left out, since it has just been created.
    const auto isTaken = [&](const std::string& path) {
      const std::string ending = path.substr(withoutEnding(path).size());
      const std::string same = theirs + ending;
      return (name + ending != to && platform::exists(name + ending)) ||
             (distant == folders.distantSources.end()
                  ? platform::exists(same)
                  : sizeIn(distant->second, std::string(platform::fileName(same))).has_value());
    };
    return std::ranges::any_of(own, isTaken) || shown.isOther(shownAt(pathsOf(folders.sources, theirs + ".*"))) ||
           shown.isOther(shownAt(pathsOf(folders.targets, to)));
  };
  // Several source families may share one target name, so each of them is asked.
  const auto [first, last] = folders.sourcesOfFamilies.equal_range(name);
  return std::any_of(first, last, [&](const auto& family) { return isOfOther(family.second); });
}

/// Files of one name belong together, such as a raw picture and its JPEG, or a photo and its movie. Some of them don't
/// tell the moment of their photo.
bool joinsStranger(IAssetAccess* source, const std::string& from, IAssetAccess* copy, FoldersOfRun& folders) {
  const auto copyPath = localFilePath(copy);
  if (!copyPath) return false;
  const std::string to = nativePath(*copyPath);
  auto beside = folders.targets.assetsOf(to).value_or(std::vector<std::string>());
  // The new file already lies in the target and would otherwise be found as its own neighbour.
  std::erase(beside, platform::fileName(to));
  const auto family = folders.families.find(withoutEnding(from));
  const bool isKnown = family != folders.families.end();
  const bool isLocal = localFilePath(source).has_value();
  // A family that already has this name may go on using it. Local files need no further look.
  if (isKnown && family->second.path == withoutEnding(to)) {
    // What tells no moment, and came first from a server, may have joined a stranger.
    return !isLocal && !beside.empty() &&
           areOfOtherMoment(shownBy(source).photoMoment, platform::parentPath(to), beside);
  }
  const bool isKept = folders.sourcesOfFamilies.contains(withoutEnding(to));
  // A family that was given another name must not take this one if it is used in any way. For a
  // family that is still unknown and a name that is free, both terms are false and the file may
  // have it.
  if (isKnown || (beside.empty() && !isKept)) return isKept || !beside.empty();

  std::vector<std::string> own{from};
  if (isLocal) std::ranges::copy(pathsOf(folders.sources, from), std::back_inserter(own));
  // Locally all files of the family are looked at, so a raw picture without a readable moment can
  // borrow that of its JPEG. For others, the source alone has to do.
  const Shown shown = isLocal ? shownAt(own) : shownBy(source);
  const std::string& moment = shown.photoMoment;
  // The movie of a photo has its name too, and another one may lie there under that. The same holds for the photo of
  // what tells no moment. On a server, one only asks for files by name.
  const auto isOtherThanOwn = [&](const std::string& name) {
    const std::string other = platform::joinPath(platform::parentPath(to), name);
    const std::string ending = other.substr(withoutEnding(other).size());
    const auto there = platform::fileStatus(other);
    // The neighbour is compared with the file of the same ending beside the source. Where both
    // sides have a photo's moment, areOfOtherMoment decides instead, so this is left to movies and
    // to sources without a moment.
    return there && hasOtherBeside(source, std::string(platform::fileName(withoutEnding(from))) + ending, *there) &&
           (moment.empty() || media::isMovieMoment(media::photoMomentOf(other), {}));
  };
  return isNameOfOthers(own, shown, to, folders) || areOfOtherMoment(moment, platform::parentPath(to), beside) ||
         ((!moment.empty() || !isLocal) && std::ranges::any_of(beside, isOtherThanOwn));
}

// Looks both ways: files that lie at the new place and would be taken for those of the copy, and
// XMP files of the source that would describe somebody else's asset once they lie there.
bool meetsForeignFile(CAppEnv* env, IAssetAccess* source, IAssetAccess* copy, FoldersOfRun& folders) {
  const auto found = sideFilesOf(env, copy, Modules::kAll);
  const auto own = sideFilesOf(env, source, Modules::kAll);
  return std::ranges::any_of(found, [&](const AssetPtr& file) { return isForeignSideFile(file, copy, own); }) ||
         std::ranges::any_of(own, [&](const AssetPtr& file) {
           return isXmpFile(file) && wouldDescribeStranger(file, source, copy, folders);
         });
}

}  // namespace

bool holdSameBytes(const std::string& path, const std::string& otherPath) {
  platform::File file = platform::File::open(path, platform::FileAccess::kRead);
  platform::File other = platform::File::open(otherPath, platform::FileAccess::kRead);
  constexpr size_t kPiece = size_t{1} << 20;
  std::vector<char> piece(kPiece);
  std::vector<char> otherPiece(kPiece);
  while (file && other) {
    const auto count = file.read(piece.data(), kPiece);
    // A failed read gives false, and so do pieces of different length. A full piece proves no end
    // yet: files of exactly 1,048,576 bytes go round once more, read 0 bytes each and then return
    // true. Two empty files are the same; a file that can't be opened is the same as none.
    if (!count || count != other.read(otherPiece.data(), kPiece)) return false;
    if (!std::equal(piece.begin(), piece.begin() + ptrdiff_t(*count), otherPiece.begin())) return false;
    if (*count < kPiece) return true;
  }
  return false;
}

bool holdSameBytes(IAssetAccess* file, IAssetAccess* other) {
  const auto path = localFilePath(file);
  const auto otherPath = localFilePath(other);
  return path && otherPath && holdSameBytes(nativePath(*path), nativePath(*otherPath));
}

bool bearsNameOfOtherPhoto(IAssetAccess* photo) {
  const auto path = localFilePath(photo);
  const std::string own = path ? nativePath(*path) : std::string();
  const std::string moment = path ? photoMomentAt(own) : std::string();
  const std::string folder = platform::parentPath(own);
  // Without a moment of its own the photo can't be told from others, so the folder isn't even
  // listed.
  const auto entries = moment.empty() ? std::nullopt : platform::listEntries(folder);
  if (!entries) return false;
  std::vector<std::string> beside;
  for (const auto& entry : *entries) {
    // The photo's own name is treated as that of a side file here, to find the assets whose names
    // it could be derived from. Their contents are opened afterwards, and only for those names.
    if (entry.name != platform::fileName(own) && describes(platform::fileName(own), entry.name)) {
      beside.push_back(entry.name);
    }
  }
  return areOfOtherMoment(moment, folder, beside);
}

// The file named must exist and be no folder. The result is empty if there is none or `file` has
// no local path.
std::string fileNotedIn(IAssetAccess* file) {
  const auto path = localFilePath(file);
  const auto isThere = [](std::string_view other) {
    const std::string name(other);
    return platform::exists(name) && !platform::isFolder(name);
  };
  return path ? std::string(notedFile(nativePath(*path), isThere)) : std::string();
}

AssetPtr copyUnderName(CAppEnv* env, IAssetAccess* folder, const CXString& name, IAssetAccess* file,
                       ICatalog* catalog) {
  // A model is needed only for a changed name; otherwise the file itself gives the new asset its
  // name.
  const AssetPtr model = nameOf(file) == name ? nullptr : modelNamed(env, name, file);
  const AssetPtr copy = createContainedAsset(folder, model ? model.get() : file, catalog);
  if (!copy || SUCCEEDED(copy->CopyFrom(file))) return copy;
  // A copy that broke off is removed at once, so callers get either a finished copy or null.
  discardAsset(copy);
  return nullptr;
}

bool CopiedFile::hasGone() const {
  const auto path = state ? localFilePath(source) : std::nullopt;
  return path && platform::hasGoneFromDisk(nativePath(*path));
}

bool CopiedFile::hasCopy() const {
  const auto path = copy ? localFilePath(copy) : std::nullopt;
  // What has no local path can't be checked on a disk and counts as there.
  if (!path) return true;
  const auto size = platform::sizeOnDisk(nativePath(*path));
  // An empty copy is believed only if the source was empty as well or its state isn't known. A
  // source of 5,000 bytes with a copy of 0 bytes has none.
  return size && (*size > 0 || !state || state->size == 0);
}

// The contents on the disks are compared if both files are local and the copy was made by this
// run. One that was there before only has to pass hasCopy.
bool CopiedFile::hasOwnCopy() const {
  const auto from = state && !wasThere ? localFilePath(source) : std::nullopt;
  const auto to = from && copy ? localFilePath(copy) : std::nullopt;
  return hasCopy() && (!to || platform::contentsOnDisk(nativePath(*from)) == platform::contentsOnDisk(nativePath(*to)));
}

CopiedFile formerCopy(AssetPtr source, AssetPtr copy) {
  // The state must be taken before the pointers are moved from: in the braces below, the source
  // would already be empty by then.
  const auto state = stateOf(source);
  return {std::move(source), std::move(copy), state, true};
}

// Stops at the first file that isn't settled, so at most one of them is reported. An empty list is
// settled.
bool areSettled(std::span<const CopiedFile> files, SourcesAre sources) {
  return std::ranges::all_of(files, [&](const CopiedFile& file) { return isSettled(file, sources); });
}

void markAsMoving(const CopiedFile& file) {
  const auto source = localFilePath(file.source);
  // A copy that was there before keeps the mark it has, if any.
  const auto copy = file.copy && !file.wasThere ? localFilePath(file.copy) : std::nullopt;
  const auto ofSource = source && copy ? platform::fileStatus(nativePath(*source)) : std::nullopt;
  const auto ofCopy = ofSource ? platform::fileStatus(nativePath(*copy)) : std::nullopt;
  if (!ofCopy) return;
  const std::string path = nativePath(*copy);
  // If writing fails although the disk takes attributes, no note is written either: markedSourceOf
  // wouldn't read it on such a disk.
  if (platform::writeAttribute(path, kMovedFrom, identityOf(*ofSource, *ofCopy) + '\n' + nativePath(*source)) ||
      platform::takesAttributes(path)) {
    return;
  }
  const std::string note = noteAbout(path);
  platform::createFolder(platform::parentPath(note));
  platform::File written =
      platform::File::open(note, platform::FileAccess::kWrite, platform::FileCreation::kCreateOrTruncate);
  // The empty status stands in for that of the copy, so the identity doesn't depend on an inode
  // that the disk may give out anew.
  if (written) written.write(identityOf(*ofSource, {}) + '\n' + nativePath(*source));
}

// Works for copies that were there before, too, so the mark of an earlier run goes with the same
// call.
void unmarkAsMoving(const CopiedFile& file) {
  if (const auto copy = file.copy ? localFilePath(file.copy) : std::nullopt) {
    const std::string path = nativePath(*copy);
    platform::removeAttribute(path, kMovedFrom);
    if (!platform::takesAttributes(path)) platform::removeFile(noteAbout(path));
  }
}

// The pair returned has passed the test of marks and bytes, and counts as a former copy, which
// discard leaves in place.
std::optional<CopiedFile> findRemainingSource(CAppEnv* env, IAssetAccess* copy) {
  const ErrorSilencer quiet;
  const auto path = localFilePath(copy);
  const auto source = path ? remainingSourceOf(nativePath(*path)) : std::nullopt;
  AssetPtr access;
  if (!source || FAILED(env->assetStoreMgr->CreateFileAssetAccess(osFileSpec(*source), access.out()))) {
    return std::nullopt;
  }
  return formerCopy(access, copy);
}

void CarriedFiles::addLeftovers(IAssetAccess* folder, const CatalogPlace& place, Recorded recorded) {
  const ErrorSilencer quiet;
  const auto path = localFilePath(folder);
  const auto names = path ? platform::listFolder(nativePath(*path)) : std::nullopt;
  if (!names) return;
  // Here the listing is put aside, and findUnmarked compares the files once a source is known. The
  // catalog stays empty in it, so a match needs no kMadeFor mark.
  if (!platform::takesAttributes(nativePath(*path))) {
    unmarked_ = {folder, *names, place, recorded};
    return;
  }
  for (const std::string& name : *names) {
    const auto source = markedSourceOf(platform::joinPath(nativePath(*path), name));
    AssetPtr leftover;
    if (source && SUCCEEDED(folder->CreateChild(kFileAssetType, osFileSpec(name), 0, leftover.out())) &&
        (recorded == Recorded::kToo || place.recordsOf(leftover).areNone())) {
      // The flag makes copyOf compare the bytes again before it hands out the leftover; so far
      // only marks, sizes and times have been looked at.
      copies_[osFileSpec(*source)] = {leftover, true};
    }
  }
}

void CarriedFiles::addUnrecorded(IAssetAccess* folder, const CatalogPlace& place) {
  const auto path = localFilePath(folder);
  auto names = path ? platform::listFolder(nativePath(*path)) : std::nullopt;
  std::string catalog = names ? identityOf(place.catalog) : std::string();
  // This replaces what addLeftovers may have put aside, as there is one such listing at a time.
  // Having a catalog in it restricts findUnmarked to copies with its mark, and makes noteMade
  // write that mark.
  if (!catalog.empty()) unmarked_ = {folder, std::move(*names), place, Recorded::kLeftOut, std::move(catalog)};
}

void CarriedFiles::noteMade(std::span<const CopiedFile> files) const {
  if (unmarked_.catalog.empty()) return;
  for (const CopiedFile& file : files) {
    const auto path = file.copy && !file.wasThere ? localFilePath(file.copy) : std::nullopt;
    if (path) platform::writeAttribute(nativePath(*path), kMadeFor, unmarked_.catalog);
  }
}

AssetPtr CarriedFiles::findUnmarked(const std::string& source) const {
  const ErrorSilencer quiet;
  const std::string_view name = platform::fileName(source);
  const std::string_view stem = name.substr(0, name.rfind('.'));
  const std::string_view extension = name.substr(stem.size());
  // Accepts the source's name with a number before its ending. For "IMG_7.jpg", "IMG_7 (2).jpg"
  // leaves " (2)" and passes, "IMG_7b.jpg" leaves "b" and fails, and the same name leaves nothing
  // and passes. The test of the lengths comes first because their difference would wrap around.
  // "IMG_71.jpg" passes too; the contents decide then.
  const auto isNumbered = [&](std::string_view other) {
    return other.size() >= name.size() && other.ends_with(extension) &&
           other.substr(stem.size(), other.size() - name.size()).find_first_not_of("0123456789 ()") == other.npos;
  };
  const auto ofSource = platform::fileStatus(source);
  // Empty files are all alike, so their contents prove nothing about where they come from.
  if (!ofSource || ofSource->size == 0) return nullptr;
  const auto isRecorded = [&, places = unmarked_.place.withThoseBeside()](IAssetAccess* copy) {
    return !std::ranges::all_of(places, [&](const CatalogPlace& place) { return place.recordsOf(copy).areNone(); });
  };
  const std::string folder = nativePath(*localFilePath(unmarked_.folder));
  // Relies on sorted names: those that begin with the stem stand together, and the loop ends at
  // the first that doesn't.
  for (auto other = std::ranges::lower_bound(unmarked_.names, stem);
       other != unmarked_.names.end() && other->starts_with(stem); ++other) {
    const std::string path = platform::joinPath(folder, *other);
    const auto ofCopy = isNumbered(*other) ? platform::fileStatus(path) : std::nullopt;
    AssetPtr copy;
    const bool isOwn =
        unmarked_.catalog.empty() || (ofCopy && platform::readOwnAttribute(path, kMadeFor) == unmarked_.catalog);
    // Size and time come before the bytes, so few files are read. A file in the source's own
    // folder is not accepted, however alike, and records are asked last, for what is left.
    if (ofCopy && isOwn && !ofCopy->isSameFile(*ofSource) && haveSameSizeAndAlmostTime(*ofSource, *ofCopy) &&
        holdSameBytes(source, path) && !platform::mayBeSameFolder(folder, platform::parentPath(source)) &&
        SUCCEEDED(unmarked_.folder->CreateChild(kFileAssetType, osFileSpec(*other), 0, copy.out())) &&
        (unmarked_.recorded == Recorded::kToo || !isRecorded(copy))) {
      return copy;
    }
  }
  return nullptr;
}

void CarriedFiles::add(std::span<const CopiedFile> files) {
  for (const CopiedFile& file : files) {
    // Only XMP files are carried on, as one may belong to several assets. Those without a local
    // path are kept by name, and since several may share one, copyOf still has to compare the
    // assets.
    if (!isXmpFile(file.source)) continue;
    if (const auto path = localFilePath(file.source)) {
      copies_[*path] = {file.copy, false};
    } else {
      members_.emplace(nameOf(file.source), file);
    }
  }
}

AssetPtr CarriedFiles::copyOf(IAssetAccess* file) const {
  // Spares most runs the search for a path when there is nothing to find.
  const bool isEmpty = copies_.empty() && members_.empty() && !unmarked_.folder;
  const auto path = isEmpty ? std::nullopt : localFilePath(file);
  if (!path && !members_.empty()) {
    const auto [first, last] = members_.equal_range(nameOf(file));
    const auto member =
        std::find_if(first, last, [&](const auto& each) { return cataloging::isSameAsset(each.second.source, file); });
    return member != last && member->second.hasCopy() ? member->second.copy : nullptr;
  }
  const auto known = path ? copies_.find(*path) : copies_.end();
  // Files are compared with the folder's listing only if their path isn't known. A known copy that
  // turns out to be no good gives null below, without another search.
  if (known == copies_.end()) return path && unmarked_.folder ? findUnmarked(nativePath(*path)) : nullptr;
  const auto& [copy, isLeftover] = known->second;
  const auto copyPath = localFilePath(copy);
  if (!copyPath) return copy;
  // Somebody may have changed a leftover since the run began.
  const bool isGood = isLeftover ? remainingSourceOf(nativePath(*copyPath)) == nativePath(*path)
                                 : platform::exists(nativePath(*copyPath));
  return isGood ? copy : nullptr;
}

void AssetCopy::discard() {
  if (!kept_) {
    // The asset goes first, so that it no longer counts when describesAny asks whether the XMP
    // file is still needed. It is in files_ as well once copyData has run, and is skipped there.
    discardAsset(asset_);
    for (const CopiedFile& file : files_) {
      // Another program may have found the XMP file there meanwhile, for an asset of the same name.
      const bool isNeeded = file.copy != asset_ && isXmpFile(file.copy) && XmpFileUse().describesAny(file.copy);
      if (file.copy != asset_ && !file.wasThere && !isNeeded) discardAsset(file.copy);
    }
  }
  // Everything about the last asset is reset even if its files stay, so one object can serve for
  // asset after asset.
  files_.clear();
  moves_.clear();
  asset_ = nullptr;
  folder_ = nullptr;
  kept_ = false;
  wasThere_ = false;
}

// From here on discard leaves the files alone. Handing them to carried_ lets the next asset that
// shares an XMP file use the same copy.
void AssetCopy::keep() {
  kept_ = true;
  if (carried_) carried_->add(files_);
}

AssetPtr AssetCopy::makeCounterpart(const std::function<AssetPtr()>& make) {
  if (!takesRecords_) return make();
  const auto pathOf = [](IAssetAccess* asset) {
    const auto path = asset && !asset->IsContainer() ? localFilePath(asset) : std::nullopt;
    return path ? nativePath(*path) : std::string();
  };
  AssetPtr made;
  // The inner function refers to locals of this call and fills `made`, so it has to run while the
  // MovingFile is constructed. Each try adds an entry; the last belongs to the counterpart that
  // create settles on, which is why copyData takes moves_.back().
  moves_.push_back(std::make_shared<cataloging::MovingFile>(pathOf(source_), [&] {
    made = make();
    return pathOf(made);
  }));
  return made;
}

std::string AssetCopy::pathOfSource() const {
  // The empty path also keeps copyData from noting names and families, which serve only runs that
  // carry files.
  if (!carried_) return {};
  if (const auto path = localFilePath(source_)) return nativePath(*path);
  int32_t catalogID = 0;
  const std::string path = record_ ? recordedPath(env_, record_, nameOf(source_)) : std::string();
  // The number of the catalog keeps equal paths of two catalogs apart: catalog 12 and "/a/b.jpg"
  // give "12/a/b.jpg". Such a path is a key for the maps of the run, not a place on a disk.
  return !path.empty() && duGetDatabaseID(known_.catalog, &catalogID) ? std::to_string(catalogID) + path
                                                                      : std::string();
}

/// A raw picture follows its JPEG to the name that this has got, and what other programs note about "a.jpg" in
/// "a.jpg.json" follows it to "a1.jpg". Null for files that follow none.
AssetPtr AssetCopy::createBesideRelative() {
  const auto& renamed = folders().renamed;
  const auto& families = folders().families;
  const std::string& from = sourcePath_;
  const auto noted = renamed.find(notedFile(from, [&](std::string_view file) { return renamed.contains(file); }));
  const bool isNoted = noted != renamed.end();
  // The file that is noted goes before the family: "a.jpg.json" belongs to "a.jpg", even if
  // something else shares its name without the last ending.
  const auto family = isNoted ? families.end() : families.find(withoutEnding(from));
  if (!isNoted && family == families.end()) return nullptr;
  const auto& [relative, copy] = isNoted ? *noted : *family;
  // Puts the rest of the source's name behind the new name of its relative. With "/p/a.jpg" copied
  // to "/t/a1.jpg", "/p/a.jpg.json" leaves ".json" and becomes "a1.jpg.json"; with the family
  // "/p/x" now at "/t/x1", "/p/x.jpg" becomes "x1.jpg".
  const CXString name = osFileSpec(std::string(platform::fileName(copy.path)) + from.substr(relative.size()));
  const AssetPtr model = name == nameOf(source_) ? source_ : modelNamed(env_, name, source_);
  return model ? createContainedAsset(copy.folder, model, catalog_) : nullptr;
}

bool AssetCopy::create(CAppEnv* env, IAssetAccess* container, IAssetAccess* source, ICatalog* catalog,
                       bool withSourceContainer) {
  // Without a keep, the files of the previous asset are removed here, so keep has to be called
  // before the next create.
  discard();
  env_ = env;
  catalog_ = catalog;
  source_ = source;
  sourcePath_ = pathOfSource();
  // A copy that exists already is taken over unless side files at its place belong to others. It
  // is kept from the start, since this object hasn't made it and must not delete it.
  if (const AssetPtr copy = carried_ ? carried_->copyOf(source) : nullptr;
      copy && !meetsForeignFile(env, source, copy, folders())) {
    asset_ = makeCounterpart([&] { return copy; });
    kept_ = true;
    wasThere_ = true;
    return SUCCEEDED(copy->GetContainer(folder_.out()));
  }
  // Each one keeps its name taken until a better one is found.
  std::vector<AssetPtr> rejected;
  AssetPtr created;
  for (;;) {
    created = makeCounterpart([&] {
      AssetPtr beside = createBesideRelative();
      return beside ? beside : createContainedAsset(container, source, catalog, withSourceContainer);
    });
    // A folder is taken as it comes, and null ends the search. A file is turned down if a record
    // awaits one of its name, if it is an XMP file that would describe another picture, if it
    // joins a stranger's family or if side files would get mixed up.
    if (!created || created->IsContainer() ||
        !((known_.catalog && known_.awaits(created)) || isForAnother(source, created, folders()) ||
          (carried_ && joinsStranger(source, sourcePath_, created, folders())) ||
          meetsForeignFile(env, source, created, folders()))) {
      break;
    }
    // Some stores let several assets have one name.
    const bool isVaried = rejected.empty() || nameOf(rejected.back()) != nameOf(created);
    // A store that gives the same name again would do so forever, so the asset is accepted in
    // spite of the objections.
    if (!isVaried) break;
    rejected.push_back(created);
  }
  // Only now may the names become free again; earlier, the next try would have got the same one
  // back.
  std::ranges::for_each(rejected, discardAsset);
  if (!created || FAILED(created->GetContainer(folder_.out()))) {
    if (created && !created->IsContainer()) discardAsset(created);
    return false;
  }
  asset_ = created;
  // A folder may have been there before, with other files in it.
  kept_ = created->IsContainer();
  return true;
}

bool AssetCopy::copyData() {
  // The state is taken before the data is read. A change during copying then differs from it, and
  // isSettled finds out.
  CopiedFile file{source_, asset_, stateOf(source_), wasThere_, moves_.empty() ? nullptr : moves_.back()};
  if (!asset_ || (!wasThere_ && FAILED(asset_->CopyFrom(source_)))) return false;
  // The asset comes first in the list, even if companions were added before it.
  files_.insert(files_.begin(), std::move(file));
  const auto path = localFilePath(asset_);
  if (!path) return true;
  const std::string to = nativePath(*path);
  // Later assets of the run have to find this file among their neighbours.
  folders().targets.add(to);
  const std::string& from = sourcePath_;
  if (from.empty()) return true;
  const bool isLocal = localFilePath(source_).has_value();
  if (platform::fileName(to) != platform::fileName(from)) {
    folders().renamed.insert_or_assign(from, FoldersOfRun::Copied{folder_, to});
  }
  const std::string name = withoutEnding(from);
  const std::string newName = withoutEnding(to);
  auto& families = folders().families;
  // Another name for a known family replaces the old one, so its remaining files follow the
  // latest. sourcesOfFamilies keeps both entries, as the earlier name is still in use in the
  // target.
  if (const auto known = families.find(name); known == families.end() || known->second.path != newName) {
    families.insert_or_assign(name, FoldersOfRun::Copied{folder_, newName});
    folders().sourcesOfFamilies.emplace(newName, name);
    auto& distant = folders().distantSources;
    if (!isLocal && !distant.contains(platform::parentPath(from))) {
      // Keeps access to the folder on the server, where isNameOfOthers can later ask for files by
      // name.
      distant.emplace(platform::parentPath(from), folderOf(source_));
    }
  }
  return true;
}

bool AssetCopy::addCompanion(IAssetAccess* file) {
  if (!folder_) return false;
  const CXString newName = companionName(nameOf(file), nameOf(source_), nameOf(asset_));
  // carried_ can be used unchecked here, since wasThere_ is set only where it supplied the copy.
  AssetPtr same = wasThere_ ? carried_->copyOf(file) : nullptr;
  // A carried copy under another name wouldn't be found as that of this asset. An equal XMP file
  // in the folder is looked for instead, before a new one is made.
  if (!same || nameOf(same) != newName) same = findSameXmpFile(folder_, newName, file);
  if (same) {
    files_.push_back(formerCopy(file, same));
    return true;
  }
  // As in copyData, the state has to precede the copying. The entry joins files_ only once the
  // copy is complete, so a failure leaves nothing there for discard.
  CopiedFile copied{file, nullptr, stateOf(file)};
  copied.copy = copyUnderName(env_, folder_, newName, file, catalog_);
  if (!copied.copy) return false;
  files_.push_back(std::move(copied));
  return true;
}
