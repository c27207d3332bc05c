// One row of the format table: a format that a filter offers, or did when the table was stored. It asks its filter
// where it has one and keeps the answers. It has no lock of its own.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/com_object.h"

/// What tells a format from others, and outlasts its filter.
struct FormatDescription {
  CLSID module;
  CXString moduleName;
  CXString name;  ///< The same in every language.
  CXString extensions;
  CXString macType;
  bool active = true;
};

class CFormatEntry final : public ComObject<IFormatEntry, IFormatEntry2, IFormatEntry3> {
 public:
  /// `module` is null when it is not installed.
  CFormatEntry(IFilterMgr* owner, int32_t position, const FormatDescription& format, IPlugInModule* module,
               int32_t formatIndex);

  HRESULT GetFilterModule(IPlugInModule** module) override { return module_.handOut(module); }
  HRESULT GetPosition(int32_t* position) override;
  HRESULT SetPosition(int32_t position) override;
  HRESULT GetFormatName(uint8_t language, CXString* name) override;
  HRESULT GetModuleClassID(CLSID* module) override;
  HRESULT GetModuleName(uint8_t language, CXString* name) override;
  HRESULT GetExtensions(CXString* extensions) override;
  HRESULT GetMacType(CXString* type) override;
  HRESULT GetMacCreator(CXString* creator) override;
  HRESULT GetFormatIndex(int32_t* format) override;
  HRESULT SetFormatIndex(int32_t format) override;
  HRESULT IsActive(bool* active) override;
  HRESULT SetActive(bool active) override;
  HRESULT HasSetup() override;
  HRESULT Setup(bool* changed) override;
  HRESULT GetActiveFlag(bool* active) override;
  HRESULT HasFilter(bool* present) override;
  HRESULT SetFormatName(uint8_t language, const CXString& name) override;

  bool isUsable() const { return hasFilter() && format_.active; }
  const FormatDescription& format() const { return format_; }
  int32_t formatIndex() const { return formatIndex_; }
  IFilter* filter() const { return filter_; }

 private:
  bool hasFilter() const { return filter_ && formatIndex_ != kNoFormat; }
  HRESULT setUpFormat(bool* changed);

  const CInterfacePtr<IFilterMgr> owner_;
  const CInterfacePtr<IPlugInModule> module_;
  const CInterfacePtr<IFilter> filter_;
  FormatDescription format_;
  int32_t position_;
  int32_t formatIndex_;
  std::optional<uint8_t> moduleNameLanguage_ = 0;
  CXString localName_;
  std::optional<uint8_t> localNameLanguage_;
};
