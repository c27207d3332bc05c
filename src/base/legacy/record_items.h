// The items of a record pack in the older, fixed form. Each may be absent.
#pragma once

#include "base/legacy/pack_item.h"

namespace legacy {

// The item's class sets the C++ type that is read and written, here a signed 32-bit number. The
// `pack_type` is the code stored with it, and `get` does not check it.
inline constexpr LongItem kRecordID{"id  "_fcc, pack_type::kLong};
inline constexpr UnsignedItem kFileType{"FTyp"_fcc, pack_type::kLong};
inline constexpr TextItem kFileFormat{"FFmt"_fcc};
inline constexpr ByteItem kImageKind{"ImKd"_fcc, pack_type::kByte};
// The number is the raw 16.16 value: a resolution of 72 is stored as 72 * 65536 = 4718592.
inline constexpr LongItem kHorizontalResolution{"HRes"_fcc, pack_type::kFixed};
inline constexpr LongItem kVerticalResolution{"VRes"_fcc, pack_type::kFixed};
inline constexpr UnsignedItem kRecordModified{"RcMd"_fcc, pack_type::kLong};
inline constexpr TextItem kImageName{"ImNm"_fcc};
// Marked as text in the pack, but handled as one 32-bit number here.
inline constexpr UnsignedItem kFileCreator{"FlCr"_fcc, pack_type::kText};
inline constexpr UnsignedItem kFileCreated{"FlCd"_fcc, pack_type::kLong};
inline constexpr UnsignedItem kFileModified{"FlMd"_fcc, pack_type::kLong};
inline constexpr UnsignedItem kDataSize{"DtSz"_fcc, pack_type::kLong};
inline constexpr UnsignedItem kRsrcSize{"RsSz"_fcc, pack_type::kLong};
// Flags take one byte, written as 0 or 1 from a `bool`.
inline constexpr ByteItem kFileIsCopy{"FiCp"_fcc, pack_type::kBool};
inline constexpr LongItem kWidth{"Widt"_fcc, pack_type::kFixed};
inline constexpr LongItem kHeight{"Heig"_fcc, pack_type::kFixed};
// 32 bits in the pack, though the structures keep 16.
inline constexpr LongItem kState{"Stat"_fcc, pack_type::kLong};
inline constexpr ByteItem kChangePermission{"!chg"_fcc, pack_type::kBool};
inline constexpr ByteItem kDeletePermission{"!del"_fcc, pack_type::kBool};
inline constexpr TextItem kUserName{"User"_fcc};
inline constexpr UnsignedItem kRecordCreated{"RcCd"_fcc, pack_type::kLong};
inline constexpr TextItem kSoftwareName{"Sftw"_fcc};
inline constexpr NestedItem kThumbnail{"Thmb"_fcc};
inline constexpr NestedItem kMediaRef{"MRef"_fcc};
// `DataRecord` and the pack functions hold this text in different forms, so each has its own way
// to read it.
inline constexpr TextItem kDescription{"Desc"_fcc};
inline constexpr DataItem kKeywords{"Keyw"_fcc, pack_type::kLong};
inline constexpr DataItem kTypeSpecific{"TySp"_fcc, pack_type::kHandle};

}  // namespace legacy
