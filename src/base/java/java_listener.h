// A Java object that hears of events of the system, later and in their order, on the thread that runs `javaEvents`.
//
//   postToListener<java::Catalog>(listener, java::Catalog::fireClosed, catalogID);
#pragma once

#include <atomic>
#include <memory>
#include <tuple>

#include "base/java/java_actions.h"
#include "base/java/java_event.h"
#include "base/java/java_frame.h"
#include "base/java/java_values.h"
#include "base/java/native_call.h"
#include "platform/com/com_object.h"

/// Shared by whoever reports events and by the events that wait, so that the object is there for them all.
class JavaListener {
 public:
  /// Null when it fails.
  static std::shared_ptr<JavaListener> create(jobject object);
  JavaListener(const JavaListener&) = delete;
  JavaListener& operator=(const JavaListener&) = delete;
  ~JavaListener();

  /// It hears of nothing more, not even of events that wait.
  void stop() { listening_ = false; }
  bool isListening() const { return listening_; }
  jobject object() const { return object_; }

 private:
  JavaListener() = default;

  jobject object_ = nullptr;
  std::atomic<bool> listening_ = true;
};

/// Calls a method that returns nothing. A static one needs no object. What it throws becomes the thread's error.
template <class Class, class... Arguments>
bool callListener(jobject object, const Member& method, const Arguments&... arguments) {
  const JavaFrame frame;
  JNIEnv* const env = frame.env();
  const CJNIClassRegistration* type = env ? registrationOf<Class>() : nullptr;
  const jmethodID id = type ? type->getMethod(method) : nullptr;
  if (!id) return false;
  std::tuple<typename jni::Value<Arguments>::Java...> converted{};
  return std::apply(
      [&](auto&... values) {
        if (!(jni::Value<Arguments>::write(env, arguments, &values) && ...)) return false;
        const jvalue list[] = {asJavaValue(values)..., jvalue{}};
        if (method.isStatic) {
          env->CallStaticVoidMethodA(type->getClass(), id, list);
        } else {
          env->CallVoidMethodA(object, id, list);
        }
        return jniConvertJavaExceptionToPictaraError(env);
      },
      converted);
}

/// The method must outlive the event, as those of java/api.h do. False when nobody runs events any more.
template <class Class, class... Arguments>
bool postToListener(const std::shared_ptr<JavaListener>& listener, const Member& method, Arguments... arguments) {
  return javaEvents().post(newJavaEvent([listener, &method, ... arguments = std::move(arguments)] {
    if (listener->isListening()) callListener<Class>(listener->object(), method, arguments...);
  }));
}

/// The base of components that hear of events and pass them on to a Java object, whose class is `JavaClass`. Once it
/// has been let go of, also what waits is dropped.
template <class JavaClass, class Interface>
class JavaReporter : public ComObject<Interface> {
 public:
  explicit JavaReporter(std::shared_ptr<JavaListener> listener) : listener_(std::move(listener)) {}

 protected:
  using Class = JavaClass;

  ~JavaReporter() override { listener_->stop(); }

  template <class... Arguments>
  HRESULT post(const Member& method, Arguments... arguments) {
    return postToListener<Class>(listener_, method, std::move(arguments)...) ? S_OK : E_FAIL;
  }

 private:
  const std::shared_ptr<JavaListener> listener_;
};
