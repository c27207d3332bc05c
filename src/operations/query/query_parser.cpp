// The grammar of query strings: conditions, joined by operators and grouped by parentheses.
#include <algorithm>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/text/case_folding.h"
#include "base/text/number_text.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/query_conditions.h"
#include "operations/operations_error.h"
#include "operations/query/category_rename.h"
#include "operations/query/parse_input.h"
#include "operations/query/query_group.h"
#include "operations/query/query_strings.h"
#include "operations/query/query_table.h"

namespace {

constexpr int32_t kAndNumber = 17;
constexpr int32_t kOrNumber = 18;
constexpr int32_t kMaxNesting = 32;

/// The value of a category condition: ":options:" and then a name or a path, or ":name" for one at the top of the tree.
struct CategoryValue {
  bool parse(std::u16string_view value) {
    text = value;
    if (!value.starts_with(u':') || value.starts_with(u"::")) return true;
    const size_t end = value.find(u':', 1);
    if (end == value.npos) return true;
    const std::u16string_view options = value.substr(1, end - 1);
    text = value.substr(end + 1);

    const auto flagFor = [&](std::u16string_view letters, int32_t flag) {
      return options.find_first_of(letters) == options.npos ? 0 : flag;
    };
    flags = flagFor(u"Aa", parse_flag::kCategoriesAbove) | flagFor(u"Bb", parse_flag::kCategoriesBelow) |
            flagFor(u"Rr", parse_flag::kRelatedCategories);
    const size_t first = options.find_first_of(u"0123456789");
    if (first == options.npos) return true;
    id = *asInteger(options.substr(first, options.find_first_not_of(u"0123456789", first) - first));
    return id > 0 || reportError(DataError::kQuerySyntax, options.substr(first));
  }

  /// Beside a number, which would otherwise stand for the category alone, whatever the default is.
  CXString letters() const {
    CXString letters;
    if (flags & parse_flag::kCategoriesAbove) letters += u'a';
    if (flags & parse_flag::kCategoriesBelow) letters += u'b';
    if (flags & parse_flag::kRelatedCategories) letters += u'r';
    return letters;
  }

  int32_t flags;
  int32_t id = LinkCondition::kNoEntry;
  CXString text{};
};

bool finds(QueryOperator op, const CXString& value, const CXString& name) {
  const std::u16string wanted = text::stripUpper(value.view());
  const std::u16string present = text::stripUpper(name.view());
  if (op == QueryOperator::kEqual || op == QueryOperator::kNotEqual) return wanted == present;
  if (op == QueryOperator::kBeginsWith) return present.starts_with(wanted);
  return (op == QueryOperator::kContains || op == QueryOperator::kDoesNotContain) &&
         present.find(wanted) != present.npos;
}

/// Where a condition stands. By that, "is not" finds the records without a value or doesn't.
enum class Standing {
  kOther,
  kBehindOr,
  kAloneBehindAnd,  ///< The only one between its parentheses, which is like standing behind the "and" before them.
};

/// Changes to the text that is being parsed. A place is told by how much of the text was left there.
class TextEdits {
 public:
  explicit TextEdits(std::u16string_view text) : text_(text) {}

  void replaceToken(size_t left, size_t leftBehind, const CXString& value) {
    std::u16string token = u"\"";
    for (const char16_t unit : value.view()) {
      if (unit == u'"' || unit == u'\\') token += u'\\';
      token += unit;
    }
    edits_.push_back({text_.size() - left, left - leftBehind, token + u'"'});
  }

  /// Puts one that goes by a number beside a condition that has found the same thing by its name.
  void addCondition(size_t left, size_t leftBehind, Standing standing, QueryOperator op, const GUID& field,
                    const CXString& number) {
    const bool isNegative = op == QueryOperator::kNotEqual || op == QueryOperator::kDoesNotContain;
    const CXString known = CXString(field.toString()) + (isNegative ? u" != " : u" == ");
    const CXString condition = known + number;
    if (has(condition.view())) return;
    // A group of its own would leave out what has no value at all.
    const bool needsGroup = isNegative ? standing == Standing::kBehindOr : !isInGroupFor(left, leftBehind, known);
    if (needsGroup) insert(left, u"(");
    // Now that it has company, it needs an "and" of its own, behind what every record passes.
    if (isNegative && standing == Standing::kAloneBehindAnd) insert(left, kRecordIDField.toString() + " * && ");
    insert(leftBehind, (isNegative ? u" && " : u" || ") + condition + (needsGroup ? u")" : u""));
  }

  /// False, with the text as it is, when nothing was noted.
  bool applyTo(CXString* text) {
    std::u16string changed(text_);
    // What is inserted before a token stays there.
    std::ranges::stable_sort(edits_, {}, [](const Edit& edit) { return std::pair(edit.start, edit.length); });
    for (auto edit = edits_.rbegin(); edit != edits_.rend(); ++edit)
      changed.replace(edit->start, edit->length, edit->text);
    if (!edits_.empty()) *text = changed;
    return !edits_.empty();
  }

 private:
  struct Edit {
    size_t start;
    size_t length;
    std::u16string text;
  };

  /// As a whole: a longer number means something else.
  bool has(std::u16string_view condition) const {
    size_t found = text_.find(condition);
    while (found != text_.npos && text_.substr(found + condition.size()).find_first_of(u"0123456789") == 0) {
      found = text_.find(condition, found + 1);
    }
    return found != text_.npos;
  }

  /// Whether the condition has got such a group for something else of that name. Nested ones could become too deep.
  bool isInGroupFor(size_t left, size_t leftBehind, const CXString& condition) const {
    const std::u16string_view before = text_.substr(0, text_.size() - left);
    const std::u16string_view behind = text_.substr(text_.size() - leftBehind);
    return before.ends_with(u'(') && behind.starts_with((u" || " + condition).view());
  }

  void insert(size_t left, const CXString& text) {
    edits_.push_back({text_.size() - left, 0, std::u16string(text.view())});
  }

  const std::u16string_view text_;
  std::vector<Edit> edits_;
};

/// Notes what a text needs once a category has another name or place: a condition on the category itself beside each
/// that has found it by its name, and its new path in place of the old one.
class RenameFollower {
 public:
  RenameFollower(TextEdits* edits, const CategoryRename& rename) : edits_(edits), rename_(rename) {}

  const CategoryRename& rename() const { return rename_; }

  /// `options` are those of a category condition in a query for records; null in one for categories.
  void noteName(size_t left, size_t leftBehind, Standing standing, QueryOperator op, const CXString& value,
                const CXString* options) {
    if (!finds(op, value, rename_.oldName()) || finds(op, value, rename_.newName())) return;
    const CXString id = CXString::fromNumber(rename_.id);
    edits_->addCondition(left, leftBehind, standing, op, options ? record_field_uid::kCategories : kRecordIDField,
                         options ? u":" + id + *options + u":" : id);
  }

  void notePath(size_t left, size_t leftBehind, const CXString& value) {
    edits_->replaceToken(left, leftBehind, value);
  }

 private:
  TextEdits* const edits_;
  const CategoryRename& rename_;
};

class CParser {
 public:
  /// Learns what a text in the free form needs.
  void setFollower(RenameFollower* follower) { follower_ = follower; }
  /// Learns, for such a text too, how to mean the same once fields and entries of lists have other names.
  void setNameKeeper(TextEdits* edits) { nameKeeper_ = edits; }
  /// Paths to these categories, which are in order, lead nowhere.
  void setGone(std::span<const int32_t> gone) { gone_ = gone; }

  /// `together` may be null.
  CParser(std::u16string_view text, uint8_t language, IDatabase* database, int32_t flags, SearchedTogether* together)
      : input_(text, !quIsComplexQuery(text)),
        languages_(language),
        database_(database),
        flags_(flags),
        together_(together) {}

  /// A query that is null finds nothing.
  bool parse(const CXString& tableName, CInterfacePtr<IQuery>* query) {
    QueryTable table(database_, tableName, languages_);
    if (!table.load() || !parseGroup(table, Combination::kOr, query)) return false;
    if (stopped_) *query = nullptr;
    return true;
  }

 private:
  /// Of parentheses, with what is being read there.
  struct Level {
    const Level* outer;
    bool isFirst = true;
    Combination combination = Combination::kOr;
  };

  /// Of the condition that has just been read.
  Standing standing() const {
    CParseInput rest = input_;
    const Level* level = level_;
    while (level->isFirst && level->outer && rest.acceptChar(u')')) level = level->outer;
    const bool isAlone = level != level_;
    const bool isBehindAnd = level->combination == Combination::kAnd;
    if (level->isFirst || isAlone != isBehindAnd) return Standing::kOther;
    return isAlone ? Standing::kAloneBehindAnd : Standing::kBehindOr;
  }

  bool parseGroup(QueryTable& table, Combination combination, CInterfacePtr<IQuery>* result) {
    QueryGroup group(table.name(), flags_ & parse_flag::kEmptyValuesDiffer ? EmptyValues::kAlwaysDiffer
                                                                           : EmptyValues::kDifferBehindAnd);
    Level level{level_};
    const ScopedValue<const Level*> inside(level_, &level);
    for (bool first = true; !stopped_ && input_.hasMore() && !(nesting_ && input_.peekChar(u')')); first = false) {
      if (first && input_.isTabbed()) input_.acceptChar(u'\t');
      if (!first && !parseOperator(&combination)) return false;
      level.isFirst = first;
      level.combination = combination;

      CInterfacePtr<IQuery> item;
      if (!input_.isTabbed() && input_.acceptChar(u'(')) {
        if (!parseNested(table, combination, &item)) return false;
      } else if (!parseCondition(table, combination, group, &item)) {
        return false;
      }
      if (!group.add(item, combination)) return false;
    }
    *result = group.query();
    return true;
  }

  /// What follows an opening parenthesis, with the closing one.
  bool parseNested(QueryTable& table, Combination combination, CInterfacePtr<IQuery>* result) {
    if (nesting_ >= kMaxNesting) return fail(DataError::kQuerySyntax, "(");
    const ScopedValue deeper(nesting_, nesting_ + 1);
    return parseGroup(table, combination, result) && (stopped_ || input_.expectChar(u')'));
  }

  CXString nextOperatorToken() {
    if (input_.isTabbed()) input_.acceptChar(u'\n');
    return input_.nextToken();
  }

  bool parseOperator(Combination* combination) {
    CXString token = nextOperatorToken();
    if (input_.isTabbed() && token.isEmpty()) {
      if (!input_.expectChar(u'\r')) return false;
      token = nextOperatorToken();
    }
    constexpr QueryWord kWords[] = {kWordOr, kWordAnd};
    const auto number = asInteger(token);
    const auto word = token == "||" || number == kOrNumber    ? kWordOr
                      : token == "&&" || number == kAndNumber ? kWordAnd
                                                              : languages_.findWord(token, kWords);
    if (!word) return fail(DataError::kQuerySyntax, token);
    *combination = word == kWordOr ? Combination::kOr : Combination::kAnd;
    return endCell();
  }

  bool endCell() { return !input_.isTabbed() || input_.expectChar(u'\t'); }

  /// Whether another of the searched databases has what this one lacks.
  template <class Test>
  bool isElsewhere(const CXString& tableName, const Test& test) {
    const ErrorSilencer quiet;
    const auto has = [&](IDatabase* database) {
      QueryTable table(database, tableName, languages_);
      return database != database_ && table.load() && test(table);
    };
    const bool found = together_ && std::ranges::any_of(together_->databases, has);
    if (found) together_->hasGaps = true;
    return found;
  }

  bool countsAsEmpty(const QueryTable& table, const CXString& fieldToken) {
    return !table.hasUnindexedField(fieldToken) &&
           isElsewhere(table.name(), [&](QueryTable& other) { return other.findField(fieldToken) != nullptr; });
  }

  bool parseCondition(QueryTable& table, Combination combination, QueryGroup& group, CInterfacePtr<IQuery>* item) {
    input_.hasMore();
    conditionLeft_ = input_.remaining();
    const CXString fieldToken = input_.nextToken();
    const size_t leftBehind = input_.remaining();
    const tFieldDesc* field = table.findField(fieldToken);
    const auto lasting = nameKeeper_ && field ? QueryTable::lastingToken(*field, fieldToken) : std::nullopt;
    if (lasting) nameKeeper_->replaceToken(conditionLeft_, leftBehind, *lasting);
    if (!field && !countsAsEmpty(table, fieldToken)) {
      const int32_t tolerance = flags_ & parse_flag::kUnknownFieldGroup;
      stopped_ = tolerance == parse_flag::kUnknownFieldFindsNothing || tolerance == parse_flag::kUnknownFieldTolerated;
      return stopped_ || reportError(DataError::kUnknownField, fieldToken);
    }

    ComparisonList offered = kAllComparisons;
    if (field) quGetComparisonIDList(field->uid, field->type.type, field->interpretation, field->indexKind, &offered);
    const auto comparison = endCell() ? languages_.findComparison(input_.nextToken(), offered) : std::nullopt;
    QueryOperator op{};
    if (!comparison || !quGetComparisonFromID(*comparison, &op)) return false;

    const QueryGroup::Place place = group.placeFor(op, combination);
    *item = place.query;
    if (!place.query) return false;
    const bool needsValue = op != QueryOperator::kHasValue && op != QueryOperator::kHasNoValue;
    if (needsValue && !endCell()) return false;
    bool parsed = false;
    if (!field) {
      if (needsValue) input_.nextToken();
      parsed = addConditionOnNothing(place, op);
    } else if (needsValue) {
      parsed = parseValue(table, *field, place.combination, op, place.query);
    } else {
      parsed = field->id == pseudo_field::kCategories
                   ? addCategory(place.query, place.combination, op, {0})
                   : ConditionValue::none().addTo(place.query, place.combination, field->id, op);
    }
    if (input_.isTabbed()) {
      if (!needsValue) input_.acceptChar(u'\t');
      input_.acceptChar(u'\r');
    }
    return parsed;
  }

  bool parseValue(QueryTable& table, const tFieldDesc& field, Combination combination, QueryOperator op,
                  IQuery* query) {
    input_.hasMore();
    const size_t left = input_.remaining();
    const CXString text = input_.nextToken(field.indexKind & index_bits::kWords);
    if (follower_) followRename(table, field, op, text, left);
    const auto number = nameKeeper_ ? table.numberOfEntry(field, text, flags_) : std::nullopt;
    if (number && isOrder(op)) {
      // Beside "more than this one", a condition on the entry itself would find it, too.
      nameKeeper_->replaceToken(left, input_.remaining(), *number + text);
    } else if (number) {
      nameKeeper_->addCondition(conditionLeft_, input_.remaining(), standing(), op, field.uid, *number);
    }
    if (field.id == pseudo_field::kCategories) return parseCategory(table, text, combination, op, query);
    if (field.uid == record_field_uid::kThumbnail) return table.addSimilarity(query, combination, op, text);
    if (together_ && field.type.type == BaseType::kStringList) {
      noteUnknownEntry(*together_, languages_, table.name(), field.uid.toString(), op, text, flags_);
    }
    const auto value = table.parseValue(field, text, flags_);
    if (value && field.type.type == BaseType::kInteger && isOrder(op) && text::readInteger(text.toUtf8()) > INT32_MAX) {
      return fail(DataError::kQuerySyntax, text);
    }
    return value && value->addTo(query, combination, field.id, op);
  }

  void followRename(const QueryTable& table, const tFieldDesc& field, QueryOperator op, const CXString& text,
                    size_t left) {
    const size_t leftBehind = input_.remaining();
    const CategoryRename& rename = follower_->rename();
    if (rename.newPath.empty()) {
      if (field.id == pseudo_field::kCategories) followDeletion(rename, text, left);
      return;
    }
    if (table.name() == table_name::kCategories && field.uid == category_field_uid::kName) {
      const bool isQuoted = text.length() > 2 && text.startsWith("'");
      const CXString name = isQuoted ? text.substring(1, text.length() - 2) : text;
      follower_->noteName(conditionLeft_, leftBehind, standing(), op, name, nullptr);
    }
    CategoryValue category{flags_};
    const ErrorSilencer whatCannotBeReadStays;
    if (field.id != pseudo_field::kCategories || !category.parse(text.view()) || category.text.isEmpty()) return;
    if (category.text.view().find(u':') != std::u16string_view::npos) {
      const auto path = table.renamedPath(category.text, rename);
      const std::u16string_view options = text.view().substr(0, text.length() - category.text.length());
      if (path && !rename.isAhead) follower_->notePath(left, leftBehind, options + *path);
    } else if (category.id == LinkCondition::kNoEntry) {
      const CXString letters = category.letters();
      follower_->noteName(conditionLeft_, leftBehind, standing(), op, category.text, &letters);
    }
  }

  /// A condition that knows the category by its number goes on to mean the one that is made again in its place.
  void followDeletion(const CategoryRename& rename, const CXString& text, size_t left) {
    CategoryValue category{flags_};
    const ErrorSilencer whatCannotBeReadStays;
    if (!category.parse(text.view()) || category.id != rename.id || !category.text.isEmpty()) return;
    follower_->notePath(left, input_.remaining(), text + joinCategoryPath(rename.oldPath));
  }

  /// A number that has no room for its sign equals itself, but would come before all others.
  static bool isOrder(QueryOperator op) {
    using enum QueryOperator;
    return op == kLess || op == kLessOrEqual || op == kGreaterOrEqual || op == kGreater;
  }

  bool parseCategory(QueryTable& table, const CXString& text, Combination combination, QueryOperator op,
                     IQuery* query) {
    CategoryValue category{flags_};
    if (!category.parse(text.view())) return false;
    if (category.text.view().find(u':') != std::u16string_view::npos) {
      const auto findIn = [&](const QueryTable& searched) { return searched.findCategory(category.text); };
      std::optional<int32_t> id;
      const SavedError missing = SavedError::of([&] { id = findIn(table); });
      if (id && std::ranges::binary_search(gone_, *id)) id.reset();
      // Beside a number, it is where that category was until it was deleted.
      const bool isTolerated = category.id != LinkCondition::kNoEntry ||
                               ((flags_ & parse_flag::kUnknownPathTolerated) && op == QueryOperator::kEqual);
      if (!id && !follower_ && !isTolerated && !isElsewhere(table.name(), findIn)) {
        missing.report();
        return false;
      }
      // No category has the path for its name, so that no record is in it.
      category.id = id.value_or(category.id);
    }
    if (input_.isTabbed() || category.id != LinkCondition::kNoEntry || !category.text.isEmpty() ||
        !input_.acceptChar(u'(')) {
      if (together_ && category.id == LinkCondition::kNoEntry) {
        noteUnknownCategory(*together_, languages_, op, category.text);
      }
      return addCategory(query, combination, op, category);
    }

    QueryTable categories(database_, table_name::kCategories, languages_);
    CInterfacePtr<IQuery> inner;
    const ScopedValue<const Level*> onItsOwn(level_, nullptr);
    if (!categories.load() || !parseNested(categories, combination, &inner)) return false;
    if (stopped_) return true;
    if (!inner) return fail(DataError::kQuerySyntax, "()");
    return SUCCEEDED(queryInterface<IQuery3>(query)->addLinkSubQueryCondition(
        combination, &records_, table_name::kCategories, table_name::kRecordCategoryRelations, op, inner,
        category.flags));
  }

  bool addCategory(IQuery* query, Combination combination, QueryOperator op, const CategoryValue& category) const {
    return SUCCEEDED(query->addLinkCondition(combination, &records_, table_name::kCategories,
                                             table_name::kRecordCategoryRelations, op, category.id, &category.text,
                                             category.flags));
  }

  const CXString records_ = table_name::kAssetRecords;
  CParseInput input_;
  const CParserLanguages languages_;
  IDatabase* const database_;
  const int32_t flags_;
  SearchedTogether* const together_;
  RenameFollower* follower_ = nullptr;
  TextEdits* nameKeeper_ = nullptr;
  std::span<const int32_t> gone_;
  size_t conditionLeft_ = 0;  ///< Of the input, where the condition begins.
  const Level* level_ = nullptr;
  int32_t nesting_ = 0;
  bool stopped_ = false;  ///< By an unknown field that is tolerated.
};

}  // namespace

bool quFromString(const CXString& text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                  IQuery** result, SearchedTogether* together) {
  const CXString table = categories ? CXString(table_name::kCategories) : CXString(table_name::kAssetRecords);
  const std::u16string_view trimmed = text.view().substr(0, text.view().find_last_not_of(u"\r\n") + 1);
  CInterfacePtr<IQuery> query;
  if (!trimmed.empty() && !CParser(trimmed, language, database, flags, together).parse(table, &query)) return false;
  if (!query) {
    query = newQuery(table);
    if (!query || FAILED(query->setQueryType(QueryType::kNoRecords))) return false;
  }
  return SUCCEEDED(query.handOut(result));
}

namespace {

/// For a text in either form. Follows the category, or without one keeps the names.
bool changeText(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                const CategoryRename* rename) {
  const ErrorSilencer whatCannotBeReadStays;
  CXString free = *text;
  if (free.trimmed().isEmpty() || (!quIsComplexQuery(free) && !quConvertToComplexQuery(&free))) return false;
  TextEdits edits(free.view());
  std::optional<RenameFollower> follower;
  CParser parser(free.view(), language, database, flags, nullptr);
  if (rename) {
    parser.setFollower(&follower.emplace(&edits, *rename));
  } else {
    parser.setNameKeeper(&edits);
  }
  CInterfacePtr<IQuery> query;
  const CXString table = categories ? CXString(table_name::kCategories) : CXString(table_name::kAssetRecords);
  return parser.parse(table, &query) && edits.applyTo(text);
}

}  // namespace

bool quFollowRename(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags,
                    const CategoryRename& rename) {
  return changeText(text, language, database, categories, flags, &rename);
}

bool quKeepNames(CXString* text, uint8_t language, IDatabase* database, bool categories, int32_t flags) {
  return changeText(text, language, database, categories, flags, nullptr);
}

bool quOutlivesCategories(const CXString& text, uint8_t language, IDatabase* database, int32_t flags,
                          std::span<const int32_t> gone) {
  const ErrorSilencer theAnswerSaysIt;
  CParser parser(text.view().substr(0, text.view().find_last_not_of(u"\r\n") + 1), language, database, flags, nullptr);
  parser.setGone(gone);
  CInterfacePtr<IQuery> query;
  return !text.contains(u":") || parser.parse(table_name::kAssetRecords, &query);
}

bool quQueryListFromString(const CXString& text, uint8_t language, IAssetTagSuperCollection* collection,
                           bool categories, int32_t flags, CListOf<tQueryRec>* queries) {
  flags = (flags & ~parse_flag::kUnknownFieldGroup) | parse_flag::kUnknownFieldFindsNothing;
  int32_t count = 0;
  if (FAILED(collection->countCatalogs(&count))) return false;
  std::vector<tQueryRec> entries(count);
  SearchedTogether together;
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<ICatalog> catalog;
    CInterfacePtr<IDatabase> database;
    if (FAILED(collection->getIndCatalog(i, catalog.out(), &entries[i].catalogID, nullptr, nullptr)) ||
        FAILED(catalog->getDatabase(database.out()))) {
      return false;
    }
    together.databases.push_back(database);
  }
  for (int32_t i = 0; i < count; ++i) {
    if (!quFromString(text, language, together.databases[i], categories, flags, entries[i].query.out(), &together) ||
        !queries->append(entries[i])) {
      return false;
    }
  }
  return true;
}

bool quIsComplexQuery(const CXString& text) {
  constexpr int kMaxTabs = 3;
  int tabs = 0;
  int minimum = 1;
  bool hasText = false;
  char16_t previous = 0;
  for (const char16_t unit : text.view()) {
    if (unit == u'\t') {
      if (++tabs > kMaxTabs) return true;
    } else if (unit == u'\n' || unit == u'\r') {
      if (tabs < minimum && unit == u'\n' && previous != u'\r') return true;
      tabs = 0;
      minimum = 2;
      hasText = false;
    } else {
      hasText = true;
    }
    previous = unit;
  }
  return hasText && tabs < minimum;
}
