/*
 * Turns text into encoded bytes and delivers them to a stream or a handle. `escape` works on code
 * points before they are encoded, then `put` hands the bytes to the subclass's `writeBytes` and
 * remembers a failure in `good_`. The stream output gathers bytes in a buffer that no destructor
 * empties, so the last ones arrive only through `finish`.
 */
#include "base/xml/xml_output.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/text/utf8.h"

namespace {

constexpr char32_t kReplacementCharacter = 0xFFFD;

bool isAllowedInXML(char32_t c) {
  if (c < U' ') return c == U'\t' || c == U'\n' || c == U'\r';
  return !text::isHighSurrogate(c) && !text::isLowSurrogate(c) && c != 0xFFFE && c != 0xFFFF;
}

const char16_t* replacementOf(char32_t c, XMLEscape mode) {
  if (mode == XMLEscape::kNone) return nullptr;
  switch (c) {
    case U'&':
      return u"&#x26;";
    case U'"':
      return u"&#x22;";
    case U'<':
      return u"&#x3C;";
    case U'>':
      return u"&#x3E;";
    case U'\r':
      // LF is written as a bare CR, so a CR of the text itself needs a reference to stay distinct.
      return mode == XMLEscape::kText ? u"&#x0D;" : nullptr;
    case U'\n':
      return mode == XMLEscape::kText ? u"\r" : nullptr;
    default:
      return nullptr;
  }
}

}  // namespace

std::u16string xml::escape(std::u16string_view text, XMLEscape mode) {
  // Without a zero `find` answers npos, and the whole text is kept.
  text = text.substr(0, text.find(u'\0'));
  std::u16string escaped;
  escaped.reserve(text.size());
  for (size_t position = 0; position < text.size();) {
    const char32_t c = text::nextCodePoint(text, position);
    if (const char16_t* replacement = replacementOf(c, mode)) {
      escaped += replacement;
    } else {
      text::appendCodePoint(escaped, isAllowedInXML(c) ? c : kReplacementCharacter);
    }
  }
  return escaped;
}

bool CXMLOutput::writeDeclaration() {
  return encode(encoding_ == XMLEncoding::kUTF16 ? u"\uFEFF<?xml version=\"1.0\" encoding=\"UTF-16\"?>\r"
                                                 : u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r");
}

bool CXMLOutput::writeString(std::u16string_view text, XMLEscape mode) { return encode(xml::escape(text, mode)); }

bool CXMLOutput::writeChars(std::string_view text) {
  return encoding_ == XMLEncoding::kUTF8 ? put(bytesOf(text)) : encode(text::fromUtf8(text));
}

bool CXMLOutput::encode(std::u16string_view text) {
  switch (encoding_) {
    case XMLEncoding::kUTF8:
      return put(bytesOf(text::toUtf8(text)));
    case XMLEncoding::kUTF16:
      return put(bytesOf(text));
  }
  // Reached only by a value outside the enum, and reported only while the output is still good.
  return good_ = good_ && reportError(Error::kBadSize);
}

bool CXMLStreamOutput::writeBytes(ByteSpan bytes) {
  while (!bytes.empty()) {
    // A full buffer is emptied at once, so there is room for at least one byte here. Of 1500 bytes
    // for an empty buffer, 1024 are copied and written out, and 476 stay buffered.
    const size_t count = std::min(bytes.size(), sizeof(buffer_) - buffered_);
    std::copy_n(bytes.begin(), count, buffer_ + buffered_);
    buffered_ += count;
    bytes = bytes.subspan(count);
    if (buffered_ == sizeof(buffer_) && !emptyBuffer()) return false;
  }
  return true;
}

bool CXMLStreamOutput::flush() { return (buffered_ == 0 || emptyBuffer()) && SUCCEEDED(stream_->flush()); }

// The count returns to 0 even if the write fails. Those bytes are given up, as `good_` then stops
// all further output.
bool CXMLStreamOutput::emptyBuffer() { return SUCCEEDED(stream_->write(buffer_, std::exchange(buffered_, 0))); }

bool CXMLHdlOutput::writeBytes(ByteSpan bytes) {
  return bytes.empty() || ummAppendPtrToHdl(bytes.data(), static_cast<int32_t>(bytes.size()), handle_);
}
