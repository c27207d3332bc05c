// The about box of every plug-in: its name, the version, and what it is for.
#pragma once

#include "plugins/sdk/module/plug_in_dialog.h"

class CAboutDlg final : public PlugInDialog {
 public:
  CAboutDlg(const CXString& name, const CXString& description)
      : PlugInDialog(u"DlgAboutPlugIn"), name_(name), description_(description) {}

  bool InitDialog() override;

 private:
  const CXString name_;
  const CXString description_;
};
