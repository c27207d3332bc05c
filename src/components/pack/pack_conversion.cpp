/*
 * Translates the pack's binary form to and from the other byte order, hex text and XML, and
 * repairs it. Hex text is decoded straight into `data_`, while XML is first turned into a separate
 * handle that replaces the old data only on success.
 */
#include <charconv>
#include <string_view>

#include "base/xml/pack_xml.h"
#include "components/component_error.h"
#include "components/pack/pack.h"

namespace {

constexpr std::string_view kHexDigits = "0123456789abcdef";
constexpr int kHexBase = 16;
constexpr int64_t kDigitsPerByte = 2;

}  // namespace

HRESULT CPack::swapByteOrder(bool toForeign) { return toResult(!data_ || upkSwap(data_, !toForeign)); }

HRESULT CPack::repair(bool* repaired) {
  bool changed = false;
  // `changed` is a local so that `repaired` may be null, and reads false when there are no data.
  const bool sound = requireData() && upkRepair(dataToChange(), &changed);
  if (repaired) *repaired = changed;
  return toResult(sound);
}

HRESULT CPack::toHexString(char* buffer, int32_t capacity) {
  // Equality fails too, because the terminator needs room: 3 bytes take 6 digits and a capacity of
  // 7. The 64-bit product can't overflow.
  if (kDigitsPerByte * data_.size() >= capacity) return fail(ComponentError::kBadIndex);
  for (const uint8_t byte : data_.bytes()) {
    *buffer++ = kHexDigits[byte / kHexBase];
    *buffer++ = kHexDigits[byte % kHexBase];
  }
  *buffer = '\0';
  return S_OK;
}

HRESULT CPack::fromHexString(const char* text) {
  const int64_t length = std::ssize(std::string_view(text));
  if (!data_ && !resizeData(0)) return E_FAIL;
  if (length % kDigitsPerByte != 0 || length > INT32_MAX) return fail(ComponentError::kBadHexText);
  if (!resizeData(static_cast<int32_t>(length / kDigitsPerByte))) return E_FAIL;

  for (uint8_t& byte : data_.bytes()) {
    const char* next = text + kDigitsPerByte;
    uint8_t value = 0;
    // Both characters must be digits: parsing "0g" stops after the 0, and "-1" at once, as an
    // unsigned type takes no sign.
    if (std::from_chars(text, next, value, kHexBase).ptr != next) return fail(ComponentError::kBadHexText);
    byte = value;
    text = next;
  }
  return S_OK;
}

HRESULT CPack::getHexLength(int32_t* length) {
  *length = static_cast<int32_t>(std::min<int64_t>(kDigitsPerByte * data_.size(), INT32_MAX));
  return S_OK;
}

HRESULT CPack::toXMLNode(IDOMDocument* document, IDOMNode** node) {
  return toResult(requireData() && xmlPackToNode(data_, document, node));
}

HRESULT CPack::fromXMLNode(IDOMNode* node) {
  OwnedHandle data;
  return toResult(xmlNodeToPack(node, data.out()) && replaceData(std::move(data)));
}
