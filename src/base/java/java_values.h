// How the types of the system's operations pass between Java and native code. A module adds its own types by
// specialising `Value`, and its peer classes with `PeerClass`.
#pragma once

#include <optional>

#include "base/error/error.h"
#include "base/java/java_objects.h"
#include "base/java/peer_table.h"
#include "base/memory/handle.h"
#include "interfaces/values/pack.h"

/// The Java class whose objects stand for a `T`, as `using Class = java::Records;`. When their constructor takes more
/// than the peer, there is also a `static jobject newObject(JNIEnv* env, T* peer)`. When their peer is an object that
/// leads to the `T`, there is a `static PeerRef<T> find(PeerHandle handle)`.
template <class T>
struct PeerClass;

template <class T>
concept HasPeerClass = requires {
  typename PeerClass<T>::Class;
};

PeerHandle peerHandleOf(JNIEnv* env, jobject object);

/// A new object of `Class` for the peer, of which it takes a new reference. The constructor gets the peer's handle,
/// then the further arguments. Null when it fails.
template <class Class, class T, class... Arguments>
jobject newPeerObject(JNIEnv* env, T* peer, Arguments... further) {
  const CJNIClassRegistration* type = registrationOf<Class>();
  const PeerHandle handle = type ? newPeerHandle(peer) : 0;
  const jobject object = handle ? newJavaObject(env, *type, jint{handle}, further...) : nullptr;
  if (!object) dropPeer(handle);
  return object;
}

/// The handle for an object that the Java method makes itself, which takes less time than `newPeerObject`. Takes over a
/// reference.
template <class T>
bool openPeer(T* peer, PeerHandle* handle) {
  countNewJavaObject();
  *handle = peer_table::add(peer, kPeerType<T>);
  return *handle != 0;
}

/// Null for none.
template <HasPeerClass T>
bool toJavaObject(JNIEnv* env, T* peer, jobject* result) {
  if (!peer) {
    *result = nullptr;
    return true;
  }
  if constexpr (requires { PeerClass<T>::newObject(env, peer); }) {
    *result = PeerClass<T>::newObject(env, peer);
  } else {
    *result = newPeerObject<typename PeerClass<T>::Class>(env, peer);
  }
  return *result != nullptr;
}

namespace jni {

/// A type as a Java signature has it: a whole descriptor, or the name of a class. "*" is any object. The texts are
/// never null, because a build with sanitizers can't compare addresses as it compiles.
struct Type {
  const char* descriptor = "";
  const char* className = "";

  constexpr bool isNone() const { return !*descriptor && !*className; }
};

/// Specialisations have the type `Java` of JNI, `kType`, and for arguments `Held`, `read` and, where a `Held` does not
/// convert to the argument, `pass`; for results `write`.
template <class T>
struct Value;

template <class T, class JavaType, char code>
struct PlainValue {
  using Java = JavaType;
  using Held = T;
  static constexpr char kDescriptor[] = {code, '\0'};
  static constexpr Type kType{kDescriptor};
  static bool read(JNIEnv*, Java value, Held* held) {
    *held = static_cast<T>(value);
    return true;
  }
  static bool write(JNIEnv*, T value, Java* result) {
    *result = static_cast<Java>(value);
    return true;
  }
};

template <>
struct Value<bool> : PlainValue<bool, jboolean, 'Z'> {};
template <>
struct Value<int8_t> : PlainValue<int8_t, jbyte, 'B'> {};
template <>
struct Value<int16_t> : PlainValue<int16_t, jshort, 'S'> {};
template <>
struct Value<int32_t> : PlainValue<int32_t, jint, 'I'> {};
template <>
struct Value<uint32_t> : PlainValue<uint32_t, jint, 'I'> {};
/// The low 8 bits, as of a language.
template <>
struct Value<uint8_t> : PlainValue<uint8_t, jint, 'I'> {};
template <>
struct Value<int64_t> : PlainValue<int64_t, jlong, 'J'> {};
template <>
struct Value<uint64_t> : PlainValue<uint64_t, jlong, 'J'> {};
template <>
struct Value<float> : PlainValue<float, jfloat, 'F'> {};
template <>
struct Value<double> : PlainValue<double, jdouble, 'D'> {};
template <>
struct Value<char16_t> : PlainValue<char16_t, jchar, 'C'> {};
template <class T>
requires std::is_enum_v<T>
struct Value<T> : PlainValue<T, jint, 'I'> {
};

/// Any object, as it is.
template <>
struct Value<jobject> {
  using Java = jobject;
  using Held = jobject;
  static constexpr Type kType{"*"};
  static bool read(JNIEnv*, jobject value, Held* held) {
    *held = value;
    return true;
  }
  static bool write(JNIEnv*, jobject value, Java* result) {
    *result = value;
    return true;
  }
};

/// A type with two conversion functions.
template <class T, class JavaType, auto readFunction, auto writeFunction>
struct ConvertedValue {
  using Java = JavaType;
  using Held = T;
  static bool read(JNIEnv* env, Java value, Held* held) { return readFunction(env, value, held); }
  static bool write(JNIEnv* env, const T& value, Java* result) { return writeFunction(env, value, result); }
};

template <>
struct Value<CXString> : ConvertedValue<CXString, jstring, to_CXString, to_jstring> {
  static constexpr Type kType{"Ljava/lang/String;"};
};
template <>
struct Value<GUID> : ConvertedValue<GUID, jobject, to_GUID, to_jGUID> {
  static constexpr Type kType{"Lcom/orvid/pictara/GUID;"};
};
template <>
struct Value<std::vector<CXString>>
    : ConvertedValue<std::vector<CXString>, jobjectArray, to_CXStringList, to_jStringArray> {
  static constexpr Type kType{"[Ljava/lang/String;"};
};
template <>
struct Value<std::vector<int32_t>> : ConvertedValue<std::vector<int32_t>, jintArray, to_int32List, to_jintArray> {
  static constexpr Type kType{"[I"};
};
template <>
struct Value<std::vector<uint8_t>> : ConvertedValue<std::vector<uint8_t>, jbyteArray, to_bytes, to_jbyteArray> {
  static constexpr Type kType{"[B"};
};

template <>
struct Value<ByteSpan> {
  using Java = jbyteArray;
  using Held = std::vector<uint8_t>;
  static constexpr Type kType{"[B"};
  static bool read(JNIEnv* env, jbyteArray value, Held* held) { return to_bytes(env, value, held); }
};

/// Seconds since 1970, as a `Date`.
struct Date {
  uint32_t seconds = 0;
};
template <>
struct Value<Date> {
  using Java = jobject;
  using Held = Date;
  static constexpr Type kType{"Ljava/util/Date;"};
  static bool read(JNIEnv* env, jobject value, Held* held) { return to_date(env, value, &held->seconds); }
  static bool write(JNIEnv* env, Date value, jobject* result) { return to_jdate(env, value.seconds, result); }
};

/// XML, whose declaration names the encoding that the text has on each side.
struct Xml {
  CXString text;
};
template <>
struct Value<Xml> {
  using Java = jstring;
  using Held = Xml;
  static constexpr Type kType{"Ljava/lang/String;"};
  static bool read(JNIEnv* env, jstring value, Held* held) { return to_xml_CXString(env, value, &held->text); }
  static bool write(JNIEnv* env, const Xml& value, jstring* result) { return to_xml_jstring(env, value.text, result); }
};

/// A pack as a `JPack`.
template <>
struct Value<IPack*> {
  using Java = jobject;
  using Held = CInterfacePtr<IPack>;
  static constexpr Type kType{"Lcom/orvid/pictara/utils/JPack;"};
  static bool read(JNIEnv* env, jobject value, Held* held) { return to_IPack(env, value, held->out()); }
  static bool write(JNIEnv* env, IPack* value, jobject* result);
};

/// A pack as its bytes, the most significant first. No pack is null.
struct PackBytes {
  CInterfacePtr<IPack> pack;
};
template <>
struct Value<PackBytes> {
  using Java = jbyteArray;
  using Held = PackBytes;
  static constexpr Type kType{"[B"};
  static bool read(JNIEnv* env, jbyteArray value, Held* held) { return to_IPack(env, value, held->pack.out()); }
  static bool write(JNIEnv* env, const PackBytes& value, jbyteArray* result) {
    return !value.pack || to_packBytes(env, value.pack, result);
  }
};

/// A value list (base/containers/value_list.h), as of IDs. A result is disposed of.
template <>
struct Value<Handle> {
  using Java = jintArray;
  using Held = OwnedHandle;
  static constexpr Type kType{"[I"};
  static bool read(JNIEnv* env, jintArray value, Held* held);
  static bool write(JNIEnv* env, Handle value, jintArray* result);
};

/// An argument that may be null.
template <class T>
struct Value<const T*> {
  using Java = typename Value<T>::Java;
  using Held = std::optional<T>;
  static constexpr Type kType = Value<T>::kType;
  static bool read(JNIEnv* env, Java value, Held* held) {
    return !value || Value<T>::read(env, value, &held->emplace());
  }
  static const T* pass(const Held& held) { return held ? &*held : nullptr; }
};

/// A result that is null when it has no value.
template <class T>
struct Value<std::optional<T>> {
  using Java = typename Value<T>::Java;
  static constexpr Type kType = Value<T>::kType;
  static bool write(JNIEnv* env, const std::optional<T>& value, Java* result) {
    return !value || Value<T>::write(env, *value, result);
  }
};

// ---- Objects with a peer

/// An argument must have a peer. A result comes with a reference of its own.
template <HasPeerClass T>
struct Value<T*> {
  using Java = jobject;
  using Held = PeerRef<T>;
  static constexpr Type kType{"", PeerClass<T>::Class::kClass};
  static bool read(JNIEnv* env, jobject value, Held* held) {
    if (!value) return fail(Error::kBadArgument);
    if constexpr (requires { &PeerClass<T>::find; }) {
      *held = PeerClass<T>::find(peerHandleOf(env, value));
    } else {
      *held = findPeer<T>(peerHandleOf(env, value));
    }
    return *held || fail(Error::kNotInitialized);
  }
  static T* pass(const Held& held) { return held.get(); }
  static bool write(JNIEnv* env, T* value, jobject* result) {
    const PeerRef<T> owner(value);
    return toJavaObject(env, value, result);
  }
};
template <HasPeerClass T>
struct Value<const T*> : Value<T*> {};

/// An argument that may be null.
template <class T>
struct Optional {
  T* object = nullptr;
};
template <HasPeerClass T>
struct Value<Optional<T>> : Value<T*> {
  using Held = PeerRef<T>;
  static bool read(JNIEnv* env, jobject value, Held* held) { return !value || Value<T*>::read(env, value, held); }
  static Optional<T> pass(const Held& held) { return {held.get()}; }
};

/// The Java object itself, for an operation that gives it a peer or takes it away.
class This {
 public:
  This(JNIEnv* env, jobject object) : env_(env), object_(object) {}
  JNIEnv* env() const { return env_; }
  jobject object() const { return object_; }

  /// Takes a new reference, and gives back that of an earlier peer.
  template <HasPeerClass T>
  bool setPeer(T* peer) {
    const PeerHandle handle = newPeerHandle(peer);
    return handle && setHandle(handle);
  }
  /// False when there is none.
  bool dropPeer();

 private:
  bool setHandle(PeerHandle handle);
  bool tellHandle(PeerHandle handle);

  JNIEnv* env_;
  jobject object_;
};

}  // namespace jni
