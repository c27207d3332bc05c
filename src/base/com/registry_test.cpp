#include "base/com/registry.h"

#include <gmock/gmock.h>

#include <thread>

#include "base/com/orvid_com.h"
#include "base/error/error.h"
#include "interfaces/errors/error_info.h"
#include "tests/support/printers.h"
#include "tests/support/temp_folder.h"

namespace {

TEST(ComponentRegistry, ListsCategoriesInOrderAndKeepsTheFirstRegistration) {
  const GUID category = GUID::generate();
  const CLSID first = GUID::generate();
  const CLSID second = GUID::generate();
  ASSERT_TRUE(comregRegister("/nowhere/a.so", first, std::array{category, category}));
  ASSERT_TRUE(comregRegister("/nowhere/a.so", second, std::array{GUID::generate(), category}));
  ASSERT_TRUE(comregRegister("/nowhere/b.so", first, {}));
  EXPECT_THAT(comregGetComponentsOfCategory(category), testing::ElementsAre(first, second));

  CLSID room[1];
  uint32_t returned = 0;
  uint32_t total = 0;
  com_getComponentRegistryInterface()->GetComponentsOfCategory(category, room, &returned, &total);
  EXPECT_EQ(std::tuple(room[0], returned, total), std::tuple(first, 1u, 2u));

  void* object = nullptr;
  EXPECT_EQ(comregCreateInstance(first, IUnknown::kIID, &object), REGDB_E_CLASSNOTREG);
  EXPECT_TRUE(comregUnregister(first));
  EXPECT_FALSE(comregUnregister(first));
  EXPECT_THAT(comregGetComponentsOfCategory(category), testing::ElementsAre(second));
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(ComponentRegistry, RefusesWhatIsNoModule) {
  const TempFolder folder;
  EXPECT_FALSE(comregRegisterModule(folder / "missing.so"));
  EXPECT_FALSE(comregRegisterModule(folder.write("notes.txt", "text")));
  EXPECT_FALSE(comregRegisterModule(folder.write("damaged.so", "text")));
}

TEST(ComponentRegistry, CreatesOnManyThreadsWhileUsersComeAndGo) {
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      for (int round = 0; round < 500; ++round) {
        EXPECT_TRUE(comInit());
        EXPECT_TRUE(createInstance<IOrvidErrorInfo>(CLSID_OrvidError));
        comExit();
      }
    });
  }
}

TEST(OrvidCOM, FirstPendingErrorWinsAndStaysOnItsThread) {
  COrvidCOM& framework = *comGetFramework();
  CInterfacePtr<IOrvidErrorInfo> first, second, taken;
  framework.CreateErrorInfo(first.out());
  framework.CreateErrorInfo(second.out());
  {
    const ErrorSilencer silent;
    EXPECT_EQ(framework.SetErrorInfo(second), S_OK);
  }
  EXPECT_EQ(framework.SetErrorInfo(first), S_OK);
  EXPECT_EQ(framework.SetErrorInfo(second), E_FAIL);
  std::thread([&] { EXPECT_EQ(framework.GetErrorInfo(taken.out()), E_FAIL); }).join();
  EXPECT_EQ(framework.GetErrorInfo(taken.out()), S_OK);
  EXPECT_EQ(taken.get(), first.get());
  EXPECT_EQ(framework.GetErrorInfo(taken.out()), E_FAIL);
}

}  // namespace
