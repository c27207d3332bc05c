// The filter manager, which holds the format table of an asset handling set and runs its filters. It serves one call
// at a time; a filter may call back into it on the same thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAssetAccess;
struct IAssetInformation;
struct IOptions;
struct IPlugInModule;

/// One row of the format table.
struct IFormatEntry : IUnknown {
  static constexpr IID kIID = "59C10FD0-6DAA-11D2-8F32-0000C0E166DC"_guid;

  virtual HRESULT GetFilterModule(IPlugInModule** module) = 0;
  virtual HRESULT GetPosition(int32_t* position) = 0;
  virtual HRESULT SetPosition(int32_t position) = 0;
  virtual HRESULT GetFormatName(uint8_t language, CXString* name) = 0;
  virtual HRESULT GetModuleClassID(CLSID* module) = 0;
  virtual HRESULT GetModuleName(uint8_t language, CXString* name) = 0;
  virtual HRESULT GetExtensions(CXString* extensions) = 0;
  virtual HRESULT GetMacType(CXString* type) = 0;
  virtual HRESULT GetMacCreator(CXString* creator) = 0;
  /// kNoFormat when no present filter offers the format.
  virtual HRESULT GetFormatIndex(int32_t* format) = 0;
  virtual HRESULT SetFormatIndex(int32_t format) = 0;
  /// Whether the entry has a filter and is switched on.
  virtual HRESULT IsActive(bool* active) = 0;
  virtual HRESULT SetActive(bool active) = 0;
  virtual HRESULT HasSetup() = 0;
  virtual HRESULT Setup(bool* changed) = 0;
};

struct IFilterMgr : IUnknown {
  static constexpr IID kIID = "0B842370-5EC6-11D2-8F1F-0000C0E166DC"_guid;

  virtual HRESULT Initialize(IUnknown* host, IOptions* options) = 0;
  virtual HRESULT GetModuleCount(int32_t* count) = 0;
  virtual HRESULT GetModuleClassID(int32_t index, CLSID* id) = 0;
  virtual HRESULT GetModule(const CLSID& id, IPlugInModule** module) = 0;
  virtual HRESULT BuildFormatTable() = 0;
  virtual HRESULT SaveFormatTable() = 0;
  virtual HRESULT UpdateFormatTable() = 0;
  virtual HRESULT GetModuleName(const CLSID& id, uint8_t language, CXString* name) = 0;
  virtual HRESULT GetFormatCount(int32_t* count) = 0;
  virtual HRESULT GetFormatEntry(int32_t index, IFormatEntry** entry) = 0;
  virtual HRESULT MoveFormatEntry(int32_t from, int32_t to) = 0;
  /// Runs the filter of every active format, and then the filter of last resort.
  virtual HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) = 0;
  /// From the first filter that makes it. `cache` may be null; it serves the next call for the same asset.
  virtual HRESULT GetAssetObject(IAssetAccess* asset, const IID& iid, int32_t width, int32_t height, void** object,
                                 IAssetAccess** cache) = 0;
  virtual HRESULT Shutdown() = 0;
  virtual HRESULT SetupGenericFilter() = 0;
  virtual HRESULT WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) = 0;
};

/// The walks without the filter of last resort.
struct IFilterMgr3 : IUnknown {
  static constexpr IID kIID = "C97FCD17-95C5-4540-964F-5CCF1871881F"_guid;

  virtual HRESULT GetAssetInformationNoGeneric(IAssetAccess* asset, IAssetInformation* record) = 0;
  virtual HRESULT GetAssetObjectNoGeneric(IAssetAccess* asset, const IID& iid, int32_t width, int32_t height,
                                          void** object, IAssetAccess** cache) = 0;
  virtual HRESULT WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) = 0;
  virtual HRESULT RemoveFormatEntry(int32_t index) = 0;
};
