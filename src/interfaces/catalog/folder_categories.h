// Lets those who catalog the same new folder at once share its category.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;

/// Offered by a catalog's categories.
struct IFolderCategories : IUnknown {
  static constexpr IID kIID = "D3B7A1C4-6E08-4B5F-9A27-80F1C25E6D39"_guid;

  /// The category that stands for the folder by now, or else a new one below the parent.
  virtual HRESULT findOrCreateFolderCategory(int32_t parentID, const CXString& folder, const CXString& name,
                                             int32_t* id) = 0;
};
