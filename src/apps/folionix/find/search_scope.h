// What a find can ask about: the indexed fields of one table, over all catalogs of a collection. The list of fields is
// that of the moment at which the object was made. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/layout_table.h"
#include "operations/query/comparisons.h"
#include "services/heap/ref.h"

class CApplicationPreferences;
class CMultiCatalogCollection;

namespace finding {

struct Field {
  bool isCategories() const { return uid == record_field_uid::kCategories; }
  /// The comparisons that it offers.
  ComparisonList comparisons() const;

  GUID uid;
  CXString name;
  BaseType type = BaseType::kString;
  ValueInterpretation interpretation = ValueInterpretation::kNone;
  int32_t indexKind = 0;
  /// What a query text calls it: its name, or "{UID}:name" where other fields have that name too.
  CXString token{};
};

struct Member {
  int32_t catalogID = 0;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ICategories> categories;
};

/// What two thumbnails are compared by.
struct ThumbnailStatistics {
  int32_t mean = 0;
  int32_t deviation = 0;
};

std::vector<Member> membersOf(CMultiCatalogCollection* collection);

class SearchScope {
 public:
  SearchScope(CMultiCatalogCollection* collection, LayoutKind table);
  ~SearchScope();

  CMultiCatalogCollection* collection() const { return collection_.get(); }
  LayoutKind table() const { return table_; }
  /// Sorted by name.
  const std::vector<Field>& fields() const { return fields_; }
  /// The record's or the category's name, else the first field; null when there is none.
  const Field* defaultField() const;
  /// By UID or by name in any installed language, or by both: see FieldToken.
  const Field* findField(const CXString& token) const;

  /// The texts of a string-list field's entries in all catalogs, each once.
  std::vector<CXString> listEntries(const Field& field) const;
  /// The names of the formats that the filters know, sorted.
  std::vector<CXString> fileFormats() const;
  /// Of the first record of that name that has them.
  std::optional<ThumbnailStatistics> findReferenceRecord(const CXString& name) const;
  /// Null when they cannot be read.
  CRefPtr<CApplicationPreferences> preferences() const;
  MeasurementUnit unit() const;

 private:
  void addFieldsOf(ICatalog* catalog);
  void add(Field field);
  const Field* findField(const GUID& uid) const;

  const CRefPtr<CMultiCatalogCollection> collection_;
  const LayoutKind table_;
  std::vector<Field> fields_;
};

}  // namespace finding
