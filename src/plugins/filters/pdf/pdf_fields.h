// The fields that PDF files fill, apart from those of every picture.
#pragma once

#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"

namespace pdf_field_uid {

inline constexpr GUID kSubject = "AF4B2E44-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kBaseURI = "BEBB6E50-E83A-11D3-9010-0080AD80C556"_guid;
inline constexpr GUID kEncrypted = "BBF8B051-FCD1-11D4-8413-0080AD78309D"_guid;
inline constexpr GUID kVersion = "0C3CA251-1A8B-11D4-9054-0080AD80C556"_guid;
inline constexpr GUID kJavaScript = "EB0DE051-16C0-11D4-9053-0080AD80C556"_guid;
inline constexpr GUID kJobTicketVersion = "80C7B551-168F-11D4-9053-0080AD80C556"_guid;
inline constexpr GUID kJobTicketManager = "80C7B552-168F-11D4-9053-0080AD80C556"_guid;
inline constexpr GUID kAuditComment = "4FEBA971-1695-11D4-9053-0080AD80C556"_guid;
inline constexpr GUID kJobName = "4FEBA972-1695-11D4-9053-0080AD80C556"_guid;

}  // namespace pdf_field_uid
