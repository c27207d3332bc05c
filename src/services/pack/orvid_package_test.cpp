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

TEST(Package, CanBePutIntoItselfAndSurvivesAnyDamagedByte) {
  const auto list = makeObject<COrvidPackage>();
  const auto record = makeObject<COrvidPackage>();
  ASSERT_TRUE(list->initializeAsList() && list->putUStringAt(u"text", 0) && list->putPackageAt(*list.get(), 0) &&
              list->putPackageAt(*list.get(), COrvidPackage::kAppend));
  ASSERT_TRUE(record->initializeAsRecord() && record->putPackage(kA, *list.get()) &&
              record->putPackage(kB, *record.get()) && record->deleteItem("None"_fcc));
  CXString text;
  ASSERT_TRUE(record->getPackage(kB, list) && list->getPackage(kA, list) && list->getPackageAt(0, list));
  EXPECT_TRUE(list->getUStringAt(0, &text) && text == u"text");

  const ErrorSilencer quiet;
  for (const tPackByteOrder order : {kPackMachineOrder, kPackForeignOrder}) {
    std::vector<uint8_t> image(record->getDataSize());
    ASSERT_TRUE(record->getData(image, order));
    for (uint8_t& byte : image) {
      byte ^= 0xFF;
      const auto damaged = makeObject<COrvidPackage>();
      if (damaged->initializeFromData(image)) {
        if (damaged->getPackage(kA, list) && list->putInt32At(1, 1)) list->deleteItemAt(2);
        damaged->getAsXML(&text);
        if (damaged->putUString(kA, u"new")) {
          EXPECT_TRUE(damaged->getUString(kA, &text) && text == u"new");
        }
      }
      byte ^= 0xFF;
    }
  }
}

}  // namespace
