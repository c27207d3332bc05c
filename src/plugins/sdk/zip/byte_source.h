// Bytes that several threads read at once, each at its own place, and the streams over them.
#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "base/bytes/byte_order.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class ByteSource {
 public:
  virtual ~ByteSource() = default;

  virtual uint64_t size() const = 0;
  /// Fills the whole buffer, or fails.
  virtual bool readAt(uint64_t offset, MutableByteSpan buffer) = 0;
};

/// Over a stream that nobody else uses. Null when it has no size.
std::shared_ptr<ByteSource> newStreamSource(CInterfacePtr<IDataStream> stream);

/// What a reader from start to end is told at the end of damaged bytes.
struct ExpectedCrc {
  uint32_t value;
  std::function<void()> reportDamage;
};

/// A stream with a position of its own over a part of the source. With a check value, the read that completes a reading
/// from start to end fails when the bytes are not those that were packed.
CInterfacePtr<IDataStream> newSourceStream(std::shared_ptr<ByteSource> source, uint64_t start, uint64_t length,
                                           std::optional<ExpectedCrc> crc = std::nullopt);
