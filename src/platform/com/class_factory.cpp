/*
 * Wraps a copy of a class table row as a factory that passes each request to the row's `create`.
 */
#include "platform/com/class_factory.h"

#include <new>

namespace {

class ClassFactory final : public ComObject<IClassFactory> {
 public:
  explicit ClassFactory(const ComponentClass& row) : row_(row) {}

  HRESULT CreateInstance(const IID& iid, void** object) override {
    if (!object) return E_POINTER;
    *object = nullptr;
    // Turns a failed allocation into a result code, which callers check.
    try {
      return row_.create(iid, object);
    } catch (const std::bad_alloc&) {
      return E_OUTOFMEMORY;
    }
  }

 private:
  const ComponentClass row_;
};

}  // namespace

CInterfacePtr<IClassFactory> newClassFactory(const ComponentClass& row) { return makeObject<ClassFactory>(row); }
