// Takes a collection file apart, without opening any of its catalogs. The bytes may come from anywhere.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

namespace collection_file {

struct Contents {
  CInterfacePtr<IPack> pack;
  /// The persistence pack of each catalog; null where that is damaged.
  std::vector<CInterfacePtr<IPack>> catalogs;
  bool isVersion6 = false;
};

/// Nothing, with the reason reported, for bytes that are no collection file or that name no catalogs.
std::optional<Contents> parse(std::span<const uint8_t> bytes);

}  // namespace collection_file
