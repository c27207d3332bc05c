#include "access/assets/remote/manager_stubs.h"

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

class CFormatEntryServer final : public remote::Stub<CFormatEntryServer, IFormatEntry> {
 public:
  /// Entries have no lock, and many clients share them, so they are used under their manager's.
  explicit CFormatEntryServer(IFilterMgr* filters) {
    const auto link = queryInterface<IManagerLink>(filters);
    lock_ = link ? link->callLock() : std::make_shared<std::recursive_mutex>();
  }

 private:
  std::span<const Message> messages() const override {
    static constexpr Message kMessages[] = {
        {message::kFormatInfo, &CFormatEntryServer::describe, Takes::kPack},
        {message::kSetActive, &CFormatEntryServer::setActive, Takes::kPack, Right::kAdministrator},
    };
    return kMessages;
  }
  AccessError unknownMessage() const override { return AccessError::kBadArgument; }

  HRESULT describe(const Request& request) {
    const std::scoped_lock guard(*lock_);
    const auto language = packs::get<uint8_t>(request.pack, key::kLanguage);
    return language ? describeEntry(request.object, *language, request.reply) : E_FAIL;
  }

  HRESULT setActive(const Request& request) {
    const std::scoped_lock guard(*lock_);
    const auto active = packs::get<bool>(request.pack, key::kFormatActive);
    return active ? request.object->SetActive(*active) : E_FAIL;
  }

  CallLock lock_;
};

}  // namespace

// ---- The module list

std::span<const CAssetStoreMgrServer::Message> CAssetStoreMgrServer::messages() const {
  static constexpr Message kMessages[] = {
      {message::kCountModules, &CAssetStoreMgrServer::countModules},
      {message::kGetModuleID, &CAssetStoreMgrServer::getModuleID, Takes::kPack},
      {message::kGetActive, &CAssetStoreMgrServer::getActive, Takes::kPack},
      {message::kSetActive, &CAssetStoreMgrServer::setActive, Takes::kPack, Right::kAdministrator},
  };
  return kMessages;
}

HRESULT CAssetStoreMgrServer::countModules(const Request& request) {
  int32_t count = 0;
  if (FAILED(request.object->GetModuleCount(&count))) return E_FAIL;
  return packs::record(key::kModuleCount, count).handOut(request.reply);
}

HRESULT CAssetStoreMgrServer::getModuleID(const Request& request) {
  const auto index = request.number(key::kModuleIndex, 0);
  CLSID id;
  if (!index || FAILED(request.object->GetModuleClassID(*index, &id))) return E_FAIL;
  return packs::record(key::kModule, id).handOut(request.reply);
}

HRESULT CAssetStoreMgrServer::getActive(const Request& request) {
  const auto id = packs::get<CLSID>(request.pack, key::kModule);
  bool active = false;
  if (!id || FAILED(request.object->IsModuleActive(*id, &active))) return E_FAIL;
  return packs::record(key::kModuleActive, active).handOut(request.reply);
}

HRESULT CAssetStoreMgrServer::setActive(const Request& request) {
  CLSID id;
  bool active = false;
  if (!packs::read(request.pack, key::kModule, &id, key::kModuleActive, &active)) return E_FAIL;
  return request.object->SetStoreActive(id, active);
}

// ---- The format table

std::span<const CFilterMgrServer::Message> CFilterMgrServer::messages() const {
  static constexpr Message kMessages[] = {
      {message::kBuildTable, &CFilterMgrServer::buildTable, Takes::kNothing, Right::kAdministrator},
      {message::kSaveTable, &CFilterMgrServer::saveTable, Takes::kNothing, Right::kAdministrator},
      {message::kUpdateTable, &CFilterMgrServer::updateTable, Takes::kNothing, Right::kAdministrator},
      {message::kCountFormats, &CFilterMgrServer::countFormats},
      {message::kGetFormat, &CFilterMgrServer::openFormat, Takes::kPack},
      {message::kMoveFormat, &CFilterMgrServer::moveFormat, Takes::kPack, Right::kAdministrator},
  };
  return kMessages;
}

HRESULT CFilterMgrServer::buildTable(const Request& request) { return request.object->BuildFormatTable(); }
HRESULT CFilterMgrServer::saveTable(const Request& request) { return request.object->SaveFormatTable(); }
HRESULT CFilterMgrServer::updateTable(const Request& request) { return request.object->UpdateFormatTable(); }

HRESULT CFilterMgrServer::countFormats(const Request& request) {
  int32_t count = 0;
  if (FAILED(request.object->GetFormatCount(&count))) return E_FAIL;
  return packs::record(key::kFormatCount, count).handOut(request.reply);
}

HRESULT CFilterMgrServer::openFormat(const Request& request) {
  const auto index = request.number(key::kEntryIndex, 0);
  CInterfacePtr<IFormatEntry> entry;
  if (!index || FAILED(request.object->GetFormatEntry(*index, entry.out()))) return E_FAIL;
  const auto stub = makeObject<CFormatEntryServer>(request.object);
  stub->setBaseObject(entry);
  return stub.handOut(request.newSink);
}

HRESULT CFilterMgrServer::moveFormat(const Request& request) {
  const auto from = request.number(key::kFrom, 0);
  const auto to = request.number(key::kTo, 0);
  return from && to ? request.object->MoveFormatEntry(*from, *to) : E_FAIL;
}
