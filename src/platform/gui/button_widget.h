// A push button, check box or radio button. It never changes its state by itself: it shows the one it is given. Main
// thread only.
#pragma once

#include <functional>
#include <string_view>

#include "platform/gui/widget.h"

namespace gui {

enum class ButtonKind { kPush, kCheckBox, kRadio };

class ButtonWidget final : public Widget {
 public:
  ButtonWidget(Widget* parent, ButtonKind kind, std::u16string_view title);

  /// "&" underlines the access key, but acting on that is left to the caller.
  void setTitle(std::u16string_view title);
  /// 0 is off, 1 on and 2 mixed.
  void setState(int32_t state);
  void setDefault(bool isDefault);
  /// The room that the style needs for the title.
  Size naturalSize() const;
  void onClicked(std::function<void()> callback);
};

}  // namespace gui
