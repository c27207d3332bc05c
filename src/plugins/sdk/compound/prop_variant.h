// A value of a property set. Texts and binary data are not copied: they are valid as long as the property storage.
#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"

/// In units of 100 ns, since 1601 when it is a time.
struct FileTime {
  uint64_t units = 0;
};

/// What one application put on the clipboard for another.
struct ClipboardData {
  static constexpr int32_t kWindows = -1;
  static constexpr int32_t kMacintosh = -2;
  static constexpr uint32_t kMetafilePict = 3;
  static constexpr uint32_t kDIB = 8;

  int32_t tag = 0;
  ByteSpan bytes;  ///< The format word, and then the data.
};

struct MetafilePict {
  uint16_t mappingMode = 0;
  uint16_t width = 0;  ///< In the units of the mapping mode.
  uint16_t height = 0;
  ByteSpan bits;  ///< From the header on, and no more than the value holds.
};

struct CPropVariant {
  struct Text {
    CXString decoded(uint32_t codePage) const;

    ByteSpan bytes;
    bool isUnicode = false;  ///< Whatever the code page of the set.
  };
  struct Blob {
    ByteSpan bytes;
  };

  /// All integers are widened to 64 bits. The first one stands for no value.
  std::variant<std::monostate, int64_t, uint64_t, double, bool, FileTime, Text, Blob, ClipboardData, std::vector<Text>,
               std::vector<CPropVariant>>
      value;

  // These answer nothing for a value of another type, or one that does not fit.
  std::optional<CXString> GetLPSTR(uint32_t codePage) const;
  std::optional<uint32_t> GetULONG() const;
  std::optional<int32_t> GetLong() const;
  std::optional<int64_t> GetInt64() const;
  std::optional<double> GetDouble() const;
  std::optional<FileTime> GetFILETIME() const { return get<FileTime>(); }
  std::optional<bool> GetBool() const { return get<bool>(); }
  std::optional<ByteSpan> GetBlob() const;
  std::optional<MetafilePict> GetMetafilePict() const;
  std::optional<ByteSpan> GetDIB() const;
  std::optional<ByteSpan> GetPICT() const;

 private:
  template <class T>
  std::optional<T> get() const {
    const T* found = std::get_if<T>(&value);
    return found ? std::optional(*found) : std::nullopt;
  }
  std::optional<ByteSpan> clipboard(int32_t tag, uint32_t format) const;
};

inline constexpr uint32_t kUnicodePage = 1200;
inline constexpr uint32_t kWindowsLatinPage = 1252;

/// Whether texts of a property set in this code page can be read.
bool isKnownCodePage(uint32_t codePage);
/// Up to the terminator, if there is one. Empty in an unknown code page.
CXString ConvertPropertyString(uint32_t codePage, ByteSpan bytes);
