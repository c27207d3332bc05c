// Lets those who need the same new category at once share it, be it a folder's or one with a name alone.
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
  /// For whoever has looked for a category below the parent in vain, under `lockNewCategories`. Another computer may
  /// have made it meanwhile; otherwise it is made, and `*created` set.
  virtual HRESULT findOrCreateKid(int32_t parentID, const CXString& name, int32_t* id, bool* created) = 0;
};
