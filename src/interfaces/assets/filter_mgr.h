// The filter manager, which holds the format table of an asset handling set and runs its filters. It serves one call
// at a time; a filter may call back into it on the same thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAssetAccess;
struct IAssetInformation;
struct IOptions;
struct IPlugInModule;

/// Passes queries for other interfaces on to its host. Its modules hold it, so its owner calls Shutdown.
inline constexpr CLSID CLSID_FilterMgr = "EF7F7AD0-5EC6-11D2-8F1F-0000C0E166DC"_guid;
inline constexpr CLSID CLSID_FilterMgrClient = "D90E53E1-6725-11D5-A0D1-0080AD783050"_guid;
inline constexpr CLSID CLSID_FilterMgrServer = "A61EBAF1-6721-11D5-A0D1-0080AD783050"_guid;

/// As width and height of an asset object: the picture with all its pixels, in its own colour space where the filter
/// has that. Other filters take it as 0, which leaves the size to them.
inline constexpr int32_t kEveryPixel = -1;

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

struct IFormatEntry2 : IUnknown {
  static constexpr IID kIID = "4F49E699-C897-4CD6-BBBB-7A82FC672516"_guid;

  /// The user's choice, also while the filter is missing.
  virtual HRESULT GetActiveFlag(bool* active) = 0;
  virtual HRESULT HasFilter(bool* present) = 0;
};

struct IFormatEntry3 : IUnknown {
  static constexpr IID kIID = "5636CD92-B4B3-4199-8653-A80B30D55117"_guid;

  /// Language 0 sets the name under which the format is stored.
  virtual HRESULT SetFormatName(uint8_t language, const CXString& name) = 0;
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

struct IFilterMgr2 : IUnknown {
  static constexpr IID kIID = "21ED4EFC-E97D-493F-92BA-C5BE813638BB"_guid;

  /// As Initialize, but the table starts from the format list that the handling set has stored.
  virtual HRESULT Initialize2(IUnknown* host, IOptions* options) = 0;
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

struct IFilterMgr4 : IUnknown {
  static constexpr IID kIID = "D33127C4-FA31-42D7-98D5-0C0AE9DB26B4"_guid;

  /// The filters read `asset`. `source` is what it was converted from, and answers the interfaces that it lacks.
  virtual HRESULT GetAssetInformation2(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record) = 0;
};
