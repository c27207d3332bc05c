#include "platform/com/guid.h"

#include <sodium.h>

GUID GUID::generate() {
  GUID id;
  randombytes_buf(&id, sizeof id);
  id.Data3 = (id.Data3 & 0x0FFF) | 0x4000;    // version: random
  id.Data4[0] = (id.Data4[0] & 0x3F) | 0x80;  // variant: RFC 4122
  return id;
}

std::string GUID::toString() const {
  // Options are looked up by this text, and `snprintf` would take most of that time.
  std::string text = "{00000000-0000-0000-0000-000000000000}";
  const auto putHex = [&](size_t last, uint32_t value) {
    for (; value != 0; value >>= 4) text[last--] = "0123456789ABCDEF"[value & 0xF];
  };
  putHex(8, Data1);
  putHex(13, Data2);
  putHex(18, Data3);
  putHex(23, Data4[0] << 8 | Data4[1]);
  for (size_t index = 2; index < std::size(Data4); ++index) putHex(22 + 2 * index, Data4[index]);
  return text;
}
