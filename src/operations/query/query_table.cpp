/*
 * Ties the words of a query condition to one table of one database. load() sorts the table's
 * fields into searchable and unindexed ones, findField() picks one by GUID or name, and
 * parseValue() turns the text beside it into a typed value; load() has to run before these can
 * find a field. Category paths and records are looked up through fieldID() and findByText(), which
 * ask the database directly and need no load(). Failed readings are reported through fail(), with
 * an ErrorSilencer where a miss is an ordinary answer. The functions at the end repeat such
 * lookups over several databases, to note a name that none of them has.
 */
#include "operations/query/query_table.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/memory/blocks.h"
#include "base/resources/module_resources.h"
#include "base/text/case_folding.h"
#include "base/text/number_text.h"
#include "base/time/date_only.h"
#include "base/time/time_text.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/id_list.h"
#include "interfaces/values/record.h"
#include "operations/operations_error.h"
#include "operations/query/category_rename.h"
#include "operations/query/query_strings.h"

using namespace record_field_uid;

namespace {

// Numbers that a query may hold in place of words: 19 as a field token means the categories, 15
// and 16 as a value mean true and false.
constexpr int32_t kCategoriesNumber = 19;
constexpr int32_t kTrueNumber = 15;
constexpr int32_t kFalseNumber = 16;
constexpr auto kDateOnly = static_cast<int32_t>(ValueInterpretation::kDateOnly);
constexpr int32_t kTimeOnly = 6;
constexpr auto kResolution = static_cast<int32_t>(ValueInterpretation::kResolution);
constexpr int32_t kMeanRange = 10;
constexpr int32_t kDeviationRange = 30;
// 32 hexadecimal digits, 4 hyphens and 2 braces.
constexpr size_t kGuidLength = 38;
constexpr size_t npos = std::u16string_view::npos;

// Reports the error and gives the empty result in one expression, since std::nullopt_t converts to
// whichever optional the caller returns.
std::nullopt_t refuse(ErrorCode code, const CXString& text) {
  fail(code, text);
  return std::nullopt;
}

std::optional<ConditionValue> parseBoolean(const CXString& text, const CParserLanguages& languages) {
  constexpr QueryWord kWords[] = {kWordTrue, kWordFalse};
  const auto number = asInteger(text);
  // Text that is no number leaves the optional empty, which equals neither constant, so it goes on
  // to the words. So does a number such as 1.
  const auto word = number == kTrueNumber    ? kWordTrue
                    : number == kFalseNumber ? kWordFalse
                                             : languages.findWord(text, kWords);
  if (!word) return refuse(DataError::kBadBoolean, text);
  return ConditionValue::of<uint8_t>(pack_type::kBool, word == kWordTrue);
}

/// "05-01-24" is a recent date to who types it, but stored rows have the year first, however short it is.
bool parseDateOnly(const CXString& text, bool isStored, uint32_t* date) {
  constexpr int32_t kFirstLongYear = 100;
  const bool isPortable = uiuUniversalStrToDateOnly(text, date);
  // Years 0 to 99 are the doubtful ones. "2024-01-05" is settled by its year, while a reading with
  // year 5 counts only if the text is stored or begins with "00".
  const int32_t year = isPortable ? uiuGetDateOnlyYear(*date) : 0;
  const bool startsWithYear = isStored || year < 0 || year >= kFirstLongYear || text.startsWith("00");
  // The order decides: a doubtful text goes to oiuStrToDateOnly first, and only if that refuses it
  // does the portable reading suffice.
  return (isPortable && startsWithYear) || oiuStrToDateOnly(text, date) || isPortable;
}

// Dates and times without the other half are kept in integer fields, so the interpretation decides
// how the text is read. All results are packed as 32 bits without a sign.
std::optional<ConditionValue> parseInteger(const CXString& text, int32_t interpretation, bool isStored) {
  if (interpretation == kDateOnly || interpretation == kTimeOnly) {
    uint32_t value = 0;
    const bool read =
        interpretation == kDateOnly ? parseDateOnly(text, isStored, &value) : oiuStrToTimeOnly(text, &value);
    return read ? std::optional(ConditionValue::of(pack_type::kLong, value)) : refuse(DataError::kBadDate, text);
  }
  // Sizes above 2 GB are stored without a sign.
  const auto number = text::readInteger(text.toUtf8());
  // Accepts -2147483648 to 4294967295. The cast below keeps the bits, so -1 and 4294967295 give
  // the same value.
  const bool fits = number && (std::in_range<int32_t>(*number) || std::in_range<uint32_t>(*number));
  if (!fits) return refuse(DataError::kQuerySyntax, text);
  return ConditionValue::of(pack_type::kLong, static_cast<uint32_t>(*number));
}

std::optional<ConditionValue> parseReal(const CXString& text, int32_t interpretation) {
  using enum text::NumberRest;
  // Only a resolution may have a unit behind its number.
  const auto number = text::readDecimal(text.toUtf8(), interpretation == kResolution ? kUnit : kNothing);
  if (!number) return refuse(DataError::kQuerySyntax, text);
  return ConditionValue::of(pack_type::kDouble, *number);
}

std::optional<ConditionValue> parseData(const GUID& field, const CXString& text) {
  const std::string digits = text.toUtf8();
  // These two fields are compared with the GUID of a relation; other data fields take their bytes
  // as hexadecimal digits.
  if (field == kRelatedSubAssets || field == kRelatedMasterAssets) {
    const auto relation = GUID::parse(digits);
    if (!relation) return refuse(DataError::kQuerySyntax, text);
    return ConditionValue::of(pack_type::kGuid, *relation);
  }
  // Two digits make one byte, so "0A1F" gives two.
  std::vector<uint8_t> bytes(digits.size() / 2);
  if (!ummHex2Bin(digits.c_str(), bytes.data(), static_cast<int32_t>(bytes.size())))
    return refuse(DataError::kQuerySyntax, text);
  return ConditionValue{pack_type::kByte, std::move(bytes)};
}

/// A doubled colon belongs to a name.
std::vector<CXString> splitCategoryPath(std::u16string_view path) {
  if (path.starts_with(u':') && !path.starts_with(u"::")) path.remove_prefix(1);
  // Starting with one name keeps names.back() valid. An empty path therefore gives a single empty
  // name, not an empty list.
  std::vector<CXString> names(1);
  for (size_t i = 0; i < path.size(); ++i) {
    // Only a single colon separates: ":A:B::C" gives "A" and "B:C".
    if (path[i] == u':' && !path.substr(i).starts_with(u"::")) {
      names.emplace_back();
      continue;
    }
    names.back() += path[i];
    // A colon that gets here is the first of a pair, so its twin is skipped.
    i += path[i] == u':';
  }
  return names;
}

// A missing field, a missing value and a failed call all give an empty result. It equals no
// number, not even 0, so comparisons with it are simply false.
std::optional<int32_t> longOf(IRecord* record, std::optional<int32_t> field) {
  bool present = false;
  int32_t value = 0;
  if (!field || FAILED(record->hasValue(*field, &present)) || !present || FAILED(record->getLong(*field, &value)))
    return std::nullopt;
  return value;
}

}  // namespace

// Call it once, before findField(), hasUnindexedField() or addSimilarity(). It appends to the
// lists, and findField() hands out pointers into one of them, so nothing may be added later. After
// a false the lists may be partly filled.
bool QueryTable::load() {
  CInterfacePtr<ITable> table;
  int32_t count = 0;
  if (FAILED(database_->getTable(name_, table.out())) || FAILED(table->getFieldCount(&count))) return false;
  properties_ = table.as<IFieldProperties>();
  const auto descriptions = table.as<IFieldProperties2>();
  if (!properties_ || !descriptions) return false;

  std::optional<int32_t> thumbnailField;
  for (int32_t i = 0; i < count; ++i) {
    FieldDescription field;
    if (FAILED(descriptions->getFieldDescriptionAt(i, 0, &field))) return false;
    // Noted ahead of the index check, because the thumbnail is searched through the mean and the
    // deviation and needs no index of its own.
    if (field.guid == kThumbnail) thumbnailField = field.id;
    if (field.indexKind == 0) {
      // Kept so that a field that exists without an index can be told from one that the table
      // lacks.
      unindexed_.push_back({field.guid, field.id});
      continue;
    }
    // These two are not offered as fields; addSimilarity() uses their numbers for a condition on
    // the thumbnail.
    if (field.guid == kThumbnailMean || field.guid == kThumbnailStddev) {
      (field.guid == kThumbnailMean ? meanField_ : deviationField_) = field.id;
      continue;
    }
    fields_.push_back({field.guid, field.id, field.type, field.indexKind,
                       packs::find<int32_t>(field.properties, field_property::kValueInterpretation).value_or(0)});
  }
  if (thumbnailField && meanField_ && deviationField_) {
    fields_.push_back({kThumbnail, *thumbnailField, {BaseType::kPicture}, index_bits::kWholeValue});
  }
  // The table describes neither of these two. Their pseudo numbers are how nameOf() and
  // lastingToken() recognise them.
  fields_.push_back({kCategories, pseudo_field::kCategories, {}, index_bits::kWholeValue | index_bits::kSuffixes});
  fields_.push_back({kRecordIDField, pseudo_field::kRecordID, {BaseType::kInteger}, index_bits::kSuffixes});
  return true;
}

// Splits "{GUID}:Name" into both parts. "{GUID}" alone has an empty name, and a token without a
// valid GUID in front is a name as a whole.
FieldToken FieldToken::parse(const CXString& token) {
  const std::u16string_view text = token.view();
  // The length is checked first, or the access to the closing brace could lie beyond the end.
  const bool hasBraces = text.size() >= kGuidLength && text[0] == u'{' && text[kGuidLength - 1] == u'}';
  const auto uid = hasBraces ? GUID::parse(CXString(text.substr(0, kGuidLength)).toUtf8()) : std::nullopt;
  if (!uid) return {std::nullopt, token};
  const size_t colon = text.find(u':', kGuidLength);
  return {uid, colon == npos ? CXString() : CXString(text.substr(colon + 1))};
}

const tFieldDesc* QueryTable::findField(const CXString& token) {
  FieldToken wanted = FieldToken::parse(token);
  // The number wins over names, so a field called "19" can't be reached by that name alone.
  if (asInteger(token) == kCategoriesNumber) wanted = {kCategories, {}};
  if (wanted.uid) {
    const auto found = std::ranges::find(fields_, *wanted.uid, &tFieldDesc::uid);
    if (found != fields_.end()) return &*found;
    // Stops here instead of trying the name, which might belong to a different field that does
    // have an index.
    if (std::ranges::count(unindexed_, *wanted.uid, &tFieldDesc::uid) > 0) return nullptr;
  }
  // Reached with a GUID only if this table doesn't know it. The name behind it then gets its
  // chance, which lets a query from another catalog find the field of the same name.
  return findByName(fields_, wanted.name);
}

// findField() gives null both for an unindexed field and for an unknown one; this tells them
// apart.
bool QueryTable::hasUnindexedField(const CXString& token) const {
  const FieldToken wanted = FieldToken::parse(token);
  return (wanted.uid && std::ranges::count(unindexed_, *wanted.uid, &tFieldDesc::uid) > 0) ||
         findByName(unindexed_, wanted.name);
}

const tFieldDesc* QueryTable::findByName(Fields& fields, const CXString& name) const {
  // Fields without a name in some language have an empty one in nameOf(), and an empty token would
  // match the first of them.
  if (name.isEmpty()) return nullptr;
  // Languages form the outer loop, so a match in an earlier language beats any match in a later
  // one, whatever the order of the fields.
  for (const uint8_t language : languages_.withNeutral()) {
    for (tFieldDesc& field : fields) {
      if (nameOf(field, language).equals(name, kCompareIgnoreCase)) return &field;
    }
  }
  return nullptr;
}

const CXString& QueryTable::nameOf(tFieldDesc& field, uint8_t language) const {
  // The entry is created before the lookup, so a name that doesn't exist is remembered too, as an
  // empty text, and isn't asked for again.
  const auto [entry, isNew] = field.names.try_emplace(language);
  CXString& name = entry->second;
  if (!isNew) return name;

  const ErrorSilencer quiet;
  bool found = false;
  if (field.id == pseudo_field::kRecordID) {
    name = "ID";
  } else if (field.id == pseudo_field::kCategories) {
    // Without a language the name stays empty: the word exists only in translations.
    if (language) name = CXString::fromRsrc(GetModuleRsrcFile(), kWordCategories, language);
  } else if (FAILED(properties_->getExternalName(field.id, language, &name, &found)) || !found) {
    name = CXString();
  }
  return name;
}

// Puts the GUID before the token, so "Name" becomes "{GUID}:Name" and still finds the field after
// it has been renamed. An empty result means that the token stays as it is.
std::optional<CXString> QueryTable::lastingToken(const tFieldDesc& field, const CXString& token) {
  const bool isOwn = field.id != pseudo_field::kCategories && field.id != pseudo_field::kRecordID;
  if (!isOwn || field.uid == GUID_NULL || FieldToken::parse(token).uid) return std::nullopt;
  return CXString(field.uid.toString()) + u":" + token;
}

// Gives the prefix that makes a list value outlast a renaming: if "Red" is entry 12, the result is
// "12:", to stand before the name.
std::optional<CXString> QueryTable::numberOfEntry(const tFieldDesc& field, const CXString& text,
                                                  int32_t parseFlags) const {
  if (field.type.type != BaseType::kStringList || field.uid == GUID_NULL || (parseFlags & parse_flag::kEntriesByText))
    return std::nullopt;
  // With the tolerance left on, findEntry() could return a number that no entry has, and it would
  // be saved as if it were real.
  const auto id = findEntry(field, text, parseFlags & ~parse_flag::kUnknownEntryTolerated);
  // "12:Red" already carries its number and needs no other.
  if (!id || asInteger(text.view().substr(0, text.view().find(u':'))) == id) return std::nullopt;
  return CXString::fromNumber(*id) + u":";
}

std::optional<ConditionValue> QueryTable::parseValue(const tFieldDesc& field, const CXString& text,
                                                     int32_t parseFlags) const {
  switch (field.type.type) {
    case BaseType::kString:
      return ConditionValue::ofText(text);
    case BaseType::kBool:
      return parseBoolean(text, languages_);
    case BaseType::kInteger:
      // The flag for values given as texts also marks dates as stored, with the year in front.
      return parseInteger(text, field.interpretation, parseFlags & parse_flag::kEntriesByText);
    case BaseType::kReal:
      return parseReal(text, field.interpretation);
    case BaseType::kDate:
      return parseDateValue(text);
    case BaseType::kData:
      return parseData(field.uid, text);
    case BaseType::kInt64:
      if (!asInteger(text.trimmed())) return refuse(DataError::kQuerySyntax, text);
      return ConditionValue::of(pack_type::kInt64, parseInt64(text));
    case BaseType::kStringList: {
      const auto entry = findEntry(field, text, parseFlags);
      if (!entry) return refuse(DataError::kQuerySyntax, text);
      return ConditionValue::of(pack_type::kLong, *entry);
    }
    default:
      return refuse(DataError::kQuerySyntax, text);
  }
}

// Tries the whole text as a name, then the number before the colon, then the name behind it. For
// "12:Red" that is an entry called "12:Red", entry 12, and at last "Red".
std::optional<int32_t> QueryTable::findEntry(const tFieldDesc& field, const CXString& text, int32_t parseFlags) const {
  CInterfacePtr<IStringListTable> list;
  if (FAILED(database_->getStringListTable(field.type.stringListTable, list.out()))) return std::nullopt;

  const ErrorSilencer quiet;
  const auto exists = [&](std::optional<int32_t> id) {
    CXString entry;
    bool exact = false;
    return id && SUCCEEDED(list->getStringByID(*id, 0, &entry, &exact));
  };
  const auto byText = [&](const CXString& name) {
    // The exact spelling goes first in all languages, so that entries differing only in case stay
    // distinct.
    const auto exact = findEntryByText(list, name, languages_.withNeutral(), kCompareExact);
    return exact ? exact : findEntryByText(list, name, languages_.withNeutral(), kCompareIgnoreCase);
  };

  // Comes before the number, so an entry named "5" wins over entry number 5.
  if (const auto id = byText(text)) return id;
  if (!(parseFlags & parse_flag::kEntriesByText)) {
    const size_t colon = text.view().find(u':');
    const auto number = asInteger(text.view().substr(0, colon));
    // The number beats the name behind it, which may be outdated after a renaming.
    if (exists(number)) return number;
    const CXString name = colon == npos ? CXString() : CXString(text.view().substr(colon + 1));
    if (const auto id = name.isEmpty() ? std::nullopt : byText(name)) return id;
    // Records keep the number of an entry that has gone, and no other gets it. And a rating above 0 is one.
    if (number && (parseFlags & parse_flag::kUnknownEntryTolerated)) return number;
  }
  if (!(parseFlags & parse_flag::kUnknownEntryTolerated)) return std::nullopt;

  // Looks for a number that the list doesn't have, from the top down: 2147483647, or 2147483646 if
  // that one is taken.
  int32_t unused = INT32_MAX;
  while (exists(unused)) --unused;
  return unused;
}

bool QueryTable::addSimilarity(IQuery* query, Combination combination, QueryOperator op, const CXString& text) const {
  std::optional<int32_t> mean;
  std::optional<int32_t> deviation;
  // ":120:35" gives the mean 120 and the deviation 35 directly. The search starts at 1 to pass
  // over the leading colon.
  if (const size_t second = text.view().find(u':', 1); text.startsWith(":") && second != npos) {
    mean = asInteger(text.view().substr(1, second - 1));
    deviation = asInteger(text.view().substr(second + 1));
  }
  // If either half is no number, the whole text is taken as the name of a record, whose own two
  // values are used.
  if (!mean || !deviation) {
    const int32_t wanted[] = {meanField_, deviationField_};
    const auto records = findByText(table_name::kAssetRecords, kRecordName, text, wanted);
    mean = records.empty() ? std::nullopt : longOf(records.front(), meanField_);
    deviation = records.empty() ? std::nullopt : longOf(records.front(), deviationField_);
  }
  if (!mean || !deviation) return fail(DataError::kQueryItemNotFound);
  const CXString table = table_name::kAssetRecords;
  return SUCCEEDED(query->addPairedCondition(combination, meanField_, deviationField_, &table, op, *mean, *deviation,
                                             kMeanRange, kDeviationRange, 0));
}

// Goes down one level for each name. For ":Animals:Cats" it finds "Animals" with parent 0, then
// "Cats" whose parent is the record just found. A level without a match ends the search with an
// error.
std::optional<int32_t> QueryTable::findCategory(const CXString& path) const {
  const auto parentField = fieldID(table_name::kCategories, category_field_uid::kParentID);
  const auto nameField = fieldID(table_name::kCategories, category_field_uid::kName);
  if (!parentField || !nameField) return refuse(DataError::kQueryItemNotFound, path);
  // Top categories have 0 as their parent.
  int32_t current = 0;
  for (const CXString& name : splitCategoryPath(path.view())) {
    // The name is searched in the whole table, so categories from other branches come back too;
    // the parent's number is requested to sort them out.
    const auto namesakes = findByText(table_name::kCategories, category_field_uid::kName, name, {&*parentField, 1});
    const auto isChild = [&](IRecord* record) { return longOf(record, parentField) == current; };
    // Another one beside it may differ only in case or accents.
    auto child = std::ranges::find_if(namesakes, [&](IRecord* record) {
      CXString present;
      return isChild(record) && SUCCEEDED(record->getString(*nameField, &present)) && present == name;
    });
    // Without an exact spelling, the first child that the index took for the same name will do.
    if (child == namesakes.end()) child = std::ranges::find_if(namesakes, isChild);
    if (child == namesakes.end() || FAILED((*child)->getRecordID(&current)))
      return refuse(DataError::kQueryItemNotFound, path);
  }
  return current;
}

// Looks at all levels and ignores parents. A failed search also counts as no such category.
bool QueryTable::hasCategoryNamed(QueryOperator op, const CXString& text) const {
  return !findByText(table_name::kCategories, category_field_uid::kName, text, {}, op).empty();
}

CXString joinCategoryPath(std::span<const CXString> names) {
  // What lies between two colons would count as options.
  std::u16string path(names.size() == 1 && !names.front().contains(u":"), u':');
  // Writes the form that splitCategoryPath() reads: "A" alone becomes ":A", "A" and "B" become
  // "A:B", and the single name "A:B" becomes "A::B".
  for (const CXString& name : names) {
    // Compares addresses, not texts, so a later name equal to the first still gets its colon.
    if (&name != names.data()) path += u':';
    for (const char16_t unit : name.view()) path.append(unit == u':' ? 2 : 1, unit);
  }
  return path;
}

// Replaces the old path at the start and keeps what follows: when "A:B" becomes "A:C", "A:B:D"
// turns into "A:C:D". An empty result means that nothing has to change.
std::optional<CXString> QueryTable::renamedPath(const CXString& path, const CategoryRename& rename) const {
  const std::vector<CXString> names = splitCategoryPath(path.view());
  const auto isSame = [](const CXString& name, const CXString& old) { return text::compareStripUpper(name, old) == 0; };
  const auto [rest, end] = std::ranges::mismatch(names, rename.oldPath, isSame);
  // The old path must match to its end. With "A:B" renamed, neither "A" nor "A:X" is concerned.
  if (end != rename.oldPath.end()) return std::nullopt;
  // Another category may have nearly the same name.
  const auto present = findCategory(joinCategoryPath(std::span(names.begin(), rest)));
  // If the start of the path leads to a different category and isn't spelled exactly like the old
  // path, it means that other category and is left alone. If it leads nowhere, the renaming
  // applies.
  if (present && *present != rename.id && !std::equal(names.begin(), rest, rename.oldPath.begin())) {
    return std::nullopt;
  }
  std::vector<CXString> renamed = rename.newPath;
  renamed.insert(renamed.end(), rest, names.end());
  return renamed == names ? std::nullopt : std::optional(joinCategoryPath(renamed));
}

// Takes any table of the database, not just the one that load() has read.
std::optional<int32_t> QueryTable::fieldID(const CXString& tableName, const GUID& field) const {
  CInterfacePtr<ITable> table;
  database_->getTable(tableName, table.out());
  const auto descriptions = table.as<IFieldProperties2>();
  FieldDescription description;
  if (!descriptions || FAILED(descriptions->getFieldDescriptionByGUID(field, 0, &description))) return std::nullopt;
  return description.id;
}

std::vector<CInterfacePtr<IRecord>> QueryTable::findByText(const CXString& table, const GUID& field,
                                                           const CXString& text, std::span<const int32_t> wanted,
                                                           QueryOperator op) const {
  const auto id = fieldID(table, field);
  const auto query = newQuery(table);
  CInterfacePtr<IRecordBrowser> browser;
  int32_t count = 0;
  std::vector<int32_t> fields(wanted.begin(), wanted.end());
  // The searched field is always requested as well, since the sorting below reads it back.
  if (id) fields.push_back(*id);
  if (!id || !query || !ConditionValue::ofText(text).addTo(query, Combination::kOr, *id, op) ||
      FAILED(database_->createRecordBrowser(query, newIDList(fields), browser.out())) ||
      FAILED(browser->browseCount(&count))) {
    // Callers can't tell a failed search from one without matches.
    return {};
  }
  std::vector<CInterfacePtr<IRecord>> records;
  for (CInterfacePtr<IRecord> record; std::ssize(records) < count; records.push_back(record)) {
    // A failure midway ends the loop but keeps the records read so far.
    if (FAILED(records.empty() ? browser->browseFirst(record.out()) : browser->browseNext(record.out())) || !record)
      break;
  }
  // The index takes "Muller" for "Müller".
  std::ranges::stable_partition(records, [&](IRecord* record) {
    CXString stored;
    return SUCCEEDED(record->getString(*id, &stored)) && stored == text;
  });
  // Exact spellings now stand in front, in their former order, which is why addSimilarity() can
  // take the first record.
  return records;
}

// Sets the name only if no database has it, and leaves an earlier one in place otherwise.
void noteUnknownCategory(SearchedTogether& together, const CParserLanguages& languages, QueryOperator op,
                         const CXString& name) {
  using enum QueryOperator;
  const ErrorSilencer silence;
  // Only a whole value can be a path. For the other operators the text is looked for inside the
  // names.
  const bool isWhole = op == kEqual || op == kNotEqual;
  const auto has = [&](IDatabase* database) {
    // Needs no load(), because both lookups find their fields by themselves.
    const QueryTable categories(database, table_name::kCategories, languages);
    return categories.hasCategoryNamed(isWhole ? kEqual : kContains, name) ||
           (isWhole && categories.findCategory(name));
  };
  // Where "contains" finds nothing, everybody sees it.
  const bool mayMislead = isWhole || op == kDoesNotContain;
  if (mayMislead && !name.isEmpty() && std::ranges::none_of(together.databases, has)) together.unknownName = name;
}

void noteUnknownEntry(SearchedTogether& together, const CParserLanguages& languages, const CXString& table,
                      const CXString& fieldToken, QueryOperator op, const CXString& text, int32_t parseFlags) {
  const ErrorSilencer silence;
  const auto has = [&](IDatabase* database) {
    // Loaded anew for each database asked, since the same token may lead to another field, with
    // another list, in each.
    QueryTable searched(database, table, languages);
    const tFieldDesc* const field = searched.load() ? searched.findField(fieldToken) : nullptr;
    // Without tolerance an unknown entry fails here. With it, findEntry() would make up a number
    // and the name would seem known. A database without the field counts as lacking the value.
    return field && searched.parseValue(*field, text, parseFlags & ~parse_flag::kUnknownEntryTolerated);
  };
  const bool isWhole = op == QueryOperator::kEqual || op == QueryOperator::kNotEqual;
  if (!isWhole || text.isEmpty() || std::ranges::any_of(together.databases, has)) return;
  // Nobody has typed the number that a saved query keeps before the name.
  const size_t colon = parseFlags & parse_flag::kEntriesByText ? npos : text.view().find(u':');
  // "12:Red" is noted as "Red", but "Red:Blue" stays whole because no number stands before its
  // colon.
  const bool isNumbered = colon != npos && asInteger(text.view().substr(0, colon));
  together.unknownName = isNumbered ? CXString(text.view().substr(colon + 1)) : text;
}
