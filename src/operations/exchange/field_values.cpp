/*
 * Turns the values of one record or one category into text and takes such text back in. Both
 * directions switch on the field's base type, and a shared dispatcher picks the record's method or
 * the category's, so the formatting and parsing helpers need not know which they serve. Parsing
 * accepts more than formatting produces, because people and spreadsheets may have changed the text
 * in between. List fields go through the layout's string list, which ties the stored ID of an
 * entry to its text. Failures come back as an empty optional or a `TextResult`.
 */
#include "operations/exchange/field_values.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/memory/blocks.h"
#include "base/text/number_text.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/query/query_values.h"
#include "services/databases/list_entries.h"

namespace {

// The interface is deduced from the type of the method pointer, so callers name only the method.
// One of `IAssetInformation4` makes this ask the object for that interface.
template <class Interface, class... Parameters>
CInterfacePtr<Interface> ownerOf(HRESULT (Interface::*)(Parameters...), IUnknown* object) {
  return queryInterface<Interface>(object);
}

// The result of the call is dropped, so a failure shows only as a null list, which callers have to
// test for.
CInterfacePtr<IStringListTable> stringListOf(ITableLayout* layout, const GUID& field) {
  CXString name;
  CInterfacePtr<IStringListTable> list;
  layout->getStringListTable(field, &name, list.out());
  return list;
}

/// Where a point sets thousands apart, spreadsheets take "3.504" for 3504, but leave "3.5040" alone.
std::string formatReal(double value) {
  constexpr size_t kDigitsOfGroup = 3;
  std::string text = text::exactDecimal(value);
  const size_t point = text.find('.');
  // In "0.125" the point is at 1 and the size is 5, so 5 - 1 - 1 = 3 digits follow, and the text
  // becomes "0.1250", which is the same number. "2.25" has two and stays as it is.
  if (point != text.npos && text.size() - point - 1 == kDigitsOfGroup) text += '0';
  return text;
}

CXString formatInt64(int64_t value) {
  CXString text;
  uiuInt64ToString(value, &text);
  return text;
}

// The words are English whatever the user's language is. Failing these, any integer will do, and
// each but 0 is true, which covers the "1" and "0" that `formatFieldValue` writes.
std::optional<bool> readBool(const CXString& text) {
  for (const char16_t* word : {u"true", u"yes"}) {
    if (text.equals(word, kCompareIgnoreCase)) return true;
  }
  for (const char16_t* word : {u"false", u"no"}) {
    if (text.equals(word, kCompareIgnoreCase)) return false;
  }
  const auto number = text::readInteger(text.toUtf8());
  return number ? std::optional(*number != 0) : std::nullopt;
}

/// A field for dates or times alone takes them as people write them, too.
std::optional<int32_t> readLong(const CXString& text, ValueInterpretation interpretation,
                                const DateConventions& dates) {
  constexpr int64_t kLastPlainYear = 9999;
  const auto number = text::readInteger(text.toUtf8());
  // A plain 2015 in a date field is a year, not a packed date, so it must not be taken as a number
  // below. Text that is no integer leaves `number` empty, which compares as less than 0 and makes
  // this false.
  const bool isYear = interpretation == ValueInterpretation::kDateOnly && number > 0 && number <= kLastPlainYear;
  // Other programs may have written it without a sign.
  const bool fits = number && (std::in_range<int32_t>(*number) || std::in_range<uint32_t>(*number));
  // The cast brings back the sign: 4294967295 fits only the unsigned range and becomes -1.
  if (fits && !isYear) return static_cast<int32_t>(*number);
  uint32_t packed = 0;
  const bool isRead = (interpretation == ValueInterpretation::kDateOnly && oiuStrToDateOnly(text, &packed, dates)) ||
                      (interpretation == ValueInterpretation::kPeriod && oiuStrToTimeOnly(text, &packed));
  return isRead ? std::optional(static_cast<int32_t>(packed)) : std::nullopt;
}

// The characters are checked here because `parseInt64` returns a bare number, with no way to
// report bad text. A lone "-" leaves no digits and is refused, as is a leading "+".
std::optional<int64_t> readInt64(const CXString& text) {
  const std::u16string_view digits = text.view().substr(text.startsWith("-") ? 1 : 0);
  constexpr size_t kMostDigits = 20;
  const bool isNumber =
      !digits.empty() && digits.size() <= kMostDigits && digits.find_first_not_of(u"0123456789") == digits.npos;
  return isNumber ? std::optional(parseInt64(text)) : std::nullopt;
}

// The form that the export writes is tried first, so the date conventions matter only for text in
// some other form.
std::optional<uint32_t> readTime(const CXString& text, const DateConventions& dates) {
  uint32_t time = 0;
  return oiuUniversalTimeStrToTime(text, &time) || oiuStrToTime(text, &time, dates) ? std::optional(time)
                                                                                    : std::nullopt;
}

/// Spreadsheets may write "4.0".
CXString ratingIn(const CXString& text) {
  const auto number = text::readDecimal(text.trimmed().toUtf8());
  // The upper bound keeps the cast below within range. "4.0" becomes "4", while "4.5" and words
  // are handed back unchanged, to be looked up as they are.
  const bool isWhole = number && *number >= 0 && *number <= INT32_MAX && *number == std::floor(*number);
  return isWhole ? CXString(static_cast<int32_t>(*number)) : text;
}

// Compares with the name that `duBuiltInLabelName` gives for each entry, not with the stored text
// alone. Entries that cannot be read are skipped, and the first match wins.
std::optional<int32_t> findBuiltInLabel(IStringListTable* list, const CXString& name) {
  int32_t count = 0;
  list->countStrings(&count);
  for (int32_t index = 0; index < count; ++index) {
    int32_t id = 0;
    CXString text;
    if (SUCCEEDED(list->getStringAt(index, kLanguageNone, &id, &text, nullptr)) &&
        duBuiltInLabelName(id, text).equals(name, kCompareIgnoreCase)) {
      return id;
    }
  }
  return std::nullopt;
}

}  // namespace

// The record comes first, if it has the interface that the method belongs to. Otherwise the
// category is tried, with its ID put before the field. If neither offers the interface, the answer
// is false, just as when the method itself fails.
template <class RecordMethod, class CategoryMethod, class... Arguments>
bool FieldValues::call(RecordMethod ofRecord, CategoryMethod ofCategories, const GUID& field,
                       Arguments&&... arguments) const {
  if (const auto record = ownerOf(ofRecord, record_)) return SUCCEEDED((record.get()->*ofRecord)(field, arguments...));
  const auto categories = ownerOf(ofCategories, categories_);
  return categories && SUCCEEDED((categories.get()->*ofCategories)(category_, field, arguments...));
}

std::optional<CXString> FieldValues::formatFieldValue(const GUID& field, BaseType type) const {
  bool present = false;
  if (!call(&IAssetInformation::hasValue, &ICategories::hasFieldValue, field, &present)) return std::nullopt;
  // No value must stay distinct from 0 or false: `setFromText` skips an empty text, but would set
  // a "0".
  if (!present) return CXString();

  // The first argument gives the type of the value and its initial state. It is a copy, which the
  // getter fills before `format` turns it into text.
  const auto read = [&](auto value, auto ofRecord, auto ofCategories, auto format) -> std::optional<CXString> {
    if (!call(ofRecord, ofCategories, field, &value)) return std::nullopt;
    return CXString(format(value));
  };
  const auto decimal = [](int64_t value) { return std::to_string(value); };
  switch (type) {
    case BaseType::kString:
      return read(CXString(), &IAssetInformation::getString, &ICategories::getStringValue, std::identity());
    case BaseType::kBool:
      return read(false, &IAssetInformation::getBool, &ICategories::getBoolValue, decimal);
    case BaseType::kInteger:
      return read(int32_t(), &IAssetInformation::getLong, &ICategories::getLongValue, decimal);
    case BaseType::kInt64:
      return read(int64_t(), &IAssetInformation4::getLong64, &ICategories3::getInt64Value, formatInt64);
    case BaseType::kReal:
      return read(0.0, &IAssetInformation::getDouble, &ICategories::getDoubleValue, formatReal);
    case BaseType::kDate:
      return read(uint32_t(), &IAssetInformation::getDate, &ICategories::getDateValue, oiuTimeToUniversalTimeStr);
    case BaseType::kStringList:
      return formatEntries(field);
    case BaseType::kData:
    case BaseType::kPicture:
    case BaseType::kAudio:
      return formatBytes(field);
  }
  return CXString();
}

/// Only records can have more than one.
std::optional<std::vector<int32_t>> FieldValues::entriesOf(const GUID& field) const {
  // One element is all that a category needs; for a record the vector is resized below.
  std::vector<int32_t> entries(1);
  const auto record = queryInterface<IAssetInformation4>(record_);
  if (!record) {
    const bool read = categories_ && SUCCEEDED(categories_->getStringListValue(category_, field, entries.data()));
    return read ? std::optional(entries) : std::nullopt;
  }
  int32_t count = 0;
  // The first call, without a buffer, asks only for the count; the second one fills a buffer of
  // that size.
  if (FAILED(record->getStringListValues(field, nullptr, &count))) return std::nullopt;
  entries.resize(count);
  return SUCCEEDED(record->getStringListValues(field, entries.data(), &count)) ? std::optional(entries) : std::nullopt;
}

std::optional<CXString> FieldValues::formatEntries(const GUID& field) const {
  const auto entries = entriesOf(field);
  if (!entries) return std::nullopt;
  // The type of a category is written as its number, since the import of categories parses this
  // column as one.
  if (field == category_field_uid::kCategoryType) return CXString(entries->front());

  const ErrorSilencer quiet;
  const auto list = stringListOf(layout_, field);
  CXString lines;
  for (const int32_t entry : *entries) {
    CXString text;
    // `setEntries` searches in the same language, so what is written here can be found again.
    // Entries without a readable text are left out and do not make the whole field fail.
    if (!list || FAILED(list->getStringByID(entry, oiuGetModuleDefaultLanguage(), &text, nullptr))) continue;
    if (!lines.isEmpty()) lines += u'\n';
    lines += text;
  }
  return lines;
}

std::optional<CXString> FieldValues::formatBytes(const GUID& field) const {
  uint32_t size = 0;
  if (!call(&IAssetInformation::getBinarySize, &ICategories::getBinarySize, field, &size)) return std::nullopt;
  std::vector<uint8_t> bytes(size);
  // Empty data needs no second call and gives an empty text. The size goes in as a copy because
  // the same variable also receives the result.
  if (size &&
      !call(&IAssetInformation::getBinary, &ICategories::getBinaryValue, field, bytes.data(), uint32_t{size}, &size)) {
    return std::nullopt;
  }
  constexpr char16_t kDigits[] = u"0123456789ABCDEF";
  std::u16string text;
  text.reserve(2 * bytes.size());
  // The high half of the byte comes first: 0x2B gives the digits at 2 and 11, so "2B".
  for (const uint8_t byte : bytes) text.append({kDigits[byte >> 4], kDigits[byte & 0xF]});
  return text;
}

TextResult FieldValues::setFromText(const GUID& field, BaseType type, const CXString& text,
                                    ValueInterpretation interpretation, const DateConventions& dates) const {
  // An import can therefore never clear a value: an empty text counts as success and leaves the
  // field alone.
  if (text.isEmpty()) return TextResult::kSet;
  // Keeps two failures apart: an empty optional means that the text could not be parsed, while a
  // failed call means that the value was fine and its owner did not take it.
  const auto set = [&](auto ofRecord, auto ofCategories, const auto& value) {
    if (!value) return TextResult::kUnreadable;
    return call(ofRecord, ofCategories, field, *value) ? TextResult::kSet : TextResult::kRefused;
  };
  const auto resultOf = [](bool done) { return done ? TextResult::kSet : TextResult::kRefused; };
  const CXString plain = text.trimmed();
  switch (type) {
    case BaseType::kString:
      // Takes the text untrimmed, as outer spaces may belong to the string. Numbers, dates and
      // booleans use `plain` instead.
      return resultOf(call(&IAssetInformation::setString, &ICategories::setStringValue, field, text));
    case BaseType::kBool:
      return set(&IAssetInformation::setBool, &ICategories::setBoolValue, readBool(plain));
    case BaseType::kInteger:
      // These hold IDs of the exporting catalog, which would name the wrong categories here. The
      // import of categories reads both columns itself and maps them to new IDs.
      if (field == category_field_uid::kParentID || field == category_field_uid::kOriginalID) return TextResult::kSet;
      return set(&IAssetInformation::setLong, &ICategories::setLongValue, readLong(plain, interpretation, dates));
    case BaseType::kInt64:
      return set(&IAssetInformation4::setLong64, &ICategories3::setInt64Value, readInt64(plain));
    case BaseType::kReal:
      return set(&IAssetInformation::setDouble, &ICategories::setDoubleValue, text::readDecimal(plain.toUtf8()));
    case BaseType::kDate:
      return set(&IAssetInformation::setDate, &ICategories::setDateValue, readTime(plain, dates));
    case BaseType::kStringList:
      // Blank text sets nothing, so no blank entry is added to the list. Otherwise the untrimmed
      // text is passed on, because an entry may have outer spaces of its own.
      return resultOf(plain.isEmpty() || setEntries(field, text, interpretation));
    case BaseType::kData:
    case BaseType::kPicture:
    case BaseType::kAudio: {
      const auto bytes = bytesFromText(text);
      if (!bytes) return TextResult::kUnreadable;
      return resultOf(call(&IAssetInformation::setBinary, &ICategories::setBinaryValue, field, bytes->data(),
                           static_cast<uint32_t>(bytes->size())));
    }
  }
  return TextResult::kSet;
}

std::optional<std::vector<uint8_t>> FieldValues::bytesFromText(const CXString& text) {
  const std::string digits = text.toUtf8();
  // An odd number of digits is refused below: "3F0" would give 3 / 2 = 1 byte and leave a digit
  // over.
  std::vector<uint8_t> bytes(digits.size() / 2);
  const bool read =
      digits.size() % 2 == 0 && ummHex2Bin(digits.c_str(), bytes.data(), static_cast<uint32_t>(bytes.size()));
  return read ? std::optional(std::move(bytes)) : std::nullopt;
}

bool FieldValues::setEntries(const GUID& field, const CXString& typed, ValueInterpretation interpretation) const {
  const uint8_t language = oiuGetModuleDefaultLanguage();
  const auto list = stringListOf(layout_, field);
  if (!list) return false;
  const bool isRating = interpretation == ValueInterpretation::kRating;
  const CXString text = isRating ? ratingIn(typed) : typed;
  // Goes from strict to lenient: the exact text, then the trimmed one, then, for labels alone, the
  // built-in names. An entry with outer spaces of its own thus wins over its trimmed namesake.
  const auto find = [&](const CXString& name) {
    const CXString plain = name.trimmed();
    auto entry = findEntryByText(list, name, {&language, 1}, kCompareExact);
    if (!entry && plain != name) entry = findEntryByText(list, plain, {&language, 1}, kCompareExact);
    return entry || interpretation != ValueInterpretation::kLabel ? entry : findBuiltInLabel(list, plain);
  };
  // An entry for it would come behind the best.
  if (isRating && text == "0" && !find(text)) return true;
  const auto record = queryInterface<IAssetInformation4>(record_);
  // There may be an entry with a line break of its own.
  const bool isOne = !record || find(text);
  std::vector<int32_t> entries;
  // A category holds a single entry, so its text is never split, even if it has several lines.
  for (const CXString& name : isOne ? std::vector{text} : cataloging::splitLines(text)) {
    // Counted anew for each name, because adding the one before may have made the list longer.
    int32_t count = 0;
    if (FAILED(list->countStrings(&count))) return false;
    std::optional<int32_t> entry = find(name);
    if (!entry) entry = duAddListEntry(list, language, name, count);
    if (!entry) return false;
    // Two lines may lead to the same entry, such as "Red" and " Red" when only "Red" is in the
    // list. Its ID is kept once, at its first place.
    if (std::ranges::find(entries, *entry) == entries.end()) entries.push_back(*entry);
  }
  return record ? SUCCEEDED(record->setStringListValues(field, entries.data(), static_cast<int32_t>(entries.size())))
                : categories_ && SUCCEEDED(categories_->setStringListValue(category_, field, entries.front()));
}
