// Reading an asset tag's values by field ID. Nothing stands for a failure.
#pragma once

#include <optional>
#include <vector>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "platform/com/interface_ptr.h"

namespace tag_values {

/// `read(tag, &IAssetInformation3::getLongByID, field)`
template <class Interface, class Value>
std::optional<Value> read(IAssetTag* tag, HRESULT (Interface::*getter)(int32_t, Value*), int32_t field) {
  const auto source = queryInterface<Interface>(tag);
  Value value{};
  if (!source || FAILED((source.get()->*getter)(field, &value))) return std::nullopt;
  return value;
}

inline std::optional<std::vector<int32_t>> readListEntries(IAssetTag* tag, int32_t field) {
  const auto source = queryInterface<IAssetInformation5>(tag);
  int32_t count = 0;
  if (!source || FAILED(source->getStringListValuesByID(field, nullptr, &count))) return std::nullopt;
  std::vector<int32_t> entries(count);
  if (count > 0 && FAILED(source->getStringListValuesByID(field, entries.data(), &count))) return std::nullopt;
  return entries;
}

}  // namespace tag_values
