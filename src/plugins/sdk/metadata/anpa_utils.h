// Reads and edits IPTC datasets where they lie in a stream. Whoever wants the texts of the description fields uses the
// IPTC filter. One thread at a time.
#pragma once

#include <optional>
#include <vector>

#include "base/bytes/byte_order.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

class CANPAUtils {
 public:
  struct DataSet {
    uint8_t record = 0;
    uint8_t number = 0;
    std::vector<uint8_t> data;
  };

  /// The stream may start with the marker `metadata::kIptcMarker`. Its position becomes that of the first dataset.
  explicit CANPAUtils(IDataStream* stream);

  bool HasANPAPrefix() const { return start_ > 0; }
  bool HasDataSet(uint8_t record, uint8_t number);

  /// The dataset at the stream's position, which moves behind it. Nothing at the end, and where something else starts.
  std::optional<DataSet> GetNextDataSet();

  // ---- Edits move the bytes behind them. False when the stream fails.
  /// At the stream's position, which moves behind the new dataset.
  bool WriteDataSet(uint8_t record, uint8_t number, ByteSpan data);
  bool AppendDataSet(uint8_t record, uint8_t number, ByteSpan data);
  /// Behind those with the same or lower numbers.
  bool InsertDataSet(uint8_t record, uint8_t number, ByteSpan data);
  /// The first one with these numbers, or all of them.
  bool RemoveDataSets(uint8_t record, uint8_t number, bool all);

 private:
  struct Header {
    uint8_t record = 0;
    uint8_t number = 0;
    uint64_t start = 0;
    uint64_t dataStart = 0;
    uint64_t end = 0;
  };

  std::optional<Header> headerAt(uint64_t position) const;
  bool moveBytes(uint64_t from, uint64_t to, uint64_t count);
  bool removeBytes(uint64_t start, uint64_t end);

  const CInterfacePtr<IDataStream> stream_;
  uint64_t start_ = 0;
};
