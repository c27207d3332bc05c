/*
 * Builds packs as a type code followed by the value, in a handle that the returned `Pack` owns.
 * Bytes from outside are checked first, then copied, and only the copy is swapped, so the input
 * stays as it was.
 */
#include "base/pack/pack.h"

#include "base/pack/pack_layout.h"

// An empty container is its type and a zero count, 8 bytes in all.
Pack Pack::list() { return of(pack_type::kList, bytesOfValue(uint32_t{0})); }
Pack Pack::record() { return of(pack_type::kRecord, bytesOfValue(uint32_t{0})); }

Pack Pack::of(FourCC type, ByteSpan value) {
  OwnedHandle handle = OwnedHandle::create();
  if (!handle || !ommResizeHdl(handle, sizeof type + value.size())) return {};
  storeValue(handle.data(), type);
  std::ranges::copy(value, handle.data() + sizeof type);
  return Pack(handle.detach());
}

Pack Pack::copyOf(PackView pack) { return pack ? of(pack.type(), pack.data()) : Pack(); }

Pack Pack::fromBytes(ByteSpan bytes) {
  bool foreign = false;
  if (bytes.size() > INT32_MAX || !upkDetect(bytes.data(), static_cast<int32_t>(bytes.size()), &foreign)) {
    fail(Error::kBadArgument);
    return {};
  }
  Pack pack = copyOf(PackView(bytes));
  if (pack && foreign && !upkSwap(pack.get(), true)) return {};
  return pack;
}

bool Pack::putPack(FourCC key, PackView pack) {
  // The error carries the key, so the report tells which entry failed.
  if (!pack) return pack_layout::failWithCode(key);
  return put(key, pack.type(), pack.data());
}

bool Pack::appendPack(PackView pack) {
  if (!pack) return fail(Error::kBadArgument);
  return append(pack.type(), pack.data());
}
