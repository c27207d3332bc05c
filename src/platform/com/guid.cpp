#include "platform/com/guid.h"

#include <sodium.h>

#include <cstdio>

GUID GUID::generate() {
  GUID id;
  randombytes_buf(&id, sizeof id);
  id.Data3 = (id.Data3 & 0x0FFF) | 0x4000;    // version: random
  id.Data4[0] = (id.Data4[0] & 0x3F) | 0x80;  // variant: RFC 4122
  return id;
}

std::string GUID::toString() const {
  char text[39];
  std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", Data1, Data2, Data3, Data4[0],
                Data4[1], Data4[2], Data4[3], Data4[4], Data4[5], Data4[6], Data4[7]);
  return text;
}
