// The registry as a module sees it while it registers its classes. Safe to call from any thread.
#pragma once

#include <span>
#include <string_view>

#include "platform/com/unknown.h"

/// Asset stores and asset processors, which lie in the folder "AssetStores".
inline constexpr GUID CATID_AssetStore = "{AAFF0180-4647-11D2-8F00-0000C0E166DC}"_guid;
/// Format filters, which lie in the folder "Filters".
inline constexpr GUID CATID_Filter = "{0C512990-5EC8-11D2-8F1F-0000C0E166DC}"_guid;

/// Has no id: `com_getComponentRegistryInterface` hands out the only object, which is never destroyed.
struct IComponentRegistry : IUnknown {
  /// Accepts only the 38-character form, in either case.
  virtual bool StringToGUID(std::string_view text, GUID* id) = 0;
  virtual std::string GUIDToString(const GUID& id) = 0;

  virtual HRESULT Register(std::string_view modulePath, const CLSID& id, const char* progID, const char* displayName,
                           std::span<const GUID> categories) = 0;
  virtual HRESULT Unregister(const CLSID& id, const char* progID) = 0;

  /// Fills as much of `ids` as there are classes, in the order of their registration.
  virtual HRESULT GetComponentsOfCategory(const GUID& category, std::span<CLSID> ids, uint32_t* returned,
                                          uint32_t* total) = 0;
};
