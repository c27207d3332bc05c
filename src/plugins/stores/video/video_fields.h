// The fields that only this plug-in fills.
#pragma once

#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"

namespace video_field_uid {

inline constexpr GUID kIsReadOnly = "5FEF3435-12D3-41D2-835C-D9391905F210"_guid;
inline constexpr GUID kMpegStandard = "A31A4133-BA07-11D4-B6CB-0080AD7830A1"_guid;
inline constexpr GUID kMpegAudioVersion = "A31A4134-BA07-11D4-B6CB-0080AD7830A1"_guid;
inline constexpr GUID kAudioLayer = "7E5DD220-A595-11D4-B6BD-0080AD7830A1"_guid;
inline constexpr GUID kTelevisionSystem = "433F354B-D19C-11D4-B6DC-0080AD7830A1"_guid;
inline constexpr GUID kComment = "47544B91-ED41-11D5-B5E8-0050BAEBA6C7"_guid;
inline constexpr GUID kTargetAudiences = "439E51F0-9D1F-4DF6-8C88-D02277E6B534"_guid;
inline constexpr GUID kAudioFormat = "0FABE2E2-E223-4A16-B32C-E2CAF589CC2E"_guid;
inline constexpr GUID kVideoQuality = "25B27AE4-72D3-4792-9A25-C57559C85FB4"_guid;
inline constexpr GUID kGeneratedBy = "E22F19B3-1F80-4183-82EA-101D1100AAE7"_guid;
inline constexpr GUID kAbstract = "D8B55D99-D12D-4879-A3B5-A7B3D4B5D70F"_guid;
inline constexpr GUID kFileID = "A3E144CF-BA8F-4240-B0A0-B9352C142995"_guid;
inline constexpr GUID kRuleBook = "CB4FDE18-F02C-4E42-8DA7-A3ACB07ADB29"_guid;
inline constexpr GUID kAudiences = "B4A3FD1C-F49D-4AA7-BC82-35B337E5D696"_guid;
inline constexpr GUID kAudioMode = "76E3FA62-31E9-4124-B1E9-F72C642A7D0D"_guid;
inline constexpr GUID kVideoMode = "8448BA60-82D0-464D-9B04-4B8D3B5C105E"_guid;
inline constexpr GUID kEncoder = "57E632E8-931C-47C4-B30F-3CBF7AC374C2"_guid;
inline constexpr GUID kMetadataCreator = "42487E0A-331D-4263-A787-A48D97EF8273"_guid;

inline constexpr GUID kFirstFrame = "0A72E12F-D931-44FA-808F-2251402EA687"_guid;
inline constexpr GUID kLastFrame = "3137EEE9-9CAB-4EDE-B832-9DBD529C6823"_guid;
inline constexpr GUID kKeyFrame = "96A5DB01-82DD-4585-ABD0-A451D9CF5AFF"_guid;
inline constexpr GUID kKeyFrameTime = "E9FDE755-3D8D-453B-871C-F9F06C4426CC"_guid;

}  // namespace video_field_uid
