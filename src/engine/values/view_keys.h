// The index of who may view which record of a table. Its keys have the form "U:name:{id}" for a user and
// "R:name:{id}" for a role; old catalogs may also hold them as "U:{id}:name". Changes need write access.
#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "engine/storage/index_interfaces.h"
#include "interfaces/values/record.h"
#include "platform/com/interface_ptr.h"

class ViewKeys {
 public:
  /// The users and roles that a permission list names, as "U:{id}:name" and "R:{id}:name".
  using Viewers = std::vector<CXString>;

  ViewKeys(CInterfacePtr<IStringIndex> index, bool ofCategories) : index_(index), ofCategories_(ofCategories) {}

  static CXString viewKeyOf(const CXString& viewer);

  IStringIndex* index() const { return index_; }
  bool hasLegacyViewKeys();
  /// After the index was changed behind this object's back.
  void forgetLegacyState() { legacyKeys_ = LegacyKeys::kUnknown; }

  /// From the record's own permission list; nothing when that cannot be read.
  std::optional<Viewers> viewersOf(IRecord* record) const;
  /// Tries every key, and fails if any of them did.
  bool updateViewKeys(const Viewers& before, const Viewers& after, int32_t recordID);
  bool addViewKeys(IRecord* record, int32_t recordID);

 private:
  enum class LegacyKeys { kUnknown, kPresent, kAbsent };

  const CInterfacePtr<IStringIndex> index_;
  const bool ofCategories_;
  std::atomic<LegacyKeys> legacyKeys_ = LegacyKeys::kUnknown;
};
