/*
 * Creates value objects, nearly all through one components factory that is made on first use and
 * then shared by the whole process. The template `make` turns a factory method into a call that
 * returns the object or null, and the functions with arguments then fill the new object. If
 * filling fails, they return null, so a caller never gets a half-filled object.
 */
#include "base/values/value_objects.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "base/com/registry.h"
#include "base/text/cxstring.h"

namespace {

// `operation` is a pointer to a factory method that takes the arguments first and the place for
// the new object last.
template <class Object, class Operation, class... Arguments>
CInterfacePtr<Object> make(Operation operation, const Arguments&... arguments) {
  CInterfacePtr<Object> object;
  IComponentsFactory* factory = componentsFactory();
  if (!factory || FAILED((factory->*operation)(arguments..., object.out()))) return nullptr;
  return object;
}

}  // namespace

IComponentsFactory* componentsFactory() {
  // No lock is held while creating: loading the module may itself ask for value objects.
  static std::atomic<IComponentsFactory*> shared;
  IComponentsFactory* factory = shared.load(std::memory_order_acquire);
  if (factory) return factory;

  auto created = createInstance<IComponentsFactory>(CLSID_ComponentsFactory);
  // Several threads may get here at once, each with its own factory. The first to store its
  // pointer detaches it, and that reference is kept from then on; for the others the failed
  // exchange loads the stored pointer into `factory`, and their own object is released. If
  // creation failed, null replaces null and the next call tries again. Callers get a borrowed
  // pointer and must not release it.
  return shared.compare_exchange_strong(factory, created.get()) ? created.detach() : factory;
}

CInterfacePtr<IPack> newPack() { return make<IPack>(&IComponentsFactory::newPack); }

CInterfacePtr<IPack> newPack(std::span<const uint8_t> binaryForm) {
  auto pack = newPack();
  if (!pack || binaryForm.empty()) return pack;
  return SUCCEEDED(pack->setData(binaryForm.data(), std::ssize(binaryForm))) ? pack : nullptr;
}

CInterfacePtr<IPack> newRecordPack() { return make<IPack>(&IComponentsFactory::newRecordPack); }

CInterfacePtr<IPack> newListPack() { return make<IPack>(&IComponentsFactory::newListPack); }

CInterfacePtr<IRecord> newRecord() { return make<IRecord>(&IComponentsFactory::newRecord); }

CInterfacePtr<IFileRef> newFileRef() { return make<IFileRef>(&IComponentsFactory::newFileRef); }

CInterfacePtr<IFileRef> newFileRef(const CXString& path) {
  auto file = newFileRef();
  return file && SUCCEEDED(file->setFromFullPath(path)) ? file : nullptr;
}

CInterfacePtr<IIDList> newIDList(std::span<const int32_t> ids) {
  auto list = make<IIDList>(&IComponentsFactory::newIDList);
  if (!list || ids.empty()) return list;

  // Added in ascending order, no ID has to move.
  std::vector<int32_t> sorted(ids.begin(), ids.end());
  // The caller's span is left alone, as only the copy is sorted: 5, 2, 9 are added as 2, 5, 9.
  // Duplicates are passed on to addID as they come.
  if (!std::ranges::is_sorted(sorted)) std::ranges::sort(sorted);
  for (const int32_t id : sorted) {
    if (FAILED(list->addID(id, nullptr, nullptr))) return nullptr;
  }
  return list;
}

CInterfacePtr<IUnsortedIDList> newUnsortedIDList(std::span<const int32_t> ids) {
  auto list = make<IUnsortedIDList>(&IComponentsFactory::newUnsortedIDList);
  // The IDs are handed over in one call and in the caller's order, without sorting.
  return list && SUCCEEDED(list->appendIDs(ids.data(), std::ssize(ids))) ? list : nullptr;
}

CInterfacePtr<IQuery> newQuery() { return make<IQuery>(&IComponentsFactory::newQuery); }

CInterfacePtr<IQuery> newQuery(const CXString& table) {
  auto query = newQuery();
  return query && SUCCEEDED(query->setTableName(table)) ? query : nullptr;
}

CInterfacePtr<IComplexQuery> newComplexQuery() { return createInstance<IComplexQuery>(CLSID_ComplexQuery); }

CInterfacePtr<IDataStream> newMemoryStream(std::span<const uint8_t> bytes) {
  auto stream = make<IDataStream>(&IComponentsFactory::newMemoryStream);
  // Writing moves the position past the content, so it is set back for the first read to start at
  // byte 0.
  if (!stream || FAILED(stream->write(bytes.data(), bytes.size())) || FAILED(stream->setPosition(0))) return nullptr;
  return stream;
}

CInterfacePtr<IDataStream> newSubStream(IDataStream* parent, uint64_t start, uint64_t length) {
  return make<IDataStream>(&IComponentsFactory::newSubStream, parent, start, length);
}

CInterfacePtr<IDataStream> openFileStream(const CXString& path, StreamMode mode) {
  // Every mode other than kRead passes true as the last argument.
  return make<IDataStream>(&IComponentsFactory::openFileStream, osFileSpec(path), mode != StreamMode::kRead);
}

CInterfacePtr<ICodec> newZLibCodec() { return createInstance<ICodec>(CLSID_ZLibCodec); }
