// Describes one item of an older record pack by its key and type code, and reads and writes it.
// Failures are left in the thread's error state.
#pragma once

#include <cstdint>

#include "base/pack/upk.h"

namespace legacy {

/// A number or flag that is stored as a `Stored`.
template <class Stored>
struct NumberItem {
  FourCC key;
  FourCC type;

  template <class T>
  bool get(ConstHandle record, T* value) const {
    Stored stored{};
    int32_t length = sizeof stored;
    if (!upkRecGetPtr(record, key, nullptr, &stored, &length)) return false;
    *value = static_cast<T>(stored);
    return true;
  }

  bool set(Stored value, Handle record) const { return upkRecPut(record, key, type, bytesOfValue(value)); }
};

using LongItem = NumberItem<int32_t>;
using UnsignedItem = NumberItem<uint32_t>;
using ByteItem = NumberItem<uint8_t>;

struct TextItem {
  FourCC key;

  /// Cuts the text to the `capacity` of `*text`, in bytes.
  bool get(ConstHandle record, int32_t capacity, uisString255* text) const {
    return upkRecGetIsoString(record, key, capacity, text);
  }
  bool set(const uisString255* text, Handle record) const { return upkRecPutIsoString(record, key, text); }
};

/// The content of a memory handle. `get` makes a new handle for the caller.
struct DataItem {
  FourCC key;
  FourCC type;

  bool get(ConstHandle record, Handle* data) const { return upkRecGetHdl(record, key, nullptr, data); }
  bool set(ConstHandle data, Handle record) const { return upkRecPutHdl(record, key, type, data); }
};

/// A nested pack. `get` makes a new pack for the caller.
struct NestedItem {
  FourCC key;

  bool get(ConstHandle record, Handle* pack) const { return upkRecGetPack(record, key, pack); }
  bool set(ConstHandle pack, Handle record) const { return upkRecPutPack(record, key, pack); }
};

}  // namespace legacy
