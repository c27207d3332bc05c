#include "access/assets/remote/asset_access_server.h"

#include "access/access_error.h"
#include "access/assets/asset/reference_pack.h"
#include "access/assets/remote/data_stream_server.h"
#include "access/assets/remote/pixmap_server.h"
#include "access/assets/remote/protocol.h"
#include "access/assets/remote/served_files.h"
#include "base/file/companions.h"
#include "base/file/plain_name.h"
#include "interfaces/assets/filter_mgr.h"

using namespace assets;

namespace {

CInterfacePtr<IPack> describe(IAssetAccess* access) {
  uint32_t created = 0;
  uint32_t modified = 0;
  if (FAILED(access->GetDates(&created, &modified))) created = modified = 0;
  const auto pack = packs::record(key::kCreated, created, key::kModified, modified);
  CXString type;
  CXString creator;
  CXString extension;
  CXString name;
  const auto file = ServerFile::of(access);
  const bool complete = pack && (!file || file->describe(pack)) &&
                        (FAILED(access->GetMacTypeCreator(&type, &creator)) ||
                         packs::put(pack, key::kMacType, type, key::kMacCreator, creator)) &&
                        (FAILED(access->GetExtension(&extension)) || packs::put(pack, key::kExtension, extension)) &&
                        SUCCEEDED(access->GetName(&name)) &&
                        packs::put(pack, key::kAssetName, name, key::kHasData, !access->IsContainer()) &&
                        (!queryInterface<IAssetAccessInAsset>(access) || packs::put(pack, key::kInsideAsset, true));
  return complete ? pack : nullptr;
}

/// Stubs run on different threads, so they share no asset object.
CInterfacePtr<IAsset> copyOf(IAsset* asset, IAssetStoreMgr* stores) {
  const auto stream = newMemoryStream();
  if (!asset || !stream || FAILED(asset->SaveToStream(stream))) return nullptr;
  return reference_pack::loadAsset(stores, reference_pack::read(stream));
}

}  // namespace

HRESULT CAssetAccessServer::serve(IPack** description, IMessageSink** stub) {
  if (!origin_ || FAILED(describe(access_).handOut(description))) return E_FAIL;
  return CInterfacePtr(this).handOut(stub);
}

bool CAssetAccessServer::checkUse(IUserInfo* user, IAsset* asset, AssetUse use) const {
  const auto rights = stores_.as<IManagerLink>();
  return rights && asset && rights->checkUse(user, asset, use);
}

AssetRight CAssetAccessServer::rightTo(AssetUse use) const {
  // An XMP file may be read by whoever may read its picture. To change it takes a record of its own.
  IAssetAccess* const entitling = picture_ && !access_->IsContainer() && !modifies(use) ? picture_ : access_;
  return {
      [use, rights = stores_.as<IManagerLink>(), asset = copyOf(nameOf(entitling), stores_)](IUserInfo* user) mutable {
        if (!rights || !asset || !rights->checkUse(user, asset, use)) return false;
        if (use == AssetUse::kModify) use = AssetUse::kModifyOn;
        return true;
      }};
}

CInterfacePtr<IAsset> CAssetAccessServer::nameOf(IAssetAccess* access) const {
  CInterfacePtr<IAsset> asset;
  if (FAILED(stores_->NewAsset(asset.out()))) return nullptr;
  return SUCCEEDED(asset.as<IAsset3>()->SetFromAssetAccess2(access, false)) ? asset : nullptr;
}

CInterfacePtr<IDataStream> CAssetAccessServer::openFor(AssetUse use, bool fork, bool draft) {
  if (!readFile_ && !fork) readFile_ = ServerFile::of(access_);
  if (draft) {
    if (use == AssetUse::kModify && readFile_) return CFileDraft::open(*readFile_);
    fail(AccessError::kBadArgument);
    return nullptr;
  }
  const StreamMode mode = use == AssetUse::kModify ? StreamMode::kWrite : StreamMode::kRead;
  CInterfacePtr<IDataStream> stream;
  const HRESULT opened =
      fork ? access_->OpenForkStream(mode, stream.out()) : access_->OpenDataStream(mode, stream.out());
  return SUCCEEDED(opened) ? stream : nullptr;
}

HRESULT CAssetAccessServer::openStream(IUserInfo* user, IPack* request, ITarget* sender, IMessageSink** stub) {
  bool fork = false;
  bool writable = false;
  bool draft = false;
  if (!packs::read(request, key::kFork, &fork, key::kWritable, &writable) ||
      !packs::readIfPresent(request, key::kDraft, &draft)) {
    return E_FAIL;
  }
  const AssetUse use = writable ? AssetUse::kModify : AssetUse::kTransfer;
  AssetRight right = rightTo(use);
  if (!right.isHeldBy(user)) return E_FAIL;
  const auto stream = openFor(use, fork, draft);
  if (!stream || !stores_.as<IManagerLink>()->checkOpened(user, stream, use)) return E_FAIL;
  return makeObject<CDataStreamServer>(stream, writable, sender, user, std::move(right)).handOut(stub);
}

HRESULT CAssetAccessServer::openOuter(IUserInfo* user, int32_t code, IPack** reply, IMessageSink** stub) {
  if (!checkUse(user, origin_, AssetUse::kTransfer)) return E_FAIL;
  CInterfacePtr<IAssetAccess> outer;
  if (code == message::kGetContainer) {
    if (FAILED(access_->GetContainer(outer.out()))) return E_FAIL;
    if (!outer) return S_OK;
  } else {
    const auto inner = access_.as<IAssetAccessInAsset>();
    if (!inner || FAILED(inner->GetContainerAsset(outer.out())) || !outer) return E_FAIL;
  }
  const bool isAround = code == message::kGetContainer && !access_->IsContainer();
  return makeObject<CAssetAccessServer>(stores_, outer, copyOf(origin_, stores_), isAround ? access_.get() : nullptr)
      ->serve(reply, stub);
}

bool CAssetAccessServer::isXmpFileOfPicture(const CXString& child) const {
  CXString name;
  const std::string file = child.toUtf8();
  return picture_ && isXmpName(file) && SUCCEEDED(picture_->GetName(&name)) && describes(file, name.toUtf8());
}

/// A child that is not served looks like one that does not exist.
HRESULT CAssetAccessServer::openChild(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub) {
  GUID type;
  CXString name;
  if (!packs::read(request, key::kChildType, &type, key::kChildName, &name)) return E_FAIL;
  if (!isPlainFileName(name)) return fail(AccessError::kBadArgument);

  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> child;
  if (FAILED(access_->CreateChild(type, name, 0, child.out()))) return S_OK;
  const auto asset = nameOf(child);
  if (checkUse(user, asset, AssetUse::kTransfer)) {
    return makeObject<CAssetAccessServer>(stores_, child, asset)->serve(reply, stub);
  }
  const auto picture = isXmpFileOfPicture(name) && !child->IsContainer() ? nameOf(picture_) : nullptr;
  if (!picture || !checkUse(user, picture, AssetUse::kTransfer)) return S_OK;
  return makeObject<CAssetAccessServer>(stores_, child, picture, picture_)->serve(reply, stub);
}

HRESULT CAssetAccessServer::openPreview(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub) {
  const auto filters = stores_.as<IFilterMgr>();
  if (!filters || packs::get<GUID>(request, key::kPreviewInterface) != IPixmap::kIID) {
    return fail(AccessError::kBadArgument);
  }
  AssetRight right = rightTo(AssetUse::kView);
  CInterfacePtr<IPixmap> preview;
  if (!right.isHeldBy(user) ||
      FAILED(filters->GetAssetObject(access_, IPixmap::kIID, 0, 0, preview.outVoid(), nullptr))) {
    return E_FAIL;
  }
  return CPixmapServer::serve(preview, reply, stub, std::move(right), stores_.as<IManagerLink>());
}

HRESULT CAssetAccessServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                          IMessageSink** newSink) {
  const std::scoped_lock guard(lock_);
  // For reading, even in a stream to write on: an asset may lie in other files, and is checked by itself.
  const ServedFiles files(stores_.as<IManagerLink>(), user, AssetUse::kTransfer);
  switch (code) {
    case message::kOpenStream:
      return openStream(user, request, sender, newSink);
    case message::kGetContainer:
    case message::kGetHostAsset:
      return openOuter(user, code, reply, newSink);
    case message::kGetChild:
      return openChild(user, request, reply, newSink);
    case message::kGetRemotePreview:
      return openPreview(user, request, reply, newSink);
    default:
      return newRecordPack().handOut(reply);
  }
}
