#include "model/record/record_list.h"

#include <algorithm>
#include <utility>

void CRecordList::Catalog::dropRemoved() const {
  if (removed.empty()) return;
  std::erase_if(order, [this](int32_t recordID) { return removed.contains(recordID); });
  removed = {};
}

const CRecordList::Catalog* CRecordList::find(int32_t catalogID) const {
  const auto found = std::ranges::find(catalogs_, catalogID, &Catalog::id);
  return found == catalogs_.end() ? nullptr : &*found;
}

CRecordList::Catalog* CRecordList::find(int32_t catalogID) {
  return const_cast<Catalog*>(std::as_const(*this).find(catalogID));
}

bool CRecordList::getCatalogID(int32_t index, int32_t* catalogID) const {
  if (index < 0 || index >= countCatalogs()) return false;
  *catalogID = catalogs_[index].id;
  return true;
}

std::span<const int32_t> CRecordList::recordIDs(int32_t catalogID) const {
  const Catalog* catalog = find(catalogID);
  if (!catalog) return {};
  catalog->dropRemoved();
  return catalog->order;
}

bool CRecordList::getRecordID(int32_t catalogID, int32_t index, int32_t* recordID) const {
  if (catalogs_.empty()) return false;
  const auto ids = recordIDs(catalogID);
  *recordID = index >= 0 && index < std::ssize(ids) ? ids[index] : kNoRecord;
  return true;
}

bool CRecordList::containsRecord(int32_t catalogID, int32_t recordID) const {
  const Catalog* catalog = find(catalogID);
  return catalog && catalog->members.contains(recordID);
}

bool CRecordList::addRecord(int32_t catalogID, int32_t recordID) {
  Catalog* catalog = find(catalogID);
  if (!catalog) {
    catalog = &catalogs_.emplace_back();
    catalog->id = catalogID;
  }
  if (!catalog->members.insert(recordID).second) return true;
  if (catalog->removed.contains(recordID)) catalog->dropRemoved();
  catalog->order.push_back(recordID);
  return true;
}

bool CRecordList::removeRecord(int32_t catalogID, int32_t recordID) {
  Catalog* catalog = find(catalogID);
  if (catalog && catalog->members.erase(recordID) > 0) catalog->removed.insert(recordID);
  return true;
}

bool CRecordList::removeCatalog(int32_t catalogID) {
  std::erase_if(catalogs_, [catalogID](const Catalog& catalog) { return catalog.id == catalogID; });
  return true;
}
