#include "base/values/pack_access.h"
#include "interfaces/options/option_ids.h"
#include "tests/support/memory_options.h"
#include "tests/support/results.h"

namespace {

template <class Options, class Name>
int32_t integer(const Options& options, const Name& name) {
  int32_t value = -1;
  EXPECT_OK(options->getOptionIntegerValue(name, &value));
  return value;
}

TEST(OptionsWrapper, WellKnownOptionsComeFromTheSetOrTheirDefaults) {
  const auto source = std::make_shared<MemoryOptions>();
  source->handlingSettings = {{HandlingSetting::kThumbnailSize, 100},
                              {HandlingSetting::kThumbnailSource, 0},
                              {HandlingSetting::kThumbnailQualityGrayscale, 0}};
  CInterfacePtr<IOptions> options;
  ASSERT_TRUE(
      COptionsWrapper::createOptionsWrapper(source->wrapper(), u"m", OptionsModuleType::kPlugIn, options.out()));
  ASSERT_OK(options->setOptionIntegerValue(option_id::kThumbnailSize, 512));
  EXPECT_EQ(integer(options.as<IOptions5>(), CXString(u"{c50d5c30-68b5-11d2-8f2a-0000c0e166dc}")), 512);

  const struct {
    GUID option;
    int32_t inSet, withoutSet;
  } cases[] = {{option_id::kThumbnailSize, 100, 256},
               {option_id::kThumbnailSource, 1, 2},
               {option_id::kThumbnailQuality, 5, 7},
               {option_id::kSearchFlags, 20, 20}};
  for (const auto& expected : cases) {
    EXPECT_EQ(integer(options, expected.option), expected.inSet);
    EXPECT_EQ(integer(source->wrapper({}), expected.option), expected.withoutSet);
  }
}

TEST(OptionsWrapper, TheSetsValueHidesRecentOnesAndChangesOnlyInATemporaryCopy) {
  const auto source = std::make_shared<MemoryOptions>();
  const CXString name = u"level";
  source->moduleValues[kApplicationModuleID][name] = 1;
  const auto options = source->wrapper().as<IOptions5>();
  ASSERT_OK(options->setOptionIntegerValue(name, 2));
  EXPECT_EQ(integer(options, name), 1);
  source->temporary = true;
  ASSERT_OK(options->setOptionIntegerValue(name, 3));
  for (const int32_t expected : {3, 2, 0}) {
    EXPECT_EQ(integer(options, name), expected);
    ASSERT_OK(options->deleteOption(name));
  }
}

TEST(OptionsWrapper, DescribesInactiveModulesAndTheWholeTree) {
  const auto source = std::make_shared<MemoryOptions>();
  const CLSID bridge = GUID::generate();
  source->listedModules = {{{"3BAA1935-C9C6-11D4-83E8-0080AD78309D"_guid, true}}, {}, {{bridge, false}}};
  CInterfacePtr<IPack> inactive;
  ASSERT_OK(source->wrapper().as<IOptionsInternal>()->getInactiveAssetStoreList(inactive.out()));
  ASSERT_EQ(packs::count(inactive), 5);
  GUID last;
  int32_t length = sizeof last;
  ASSERT_OK(inactive->listGetData(4, nullptr, &last, &length));
  EXPECT_EQ(last, bridge);

  source->root = packs::record("Name"_fcc, u"größe");
  CXString text;
  ASSERT_OK(source->wrapper().as<IOptions3>()->getAsXMLString(&text, true));
  EXPECT_TRUE(text.startsWith(u"<?xml") && text.contains(u"APP_OPTIONS") && text.contains(u"größe")) << text.toUtf8();
}

}  // namespace
