#include "services/pack/orvid_package.h"

#include "services/classes_error.h"
#include "tests/support/results.h"

namespace {

constexpr FourCC kA = "AAAA"_fcc;
constexpr FourCC kB = "BBBB"_fcc;

TEST(Package, KeepsOrderAndTypesThroughTheOtherByteOrderAndXML) {
  const auto list = makeObject<COrvidPackage>();
  ASSERT_TRUE(list->initializeAsList() && list->putInt32At(2, COrvidPackage::kAppend) && list->putInt16At(1, 0));
  EXPECT_FALSE(list->putInt32At(3, 3));
  const auto record = makeObject<COrvidPackage>();
  ASSERT_TRUE(record->initializeAsRecord() && record->putUString(kA, u"x") && record->putPackage(kB, *list.get()));
  ASSERT_TRUE(record->putUString(kA, u"größer"));

  std::vector<uint8_t> foreign(record->getDataSize());
  CXString text;
  ASSERT_TRUE(record->getData(foreign, kPackForeignOrder) && record->initializeFromData(foreign));
  EXPECT_EQ(foreign[0], 'r');
  ASSERT_TRUE(record->getAsXML(&text) && record->initializeFromString(text));

  FourCC key = 0;
  int32_t number = 0;
  EXPECT_TRUE(record->getIndKey(0, &key) && key == kA);
  EXPECT_FALSE(record->getIndKey(2, &key));
  EXPECT_TRUE(record->getUString(kA, &text) && text == u"größer");
  ASSERT_TRUE(record->getPackage(kB, list));
  EXPECT_FALSE(list->getInt32At(0, &number));
  EXPECT_TRUE(list->getInt32At(1, &number) && number == 2);
  EXPECT_FAILS(toResult(record->initializeFromData(bytesOf(std::string("what ever")))), ClassesError::kUnknownPackType);
}

}  // namespace
