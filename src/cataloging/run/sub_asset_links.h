// The links between the record of a container and the records of the assets inside it.
#pragma once

#include <functional>
#include <set>

#include "cataloging/run/asset_helpers.h"

namespace cataloging {

/// The records of assets inside a container, and those assets' names.
struct NewLinks : std::vector<std::pair<int32_t, CXString>> {};

/// The records that the assets inside a container have had until now, as its parser has recognized them.
struct KnownContents {
  /// Whether there was a parser.
  bool areListed = false;
  /// For each asset, in the parser's order; 0 for one that has none.
  std::vector<int32_t> records;
  std::set<int32_t> all;
};

/// Saves `record` once, unless the links are there already or its catalog lacks the field.
bool addContainmentLinks(CAppEnv* env, IAssetTag* record, const GUID& field, const NewLinks& links);
/// Saves `record` unless the link is there already, or its catalog lacks the field.
bool addContainmentLink(CAppEnv* env, IAssetTag* record, const GUID& field, IAssetTag* other, IAssetAccess* otherAsset);
/// Of the asset in which the one with this stored reference lies; nothing when it lies in none.
std::optional<std::vector<uint8_t>> containerReference(std::span<const uint8_t> reference);
/// The reference of what lies inside a file, in another file. The former one may lie in an archive, at that depth.
std::optional<std::vector<uint8_t>> referenceInFile(std::span<const uint8_t> reference, std::span<const uint8_t> file,
                                                    int32_t formerDepth = 0);
/// The highest level in the record's asset reference.
std::optional<int32_t> referenceDepth(IAssetTag* record);

/// Walks down from a record. Links that lead in a circle, to a deleted record or to one that doesn't name
/// its container are passed over.
class SubAssetLinks {
 public:
  using Fetch = std::function<CInterfacePtr<IAssetTag>(int32_t recordID)>;

  SubAssetLinks(CAppEnv* env, Fetch fetch) : env_(env), fetch_(std::move(fetch)) {}

  std::set<int32_t> recordsBelow(IAssetTag* record) const;
  /// The same, but for any that have been deleted meanwhile.
  std::vector<CInterfacePtr<IAssetTag>> fetchBelow(IAssetTag* record) const;
  /// Of what lies in the same container, and that one.
  std::set<int32_t> recordsBeside(IAssetTag* record) const;
  /// The records of what lay inside the record's asset, and isn't among what does now.
  std::vector<CInterfacePtr<IAssetTag>> recordsOfGone(IAssetTag* record, const NewLinks& present) const;
  /// Gives the records below the record its new reference in place of the old one, which had that depth.
  bool updateXRefFields(IAssetTag* record, int32_t oldDepth) const;
  /// For a record whose asset no longer lies inside the assets of its masters.
  bool detachFromMasters(IAssetTag* record) const;
  /// Removes the links to `gone` from the record and from those below it.
  bool unlink(IAssetTag* record, const std::set<int32_t>& gone) const;

 private:
  CInterfacePtr<IAssetTag> find(int32_t recordID) const;
  bool removeLinks(IAssetTag* record, const GUID& field, const std::set<int32_t>& ids) const;

  CAppEnv* const env_;
  const Fetch fetch_;
};

}  // namespace cataloging
