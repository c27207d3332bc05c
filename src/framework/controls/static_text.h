// A pane that shows a word-wrapped text, in which "&" marks an access key. Main thread only.
#pragma once

#include "framework/panes/pane.h"

class ZT_StaticText : public ZT_Pane {
 public:
  ZT_StaticText(ZT_View* superview, const ZT_S_PaneInfo& info, CXString text);

  CXString GetText() const { return text_; }
  void SetText(const CXString& text);

  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetBestSize() override;
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {2, 2}; }

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void EnableSelf() override;
  void DisableSelf() override;
  /// Tells screen readers the text.
  virtual void Speak();

 private:
  CXString text_;
};
