// A pack as an object of the object model: one binary image, read and changed by key or by position.
// Safe to call from any thread. A missing item, or one of another type, gives false and reports no error.
#pragma once

#include <mutex>
#include <optional>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "services/heap/object_heap.h"

struct IPack;

enum tPackByteOrder : int32_t { kPackForeignOrder = 0, kPackMachineOrder = 1 };

/// What a package holds. Nobody changes it while this lives.
class LockedPackView : public PackView {
 public:
  LockedPackView(std::unique_lock<std::recursive_mutex> lock, PackView view) : PackView(view), lock_(std::move(lock)) {}

 private:
  std::unique_lock<std::recursive_mutex> lock_;
};

class COrvidPackage final : public CObjectHeap {
 public:
  /// As the position of a put.
  static constexpr uint32_t kAppend = 0xFFFFFFFF;

  COrvidPackage() : CObjectHeap("OrvidPackage") {}
  void reset() override;

  bool initializeAsRecord() { return replaceImage(Pack::record()); }
  bool initializeAsList() { return replaceImage(Pack::list()); }
  /// In either byte order.
  bool initializeFromData(ByteSpan image);
  bool initializeFromPack(IPack* pack);
  bool initializeFromString(const CXString& xml);

  LockedPackView view() const { return {lock(), image_.view()}; }
  bool getInfo(FourCC* type, uint32_t* payloadSize) const { return describe(view(), type, payloadSize); }
  bool countItems(uint32_t* count) const;
  uint32_t getDataSize() const;
  /// Copies what fits.
  bool getData(MutableByteSpan buffer, tPackByteOrder order) const;
  bool getData(Handle* copy) const;
  bool getData(IPack** copy) const;
  bool getAsXML(CXString* xml) const;
  bool swap(bool toMachine);

  // ---- Records. A put keeps the place of an item that it replaces.
  bool hasItem(FourCC key) const { return view().has(key); }
  bool getItemInfo(FourCC key, FourCC* type, uint32_t* length) const { return describe(view()[key], type, length); }
  bool getIndKey(uint32_t index, FourCC* key) const;
  /// Fills the whole buffer, or fails.
  bool getItemData(FourCC key, FourCC type, MutableByteSpan buffer) const { return read(view()[key], type, buffer); }
  bool putItemData(FourCC key, FourCC type, ByteSpan value);
  /// A key that is not there is no failure.
  bool deleteItem(FourCC key);
  bool getInt32Array(FourCC key, std::vector<int32_t>* values) const;

  bool getBool(FourCC key, bool* value) const { return read(view()[key], value); }
  bool getInt8(FourCC key, int8_t* value) const { return read(view()[key], pack_type::kByte, value); }
  bool getInt16(FourCC key, int16_t* value) const { return read(view()[key], pack_type::kShort, value); }
  bool getInt32(FourCC key, int32_t* value) const { return read(view()[key], pack_type::kLong, value); }
  bool getInt64(FourCC key, int64_t* value) const { return read(view()[key], pack_type::kInt64, value); }
  bool getFloat64(FourCC key, double* value) const { return read(view()[key], pack_type::kDouble, value); }
  bool getGuid(FourCC key, GUID* value) const { return read(view()[key], pack_type::kGuid, value); }
  bool getUString(FourCC key, CXString* text) const { return read(view()[key], text); }
  bool getCString(FourCC key, std::span<char> text) const { return read(view()[key], text); }
  bool getPackage(FourCC key, COrvidPackage* package) const { return read(view()[key], package); }

  bool putBool(FourCC key, bool value) { return putItemData(key, pack_type::kBool, bytesOfValue(value)); }
  bool putInt8(FourCC key, int8_t value) { return putItemData(key, pack_type::kByte, bytesOfValue(value)); }
  bool putInt16(FourCC key, int16_t value) { return putItemData(key, pack_type::kShort, bytesOfValue(value)); }
  bool putInt32(FourCC key, int32_t value) { return putItemData(key, pack_type::kLong, bytesOfValue(value)); }
  bool putInt64(FourCC key, int64_t value) { return putItemData(key, pack_type::kInt64, bytesOfValue(value)); }
  bool putFloat64(FourCC key, double value) { return putItemData(key, pack_type::kDouble, bytesOfValue(value)); }
  bool putGuid(FourCC key, const GUID& value) { return putItemData(key, pack_type::kGuid, bytesOfValue(value)); }
  bool putUString(FourCC key, const CXString& text) {
    return putItemData(key, pack_type::kUnicode, bytesOf(text.view()));
  }
  bool putCString(FourCC key, const char* text) { return putUString(key, text); }
  bool putPackage(FourCC key, const COrvidPackage& other) {
    const Pack value = other.copy();
    return value && putItemData(key, value.view().type(), value.view().data());
  }

  // ---- Lists. A put inserts before the position.
  bool getItemInfoAt(uint32_t position, FourCC* type, uint32_t* length) const {
    return describe(itemAt(position), type, length);
  }
  bool getItemDataAt(uint32_t position, FourCC type, MutableByteSpan buffer) const {
    return read(itemAt(position), type, buffer);
  }
  bool putItemDataAt(FourCC type, ByteSpan value, uint32_t position);
  bool deleteItemAt(uint32_t position);

  bool getBoolAt(uint32_t position, bool* value) const { return read(itemAt(position), value); }
  bool getInt8At(uint32_t position, int8_t* value) const { return read(itemAt(position), pack_type::kByte, value); }
  bool getInt16At(uint32_t position, int16_t* value) const { return read(itemAt(position), pack_type::kShort, value); }
  bool getInt32At(uint32_t position, int32_t* value) const { return read(itemAt(position), pack_type::kLong, value); }
  bool getInt64At(uint32_t position, int64_t* value) const { return read(itemAt(position), pack_type::kInt64, value); }
  bool getFloat64At(uint32_t position, double* value) const {
    return read(itemAt(position), pack_type::kDouble, value);
  }
  bool getGuidAt(uint32_t position, GUID* value) const { return read(itemAt(position), pack_type::kGuid, value); }
  bool getUStringAt(uint32_t position, CXString* text) const { return read(itemAt(position), text); }
  bool getCStringAt(uint32_t position, std::span<char> text) const { return read(itemAt(position), text); }
  bool getPackageAt(uint32_t position, COrvidPackage* package) const { return read(itemAt(position), package); }

  bool putBoolAt(bool value, uint32_t position) {
    return putItemDataAt(pack_type::kBool, bytesOfValue(value), position);
  }
  bool putInt8At(int8_t value, uint32_t position) {
    return putItemDataAt(pack_type::kByte, bytesOfValue(value), position);
  }
  bool putInt16At(int16_t value, uint32_t position) {
    return putItemDataAt(pack_type::kShort, bytesOfValue(value), position);
  }
  bool putInt32At(int32_t value, uint32_t position) {
    return putItemDataAt(pack_type::kLong, bytesOfValue(value), position);
  }
  bool putInt64At(int64_t value, uint32_t position) {
    return putItemDataAt(pack_type::kInt64, bytesOfValue(value), position);
  }
  bool putFloat64At(double value, uint32_t position) {
    return putItemDataAt(pack_type::kDouble, bytesOfValue(value), position);
  }
  bool putGuidAt(const GUID& value, uint32_t position) {
    return putItemDataAt(pack_type::kGuid, bytesOfValue(value), position);
  }
  bool putUStringAt(const CXString& text, uint32_t position) {
    return putItemDataAt(pack_type::kUnicode, bytesOf(text.view()), position);
  }
  bool putCStringAt(const char* text, uint32_t position) { return putUStringAt(text, position); }
  bool putPackageAt(const COrvidPackage& other, uint32_t position) {
    const Pack value = other.copy();
    return value && putItemDataAt(value.view().type(), value.view().data(), position);
  }

 private:
  static bool describe(PackView item, FourCC* type, uint32_t* length);
  static bool read(PackView item, FourCC type, MutableByteSpan buffer);
  template <class T>
  static bool read(PackView item, FourCC type, T* value) {
    return read(item, type, MutableByteSpan(reinterpret_cast<uint8_t*>(value), sizeof(T)));
  }
  static bool read(PackView item, bool* value);
  static bool read(PackView item, CXString* text);
  static bool read(PackView item, std::span<char> text);
  static bool read(PackView item, COrvidPackage* package) { return item && package->initializeFromData(item.bytes()); }

  std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(mutex_); }
  /// For use in another package: threads that locked two together could wait for each other.
  Pack copy() const { return Pack::copyOf(view()); }
  bool replaceImage(Pack image);
  std::optional<PackItem> findIndex(uint32_t index) const;
  LockedPackView itemAt(uint32_t position) const;

  mutable std::recursive_mutex mutex_;
  Pack image_;  ///< Guarded by the mutex.
};
