// Owns a pack and builds it; read it through `view()`. One thread at a time may change it.
//
//   Pack request = Pack::record();
//   if (!request.putLong("Vers"_fcc, 7) || !request.putString("Name"_fcc, name)) return E_FAIL;
//
// A change that fails has reported its error and leaves the pack as it was. Making a pack gives none when memory runs
// out, and every change to that fails.
#pragma once

#include <string_view>

#include "base/pack/pack_view.h"
#include "base/pack/upk.h"

class Pack {
 public:
  Pack() = default;

  /// Takes over a handle.
  explicit Pack(Handle pack) : handle_(pack) {}

  static Pack list();
  static Pack record();
  static Pack of(FourCC type, ByteSpan value);
  static Pack copyOf(PackView pack);

  /// Bytes from a file or a peer, in either byte order; none, with `Error::kBadArgument`, unless they are a sound pack.
  static Pack fromBytes(ByteSpan bytes);

  explicit operator bool() const { return get() != nullptr; }
  PackView view() const { return PackView(get()); }
  operator PackView() const { return view(); }
  ByteSpan bytes() const { return handle_.bytes(); }

  Handle get() const { return handle_; }
  Handle* out() { return handle_.out(); }
  [[nodiscard]] Handle detach() { return handle_.detach(); }
  bool handOut(Handle* result) { return handle_.handOut(result); }

  // Records.
  bool put(FourCC key, FourCC type, ByteSpan value) { return upkRecPut(get(), key, type, value); }
  bool putPack(FourCC key, PackView pack);
  bool putBool(FourCC key, bool value) { return upkRecPutBool(get(), key, value); }
  bool putLong(FourCC key, int32_t value) { return upkRecPutLong(get(), key, value); }
  bool putInt64(FourCC key, int64_t value) { return upkRecPutInt64(get(), key, value); }
  bool putDouble(FourCC key, double value) { return upkRecPutDouble(get(), key, value); }
  bool putGUID(FourCC key, const GUID& value) { return upkRecPutGUID(get(), key, value); }
  bool putString(FourCC key, std::u16string_view text) { return put(key, pack_type::kUnicode, bytesOf(text)); }
  bool putLongs(FourCC key, std::span<const int32_t> values) { return put(key, pack_type::kLong, bytesOf(values)); }
  bool putBytes(FourCC key, ByteSpan bytes) { return put(key, pack_type::kByte, bytes); }

  /// A key that is not there is no error.
  bool remove(FourCC key) { return !view().has(key) || upkRecDeleteItem(get(), key); }

  // Lists.
  bool append(FourCC type, ByteSpan value) { return upkListAppend(get(), type, value); }
  bool appendPack(PackView pack);
  bool appendLong(int32_t value) { return append(pack_type::kLong, bytesOfValue(value)); }
  bool appendGUID(const GUID& value) { return append(pack_type::kGuid, bytesOfValue(value)); }
  bool appendString(std::u16string_view text) { return append(pack_type::kUnicode, bytesOf(text)); }

 private:
  OwnedHandle handle_;
};
