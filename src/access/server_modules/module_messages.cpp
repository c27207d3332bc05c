// What clients say to a single module, and its answers.
#include <algorithm>
#include <optional>

#include "access/access_error.h"
#include "access/server_modules/module_services.h"
#include "access/server_modules/server_plug_ins.h"
#include "base/language/language.h"
#include "base/text/system_string.h"

namespace {

/// Nothing when the module fails to tell its name.
std::optional<bool> hasName(const tServerModuleDesc& entry, const CXString& name) {
  if (name.equals(entry.classID.toString(), kCompareIgnoreCase)) return true;
  char16_t* text = nullptr;
  if (FAILED(entry.module->getName(oiuGetModuleDefaultLanguage(), &text))) return std::nullopt;
  return text && name.equals(UStringPtr(text).get(), kCompareIgnoreCase);
}

}  // namespace

CInterfacePtr<IServerPlugInModule> CServerPlugIns::findModule(const CXString& name) const {
  for (const tServerModuleDesc& entry : modules_) {
    const auto matches = hasName(entry, name);
    if (!matches) return nullptr;
    if (*matches) return entry.module;
  }
  fail(AccessError::kNoSuchModule, name);
  return nullptr;
}

bool CServerPlugIns::sendTextMessage(IDatabase* catalog, IUserInfo* user, const CXString& moduleName,
                                     const CXString& message, const CXString& parameter, CXString* result) const {
  const auto module = findModule(moduleName).as<ICatalogTransaction>();
  char16_t* answer = nullptr;
  if (!module || FAILED(module->processMessage(makeObject<CCatalogInfo>(catalog), makeObject<CClientInfo>(user),
                                               message.data(), parameter.data(), &answer))) {
    return false;
  }
  if (answer) *result = UStringPtr(answer).get();
  return true;
}

bool CServerPlugIns::sendDataMessage(IUserInfo* user, const CXString& moduleName, ByteSpan data,
                                     std::vector<uint8_t>* result) const {
  result->clear();
  const auto module = findModule(moduleName).as<IServerPlugInModule2>();
  void* answer = nullptr;
  int32_t size = 0;
  if (!module || FAILED(module->processData(makeObject<CClientInfo>(user), data.data(),
                                            static_cast<int32_t>(data.size()), &answer, &size))) {
    return false;
  }
  if (!answer) return true;
  const auto* bytes = static_cast<const uint8_t*>(answer);
  result->assign(bytes, bytes + std::max(size, 0));
  module->freeData(answer, size);
  return true;
}

bool CServerPlugIns::hasPendingWork() const {
  const ErrorSilencer quiet;
  // Each is asked, since a module may use the question to do some of its work.
  return std::ranges::count_if(modules_, [](const tServerModuleDesc& entry) {
           const auto module = entry.module.as<IServerPlugInModule2>();
           bool pending = false;
           return module && SUCCEEDED(module->hasPendingWork(&pending)) && pending;
         }) > 0;
}
