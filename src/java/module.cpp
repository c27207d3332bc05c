#include "base/java/class_registration.h"
#include "base/java/java_vm.h"
#include "java/api.h"

namespace {

constexpr bool belongsToProgram(std::string_view className) {
  return className.starts_with("com/orvid/pictara/ui/") || className.starts_with("com/orvid/pictara/plx/");
}

template <class Class>
const CJNIClassRegistration* registrationHere() {
  if constexpr (belongsToProgram(Class::kClass)) {
    return nullptr;
  } else {
    return &Class::registration;
  }
}

template <class... Classes>
std::vector<const CJNIClassRegistration*> registrationsHere(ClassList<Classes...>) {
  return {registrationHere<Classes>()...};
}

}  // namespace

/// Names every class whose natives do not need the windows of the program, so that a missing one is noticed in linking.
std::vector<const CJNIClassRegistration*> javaClassesOfLibrary() {
  return registrationsHere(java::ClassesWithNatives());
}

/// Called when a Java program loads the library. The program that hosts Java registers the natives by itself.
extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* vm, void*) {
  void* env = nullptr;
  if (vm->GetEnv(&env, JNI_VERSION_1_8) != JNI_OK) return JNI_ERR;
  if (!java::Pictara::registration.getClass()) {
    jniSetJavaVM(vm);
    if (!registerNativeMethods(static_cast<JNIEnv*>(env))) return JNI_ERR;
  }
  return JNI_VERSION_1_8;
}
