// The worker process that the cataloger manager starts.
#include <charconv>
#include <iostream>
#include <optional>
#include <span>

#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/runtime/runtime.h"
#include "cataloging/workers/cataloger_client.h"
#include "model/session/pictara.h"

namespace {

std::optional<int32_t> numberAfter(std::string_view option, std::span<char*> arguments) {
  for (size_t index = 1; index + 1 < arguments.size(); index += 2) {
    if (arguments[index] != option) continue;
    const std::string_view text = arguments[index + 1];
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error == std::errc() && end == text.end()) return number;
  }
  return std::nullopt;
}

bool serveParent(int32_t mutexKey, int32_t memoryKey, pid_t parent) {
  CCatalogerClient client;
  if (!client.initialize(mutexKey, memoryKey, parent)) return false;
  client.mainLoop();
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  const std::span arguments(argv, static_cast<size_t>(argc));
  const auto mutexKey = numberAfter("-x", arguments);
  const auto memoryKey = numberAfter("-m", arguments);
  const auto parent = numberAfter("-p", arguments);
  if (!mutexKey || !memoryKey || !parent) {
    std::cerr << "Usage: PictaraTool -x MUTEX-KEY -m MEMORY-KEY -p PARENT-PROCESS\n"
                 "Folionix starts this program by itself when it needs a worker.\n";
    return EXIT_FAILURE;
  }

  ProductInfo product;
  product.setName("Folionix");
  product.productCode = kClientProductCode;
  updSetInfo(product);
  const Runtime runtime;
  if (!runtime.started() || !CPictara::initModule()) return EXIT_FAILURE;
  const bool served = serveParent(*mutexKey, *memoryKey, *parent);
  CPictara::exitModule();
  return served ? EXIT_SUCCESS : EXIT_FAILURE;
}
