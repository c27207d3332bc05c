#include "plugins/stores/opendocument/picture_reference.h"

#include <algorithm>

#include "base/error/error.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/sdk/store/member_photo.h"
#include "plugins/stores/opendocument/class_ids.h"

namespace {

constexpr FourCC kPath = "ODUP"_fcc;
constexpr FourCC kNumber = "ODID"_fcc;
constexpr FourCC kObjectName = "ODPN"_fcc;
/// The path as the references of archive members have it, which are read too.
constexpr FourCC kStoredPath = "ZIPC"_fcc;
/// The checksums of the picture, and of all in the document.
constexpr FourCC kChecksum = "ODCS"_fcc;
constexpr FourCC kAllChecksums = "ODAC"_fcc;
/// What tells a photo from others; empty for other pictures.
constexpr FourCC kPhoto = "ODPh"_fcc;
constexpr FourCC kHasGone = "ODGo"_fcc;

struct Picture {
  CXString path;
  int32_t checksum = 0;
};
using Pictures = std::vector<Picture>;

/// Nothing for a document that cannot be read now, such as one that another computer has locked.
std::optional<Pictures> listPictures(IAssetAccess* document, IODFAssetStore* packages) {
  const ErrorSilencer silence;
  Pictures pictures;
  CInterfacePtr<IAssetParser> members;
  CInterfacePtr<IAssetAccess> member;
  GUID type;
  if (!packages || !document || FAILED(packages->GetPackageParser(document, members.out()))) return std::nullopt;
  HRESULT result = S_OK;
  while ((result = members->Next(member.out(), &type)) == S_OK) {
    const auto zipped = member.as<IZipAssetAccess>();
    CXString path;
    uint32_t checksum = 0;
    if (zipped && SUCCEEDED(zipped->GetMemberPath(&path)) && path.startsWith(u"Pictures") &&
        SUCCEEDED(zipped->GetChecksum(&checksum))) {
      pictures.push_back({path, static_cast<int32_t>(checksum)});
    }
  }
  return SUCCEEDED(result) ? std::optional(std::move(pictures)) : std::nullopt;
}

/// Null when the document cannot be read, which may be different the next time.
std::shared_ptr<const Pictures> picturesIn(IAssetAccess* document, IODFAssetStore* packages) {
  static KnownFiles<std::shared_ptr<const Pictures>> documents;
  const std::string state = fileStateOf(document);
  if (const auto known = documents.find(state)) return *known;
  auto listed = listPictures(document, packages);
  if (!listed) return nullptr;
  const auto pictures = std::make_shared<const Pictures>(std::move(*listed));
  documents.add(state, pictures);
  return pictures;
}

/// Some programs number the pictures anew whenever they save. So a picture is known by its content, and by its path
/// only when it has been edited there.
std::optional<CXString> findPicture(const Pictures& present, const CXString& path, PackView state) {
  const int32_t checksum = *state.getLong(kChecksum);
  const auto inPlace = std::ranges::find(present, path, &Picture::path);
  if (inPlace != present.end() && inPlace->checksum == checksum) return path;
  const auto former = state[kAllChecksums].asArray<int32_t>();
  const auto moved = std::ranges::find(present, checksum, &Picture::checksum);
  // If one of several has gone, the others may be where they were.
  const bool areComplete =
      std::ranges::count(present, checksum, &Picture::checksum) >= std::ranges::count(former, checksum);
  if (moved != present.end() && areComplete) return moved->path;
  if (inPlace == present.end() || state.has(kHasGone)) return std::nullopt;
  return std::ranges::count(former, inPlace->checksum) == 0 ? std::optional(path) : std::nullopt;
}

bool putChecksums(Pack& state, const CXString& path, const Pictures& pictures) {
  const auto own = std::ranges::find(pictures, path, &Picture::path);
  if (own == pictures.end()) return true;
  std::vector<int32_t> all;
  for (const Picture& each : pictures) all.push_back(each.checksum);
  return state.putLong(kChecksum, own->checksum) && state.putLongs(kAllChecksums, all);
}

Pack stateOf(IOpenDocumentAssetAccess& picture, IODFAssetStore* packages) {
  const CXString path = picture.GetMemberPath();
  CInterfacePtr<IAssetAccess> document;
  if (const auto inner = queryInterface<IAssetAccessInAsset>(&picture)) inner->GetContainerAsset(document.out());
  const auto pictures = picturesIn(document, packages);
  Pack state = Pack::record();
  const bool isComplete = pictures && state.putString(kPath, path) &&
                          state.putLong(kNumber, picture.GetMemberNumber()) &&
                          state.putString(kObjectName, picture.GetObjectName()) &&
                          state.putBytes(kStoredPath, bytesOf(path.toUtf8())) && putChecksums(state, path, *pictures) &&
                          state.putBytes(kPhoto, bytesOf(photoMarkOf(queryInterface<IAssetAccess>(&picture))));
  return isComplete ? std::move(state) : Pack();
}

/// Whether the picture at the former one's place is another photo.
bool isReplaced(IAssetAccess* member, PackView state) {
  const auto zipped = queryInterface<IZipAssetAccess>(member);
  uint32_t checksum = 0;
  return zipped && SUCCEEDED(zipped->GetChecksum(&checksum)) &&
         state.getLong(kChecksum) != static_cast<int32_t>(checksum) && isOtherPhoto(member, state[kPhoto]);
}

std::optional<CXString> pathIn(PackView state) {
  if (const auto path = state.getString(kPath)) return CXString(*path);
  const PackView bytes = state[kStoredPath];
  if (bytes.type() != pack_type::kByte) return std::nullopt;
  return CXString(std::string(bytes.data().begin(), bytes.data().end()));
}

}  // namespace

COpenDocumentAssetRef::COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages)
    : ComDerived(CLSID_OpenDocumentStore), packages_(std::move(packages)) {}

COpenDocumentAssetRef::COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages, IOpenDocumentAssetAccess& picture)
    : ComDerived(CLSID_OpenDocumentStore, stateOf(picture, packages)), packages_(std::move(packages)) {}

bool COpenDocumentAssetRef::isReference(PackView record) const { return pathIn(record).has_value(); }

std::optional<CXString> COpenDocumentAssetRef::location() const { return pathIn(state()); }

HRESULT COpenDocumentAssetRef::Resolve(uint32_t, IAssetAccess* document, IAssetAccess** picture) {
  if (!packages_ || !document) return E_FAIL;
  auto path = pathIn(state());
  if (path && state().has(kChecksum)) {
    const auto pictures = picturesIn(document, packages_);
    path = pictures ? findPicture(*pictures, *path, state()) : std::nullopt;
  }
  CInterfacePtr<IAssetAccess> member;
  if (!path || FAILED(packages_->GetPackageMember(document, *path, member.out())) || isReplaced(member, state())) {
    return E_FAIL;
  }
  const auto name = state().getString(kObjectName);
  const auto found = COpenDocumentAssetAccess::create(member, state().getLong(kNumber).value_or(0),
                                                      name ? CXString(*name) : CXString());
  if (!found) return E_FAIL;
  if (!name) {
    const auto objects = odfCollectPackageObjects(document, packages_);
    if (!objects) return E_FAIL;
    found->ApplyObjectList(*objects);
  }
  return found.handOut(picture);
}

/// Also once the picture has come back, or others have come to it.
bool COpenDocumentAssetRef::IsOutdated(IAssetAccess* picture) {
  if (!state()) return false;
  if (!state().has(kChecksum) || !state().has(kPhoto) || state().has(kHasGone)) return true;
  const auto inner = queryInterface<IAssetAccessInAsset>(picture);
  CInterfacePtr<IAssetAccess> document;
  const auto pictures =
      inner && SUCCEEDED(inner->GetContainerAsset(document.out())) ? picturesIn(document, packages_) : nullptr;
  auto known = state()[kAllChecksums].asArray<int32_t>();
  std::ranges::sort(known);
  std::vector<int32_t> present;
  if (pictures) std::ranges::transform(*pictures, std::back_inserter(present), &Picture::checksum);
  std::ranges::sort(present);
  return !std::ranges::includes(known, present);
}

bool COpenDocumentAssetRef::NoteGone() {
  if (!state().has(kChecksum) || state().has(kHasGone)) return false;
  Pack noted = Pack::copyOf(state());
  if (!noted || !noted.putBool(kHasGone, true)) return false;
  setState(std::move(noted));
  return true;
}
