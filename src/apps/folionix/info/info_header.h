// The two column titles of an information view. The second takes the room that the first leaves. Main thread only.
#pragma once

#include "ui/list/list_header.h"

class CInfoHeader final : public CUI_WindowListHeader {
 public:
  CInfoHeader(ZT_View* superview, const ZT_S_PaneInfo& info, int32_t labelWidth);

  /// Never so narrow that the names, or the divider, would be lost.
  int32_t GetLabelWidth() const;
  void FitValueColumn();

  void OnSetSize(const ZT_Size& size) override;
};
