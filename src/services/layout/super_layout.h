// One list of fields across several catalogs. Each master field gathers the catalogs' fields that stand for it, and is
// known by the UID of the first of them.
//
// Safe to call from any thread: look-ups answer copies, and no catalog is called while the layout is locked. A look-up
// that finds nothing reports no error.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/common_fields.h"

struct ICatalog;

/// One catalog's field.
struct tSuperFieldEntry {
  GUID fieldUID;
  int32_t shortID = -1;
  int32_t catalogID = -1;
  int32_t indexKind = 0;  ///< A set of `index_bits`.
};

/// A master field, described as in the catalog that brought it.
struct tLayoutFieldEntry_onlyForNew {
  CXString name;
  tTypedString type;
  int32_t valueInterpretation = 0;
  int32_t callerValue = 0;
  /// Only while the field is a placeholder: where to ask for it again.
  CInterfacePtr<ITableLayout> layout;
  /// Never empty.
  std::vector<tSuperFieldEntry> entries;

  const GUID& uid() const { return entries.front().fieldUID; }
  std::optional<tSuperFieldEntry> entryOf(int32_t catalogID) const;
};

class CSuperLayout {
 public:
  using MasterField = tLayoutFieldEntry_onlyForNew;
  /// Brings an entry and its master field's name up to date.
  using Refresh = std::function<bool(tSuperFieldEntry& entry, CXString& name)>;

  static constexpr GUID m_fidCategories = record_field_uid::kCategories;
  /// Stands for a field that its catalog has announced but cannot name yet.
  static constexpr GUID kPlaceholderUID = "0CDBC380-A587-4901-A94A-1A21703DCE35"_guid;

  /// The categories come first, as a field of their own.
  bool appendAllFields(ICatalog* catalog, int32_t catalogID);
  /// A field that the catalog lacks is skipped if the master field exists. `shortID` may be null.
  bool appendOneField(const GUID& masterUID, const GUID& fieldUID, ITableLayout* layout, int32_t catalogID,
                      int32_t callerValue = 0, int32_t* shortID = nullptr);

  /// What a catalog has done to its fields. A field that is not listed is no failure.
  bool addField(int32_t catalogID, int32_t shortID, ITableLayout* layout);
  bool updateField(int32_t catalogID, int32_t shortID, const Refresh& refresh);
  /// `refresh`, which may be empty, gets the entry that a master field is known by from now on.
  bool removeField(int32_t catalogID, int32_t shortID, const Refresh& refresh);
  /// A placeholder that still cannot be named stays.
  void tryToUpdateInvalidMasterEntries(int32_t catalogID, int32_t shortID);

  void removeAllFields(int32_t catalogID);
  void m_fields_RemoveAll();
  /// Merges one master field into another.
  bool moveMasterFieldEntry(const GUID& from, const GUID& to);

  int32_t countMasterFields() const;
  std::vector<MasterField> getMasterFields() const;
  /// `index`, which may be null, receives -1 when there is none.
  std::optional<MasterField> getMasterFieldEntry(const GUID& masterUID, int32_t* index = nullptr) const;
  std::optional<MasterField> getIndMasterFieldEntry(int32_t index) const;
  std::optional<tSuperFieldEntry> getIndFieldEntryByCatalogID(int32_t index, int32_t catalogID) const;
  std::optional<tSuperFieldEntry> getFieldEntry(const GUID& masterUID, int32_t catalogID) const;
  std::optional<GUID> getFidByCatalogID(const GUID& masterUID, int32_t catalogID) const;
  /// Whatever its case.
  bool hasFieldEntry(const CXString& name) const;
  bool hasFieldEntry(const GUID& fieldUID, int32_t catalogID) const;

 private:
  struct Place {
    int32_t master;
    int32_t entry;
  };

  /// `field` has one entry, which joins the master field if that exists.
  void merge(const GUID& masterUID, MasterField field);

  // These three need the lock.
  int32_t indexOf(const GUID& masterUID) const;
  bool holds(int32_t index) const;
  std::optional<Place> findField(int32_t catalogID, int32_t shortID) const;

  mutable std::mutex lock_;
  std::vector<MasterField> fields_;
};
