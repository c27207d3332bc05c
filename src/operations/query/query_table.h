// A table as a query sees it: the fields that can be searched, and the look-ups that their values need.
#pragma once

#include <map>

#include "interfaces/database/field_properties.h"
#include "operations/query/query_values.h"

struct IDatabase;
struct IRecord;

struct tFieldDesc {
  GUID uid;
  int32_t id = 0;
  tTypedString type;
  int32_t indexKind = 0;
  int32_t interpretation = 0;
  std::map<uint8_t, CXString> names{};  ///< By language, as far as they have been needed.
};

class QueryTable {
 public:
  QueryTable(IDatabase* database, const CXString& name, const CParserLanguages& languages)
      : database_(database), name_(name), languages_(languages) {}

  bool load();
  const CXString& name() const { return name_; }

  /// By number, UID or name; null, with no error, when there is none.
  const tFieldDesc* findField(const CXString& token);

  /// For any field but the categories and the thumbnail.
  std::optional<ConditionValue> parseValue(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const;
  bool addSimilarity(IQuery* query, Combination combination, QueryOperator op, const CXString& text) const;

  /// By a path of names from the top of the tree.
  std::optional<int32_t> findCategory(const CXString& path) const;

 private:
  const tFieldDesc* findByName(const CXString& name);
  const CXString& nameOf(tFieldDesc& field, uint8_t language) const;
  std::optional<int32_t> findEntry(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const;
  std::optional<int32_t> fieldID(const CXString& table, const GUID& field) const;
  /// Regardless of case and accents; those with exactly this text come first.
  std::vector<CInterfacePtr<IRecord>> findByText(const CXString& table, const GUID& field, const CXString& text,
                                                 std::span<const int32_t> wanted) const;

  IDatabase* const database_;
  const CXString name_;
  const CParserLanguages& languages_;
  CInterfacePtr<IFieldProperties> properties_;
  std::vector<tFieldDesc> fields_;
  int32_t meanField_ = 0;
  int32_t deviationField_ = 0;
};
