#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "base/com/orvid_com.h"
#include "base/error/error_state.h"
#include "base/system/system_paths.h"
#include "interfaces/errors/error_info.h"
#include "platform/com/module_file.h"
#include "tests/sample_filter/sample_filter.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

namespace fs = std::filesystem;

const ProcessStep kUseFilter("useFilter", [](const StepArguments&) {
  EXPECT_FALSE(platform::findLoadedModule("SampleFilter"));
  EXPECT_FALSE(createInstance<ISampleFilter>(CLSID_SampleFilter));

  EXPECT_THAT(comregGetComponentsOfCategory(CATID_Filter), testing::ElementsAre(CLSID_SampleFilter));
  EXPECT_THAT(comregGetComponentsOfCategory(CATID_AssetStore), testing::IsEmpty());
  const auto filter = createInstance<ISampleFilter>(CLSID_SampleFilter);
  ASSERT_TRUE(filter);

  CInterfacePtr<IOrvidErrorInfo> error;
  std::thread([&] {
    EXPECT_EQ(filter->read("a.raw"), E_FAIL);
    EXPECT_EQ(comGetFramework()->GetErrorInfo(error.out()), S_OK);
  }).join();
  ASSERT_TRUE(error);
  CXString text;
  error->getFullText(&text);
  EXPECT_EQ(text, u"The sample a.raw is unreadable.");
  error->getModuleName(&text);
  EXPECT_EQ(text, u"SampleFilter");
});

TEST(PluginLoading, FilterIsLoadedOnDemandAndSpeaksWithItsOwnTexts) {
  const TempFolder site;
  const fs::path library = getLibraryPath().toUtf8();
  site.write("Filters/Broken.so", "no shared object");
  site.write("Filters/SampleFilter.lproj/en/Strings.xml",
             "<!DOCTYPE strings><strings><string id='42'>The sample %s is unreadable.</string></strings>");
  fs::copy_file(SAMPLE_FILTER, site / "Filters/SampleFilter.so");
  fs::create_directory(site / "Components");
  fs::copy_file(library.parent_path() / "Components/OrvidComponents.so", site / "Components/OrvidComponents.so");
  fs::copy_file(library, site / library.filename().string());

  // Modules are found beside the base library, so the step must run with that copy of it.
  setenv("LD_LIBRARY_PATH", site.path().c_str(), 1);
  EXPECT_TRUE(kUseFilter.run());
  unsetenv("LD_LIBRARY_PATH");
}

TEST(PluginLoading, ClassOfAnUnloadedModuleLoadsItAndNeedsTheThreadingMarkWhenFreeThreaded) {
  ASSERT_TRUE(comregRegister(SAMPLE_FILTER, CLSID_SampleFilter, {}));
  EXPECT_TRUE(createInstance<ISampleFilter>(CLSID_SampleFilter));
  void* object = nullptr;
  EXPECT_EQ(comregCreateInstance(CLSID_SampleFilter, IOrvidErrorInfo::kIID, &object), E_NOINTERFACE);

  ProductInfo info = testProductInfo();
  info.freeThreaded = true;
  updSetInfo(info);
  EXPECT_TRUE(comregSetCurrentClass(CLSID_SampleFilter));
  comregSetCurrentClassValue("InprocServer32", "ThreadingModel", "Apartment");
  EXPECT_EQ(comregCreateInstance(CLSID_SampleFilter, ISampleFilter::kIID, &object), REGDB_E_CLASSNOTREG);
  comregSetCurrentClassValue("InprocServer32", "ThreadingModel", "Both");
  EXPECT_TRUE(createInstance<ISampleFilter>(CLSID_SampleFilter));
  EXPECT_TRUE(createInstance<IOrvidErrorInfo>(CLSID_OrvidError));
  EXPECT_TRUE(comregUnregister(CLSID_SampleFilter));
}

}  // namespace
