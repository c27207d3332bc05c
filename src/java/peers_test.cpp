#include "java/peers.h"

#include <gtest/gtest.h>

#include "base/system/system_paths.h"
#include "services/pack/orvid_package.h"
#include "tests/support/second_process.h"

namespace {

void makeObjects(int32_t count) {
  JNIEnv* env = nullptr;
  ASSERT_TRUE(jniAttachCurrentThread(&env));
  for (int32_t i = 0; i < count; ++i) {
    jobject object = nullptr;
    EXPECT_TRUE(toJavaObject(env, makeObject<COrvidPackage>().get(), &object));
    env->DeleteLocalRef(object);
  }
}

const ProcessStep kCollection("collection", [](const StepArguments&) {
  JavaVMConfig config;
  config.arguments = {"-Djava.class.path=" + getAppFolderPath().toUtf8() + "/java/folionix.jar"};
  JNIEnv* env = nullptr;
  ASSERT_TRUE(createJavaVM(config) && jniAttachCurrentThread(&env) && registerNativeMethods(env));
  EXPECT_TRUE(java::Pack::registration.getClass());
  setAutomaticGarbageCollection(0);

  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) threads.emplace_back(makeObjects, 12'500);
  for (std::thread& thread : threads) thread.join();
  EXPECT_GT(countPeers(), 0);
  for (int i = 0; i < 500 && countPeers() > 0; ++i) {
    EXPECT_TRUE(callJavaMethod(env, "java/lang/System", "gc"));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  EXPECT_EQ(countPeers(), 0);
});

TEST(JavaPeers, AreReleasedWhenTheirObjectsAreCollected) {
  setenv("ASAN_OPTIONS", "detect_leaks=0:handle_segv=0", 1);  // a VM handles faults itself and frees nothing
  EXPECT_TRUE(kCollection.run());
}

}  // namespace
