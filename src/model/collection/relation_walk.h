// Follows one relation through the links of records, depth first and without recursion, so that chains of any length
// and cycles are safe. It only gathers: the collection receives the result in one step. One thread uses an object.
#pragma once

#include <unordered_set>

#include "model/collection/field_reader.h"
#include "model/collection/record_filter_state.h"

class RelationWalk {
 public:
  /// `progress` may be null.
  RelationWalk(CMultiCatalogCollection* target, const GUID& relation, IProgress* progress)
      : target_(target), relation_(relation), progress_(progress) {}

  /// Learns by what links name the target's catalogs. Links into any other catalog are not followed.
  bool identifyCatalogs();
  /// These records will be neither found nor walked through.
  void exclude(std::span<const tRecordRec> records) { seen_.insert(records.begin(), records.end()); }
  /// A cancel is a failure.
  bool follow(CMultiCatalogCollection* source, std::span<const tRecordRec> records, bool towardsMasters,
              RecordFilterRules::Levels levels);
  /// In the order in which they were reached.
  std::vector<tRecordRec> found() const;

 private:
  struct CatalogImage {
    int32_t catalogID;
    std::vector<uint8_t> bytes;
  };

  struct Link {
    /// Nothing for a record that was given, and is no part of the target.
    std::optional<tRecordRec> from;
    tRecordRec to;
  };

  /// Puts the links of the records on the stack, so that the first comes off first.
  bool pushLinks(FieldReader& reader, bool inTarget, std::span<const tRecordRec> records);
  std::optional<int32_t> catalogAt(ByteSpan location, int32_t ownCatalogID) const;

  CMultiCatalogCollection* target_;
  GUID relation_;
  IProgress* progress_;
  std::vector<CatalogImage> catalogs_;
  std::vector<Link> stack_;
  std::vector<tRecordRec> reached_;
  std::unordered_set<tRecordRec> seen_;
  std::unordered_set<tRecordRec> passed_;  ///< Not of the last level.
};
