#include "access/assets/remote/manager_stubs.h"

#include "access/access_error.h"
#include "access/assets/common/manager_link.h"
#include "access/assets/remote/protocol.h"

using namespace assets;

namespace {

HRESULT describeEntry(IFormatEntry* entry, uint8_t language, IPack** reply) {
  CLSID module;
  CXString name;
  CXString moduleName;
  CXString extensions;
  CXString macType;
  bool active = false;
  int32_t position = 0;
  int32_t index = 0;
  if (FAILED(entry->GetModuleClassID(&module)) || FAILED(entry->GetFormatName(language, &name)) ||
      FAILED(entry->GetModuleName(language, &moduleName)) || FAILED(entry->GetExtensions(&extensions)) ||
      FAILED(entry->GetMacType(&macType)) || FAILED(entry->IsActive(&active)) ||
      FAILED(entry->GetPosition(&position)) || FAILED(entry->GetFormatIndex(&index))) {
    return E_FAIL;
  }
  return packs::record(key::kFilterID, module, key::kFormatName, name, key::kFilterName, moduleName, key::kFormatActive,
                       active, key::kEntryPosition, position, key::kFormatIndex, index, key::kFormatExtensions,
                       extensions, key::kFormatMacType, macType)
      .handOut(reply);
}

class CFormatEntryServer final : public Stub<IFormatEntry> {
 public:
  /// Entries have no lock, and many clients share them, so they are used under their manager's.
  explicit CFormatEntryServer(IFilterMgr* filters) {
    const auto link = queryInterface<IManagerLink>(filters);
    lock_ = link ? link->callLock() : std::make_shared<std::recursive_mutex>();
  }

 private:
  HRESULT handle(IFormatEntry* entry, int32_t code, IPack* request, IPack** reply, IMessageSink**) override {
    const std::scoped_lock guard(*lock_);
    if (code == message::kFormatInfo) {
      const auto language = packs::get<uint8_t>(request, key::kLanguage);
      return language ? describeEntry(entry, *language, reply) : E_FAIL;
    }
    if (code != message::kSetActive) return fail(AccessError::kBadArgument);
    const auto active = packs::get<bool>(request, key::kFormatActive);
    return active ? entry->SetActive(*active) : E_FAIL;
  }

  CallLock lock_;
};

HRESULT serveEntry(IFilterMgr* filters, IPack* request, IMessageSink** stub) {
  const auto index = packs::get<int32_t>(request, key::kEntryIndex);
  CInterfacePtr<IFormatEntry> entry;
  if (!index || FAILED(filters->GetFormatEntry(*index, entry.out()))) return E_FAIL;
  const auto server = makeObject<CFormatEntryServer>(filters);
  server->setBaseObject(entry);
  return server.handOut(stub);
}

}  // namespace

HRESULT CAssetStoreMgrServer::handle(IAssetStoreMgr* stores, int32_t code, IPack* request, IPack** reply,
                                     IMessageSink**) {
  int32_t number = 0;
  CLSID id;
  bool active = false;
  switch (code) {
    case message::kCountModules:
      if (FAILED(stores->GetModuleCount(&number))) return E_FAIL;
      return packs::record(key::kModuleCount, number).handOut(reply);
    case message::kGetModuleID:
      if (!packs::read(request, key::kModuleIndex, &number) || FAILED(stores->GetModuleClassID(number, &id))) break;
      return packs::record(key::kModule, id).handOut(reply);
    case message::kGetActive:
      if (!packs::read(request, key::kModule, &id) || FAILED(stores->IsModuleActive(id, &active))) break;
      return packs::record(key::kModuleActive, active).handOut(reply);
    case message::kSetActive:
      if (!packs::read(request, key::kModule, &id, key::kModuleActive, &active)) break;
      return stores->SetStoreActive(id, active);
    default:
      return fail(AccessError::kBadArgument);
  }
  return E_FAIL;
}

HRESULT CFilterMgrServer::handle(IFilterMgr* filters, int32_t code, IPack* request, IPack** reply,
                                 IMessageSink** newSink) {
  switch (code) {
    case message::kBuildTable:
      return filters->BuildFormatTable();
    case message::kSaveTable:
      return filters->SaveFormatTable();
    case message::kUpdateTable:
      return filters->UpdateFormatTable();
    case message::kCountFormats: {
      int32_t count = 0;
      return SUCCEEDED(filters->GetFormatCount(&count)) ? packs::record(key::kFormatCount, count).handOut(reply)
                                                        : E_FAIL;
    }
    case message::kGetFormat:
      return serveEntry(filters, request, newSink);
    case message::kMoveFormat: {
      int32_t from = 0;
      int32_t to = 0;
      return packs::read(request, key::kFrom, &from, key::kTo, &to) ? filters->MoveFormatEntry(from, to) : E_FAIL;
    }
    default:
      return fail(AccessError::kBadArgument);
  }
}
