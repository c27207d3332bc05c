#include "services/pack/orvid_package.h"

#include <algorithm>

#include "base/pack/pack_layout.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/xml/pack_xml.h"
#include "services/classes_error.h"

namespace {

bool isKnownType(FourCC type) {
  using namespace pack_type;
  constexpr FourCC kKnown[] = {kRecord, kList, kText, kUnicode, kGuid, kShort, kInt64, kLong, kDouble, kBool, kByte};
  return std::ranges::find(kKnown, type) != std::end(kKnown);
}

}  // namespace

void COrvidPackage::reset() {
  const auto guard = lock();
  image_ = Pack();
}

bool COrvidPackage::initializeFromData(ByteSpan image) {
  const PackView given(image);
  if (!given) return false;
  const bool foreign = !isKnownType(given.type());
  if (foreign && !isKnownType(__builtin_bswap32(given.type()))) return fail(ClassesError::kUnknownPackType);
  Pack copy = Pack::copyOf(given);
  return copy && (!foreign || upkSwap(copy.get(), true)) && replaceImage(std::move(copy));
}

bool COrvidPackage::initializeFromPack(IPack* pack) { return initializeFromData(packs::LockedBytes(pack).bytes()); }

bool COrvidPackage::initializeFromString(const CXString& xml) {
  const std::string text = xml.toUtf8();
  Pack parsed;
  return xmlBufferToPack(text.data(), text.size(), parsed.out()) && replaceImage(std::move(parsed));
}

bool COrvidPackage::countItems(uint32_t* count) const {
  const LockedPackView image = view();
  *count = image.count();
  return pack_type::isContainer(image.type());
}

uint32_t COrvidPackage::getDataSize() const {
  const auto guard = lock();
  return static_cast<uint32_t>(image_.bytes().size());
}

bool COrvidPackage::getData(MutableByteSpan buffer, tPackByteOrder order) const {
  const Pack copy = this->copy();
  if (!copy || (order == kPackForeignOrder && !upkSwap(copy.get(), false))) return false;
  std::copy_n(copy.bytes().begin(), std::min(buffer.size(), copy.bytes().size()), buffer.begin());
  return true;
}

bool COrvidPackage::getData(Handle* copy) const {
  const auto guard = lock();
  return OwnedHandle::copyOf(image_.bytes()).handOut(copy);
}

bool COrvidPackage::getData(IPack** copy) const {
  const auto guard = lock();
  return SUCCEEDED(newPack(image_.bytes()).handOut(copy));
}

bool COrvidPackage::getAsXML(CXString* xml) const {
  const auto stream = newMemoryStream();
  const Pack image = copy();
  if (!image || !stream || !xmlPackToXMLDataStream(image.get(), XMLEncoding::kUTF8, true, stream)) return false;
  const auto bytes = streams::readAll(stream);
  return bytes && xml->setFromUTF8({reinterpret_cast<const char*>(bytes->data()), bytes->size()});
}

bool COrvidPackage::swap(bool toMachine) {
  const auto guard = lock();
  return image_ && upkSwap(image_.get(), toMachine);
}

bool COrvidPackage::getIndKey(uint32_t index, FourCC* key) const {
  const auto guard = lock();
  const auto item = view().isRecord() ? findIndex(index) : std::nullopt;
  if (item) *key = item->key;
  return item.has_value();
}

bool COrvidPackage::deleteItem(FourCC key) {
  const auto guard = lock();
  return view().isRecord() && image_.remove(key);
}

bool COrvidPackage::putItemData(FourCC key, FourCC type, ByteSpan value) {
  const auto guard = lock();
  if (!view().isRecord()) return false;
  const PackView old = view()[key];
  if (!old || old.data().size() == value.size()) return image_.put(key, type, value);

  // `Pack::put` would move an item that changes its length to the end.
  Pack rebuilt = Pack::record();
  for (const PackItem& item : view()) {
    const bool replaced = item.key == key;
    if (!rebuilt.put(item.key, replaced ? type : item.value.type(), replaced ? value : item.value.data())) return false;
  }
  return replaceImage(std::move(rebuilt));
}

bool COrvidPackage::getInt32Array(FourCC key, std::vector<int32_t>* values) const {
  const LockedPackView image = view();
  const PackView item = image[key];
  if (item.type() != pack_type::kLong) return false;
  *values = item.asArray<int32_t>();
  return true;
}

bool COrvidPackage::putItemDataAt(FourCC type, ByteSpan value, uint32_t position) {
  const auto guard = lock();
  const uint32_t count = view().count();
  if (!view().isList() || (position > count && position != kAppend)) return false;
  if (position >= count) return image_.append(type, value);
  return upkListInsertPtr(image_.get(), position, type, value.data(), static_cast<int32_t>(value.size()));
}

bool COrvidPackage::deleteItemAt(uint32_t position) {
  const auto guard = lock();
  return itemAt(position) && upkListDeleteItem(image_.get(), position);
}

bool COrvidPackage::describe(PackView item, FourCC* type, uint32_t* length) {
  if (!item) return false;
  *type = item.type();
  *length = static_cast<uint32_t>(item.data().size());
  return true;
}

bool COrvidPackage::read(PackView item, FourCC type, MutableByteSpan buffer) {
  if (!item || item.type() != type || item.data().size() < buffer.size()) return false;
  std::ranges::copy(item.data().first(buffer.size()), buffer.begin());
  return true;
}

bool COrvidPackage::read(PackView item, bool* value) {
  uint8_t byte = 0;
  if (!read(item, pack_type::kBool, &byte)) return false;
  *value = byte != 0;
  return true;
}

bool COrvidPackage::read(PackView item, CXString* text) {
  auto string = item.asString();
  if (string) *text = std::move(*string);
  return string.has_value();
}

bool COrvidPackage::read(PackView item, std::span<char> text) {
  CXString string;
  if (text.empty() || !read(item, &string)) return false;
  string.getChars(text.data(), text.size());
  return true;
}

bool COrvidPackage::replaceImage(Pack image) {
  if (!image) return false;
  const auto guard = lock();
  image_ = std::move(image);
  return true;
}

std::optional<PackItem> COrvidPackage::findIndex(uint32_t index) const {
  if (index >= static_cast<uint32_t>(view().count())) return std::nullopt;
  const ErrorSilencer silence;
  const auto found = pack_layout::findIndex(image_.get(), view().type(), static_cast<int32_t>(index));
  return found ? std::optional(**found) : std::nullopt;
}

LockedPackView COrvidPackage::itemAt(uint32_t position) const {
  auto guard = lock();
  const PackView item = view().isList() ? findIndex(position).value_or(PackItem()).value : PackView();
  return {std::move(guard), item};
}
