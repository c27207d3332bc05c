// Reads PostScript text line by line through a small window, so the size of a file does not matter. It keeps the
// stream. One thread at a time. Nothing is reported: an operation answers false, or an empty value, for what is not
// there.
//
// The helpers take what they read off the front of a line.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes/byte_order.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

struct IAssetAccess;

/// Where the parts of a file lie that begins with previews for other systems.
struct DOSEPSHeader {
  static constexpr size_t kSize = 28;

  struct Section {
    uint32_t offset = 0;
    uint32_t length = 0;
  };
  Section postScript;
  Section metafile;
  Section tiff;

  /// Nothing when the bytes are no such header.
  static std::optional<DOSEPSHeader> read(ByteSpan bytes);
};

/// A first test, for the many files that are something else.
bool mayBePostScript(IAssetAccess* asset);

class CPSData {
 public:
  static constexpr size_t kLongestLine = 255;

  explicit CPSData(IDataStream* stream);

  IDataStream* stream() const { return stream_; }
  uint64_t fileSize() const { return fileSize_; }
  const std::optional<DOSEPSHeader>& dosHeader() const { return header_; }

  /// To the start of the PostScript text, which ends where the file's header says.
  bool PSRewind();
  bool IsAtEnd() const { return position_ >= end_; }
  /// A longer line comes in pieces.
  bool PSGetLine(std::string* line);

  uint64_t position() const { return position_; }
  uint64_t end() const { return end_; }
  uint64_t remaining() const { return IsAtEnd() ? 0 : end_ - position_; }
  void seek(uint64_t position) { position_ = position; }
  std::optional<uint8_t> readByte();
  bool read(MutableByteSpan buffer);

 private:
  /// As many of the next bytes as there are, up to `count`, which is less than the window.
  std::string_view peek(size_t count);

  const CInterfacePtr<IDataStream> stream_;
  uint64_t fileSize_ = 0;
  std::optional<DOSEPSHeader> header_;
  uint64_t position_ = 0;
  uint64_t end_ = 0;
  uint64_t windowStart_ = 0;
  std::string window_;
};

bool PSMatchPrefix(std::string_view& line, std::string_view prefix);
void PSSkipBlanks(std::string_view& line);
/// 0 when there are no digits; a number that is too large stops at the limit.
int32_t PSGetInteger(std::string_view& line);
double PSGetReal(std::string_view& line);
/// Up to the next blank.
std::string PSGetWord(std::string_view& line);
/// A text in parentheses or quotes, or else the rest of the line.
std::string PSGetString(std::string_view& line);
/// The same without escapes and inner parentheses.
std::string PSGetFileName(std::string_view& line);
/// As "3.0" or "3.02"; empty for no version.
std::string PSGetVersion(std::string_view& line);
/// Appends the bytes that the hex digits stand for, at most `limit`. False when there is anything else.
bool PSHexToBytes(std::string_view line, size_t limit, std::vector<uint8_t>& bytes);
std::optional<uint8_t> PSHexDigit(uint8_t character);
