// The colours of the desktop's theme. Any thread may ask; while no user interface runs, the
// answers are those of the standard light theme.
#pragma once

#include "platform/gui/types.h"

namespace gui {

enum class SystemColor {
  kWindow,  ///< The background of lists and documents.
  kWindowText,
  kButtonFace,  ///< The background of dialogs and bars.
  kButtonText,
  kButtonShadow,
  kButtonHighlight,
  kButtonLight,
  kHighlight,
  kHighlightText,
  kGrayText,
  kToolTip,
  kToolTipText,
  kWorkspace,
};

Color systemColor(SystemColor role);

}  // namespace gui
