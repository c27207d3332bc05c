// The datasets of an IPTC block, as a value. Those that nobody here knows are kept for writing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"

class IptcDatasets {
 public:
  /// Reads up to the first thing that is no dataset, after any marker.
  explicit IptcDatasets(ByteSpan bytes);

  bool empty() const { return datasets_.empty(); }
  /// Whether the bytes were nothing but datasets and padding, so that `toBytes` loses nothing.
  bool isWhole() const { return isWhole_; }

  /// Whether each text of the others is among these.
  bool sayAllOf(const IptcDatasets& others) const;
  /// A dataset of the application record, with a line for each time that it occurs.
  CXString text(uint8_t number) const;
  /// Replaces it: by one for each line when it `repeats`, and by none for an empty text.
  void setText(uint8_t number, const CXString& text, bool repeats);
  /// With the marker if there was one. In UTF-8, unless former texts have another encoding and the new ones fit into
  /// it.
  std::vector<uint8_t> toBytes() const;

 private:
  struct Dataset {
    uint8_t record;
    uint8_t number;
    std::string data;
    std::string foreign = {};  ///< The data as they were, if that was no UTF-8.
  };

  void convertToUtf8();
  std::optional<std::vector<Dataset>> withForeignTexts() const;

  std::vector<Dataset> datasets_;
  bool hasUtf8_ = false;  ///< Has said so, or shown it.
  bool hasMarker_ = false;
  bool isWhole_ = false;
};
