#include "access/assets/remote/format_entry_client.h"

#include "access/assets/remote/protocol.h"

using namespace assets;

bool CFormatEntryClient::load(uint8_t language) {
  if (loadedLanguage_ == language) return true;
  loadedLanguage_.reset();
  const Reply reply = ask(target_, message::kFormatInfo, packs::record(key::kLanguage, language));
  if (reply && packs::read(reply.pack, key::kFilterID, &format_.module, key::kFormatName, &format_.name,
                           key::kFilterName, &format_.moduleName, key::kFormatActive, &format_.active,
                           key::kEntryPosition, &position_, key::kFormatIndex, &formatIndex_, key::kFormatExtensions,
                           &format_.extensions, key::kFormatMacType, &format_.macType)) {
    loadedLanguage_ = language;
  }
  return loadedLanguage_.has_value();
}

bool CFormatEntryClient::makeModule() {
  return module_ ||
         (load(uiuGetModuleDefaultLanguage()) && SUCCEEDED(owner_->GetModule(format_.module, module_.out())));
}

HRESULT CFormatEntryClient::SetActive(bool active) {
  if (!ask(target_, message::kSetActive, packs::record(key::kFormatActive, active))) return E_FAIL;
  format_.active = active;
  return S_OK;
}

HRESULT CFormatEntryClient::GetFilterModule(IPlugInModule** module) {
  makeModule();
  return module_.handOut(module);
}

HRESULT CFormatEntryClient::HasSetup() {
  if (!makeModule()) return S_FALSE;
  const auto filter = formatIndex_ == kNoFormat ? nullptr : module_.as<IFilter>();
  return (filter ? filter->HasFormatSetup(formatIndex_) : module_->HasSetup()) == S_OK ? S_OK : S_FALSE;
}

HRESULT CFormatEntryClient::Setup(bool* changed) {
  *changed = false;
  if (!makeModule()) return E_FAIL;
  const auto filter = formatIndex_ == kNoFormat ? nullptr : module_.as<IFilter>();
  return toResult(SUCCEEDED(filter ? filter->FormatSetup(formatIndex_, changed) : module_->Setup(changed)));
}
