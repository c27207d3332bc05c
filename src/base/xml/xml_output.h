// Encodes and escapes XML text on its way to a stream or a memory handle. An output belongs to one thread.
//
// After the first failure nothing more is written and every call answers false, so it is enough to check `finish`.
#pragma once

#include <string>
#include <string_view>

#include "base/memory/handle.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

enum class XMLEncoding : int32_t { kUTF8 = 0, kUTF16 = 1 };

enum class XMLEscape {
  kNone,
  kAttribute,  ///< & " < > become character references.
  kText,       ///< So does CR, and LF becomes CR.
};

namespace xml {

/// Whatever the mode, the text ends at its first zero, and characters that XML forbids become U+FFFD.
std::u16string escape(std::u16string_view text, XMLEscape mode);

}  // namespace xml

class CXMLOutput {
 public:
  explicit CXMLOutput(XMLEncoding encoding) : encoding_(encoding) {}

  XMLEncoding getEncoding() const { return encoding_; }

  bool writeDeclaration();
  bool writeString(std::u16string_view text, XMLEscape mode = XMLEscape::kNone);
  /// Markup in UTF-8, written as it is.
  bool writeChars(std::string_view text);

  bool good() const { return good_; }
  /// Delivers what is buffered, and answers whether everything has arrived.
  bool finish() { return good_ = good_ && flush(); }

 protected:
  ~CXMLOutput() = default;

  virtual bool writeBytes(ByteSpan bytes) = 0;
  virtual bool flush() { return true; }

 private:
  bool put(ByteSpan bytes) { return good_ = good_ && writeBytes(bytes); }
  bool encode(std::u16string_view text);

  XMLEncoding encoding_;
  bool good_ = true;
};

/// Writes at the stream's position.
class CXMLStreamOutput final : public CXMLOutput {
 public:
  CXMLStreamOutput(XMLEncoding encoding, IDataStream* stream) : CXMLOutput(encoding), stream_(stream) {}

 private:
  bool writeBytes(ByteSpan bytes) override;
  bool flush() override;
  bool emptyBuffer();

  CInterfacePtr<IDataStream> stream_;
  uint8_t buffer_[1024];
  size_t buffered_ = 0;
};

/// Appends to a handle, which it does not own.
class CXMLHdlOutput final : public CXMLOutput {
 public:
  CXMLHdlOutput(XMLEncoding encoding, Handle handle) : CXMLOutput(encoding), handle_(handle) {}

 private:
  bool writeBytes(ByteSpan bytes) override;

  Handle handle_;
};
