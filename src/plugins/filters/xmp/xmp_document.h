// Parses XMP packets, which come from anywhere, and keeps the XMP library from harm. Any thread may call it.
#pragma once

#include <exempi/xmp.h>

#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

using XmpDocument = std::unique_ptr<std::remove_pointer_t<XmpPtr>, decltype(&xmp_free)>;

/// Null for bytes that are no sound packet.
XmpDocument parseXmp(std::span<const uint8_t> bytes);
