// The keys of the records in which windows and their panels are saved.
#pragma once

#include "platform/com/four_cc.h"

namespace layout {

// Of every panel. A window has the width and the height too.
inline constexpr FourCC kID = "Guid"_fcc;
inline constexpr FourCC kTitle = "Titl"_fcc;
inline constexpr FourCC kClass = "Clss"_fcc;
inline constexpr FourCC kWidth = "Wide"_fcc;
inline constexpr FourCC kHeight = "High"_fcc;
inline constexpr FourCC kBoundLeft = "BndL"_fcc;
inline constexpr FourCC kBoundTop = "BndT"_fcc;
inline constexpr FourCC kBoundRight = "BndR"_fcc;
inline constexpr FourCC kBoundBottom = "BndB"_fcc;
inline constexpr FourCC kCollapsed = "Cpsd"_fcc;
inline constexpr FourCC kCollapsedHeight = "CpHe"_fcc;
inline constexpr FourCC kExpandedHeight = "OrHe"_fcc;

// Of a split view.
inline constexpr FourCC kVertical = "Vert"_fcc;
inline constexpr FourCC kSubViews = "SubV"_fcc;

// Of a window.
inline constexpr FourCC kLeft = "Left"_fcc;
inline constexpr FourCC kTop = "Topf"_fcc;
inline constexpr FourCC kVersion = "Vers"_fcc;
inline constexpr FourCC kState = "Stat"_fcc;
inline constexpr FourCC kContent = "Cont"_fcc;

// The two kinds of panel that CLayoutInfo looks for, and the keys of the second.
inline constexpr FourCC kCategoryViewClass = "CTVC"_fcc;
inline constexpr FourCC kRecordViewClass = "MRVC"_fcc;
inline constexpr FourCC kView = "VIEW"_fcc;
inline constexpr FourCC kViewSetting = "VIES"_fcc;

}  // namespace layout
