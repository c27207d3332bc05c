/*
 * Presents the pictures in an office document as assets of their own. GetAssetParserOfAsset wraps
 * the parser of the ZIP members in one that passes on only pictures, numbers them and applies the
 * list of objects from which they take their names. GetAssetInformation treats two sorts of
 * assets, such a picture and a whole document, and files both under the name of the document.
 * newReference makes the references by which pictures are found again, and fetches the list of
 * objects for a picture that still needs it.
 */
#include "plugins/stores/opendocument/opendocument_store.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/stores/opendocument/document/manifest.h"
#include "plugins/stores/opendocument/document/package_store.h"
#include "plugins/stores/opendocument/picture_reference.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

constexpr PlugInTexts kTexts = {104, 105};

constexpr tFieldInfoRec kFields[] = {
    {kAssetName, BaseType::kString, 500, {}, kLocating, ValueInterpretation::kNone},
    {kAssetID, BaseType::kInteger, 504, {}, kIdentifying, ValueInterpretation::kNone},
    {kAssetModificationID, BaseType::kString, 505, {}, kIdentifying, ValueInterpretation::kNone},
    {kCategories, BaseType::kString, 506, {}, kFiling, ValueInterpretation::kNone},
};

// A document without a name is filed nowhere.
void odfAssignDocumentCategory(IAssetInformation* record, const CXString& document) {
  if (!document.isEmpty()) assignCategory(record, std::array{plug_in::string(plug_in::kAssetKindString), document});
}

// Goes by the path in the archive, with its case: "Pictures/x.png" counts, "Thumbnails/x.png" and
// "pictures/x.png" do not. A member without such a path is no picture.
bool isPicture(IAssetAccess* member) {
  const ErrorSilencer silence;
  const auto zipped = queryInterface<IZipAssetAccess>(member);
  CXString path;
  return zipped && SUCCEEDED(zipped->GetMemberPath(&path)) && path.startsWith(u"Pictures");
}

/// Hands out the pictures in the order of the archive.
class COpenDocumentAssetParser final : public ComObject<IAssetParser> {
 public:
  explicit COpenDocumentAssetParser(CInterfacePtr<IAssetParser> members) : members_(std::move(members)) {}

  /// Looks the pictures' names up. That takes a walk through the whole document, so one without pictures is spared it.
  bool Init(IAssetAccess* document, IODFAssetStore* packages) {
    // The search for the first picture is done ahead, and its result is kept for the first call of
    // Next.
    firstResult_ = findPicture();
    if (firstResult_ == S_OK) objects_ = odfCollectPackageObjects(document, packages);
    // No pictures is a success, and Next then reports the end. Only pictures whose list of objects
    // can't be made are a failure.
    return firstResult_ != S_OK || objects_;
  }

  HRESULT Next(IAssetAccess** picture, GUID* type) override {
    *picture = nullptr;
    *type = kFileAssetType;
    // Uses up the result from Init once and searches on after that. Without this, the first
    // picture would be skipped.
    const HRESULT result = firstResult_ ? *std::exchange(firstResult_, std::nullopt) : findPicture();
    if (result != S_OK) return result;
    const auto found = COpenDocumentAssetAccess::create(member_, ++number_);
    if (!found) return E_FAIL;
    // Init has to have succeeded, since the list is dereferenced without a test.
    found->ApplyObjectList(*objects_);
    return found.handOut(picture);
  }

 private:
  // Leaves the picture in member_. Any result but S_OK, be it the end or an error, stops the
  // search and is passed on.
  HRESULT findPicture() {
    GUID type;
    HRESULT result = S_OK;
    do {
      result = members_->Next(member_.out(), &type);
    } while (result == S_OK && !isPicture(member_));
    return result;
  }

  const CInterfacePtr<IAssetParser> members_;
  CInterfacePtr<IAssetAccess> member_;
  // Empty before Init and again after the first call of Next.
  std::optional<HRESULT> firstResult_;
  ObjectListPtr objects_;
  int32_t number_ = 0;
};

}  // namespace

COpenDocumentAssetStore::COpenDocumentAssetStore() : CContainerStoreModule(kFields, {}, kTexts) {}

HRESULT COpenDocumentAssetStore::GetAssetTypeCount(int32_t* count) {
  *count = 1;
  return S_OK;
}

HRESULT COpenDocumentAssetStore::GetAssetTypeID(int32_t index, GUID* type) {
  return index == 0 ? file_asset_type::GetID(index, type) : E_FAIL;
}

HRESULT COpenDocumentAssetStore::GetAssetTypeName(const GUID& type, CXString* name, CXString* description) {
  return type == kFileAssetType ? file_asset_type::GetName(type, name, description) : E_FAIL;
}

HRESULT COpenDocumentAssetStore::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  const ErrorSilencer silence;
  // A picture has its values set here; a whole document gets nothing but its category. Any other
  // asset is left as it is, which is still a success.
  if (const auto picture = queryInterface<IOpenDocumentAssetAccess>(asset)) {
    CXString name;
    record->setString(kAssetName, copyNameOf(asset));
    if (SUCCEEDED(asset->GetName(&name))) record->setLong(kAssetID, AssetStoreHashName(name));
    record->setString(kAssetModificationID, picture->GetState());
    odfAssignDocumentCategory(record, picture->GetDocumentName());
  } else if (filter::wants(record, kCategories) && odfIsZipPackage(asset) &&
             odfReadManifest(asset, odfPackageStore(stores())) != tODFDocumentKind::kNone) {
    // The tests above run from cheap to costly, so a manifest is read only for ZIP packages, and
    // only if categories are wanted.
    CXString name;
    if (SUCCEEDED(asset->GetName(&name))) odfAssignDocumentCategory(record, name);
  }
  return S_OK;
}

HRESULT COpenDocumentAssetStore::GetAssetParserOfAsset(IAssetAccess* document, IAssetParser** parser) {
  // E_FAIL means that the asset is no ZIP package; E_NOTIMPL further down means a package whose
  // pictures can't be given out.
  if (!odfIsZipPackage(document)) return E_FAIL;
  const ErrorSilencer silence;
  const auto packages = odfPackageStore(stores());
  CInterfacePtr<IAssetParser> members;
  if (odfReadManifest(document, packages) == tODFDocumentKind::kNone ||
      FAILED(packages->GetPackageParser(document, members.out()))) {
    return E_NOTIMPL;
  }
  const auto pictures = makeObject<COpenDocumentAssetParser>(members);
  return pictures->Init(document, packages) ? pictures.handOut(parser) : E_NOTIMPL;
}

CInterfacePtr<IAssetRef> COpenDocumentAssetStore::newReference(IAssetAccess* asset) {
  const auto packages = odfPackageStore(stores());
  // Without an asset the result is a reference that names no picture yet.
  if (!asset) return makeObject<COpenDocumentAssetRef>(packages);
  const auto picture = queryInterface<IOpenDocumentAssetAccess>(asset);
  CInterfacePtr<IAssetAccess> document;
  // Only a picture of ours, whose document can be reached, gets a reference. The first test must
  // come first, as the second uses the asset's container interface unchecked.
  if (!picture || FAILED(queryInterface<IAssetAccessInAsset>(asset)->GetContainerAsset(document.out()))) return nullptr;
  // Pictures from the parser had the list applied when they were made. For others it may take a
  // walk through the document here.
  if (picture->NeedsObjectList()) {
    const auto objects = odfCollectPackageObjects(document, packages);
    if (!objects) return nullptr;
    picture->ApplyObjectList(*objects);
  }
  return makeObject<COpenDocumentAssetRef>(packages, *picture);
}
