/*
 * Wraps the pack interfaces in typed functions whose results shrink to a bool, an empty optional
 * or a null pointer. Questions about a whole pack or the presence of a key take one of two routes:
 * a pack that offers IRefPack is asked through its own methods, while for others the bytes are
 * locked and parsed by a PackView. Typed reads other than the 64-bit one go through readWith or
 * readArray, which turn a null pack into an error that names the key. The put functions pass their
 * value on without checking the pack pointer.
 */
#include "base/values/pack_access.h"

#include "base/error/error.h"
#include "interfaces/values/object_pack.h"
#include "interfaces/values/ref_pack.h"

namespace packs {
namespace {

template <class Interface, class T>
bool readWith(IPack* pack, HRESULT (Interface::*get)(FourCC, T*), FourCC key, T* value) {
  if (!pack) return fail(Error::kBadArgument, upkCodeText(key));
  return SUCCEEDED((pack->*get)(key, value));
}

/// Asks first for the number of elements, then for the elements.
template <class Buffer, class T>
bool readArray(IPack* pack, HRESULT (IPackOperations::*get)(FourCC, Buffer*, int32_t*), FourCC key,
               std::vector<T>* value) {
  if (!pack) return fail(Error::kBadArgument, upkCodeText(key));
  int32_t count = 0;
  if (FAILED((pack->*get)(key, nullptr, &count))) return false;
  std::vector<T> elements(count);
  // The elements land in a local vector first, so a failure in either call leaves the caller's
  // vector as it was.
  if (FAILED((pack->*get)(key, elements.data(), &count))) return false;
  *value = std::move(elements);
  return true;
}

/// Such a pack is asked directly. Locking its bytes would serialise the whole tree, and make other threads' changes
/// fail meanwhile.
CInterfacePtr<IRefPack> inProcess(IPack* pack) { return queryInterface<IRefPack>(pack); }

}  // namespace

// The reference is stored only after lockData has succeeded, so the destructor unlocks only what
// was really locked, and the pack stays alive as long as the span points into it. A null pack, a
// failed size query or a size of 0 takes no lock and leaves the span empty.
LockedBytes::LockedBytes(IPack* pack) {
  int32_t size = 0;
  void* data = nullptr;
  if (!pack || FAILED(pack->getDataSize(&size)) || size <= 0 || FAILED(pack->lockData(&data))) return;
  locked_ = pack;
  bytes_ = {static_cast<const uint8_t*>(data), static_cast<size_t>(size)};
}

LockedBytes::~LockedBytes() {
  if (locked_) locked_->unlockData();
}

std::vector<uint8_t> bytes(IPack* pack) {
  if (const auto tree = inProcess(pack).as<IPack5>()) {
    OwnedHandle copy;
    tree->copyDataHandle(copy.out());
    return {copy.bytes().begin(), copy.bytes().end()};
  }
  // The returned vector is built before `locked` is destroyed, so the bytes are copied while the
  // lock still holds.
  const LockedBytes locked(pack);
  return {locked.bytes().begin(), locked.bytes().end()};
}

FourCC kind(IPack* pack) {
  const auto tree = inProcess(pack);
  if (!tree) return LockedBytes(pack).view().type();
  FourCC type = 0;
  // A tree that reports the type kPack is answered with 0, as is one that fails to tell its type.
  return SUCCEEDED(tree->getKind(&type)) && type != pack_type::kPack ? type : 0;
}

int32_t count(IPack* pack) {
  if (!inProcess(pack)) return LockedBytes(pack).view().count();
  int32_t items = 0;
  return SUCCEEDED(pack->countItems(&items)) ? items : 0;
}

// A null pack gives a new pack, not null, so a null result means that something failed.
CInterfacePtr<IPack> clone(IPack* pack) {
  if (!pack) return newPack();
  CInterfacePtr<IPack> copy;
  return SUCCEEDED(pack->clone(copy.out())) ? copy : nullptr;
}

// A null list gives an empty vector, while an empty optional means failure. One unreadable item
// discards those already fetched, so callers never see a partial list.
std::optional<std::vector<CInterfacePtr<IPack>>> listPacks(IPack* list) {
  int32_t itemCount = 0;
  if (list && FAILED(list->countItems(&itemCount))) return std::nullopt;
  std::vector<CInterfacePtr<IPack>> items;
  for (int32_t index = 0; index < itemCount; ++index) {
    if (FAILED(list->listGetPack(index, items.emplace_back().out()))) return std::nullopt;
  }
  return items;
}

CInterfacePtr<IPack> save(IUnknown* object) {
  const auto packable = queryInterface<IObjectPack>(object);
  if (!packable) {
    fail(Error::kBadArgument);
    return nullptr;
  }
  CInterfacePtr<IPack> pack;
  return SUCCEEDED(packable->saveToPack(pack.out())) ? pack : nullptr;
}

bool load(IUnknown* object, IPack* pack) {
  const auto packable = queryInterface<IObjectPack>(object);
  if (!packable || !pack) return fail(Error::kBadArgument);
  return SUCCEEDED(packable->loadFromPack(pack));
}

// A failed lookup counts as absent. `find` and `findPack` then treat the item as missing, and
// `readIfPresent` succeeds without touching its destination.
bool has(IPack* pack, FourCC key) {
  if (!inProcess(pack)) return LockedBytes(pack).view().has(key);
  bool present = false;
  return SUCCEEDED(pack->recHasKey(key, &present)) && present;
}

bool read(IPack* pack, FourCC key, bool* value) { return readWith(pack, &IPack::recGetBool, key, value); }

bool read(IPack* pack, FourCC key, int32_t* value) { return readWith(pack, &IPack::recGetLong, key, value); }

bool read(IPack* pack, FourCC key, double* value) { return readWith(pack, &IPack::recGetDouble, key, value); }

bool read(IPack* pack, FourCC key, GUID* value) { return readWith(pack, &IPack::recGetGUID, key, value); }

bool read(IPack* pack, FourCC key, CXString* value) { return readWith(pack, &IPack::recGetString, key, value); }

// 64-bit numbers need the IPack4 interface; a pack that does not offer it is reported like a bad
// argument.
bool read(IPack* pack, FourCC key, int64_t* value) {
  const auto wide = queryInterface<IPack4>(pack);
  if (!wide) return fail(Error::kBadArgument, upkCodeText(key));
  return SUCCEEDED(wide->recGetInt64(key, value));
}

bool read(IPack* pack, FourCC key, CInterfacePtr<IPack>* value) {
  CInterfacePtr<IPack> nested;
  // Receiving into a local pointer lets `*value` keep its earlier pack when the read fails.
  if (!readWith(pack, &IPack::recGetPack, key, nested.out())) return false;
  *value = std::move(nested);
  return true;
}

bool read(IPack* pack, FourCC key, std::vector<uint8_t>* value) {
  return readArray(pack, &IPack::recGetData, key, value);
}

bool read(IPack* pack, FourCC key, std::vector<int32_t>* value) {
  return readArray(pack, &IPack::recGetLongArray, key, value);
}

CInterfacePtr<IPack> getPack(IPack* pack, FourCC key) { return get<CInterfacePtr<IPack>>(pack, key).value_or(nullptr); }

// Looking for the key first keeps a missing item from being reported as an error. Null can still
// mean that the item is there but could not be read.
CInterfacePtr<IPack> findPack(IPack* pack, FourCC key) { return has(pack, key) ? getPack(pack, key) : nullptr; }

// Passes the eight bytes of the number as they lie in memory, tagged with the type kInt64.
bool put(IPack* pack, FourCC key, int64_t value) {
  return SUCCEEDED(pack->recPutData(key, pack_type::kInt64, &value, sizeof value));
}

bool put(IPack* pack, FourCC key, double value) { return SUCCEEDED(pack->recPutDouble(key, value)); }

bool put(IPack* pack, FourCC key, const GUID& value) { return SUCCEEDED(pack->recPutGUID(key, value)); }

bool put(IPack* pack, FourCC key, const CXString& value) { return SUCCEEDED(pack->recPutString(key, value)); }

bool put(IPack* pack, FourCC key, IPack* value) { return SUCCEEDED(pack->recPutPack(key, value)); }

bool put(IPack* pack, FourCC key, std::span<const uint8_t> value) {
  return SUCCEEDED(pack->recPutBytes(key, value.data(), std::ssize(value)));
}

bool put(IPack* pack, FourCC key, std::span<const int32_t> value) {
  return SUCCEEDED(pack->recPutLongArray(key, value.data(), std::ssize(value)));
}

}  // namespace packs
