// Memory that the program writes pictures and XMP packets into.
#pragma once

#include <vector>

#include "addins/page_sentry/common/host.h"

class CMyXferBytes final : public page_host::IXferBytes {
 public:
  std::span<const uint8_t> bytes() const { return bytes_; }

  /// All or nothing.
  uint32_t Read(void* buffer, uint32_t count) override;
  uint32_t Write(const void* buffer, uint32_t count) override;
  /// Answers the new position, or 0 when it would lie behind the end.
  uint32_t Seek(int32_t offset, int32_t mode) override;
  void Flush() override {}
  int32_t GetStreamState() override;
  void SetEndOfStream() override { position_ = bytes_.size(); }

 private:
  std::vector<uint8_t> bytes_;
  size_t position_ = 0;
};
