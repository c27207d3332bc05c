/*
 * Reads numbers, text and nested packs from items whose type codes cannot be relied on, going by
 * size and swapping just those bytes that are still in the file's order.
 */
#include "operations/old_catalogs/old_values.h"

#include "base/error/error.h"

namespace old_values {
namespace {

/// Only values of a type with larger units have been brought into this machine's order.
ByteOrder orderOf(PackView item, ByteOrder fileOrder) {
  using namespace pack_type;
  const FourCC type = item.type();
  return type == kHandle || type == kByte || type == kText || type == kAlias || type == kFileSpec ? fileOrder
                                                                                                  : ByteOrder::kNative;
}

}  // namespace

// Two bytes are signed and one is not: FF FF gives -1, but a single FF gives 255. An empty item
// has no value and is not dereferenced.
std::optional<int32_t> number(PackView item, ByteOrder fileOrder) {
  const ByteOrder order = orderOf(item, fileOrder);
  const uint8_t* const data = item.data().data();
  switch (item.data().size()) {
    case sizeof(uint8_t):
      return *data;
    case sizeof(int16_t):
      return loadValue<int16_t>(data, order);
    case sizeof(int32_t):
      return loadValue<int32_t>(data, order);
    default:
      return std::nullopt;
  }
}

template <class Number>
std::optional<std::vector<Number>> numbers(PackView item, ByteOrder fileOrder) {
  // Six bytes are three 16-bit numbers but no list of 32-bit ones. An empty item that exists gives
  // an empty list.
  if (!item || item.data().size() % sizeof(Number) != 0) return std::nullopt;
  auto values = item.asArray<Number>();
  if (orderOf(item, fileOrder) != ByteOrder::kNative)
    std::ranges::transform(values, values.begin(), byteSwapped<Number>);
  return values;
}

// The template's body is in this file, so another `Number` needs its own line here to link.
template std::optional<std::vector<int32_t>> numbers(PackView, ByteOrder);
template std::optional<std::vector<uint16_t>> numbers(PackView, ByteOrder);

std::optional<std::u16string> text(PackView item, ByteOrder fileOrder) {
  if (item.type() == pack_type::kText) return item.asString();
  const auto units = numbers<uint16_t>(item, fileOrder);
  if (!units) return std::nullopt;
  return std::u16string(units->begin(), units->end());
}

Pack pack(PackView item) {
  // A pack that cannot be read leaves no pending error.
  const ErrorSilencer toldByTheCaller;
  return pack_type::isContainer(item.type()) ? Pack::copyOf(item) : Pack::fromBytes(item.data());
}

}  // namespace old_values
