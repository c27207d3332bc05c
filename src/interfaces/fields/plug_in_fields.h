// Fields that only plug-ins fill. New catalogs have those that src/model/fields/plug_in_fields.cpp lists.
#pragma once

#include "platform/com/guid.h"

/// What press photos say about themselves.
namespace press_field_uid {

inline constexpr GUID kHeadline = "6C1D7A01-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kCredit = "6C1D7A02-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kAuthorsPosition = "6C1D7A03-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kCaptionWriter = "6C1D7A04-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kInstructions = "6C1D7A05-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kLocation = "6C1D7A06-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kCity = "6C1D7A07-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kState = "6C1D7A08-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kCountry = "6C1D7A09-3E52-4B8F-9A47-D20F5B81C3E6"_guid;
inline constexpr GUID kJobIdentifier = "6C1D7A0A-3E52-4B8F-9A47-D20F5B81C3E6"_guid;

}  // namespace press_field_uid

/// What layout pictures say about the ones that they stand for.
namespace opi_field_uid {

inline constexpr GUID kType = "AF4B2E2F-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kOriginal = "9A1DE464-B524-11D2-8E7A-008048FDADA5"_guid;

}  // namespace opi_field_uid

namespace movie_field_uid {

inline constexpr GUID kRequirements = "AF4B2E61-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDirector = "AF4B2E62-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kProducer = "AF4B2E63-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kPerformers = "AF4B2E64-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kInformation = "AF4B2E65-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kWriter = "AF4B2E66-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kOriginalFormat = "AF4B2E67-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kFrameRate = "A31A4136-BA07-11D4-B6CB-0080AD7830A1"_guid;
/// Bit rates are in kbit/s.
inline constexpr GUID kVideoBitRate = "A31A4137-BA07-11D4-B6CB-0080AD7830A1"_guid;
inline constexpr GUID kAudioBitRate = "A31A4138-BA07-11D4-B6CB-0080AD7830A1"_guid;
inline constexpr GUID kTotalBitRate = "F4D10521-F704-11D6-8CEC-008048FDADA5"_guid;
inline constexpr GUID kVideoCodec = "56AC8B99-B7C2-41E7-A0EF-18350C64872A"_guid;
inline constexpr GUID kAudioCodec = "5AC337D6-125E-4F19-B3DD-185AACAB14E0"_guid;
/// From where to where a scene lasts.
inline constexpr GUID kSceneTime = "DDF6A368-95B0-49AC-AA6A-E2386D4D3009"_guid;

}  // namespace movie_field_uid

/// What music files and the sound of movies say.
namespace sound_field_uid {

inline constexpr GUID kAlbum = "D9C43855-A595-11D4-B6BD-0080AD7830A1"_guid;
inline constexpr GUID kGenre = "7E5DD21E-A595-11D4-B6BD-0080AD7830A1"_guid;
inline constexpr GUID kSampleRate = "7E5DD223-A595-11D4-B6BD-0080AD7830A1"_guid;
inline constexpr GUID kChannelMode = "7E5DD226-A595-11D4-B6BD-0080AD7830A1"_guid;

}  // namespace sound_field_uid

namespace slide_show_field_uid {

inline constexpr GUID kSlideText = "E8404949-7088-4B46-998A-75620FF7217E"_guid;
/// What the speaker has noted.
inline constexpr GUID kNotesText = "60C68411-FE7D-4B61-9928-BC17BD34E75C"_guid;

}  // namespace slide_show_field_uid

/// What documents of every kind say about themselves.
namespace document_field_uid {

inline constexpr GUID kSubject = "AF4B2E44-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kComments = "AF4B2E46-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kLastSavedBy = "AF4B2E45-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kLastPrinted = "AF4B2E4A-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCreated = "3522A9C2-21D6-491A-9733-222A19E199AF"_guid;
inline constexpr GUID kLastSaved = "AF4B2E49-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kWordCount = "AF4B2E4B-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kCharacterCount = "AF4B2E4C-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kParagraphCount = "2445175F-DCE1-4DCE-BA9B-0CCF0DE24A6A"_guid;
inline constexpr GUID kSlideCount = "36C69417-8C72-4C56-A6D5-F00956D0F5F3"_guid;

}  // namespace document_field_uid

namespace archive_field_uid {

/// What an archive says about one of its files.
inline constexpr GUID kComments = "AF4B2E46-5F6A-11D2-8F20-0000C0E166DC"_guid;

}  // namespace archive_field_uid
