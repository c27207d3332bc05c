#include "access/access_error.h"
#include "access/options/options_mgr.h"
#include "base/values/pack_access.h"

using namespace options_request_key;

namespace {

FourCC kindCode(uint32_t number) { return number < std::size(kNumberedSetKinds) ? kNumberedSetKinds[number] : number; }

CInterfacePtr<IPack> requirePack(IPack* request, FourCC key) {
  auto pack = packs::findPack(request, key);
  if (!pack) fail(AccessError::kBadArgument);
  return pack;
}

/// No pack, with an error, when it is missing or damaged.
Pack requireSoundPack(IPack* request, FourCC key) {
  const auto pack = requirePack(request, key);
  return pack ? Pack::fromBytes(packs::LockedBytes(pack).bytes()) : Pack();
}

}  // namespace

HRESULT COptionsMgr::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* /*sender*/, IPack** reply,
                                   IMessageSink** /*newSink*/) {
  if (code == kMessagePeerGone) return S_OK;
  const auto caller = Caller::of(user);
  const auto answer = newRecordPack();
  if (!caller || !answer || !serve(*caller, static_cast<OptionsRequest>(code), request, answer)) return E_FAIL;
  return answer.handOut(reply);
}

bool COptionsMgr::serve(const Caller& caller, OptionsRequest code, IPack* request, IPack* reply) {
  switch (code) {
    case OptionsRequest::kReadOptions: {
      const Pack options = store_.getOptions(caller);
      const int32_t counter = options.view().getLong(option_key::kChangeCounter).value_or(0);
      return options && packs::put(reply, kChangeCounter, counter, kSet, newPack(options.bytes()));
    }
    case OptionsRequest::kWriteOptions: {
      const auto options = requirePack(request, kOptions);
      return options && putOptionsFor(caller, options);
    }
    case OptionsRequest::kWriteRecentValues: {
      const Pack values = requireSoundPack(request, kRecentValues);
      return values && store_.setLRU(caller, values);
    }
    case OptionsRequest::kGetChangeCounter:
      return packs::put(reply, kChangeCounter, store_.changeCounter());
    case OptionsRequest::kGetAtPath: {
      const auto path = packs::get<CXString>(request, kPath);
      const auto value = path ? store_.getOptionAtPath(caller, *path) : nullptr;
      return value && packs::put(reply, kValue, value);
    }
    case OptionsRequest::kSetAtPath: {
      const auto path = packs::get<CXString>(request, kPath);
      return path && setAtPathFor(caller, *path, requirePack(request, kValue));
    }
    case OptionsRequest::kCopySet:
    case OptionsRequest::kRenameSet:
    case OptionsRequest::kDeleteSet:
    case OptionsRequest::kNewSet:
      return serveSetRequest(caller, code, request);
    case OptionsRequest::kImportSets:
      if (caller.isGuest()) return fail(AccessError::kImportNeedsLogOn);
      return importFor(caller, requireSoundPack(request, kValue),
                       packs::find<SetMergeMode>(request, kMergeMode).value_or(SetMergeMode::kAddAsCopy));
    case OptionsRequest::kUnloadDisconnectedUsers:
      if (caller.isGuest()) return fail(AccessError::kUnloadNeedsLogOn);
      return unloadDisconnectedUsers();
  }
  return fail(AccessError::kUnknownOptionsRequest);
}

bool COptionsMgr::serveSetRequest(const Caller& caller, OptionsRequest code, IPack* request) {
  const auto number = packs::get<uint32_t>(request, kKind);
  if (!number) return false;
  const FourCC kind = kindCode(*number);
  CXString name;
  CXString newName;
  bool shared = false;
  switch (code) {
    case OptionsRequest::kCopySet:
      return packs::read(request, kOldName, &name, kNewName, &newName, kShared, &shared) &&
             copySetFor(caller, kind, name, newName, shared);
    case OptionsRequest::kRenameSet:
      return packs::read(request, kOldName, &name, kNewName, &newName) && renameSetFor(caller, kind, name, newName);
    case OptionsRequest::kDeleteSet:
      return packs::read(request, kName, &name) && deleteSetFor(caller, kind, name);
    default:
      return packs::read(request, kName, &name, kShared, &shared) &&
             newSetFor(caller, kind, name, shared, requirePack(request, kSet));
  }
}

bool COptionsMgr::unloadDisconnectedUsers() {
  const auto host = host_.get();
  for (const CXString& key : store_.unloadableUsers()) {
    if (!host) return fail(AccessError::kNoTarget);
    bool connected = true;
    if (FAILED(host->isUserConnected(key, &connected)) || (!connected && !store_.unloadUser(key))) return false;
  }
  return true;
}
