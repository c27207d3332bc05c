// What a client asks before it moves, deletes or catalogs a file: a record that the user may not see can show it as
// well.
#pragma once

#include <cstdint>
#include <vector>

#include "interfaces/values/pack.h"
#include "platform/com/unknown.h"

/// Offered by the proxy of a served catalog.
struct IHiddenAssets : IUnknown {
  static constexpr IID kIID = "C3A5E7B1-64D0-4F29-8B13-5D7E90A2F6C4"_guid;

  /// Answers the places in the list of those assets that hidden records show. Each is a record of what a catalog knows
  /// its file by, under the IDs of the fields: the asset's number, and others where the catalog has these fields.
  virtual HRESULT findHidden(IPack* assets, std::vector<int32_t>* hidden) = 0;
  /// Whether a record that the user does not see, be it his own, has read this very file. What lies inside an asset has
  /// the number of that one's record under the ID of the master assets. What its disk knows a file by, under the ID of
  /// the reference, also finds one that has been moved, renamed or changed. When a photo was taken, or how a document
  /// was begun, under the ID of the creation date, finds one that was saved anew.
  virtual HRESULT hasHiddenRecord(IPack* asset, bool* hidden) = 0;
};
