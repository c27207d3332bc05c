// Builds the record packs of requests, replies and notifications:
//
//   ctlNewPackFromFormat(request.out(), {{kTableKey, name}, {kCountKey, 20}});
//
// The other value objects come from base/values/value_objects.h, whose one factory the whole process shares.
#pragma once

#include <initializer_list>
#include <variant>

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

struct IPack;

struct PackFormatItem {
  FourCC key;
  /// Nothing is written for `nullptr`.
  std::variant<std::nullptr_t, int32_t, bool, double, CXString, GUID> value;
};

HRESULT ctlNewPackFromFormat(IPack** pack, std::initializer_list<PackFormatItem> items);
