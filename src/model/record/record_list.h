// Record IDs grouped by catalog, each once and in the order of their addition. A plain value that takes no lock and
// reports no errors.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_set>
#include <vector>

class CRecordList {
 public:
  static constexpr int32_t kNoRecord = -1;

  /// A catalog whose last record was removed still counts.
  int32_t countCatalogs() const { return static_cast<int32_t>(catalogs_.size()); }
  int32_t countRecords(int32_t catalogID) const { return static_cast<int32_t>(recordIDs(catalogID).size()); }
  bool getCatalogID(int32_t index, int32_t* catalogID) const;
  /// Gives `kNoRecord` where there is none, and fails only for a list without catalogs.
  bool getRecordID(int32_t catalogID, int32_t index, int32_t* recordID) const;
  /// Good until the next change.
  std::span<const int32_t> recordIDs(int32_t catalogID) const;
  bool containsRecord(int32_t catalogID, int32_t recordID) const;

  bool addRecord(int32_t catalogID, int32_t recordID);
  bool removeRecord(int32_t catalogID, int32_t recordID);
  bool removeCatalog(int32_t catalogID);
  void removeAll() { catalogs_.clear(); }

 private:
  struct Catalog {
    int32_t id = 0;
    std::unordered_set<int32_t> members;
    // Removed IDs leave `order` in one pass when it is next needed, so that many removals stay linear.
    mutable std::vector<int32_t> order;
    mutable std::unordered_set<int32_t> removed;

    void dropRemoved() const;
  };

  const Catalog* find(int32_t catalogID) const;
  Catalog* find(int32_t catalogID);

  std::vector<Catalog> catalogs_;
};
