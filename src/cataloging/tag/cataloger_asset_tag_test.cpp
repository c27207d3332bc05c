/*
 * Drives the tag as a plug-in would and checks what arrives in the catalog behind it. A test makes
 * the field links it needs, calls start() for a fresh record and a tag that knows its plug-in,
 * sets values through the tag, and then reads the record or the category. Links, conversion and
 * storing are thus tested together. The test of picture reduction needs no tag and calls the
 * reduction directly.
 */
#include "cataloging/tag/cataloger_asset_tag.h"

#include <gmock/gmock.h>

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/picture_reduction.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/fields/field_def.h"
#include "model/fields/layout_table.h"
#include "services/sets/asset_handling_sets.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/cataloging_rig.h"

namespace {

using namespace record_field_uid;

// link() files its links under this module and start() names it as the source, so both must use
// the same id for linked values to reach their targets.
constexpr CLSID kModule = "11111111-0000-0000-0000-000000000001"_guid;
// The module describes the catalog's own fields, so any two of them can stand for its fields.
constexpr GUID kFirst = kSoftware;
constexpr GUID kSecond = kServerName;

class CatalogerAssetTag : public CatalogingTest {
 protected:
  // Saves links from the sources to `target`; `combine` lets their texts join. A failed ASSERT
  // leaves only this helper, and the calling test goes on.
  void link(const GUID& target, std::initializer_list<GUID> sources, bool combine = false) {
    CFieldDef field;
    ASSERT_TRUE(field.initialize(env_, catalog(), LayoutKind::kRecords, target));
    for (const GUID& source : sources) ASSERT_TRUE(field.AddLink(INT16_MAX, kModule, source));
    ASSERT_TRUE(field.SetAddingReadAll(combine) && field.Save());
  }

  // Puts a new record into `record_`, then initializes the tag and names its source, in that
  // order. The other tag gets no record and only describes the plug-in's fields. The checks are
  // EXPECTs because an ASSERT cannot stand in a function that returns a value.
  CInterfacePtr<CCatalogerAssetTag> start(CatalogingStep step = CatalogingStep::kAdding) {
    const auto describer = makeObject<CCatalogerAssetTag>(env_, catalog(), categories(), nullptr);
    auto tag = makeObject<CCatalogerAssetTag>(env_, catalog(), categories(), nullptr);
    EXPECT_EQ(catalog()->newAssetTag(record_.out()), S_OK);
    EXPECT_EQ(tag->initialize(record_.as<IAssetInformation>(), step), S_OK);
    EXPECT_EQ(tag->setSource(kModule, describer.as<IFieldSupport>()), S_OK);
    return tag;
  }

  // The record of the latest start(), kept because that returns only the tag.
  CInterfacePtr<IAssetTag> record_;
};

TEST_F(CatalogerAssetTag, TheFirstValueStaysUnlessTextsCombine) {
  link(kCaption, {kFirst, kSecond});
  link(kDescription, {kFirst, kSecond}, true);
  const auto tag = start();
  tag->setString(kFirst, u"one");
  tag->setString(kSecond, u"two");
  // "one" has closed the caption, so "two" passes it by, while the description takes both, joined
  // by a carriage return.
  EXPECT_EQ(text(record_, kCaption), u"one");
  EXPECT_EQ(text(record_, kDescription), u"one\rtwo");
}

TEST_F(CatalogerAssetTag, ConvertsWhatItCan) {
  const auto tag = start();
  // The fraction is cut off towards zero: -2.75 reads back as -2, where rounding down would give
  // -3.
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
  // A text that is no date costs the caller nothing but a pending error. The field does not count
  // as written, so a later value can still fill it.
  EXPECT_EQ(tag->setString(kAssetCreated, u"no date"), S_OK);
  EXPECT_TRUE(isPendingError(CatalogingError::kTextNotConvertible));
  EXPECT_TRUE(cataloging::wants(tag, kAssetCreated));
}

TEST_F(CatalogerAssetTag, MakesACategoryOfEachLine) {
  link(kCategories, {kFirst});
  // The carriage return and line feed count as one break, and the empty line makes no category.
  // The last line spells the first one with a combining accent; both are the same name, so five
  // lines leave three categories.
  start()->setString(kFirst, u"r\u00E9d\r\ngreen\n\nblue\nre\u0301d");
  EXPECT_THAT(categoryNames(record_), testing::ElementsAre(u"r\u00E9d", u"green", u"blue"));
}

TEST_F(CatalogerAssetTag, IsReadOnlyWhileWritingBack) {
  const ErrorKeeper pending;
  // The tag refuses before it touches the record, so the caption still has no value.
  EXPECT_EQ(start(CatalogingStep::kWritingBack)->setString(kCaption, u"text"), E_FAIL);
  EXPECT_EQ(text(record_, kCaption), u"(none)");
}

TEST(PictureReduction, KeepsProportionsAndNeverEnlarges) {
  using Format = std::array<uint32_t, 3>;
  // Each format is depth, width and height. 400 x 300 shrinks by 256/400 to 256 x 192. For 1000 x
  // 1 the height would be 0.256, but stays at 1. For 513 x 300 it is 149.7, which is rounded to
  // 150. 100 x 50 is below the limit and keeps its size.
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

TEST_F(CatalogerAssetTag, WritesAndFindsTheFieldsOfCategories) {
  using namespace category_field_uid;
  int32_t id = 0;
  int32_t other = 0;
  ASSERT_EQ(categories()->createCategory(0, u"Trips", &id), S_OK);
  ASSERT_EQ(categories()->createCategory(0, u"Other", &other), S_OK);
  const auto layout = layoutOf(catalog(), LayoutKind::kCategories);
  // The fields searched by number and by date get an index over whole values first; the other two
  // are searched without one being made here.
  for (const GUID& field : {kAutoSyncPeriod, kAutoSyncNextStart}) {
    ASSERT_EQ(layout->setIndexKind(field, index_bits::kWholeValue), S_OK);
    ASSERT_EQ(layout->buildIndex(field, index_bits::kWholeValue, nullptr, false), S_OK);
  }
  const auto values = start().as<ICategoryInformation>();
  ASSERT_TRUE(values);
  values->setString(id, kAutoSyncUser, u"ann");
  // Categories keep their first value of a step too, so "bob" is dropped and the category is found
  // under "ann".
  values->setString(id, kAutoSyncUser, u"bob");
  values->setLong(id, kAutoSyncPeriod, 60);
  values->setBool(id, kAutoSyncOn, true);
  // This time is above 2,147,483,647, so it survives only if it stays unsigned on its way in, in
  // the index and in the search.
  values->setDate(id, kAutoSyncNextStart, 3'000'000'000);

  CXString user;
  int32_t period = 0;
  EXPECT_EQ(categories()->getStringValue(id, kAutoSyncUser, &user), S_OK);
  EXPECT_EQ(user, u"ann");
  EXPECT_EQ(values->getLong(id, kAutoSyncPeriod, &period), S_OK);
  EXPECT_EQ(period, 60);

  CInterfacePtr<IUnsortedIDList> found[4];
  values->findByString(kAutoSyncUser, u"ann", found[0].out());
  values->findByLong(kAutoSyncPeriod, 60, found[1].out());
  values->findByBool(kAutoSyncOn, true, found[2].out());
  values->findByDate(kAutoSyncNextStart, 3'000'000'000, found[3].out());
  // Each search must find this category alone, not `other`. The number printed on failure tells
  // which of the four searches went wrong.
  for (const auto& list : found) EXPECT_EQ(id_lists::read(list), std::vector{id}) << &list - found;

  const ErrorKeeper pending;
  // `other` has had no user in this step, so it is the type that turns the number away, not an
  // earlier value.
  values->setLong(other, kAutoSyncUser, 1);
  EXPECT_TRUE(isPendingError(CatalogingError::kWrongFieldType));
}

TEST_F(CatalogerAssetTag, RefersToCatalogedAssetsAndCatalogsTheOthersOnRequest) {
  using testing::ElementsAre;
  files_.write("known.txt", "text");
  files_.write("new.txt", "other text");
  const int32_t known = run("known.txt").at(0).recordID;
  // Lists the references in the current `record_`, which is captured by reference and so follows a
  // later start(). Record ids are given relative to `known`, so the expectations do not depend on
  // the ids that the catalog hands out.
  const auto stored = [&] {
    CAssetXRefField field;
    std::vector<CXString> entries;
    EXPECT_TRUE(field.initFromAssetTagField(record_, kRelatedSubAssets));
    field.enumerateXRefAssets([&](const CXString& name, const CAssetXRefField::Reference& reference) {
      entries.push_back(CXString::formatted(u"%s %d", name, reference.recordID - known));
      return true;
    });
    return entries;
  };

  auto tag = start();
  EXPECT_FALSE(tag.as<IReferencedAssets>());
  // Both calls succeed, but only the asset that has a record becomes a reference. The tag is asked
  // directly, as the interface is not given out for this catalog.
  for (const char* name : {"known.txt", "new.txt"}) EXPECT_EQ(tag->referencedAssets().AddAsset(access(name)), S_OK);
  EXPECT_THAT(stored(), ElementsAre(u"known.txt 0"));

  CRefPtr<CAssetHandlingSets> sets;
  // Replaces `env_` by one whose handling set asks for missing assets to be cataloged. start()
  // passes `env_` on, so a tag made earlier would not know of it.
  ASSERT_TRUE(
      CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
      sets->createSet(u"Eager", false, packs::record(handling_key::kCatalogMissingReferencedAssets, int32_t{1})) &&
      model_.session->getAppEnv(u"Eager", &env_));
  tag = start();
  IReferencedAssets& references = tag->referencedAssets();
  EXPECT_EQ(references.AddAsset(access("known.txt")), S_OK);
  CInterfacePtr<IAssetAccessCollection> assets;
  ASSERT_TRUE(duGetIAssetAccessCollection(access("new.txt"), assets.out()));
  EXPECT_EQ(references.AddAssets(assets), S_OK);
  // The new file was cataloged on the way and got the next record id, hence 1.
  EXPECT_THAT(stored(), ElementsAre(u"known.txt 0", u"new.txt 1"));
  EXPECT_EQ(text(record(known + 1), kRecordName), u"new.txt");

  const auto elsewhere = newListPack();
  const auto described = newListPack();
  // The id is taken from the metadata as it stands: this test makes no record known + 7, yet the
  // reference appears as "far 7", after those already there.
  elsewhere->listAppendPack(packs::record("CRef"_fcc, std::vector<uint8_t>{1}, "RcID"_fcc, known + 7));
  described->listAppendPack(packs::record("Name"_fcc, CXString(u"far"), "Refs"_fcc, elsewhere));
  EXPECT_EQ(references.AddFromMetadata(described), S_OK);
  EXPECT_THAT(stored(), ElementsAre(u"known.txt 0", u"new.txt 1", u"far 7"));
}

}  // namespace
