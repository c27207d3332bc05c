// A row of a server's format table. Its filter is the one installed on this machine. One thread uses it at a time.
#pragma once

#include "access/assets/filters/format_entry.h"
#include "base/language/language.h"
#include "interfaces/network/target.h"

class CFormatEntryClient final : public ComObject<IFormatEntry> {
 public:
  CFormatEntryClient(ITarget* target, IFilterMgr* owner) : target_(target), owner_(owner) {}

  HRESULT GetFormatName(uint8_t language, CXString* name) override { return get(format_.name, name, language); }
  HRESULT GetModuleName(uint8_t language, CXString* name) override { return get(format_.moduleName, name, language); }
  HRESULT GetPosition(int32_t* position) override { return get(position_, position); }
  HRESULT GetModuleClassID(CLSID* module) override { return get(format_.module, module); }
  HRESULT GetExtensions(CXString* extensions) override { return get(format_.extensions, extensions); }
  HRESULT GetMacType(CXString* type) override { return get(format_.macType, type); }
  HRESULT GetFormatIndex(int32_t* format) override { return get(formatIndex_, format); }
  HRESULT IsActive(bool* active) override { return get(format_.active, active); }
  HRESULT SetActive(bool active) override;
  HRESULT GetFilterModule(IPlugInModule** module) override;
  HRESULT HasSetup() override;
  HRESULT Setup(bool* changed) override;

  // Only the server can do these.
  HRESULT SetPosition(int32_t) override { return E_FAIL; }
  HRESULT SetFormatIndex(int32_t) override { return E_FAIL; }
  HRESULT GetMacCreator(CXString*) override { return E_FAIL; }

 private:
  template <class T>
  HRESULT get(const T& member, T* result, uint8_t language = uiuGetModuleDefaultLanguage()) {
    if (!load(language)) return E_FAIL;
    *result = member;
    return S_OK;
  }
  bool load(uint8_t language);
  bool makeModule();

  const CInterfacePtr<ITarget> target_;
  const CInterfacePtr<IFilterMgr> owner_;
  std::optional<uint8_t> loadedLanguage_;
  FormatDescription format_;
  int32_t position_ = 0;
  int32_t formatIndex_ = kNoFormat;
  CInterfacePtr<IPlugInModule> module_;
};
