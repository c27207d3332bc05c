// The type codes and the binary form of packs, which is the same in memory, in files and on the wire:
//
//   pack         type, value
//   container    (the value of a list or record) count, items
//   list item    length, type, data, zeros up to a multiple of 4
//   record item  length, key, type, data, zeros up to a multiple of 4
//
// Every word has 32 bits. An item from its type word on is therefore a whole pack again.
#pragma once

#include "platform/com/four_cc.h"

/// Any other code is allowed too, and stands for opaque bytes.
namespace pack_type {
inline constexpr FourCC kList = "list"_fcc;
inline constexpr FourCC kRecord = "reco"_fcc;
inline constexpr FourCC kAlias = "alis"_fcc;
inline constexpr FourCC kFileSpec = "fs  "_fcc;
inline constexpr FourCC kText = "text"_fcc;     ///< 8-bit characters.
inline constexpr FourCC kUnicode = "UChr"_fcc;  ///< UTF-16 code units.
inline constexpr FourCC kLong = "Long"_fcc;
inline constexpr FourCC kInt64 = "Lo64"_fcc;
inline constexpr FourCC kShort = "Shrt"_fcc;
inline constexpr FourCC kByte = "Byte"_fcc;
inline constexpr FourCC kBool = "Bool"_fcc;
inline constexpr FourCC kFixed = "Fix "_fcc;  ///< 16.16 fixed point.
inline constexpr FourCC kHandle = "Hndl"_fcc;
inline constexpr FourCC kGuid = "gUid"_fcc;
inline constexpr FourCC kDouble = "Dble"_fcc;
inline constexpr FourCC kPack = "PACK"_fcc;  ///< A whole pack as data; its byte order cannot be converted.

constexpr bool isContainer(FourCC type) { return type == kList || type == kRecord; }
}  // namespace pack_type

/// Packs from outside that nest deeper count as damaged.
inline constexpr int kMaxPackDepth = 256;
