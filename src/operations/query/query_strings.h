// Turns the text of a query into a query object for one catalog. docs/queries.md describes the language.
#pragma once

#include <vector>

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "interfaces/catalog/super_collection_types.h"

struct CAppEnv;
struct IAssetTagSuperCollection;
struct ICatalog;
struct ICategories;
struct IDatabase;

namespace parse_flag {

/// What a category condition includes when it has no options of its own.
inline constexpr int32_t kCategoriesAbove = 0x2;
inline constexpr int32_t kCategoriesBelow = 0x4;
inline constexpr int32_t kRelatedCategories = 0x8;

/// With either of the first two, alone in their group, an unknown field gives the query that finds nothing.
inline constexpr int32_t kUnknownFieldFindsNothing = 0x10000;
inline constexpr int32_t kUnknownFieldTolerated = 0x20000;
inline constexpr int32_t kUnknownFieldGroup = 0x70000;

/// A value that a string list lacks is no error, and equals no record's.
inline constexpr int32_t kUnknownEntryTolerated = 0x80000;
/// The values of string lists are texts, never numbers of entries.
inline constexpr int32_t kEntriesByText = 0x100000;

/// A record without a value passes "is not" and "does not contain" wherever they stand, not only behind an "and".
inline constexpr int32_t kEmptyValuesDiffer = 0x200000;

/// "Is" finds nothing in a category whose path leads nowhere. "Is not" stays an error, or it would find everything.
inline constexpr int32_t kUnknownPathTolerated = 0x400000;

}  // namespace parse_flag

/// The databases that are searched for one text. What only some of them have, a field or the path of a category, counts
/// as empty in the others.
struct SearchedTogether {
  std::vector<CInterfacePtr<IDatabase>> databases;
  bool hasGaps = false;  ///< Set when something was lacking.
  /// The name that a condition gives, and none of them has. It may have been another one when the text was written.
  CXString unknownName{};
};

/// An empty text finds nothing.
bool quFromString(const CXString& text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                  IQuery** query, SearchedTogether* together = nullptr);

/// Appends a query for each catalog. A field that none of them has gives queries that find nothing.
bool quQueryListFromString(const CXString& text, uint8_t language, IAssetTagSuperCollection* collection,
                           bool categories, int32_t flags, CListOf<tQueryRec>* queries);

/// Has nothing to do: whoever needs the text of a query keeps it.
inline bool quToString() { return true; }

/// False for a text in the tabbed form.
bool quIsComplexQuery(const CXString& text);
/// From the tabbed form to the free one.
bool quConvertToComplexQuery(CXString* text);

/// The plainer reader for the filters of users' permissions: the tabbed form, in words only.
bool duCreateIQueryFromRecordQueryString(CAppEnv* env, ICatalog* catalog, ICategories* categories, const CXString& text,
                                         IQuery** query);
bool duCreateIQueryFromCategoryQueryString(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                           const CXString& text, IQuery** query);
