/*
 * Converts assets into a UTF-16 XML document and back. For writing, each asset serializes itself
 * through IAsset2 beneath a common root; for reading, a new asset is loaded from each child
 * element of the root. The functions that deal in XML are thin layers over writeAssets and
 * readAssets and differ in whether they handle an asset, an access or a collection. The others
 * look for the Windows file reference of an asset, to derive a record's identifier or a path from
 * it.
 */
#include "operations/references/xml_asset_ref.h"

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/dom/dom.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/session/app_env.h"
#include "services/values/asset_collections.h"

namespace {

using Assets = std::vector<CInterfacePtr<IAsset>>;

constexpr char16_t kRootName[] = u"ASSET_REFERENCE";
constexpr char16_t kNamespace[] = u"http://www.orvid.example/ns/AssetReference/1.0";
constexpr char16_t kByteOrderMark = 0xFEFF;

// Null when the asset cannot be created or does not take the access.
CInterfacePtr<IAsset> assetOf(CAppEnv* env, IAssetAccess* access) {
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())) && SUCCEEDED(asset->SetFromAssetAccess(access)) ? asset
                                                                                                              : nullptr;
}

// Assigns `text` only after every step has succeeded, so that a failure leaves the caller's text
// as it was.
bool writeAssets(const Assets& assets, CXString* text, bool dropByteOrderMark) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  if (!xmlCreateNewDocumentOfType(kRootName, "", "", document.out()) ||
      FAILED(document->createElementNS(kNamespace, kRootName, root.out())) || FAILED(document->appendChild(root))) {
    return false;
  }
  for (const auto& asset : assets) {
    const auto writer = asset.as<IAsset2>();
    CInterfacePtr<IDOMNode> node;
    // One asset that cannot write itself fails the whole call, so that no shortened list is ever
    // returned.
    if (!writer || FAILED(writer->ToXMLNode(document, node.out())) || FAILED(root->appendChild(node))) return false;
  }

  OwnedHandle written;
  if (!xmlBeautifyNode(document) || !xmlNodeToNewHdl(document, XMLEncoding::kUTF16, written.out())) return false;
  const auto units = handleItems<char16_t>(Handle{written});
  // Only a view into `written`, so it must be copied into `text` before the handle goes out of
  // scope.
  std::u16string_view result(units.data(), units.size());
  if (dropByteOrderMark && result.starts_with(kByteOrderMark)) result.remove_prefix(1);
  *text = result;
  return true;
}

// Nothing is returned on failure, but an empty list for a root without child elements. A `limit`
// of 1 leaves a second element unread, and SIZE_MAX reads them all.
std::optional<Assets> readAssets(CAppEnv* env, const CXString& text, size_t limit) {
  const size_t declarationEnd = text.view().find(u"?>");
  if (declarationEnd == std::u16string_view::npos) {
    fail(Error::kBadArgument);
    return std::nullopt;
  }
  // The buffer is UTF-16 whatever the text's own declaration says, so that declaration is
  // replaced. A text declared as UTF-8 loses all that precedes its first "?>" and gets a byte
  // order mark and a UTF-16 declaration instead; the "?>" itself comes from the old text.
  std::u16string source = u"\uFEFF<?xml version=\"1.0\" encoding=\"UTF-16\"";
  source += text.view().substr(declarationEnd);
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  // The length counts bytes: 100 units are passed as 200.
  if (!xmlBufferToDocument(source.data(), source.size() * sizeof(char16_t), document.out()) ||
      FAILED(document->documentElement(root.out())) || !root) {
    return std::nullopt;
  }

  Assets assets;
  CInterfacePtr<IDOMElement> element;
  for (xmlGetFirstElement(root, element.out()); element && assets.size() < limit;) {
    auto& asset = assets.emplace_back();
    env->assetStoreMgr->NewAsset(asset.out());
    const auto reader = asset.as<IAsset2>();
    if (!reader || FAILED(reader->FromXMLNode(element))) return std::nullopt;
    // Keeps the current element alive while the next one is fetched into `element`. When there is
    // none, `element` stays null and ends the loop.
    const auto previous = std::move(element);
    xmlGetNextElement(previous, element.out());
  }
  return assets;
}

// Searches level 0 only and takes the first reference that belongs to the Windows file store. A
// reference that cannot be read ends the search with null, even if a later one would match.
CInterfacePtr<IAssetRef> fileReferenceOf(IAsset* asset) {
  int32_t count = 0;
  if (FAILED(asset->GetRefCount(0, &count))) return nullptr;
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<IAssetRef> reference;
    CLSID store;
    if (FAILED(asset->GetRef(0, i, reference.out())) || FAILED(reference->GetStoreClassID(&store))) return nullptr;
    if (store == CLSID_WindowsFileStore) return reference;
  }
  return nullptr;
}

}  // namespace

bool duAssetToXMLAssetRef(IAsset* asset, CXString* text, bool dropByteOrderMark) {
  return writeAssets({asset}, text, dropByteOrderMark);
}

bool duAssetAccessToXMLAssetRef(CAppEnv* env, IAssetAccess* asset, CXString* text, bool dropByteOrderMark) {
  return writeAssets({assetOf(env, asset)}, text, dropByteOrderMark);
}

bool duAssetAccessCollectionToXMLAssetRef(CAppEnv* env, IAssetAccessCollection* collection, CXString* text,
                                          bool dropByteOrderMark) {
  int32_t count = 0;
  if (FAILED(collection->GetCount(&count))) return false;
  Assets assets;
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<IAssetAccess> access;
    // One access that cannot be fetched fails the call before anything is written.
    if (FAILED(collection->GetItem(i, access.out()))) return false;
    assets.push_back(assetOf(env, access));
  }
  return writeAssets(assets, text, dropByteOrderMark);
}

bool duXMLAssetRefToAsset(CAppEnv* env, const CXString& text, IAsset** asset) {
  const auto assets = readAssets(env, text, 1);
  // A document without an asset counts as a failure here, whereas the collection form below
  // returns an empty collection for it.
  return assets && !assets->empty() && SUCCEEDED(assets->front().handOut(asset));
}

bool duXMLAssetRefToAssetAccess(CAppEnv* env, const CXString& text, bool mayAskUser, IAssetAccess** access) {
  CInterfacePtr<IAsset> asset;
  return duXMLAssetRefToAsset(env, text, asset.out()) && SUCCEEDED(asset->GetAssetAccess(mayAskUser, access));
}

bool duXMLAssetRefToAssetAccessCollection(CAppEnv* env, const CXString& text, bool mayAskUser,
                                          IAssetAccessCollection** collection) {
  const auto assets = readAssets(env, text, SIZE_MAX);
  if (!assets) return false;
  const auto list = makeObject<CAssetCollection>();
  for (const auto& asset : *assets) {
    CInterfacePtr<IAssetAccess> access;
    // One asset that cannot be reached fails the whole call, and `collection` is not set.
    if (FAILED(asset->GetAssetAccess(mayAskUser, access.out()))) return false;
    list->addAsset(access);
  }
  return SUCCEEDED(list.handOut(collection));
}

bool duUpdateAssetRef(CAppEnv* env, IAssetTag* record, const CXString& referenceOrPath) {
  CInterfacePtr<IAsset> asset;
  // Only a text that begins directly with the XML declaration is read as XML. With a byte order
  // mark in front it would be taken for a path, so the mark has to be dropped when such a text is
  // written.
  if (referenceOrPath.startsWith("<?xml")) {
    duXMLAssetRefToAsset(env, referenceOrPath, asset.out());
  } else if (CInterfacePtr<IAssetAccess> file;
             SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(referenceOrPath, file.out()))) {
    asset = assetOf(env, file);
  }
  if (!cataloging::setReference(record, asset, nullptr)) return false;
  // Comes after the reference has been set, so that a record that keeps its old reference keeps
  // its old identifier too.
  refreshAssetIdentifier(record, asset);
  return true;
}

void refreshAssetIdentifier(IAssetTag* record, IAsset* asset) {
  const ErrorSilencer quiet;
  int32_t levels = 0;
  CXString kind;
  CXString path;
  // An asset of two or more levels is passed over even if level 0 is a file, and its record's
  // identifier stays as it is.
  const auto file = SUCCEEDED(asset->GetLevelCount(&levels)) && levels == 1 ? fileReferenceOf(asset) : nullptr;
  const auto values = queryInterface<IAssetInformation>(record);
  if (file && values && SUCCEEDED(file->GetDisplayName(&kind, &path))) {
    values->setLong(record_field_uid::kAssetID, fileIdentifier(nativePath(path)));
    values->deleteValue(record_field_uid::kUnixFileIdentifier);  // The next update tells it.
  }
}

// The number of levels is not checked here: for an asset of several levels, the path is that of
// the file at level 0.
bool duGetAssetWinFilePathIfPossible(IAsset* asset, CXString* path) {
  const auto file = fileReferenceOf(asset).as<IWinFileAssetRef>();
  return file && SUCCEEDED(file->GetPath(path));
}

bool duGetIAssetAccessCollection(IAssetAccess* asset, IAssetAccessCollection** collection) {
  const auto list = makeObject<CAssetCollection>();
  list->addAsset(asset);
  return SUCCEEDED(list.handOut(collection));
}
