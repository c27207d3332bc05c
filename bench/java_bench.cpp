// What it costs Java to read one text of each record, beside the same calls from C++ and beside SQLite from Java; and
// to read an asset byte by byte, beside a plain file.
#include <benchmark/benchmark.h>

#include "base/java/java_arrays.h"
#include "base/system/system_paths.h"
#include "java/peers.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "tests/support/test_runtime.h"

using namespace records_testing;

// This must stay outside the unnamed namespace; inside it, the declaration would name a different
// function with internal linkage.
std::vector<const CJNIClassRegistration*> javaClassesOfLibrary();

namespace {

constexpr int32_t kRecords = 100'000;
constexpr GUID kField = record_field_uid::kRecordName;
constexpr char kText[] = "A name of some length";

// The data that the benchmarks share, with the same ids and text in the catalog and in SQLite.
// Members are initialized in the order of their declaration, so the folder exists and the model
// has started before the catalog is opened.
class Library {
 public:
  Library() {
    for (int32_t i = 0; i < kRecords; ++i) ids.push_back(catalog.add(kText));
    int32_t catalogID = 0;
    // readAtOnceFromJava hands over this collection without any ids, so findAll must have filled
    // it before.
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
            collection->addCatalogCollection(catalog.collection, &catalogID) && collection->findAll());
    // Until this returns, env is null, and both toJava and call need it.
    startJava();
    call<void>("fillSqlite", "(Ljava/lang/String;[ILjava/lang/String;)V", toJava(CXString(folder / "peer.db")),
               toJava(ids), toJava(CXString(kText)));
  }

  /// Calls a method of the class that reads fields, or of another one.
  template <class Result, class... Arguments>
  Result call(const char* name, const char* signature, Arguments... arguments) {
    return callOf<Result>("FieldReading", name, signature, arguments...);
  }
  // Result only tells void from the rest: any other type is called as a Java int method, so its
  // signature must end in I.
  template <class Result, class... Arguments>
  Result callOf(const char* className, const char* name, const char* signature, Arguments... arguments) {
    const jclass type = env->FindClass(className);
    const jmethodID method = type ? env->GetStaticMethodID(type, name, signature) : nullptr;
    require(method != nullptr);
    if constexpr (std::is_void_v<Result>) {
      env->CallStaticVoidMethod(type, method, arguments...);
      // Checked straight after the call, because few JNI functions may be called while a Java
      // exception is pending.
      require(jniConvertJavaExceptionToPictaraError(env));
    } else {
      const jint length = env->CallStaticIntMethod(type, method, arguments...);
      // A result of 0 fails too, so a method that found nothing to read cannot pass for a fast
      // one.
      require(jniConvertJavaExceptionToPictaraError(env) && length > 0);
      return length;
    }
  }

  template <class T>
  typename jni::Value<T>::Java toJava(const T& value) {
    typename jni::Value<T>::Java object = nullptr;
    require(jni::Value<T>::write(env, value, &object));
    return object;
  }
  template <HasPeerClass T>
  jobject toJava(const CRefPtr<T>& peer) {
    jobject object = nullptr;
    require(toJavaObject(env, peer.get(), &object));
    return object;
  }

  TempFolder folder;
  StartedModel model;
  OpenCatalog catalog{folder / "a.kcf"};
  CRefPtr<CMultiCatalogCollection> collection;
  std::vector<int32_t> ids;
  // A JNIEnv is valid only on the thread it was attached for, so the calls must come from the
  // thread that built the Library.
  JNIEnv* env = nullptr;

 private:
  void startJava() {
    JavaVMConfig config;
    config.arguments = {"-Djava.class.path=" + getAppFolderPath().toUtf8() +
                            "/java/folionix.jar:" JAVA_BENCHMARKS ":/usr/share/java/sqlite-jdbc.jar",
                        "-XX:+UseSerialGC", "-Xmn16m"};  // As the program starts it.
    // The order counts: a thread can attach only to a VM that exists, and attaching sets the env
    // that the registration needs. The chain stops at the first step that fails.
    require(!javaClassesOfLibrary().empty() && createJavaVM(config) && jniAttachCurrentThread(&env) &&
            registerNativeMethods(env) && setAutomaticGarbageCollection(0));
    // The VM goes on collecting garbage while the process ends.
    std::atexit([] { stopNativeCalls(10'000); });
  }
};

// The first benchmark to run builds the library, before its timed loop; later calls get the same
// object. Its destructor never runs, so the folder and the catalog stay open until the process
// ends.
Library& library() {
  startTestRuntime();
  static Library& instance = *new Library;  // a VM does not end
  return instance;
}

// One iteration reads all 100'000 records, so the rates of the four field benchmarks can be
// compared per record.
void finish(benchmark::State& state) { state.SetItemsProcessed(state.iterations() * kRecords); }

void readFromC(benchmark::State& state) {
  Library& from = library();
  for (auto _ : state) {
    for (const int32_t id : from.ids) {
      CRefPtr<CFields> fields;
      CRefPtr<CField> field;
      FieldValue value;
      require(from.catalog.record(id)->getFields(fields.out()) && fields->getFieldByID(kField, field.out()) &&
              field->getValue(&value));
    }
  }
  finish(state);
}

void readFromJava(benchmark::State& state) {
  Library& from = library();
  const auto records = from.toJava(from.catalog.records);
  // The peer of the records is made once, but the ids and the field are converted in each
  // iteration, so their way into Java is part of the time.
  for (auto _ : state) {
    from.call<int>("readOneByOne", "(Lcom/orvid/pictara/Records;[ILcom/orvid/pictara/GUID;)I", records,
                   from.toJava(from.ids), from.toJava(kField));
  }
  finish(state);
}

void readAtOnceFromJava(benchmark::State& state) {
  Library& from = library();
  const auto collection = from.toJava(from.collection);
  // An array of one field, because this method takes several fields in a single call.
  const jobjectArray fields = from.toJava(std::vector{kField});
  for (auto _ : state) {
    from.call<int>("readAtOnce", "(Lcom/orvid/pictara/MultiCatalogCollection;[Lcom/orvid/pictara/GUID;)I", collection,
                   fields);
  }
  finish(state);
}

void readSqliteFromJava(benchmark::State& state) {
  Library& from = library();
  for (auto _ : state) from.call<int>("readSqlite", "([I)I", from.toJava(from.ids));
  finish(state);
}

constexpr size_t kBytes = 200'000;

void readBytes(benchmark::State& state, const char* method) {
  Library& from = library();
  const auto path = from.toJava(CXString(from.folder.write("bytes", std::string(kBytes, 'x'))));
  for (auto _ : state) {
    // The method must return 200'000, the full length of the file, so a read that stops early
    // fails instead of looking fast.
    require(from.callOf<int>("ByteReading", method, "(Ljava/lang/String;)I", path) == static_cast<int>(kBytes));
  }
  state.SetItemsProcessed(state.iterations() * kBytes);
}
void readAssetBytes(benchmark::State& state) { readBytes(state, "readAsset"); }
void readFileBytes(benchmark::State& state) { readBytes(state, "readFile"); }

BENCHMARK(readFromC);
BENCHMARK(readFromJava);
BENCHMARK(readAtOnceFromJava);
BENCHMARK(readSqliteFromJava);
BENCHMARK(readAssetBytes);
BENCHMARK(readFileBytes);

}  // namespace
