#include "base/java/vm_config.h"

#include <gmock/gmock.h>

#include "base/java/java_vm.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

void writeConfig(const std::string& elements, const std::string& name = "JVMConfig.xml") {
  const std::string folder = ospGetUserConfDir().toUtf8();
  platform::createFolders(folder);
  ASSERT_TRUE(
      platform::replaceFile(platform::joinPath(folder, name),
                            "<any xmlns:s='http://www.orvid.example/ns/ServerConfig/1.0'>" + elements + "</any>"));
}

TEST(JavaVMConfig, ReadsTheFileOfTheUser) {
  writeConfig(R"(
    <s:Args><s:Arg>-Dhome=${APPLICATION_HOME}:${APPLICATION_HOME}</s:Arg><Arg>-Dforeign</Arg></s:Args>
    <s:Classpath><s:Path>a</s:Path><s:Other>c</s:Other><s:Path>${APPDATA_HOME}/b</s:Path></s:Classpath>
    <s:IgnoreUnrecognizedArgs>yes</s:IgnoreUnrecognizedArgs>
    <s:JVMPath>/opt/vm.so</s:JVMPath><s:Version>1.3</s:Version>
    <s:Class>org/example/Start</s:Class><s:StartMethod>begin</s:StartMethod><s:StopMethod>end</s:StopMethod>
    <Class>Foreign</Class>)");
  const auto config = JavaVMConfig::read();
  ASSERT_TRUE(config);
  const std::string home = getAppFolderPath().toUtf8();
  EXPECT_THAT(config->arguments, testing::ElementsAre("-Dhome=" + home + ":" + home,
                                                      "-Djava.class.path=a:" + ospGetAppDataDir().toUtf8() + "/b"));
  EXPECT_FALSE(config->ignoreUnrecognized);
  EXPECT_EQ(config->libraryPath(), "/opt/vm.so");
  EXPECT_EQ(config->version, 0x00010002);
  EXPECT_EQ(config->startClass + config->startMethod + config->stopMethod, "org/example/Startbeginend");
}

TEST(JavaVMConfig, HasDefaults) {
  writeConfig("<s:Version>2</s:Version>");
  const auto config = JavaVMConfig::read();
  ASSERT_TRUE(config);
  EXPECT_EQ(config->version, 0x00010004);
  EXPECT_TRUE(config->ignoreUnrecognized);
  EXPECT_THAT(config->libraryPath(), testing::EndsWith("/lib/server/libjvm.so"));
  EXPECT_TRUE(platform::isFolder(ospGetLogsDir().toUtf8())) << "for the VM's reports";
}

TEST(JavaVMConfig, BelongsToTheKindOfProgram) {
  writeConfig("<s:Class>Server</s:Class>", "JVMServerConfig.xml");
  EXPECT_FALSE(JavaVMConfig::read());
  ProductInfo server = productInfo();
  server.isServerApplication = true;
  updSetInfo(server);
  ASSERT_TRUE(JavaVMConfig::read());
  EXPECT_EQ(JavaVMConfig::read()->startClass, "Server");
}

TEST(JavaVM, IsNotStartedWithoutAFile) {
  JNIEnv* env = nullptr;
  EXPECT_FALSE(jniAttachCurrentThread(&env));
  EXPECT_TRUE(jniStopJavaVM());
}

}  // namespace
