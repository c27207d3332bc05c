#include "services/heap/identity.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

namespace {

struct Serials {
  struct Entry {
    int32_t serial = newSerialNumber();
    int32_t holders = 0;
  };

  std::mutex lock;
  std::unordered_map<const void*, Entry> byComponent;
};

/// Never destroyed, since wrappers may be released while the process ends.
Serials& serials() {
  static auto& instance = *new Serials;
  return instance;
}

}  // namespace

int32_t newSerialNumber() {
  static std::atomic<int32_t> last = 0;
  return ++last;
}

SharedSerial::~SharedSerial() {
  if (!component_) return;
  const std::scoped_lock guard(serials().lock);
  if (--serials().byComponent[component_].holders == 0) serials().byComponent.erase(component_);
}

void SharedSerial::bind(const void* component) {
  const std::scoped_lock guard(serials().lock);
  Serials::Entry& entry = serials().byComponent[component];
  ++entry.holders;
  component_ = component;
  value_ = entry.serial;
}
