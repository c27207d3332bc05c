// Gives imported records what a list can't hold: notes of what their files say. By these, an update knows which texts
// somebody has cleared or written in the catalog that the list comes from.
#pragma once

#include <vector>

#include "cataloging/run/asset_notes.h"

class ImportSource;
namespace cataloging {
class KnownState;
}

class ImportedNotes {
 public:
  explicit ImportedNotes(ImportSource& source);

  /// For a record that has been saved. Only that of a picture gets some, if its file is here and has not changed since
  /// it was read. Others know at least the exact state of their files again. What the list lacks, the next update
  /// reads.
  void take(IAssetTag* record);

 private:
  /// Those that have no value since nobody has ever filled them, or none that the list tells.
  std::vector<GUID> unknownFields(IAssetInformation* record) const;

  bool isListed(const GUID& field) const;
  bool isCurrent(const cataloging::KnownState& known, IAssetAccess* asset) const;

  ImportSource& source_;
  cataloging::AssetNotes notes_;
  std::vector<GUID> fields_;
  bool isPart_ = false;  ///< The list has no columns for some of what files tell.
};
