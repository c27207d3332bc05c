#include "operations/query/quick_search.h"

#include <algorithm>

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/engine/master_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/query/comparisons.h"
#include "operations/query/query_strings.h"

namespace {

/// Pasted texts hold tabs and line breaks, and the space bar of Japanese keyboards types the wide blank.
constexpr std::u16string_view kBlanks = u" \t\r\n\u00A0\u3000";

struct Word {
  std::u16string text;
  bool required = false;
  bool negated = false;
};

struct SearchedField {
  GUID uid;
  bool byParts;
};

CXString quoted(std::u16string_view text) {
  std::u16string token = u"\"";
  for (const char16_t unit : text) {
    if (unit == u'"' || unit == u'\\') token += u'\\';
    token += unit;
  }
  return token + u'"';
}

bool isBlank(char16_t unit) { return kBlanks.find(unit) != kBlanks.npos; }

Word takeWord(std::u16string_view& rest) {
  const auto skipSpaces = [&] { rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size())); };
  Word word;
  skipSpaces();
  word.required = rest.starts_with(u"&&");
  if (word.required || rest.starts_with(u"||")) rest.remove_prefix(2);
  skipSpaces();
  word.negated = rest.size() >= 2 && rest[0] == u'-' && !isBlank(rest[1]);
  if (word.negated) rest.remove_prefix(1);

  for (bool inPhrase = false; !rest.empty();) {
    const char16_t unit = rest.front();
    rest.remove_prefix(1);
    if (inPhrase ? unit == u'"' : isBlank(unit)) break;
    if (unit == u'"' && rest.find(u'"') != rest.npos) {
      inPhrase = true;
    } else {
      word.text += unit;
    }
  }
  return word;
}

/// The kinds of index that the field has in every catalog that knows it; 0 when none does.
int32_t commonIndexKind(IAssetTagSuperCollection* collection, const GUID& field) {
  if (field == record_field_uid::kCategories) return index_bits::kSuffixes;
  std::optional<int32_t> common;
  int32_t count = 0;
  collection->countCatalogs(&count);
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<ICatalog> catalog;
    int32_t catalogID = 0;
    collection->getIndCatalog(i, catalog.out(), &catalogID, nullptr, nullptr);
    const auto layout = layoutOf(catalog, LayoutKind::kRecords);
    bool present = false;
    int32_t kind = 0;
    if (!layout || FAILED(layout->hasField(field, &present)) || (present && FAILED(layout->getIndexKind(field, &kind))))
      return 0;
    if (present) common = kind & common.value_or(kind);
  }
  return common.value_or(0);
}

/// Whether the catalogs together can be searched for it. An entry of a list may be in none of them.
bool isUnderstood(const CXString& query, IAssetTagSuperCollection* collection) {
  CListOf<tQueryRec> queries;
  return quQueryListFromString(query, 0, collection, false, parse_flag::kUnknownEntryTolerated, &queries);
}

CXString comparisonFor(const Word& word, const SearchedField& field) {
  return CXString(field.uid.toString()) +
         (field.byParts ? (word.negated ? " !? " : " ? ") : (word.negated ? " != " : " == "));
}

/// To the parser a category with a colon is a path, and it refuses one that does not exist. Such a word, like "16:9",
/// is looked for in the names instead.
CXString conditionFor(const Word& word, const SearchedField& field, IAssetTagSuperCollection* collection) {
  const CXString value = ::quoted(word.text);
  if (field.uid != record_field_uid::kCategories || word.text.find(u':') == word.text.npos) {
    return comparisonFor(word, field) + value;
  }
  const CXString isIn = comparisonFor(word, {field.uid, /*byParts=*/false});
  const bool isPath = word.text.front() != u':' && isUnderstood(isIn + value, collection);
  return isPath ? isIn + value : isIn + u'(' + category_field_uid::kName.toString() + " ? " + value + u')';
}

CXString conditionsFor(const Word& word, std::span<const SearchedField> fields, IAssetTagSuperCollection* collection) {
  // A condition that comes first passes over the records without a value, which lack the word too. So it never does.
  CXString conditions = word.negated ? kRecordIDField.toString() + " *" : std::string();
  for (const SearchedField& field : fields) {
    const CXString condition = conditionFor(word, field, collection);
    // No number or date is "beach".
    if (!field.byParts && !isUnderstood(condition, collection)) continue;
    if (!conditions.isEmpty()) conditions += word.negated ? " && " : " || ";
    conditions += condition;
  }
  return conditions.isEmpty() ? kRecordIDField.toString() + " !*" : conditions;
}

}  // namespace

bool quConvertQuickSearchForFieldList(const CXString& typed, std::span<const GUID> wanted,
                                      IAssetTagSuperCollection* collection, CXString* query) {
  const ErrorSilencer quiet;
  *query = CXString();
  std::vector<SearchedField> fields;
  for (const GUID& field : wanted) {
    const int32_t kind = commonIndexKind(collection, field);
    const bool byParts = kind & (index_bits::kSuffixes | index_bits::kWords);
    if (byParts || (kind & index_bits::kWholeValue)) fields.push_back({field, byParts});
  }
  for (std::u16string_view rest = typed.view(); !rest.empty() && !fields.empty();) {
    const Word word = takeWord(rest);
    if (word.text.empty()) continue;
    if (!query->isEmpty()) *query += word.required ? " && " : " || ";
    *query += CXString("(") + conditionsFor(word, fields, collection) + u')';
  }
  return !query->isEmpty();
}

bool quConvertQuickSearch(const CXString& typed, CPictaraSession* session, IAssetTagSuperCollection* collection,
                          CXString* query) {
  const ErrorSilencer quiet;
  return quConvertQuickSearchForFieldList(typed, quickSearchFieldsOf(session), collection, query);
}

bool quConvertToComplexQuery(CXString* text) {
  CXString converted;
  for (std::u16string_view rest = text->view(); !rest.empty();) {
    const size_t end = std::min(rest.find_first_of(u"\t\r\n"), rest.size());
    if (end > 0 && !converted.isEmpty()) converted += u' ';
    if (end > 0) converted += quoted(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  *text = converted;
  return true;
}
