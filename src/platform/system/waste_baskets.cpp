#include "platform/system/waste_baskets.h"

#include <strings.h>

#include <algorithm>
#include <ranges>

bool platform::isWasteBasket(std::string_view name) {
  constexpr std::string_view kNames[] = {"#recycle", "@Recycle", "$RECYCLE.BIN"};
  return std::ranges::any_of(kNames, [&](std::string_view each) {
    return name.size() == each.size() && strncasecmp(name.data(), each.data(), name.size()) == 0;
  });
}

bool platform::isInWasteBasket(std::string_view path) {
  return std::ranges::any_of(path | std::views::split('/'), [](const auto& name) {
    return isWasteBasket({name.begin(), name.end()});
  });
}
