#include "base/java/java_arrays.h"

jclass jni::findElementClass(JNIEnv* env, std::string_view descriptor) {
  // The VM finds an array class by its descriptor, and any other by its bare name.
  if (descriptor.starts_with('L')) descriptor = descriptor.substr(1, descriptor.size() - 2);
  return env->FindClass(std::string(descriptor).c_str());
}
