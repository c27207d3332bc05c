// The entries of a string list: one of a catalog, or the read-only values of a module's field. Positions follow the
// display order of the field that the list was asked of. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <vector>

#include "model/fields/catalog_binding.h"

class CStringEnum;
struct IFieldSupport;

class CStringEnumList final : public CObjectHeap {
 public:
  CStringEnumList() : CObjectHeap("StringEnumList") {}

  bool initialize(CPictaraSession* session, IFieldSupport* moduleFields, const GUID& moduleField);
  /// Without a layout the list belongs to no field, and has the table's own order.
  bool initialize(CPictaraSession* session, CCatalog* catalog, const GUID& field, ITableLayout* layout,
                  IStringListTable* table);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return binding_.getSession(session); }
  /// The same for all lists over one source.
  bool getID(int32_t* id) const;
  /// Empty for a module's values.
  bool getName(CXString* name) const;
  /// False for the list of another catalog, which may have one of the same name.
  bool isIn(ICatalog* catalog) const;
  bool countString(int32_t* count) const;

  bool getString(int32_t index, CStringEnum** entry);
  bool getString(int32_t index, uint8_t language, CStringEnum** entry);
  bool getStringByID(int32_t id, uint8_t language, CStringEnum** entry);

  /// Gives the entry that has the text already, if there is one: with two of one text, a search for either would miss
  /// the records of the other. The position is the table's, not the display order's.
  bool addString(const CXString& text, int32_t* id);
  bool addString(const CXString& text, int32_t position, int32_t* id);
  /// The index is that of `getString`. Records that hold the entry get `replacementID` in its place.
  bool removeString(int32_t index, int32_t replacementID);
  bool removeStringByID(int32_t id, int32_t replacementID);

 private:
  template <class Add>
  bool addOnce(const CXString& text, int32_t* id, Add add);
  std::optional<int32_t> idAt(const CatalogReferences& held, int32_t index, uint8_t language);
  void clearIDList();

  CatalogBinding binding_;
  GUID field_;
  std::mutex mutex_;
  /// The IDs in display order, by language. Guarded by the mutex.
  std::map<uint8_t, std::vector<int32_t>> orders_;
  uint64_t ordersRevision_ = 0;
};
