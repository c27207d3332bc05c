// No native hands out the groups of a catalog, so Java is given them here.
#include "services/users/groups.h"

#include "base/system/system_paths.h"
#include "java/peers.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"

namespace {

/// A Java object whose natives are called as Java would.
struct JavaObject {
  template <class... Arguments>
  JavaObject get(const Member& method, Arguments... arguments) const {
    return {env, env->CallObjectMethod(object, id(method), arguments...)};
  }
  template <class... Arguments>
  int32_t number(const Member& method, Arguments... arguments) const {
    return env->CallIntMethod(object, id(method), arguments...);
  }
  template <class... Arguments>
  void call(const Member& method, Arguments... arguments) const {
    env->CallVoidMethod(object, id(method), arguments...);
  }
  CXString text(const Member& method) const {
    CXString text;
    to_CXString(env, static_cast<jstring>(get(method).object), &text);
    return text;
  }
  jmethodID id(const Member& method) const {
    return env->GetMethodID(env->GetObjectClass(object), method.name, method.signature);
  }

  JNIEnv* env;
  jobject object;
};

const ProcessStep kGroups("groups", [](const StepArguments&) {
  JavaVMConfig config;
  config.arguments = {"-Djava.class.path=" + getAppFolderPath().toUtf8() + "/java/folionix.jar"};
  JNIEnv* env = nullptr;
  ASSERT_TRUE(createJavaVM(config) && jniAttachCurrentThread(&env) && registerNativeMethods(env));
  ASSERT_TRUE(java::Groups::registration.getClass() && java::Group::registration.getClass());
  const StartedModel model;
  const TestCatalog file;
  const auto collection = StartedModel::collectionOf(file);
  const auto peer = makeObject<CGroups>();
  JavaObject groups{env, nullptr};
  ASSERT_TRUE(peer->initialize(model.session, StartedModel::catalogIn(collection)));
  ASSERT_TRUE(toJavaObject(env, peer.get(), &groups.object));

  using Groups = java::Groups;
  using Group = java::Group;
  const int32_t present = groups.number(Groups::countGroups);
  const JavaObject added = groups.get(Groups::addGroup, env->NewStringUTF("Editors"));
  ASSERT_TRUE(added.object);
  added.call(Group::setName, env->NewStringUTF("Writers"));
  const int32_t id = added.number(Group::getID);
  for (const JavaObject& found : {groups.get(Groups::getGroup, present), groups.get(Groups::getGroupByID, id),
                                  groups.get(Groups::getGroup1, env->NewStringUTF("Writers"))}) {
    ASSERT_TRUE(found.object);
    EXPECT_EQ(found.text(Group::getName), "Writers");
  }
  groups.call(Groups::removeGroupByID, id);
  EXPECT_EQ(groups.number(Groups::countGroups), present);
  EXPECT_FALSE(groups.get(Groups::getGroupByID, id).object);
  EXPECT_TRUE(env->ExceptionCheck());
  env->ExceptionClear();
  dropAllPeers();
});

TEST(JavaGroups, AreAddedRenamedAndRemoved) {
  setenv("ASAN_OPTIONS", "detect_leaks=0:handle_segv=0", 1);  // a VM handles faults itself and frees nothing
  EXPECT_TRUE(kGroups.run());
}

}  // namespace
