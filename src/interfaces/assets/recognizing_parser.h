// For assets inside a file that have no name or number of their own which outlasts a change of the file.
#pragma once

#include <span>
#include <vector>

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_ref.h"
#include "platform/com/interface_ptr.h"

/// Answered by a parser that knows its assets again by what they show.
struct IRecognizingParser : IUnknown {
  static constexpr IID kIID = "D2A9E6B3-41F7-4C58-8E0B-95C3F17A6D24"_guid;

  static constexpr int32_t kNone = -1;

  /// `former` are the references of records, which know their assets as these have read them, and may lead nowhere by
  /// now; some may be null. `matches` receives the index of the former one for each asset of the parser, in their
  /// order. Each former one has at most one. Comes before the first asset.
  virtual HRESULT Recognize(std::span<const CInterfacePtr<IAssetRef>> former, std::vector<int32_t>* matches) = 0;
};
