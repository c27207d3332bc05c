#include "operations/exchange/import_source.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <utility>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/code_page.h"
#include "base/text/number_text.h"
#include "base/text/utf8.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/run/copied_sources.h"
#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/export_format.h"
#include "operations/exchange/line_breaks.h"
#include "operations/exchange/list_dates.h"
#include "operations/query/comparisons.h"

using namespace export_format;

namespace {

constexpr uint64_t kBufferSize = 256 << 10;
constexpr int32_t kProgressSteps = 1000;
constexpr int32_t kImportingCategories = 32826;
constexpr int32_t kImportingRecords = 32835;
constexpr int32_t kUnreadColumn = 52026;

/// The last byte of the first word of each column's UID in a version-4 record file. The oldest files lack the first.
constexpr uint8_t kFixedColumns[] = {0x0D, 0x17, 0x18, 0x05, 0x06, 0x14, 0x15, 0x0E, 0x0F, 0x10, 0x11, 0x12,
                                     0x03, 0x04, 0x01, 0x02, 0x00, 0x07, 0x08, 0x09, 0x0B, 0x16, 0x0A, 0x13};

/// What files tell in decimals. "15.625" never means thousands there, but comes from a spreadsheet with English
/// settings, which it has on many desktops that otherwise write a comma.
constexpr GUID kMeasured[] = {record_field_uid::kHorizontalResolution,
                              record_field_uid::kVerticalResolution,
                              record_field_uid::kWidth,
                              record_field_uid::kHeight,
                              record_field_uid::kDuration,
                              movie_field_uid::kFrameRate};

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
constexpr char kQuote = '"';

char16_t swapped(char16_t unit) { return static_cast<char16_t>(unit << 8 | unit >> 8); }

/// Takes off the quotes that other programs put around a text, in which they write each quote twice. Those around a
/// text with none of the characters that need them are its own, unless `reasons` is empty.
void unquote(std::string& token, std::string_view reasons, char quote = kQuote) {
  if (token.size() < 2 || !token.starts_with(quote) || !token.ends_with(quote)) return;
  std::string text;
  for (size_t i = 1; i + 1 < token.size(); ++i) {
    if (token[i] == quote && (++i + 1 >= token.size() || token[i] != quote)) return;
    text += token[i];
  }
  if (reasons.empty() || text.find_first_of(reasons) != text.npos) token = std::move(text);
}

/// Whether a spreadsheet has filled up the line that names the version with commas or semicolons.
bool hasOtherSeparators(std::string_view line, std::span<const std::string_view> versions) {
  line.remove_prefix(line.starts_with(kQuote));
  const auto isVersion = [&](std::string_view version) { return !version.empty() && line.starts_with(version); };
  const auto version = std::ranges::find_if(versions, isVersion);
  if (version == versions.end()) return false;
  line.remove_prefix(version->size());
  line.remove_prefix(line.starts_with(kQuote));
  return !line.empty() && kOtherSeparators.find(line.front()) != kOtherSeparators.npos;
}

/// Spreadsheets save numbers as they show them. Of one such as 9783161484100, some write no more than "9.78316E+12".
bool isShortenedNumber(std::u16string_view text) {
  constexpr std::u16string_view kExponent = u"E+";
  const size_t end = text.find(kExponent);
  return end != text.npos && end > 0 && text.substr(0, end).find_first_not_of(u"0123456789.,") == text.npos &&
         text.substr(end + kExponent.size()).find_first_not_of(u"0123456789") == text.npos;
}

/// What they show in place of a text such as "=> Rome" or "-beach", which they take for a formula.
bool isFailedFormula(std::u16string_view text) {
  constexpr std::u16string_view kFailures[] = {u"#NAME?", u"#VALUE!", u"#REF!", u"#DIV/0!", u"#NUM!"};
  constexpr size_t kNumberedLength = 7;
  return std::ranges::count(kFailures, text) > 0 || (text.size() == kNumberedLength && text.starts_with(u"Err:5"));
}

/// To a spreadsheet, a text that begins with a quoted word goes on to the next quote before a separator, in another
/// text. It takes off the first and the last quote, and leaves all between in one cell.
std::vector<std::string> splitJoined(std::string token) {
  const std::string written = token;
  unquote(token, {});
  const size_t separator = token.find(kSeparator);
  const bool isJoined =
      separator != token.npos && std::count(token.begin(), token.begin() + separator, kQuote) % 2 == 1;
  if (!isJoined) return {written};
  std::vector<std::string> texts;
  for (const auto part : std::views::split(kQuote + token + kQuote, kSeparator)) {
    std::string& text = texts.emplace_back();
    const bool isQuoted = !part.empty() && part.front() == kQuote;
    if (isQuoted) text += kQuote;
    for (const char unit : part) text.append(isQuoted && unit == kQuote ? 2 : 1, unit);
    if (isQuoted) text += kQuote;
  }
  return texts;
}

/// `shown` itself where it has all categories.
CInterfacePtr<ICategories> wholeTreeOf(ICatalog* catalog, ICategories* shown) {
  const ErrorSilencer quiet;
  const auto all = shown ? cataloging::categoriesInUse(catalog, shown) : nullptr;
  int32_t shownCount = 0;
  int32_t count = 0;
  const bool isPart = all && SUCCEEDED(shown->countCategories(false, &shownCount)) &&
                      SUCCEEDED(all->countCategories(false, &count)) && shownCount < count;
  return isPart ? all : CInterfacePtr(shown);
}

}  // namespace

ImportSource::ImportSource(CAppEnv* environment, ICatalog* target, ICategories* shown, IDataStream* stream)
    : env(environment), catalog(target), categories(wholeTreeOf(target, shown)), shown_(shown), stream_(stream) {}

void ImportSource::showCategories(std::span<const int32_t> ids) const {
  if (ids.empty() || categories.get() == shown_.get()) return;
  // They are there all the same, and the import may have an error of its own.
  SavedError::of([&] {
    const auto view = shown_.as<IEnterpriseCategories>();
    int32_t added = 0;
    if (view) view->addCategoriesToView(ids.data(), static_cast<int32_t>(ids.size()), &added, true);
  });
}

bool ImportSource::open(LayoutKind kind, bool silent) {
  CInterfacePtr<ICatalogProperties> properties;
  kind_ = kind;
  layout = layoutOf(catalog, kind);
  if (!layout || FAILED(stream_->getSize(&size_)) || !recognizeText() ||
      FAILED(catalog->getPropertiesObject(properties.out())) ||
      FAILED(properties->getKeepCategoryNamesUnique(&uniqueCategoryNames)) || !checkHeaderVersion(kind)) {
    return false;
  }
  if (!silent && (progress_ = createInstance<IProgress>(CLSID_ProgressDialog))) {
    const CXString title = moduleString(kind == LayoutKind::kRecords ? kImportingRecords : kImportingCategories);
    progress_->init(&title, true, true);
    progress_->setMaximum(kProgressSteps);
  }

  if (hasFixedColumns() && kind == LayoutKind::kRecords) {
    for (const uint8_t number : std::span(kFixedColumns).subspan(version == t_VersionOfExportFormat::kV4 ? 0 : 1)) {
      columns.push_back({.uid = record_field_uid::kRecordName});
      columns.back().uid.Data1 += number;
    }
  }
  if (!hasFixedColumns() && !importHeader()) return false;
  bool hasSources = false;
  if (kind == LayoutKind::kRecords && columnOf(record_field_uid::kSourceAssetRef) &&
      SUCCEEDED(layout->hasField(record_field_uid::kSourceAssetRef, &hasSources)) && !hasSources) {
    // Who goes on with a central folder would get the photos there once more, without what was entered for them.
    cataloging::createSourceFields(env, catalog);
    bringsSources = true;
  }
  return matchColumns();
}

bool ImportSource::fillBuffer() {
  buffer_.resize(std::min(kBufferSize, size_ - position_));
  if (!streams::readAt(stream_, position_, {reinterpret_cast<uint8_t*>(buffer_.data()), buffer_.size()})) return false;
  position_ += buffer_.size();
  if (units_) {
    std::u16string units(buffer_.size() / sizeof(char16_t), 0);
    std::memcpy(units.data(), buffer_.data(), units.size() * sizeof(char16_t));
    if (*units_ != std::endian::native) std::ranges::transform(units, units.begin(), swapped);
    if (position_ < size_ && !units.empty() && text::isHighSurrogate(units.back())) {
      units.pop_back();
      position_ -= sizeof(char16_t);
    }
    buffer_ = text::toUtf8(units);
  }
  unread_ = buffer_;
  recognizeUtf8();
  return true;
}

/// Only for a file that states no encoding, which may have been converted to UTF-8. Its first characters beyond ASCII
/// tell.
void ImportSource::recognizeUtf8() {
  constexpr size_t kMostRestOfCharacter = 3;
  const auto isAscii = [](char byte) { return static_cast<uint8_t>(byte) < 0x80; };
  const auto continues = [](char byte) { return (static_cast<uint8_t>(byte) & 0xC0) == 0x80; };
  if (isUtf8_ || std::ranges::all_of(unread_, isAscii)) return;
  // The buffer may begin or end inside a character.
  const std::string_view start = unread_.substr(0, position_ > unread_.size() ? kMostRestOfCharacter : 0);
  const std::string_view whole = unread_.substr(std::ranges::find_if_not(start, continues) - start.begin());
  const size_t rest = position_ < size_ ? std::min(kMostRestOfCharacter, whole.size()) : 0;
  isUtf8_ = text::isValidUtf8(text::utf8Prefix(whole, whole.size() - rest));
}

bool ImportSource::recognizeText() {
  if (size_ == 0) return true;
  if (!fillBuffer()) return false;
  const bool isLittle = unread_.starts_with("\xFF\xFE");
  if (isLittle || unread_.starts_with("\xFE\xFF")) {
    units_ = isLittle ? std::endian::little : std::endian::big;
    position_ = sizeof(char16_t);
    isUtf8_ = true;
    if (!fillBuffer()) return false;
  } else if (unread_.starts_with(kByteOrderMark)) {
    unread_.remove_prefix(kByteOrderMark.size());
    isUtf8_ = true;
  }
  const std::string_view first = unread_.substr(0, unread_.find_first_of("\r\n"));
  const std::string_view end = unread_.substr(first.size(), 2);
  lineEnd_ = end.starts_with('\n') ? '\n' : kLineEnd;
  const std::string_view rest = first.substr(std::min(first.find(kSeparator), first.size()));
  if (first.starts_with(kQuote)) {
    quoting_ = Quoting::kEveryText;
  } else if (!rest.empty() && rest.find_first_not_of("\t\"") == rest.npos) {
    quoting_ = Quoting::kSomeTexts;
    width_ = rest.size() + 1;
  } else if (end.find('\n') != end.npos) {
    quoting_ = Quoting::kTextsWithQuotes;
  }
  return true;
}

bool ImportSource::isEndOfStream() {
  while (unread_.empty() || unread_.front() == '\r' || unread_.front() == '\n') {
    const size_t end = std::min(unread_.find_first_not_of("\r\n"), unread_.size());
    lineNumber_ += std::ranges::count(unread_.substr(0, end), lineEnd_);
    unread_.remove_prefix(end);
    if (!unread_.empty()) return false;
    if (position_ >= size_) return true;
    if (!fillBuffer()) return false;  // The next line fails too, and is not passed over.
  }
  return false;
}

/// Up to the next line end, whatever is quoted.
std::optional<std::string> ImportSource::readRawLine() {
  std::string line;
  for (bool ended = false; !ended && hasMore();) {
    if (unread_.empty() && !fillBuffer()) return std::nullopt;
    const std::string_view piece = unread_.substr(0, unread_.find(lineEnd_));
    ended = piece.size() < unread_.size();
    line += piece;
    unread_.remove_prefix(piece.size() + ended);
  }
  if (line.starts_with('\n')) line.erase(0, 1);
  if (isFromSpreadsheet()) {
    std::ranges::replace(line, '\n', kSubstitutes.back());
  } else {
    std::erase(line, '\n');
  }
  std::erase(line, '\r');
  return line;
}

/// Where the token that starts there ends. What a spreadsheet has quoted may go on in further lines, which are added.
/// Nothing for a quote that no other one closes.
std::optional<size_t> ImportSource::endOfToken(std::string& line, size_t start) {
  const size_t separator = std::min(line.find(kSeparator, start), line.size());
  if (!isFromSpreadsheet() || !std::string_view(line).substr(start).starts_with(kQuote)) return separator;
  bool hasGrown = false;
  for (size_t at = start + 1;;) {
    const size_t quote = line.find(kQuote, at);
    if (quote == line.npos) {
      const bool hasSeparator = line.find(kSeparator, start) != line.npos;
      const bool mayGoOn = hasMore() && !(quoting_ == Quoting::kSomeTexts && hasSeparator);
      const auto next = mayGoOn ? readRawLine() : std::nullopt;
      if (!next) break;
      at = line.size();
      line.append(1, kSubstitutes.back()).append(*next);
      ++addedLines_;
      hasGrown = true;
    } else if (quote + 1 < line.size() && line[quote + 1] == kQuote) {
      at = quote + 2;
    } else if (quote + 1 < line.size() && line[quote + 1] != kSeparator) {
      // The texts in this file aren't quoted, and this one begins with a quote of its own.
      if (hasGrown || quoting_ == Quoting::kEveryText) break;
      return separator;
    } else if (hasGrown && quoting_ == Quoting::kSomeTexts && line.find(kSeparator, start) < quote) {
      break;  // Two quotes of different lines, more likely than a text with lines and separators.
    } else {
      return quote + 1;
    }
  }
  return std::nullopt;
}

std::optional<ImportSource::Tokens> ImportSource::readLine() {
  lineNumber_ += 1 + std::exchange(addedLines_, 0);
  auto line = readRawLine();
  if (!line) return std::nullopt;
  std::vector<std::string> texts;
  bool hasSeparators = false;
  bool hasStrayQuote = false;
  for (size_t start = 0; start <= line->size();) {
    const auto end = endOfToken(*line, start);
    if (!end) {
      refuseLine();
      return std::nullopt;
    }
    std::string token = line->substr(start, *end - start);
    if (token.find(kSeparator) == token.npos) {
      texts.push_back(std::move(token));
    } else {
      const auto parts = splitJoined(std::move(token));
      hasSeparators |= parts.size() == 1;
      // Each is written twice, between two more.
      hasStrayQuote |= parts.size() == 1 && std::ranges::count(parts.front(), kQuote) % 4 == 0;
      texts.insert(texts.end(), parts.begin(), parts.end());
    }
    start = *end + 1;
  }
  if (quoting_ == Quoting::kSomeTexts && hasQuotedNumber(texts)) quoting_ = Quoting::kEveryText;
  Tokens tokens;
  for (std::string& token : texts) {
    takeOffQuotes(token);
    for (size_t i = 0; i < kReserved.size(); ++i) std::ranges::replace(token, kSubstitutes[i], kReserved[i]);
    tokens.push_back(decode(token));
  }
  // Quotes that belong to two texts would make one of them, perhaps with whole lines between. A line may lack only
  // empty tokens at its end.
  const bool isCut = tokens.size() > width_ ? addedLines_ > 0 : hasSeparators && tokens.size() < width_;
  if (hasStrayQuote || (quoting_ == Quoting::kSomeTexts && isCut)) {
    refuseLine();
    return std::nullopt;
  }
  while (isFromSpreadsheet() && tokens.size() > std::max<size_t>(columns.size(), 1) && tokens.back().isEmpty()) {
    tokens.pop_back();
  }
  return tokens;
}

/// Spreadsheets that save the bare contents of their cells quote all numbers, also those in texts, such as "1984".
bool ImportSource::hasQuotedNumber(std::span<const std::string> texts) const {
  for (size_t i = 0; i < std::min(texts.size(), columns.size()); ++i) {
    const bool isText = columns[i].type == BaseType::kString || columns[i].type == BaseType::kStringList;
    if (columns[i].field && !isText && texts[i].starts_with(kQuote)) return true;
  }
  return false;
}

void ImportSource::takeOffQuotes(std::string& token) const {
  switch (quoting_) {
    case Quoting::kNone:
      break;
    case Quoting::kTextsWithQuotes:
      return unquote(token, "\"");
    case Quoting::kSomeTexts:
      unquote(token, "'", '\'');  // The other one that spreadsheets offer.
      return unquote(token, "\",;\t\x1F");
    case Quoting::kEveryText:
      return unquote(token, {});
  }
}

/// Who has saved the file again, in another encoding, has left the line that names the first one.
CXString ImportSource::decode(const std::string& token) const {
  const bool isUtf8 = isUtf8_.value_or(true) && (quoting_ == Quoting::kNone || text::isValidUtf8(token));
  return isUtf8 ? CXString(token) : CXString(text::fromForeign(token));
}

bool ImportSource::checkHeaderVersion(LayoutKind kind) {
  const std::span known(kind == LayoutKind::kRecords ? kRecordVersions : kCategoryVersions);
  if (hasOtherSeparators(unread_.substr(0, unread_.find_first_of("\r\n")), known))
    return fail(DataError::kTextsDivided);
  const auto tokens = readLine();
  if (!tokens) return false;
  const std::string first = tokens->front().toUtf8();
  const auto found = std::ranges::find(known, first);
  if (first.empty() || found == known.end()) return fail(DataError::kUnknownExportFormat);
  if (tokens->size() > 1) return refuseLine();
  version = static_cast<t_VersionOfExportFormat>(found - known.begin());
  return true;
}

/// Empty for a line that holds more.
std::optional<std::string> ImportSource::readKeyword() {
  const auto tokens = readLine();
  if (!tokens) return std::nullopt;
  const bool isAlone =
      tokens->size() == 1 ||
      (isFromSpreadsheet() && std::ranges::all_of(tokens->begin() + 1, tokens->end(), &CXString::isEmpty));
  return isAlone ? tokens->front().toUtf8() : std::string();
}

bool ImportSource::importHeader() {
  for (auto keyword = readKeyword(); keyword; keyword = readKeyword()) {
    if (keyword == kData) return !columns.empty() || bool{refuseLine()};
    if (keyword == kUtf8) {
      isUtf8_ = true;
    } else if (keyword != kNames && keyword != kUIDs) {
      return refuseLine();
    } else if (!readColumnLine(keyword == kNames)) {
      return false;
    } else if (isDivided()) {
      return fail(DataError::kTextsDivided);
    }
  }
  return false;
}

bool ImportSource::isDivided() const {
  return std::ranges::any_of(kOtherSeparators, [&](char separator) {
    const CXString part = std::string(kLineBreaksName.substr(0, kLineBreaksName.find(separator)));
    return std::ranges::any_of(columns, [&](const ColumnRec& column) { return column.name.endsWith(part); });
  });
}

bool ImportSource::readColumnLine(bool names) {
  constexpr size_t kGuidLength = 38;
  const auto tokens = readLine();
  if (!tokens) return false;
  if (!columns.empty() && columns.size() != tokens->size()) return refuseLine();
  columns.resize(tokens->size());
  for (size_t i = 0; i < columns.size(); ++i) {
    const CXString& token = (*tokens)[i];
    if (names) {
      columns[i].name = token;
    } else if (token.view().size() == kGuidLength) {
      columns[i].uid = GUID::parse(token.toUtf8()).value_or(GUID_NULL);
    }
  }
  return true;
}

bool ImportSource::matchColumns() {
  int32_t count = 0;
  if (FAILED(layout->getFieldCount(&count))) return false;
  std::vector<ColumnRec> fields(count);
  for (int32_t i = 0; i < count; ++i) {
    tTypedString type;
    bool named = false;
    if (FAILED(layout->getIndFieldGUID(i, &fields[i].uid)) || FAILED(layout->getFieldType(fields[i].uid, &type)) ||
        FAILED(layout->getFieldName(fields[i].uid, oiuGetModuleDefaultLanguage(), &fields[i].name, &named))) {
      return false;
    }
    fields[i].type = type.type;
  }
  // Each field takes one column at first, so that none of several with its name writes over another.
  const auto matchBy = [&](auto ColumnRec::*mark) {
    for (ColumnRec& column : columns) {
      if (column.field || column.*mark == std::remove_cvref_t<decltype(column.*mark)>()) continue;
      const auto match = std::ranges::find(fields, column.*mark, mark);
      if (match == fields.end()) continue;
      column.field = match->uid;
      column.type = match->type;
      fields.erase(match);
    }
  };
  matchBy(&ColumnRec::uid);
  matchBy(&ColumnRec::name);
  // Each of several catalogs may have had a field of the name.
  for (ColumnRec& column : columns) {
    if (column.field || column.name.isEmpty()) continue;
    const auto owner =
        std::ranges::find_if(columns, [&](const ColumnRec& other) { return other.field && other.name == column.name; });
    if (owner == columns.end()) continue;
    column.field = owner->field;
    column.type = owner->type;
    column.isNamesake = true;
  }
  if (kind_ == LayoutKind::kRecords && !hasFixedColumns()) findCategoryColumns();
  return true;
}

void ImportSource::findCategoryColumns() {
  const CXString title = moduleString(kWordCategories);
  for (size_t i = 0; i < columns.size(); ++i) {
    if (columns[i].uid != GUID_NULL || columns[i].name == kRecordNumberName) exportedColumns_ = i + 1;
  }
  for (size_t i = 0; i < columns.size(); ++i) {
    ColumnRec& column = columns[i];
    const bool isUnknown = !column.field && column.uid == GUID_NULL;
    const bool isTitled = column.name.trimmed().equals(title, kCompareIgnoreCase);
    column.holdsCategories = isUnknown && (isTitled || (column.name.isEmpty() && isAdded(i)));
  }
}

std::vector<CXString> ImportSource::categoriesIn(const Tokens& tokens) const {
  std::vector<CXString> paths;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (isCategory(i)) paths.push_back(tokens[i]);
  }
  return paths;
}

std::optional<size_t> ImportSource::columnOf(const GUID& uid) const {
  const auto found = std::ranges::find(columns, uid, &ColumnRec::uid);
  return found == columns.end() ? std::nullopt : std::optional<size_t>(found - columns.begin());
}

void ImportSource::restoreLineBreaks(Tokens& tokens) const {
  const auto breaks =
      isFromSpreadsheet() && tokens.size() >= columns.size() ? columnOf(kLineBreaksColumn) : std::nullopt;
  const std::string noted = breaks ? tokens[*breaks].toUtf8() : std::string();
  for (size_t i = 0; i < tokens.size() && !noted.empty(); ++i) {
    const GUID& column = isCategory(i) ? record_field_uid::kCategories : columns[i].uid;
    tokens[i] = LineBreaks::restore(noted, column, tokens[i]);
  }
}

void ImportSource::noteLeftOut(size_t column) {
  if (columns[column].unreadCount++ == 0) columns[column].firstUnreadLine = lineNumber_;
}

ValueInterpretation ImportSource::interpretationOf(ColumnRec& column) const {
  if (!column.interpretation) {
    CInterfacePtr<IPack> properties;
    const bool hasProperties = SUCCEEDED(layout->getFieldPack(*column.field, properties.out()));
    const auto found = hasProperties
                           ? packs::find<ValueInterpretation>(properties, field_property::kValueInterpretation)
                           : std::nullopt;
    column.interpretation = found.value_or(ValueInterpretation::kNone);
  }
  return *column.interpretation;
}

bool ImportSource::holdsDates(ColumnRec& column) const {
  return column.field &&
         (column.type == BaseType::kDate ||
          (column.type == BaseType::kInteger && interpretationOf(column) == ValueInterpretation::kDateOnly));
}

DateConventions ImportSource::findDateConventions() const {
  const ErrorSilencer theImportTellsWhatIsWrong;
  ListDates dates;
  ImportSource whole(env, catalog, shown_, stream_);
  if (!whole.open(kind_, /*silent=*/true)) return dates.conventions();
  while (!whole.isEndOfStream()) {
    const auto tokens = whole.readLine();
    if (!tokens) break;
    for (size_t i = 0; i < std::min(tokens->size(), whole.columns.size()); ++i) {
      ColumnRec& column = whole.columns[i];
      const bool isShort = hasDayAndMonthFirst((*tokens)[i]) && whole.holdsDates(column);
      if (isShort) dates.learnFrom((*tokens)[i], column.type != BaseType::kDate);
    }
  }
  return dates.conventions();
}

void ImportSource::setValue(const FieldValues& values, size_t column, const Tokens& tokens) {
  if (tokens[column].isEmpty()) return;
  ColumnRec& target = columns[column];
  if (!target.field) {
    // People add columns of their own to an exported list, such as prices, and expect them here, or move or name one
    // with categories. A list from elsewhere may hold what nobody wants in a catalog.
    const bool isOfFormat = target.uid == kRecordNumberColumn || target.name == kRecordNumberName ||
                            target.uid == kLineBreaksColumn || target.name == kLineBreaksName;
    const bool isMissed = !isOfFormat && (target.uid != GUID_NULL || exportedColumns_ > 0);
    if (isMissed && !target.holdsCategories && !hasFixedColumns()) noteLeftOut(column);
    return;
  }
  for (size_t i = 0; target.isNamesake && i < columns.size(); ++i) {
    const bool comesFirst = columns[i].field == target.field && (!columns[i].isNamesake || i < column);
    if (!comesFirst || tokens[i].isEmpty()) continue;
    if (tokens[i] != tokens[column]) noteLeftOut(column);
    return;
  }
  // An export leaves no three digits behind a point. A spreadsheet does, where that divides thousands.
  const bool isWrittenByPeople =
      isFromSpreadsheet() && target.type == BaseType::kReal && std::ranges::count(kMeasured, *target.field) == 0;
  if (isWrittenByPeople && !text::readTypedDecimal(tokens[column].toUtf8(), text::NumberRest::kNothing)) {
    return noteLeftOut(column);
  }
  const std::u16string_view shown = tokens[column].view();
  if (isFromSpreadsheet() && ((target.type != BaseType::kReal && isShortenedNumber(shown)) || isFailedFormula(shown))) {
    return noteLeftOut(column);
  }
  const bool needsOrder = holdsDates(target) && hasDayAndMonthFirst(tokens[column]);
  if (needsOrder && !dates_) dates_ = findDateConventions();
  const DateConventions& dates = needsOrder ? *dates_ : DateConventions::user();
  if (isFromSpreadsheet() && holdsDates(target) &&
      hasDoubtfulCentury(tokens[column], target.type != BaseType::kDate, dates)) {
    return noteLeftOut(column);
  }
  const auto result = values.setFromText(*target.field, target.type, tokens[column], interpretationOf(target), dates);
  if (result == TextResult::kUnreadable) noteLeftOut(column);
}

bool ImportSource::checkAllWasRead() const {
  CXString list;
  for (const ColumnRec& column : columns) {
    if (column.unreadCount == 0) continue;
    CXString name = column.name;
    bool named = false;
    if (name.isEmpty() && column.field)
      layout->getFieldName(*column.field, oiuGetModuleDefaultLanguage(), &name, &named);
    if (name.isEmpty()) name = moduleString(kWordCategories);
    list += u'\n';
    list += CXString::formatted(moduleString(kUnreadColumn), name, column.unreadCount,
                                CXString::fromNumber(column.firstUnreadLine));
  }
  return (list.isEmpty() || reportError(DataError::kValuesLeftOut, list)) &&
         (!mergedByName || reportError(DataError::kCategoriesMerged));
}

int32_t ImportSource::asParent(int32_t category) const {
  int32_t original = category;
  bool isAlias = false;
  if (category != kTopLevelCategory) categories->getAliasOriginal(category, &original, &isAlias);
  return isAlias ? original : category;
}

bool ImportSource::findKid(int32_t parent, CXString name, int32_t* id) const {
  constexpr size_t kMostDigits = 10;
  const bool mayLackZeros = isFromSpreadsheet() && name.view().find_first_not_of(u"0123456789") == name.view().npos;
  while (categories->getNamedKid(parent, name, id) != S_OK) {
    if (!mayLackZeros || name.view().size() >= kMostDigits) return false;
    name = CXString("0") + name;
  }
  return true;
}

bool ImportSource::showProgress(const CXString& text) {
  if (!progress_) return true;
  progress_->setValue(static_cast<int32_t>(position_ * kProgressSteps / size_));
  if (!text.isEmpty()) progress_->setText(text);
  bool cancelled = false;
  progress_->isCancelled(&cancelled);
  return !cancelled;
}
