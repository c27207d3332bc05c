// What a server hands its modules: their options, and who works on which catalog. Safe to call from any thread.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/server_module.h"
#include "platform/com/com_object.h"

/// Each option is a preference that is named by its GUID. The integers that are used most are kept for all modules, and
/// forgotten when another such object is made.
class CServerOptions final : public ComObject<IOptions> {
 public:
  CServerOptions();

  HRESULT getOptionIntegerValue(const GUID& option, int32_t* value) override;
  HRESULT getOptionStringValue(const GUID& option, char16_t** value) override;
  HRESULT getOptionBinaryValueSize(const GUID& option, uint32_t* size) override;
  HRESULT getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT setOptionIntegerValue(const GUID& option, int32_t value) override;
  HRESULT setOptionStringValue(const GUID& option, const char16_t* value) override;
  HRESULT setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) override;
  HRESULT optionHasValue(const GUID& option, bool* present) override;
};

class CCatalogInfo final : public ComObject<ICatalogInfo> {
 public:
  explicit CCatalogInfo(IDatabase* database) : database_(database) {}

  HRESULT getCatalogName(char16_t** name) override;
  HRESULT getConnectDataSize(int32_t* size) override;
  HRESULT getConnectData(void* buffer, int32_t size) override;

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override;
  /// Once this has succeeded, `connectData_` never changes.
  bool loadConnectData();

  const CInterfacePtr<IDatabase> database_;
  std::mutex lock_;
  std::optional<std::vector<uint8_t>> connectData_;
};

class CClientInfo final : public ComObject<IClientInfo> {
 public:
  /// Without a user every question fails.
  explicit CClientInfo(IUserInfo* user) : user_(user) {}

  HRESULT getUserName(char16_t** name) override { return handOutText(&IUserInfo::getUserName, name); }
  HRESULT getHostName(char16_t** name) override { return handOutText(&IUserInfo::getServerName, name); }
  HRESULT isAdministrator(bool* administrator) override;

 private:
  HRESULT forwardQuery(const IID& iid, void** object) override;
  HRESULT handOutText(HRESULT (IUserInfo::*getter)(CXString*), char16_t** text) const;

  const CInterfacePtr<IUserInfo> user_;
};
