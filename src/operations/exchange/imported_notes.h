// Gives imported records what a list can't hold: notes of what their files say. By these, an update knows which texts
// somebody has cleared or written in the catalog that the list comes from.
#pragma once

#include <vector>

#include "cataloging/run/asset_notes.h"

class ImportSource;

class ImportedNotes {
 public:
  explicit ImportedNotes(ImportSource& source);

  /// For a record that has been saved. Only that of a picture gets some, if its file is here and has not changed since
  /// it was read. Others know at least the exact state of their files again.
  void take(IAssetTag* record);

 private:
  /// Those that have no value since nobody has ever filled them, or none that the list tells.
  std::vector<GUID> unknownFields(IAssetInformation* record) const;

  ImportSource& source_;
  cataloging::AssetNotes notes_;
  std::vector<GUID> fields_;
};
