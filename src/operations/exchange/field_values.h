// The field values of one record or one category, as the texts of an export file. It borrows what it is given.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "base/time/time_text.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/fields/built_in_fields.h"

struct IAssetInformation;
struct ICategories;

enum class TextResult {
  kSet,
  kUnreadable,  ///< The whole text must be a value of the field's type.
  kRefused,     ///< By the record or the category.
};

class FieldValues {
 public:
  FieldValues(ITableLayout* layout, IAssetInformation* record) : layout_(layout), record_(record) {}
  FieldValues(ITableLayout* layout, ICategories* categories, int32_t category)
      : layout_(layout), categories_(categories), category_(category) {}

  /// Empty for no value, and nothing when it cannot be read.
  std::optional<CXString> formatFieldValue(const GUID& field, BaseType type) const;

  /// A list field takes an entry from each line. One that the list lacks is added to it. An empty text sets nothing,
  /// nor does a rating of 0.
  TextResult setFromText(const GUID& field, BaseType type, const CXString& text,
                         ValueInterpretation interpretation = ValueInterpretation::kNone,
                         const DateConventions& dates = DateConventions::user()) const;

  /// Of a data field.
  static std::optional<std::vector<uint8_t>> bytesFromText(const CXString& text);

 private:
  /// Calls the record's method or its twin for categories.
  template <class RecordMethod, class CategoryMethod, class... Arguments>
  bool call(RecordMethod ofRecord, CategoryMethod ofCategories, const GUID& field, Arguments&&... arguments) const;

  std::optional<std::vector<int32_t>> entriesOf(const GUID& field) const;
  std::optional<CXString> formatEntries(const GUID& field) const;
  std::optional<CXString> formatBytes(const GUID& field) const;
  bool setEntries(const GUID& field, const CXString& typed, ValueInterpretation interpretation) const;

  ITableLayout* layout_;
  IAssetInformation* record_ = nullptr;
  ICategories* categories_ = nullptr;
  int32_t category_ = 0;
};
