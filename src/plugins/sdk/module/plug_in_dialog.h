// The base of a plug-in's dialogs, whose descriptions lie among its own resources. Main thread only, so plug-ins run
// them through `callInMainThread` or a `CThreadAction`.
#pragma once

#include "framework/text/text_field.h"
#include "plugins/sdk/module/plug_in.h"
#include "ui/dialogs/dialog.h"

class PlugInDialog : public CUI_Dialog {
 public:
  /// A trailing ".xml" makes no difference. When the dialog cannot be built, DoModalDialog answers kDialogNotRun.
  explicit PlugInDialog(const CXString& name) {
    const CXString suffix = u".xml";
    const bool hasSuffix = name.endsWith(suffix, kCompareIgnoreCase);
    CreateDialogUI(hasSuffix ? name.substring(0, name.length() - suffix.length()) : name,
                   &plug_in::resources()->module);
  }

 protected:
  /// What is typed next replaces the field's text.
  void selectAndFocus(int32_t field) {
    if (auto* pane = GetItemPane<ZT_TextField_SingleLine>(field)) pane->SelectAll();
    FocusItem(field);
  }
};
