#include "base/java/java_listener.h"

std::shared_ptr<JavaListener> JavaListener::create(jobject object) {
  std::shared_ptr<JavaListener> listener(new JavaListener);
  JNIEnv* env = nullptr;
  if (!jniAttachCurrentThread(&env) || !jniNewGlobalRef(env, object, &listener->object_)) return nullptr;
  return listener;
}

JavaListener::~JavaListener() {
  JNIEnv* env = nullptr;
  if (object_ && jniAttachCurrentThread(&env)) jniDeleteGlobalRef(env, object_);
}
