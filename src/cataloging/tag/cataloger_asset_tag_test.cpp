#include "cataloging/tag/cataloger_asset_tag.h"

#include <gmock/gmock.h>

#include "base/values/value_objects.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/picture_reduction.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/fields/field_def.h"
#include "tests/support/cataloging_rig.h"

namespace {

using namespace record_field_uid;

constexpr CLSID kModule = "11111111-0000-0000-0000-000000000001"_guid;
// The module describes the catalog's own fields, so any two of them can stand for its fields.
constexpr GUID kFirst = kSoftware;
constexpr GUID kSecond = kServerName;

class CatalogerAssetTag : public CatalogingTest {
 protected:
  void link(const GUID& target, std::initializer_list<GUID> sources, bool combine = false) {
    CFieldDef field;
    ASSERT_TRUE(field.initialize(env_, catalog(), LayoutKind::kRecords, target));
    for (const GUID& source : sources) ASSERT_TRUE(field.AddLink(INT16_MAX, kModule, source));
    ASSERT_TRUE(field.SetAddingReadAll(combine) && field.Save());
  }

  CInterfacePtr<CCatalogerAssetTag> start(CatalogingStep step = CatalogingStep::kAdding) {
    const auto describer = makeObject<CCatalogerAssetTag>(env_, catalog(), categories(), nullptr);
    auto tag = makeObject<CCatalogerAssetTag>(env_, catalog(), categories(), nullptr);
    EXPECT_EQ(catalog()->newAssetTag(record_.out()), S_OK);
    EXPECT_EQ(tag->initialize(record_.as<IAssetInformation>(), step), S_OK);
    EXPECT_EQ(tag->setSource(kModule, describer.as<IFieldSupport>()), S_OK);
    return tag;
  }

  CInterfacePtr<IAssetTag> record_;
};

TEST_F(CatalogerAssetTag, TheFirstValueStaysUnlessTextsCombine) {
  link(kCaption, {kFirst, kSecond});
  link(kDescription, {kFirst, kSecond}, true);
  const auto tag = start();
  tag->setString(kFirst, u"one");
  tag->setString(kSecond, u"two");
  EXPECT_EQ(text(record_, kCaption), u"one");
  EXPECT_EQ(text(record_, kDescription), u"one\rtwo");
}

TEST_F(CatalogerAssetTag, ConvertsWhatItCan) {
  const auto tag = start();
  tag->setDouble(kDataSize, -2.75);
  tag->setLong(kCaption, -5);
  tag->setString(kDontDelete, u"FALSE");
  int32_t number = 0;
  bool truth = true;
  EXPECT_EQ(tag->getLong(kDataSize, &number), S_OK);
  EXPECT_EQ(number, -2);
  EXPECT_EQ(text(record_, kCaption), u"-5");
  EXPECT_EQ(tag->getBool(kDontDelete, &truth), S_OK);
  EXPECT_FALSE(truth);

  const ErrorKeeper pending;
  EXPECT_EQ(tag->setString(kAssetCreated, u"no date"), S_OK);
  EXPECT_TRUE(isPendingError(CatalogingError::kTextNotConvertible));
  EXPECT_TRUE(cataloging::wants(tag, kAssetCreated));
}

TEST_F(CatalogerAssetTag, MakesACategoryOfEachLine) {
  link(kCategories, {kFirst});
  start()->setString(kFirst, u"red\r\ngreen\n\nblue");
  EXPECT_THAT(categoryNames(record_), testing::ElementsAre(u"red", u"green", u"blue"));
}

TEST_F(CatalogerAssetTag, IsReadOnlyWhileWritingBack) {
  const ErrorKeeper pending;
  EXPECT_EQ(start(CatalogingStep::kWritingBack)->setString(kCaption, u"text"), E_FAIL);
  EXPECT_EQ(text(record_, kCaption), u"(none)");
}

TEST(PictureReduction, KeepsProportionsAndNeverEnlarges) {
  using Format = std::array<uint32_t, 3>;
  const std::pair<Format, Format> cases[] = {{{24, 400, 300}, {24, 256, 192}},
                                             {{32, 300, 400}, {24, 192, 256}},
                                             {{8, 100, 50}, {8, 100, 50}},
                                             {{24, 1000, 1}, {24, 256, 1}},
                                             {{1, 513, 300}, {8, 256, 150}}};
  for (const auto& [from, to] : cases) {
    CInterfacePtr<IPixmap> source;
    componentsFactory()->newPixmap(source.out());
    source.as<IPixmapOperations>()->setFormat(from[0], from[1], from[2]);
    const auto reduced = cataloging::reducePicture(source, {.longestEdge = 256, .highQuality = 1});
    ASSERT_TRUE(reduced);
    Format got{};
    reduced->getDimensions(&got[0], &got[1], &got[2]);
    EXPECT_EQ(got, to);
  }
}

}  // namespace
