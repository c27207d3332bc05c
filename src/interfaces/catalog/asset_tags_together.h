// Reads many records of an asset tag collection in one access, which offers this beside IAssetTagCollection.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/com/interface_ptr.h"

struct IAssetTag;
struct IIDList;

struct IAssetTagsTogether : IUnknown {
  static constexpr IID kIID = "22B9AC89-01EE-40A1-9726-97A44778FC0B"_guid;

  /// Ends early, without an error, at a record that only `getAssetTagByID` can read or explain. In a served catalog
  /// that is the first.
  virtual HRESULT getAssetTagsByID(std::span<const int32_t> ids, IIDList* fields,
                                   std::vector<CInterfacePtr<IAssetTag>>* tags) = 0;
};
