// Asks for the parameters of a conversion.
#pragma once

#include <map>

#include "plugins/processors/pixel/size_form.h"
#include "plugins/sdk/module/plug_in_dialog.h"

/// What the dialog edits, and what it knows about the pictures.
struct ParameterRequest {
  CParameters parameters;
  CViewSettings view;
  /// The sizes of the parameters are to be shown as they are, and not those of the picture.
  bool isEditing = false;
  KnownPicture picture{};
  /// "JPEG", "NoFormat" and "NoCMYK", separated by blanks, limit the choice.
  CXString limits{};
};

class CPixParamsDlg final : public PlugInDialog {
 public:
  /// Changes the request when the user presses OK.
  explicit CPixParamsDlg(ParameterRequest& request);

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void EnableButtons() override;
  void ExitDialog(bool ok) override;

 private:
  void applyLimits();
  void showChoices();
  void showNumbers(int32_t exceptField = 0);
  void readTypedNumber();
  void takeNumber(int32_t field, double value);
  void takeUnits();
  void enableSizes();
  void enableForFormat();
  void chooseAllowedSpace();

  int32_t popup(int32_t item);
  void setPopup(int32_t item, int32_t value);
  bool isChecked(int32_t item) { return GetCheckValue(item) == kCheckOn; }

  ParameterRequest& request_;
  CParameters parameters_;
  SizeForm sizes_;
  bool isFormatLocked_ = false;
  bool isBoxImplied_ = false;          ///< The dialog has chosen the box, and not the user.
  bool isUpdating_ = false;            ///< The dialog changes its own items.
  std::map<int32_t, CXString> shown_;  ///< The text of each number field, so that typing can be told apart.
};
