// How the objects of the model are told apart in hash codes. Safe to call from any thread.
#pragma once

#include <cstdint>

/// The hash code of an object whose identifying values add up to `identity`.
constexpr uint32_t identityHash(uint32_t identity) {
  constexpr uint32_t kFactor = 17;
  constexpr uint32_t kOffset = 13;
  return identity * kFactor + kOffset;
}

/// A positive number that no other object of the process has.
int32_t newSerialNumber();

/// The serial number of a component, the same for all who wrap it while one of them lives. The wrapper keeps the
/// component alive for at least as long as this.
class SharedSerial {
 public:
  SharedSerial() = default;
  SharedSerial(const SharedSerial&) = delete;
  SharedSerial& operator=(const SharedSerial&) = delete;
  ~SharedSerial();

  /// Once.
  void bind(const void* component);
  /// -1 until it is bound.
  int32_t value() const { return value_; }

 private:
  const void* component_ = nullptr;
  int32_t value_ = -1;
};
