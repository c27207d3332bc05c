// How the media layer fails. No exception leaves it: an operation answers a Result.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

namespace media {

/// The numbers appear in error messages, so they keep their values.
enum class Status : int32_t {
  kOk = 0,
  kUnknownFormat = 1,  ///< No importer recognises the data.
  kDamaged = 2,
  kUnsupported = 3,  ///< A variant or codec that cannot be decoded here.
  kTooLarge = 4,
  kUnavailable = 5,  ///< The movie library is not installed.
  kNoPicture = 6,    ///< A movie without a visual track, or a drawing without pixels.
  kNoSound = 7,
  kCannotWrite = 8,
};

/// A value, or the reason why there is none.
template <class T>
class [[nodiscard]] Result {
 public:
  Result(T value) : value_(std::move(value)) {}
  Result(Status failure) : status_(failure) {}

  explicit operator bool() const { return value_.has_value(); }
  Status status() const { return status_; }
  T& operator*() { return *value_; }
  const T& operator*() const { return *value_; }
  T* operator->() { return &*value_; }
  const T* operator->() const { return &*value_; }

 private:
  std::optional<T> value_;
  Status status_ = Status::kOk;
};

}  // namespace media
