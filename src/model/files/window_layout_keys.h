// The pack that describes a collection window: a tree of split views with the category and record views as leaves.
#pragma once

#include "platform/com/four_cc.h"

namespace window_layout {

// The window
inline constexpr FourCC kLeft = "Left"_fcc;
inline constexpr FourCC kTop = "Topf"_fcc;
inline constexpr FourCC kState = "Stat"_fcc;
inline constexpr FourCC kWindowDivider = "DVIW"_fcc;
inline constexpr FourCC kContent = "Cont"_fcc;

// The window and every view
inline constexpr FourCC kWidth = "Wide"_fcc;
inline constexpr FourCC kHeight = "High"_fcc;

// Every view
inline constexpr FourCC kClass = "Clss"_fcc;
inline constexpr FourCC kBoundLeft = "BndL"_fcc;
inline constexpr FourCC kBoundTop = "BndT"_fcc;
inline constexpr FourCC kBoundRight = "BndR"_fcc;
inline constexpr FourCC kBoundBottom = "BndB"_fcc;

inline constexpr FourCC kSplitViewClass = "Splt"_fcc;
inline constexpr FourCC kVertical = "Vert"_fcc;
inline constexpr FourCC kSubViews = "SubV"_fcc;

inline constexpr FourCC kCategoryViewClass = "CTVC"_fcc;
inline constexpr FourCC kSelectedMaster = "SLMN"_fcc;

inline constexpr FourCC kRecordViewClass = "MRVC"_fcc;
inline constexpr FourCC kViewSet = "VWST"_fcc;
inline constexpr FourCC kView = "VIEW"_fcc;
inline constexpr FourCC kViewDivider = "DVIV"_fcc;
inline constexpr FourCC kColumnWidths = "CILW"_fcc;
inline constexpr FourCC kSortField = "SFLD"_fcc;
inline constexpr FourCC kSortDirection = "SDIR"_fcc;

}  // namespace window_layout
