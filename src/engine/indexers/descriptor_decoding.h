// Decodes visual descriptors through the descriptor library, which is loaded when it is first needed and then stays.
// Safe to call from any thread. Nothing here reports an error.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "interfaces/descriptors/descriptor_library.h"

namespace indexers {

/// Null when the library or the function is missing.
void* findDescriptorFunction(std::string_view prefix, std::string_view name);

/// Null unless the library has the whole family.
template <typename Descriptor>
const DescriptorFunctions<Descriptor>* descriptorFunctions() {
  thread_local std::optional<DescriptorFunctions<Descriptor>> bound;
  if (bound) return &*bound;

  const auto bind = []<typename Function>(Function*& function, std::string_view name) {
    function = reinterpret_cast<Function*>(findDescriptorFunction(Descriptor::kPrefix, name));
    return function != nullptr;
  };
  DescriptorFunctions<Descriptor> family{};
  const bool whole = bind(family.initialize, "initialize") && bind(family.Extract, "Extract") &&
                     bind(family.Encode, "Encode") && bind(family.Decode, "Decode") &&
                     bind(family.deinitialize, "deinitialize") && bind(family.print, "print");
  return whole ? &bound.emplace(family) : nullptr;
}

/// A call that throws counts as failed.
template <typename Call>
bool succeeds(Call call) noexcept {
  try {
    return call() == 0;
  } catch (...) {
    return false;
  }
}

/// What `reduce` makes of the decoded descriptor; nothing when the bytes cannot be decoded.
template <typename Descriptor, typename Values>
std::optional<Values> decodeDescriptor(std::span<const uint8_t> bytes,
                                       std::optional<Values> (*reduce)(const Descriptor&)) {
  std::array<uint8_t, Descriptor::kEncodedSize> encoded;
  const auto* library = bytes.size() < encoded.size() ? nullptr : descriptorFunctions<Descriptor>();
  Descriptor descriptor;
  if (!library || !succeeds([&] { return library->initialize(&descriptor); })) return std::nullopt;

  std::copy_n(bytes.begin(), encoded.size(), encoded.begin());
  const DescriptorBitStream stream{encoded.data(), Descriptor::kEncodedSize};
  const auto values =
      succeeds([&] { return library->Decode(&stream, &descriptor); }) ? reduce(descriptor) : std::nullopt;
  succeeds([&] {
    library->deinitialize();
    return 0;
  });
  return values;
}

}  // namespace indexers
