// Random records and random queries, with SQLite as the judge.
#include <sqlite3.h>

#include <random>

#include "engine/query/query_test_support.h"

using namespace query_testing;

namespace {

class Judge {
 public:
  Judge() {
    sqlite3_open(":memory:", &database_);
    run("CREATE TABLE t(id INTEGER PRIMARY KEY, f1 COLLATE NOCASE, f2, f3, f4, f5, f6, f7, f8)");
  }
  ~Judge() { sqlite3_close(database_); }

  IDs run(const std::string& sql) {
    IDs ids;
    const auto take = [](void* target, int, char** columns, char**) {
      static_cast<IDs*>(target)->push_back(std::atoi(columns[0]));
      return 0;
    };
    EXPECT_EQ(sqlite3_exec(database_, sql.c_str(), take, &ids, nullptr), SQLITE_OK) << sqlite3_errmsg(database_);
    return ids;
  }

 private:
  sqlite3* database_ = nullptr;
};

using Value = std::variant<CXString, int32_t, bool, double, int64_t>;

std::string sqlOf(int32_t field, const Value& value) {
  if (field == kDate) return std::to_string(static_cast<uint32_t>(std::get<int32_t>(value)));
  return std::visit(
      []<class T>(const T& plain) {
        if constexpr (std::is_same_v<T, CXString>) {
          return "'" + plain.toUtf8() + "'";
        } else {
          return std::to_string(plain);
        }
      },
      value);
}

class QueryModel : public ::testing::Test {
 protected:
  int32_t below(size_t limit) { return static_cast<int32_t>(random_() % limit); }
  template <class T>
  T oneOf(std::initializer_list<T> choices) {
    return choices.begin()[below(choices.size())];
  }

  std::string word() {
    if (below(8) == 0) return "rare" + std::to_string(below(2000));
    // The long ones differ only where an index key ends.
    const std::string stem(47, 'x');
    return oneOf<std::string>(
        {"sun", "Sunset", "SET", "new", "York", "yorkshire", "a", stem, stem + "y", stem + "yz", stem + "yw"});
  }

  std::string words(int32_t count) {
    std::string text = word();
    while (--count > 0) text += ' ' + word();
    return text;
  }

  Value valueFor(int32_t field) {
    switch (field) {
      case kTitle:
        return CXString(below(20) == 0 ? std::string(4999, 'x') + oneOf({'a', 'b'}) : word());
      case kNotes:
      case kCaption:
        return CXString(words(below(30) == 0 ? 200 : 1 + below(4)));
      case kDate:
        return static_cast<int32_t>(below(16) * 0x11111111u);
      case kFlag:
        return below(2) == 1;
      case kRatio:
        return (below(9) - 4) / 4.0;
      case kBytes:
        return (below(9) - int64_t{4}) * 5'000'000'000;
      default:
        return oneOf({INT32_MIN, INT32_MAX, below(9) - 4, below(9) - 4, below(400)});
    }
  }

  /// A record that sets or removes some fields, and the same for the judge.
  std::pair<CInterfacePtr<IRecord>, std::string> randomChange(bool removes) {
    const auto values = newRecordPack();
    const auto change = newRecord();
    std::string sql = "UPDATE t SET id = id";
    for (int32_t field = kTitle; field <= kBytes; ++field) {
      const int32_t choice = below(6);
      if (choice == 0 && removes) {
        change->markUndefined(field);
        sql += ", f" + std::to_string(field) + " = NULL";
      } else if (choice > 1) {
        const Value value = valueFor(field);
        std::visit([&](const auto& plain) { packs::put(values, field, plain); }, value);
        sql += ", f" + std::to_string(field) + " = " + sqlOf(field, value);
      }
    }
    change->setValuesPack(values);
    return {change, sql + " WHERE id = "};
  }

  void changeRecords(int32_t steps) {
    while (steps-- > 0) {
      const int32_t choice = ids_.empty() ? 0 : below(6);
      const auto [change, sql] = randomChange(choice >= 3);
      if (choice < 3) {
        const std::string id = std::to_string(ids_.emplace_back(catalog_.store(change)));
        judge_.run("INSERT INTO t(id) VALUES(" + id + ");" + sql + id);
        continue;
      }
      const int32_t id = ids_[below(ids_.size())];
      ASSERT_OK(choice < 5 ? catalog_.table()->updateRecord(id, change) : catalog_.table()->deleteRecord(id));
      judge_.run((choice < 5 ? sql : "DELETE FROM t WHERE id = ") + std::to_string(id));
      if (choice == 5) std::erase(ids_, id);
    }
  }

  QueryOperator operatorFor(int32_t field) {
    if (below(10) == 0) return oneOf({kHasValue, kHasNoValue});
    if (field == kTitle) return oneOf({kBeginsWith, kEqual, kNotEqual});
    if (field == kNotes || field == kCaption) return oneOf({kContains, kDoesNotContain});
    if (field == kFlag) return oneOf({kEqual, kNotEqual});
    return oneOf({kLess, kLessOrEqual, kEqual, kNotEqual, kGreaterOrEqual, kGreater});
  }

  /// Adds a condition and answers it in SQL. Joined by AND, a record without a value is "not equal" to anything.
  std::string addCondition(CInterfacePtr<IQuery> query, Combination written, Combination effective) {
    const int32_t field = below(9) == 0 ? pseudo_field::kRecordID : kTitle + below(kBytes);
    const QueryOperator op = operatorFor(field);
    const std::string column = field < 0 ? "id" : "f" + std::to_string(field);
    if (op == kHasValue || op == kHasNoValue) {
      with(query, written, field, op);
      return column + (op == kHasValue ? " NOTNULL" : " ISNULL");
    }

    Value value = valueFor(field);
    if (field == kNotes) value = CXString(words(1 + below(2))).substring(below(2)) + CXString(oneOf({"", "", " s"}));
    if (field == kCaption) value = CXString(words(1 + below(2)));
    if (value == Value(CXString())) value = CXString("e");
    std::visit([&](const auto& plain) { with(query, written, field, op, plain); }, value);

    const std::string text = sqlOf(field, value);
    const std::string contains =
        field == kCaption ? "' '||f3||' ' LIKE '% '||" + text + "||' %'" : "f2 LIKE '%'||" + text + "||'%'";
    const std::map<QueryOperator, std::string> tests = {{kBeginsWith, column + " LIKE " + text + "||'%'"},
                                                        {kContains, contains},
                                                        {kDoesNotContain, "NOT " + contains},
                                                        {kLess, column + " < " + text},
                                                        {kLessOrEqual, column + " <= " + text},
                                                        {kEqual, column + " = " + text},
                                                        {kNotEqual, column + " <> " + text},
                                                        {kGreaterOrEqual, column + " >= " + text},
                                                        {kGreater, column + " > " + text}};
    const bool passesWithoutValue = effective == kAnd && (op == kNotEqual || op == kDoesNotContain);
    return "ifnull(" + tests.at(op) + (passesWithoutValue ? ", 1)" : ", 0)");
  }

  static std::string joined(const std::string& left, Combination combination, const std::string& right) {
    return left.empty() ? right : "(" + left + (combination == kAnd ? " AND " : " OR ") + right + ")";
  }

  /// `outer` is how the query joins what was found before it.
  std::pair<CInterfacePtr<IQuery>, std::string> randomQuery(Combination outer, int32_t depth) {
    std::string sql;
    if (depth > 0 && below(3) == 0) {
      const auto complex = newComplexQuery();
      for (int32_t i = 0, count = 2 + below(2); i < count; ++i) {
        const Combination combination = i == 0 ? kOr : oneOf({kAnd, kOr});
        const auto [item, itemSql] = randomQuery(combination, depth - 1);
        complex->appendItem(item);
        sql = joined(sql, combination, itemSql);
      }
      complex.as<IQuery2>()->setCombination(outer);
      return {complex.as<IQuery>(), sql};
    }
    const auto query = newQuery(table_name::kAssetRecords);
    for (int32_t i = 0, count = 1 + below(3); i < count; ++i) {
      const Combination written = i == 0 ? outer : oneOf({kAnd, kOr});
      sql = joined(sql, written, addCondition(query, written, i == 0 && count > 1 ? kOr : written));
    }
    return {query, sql};
  }

  void compareQueries(int32_t count) {
    const auto table = catalog_.browsing();
    while (count-- > 0) {
      const int32_t mode = below(4);
      const Combination outer = mode == 1 ? kAnd : kOr;
      const auto [query, sql] = randomQuery(outer, 2);
      const std::string listed = mode == 3 ? "id % 41 = 7" : "id % 3 > 0";
      const auto list = newIDList(judge_.run("SELECT id FROM t WHERE " + listed));
      constexpr std::array kFinds{&ITableBrowsing::findRecords, &ITableBrowsing::findAndRestrict,
                                  &ITableBrowsing::findAndExtend, &ITableBrowsing::keepFound};
      ASSERT_OK((table->*kFinds[mode])(query, list)) << sql;
      const std::string all = joined(mode == 0 ? "" : listed, mode == 3 ? kAnd : outer, sql);
      ASSERT_EQ(id_lists::read(list), judge_.run("SELECT id FROM t WHERE " + all + " ORDER BY id")) << all;
    }
  }

  std::mt19937 random_{5};
  SearchedCatalog catalog_;
  Judge judge_;
  IDs ids_;
};

TEST_F(QueryModel, AgreesWithSqliteAfterChangesReopeningAndRebuilding) {
  for (int round = 0; round < 3; ++round) {
    changeRecords(250);
    ASSERT_NO_FATAL_FAILURE(compareQueries(250));
  }
  catalog_.reopen();
  ASSERT_NO_FATAL_FAILURE(compareQueries(250));
  ASSERT_OK(catalog_.browsing()->rebuildIndexes(nullptr, nullptr));
  compareQueries(250);
}

}  // namespace
