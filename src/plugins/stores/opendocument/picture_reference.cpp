#include "plugins/stores/opendocument/picture_reference.h"

#include "plugins/stores/opendocument/class_ids.h"

namespace {

constexpr FourCC kPath = "ODUP"_fcc;
constexpr FourCC kNumber = "ODID"_fcc;
constexpr FourCC kObjectName = "ODPN"_fcc;
/// The path as the references of archive members have it, which are read too.
constexpr FourCC kStoredPath = "ZIPC"_fcc;

Pack stateOf(IOpenDocumentAssetAccess& picture) {
  const CXString path = picture.GetMemberPath();
  Pack state = Pack::record();
  const bool isComplete = state.putString(kPath, path) && state.putLong(kNumber, picture.GetMemberNumber()) &&
                          state.putString(kObjectName, picture.GetObjectName()) &&
                          state.putBytes(kStoredPath, bytesOf(path.toUtf8()));
  return isComplete ? std::move(state) : Pack();
}

std::optional<CXString> pathIn(PackView state) {
  if (const auto path = state.getString(kPath)) return CXString(*path);
  const PackView bytes = state[kStoredPath];
  if (bytes.type() != pack_type::kByte) return std::nullopt;
  return CXString(std::string(bytes.data().begin(), bytes.data().end()));
}

}  // namespace

COpenDocumentAssetRef::COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages)
    : CPackReference(CLSID_OpenDocumentStore), packages_(std::move(packages)) {}

COpenDocumentAssetRef::COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages, IOpenDocumentAssetAccess& picture)
    : CPackReference(CLSID_OpenDocumentStore, stateOf(picture)), packages_(std::move(packages)) {}

bool COpenDocumentAssetRef::isReference(PackView record) const { return pathIn(record).has_value(); }

std::optional<CXString> COpenDocumentAssetRef::location() const { return pathIn(state()); }

HRESULT COpenDocumentAssetRef::Resolve(uint32_t, IAssetAccess* document, IAssetAccess** picture) {
  const auto path = pathIn(state());
  CInterfacePtr<IAssetAccess> member;
  if (!path || !packages_ || !document || FAILED(packages_->GetPackageMember(document, *path, member.out()))) {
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
