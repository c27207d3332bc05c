#pragma once

#include "platform/com/unknown.h"

/// Every file holds one member, named "member", with the file's bytes. The asset that the user chooses is the file
/// whose path is the prompt. On a server it answers a request with the request itself.
inline constexpr CLSID CLSID_SampleStore = "7B1E52A0-3C44-4F0B-9D6A-52E08C1F7A01"_guid;

/// These two convert an asset into its container, and fail to write metadata into a record that is still empty.
inline constexpr CLSID CLSID_FirstSampleBridge = "7B1E52A0-3C44-4F0B-9D6A-52E08C1F7A02"_guid;
inline constexpr CLSID CLSID_SecondSampleBridge = "7B1E52A0-3C44-4F0B-9D6A-52E08C1F7A03"_guid;
