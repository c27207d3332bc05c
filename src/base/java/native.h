// Makes natives from the operations of the system, so that most of them are one row:
//
//   constexpr JavaMethod kNatives[] = {
//       {java::Records::finalizeNative, finalizeNative},
//       {java::Records::countRecords, native<&CRecords::countRecord>()},
//       {java::Records::getRecord, native([](CRecords& records, int32_t index, CRecord** record) {
//          return records.getRecord(index, {}, record);
//        })},
//   };
//   CJNIClassRegistration java::Records::registration = javaClass<java::Records, kNatives>();
//
// An operation takes the object's peer (unless it needs none), the arguments, and a pointer for the result, and answers
// whether it succeeded. Without that pointer, what it returns is the result, or its success for a Java `void`. The
// types must be those of the Java method, else the row does not compile; nor does a class that lacks a native.
#pragma once

#include <tuple>

#include "base/java/java_values.h"
#include "base/java/native_call.h"
#include "java/api.h"

namespace jni {

// ---- What an operation takes

template <class Call>
struct Operation : Operation<decltype(&Call::operator())> {};
template <class C, class R, class... A>
struct Operation<R (C::*)(A...) const> {
  using Returned = R;
  using Arguments = std::tuple<A...>;
};

/// A function as a callable with a type of its own.
template <auto function, class T = decltype(function)>
struct Call;
template <auto method, class R, class C, class... A>
struct Call<method, R (C::*)(A...)> {
  R operator()(C& object, A... arguments) const { return (object.*method)(static_cast<A>(arguments)...); }
};
template <auto method, class R, class C, class... A>
struct Call<method, R (C::*)(A...) const> {
  R operator()(C& object, A... arguments) const { return (object.*method)(static_cast<A>(arguments)...); }
};
template <auto function, class R, class... A>
struct Call<function, R (*)(A...)> {
  R operator()(A... arguments) const { return function(static_cast<A>(arguments)...); }
};

template <class T>
inline constexpr bool kIsObject = false;
template <class T>
inline constexpr bool kIsObject<T&> = HasPeerClass<std::remove_const_t<T>> || std::is_same_v<T, This>;

template <class T>
concept Argument = requires {
  typename Value<std::remove_cvref_t<T>>::Held;
};
template <class T>
inline constexpr bool kIsResult = false;
template <class T>
inline constexpr bool kIsResult<T*> = !Argument<T*> && !std::is_const_v<T> && requires {
  &Value<T>::write;
};

template <class Function>
struct Shape {
  using Arguments = typename Operation<Function>::Arguments;
  static constexpr size_t kCount = std::tuple_size_v<Arguments>;
  template <size_t i>
  using At = std::tuple_element_t<i, std::conditional_t<(i < kCount), Arguments, std::array<std::monostate, i + 1>>>;

  static constexpr bool hasObject = kIsObject<At<0>>;
  static constexpr bool hasResult = kCount > hasObject&& kIsResult<At<kCount == 0 ? 0 : kCount - 1>>;
  static constexpr size_t kGiven = kCount - hasObject - hasResult;

  using Object = std::remove_cvref_t<At<0>>;
  using Result = std::remove_pointer_t<At<kCount == 0 ? 0 : kCount - 1>>;
  template <size_t i>
  using Given = At<i + hasObject>;
  template <size_t i>
  using GivenValue = Value<std::remove_cvref_t<Given<i>>>;
};

/// Finds the peer of the object that a native was called on.
template <class T>
struct ObjectOf {
  PeerRef<T> peer;
  bool read(JNIEnv* env, jobject self) { return Value<T*>::read(env, self, &peer); }
  T& get() { return *peer.get(); }
};
template <>
struct ObjectOf<This> {
  std::optional<This> object;
  bool read(JNIEnv* env, jobject self) { return object.emplace(env, self).object() != nullptr; }
  This& get() { return *object; }
};

inline bool hasSucceeded(bool success) { return success; }
inline bool hasSucceeded(HRESULT result) { return SUCCEEDED(result); }

// ---- The function that the VM calls

/// `Result` is what Java gets.
template <class Function, class Result, bool onMainThread, class = std::make_index_sequence<Shape<Function>::kGiven>>
struct Native;

template <class Function, class Result, bool onMainThread, size_t... i>
struct Native<Function, Result, onMainThread, std::index_sequence<i...>> {
  using Parts = Shape<Function>;
  static constexpr bool isVoid = std::is_void_v<Result>;
  using Stored = std::conditional_t<isVoid, std::monostate, Result>;

  static constexpr Type kSignature[] = {Parts::template GivenValue<i>::kType..., Type{}};

  static auto run(JNIEnv* env, jobject self, typename Parts::template GivenValue<i>::Java... arguments) {
    if constexpr (isVoid) {
      callNative(env, [&] {
        Stored none;
        return work(env, self, &none, arguments...);
      });
    } else {
      typename Value<Result>::Java answer{};
      const bool success = callNative(env, [&] {
        Stored result{};
        return work(env, self, &result, arguments...) && Value<Result>::write(env, std::move(result), &answer);
      });
      return success ? answer : decltype(answer){};
    }
  }

 private:
  static bool work(JNIEnv* env, jobject self, Stored* result,
                   typename Parts::template GivenValue<i>::Java... arguments) {
    std::tuple<typename Parts::template GivenValue<i>::Held...> held;
    const auto invoke = [&](auto&... object) {
      if (!(Parts::template GivenValue<i>::read(env, arguments, &std::get<i>(held)) && ...)) return false;
      const auto call = [&] { return perform(result, held, object...); };
      if constexpr (onMainThread) {
        return callNativeInMainThread(call);
      } else {
        return call();
      }
    };
    if constexpr (Parts::hasObject) {
      ObjectOf<typename Parts::Object> object;
      return object.read(env, self) && invoke(object.get());
    } else {
      return invoke();
    }
  }

  static bool perform(Stored* result, auto& held, auto&... object) {
    if constexpr (Parts::hasResult) {
      return hasSucceeded(Function{}(object..., pass<i>(std::get<i>(held))..., result));
    } else if constexpr (!isVoid) {
      *result = Function{}(object..., pass<i>(std::get<i>(held))...);
      return true;
    } else if constexpr (std::is_void_v<typename Operation<Function>::Returned>) {
      Function{}(object..., pass<i>(std::get<i>(held))...);
      return true;
    } else {
      return hasSucceeded(Function{}(object..., pass<i>(std::get<i>(held))...));
    }
  }

  template <size_t n>
  static decltype(auto) pass(auto& held) {
    if constexpr (requires { Parts::template GivenValue<n>::pass(held); }) {
      return Parts::template GivenValue<n>::pass(held);
    } else {
      return (held);
    }
  }
};

/// A function for the VM, with the types that its Java method must have.
struct Candidate {
  void* (*function)() = nullptr;
  const Type* arguments = nullptr;
  Type result;
  bool needsObject = false;

  constexpr bool fits(const Member& method) const {
    if (result.isNone() || (needsObject && method.isStatic)) return false;
    const char* rest = method.signature + 1;
    for (const Type* type = arguments; !type->isNone(); ++type) {
      if (!skip(rest, *type)) return false;
    }
    return *rest++ == ')' && skip(rest, result) && *rest == '\0';
  }

 private:
  static constexpr bool skipText(const char*& rest, const char* text) {
    for (; *text; ++text, ++rest) {
      if (*rest != *text) return false;
    }
    return true;
  }
  static constexpr bool skip(const char*& rest, const Type& type) {
    if (*type.className) return skipText(rest, "L") && skipText(rest, type.className) && skipText(rest, ";");
    if (type.descriptor[0] != '*') return skipText(rest, type.descriptor);
    while (*rest == '[') ++rest;
    if (*rest == 'L') {
      while (*rest != ';') ++rest;
    }
    return *rest++ != '\0';
  }
};

template <class Function, class Result, bool onMainThread>
constexpr Candidate candidate() {
  using Made = Native<Function, Result, onMainThread>;
  constexpr auto address = [] { return reinterpret_cast<void*>(&Made::run); };
  if constexpr (std::is_void_v<Result>) {
    return {address, Made::kSignature, Type{"V"}, Shape<Function>::hasObject};
  } else {
    return {address, Made::kSignature, Value<Result>::kType, Shape<Function>::hasObject};
  }
}

/// What a returned bool or HRESULT means is only known with the Java method: a result, or success.
struct Candidates {
  Candidate withResult;
  Candidate withoutResult;

  consteval auto choose(const Member& method) const {
    if (withResult.fits(method)) return withResult.function;
    if (withoutResult.fits(method)) return withoutResult.function;
    throw "The types of the operation are not those of the Java method";
  }
};

template <class Function, bool onMainThread>
constexpr Candidates candidates() {
  using Returned = std::remove_cvref_t<typename Operation<Function>::Returned>;
  if constexpr (Shape<Function>::hasResult) {
    return {candidate<Function, typename Shape<Function>::Result, onMainThread>(), {}};
  } else if constexpr (std::is_void_v<Returned>) {
    return {{}, candidate<Function, void, onMainThread>()};
  } else if constexpr (std::is_same_v<Returned, bool> || std::is_same_v<Returned, HRESULT>) {
    return {candidate<Function, Returned, onMainThread>(), candidate<Function, void, onMainThread>()};
  } else {
    return {candidate<Function, Returned, onMainThread>(), {}};
  }
}

}  // namespace jni

/// From a member function or a function.
template <auto function>
constexpr jni::Candidates native() {
  return jni::candidates<jni::Call<function>, false>();
}
/// From a lambda that captures nothing.
template <class Function>
constexpr jni::Candidates native(Function) {
  return jni::candidates<Function, false>();
}

/// These run on the main thread, while the caller waits.
template <auto function>
constexpr jni::Candidates mainNative() {
  return jni::candidates<jni::Call<function>, true>();
}
template <class Function>
constexpr jni::Candidates mainNative(Function) {
  return jni::candidates<Function, true>();
}

inline constexpr jni::Candidates finalizeNative = native([](jni::This& object) { return object.dropPeer(); });
