// The asset-store manager as a server object. The host is asked for rights outside the manager's lock.
#include "access/assets/asset/reference_pack.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/remote/asset_access_server.h"
#include "access/assets/remote/data_stream_server.h"
#include "access/assets/remote/protocol.h"
#include "access/assets/remote/served_files.h"
#include "access/assets/stores/asset_store_mgr.h"
#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/values/stream_access.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/open_file.h"

using namespace assets;

namespace {

// Names the permission that a refusal reports. Uses other than viewing and transfer count as
// modifying.
const char16_t* permissionFor(AssetUse use) {
  if (use == AssetUse::kView) return permission::kViewRecords;
  return use == AssetUse::kTransfer ? permission::kTransferAssets : permission::kModifyRecords;
}

// A missing host, a missing user or a failed call all count as not logged on.
bool isLoggedOn(IAssetHost* host, IUserInfo* user) {
  bool loggedOn = false;
  return host && user && SUCCEEDED(host->IsLoggedOn(user, &loggedOn)) && loggedOn;
}

CXString addressOf(IUserInfo* user) {
  CXString address;
  user->getServerName(&address);
  return address;
}

/// The file that the asset is, or that holds it. That may be there when a slide or a picture in it can't be read.
CInterfacePtr<IAsset> outermostFileOf(IAssetStoreMgr* stores, IAsset* asset) {
  // Copies only the references listed under 0 into a new asset and leaves out the rest. One that
  // cannot be copied gives null, so a half-filled asset is not handed out.
  int32_t count = 0;
  CInterfacePtr<IAsset> file;
  if (FAILED(asset->GetRefCount(0, &count)) || FAILED(stores->NewAsset(file.out()))) return nullptr;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    if (FAILED(asset->GetRef(0, index, reference.out())) || FAILED(file->AddAssetRef(reference))) return nullptr;
  }
  return file;
}

/// A message inside another.
struct Envelope {
  explicit Envelope(IPack* pack)
      : code(packs::get<int32_t>(pack, key::kInnerCode)), request(packs::getPack(pack, key::kInnerPack)) {}
  // The optional is tested for presence, not for its number, so an inner code of 0 is valid.
  explicit operator bool() const { return code && request; }

  std::optional<int32_t> code;
  CInterfacePtr<IPack> request;
};

}  // namespace

// Only a clear yes from the host counts: the flag starts as false, and a failed call is a refusal
// too. The error then names the permission that the user would need.
bool CAssetStoreMgr::checkUse(IUserInfo* user, IAsset* asset, AssetUse use) {
  const auto host = host_.get();
  bool allowed = false;
  if (isLoggedOn(host, user) && SUCCEEDED(host->MayUseAsset(user, asset, use, &allowed)) && allowed) return true;
  return fail(AccessError::kNotAllowed, permissionFor(use));
}

// Decides by path instead of by asset, for files that are reached without one. As in checkUse, a
// failed call is a refusal.
bool CAssetStoreMgr::checkFile(IUserInfo* user, const CXString& path, AssetUse use) {
  const auto host = host_.get();
  bool allowed = false;
  if (host && SUCCEEDED(host->MayReachFile(user, path, use, &allowed)) && allowed) return true;
  return fail(AccessError::kNotAllowed, permissionFor(use));
}

// A stream without IOpenFile has no path to ask about and passes. One that offers the interface
// but cannot give its path is refused.
bool CAssetStoreMgr::checkOpened(IUserInfo* user, IDataStream* stream, AssetUse use) {
  const auto file = queryInterface<IOpenFile>(stream);
  CXString path;
  return !file || (SUCCEEDED(file->getOpenPath(&path)) && checkFile(user, path, use));
}

CInterfacePtr<IPlugInModule> CAssetStoreMgr::activeStore(const CLSID& id) {
  // The lock covers only the lookup, as the found entry may change once it is released. The
  // returned pointer holds the module itself, so callers can run it without the lock.
  const std::scoped_lock guard(*lock_);
  const tModuleDesc* found = findModule(modules(), id);
  return found && found->isStore ? found->module : nullptr;
}

HRESULT CAssetStoreMgr::runRequest(const CLSID& module, const CXString& client, IDataStream* request,
                                   IDataStream** reply) {
  const auto handler = activeStore(module).as<IRemoteHandler>();
  if (!handler) return fail(AssetError::kNoAssetStore);
  const auto answered = newMemoryStream();
  if (!request || !answered) return E_FAIL;
  // By now activeStore has released the lock, so a slow module does not hold up the manager.
  const HRESULT result = callGuarded([&] { return handler->HandleRemoteRequest(module, client, request, answered); });
  if (FAILED(result)) return result;
  // Writing has left the position at the end, and the caller reads from the start.
  answered->setPosition(0);
  return answered.handOut(reply);
}

HRESULT CAssetStoreMgr::openModuleStream(const CLSID& module, const CXString& client, IDataStream* request,
                                         StreamMode mode, IDataStream** stream) {
  // A store that lacks the second interface is reported just like a store that does not exist.
  const auto handler = activeStore(module).as<IRemoteHandler2>();
  if (!handler) return fail(AssetError::kNoAssetStore);
  if (!request) return E_FAIL;
  return callGuarded([&] { return handler->OpenRemoteStream(module, client, request, mode, stream); });
}

// An absent module is a successful answer of false; only a request without a readable module ID
// fails. The filter manager is kept apart from the module list and so is tested by its own ID.
HRESULT CAssetStoreMgr::serveTest(IPack* request, IPack** reply) {
  CLSID module;
  if (!packs::read(request, key::kModule, &module)) return E_FAIL;
  const std::scoped_lock guard(*lock_);
  const bool present = (module == CLSID_FilterMgr && filters_.get()) || findModule(modules(), module);
  return packs::record(key::kAccepted, present).handOut(reply);
}

bool CAssetStoreMgr::checkNamedAsset(IUserInfo* user, ByteSpan message) {
  constexpr FourCC kAssetReference = "ARef"_fcc;
  // A message need not be a pack, so a failure to parse it leaves no error behind. The silencer
  // ends with this lambda, because a refusal further down must be reported.
  const Pack content = [&] {
    const ErrorSilencer quiet;
    return Pack::fromBytes(message);
  }();
  // Without a reference there is no asset to check, and the message goes on to its module. A
  // reference that is there but cannot be loaded is refused.
  if (!content.view().has(kAssetReference)) return true;
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(NewAsset(asset.out())) &&
         SUCCEEDED(asset->LoadFromStream(newMemoryStream(content.view()[kAssetReference].data()))) &&
         checkUse(user, asset, AssetUse::kTransfer);
}

HRESULT CAssetStoreMgr::serveRequest(IUserInfo* user, IPack* request, IPack** reply) {
  CLSID module;
  std::vector<uint8_t> message;
  CInterfacePtr<IDataStream> answered;
  const ServedFiles files(this, user, AssetUse::kTransfer);
  // The order matters: the right to the named asset is checked before the module sees the message.
  if (!packs::read(request, key::kModule, &module, key::kMessage, &message) || !checkNamedAsset(user, message) ||
      FAILED(runRequest(module, addressOf(user), newMemoryStream(message), answered.out()))) {
    return E_FAIL;
  }
  const auto bytes = streams::readAll(answered);
  return bytes ? packs::record(key::kReply, std::span<const uint8_t>(*bytes)).handOut(reply) : E_FAIL;
}

HRESULT CAssetStoreMgr::serveStream(IUserInfo* user, IPack* request, ITarget* sender, IMessageSink** stub) {
  CLSID module;
  bool writable = false;
  std::vector<uint8_t> message;
  CInterfacePtr<IDataStream> stream;
  if (!packs::read(request, key::kModule, &module, key::kWritable, &writable, key::kMessage, &message)) return E_FAIL;
  // Keeps its own copy of the message and a reference to the manager, because the stream server
  // takes this check along and may need it after this method has returned.
  AssetRight right(
      [message, manager = CInterfacePtr(this)](IUserInfo* user) { return manager->checkNamedAsset(user, message); });
  const ServedFiles files(this, user, AssetUse::kTransfer);
  // The same check that is handed on below is asked once here, before the module opens anything.
  if (!right.isHeldBy(user) ||
      FAILED(openModuleStream(module, addressOf(user), newMemoryStream(message),
                              writable ? StreamMode::kWrite : StreamMode::kRead, stream.out()))) {
    return E_FAIL;
  }
  return makeObject<CDataStreamServer>(stream, writable, sender, user, std::move(right)).handOut(stub);
}

HRESULT CAssetStoreMgr::serveAsset(IUserInfo* user, IPack* request, IPack** reply, IMessageSink** stub) {
  const auto asset = reference_pack::loadAsset(this, packs::getPack(request, key::kMessage));
  const ServedFiles files(this, user, AssetUse::kTransfer);
  CInterfacePtr<IAssetAccess> access;
  if (!asset) return E_FAIL;
  // A refusal would seem to say that the file has gone.
  const SavedError missing = SavedError::of([&] { asset->GetAssetAccess(0, access.out()); });
  // True when the asset failed to open for some reason other than a missing file, and that reason
  // may be told: either the outermost file cannot be opened as well, or the user may transfer it.
  // A picture that cannot be read in a file that the user may not transfer gives false, and the
  // ordinary refusal follows.
  const auto isOutOfReach = [&] {
    if (!missing || missing.code() == static_cast<int32_t>(Error::kFileNotFound)) return false;
    // These trials may fail in their own way, but the error to report is the saved one.
    const ErrorSilencer quiet;
    const auto file = outermostFileOf(this, asset);
    CInterfacePtr<IAssetAccess> opened;
    return file && (FAILED(file->GetAssetAccess(0, opened.out())) || checkUse(user, file, AssetUse::kTransfer));
  };
  if (isOutOfReach()) {
    missing.report();
    return E_FAIL;
  }
  // The first opening served only to learn the error. What is served is opened again here, after
  // the right has been granted.
  if (!checkUse(user, asset, AssetUse::kTransfer) || FAILED(asset->GetAssetAccess(0, access.out()))) return E_FAIL;
  return makeObject<CAssetAccessServer>(this, access, asset)->serve(reply, stub);
}

HRESULT CAssetStoreMgr::servePermission(IPack* request, IPack** reply) {
  const auto host = host_.get();
  CXString user;
  CXString permission;
  CXString catalog;
  bool granted = false;
  // The catalog may be left out and then stays empty. A permission that is not granted is still a
  // successful answer, with false in it.
  if (!host || !packs::read(request, key::kUserName, &user, key::kPermission, &permission) ||
      !packs::readIfPresent(request, key::kCatalog, &catalog) ||
      FAILED(host->HasPermission(user, permission, catalog, &granted))) {
    return E_FAIL;
  }
  return packs::record(key::kGranted, granted).handOut(reply);
}

// Expects the log-on to have been checked by handleMessage. Only opening a stream, getting an
// asset and the filter manager are given newSink, through which a further server object can be
// returned.
HRESULT CAssetStoreMgr::dispatch(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                 IMessageSink** newSink) {
  switch (code) {
    case message::kTestModule:
      return serveTest(request, reply);
    case message::kSend:
      return serveRequest(user, request, reply);
    case message::kOpenStream:
      return serveStream(user, request, sender, newSink);
    case message::kGetAsset:
      return serveAsset(user, request, reply, newSink);
    case message::kCheckPermission:
      return servePermission(request, reply);
    case message::kToFilterManager: {
      // The filter manager has message codes of its own, so its message travels inside this one
      // and is unpacked before it is passed on.
      const Envelope inner(request);
      const auto filters = filters_.get().as<IMessageSink>();
      return inner && filters ? filters->handleMessage(user, *inner.code, inner.request, sender, reply, newSink)
                              : E_FAIL;
    }
    default:
      return fail(AccessError::kBadArgument);
  }
}

HRESULT CAssetStoreMgr::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                                      IMessageSink** newSink) {
  // Comes before the log-on check, since a peer that has gone asks for nothing and there is
  // nothing to do here.
  if (code == kMessagePeerGone) return S_OK;
  if (!isLoggedOn(host_.get(), user)) return fail(AccessError::kNotAllowed, permission::kViewRecords);

  // A request sent to the manager as if it were a module holds one of the manager's own messages.
  // It is unpacked once and dispatched under the log-on checked above; dispatch does not come back
  // here for a second layer.
  if (code == message::kSend && packs::find<GUID>(request, key::kModule) == CLSID_AssetStoreMgr) {
    const Envelope inner(packs::getPack(request, key::kMessage));
    return inner ? dispatch(user, *inner.code, inner.request, sender, reply, newSink) : E_FAIL;
  }
  return dispatch(user, code, request, sender, reply, newSink);
}
