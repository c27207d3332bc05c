// Answers the add-in of the presentation program, which puts the selected assets of the front window on slides.
#pragma once

#include "base/text/cxstring.h"

class CCollectionWindow;

namespace shell {

inline constexpr char kSlideAddInClass[] = "com.orvid.pictara.plx.PowerPointPLX.PowerPointPLX";

/// The commands are "ctSR" for the number of assets; "gAsI " and an index from 0 for the kind and the size of one in
/// points; and "gAsF " with an index for its file. An index counts those that were selected at the last "ctSR",
/// whatever the user does while they are put on slides. `front` may be null. Empty when there is nothing to tell. Main
/// thread only.
CXString answerSlideAddIn(const CCollectionWindow* front, const CXString& command);

}  // namespace shell
