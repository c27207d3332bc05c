// What an ICC profile says about itself. It borrows the bytes, and believes no number in them.
#pragma once

#include <array>
#include <optional>

#include "base/bytes/byte_reader.h"
#include "base/text/cxstring.h"

class CICCProfile {
 public:
  explicit CICCProfile(ByteSpan bytes);

  /// False for bytes that are no profile of version 2 or later.
  bool isOpen() const { return isOpen_; }
  /// Empty when it has none.
  CXString GetDescription() const;
  /// Seconds since 1970.
  std::optional<int64_t> GetCreationTime() const;

 private:
  ByteReader reader_;
  bool isOpen_ = false;
};
