// Lets the clients of a server that look for the same category, and do not know of one, share it.
#pragma once

#include "platform/com/unknown.h"

class CXString;

/// Offered by the collections of a served catalog. Within one process a lock will do.
struct ISharedCategories : IUnknown {
  static constexpr IID kIID = "853BA00B-1D95-4632-9056-D07BF7514BB0"_guid;

  /// The category of that name below the parent. It is made, and `*created` set, if the user sees none in the catalog.
  virtual HRESULT findOrCreateCategory(int32_t parentID, const CXString& name, int32_t* id, bool* created) = 0;
  /// The category of that folder, wherever it lies. A new one comes below the parent.
  virtual HRESULT findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                             int32_t* id, bool* created) = 0;
};
