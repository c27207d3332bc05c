// A converter that copies the asset. With the parameters "die" it kills its process instead. As a processor
// it does the same, or hands the asset back; and it takes "name.tag" for the side file of "name".
#pragma once

#include "platform/com/four_cc.h"
#include "platform/com/guid.h"

inline constexpr CLSID CLSID_SampleConverter = "6E0B7C14-93D2-4B58-A1F6-2C8D5E7A9034"_guid;
/// True for the very object that came, false for a new access to the same file.
inline constexpr FourCC kHandBackKey = "Back"_fcc;
/// With it, an asset that is handed back is said to be new.
inline constexpr FourCC kClaimNewKey = "New "_fcc;
/// True to fail, and false to report a cancel, after the result has been written.
inline constexpr FourCC kGiveUpKey = "Quit"_fcc;

/// Packs assets by joining them into the file "package". As a destination it does nothing and names no results.
inline constexpr CLSID CLSID_SamplePackager = "6E0B7C15-93D2-4B58-A1F6-2C8D5E7A9034"_guid;
