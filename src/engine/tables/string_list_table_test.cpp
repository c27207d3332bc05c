#include "engine/tables/table_test_support.h"

namespace table_testing {
namespace {

constexpr uint8_t kEnglish = 1;
constexpr uint8_t kUninstalledLanguage = 200;

/// Keeps the order of the IDs from what it hears.
class Follower final : public ComObject<INotifyStringListTable> {
 public:
  HRESULT stringAdded(int32_t id, int32_t position) override {
    ids.insert(ids.begin() + position, id);
    return S_OK;
  }
  HRESULT stringChanged(int32_t) override { return S_OK; }
  HRESULT stringRemoved(int32_t id) override {
    std::erase(ids, id);
    return S_OK;
  }

  IDs ids;
};

class StringList : public ::testing::Test {
 protected:
  CInterfacePtr<IStringListTable> newList(const CXString& name) {
    catalog_.addTable(name, TableKind::kStringList);
    return catalog_.tables->tableAs<IStringListTable>(name);
  }
  static std::string listed(IStringListTable* list, uint8_t language) {
    std::string all;
    int32_t count = 0;
    EXPECT_OK(list->countStrings(&count));
    for (int32_t position = 0; position < count; ++position) {
      int32_t id = 0;
      CXString text;
      bool exact = false;
      EXPECT_OK(list->getStringAt(position, language, &id, &text, &exact));
      all += std::to_string(id) + (exact ? "=" : "~") + text.toUtf8() + ' ';
    }
    return all;
  }

  BareCatalog catalog_;
};

TEST_F(StringList, PlacesStringsAndGivesNoIDTwice) {
  const auto list = newList(u"Status");
  const auto follower = makeObject<Follower>();
  ASSERT_OK(list.as<IUpdateSource>()->addListener(INotifyStringListTable::kIID, follower));
  ASSERT_OK(list->appendString(kEnglish, u"a", nullptr));
  ASSERT_OK(list->insertStringAt(kEnglish, u"b", 1, nullptr));
  ASSERT_OK(list->removeStringByID(1));
  ASSERT_OK(list->insertStringBeside(kEnglish, u"c", 0, StringPlacement::kBefore, nullptr));
  ASSERT_OK(list->insertStringBesideWithID(kEnglish, u"d", 0, StringPlacement::kAfter, 10));
  EXPECT_FAILS(list->appendStringWithID(kEnglish, u"x", 10), TableError::kStringIDTaken);
  EXPECT_FAILS(list->insertStringAt(kEnglish, u"x", 4, nullptr), TableError::kBadArgument);
  EXPECT_FAILS(list->removeStringAt(3), TableError::kBadArgument);
  EXPECT_FAILS(list->setString(1, kEnglish, u"x"), TableError::kNotFound);
  ASSERT_OK(list->appendString(kEnglish, u"e", nullptr));
  EXPECT_THAT(follower->ids, ElementsAre(2, 0, 10, 12));

  catalog_.reopen();
  EXPECT_EQ(listed(catalog_.tables->tableAs<IStringListTable>(u"Status"), kEnglish), "2=c 0=a 10=d 12=e ");
  EXPECT_FAILS(list->removeStringAt(0), TableError::kTableClosed);
}

TEST_F(StringList, ACopyKeepsTheOrderAndEveryLanguage) {
  const auto list = newList(u"Status");
  ASSERT_OK(list->appendStringWithID(kEnglish, u"nine", 9));
  ASSERT_OK(list->appendStringWithID(kEnglish, u"five", 5));
  ASSERT_OK(list->setString(9, kUninstalledLanguage, u"nau"));
  ASSERT_OK(list->appendStringWithID(kEnglish, u"gone", 20));
  ASSERT_OK(list->removeStringByID(20));
  const auto copy = newList(u"Copy");
  ASSERT_OK(copy.as<ITablePrivate>()->copyLayoutFrom(list));
  ASSERT_OK(copy->appendString(kEnglish, u"new", nullptr));
  EXPECT_EQ(listed(copy, kUninstalledLanguage), "9=nau 5~five 22~new ");
}

}  // namespace
}  // namespace table_testing
