// What a filter needs around it in a test: an asset over streams, a record that notes its values, and options.
#pragma once

#include <map>

#include "base/bytes/byte_writer.h"
#include "base/com/registry.h"
#include "base/text/cxstring.h"
#include "base/text/system_string.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/options.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/com_object.h"
#include "tests/support/temp_folder.h"

// An asset without a file behind it: a name and up to two streams, which is what the filters under
// test read from. memoryAsset() builds one from bytes, and readWith() passes it to a filter.
// Operations that would need a real file system answer E_FAIL.
class StreamAsset final : public ComObject<IAssetAccess> {
 public:
  StreamAsset(CXString name, IDataStream* data, IDataStream* fork = nullptr) : name_(name), data_(data), fork_(fork) {}

  HRESULT GetName(CXString* name) override { return answer(name, name_); }
  // Without the dot: "picture.tif" gives "tif".
  HRESULT GetExtension(CXString* text) override { return answer(text, name_.substring(name_.lastIndexOf(u'.') + 1)); }
  // The mode is ignored and the same stream object is handed out each time, so successive openings
  // share whatever state it has.
  HRESULT OpenDataStream(StreamMode, IDataStream** stream) override { return data_.handOut(stream); }
  HRESULT OpenForkStream(StreamMode, IDataStream** stream) override { return fork_.handOut(stream); }
  /// Any asset serves as the folder, and has a child of every name.
  HRESULT GetContainer(IAssetAccess** folder) override { return CInterfacePtr<IAssetAccess>(this).handOut(folder); }
  // The child has the name asked for but no streams. It is not remembered, so asking twice gives
  // two different objects.
  HRESULT CreateChild(const GUID&, const CXString& name, int32_t, IAssetAccess** child) override {
    return makeObject<StreamAsset>(name, nullptr).handOut(child);
  }

  HRESULT GetMacTypeCreator(CXString*, CXString*) override { return E_FAIL; }
  HRESULT Delete() override { return E_FAIL; }
  bool IsContainer() override { return false; }
  HRESULT GetAssetParser(IAssetParser**) override { return E_FAIL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_FAIL; }
  // Goes by object identity: two assets made from the same bytes are not the same asset.
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override {
    *same = isSameObject(this, other);
    return S_OK;
  }
  HRESULT CopyFrom(IAssetAccess*) override { return E_FAIL; }
  HRESULT GetDates(uint32_t*, uint32_t*) override { return E_FAIL; }
  HRESULT Reveal() override { return E_FAIL; }

 private:
  static HRESULT answer(CXString* out, const CXString& text) {
    *out = text;
    return S_OK;
  }

  const CXString name_;
  const CInterfacePtr<IDataStream> data_;
  const CInterfacePtr<IDataStream> fork_;
};

// Without a fork, the asset still gets a fork stream, made from an empty span, whereas the
// children it creates have none.
inline CInterfacePtr<IAssetAccess> memoryAsset(const CXString& name, ByteSpan data, ByteSpan fork = {}) {
  return makeObject<StreamAsset>(name, newMemoryStream(data), newMemoryStream(fork));
}

/// Takes every field until it has a value, as the cataloger's record does.
class NotingRecord : public ComObject<IAssetInformation> {
 public:
  // Integers, list entries, Booleans and dates share this map with real doubles. A double holds
  // every 32-bit integer exactly, so nothing is lost; true becomes 1.
  std::map<GUID, double> numbers;
  std::map<GUID, CXString> texts;
  std::map<GUID, CInterfacePtr<IPixmap>> pictures;

  // A field is taken as soon as one of the three maps has it. The setters do not check this
  // themselves: a filter that writes without asking replaces the earlier value.
  HRESULT isFieldAvailable(const GUID& field, bool* available) override {
    *available = !numbers.contains(field) && !texts.contains(field) && !pictures.contains(field);
    return S_OK;
  }
  // Looks at texts only, so a field with a number or a picture counts as having no value here.
  HRESULT hasValue(const GUID& field, bool* present) override { return put(*present, texts.contains(field)); }
  // The field must have a text, since at() throws for a missing key; hasValue() tells beforehand.
  HRESULT getString(const GUID& field, CXString* value) override { return put(*value, texts.at(field)); }
  HRESULT setLong(const GUID& field, int32_t value) override { return put(numbers[field], value); }
  HRESULT setStringListValue(const GUID& field, int32_t entry) override { return put(numbers[field], entry); }
  HRESULT setDouble(const GUID& field, double value) override { return put(numbers[field], value); }
  HRESULT setBool(const GUID& field, bool value) override { return put(numbers[field], value); }
  HRESULT setDate(const GUID& field, uint32_t time) override { return put(numbers[field], time); }
  HRESULT setString(const GUID& field, const CXString& value) override { return put(texts[field], value); }
  HRESULT setPixmap(const GUID& field, IPixmap* picture) override { return put(pictures[field], picture); }

  HRESULT deleteValue(const GUID&) override { return E_FAIL; }
  HRESULT setBinary(const GUID&, const void*, uint32_t) override { return E_FAIL; }
  HRESULT getBool(const GUID&, bool*) override { return E_FAIL; }
  HRESULT getLong(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getStringListValue(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getDouble(const GUID&, double*) override { return E_FAIL; }
  HRESULT getDate(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getBinarySize(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getBinary(const GUID&, void*, uint32_t, uint32_t*) override { return E_FAIL; }
  HRESULT getPixmap(const GUID&, IPixmap**) override { return E_FAIL; }

 private:
  // The assignment converts to what the map holds, such as an int32_t to a double or a plain
  // IPixmap pointer to a counted one.
  static HRESULT put(auto& target, const auto& value) {
    target = value;
    return S_OK;
  }
};

// Keeps every option as a string of bytes in one map, whichever setter was used: integers as their
// four bytes in memory, texts as UTF-8. The integer functions go through the binary ones, so a
// value set as an integer can also be read as binary data.
class MemoryOptions final : public ComObject<IOptions> {
 public:
  // The zero written first is the answer for an option that was never set, and it fills the upper
  // bytes when fewer than four are stored.
  HRESULT getOptionIntegerValue(const GUID& option, int32_t* value) override {
    uint32_t size = 0;
    *value = 0;
    return getOptionBinaryValue(option, value, sizeof *value, &size);
  }
  // Checks with contains() before using the index operator, which would otherwise add an empty
  // entry and make optionHasValue() true.
  HRESULT getOptionBinaryValueSize(const GUID& option, uint32_t* size) override {
    *size = values_.contains(option) ? static_cast<uint32_t>(values_[option].size()) : 0;
    return S_OK;
  }
  HRESULT getOptionBinaryValue(const GUID& option, void* buffer, uint32_t capacity, uint32_t* size) override {
    getOptionBinaryValueSize(option, size);
    // Copies at most the capacity, while the size reported is that of the whole value. With 10
    // bytes stored and room for 4, the caller gets 4 bytes and a size of 10.
    if (*size > 0) values_[option].copy(static_cast<char*>(buffer), capacity);
    return S_OK;
  }
  HRESULT setOptionIntegerValue(const GUID& option, int32_t value) override {
    return setOptionBinaryValue(option, &value, sizeof value);
  }
  HRESULT setOptionBinaryValue(const GUID& option, const void* data, uint32_t size) override {
    // Assigned with an explicit length, so zero bytes inside the data are kept.
    values_[option].assign(static_cast<const char*>(data), size);
    return S_OK;
  }
  HRESULT optionHasValue(const GUID& option, bool* present) override {
    *present = values_.contains(option);
    return S_OK;
  }
  HRESULT getOptionStringValue(const GUID& option, char16_t** value) override {
    return uStringNew(CXString(values_[option]).view(), value);
  }
  HRESULT setOptionStringValue(const GUID& option, const char16_t* value) override {
    values_[option] = CXString(value).toUtf8();
    return S_OK;
  }

 private:
  std::map<GUID, std::string> values_;
};

/// The built plug-in, as the host would load it.
inline CInterfacePtr<IFilter> loadFilter(const CLSID& id, IOptions* options = nullptr) {
  comregGetComponentsOfCategory(CATID_Filter);
  const auto module = createInstance<IPlugInModule>(id);
  // Stops the test with the ID in the message instead of letting it run on with a null filter.
  if (!module) throw std::runtime_error("no filter " + id.toString());
  module->Initialize(nullptr, options);
  return module.as<IFilter>();
}

/// The content of a file that was deflated, as the large and mostly empty files of some programs are kept.
inline std::string readDeflatedFile(const std::string& path) {
  const std::string packed = readTestFile(path);
  // One mebibyte is the most that an unpacked file may have here; a larger test file needs a
  // larger buffer.
  std::string bytes(1 << 20, '\0');
  auto packedSize = static_cast<uint32_t>(packed.size());
  auto size = static_cast<uint32_t>(bytes.size());
  // The size goes in as the room available and comes out as the length unpacked, to which the
  // buffer is then cut.
  if (FAILED(newZLibCodec()->decompress(packed.data(), &packedSize, bytes.data(), &size))) {
    throw std::runtime_error("cannot unpack " + path);
  }
  bytes.resize(size);
  return bytes;
}

/// Tries every format, as the filter manager does; null when none reads the asset.
inline CInterfacePtr<NotingRecord> readWith(IFilter* filter, IAssetAccess* asset) {
  // One record serves all attempts, so fields that a failing format has already set are still
  // there, and no longer available, when the next one is tried.
  const auto record = makeObject<NotingRecord>();
  int32_t count = 0;
  filter->GetFormatCount(&count);
  for (int32_t format = 0; format < count; ++format) {
    if (SUCCEEDED(filter->GetAssetInformation(asset, format, record))) return record;
  }
  return nullptr;
}

// Copies a whole picture out of a pixmap, so that tests can look at single pixels through at(). A
// missing pixmap or unreadable dimensions throw; if only the pixels cannot be had, bytes is left
// empty, and at() must not be called then.
struct ReadPixels {
  explicit ReadPixels(IPixmap* pixmap) {
    if (!pixmap || FAILED(pixmap->getDimensions(&depth, &width, &height))) throw std::runtime_error("no picture");
    bytes.resize(packedRowBytes(depth, width) * height);
    if (FAILED(pixmap->getPixels(0, 0, width, height, static_cast<uint32_t>(bytes.size()), bytes.data())))
      bytes.clear();
  }
  std::vector<uint8_t> at(size_t x, size_t y) const {
    // Expects rows without padding and a depth in whole bytes. At 24 bits and a width of 10, pixel
    // (2, 1) starts at (10 + 2) * 24 / 8 = 36 and takes three bytes.
    const auto first = bytes.begin() + (y * width + x) * depth / 8;
    return {first, first + depth / 8};
  }

  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  std::vector<uint8_t> bytes;
};

/// A resource fork with one resource, numbered 128, of each type.
inline std::vector<uint8_t> makeResourceFork(const std::map<FourCC, std::string>& resources) {
  const auto count = static_cast<uint16_t>(resources.size());
  ByteWriter data(ByteOrder::kBig);
  ByteWriter map(ByteOrder::kBig);
  ByteWriter references(ByteOrder::kBig);
  // The type list starts at 28 with its count less one, as the format wants. Each type then takes
  // 8 bytes there and 12 in the reference list, so the name list would start at 30 + 20 * count,
  // which is the end of the map.
  map.zeros(24).u16(28).u16(30 + 20 * count).u16(count - 1);
  for (const auto& [type, bytes] : resources) {
    // Counted from the start of the type list: with two types, the references are at 2 + 16 = 18
    // and at 30.
    map.u32(type).u16(0).u16(static_cast<uint16_t>(2 + 8 * count + references.size()));
    // The -1 says that the resource has no name. The data offset is taken before the bytes are
    // appended, so it points at their length. It shares its four bytes with the attributes, which
    // stay zero only while the offset fits in 24 bits.
    references.i16(128).i16(-1).u32(static_cast<uint32_t>(data.size())).u32(0);
    data.u32(static_cast<uint32_t>(bytes.size())).text(bytes);
  }
  map.bytes(references.view());
  const auto dataSize = static_cast<uint32_t>(data.size());
  ByteWriter fork(ByteOrder::kBig);
  // The header is 16 bytes long and the data follows at once, so the map begins at 16 + dataSize.
  fork.u32(16).u32(16 + dataSize).u32(dataSize).u32(static_cast<uint32_t>(map.size()));
  return fork.bytes(data.view()).bytes(map.view()).take();
}
