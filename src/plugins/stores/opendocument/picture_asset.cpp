#include "plugins/stores/opendocument/picture_asset.h"

#include "plugins/sdk/module/plug_in.h"
#include "plugins/stores/opendocument/class_ids.h"

namespace {

AssetDescription describe(IAssetAccess* member) {
  AssetDescription description;
  member->GetName(&description.name);
  member->GetDates(&description.created, &description.modified);
  return description;
}

}  // namespace

CInterfacePtr<COpenDocumentAssetAccess> COpenDocumentAssetAccess::create(IAssetAccess* member, int32_t number,
                                                                         const CXString& storedName) {
  const auto zipped = queryInterface<IZipAssetAccess>(member);
  CInterfacePtr<IAssetAccess> document;
  CXString path;
  if (!zipped || FAILED(zipped->GetMemberPath(&path)) || FAILED(zipped->GetArchiveAsset(document.out())))
    return nullptr;
  return makeObject<COpenDocumentAssetAccess>(document, member, path, number, storedName);
}

COpenDocumentAssetAccess::COpenDocumentAssetAccess(IAssetAccess* document, IAssetAccess* member, const CXString& path,
                                                   int32_t number, const CXString& storedName)
    : ComDerived(CLSID_OpenDocumentStore, document, path, describe(member)),
      member_(member),
      path_(path),
      number_(number),
      objectName_(storedName) {}

HRESULT COpenDocumentAssetAccess::GetMacTypeCreator(CXString* type, CXString* creator) {
  return member_->GetMacTypeCreator(type, creator);
}

HRESULT COpenDocumentAssetAccess::GetCopyName(CXString* name) {
  constexpr int32_t kNumberedPicture = 150;
  // The number of the first picture is 2 in the names that catalogs hold.
  *name = objectName_.isEmpty() ? CXString::formatted(plug_in::string(kNumberedPicture), number_ + 1) : objectName_;
  return S_OK;
}

CXString COpenDocumentAssetAccess::GetDocumentName() {
  CXString name;
  containerAsset()->GetName(&name);
  return name;
}

CXString COpenDocumentAssetAccess::GetState() {
  const auto zipped = member_.as<IZipAssetAccess>();
  uint32_t checksum = 0;
  uint32_t compressed = 0;
  uint32_t size = 0;
  zipped->GetChecksum(&checksum);
  zipped->GetSizes(&compressed, &size);
  // A record whose picture has moved is to follow it.
  return CXString::fromNumber(checksum) + u":" + CXString::fromNumber(size) + u":" + path_;
}

void COpenDocumentAssetAccess::ApplyObjectList(const CODFObjectList& objects) {
  if (const auto name = objects.findName(path_)) objectName_ = *name;
  isComplete_ = true;
}

CInterfacePtr<IDataStream> COpenDocumentAssetAccess::openData() {
  CInterfacePtr<IDataStream> stream;
  return SUCCEEDED(member_->OpenDataStream(StreamMode::kRead, stream.out())) ? stream : nullptr;
}

CInterfacePtr<IDataStream> COpenDocumentAssetAccess::openFork() {
  CInterfacePtr<IDataStream> stream;
  return SUCCEEDED(member_->OpenForkStream(StreamMode::kRead, stream.out())) ? stream : nullptr;
}
