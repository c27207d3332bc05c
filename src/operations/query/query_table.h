// A table as a query sees it: the fields that can be searched, and the look-ups that their values need.
#pragma once

#include <map>
#include <span>

#include "interfaces/database/field_properties.h"
#include "operations/query/query_values.h"

struct CategoryRename;
struct IDatabase;
struct IRecord;
struct SearchedTogether;

struct tFieldDesc {
  GUID uid;
  int32_t id = 0;
  tTypedString type;
  int32_t indexKind = 0;
  int32_t interpretation = 0;
  std::map<uint8_t, CXString> names{};  ///< By language, as far as they have been needed.
};

/// How a query names a field: by its name, its UID, or "{UID}:name".
struct FieldToken {
  static FieldToken parse(const CXString& token);

  std::optional<GUID> uid;
  CXString name;
};

class QueryTable {
 public:
  QueryTable(IDatabase* database, const CXString& name, const CParserLanguages& languages)
      : database_(database), name_(name), languages_(languages) {}

  bool load();
  const CXString& name() const { return name_; }

  /// By number, UID or name; null, with no error, when there is none. "{UID}:name" means the field with that UID, or in
  /// a table without it, the one with that name.
  const tFieldDesc* findField(const CXString& token);
  /// Whether `findField` passes over a field that can't be searched.
  bool hasUnindexedField(const CXString& token) const;

  /// Names the field also when that is renamed. Nothing when the token does already, or nobody can rename the field.
  static std::optional<CXString> lastingToken(const tFieldDesc& field, const CXString& token);
  /// The value that means the entry of a list, which the text names, also when it is renamed, or removed from the list.
  std::optional<CXString> numberOfEntry(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const;

  /// For any field but the categories and the thumbnail.
  std::optional<ConditionValue> parseValue(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const;
  bool addSimilarity(IQuery* query, Combination combination, QueryOperator op, const CXString& text) const;

  /// By a path of names from the top of the tree. ":name" is the path of a category at the top.
  std::optional<int32_t> findCategory(const CXString& path) const;
  /// Equal to the text, or containing it.
  bool hasCategoryNamed(QueryOperator op, const CXString& text) const;
  /// The path that leads through the category now. Nothing when it needs no change.
  std::optional<CXString> renamedPath(const CXString& path, const CategoryRename& rename) const;

 private:
  using Fields = std::vector<tFieldDesc>;

  const tFieldDesc* findByName(Fields& fields, const CXString& name) const;
  const CXString& nameOf(tFieldDesc& field, uint8_t language) const;
  std::optional<int32_t> findEntry(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const;
  std::optional<int32_t> fieldID(const CXString& table, const GUID& field) const;
  /// Regardless of case and accents; those with exactly this text come first.
  std::vector<CInterfacePtr<IRecord>> findByText(const CXString& table, const GUID& field, const CXString& text,
                                                 std::span<const int32_t> wanted,
                                                 QueryOperator op = QueryOperator::kEqual) const;

  IDatabase* const database_;
  const CXString name_;
  const CParserLanguages& languages_;
  CInterfacePtr<IFieldProperties> properties_;
  Fields fields_;
  mutable Fields unindexed_;  ///< Only their names change.
  int32_t meanField_ = 0;
  int32_t deviationField_ = 0;
};

/// The path that `QueryTable::findCategory` takes, of the names from the top of the tree.
CXString joinCategoryPath(std::span<const CXString> names);

/// Notes the name or path of a category that a condition is about, unless one of the databases has such a category.
void noteUnknownCategory(SearchedTogether& together, const CParserLanguages& languages, QueryOperator op,
                         const CXString& name);
/// The same for the entry of a list that a condition compares the field with.
void noteUnknownEntry(SearchedTogether& together, const CParserLanguages& languages, const CXString& table,
                      const CXString& fieldToken, QueryOperator op, const CXString& text, int32_t parseFlags);
