#include "cataloging/assets/asset_formats.h"

#include <gtest/gtest.h>

#include "base/language/language.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/asset_storages.h"
#include "interfaces/assets/asset_store.h"
#include "tests/support/started_model.h"

namespace {

TEST(AssetFormats, AreFoundByNameMovedAndSwitchedOff) {
  constexpr int32_t kUnknownFormat = 218;
  StartedModel model;
  const auto formats = makeObject<CAssetFormats>();
  ASSERT_TRUE(formats->initialize(model.session, CXString()));
  const auto nameOf = [&](const auto& key) {
    CRefPtr<CAssetFormat> format;
    CXString name;
    EXPECT_TRUE(formats->getAssetFormat(key, format.out()) && format->getName(kLanguageEnglish, &name));
    return name;
  };
  const CXString text = nameOf(CXString(u"txt"));
  EXPECT_EQ(nameOf(CXString(u"TXT:") + text), text);
  EXPECT_EQ(nameOf(CXString(u"txt-") + text), text);
  CRefPtr<CAssetFormat> format;
  EXPECT_EQ(errorOfCall(formats->getAssetFormat(CXString(u"txt:Other"), format.out())), kUnknownFormat);

  const CXString first = nameOf(0);
  ASSERT_TRUE(formats->moveAssetFormat(0, 2));
  EXPECT_EQ(nameOf(2), first);
  ASSERT_TRUE(formats->moveAssetFormat(2, 0));

  for (const bool wanted : {false, true}) {
    bool active = !wanted;
    ASSERT_TRUE(formats->getAssetFormat(0, format.out()) && format->setIsActive(wanted));
    EXPECT_TRUE(formats->getAssetFormat(0, format.out()) && format->getIsActive(&active) && active == wanted);
  }
}

TEST(AssetStorages, AreFoundByIDAndSwitchedOff) {
  StartedModel model;
  const auto storages = makeObject<CAssetStorages>();
  ASSERT_TRUE(storages->initialize(model.session, CXString()));
  CRefPtr<CAssetStorage> storage;
  CXString name;
  ASSERT_TRUE(storages->getAssetStorage(CLSID_WindowsFileStore, storage.out()));
  EXPECT_TRUE(storage->getName(kLanguageEnglish, &name) && !name.isEmpty());
  for (const bool wanted : {false, true}) {
    bool active = !wanted;
    EXPECT_TRUE(storage->setActive(wanted) && storage->getActive(&active) && active == wanted);
  }

  int32_t count = 0;
  ASSERT_TRUE(storages->countAssetStorage(&count));
  EXPECT_EQ(errorOfCall(storages->getAssetStorage(count, storage.out())), static_cast<int32_t>(AssetError::kBadIndex));
  EXPECT_EQ(errorOfCall(storages->getAssetStorage(CLSID{}, storage.out())),
            static_cast<int32_t>(AssetError::kModuleNotFound));
}

}  // namespace
