// A VM cannot be started twice, nor ended, so each start has a process of its own.
#include "base/java/java_vm.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "base/error/error_state.h"
#include "base/java/java_error.h"
#include "base/java/java_objects.h"
#include "base/java/native_call.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "java/api.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

bool runWithVM(const ProcessStep& step, const StepArguments& arguments = {}) {
  // A VM handles faults itself, and never gives back its memory.
  setenv("ASAN_OPTIONS", "detect_leaks=0:handle_segv=0", 1);
  return step.run(arguments);
}

JNIEnv* startVM(const std::string& argument = "-Xcheck:jni") {
  JavaVMConfig config;
  config.arguments = {argument, "-Djava.class.path=" + getAppFolderPath().toUtf8() + "/java/folionix.jar"};
  JNIEnv* env = nullptr;
  EXPECT_TRUE(createJavaVM(config) && jniAttachCurrentThread(&env) && registerNativeMethods(env));
  return env;
}

CXString throughJava(JNIEnv* env, const CXString& text) {
  jstring string = nullptr;
  CXString back;
  EXPECT_TRUE(to_jstring(env, text, &string) && to_CXString(env, string, &back));
  return back;
}

jobject newDate(JNIEnv* env, jlong milliseconds) {
  const jclass type = env->FindClass("java/util/Date");
  return env->NewObject(type, env->GetMethodID(type, "<init>", "(J)V"), milliseconds);
}

const ProcessStep kTexts("texts", [](const StepArguments&) {
  JNIEnv* env = startVM();
  const std::u16string face = u"\U0001F600";
  for (const size_t length : {0, 10, 300}) {
    const CXString text = std::u16string(length, u'x') + u"\r" + face;
    EXPECT_EQ(throughJava(env, text), text);
  }
  jstring string = nullptr;
  ASSERT_TRUE(to_jstring(env, u"a\rb", &string));
  jchar units[3] = {};
  env->GetStringRegion(string, 0, 3, units);
  EXPECT_EQ(units[1], u'\n');

  CXString kept = u"kept";
  EXPECT_TRUE(to_CXString(env, nullptr, &kept));
  EXPECT_EQ(kept, u"kept");

  const std::pair<const char16_t*, const char16_t*> documents[] = {
      {u"<?xml encoding=\"UTF-8\"?><a/>", u"<?xml encoding=\"UTF-16\"?><a/>"},
      {u"<a>UTF-8</a>", u"<a>UTF-8</a>"},
  };
  for (const auto& [there, here] : documents) {
    CXString text, back;
    ASSERT_TRUE(to_jstring(env, there, &string) && to_xml_CXString(env, string, &text));
    EXPECT_EQ(text, here);
    ASSERT_TRUE(to_xml_jstring(env, text, &string) && to_CXString(env, string, &back));
    EXPECT_EQ(back, there);
  }
});

const ProcessStep kValues("values", [](const StepArguments&) {
  JNIEnv* env = startVM();
  const std::pair<jlong, std::optional<uint32_t>> dates[] = {
      {0, 0},  {1499, 1}, {1500, 2}, {(jlong{1} << 32) * 1000 - 501, UINT32_MAX}, {(jlong{1} << 32) * 1000 - 500, {}},
      {-1, {}}};
  for (const auto& [milliseconds, seconds] : dates) {
    uint32_t found = 0;
    EXPECT_EQ(to_date(env, newDate(env, milliseconds), &found), seconds.has_value()) << milliseconds;
    EXPECT_EQ(found, seconds.value_or(0)) << milliseconds;
    EXPECT_EQ(isPendingError(Error::kBadArgument), !seconds);
    uerIgnoreError();
  }

  const GUID id = "FF4B2E0C-FF6A-11D2-8F20-0000C0E166DC"_guid;
  jobject object = nullptr;
  GUID back;
  EXPECT_TRUE(to_jGUID(env, id, &object) && to_GUID(env, object, &back));
  EXPECT_EQ(back, id);
  EXPECT_GT(env->GetLongField(object, java::GUID::registration.getField(java::GUID::m_data1)), 0);
  EXPECT_FALSE(to_GUID(env, nullptr, &back));
  EXPECT_TRUE(isPendingError(JavaError::kNoIdentifier));

  const auto pack = packs::record("Long"_fcc, 5);
  CInterfacePtr<IPack> copy;
  ASSERT_TRUE(to_JPack(env, pack, &object) && to_IPack(env, object, copy.out()));
  EXPECT_EQ(packs::bytes(copy), packs::bytes(pack));

  const int32_t numbers[] = {1, 2, 3, 4, 5};
  jintArray array = nullptr;
  std::vector<Int32Pair> pairs;
  ASSERT_TRUE(to_jintArray(env, std::span(numbers).first(4), &array) && to_int32RecordList(env, array, &pairs));
  EXPECT_EQ(pairs.size(), 2);
  EXPECT_EQ(pairs[1].first, 3);
  ASSERT_TRUE(to_jintArray(env, numbers, &array));
  EXPECT_FALSE(to_int32RecordList(env, array, &pairs));
});

int32_t codeOf(JNIEnv* env, jthrowable exception) {
  env->ExceptionClear();
  using Class = java::PictaraException;
  const int32_t code = env->CallIntMethod(exception, Class::registration.getMethod(Class::getCode));
  EXPECT_FALSE(env->ExceptionCheck());
  return code;
}

const ProcessStep kFailures("failures", [](const StepArguments&) {
  JNIEnv* env = startVM();
  fail(Error::kUserCancel);  // of the caller, who keeps it
  EXPECT_TRUE(callNative(env, [] { return true; }));
  EXPECT_FALSE(env->ExceptionCheck());

  EXPECT_FALSE(callNative(env, [env] {
    callNative(env, [] { return bool(fail(Error::kPathNotFound)); });
    EXPECT_EQ(codeOf(env, env->ExceptionOccurred()), 2004);
    return bool(fail(Error::kDiskFull));
  }));
  EXPECT_EQ(codeOf(env, env->ExceptionOccurred()), 2018);

  callNative(env, []() -> bool { throw std::bad_alloc(); });
  EXPECT_EQ(codeOf(env, env->ExceptionOccurred()), 1000);
  EXPECT_TRUE(isPendingError(Error::kUserCancel));
  uerIgnoreError();

  env->ThrowNew(env->FindClass("java/lang/Exception"), "why");
  EXPECT_FALSE(jniConvertJavaExceptionToPictaraError(env));
  EXPECT_TRUE(isPendingError(JavaError::kJavaFailure));
  EXPECT_EQ(pendingErrorParameter(), u"why");

  EXPECT_TRUE(stopNativeCalls(0));
  EXPECT_FALSE(callNative(env, [] { return true; }));
  EXPECT_TRUE(env->ExceptionCheck());
  env->ExceptionClear();
});

/// Methods that any VM has stand in for those of extensions.
const ProcessStep kConfigured("configured", [](const StepArguments&) {
  const std::string folder = ospGetUserConfDir().toUtf8();
  platform::createFolders(folder);
  EXPECT_TRUE(platform::replaceFile(platform::joinPath(folder, "JVMConfig.xml"), R"(
    <a:config xmlns:a="http://www.orvid.example/ns/ServerConfig/1.0">
      <a:Classpath><a:Path>${APPLICATION_HOME}/java/folionix.jar</a:Path></a:Classpath>
      <a:Class>java/lang/System</a:Class><a:StartMethod>gc</a:StartMethod><a:StopMethod>missing</a:StopMethod>
    </a:config>)"));
  JNIEnv* env = nullptr;
  std::thread([] {
    JNIEnv* first = nullptr;
    EXPECT_TRUE(jniAttachCurrentThread(&first));
  }).join();
  EXPECT_TRUE(jniAttachCurrentThread(&env));
  EXPECT_TRUE(java::GUID::registration.getClass());
  EXPECT_TRUE(jniStopJavaVM());
  EXPECT_TRUE(isPendingError(JavaError::kJavaFailure)) << "the stop method is missing";
});

const ProcessStep kBadOption("badOption", [](const StepArguments&) {
  JavaVMConfig config;
  config.path = "/nowhere";
  EXPECT_FALSE(createJavaVM(config));
  config = {};
  config.arguments = {"-Xmx1k"};
  EXPECT_FALSE(createJavaVM(config));
  EXPECT_TRUE(isPendingError(JavaError::kNoJava));
  JNIEnv* env = nullptr;
  EXPECT_FALSE(jniAttachCurrentThread(&env));
});

const ProcessStep kCrash("crash", [](const StepArguments& arguments) {
  const rlimit noCore{0, 0};
  setrlimit(RLIMIT_CORE, &noCore);
  startVM("-XX:ErrorFile=" + arguments[0]);
  std::raise(SIGSEGV);
});

TEST(JavaVM, ReportsACrashOfTheProgramAndLetsItEnd) {
  const TempFolder folder;
  EXPECT_FALSE(runWithVM(kCrash, {folder / "report"}));
  EXPECT_THAT(readTestFile(folder / "report"), testing::HasSubstr("SIGSEGV"));
}

TEST(JavaVM, PassesTexts) { EXPECT_TRUE(runWithVM(kTexts)); }
TEST(JavaVM, PassesValues) { EXPECT_TRUE(runWithVM(kValues)); }
TEST(JavaVM, TurnsFailuresIntoExceptionsAndBack) { EXPECT_TRUE(runWithVM(kFailures)); }
TEST(JavaVM, StartsWhenFirstNeeded) { EXPECT_TRUE(runWithVM(kConfigured)); }
TEST(JavaVM, ThatCannotStartLeavesTheProgramRunning) { EXPECT_TRUE(runWithVM(kBadOption)); }

}  // namespace
