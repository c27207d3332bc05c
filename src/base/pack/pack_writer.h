// Writes a large pack from its start to its end, with the nested ones in their places: a pack of many thousands takes
// much less time so than with a Pack for each of them.
//
//   PackWriter list(pack_type::kList);
//   list.begin(0, pack_type::kRecord);
//   list.add("Name"_fcc, pack_type::kUnicode, bytesOf(name));
//   list.end();
//   use(list.view());
//
// Keys are not compared, so a record must not get one twice. Those of a list's items are ignored.
#pragma once

#include <vector>

#include "base/pack/pack_view.h"

class PackWriter {
 public:
  explicit PackWriter(FourCC container);
  /// Spares it moving while it grows to that many bytes.
  void reserve(size_t size) { bytes_.reserve(size); }

  void add(FourCC key, FourCC type, ByteSpan value);
  void addLong(FourCC key, int32_t value) { add(key, pack_type::kLong, bytesOfValue(value)); }
  /// What is added until the matching `end` goes into a new container.
  void begin(FourCC key, FourCC container);
  void end();

  /// Sound once each nested container has ended. Lasts until the next change.
  PackView view() const { return PackView(ByteSpan(bytes_)); }

 private:
  /// Appends an item's header, and answers where that begins.
  size_t addHeader(FourCC key, FourCC type, size_t length);

  std::vector<uint8_t> bytes_;
  struct Container {
    size_t item;   ///< Where the header of the item begins that holds it.
    size_t start;  ///< Where its own bytes begin.
    FourCC type;
  };
  std::vector<Container> open_;
};
