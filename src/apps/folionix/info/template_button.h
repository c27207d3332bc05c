// The button that offers the user's metadata templates, and fills the rows of an information view with the chosen one.
// The contents must outlive its use. Main thread only.
#pragma once

#include "ui/buttons/image_button.h"

class CInfoContents;
class CPictaraSession;

class CTemplateButton final : public CUI_ImageButton {
 public:
  CTemplateButton(ZT_View* superview, CInfoContents& contents);

  /// Whether there is anything to choose: a template, or the page on which the user makes one.
  static bool HasChoice(CPictaraSession* session);

 private:
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;

  CInfoContents& contents_;
};
