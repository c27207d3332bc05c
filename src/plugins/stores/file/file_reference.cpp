/*
 * Keeps what is known of a file, its place, disk, moment, identity and contents, as one pack of
 * keyed values, and finds the file again from that. SetPath and NameDisk build a new pack from a
 * path and the current volume table; the smaller changes copy the pack, edit the copy and hand it
 * to setState at the end, so a step that fails leaves the former state whole. The questions parse
 * the state anew into a FileReference and compare it with the file or the mounted volumes. Resolve
 * goes the whole way from the stored place to an opened asset.
 */
#include "plugins/stores/file/file_reference.h"

#include "base/file/path.h"
#include "base/file/waiting_place.h"
#include "base/system/system_paths.h"
#include "platform/gui/composed_text.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/store/document_origin.h"
#include "plugins/sdk/store/media_ref_slot.h"
#include "plugins/stores/file/dialogs.h"
#include "plugins/stores/file/file_access.h"
#include "plugins/stores/file/resolver.h"

using namespace reference_key;

namespace {

/// For a catalog that several computers use, or one.
NamedDisks namedDisks(bool isShared) { return isShared ? NamedDisks::kAll : NamedDisks::kAllOfOneComputer; }

}  // namespace

// Builds the reference from nothing but the path and the volume table. For a file that is not
// there, the moment, identity and contents of the former state are carried over, as they can no
// longer be read from the disk.
HRESULT CWinFileAssetRef::SetPath(const CXString& path) {
  const std::string local = nativePath(path);
  const FileReference former(state());
  Pack reference = BuildReferencePack(local, *VolumeTable::current());
  // A file that has gone can't tell any more.
  const bool isGone = reference && !platform::exists(local);
  // Values that the former state lacks are not written as empty ones. A failure returns before
  // setState, so the object keeps its former reference.
  if ((isGone && !former.taken.empty() && !reference.putBytes(kTaken, bytesOf(former.taken))) ||
      (isGone && !former.identity.empty() && !reference.putBytes(kIdentity, bytesOf(former.identity))) ||
      (isGone && !former.contents.empty() && !reference.putBytes(kContents, bytesOf(former.contents)))) {
    return E_FAIL;
  }
  // If no pack could be built, the empty one is stored all the same and the result reports it.
  setState(std::move(reference));
  return toResult(static_cast<bool>(state()));
}

// Prefers the network name, which other computers understand, whereas location() prefers the local
// path.
HRESULT CWinFileAssetRef::GetPath(CXString* path) {
  const auto found = findText(kNetworkName, kLocalPath);
  if (!found) return fail(FileStoreError::kEmptyReference);
  *path = *found;
  return S_OK;
}

std::optional<CXString> CWinFileAssetRef::location() const {
  const auto found = findText(kLocalPath, kNetworkName);
  if (!found) fail(FileStoreError::kEmptyReference);
  return found;
}

// The second key is read only if the first is absent. A preferred key that is present wins,
// whatever its text.
std::optional<CXString> CWinFileAssetRef::findText(FourCC preferred, FourCC otherwise) const {
  return state().getString(state().has(preferred) ? preferred : otherwise);
}

// An empty state is refused before the stream is touched.
HRESULT CWinFileAssetRef::SaveToPack(IDataStream* stream) {
  if (!state()) return fail(FileStoreError::kEmptyReference);
  return SUCCEEDED(CPackReference::SaveToPack(stream)) ? S_OK : HRESULT{fail(FileStoreError::kUnreadable)};
}

HRESULT CWinFileAssetRef::LoadFromPack(IDataStream* stream) {
  return SUCCEEDED(CPackReference::LoadFromPack(stream)) ? S_OK : HRESULT{fail(FileStoreError::kUnreadable)};
}

// Tries the known volumes, then the user, then the assets folder, and sorts out the reason for a
// failure last. With flags of 0 the user is not asked for a medium.
HRESULT CWinFileAssetRef::Resolve(uint32_t flags, IAssetAccess*, IAssetAccess** asset) {
  const FileReference reference(state());
  const CXString& stored = reference.localPath.isEmpty() ? reference.networkName : reference.localPath;
  if (stored.isEmpty()) return fail(FileStoreError::kNoPath);

  // The label matters for optical discs, where another disc in the same drive may hold a file of
  // the same path.
  const bool labelCheck =
      reference.driveType == DriveType::kOptical && file_option::isOn(options_, file_option::kCDROMLabelCheck);
  auto path = ResolveReference(reference, *VolumeTable::current(), labelCheck);
  // Each answer is followed by a fresh reading of the volumes and another search, so the question
  // returns until the file is found, no medium is needed any more or the user cancels.
  while (!path && flags != 0 && needsRemovableMedium(reference, *VolumeTable::current())) {
    if (!askToInsertMedium(reference.volumeLabel)) return fail(Error::kUserCancel);
    path = ResolveReference(reference, *VolumeTable::read(), labelCheck);
  }
  // Just the base name counts here: a stored "/old/assets/a.png" is looked for as "a.png" in the
  // present assets folder. The path is then set, so the failures below are passed over.
  if (!path && reference.inAssetsFolder) {
    path = nativePath(ofiAppendFileOrFolder(ospGetAssetsDir(), ofiGetBaseName(stored)));
  }
  const std::string known = placeOfWaiting(nativePath(stored));
  // Comes before the test for a missing file, since the files of a disk that is away would all
  // seem missing.
  if (!path && isDiskAway(reference, *VolumeTable::current())) {
    return fail(FileStoreError::kDiskAway, known, SystemError{ENOENT});
  }
  // errno still stems from isMissing, so no other call may come between the two. That is why the
  // place for the message is worked out beforehand.
  if (!path && !platform::isMissing(nativePath(stored)) && errno != EEXIST) {
    return failOnPath(FileStoreError::kOutOfReach, known);
  }
  if (!path) return fail(FileStoreError::kAssetMissing, known, SystemError{ENOENT});
  return CWinFileAssetAccess::open(options_, *path).handOut(asset);
}

// Answers whether the stored reference still suffices for the path; one reason to renew it makes
// the answer false. A name counts as renamed if it differs in its characters but not in its
// composed form, such as an "é" written as one character or as two, and the former spelling has
// gone.
HRESULT CWinFileAssetRef::DescribesMediumOf(const CXString& path, bool isShared, bool* same) {
  const FileReference reference(state());
  const auto volumes = VolumeTable::current();
  const auto present = describeOnMedium(nativePath(path), *volumes, namedDisks(isShared));
  // A stored moment of 0 means that the file was found to have none, which is complete. Without
  // any entry, just a file on a card is taken to lack one.
  const bool lacksMoment = present.isNoted() && (reference.moment ? *reference.moment != 0 && reference.taken.empty()
                                                                  : present.kind == MediumKind::kCard);
  // Former versions did not name such a drive, and its path has been enough.
  const bool isUnnamedDrive = present.kind == MediumKind::kDrive && !reference.onMedium.isNoted();
  // Another disk may have got the files. Two computers may see a network drive's files differently.
  const bool mayBeNew = present.isNoted() && reference.isOnFixedDisk();
  // Stays empty for files on other media, which keeps isNewOnDisk false for them.
  const std::string identity = mayBeNew ? platform::lastingIdentityOnDisk(nativePath(path)) : std::string();
  const bool isNewOnDisk = !identity.empty() && identity != reference.identity;
  // A file that gets the former name later is another one.
  const bool isRenamed = path != reference.localPath &&
                         gui::composedText(path) == gui::composedText(reference.localPath) &&
                         !platform::exists(nativePath(reference.localPath));
  // Others who reach the file through a share find it by its name there.
  const auto networkName = volumes->LocalPathToUNCPath(nativePath(path));
  const bool isNewlyShared = reference.isOfOwner() && networkName && *networkName != reference.networkName;
  *same = (reference.onMedium == present || isUnnamedDrive) && !lacksMoment && !isNewOnDisk && !isRenamed &&
          !isNewlyShared && !HasGone();
  return S_OK;
}

// Gives the reference the name of its disk by building it anew from its own path. S_FALSE means
// that nothing was changed: the disk is named already, or the path does not lead to itself here.
HRESULT CWinFileAssetRef::NameDisk(bool isShared, IMediumReference* former) {
  const FileReference reference(state());
  const std::string path = nativePath(reference.localPath);
  const auto volumes = VolumeTable::current();
  // One that was made elsewhere may lead to another place here.
  if (reference.onMedium.isNoted() || reference.inAssetsFolder || !path.starts_with('/') ||
      ResolveReference(reference, *volumes, false) != path) {
    return S_FALSE;
  }
  // A former reference of another class counts as none.
  const auto* const other = dynamic_cast<const CWinFileAssetRef*>(former);
  const auto known = other ? std::optional<FileReference>(other->state()) : std::nullopt;
  setState(BuildReferencePack(path, *volumes, namedDisks(isShared), known ? &*known : nullptr));
  return toResult(static_cast<bool>(state()));
}

// Turns a reference that names a drive of one computer into one that names it as a disk. S_OK
// means that the state has changed.
HRESULT CWinFileAssetRef::TakeOver(bool isShared) {
  const FileReference reference(state());
  const FileOnMedium& known = reference.onMedium;
  if (known.kind != MediumKind::kDrive || !reference.isOnFixedDisk()) return S_FALSE;
  const auto present =
      describeOnMedium(nativePath(reference.localPath), *VolumeTable::current(), NamedDisks::kAllOfOneComputer);
  // In a catalog of one computer, a drive with the same name and path is still its own and keeps
  // its form.
  if (!isShared && present.uuid == known.uuid && present.path == known.path) return S_FALSE;
  Pack renamed = Pack::copyOf(state());
  if (!renamed.putString(kDiskNumber, known.uuid.view()) || !renamed.remove(kDriveName)) return E_FAIL;
  setState(std::move(renamed));
  return S_OK;
}

// The merged pack is empty when there is nothing to complete; the state then stays as it is.
HRESULT CWinFileAssetRef::KeepOwnersPlace(IMediumReference* former) {
  const auto* const known = dynamic_cast<const CWinFileAssetRef*>(former);
  Pack completed = known ? withOwnersPlace(known->state(), state()) : Pack();
  if (!completed) return S_FALSE;
  setState(std::move(completed));
  return S_OK;
}

HRESULT CWinFileAssetRef::IsOfOtherMoment(const CXString& path, media::Clocks clocks, bool* isOther) {
  const FileReference reference(state());
  // The photo is opened for its moment just when the reference has one to compare. Otherwise the
  // first half of the answer is false and the recording decides.
  const bool isTaken = reference.moment.value_or(0) != 0 || !reference.taken.empty();
  const std::string present = isTaken ? media::photoMomentOf(nativePath(path)) : std::string();
  *isOther = (!present.empty() && !media::isMovieMoment(present, nativePath(path)) &&
              !reference.isOfMoment(present, clocks)) ||
             reference.isOfRecording(nativePath(path), clocks) == false;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetMoment(std::string* moment) {
  *moment = FileReference(state()).taken;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetOrigin(std::string* origin) {
  *origin = FileReference(state()).origin;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetIdentity(std::string* identity) {
  *identity = FileReference(state()).identity;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetContents(std::string* contents) {
  *contents = FileReference(state()).contents;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetFormerContents(std::string* contents) {
  *contents = FileReference(state()).formerContents;
  return S_OK;
}

// The stored contents begin with the time at which they were noted, so comparing that start spares
// reading the whole file. S_FALSE asks for a new look.
HRESULT CWinFileAssetRef::KnowsContentsOf(const CXString& path) {
  const FileReference reference(state());
  // Nobody waits for a network drive or a card because of that.
  if (!reference.onMedium.isNoted() || !reference.isOnFixedDisk()) return S_OK;
  const bool lacksOrigin = !state().has(kOrigin) && mayTellOrigin(nativePath(path));
  return !lacksOrigin && reference.contents.starts_with(timeOfContents(nativePath(path))) ? S_OK : S_FALSE;
}

// Empty for a disk that is in the computer. A path such as "E:/a.jpg" is told by its volume label,
// which replaces what the kind of medium gave before.
HRESULT CWinFileAssetRef::GetMedium(CXString* medium) {
  const FileReference reference(state());
  const MediumKind kind = reference.onMedium.kind;
  const bool isElsewhere = kind == MediumKind::kDisk && !isDiskInComputer(reference, *VolumeTable::current());
  *medium = kind == MediumKind::kCard || isElsewhere ? reference.onMedium.uuid : CXString();
  // Under one drive letter, many disks follow each other.
  const bool hasDriveLetter = !reference.localPath.isEmpty() && !reference.localPath.startsWith("/");
  if (hasDriveLetter) *medium = reference.volumeLabel;
  return S_OK;
}

HRESULT CWinFileAssetRef::GetPlace(std::string* place) {
  *place = placeOnMedium(FileReference(state()), *VolumeTable::current());
  return S_OK;
}

bool CWinFileAssetRef::HasGone() { return state().has(kHasGone); }

// True just when the mark is new, so that a caller can tell whether there is something to save.
bool CWinFileAssetRef::NoteGone() {
  const FileReference reference(state());
  // Nothing else tells the file if it comes back.
  const bool isKnown = !reference.taken.empty() || !reference.identity.empty() || !reference.contents.empty();
  // While its disk is away, a file can't be said to have gone.
  const bool canTell = isKnown && isDiskHere(reference, *VolumeTable::current());
  Pack noted = canTell && !HasGone() ? Pack::copyOf(state()) : Pack();
  if (!noted || !noted.putBool(kHasGone, true)) return false;
  setState(std::move(noted));
  return true;
}

HRESULT CWinFileAssetRef::LoadFromMediaRefSlot(ConstHandle slot) {
  Pack data = mediaRefSlotData(slot);
  if (!data) return E_FAIL;
  setState(std::move(data));
  return S_OK;
}

HRESULT CWinFileAssetRef::SaveToMediaRefSlot(Handle* result) {
  const FileReference reference(state());
  // The parts of the path on its volume, with the file's own name last.
  std::vector<CXString> names = reference.namesOnVolume();
  if (names.empty()) return fail(FileStoreError::kEmptyReference);
  // With a drive letter, the letter becomes the first folder: "C:/Photos/a.tif" puts "C:" before
  // the other names.
  if (reference.networkName.isEmpty() && !reference.localPath.startsWith("/")) {
    names.emplace(names.begin(), reference.localPath.view().substr(0, reference.localPath.view().find(u'/')));
  }

  // The names are not empty here, so the last one can be split off.
  const auto folders = std::span(names).first(names.size() - 1);
  return toResult(makeMediaRefSlot(reference.volumeLabel, folders, names.back(), state()).handOut(result));
}
