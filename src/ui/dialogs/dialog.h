// A dialog that is built and laid out from a module's "<name>.xml" (see docs/resources.md). A subclass fills its items
// in InitDialog, reacts in ListenForMessage and reads them in ExitDialog. Items are named by their numbers; an unknown
// number is ignored. The dialog owns its window, and the window its controls. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "framework/core/idler.h"
#include "framework/dialogs/dialog.h"
#include "ui/dialogs/dialog_item.h"

class ZT_RadioButtonGroup;
struct IComponentsFactory;

/// The default button and the cancel button of every dialog, and what DoModalDialog answers.
inline constexpr int32_t kDialogOK = 1;
inline constexpr int32_t kDialogCancel = 2;
inline constexpr int32_t kDialogNotRun = -1;

enum DialogCheckValue : int16_t { kCheckOff = 0, kCheckOn = 1, kCheckMixed = 2 };

class CUI_Dialog : public ZT_Dialog, public ZT_M_Idler {
 public:
  /// Builds nothing: the subclass calls CreateDialogUI.
  explicit CUI_Dialog(ZT_M_Commander* commander = nullptr);
  /// Builds at once. `module` is usually `&GetModuleRsrcFile()->module`; null stands for the base library. Without an
  /// owner, `useMainWindow` puts the dialog over the main window.
  CUI_Dialog(ZT_M_Commander* commander, const CXString& name, const osFileSpec* module,
             IComponentsFactory* factory = nullptr, ZT_Window* owner = nullptr, bool useMainWindow = true,
             bool resizable = false);
  ~CUI_Dialog() override;

  /// Makes the hidden window and its controls. A missing or damaged description gives an error that names it.
  bool CreateDialogUI(const CXString& name, const osFileSpec* module, IComponentsFactory* factory = nullptr,
                      ZT_Window* owner = nullptr, bool useMainWindow = true);
  bool IsBuilt() const { return itemsCreated_; }

  /// Answers the item that ended the dialog; closing the window counts as kDialogCancel. kDialogNotRun when the dialog
  /// was not built, InitDialog refused, or there is nobody to answer. A dialog may be run again.
  int32_t DoModalDialog();
  /// Ends DoModalDialog with that result. Items 1 and 2 do so by themselves, if ListenForMessage gets their messages.
  void EndDialog(int32_t result);

  // ---- For subclasses
  /// The window is built but not yet shown. False refuses to run.
  virtual bool InitDialog() { return true; }
  virtual void ExitDialog(bool /*ok*/) {}
  /// Before every step of the modal loop, so it must be cheap.
  virtual void EnableButtons() {}
  void DoDialog(ZT_Message& message) override;
  void DlgActivate() override { OfferButtons(); }
  void RedrawAllUserDrawnTextItems() override;
  ZT_E_KEY_NOTICE OnAltKeyPressed(uint16_t key) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;

  // ---- Items
  bool GetItemByID(int32_t id, tDialogItemRec** item, int32_t* index = nullptr);
  bool GetItemPaneByID(int32_t id, ZT_Pane** pane);
  /// The item's control, or null when it has none of that class.
  template <class Pane = ZT_Pane>
  Pane* GetItemPane(int32_t id) {
    const tDialogItemRec* item = description_.find(id);
    return item ? dynamic_cast<Pane*>(item->pane) : nullptr;
  }
  const DialogDescription& GetDescription() const { return description_; }

  void EnableItem(int32_t id, bool enable);
  void ShowHideItem(int32_t id, bool show);
  /// A DialogCheckValue, of a check box or a group box; kCheckMixed for anything else.
  int16_t GetCheckValue(int32_t id);
  void SetCheckValue(int32_t id, int16_t value);
  int32_t GetRadioValue(int32_t id);
  void SetRadioValue(int32_t id, int32_t value);
  /// Of a button, static text, edit field or pop-up menu. Other items answer the text of their description.
  bool GetItemText(int32_t id, CXString& text);
  CXString GetItemText(int32_t id);
  void SetItemText(int32_t id, const CXString& text);
  void SetDefaultButton(int32_t id);
  void SetCancelButton(int32_t id);
  /// Gives the item the keyboard once the dialog is shown. Otherwise the first field or list has it.
  void FocusItem(int32_t id);

  /// Measures the item's text and counts its lines: h is the width, v the height of a line.
  static ZT_Point GetDialogStringMetrics(tDialogItemRec* item);
  /// False in a program without a user interface, and where windows would reach no screen.
  static bool CanAskUser();

  // ---- Placing
  void SetAlwaysOnTop();
  void SavePosition(const CXString& name);
  void RestorePosition(const CXString& name);

 protected:
  /// Gives each item the letter that its text marks with "&", unless an earlier item has it. Call it again after
  /// changing the texts of buttons.
  void FindAccelerators();
  /// Shows any text as it stands in a static item, which grows with the window until the text fits.
  void SetMessageText(int32_t id, const CXString& text);
  /// Whether with that result the user stays where the dialog came from.
  virtual bool IsCancelled(int32_t result) const { return result == kDialogCancel; }
  /// Periodic work while the dialog runs.
  void OnIdleSelf(ZT_Event&) override {}

  /// To be set before CreateDialogUI.
  bool resizable_ = false;
  /// The module whose numbered pictures the picture buttons show. When empty: the dialog's, then the base library.
  osFileSpec pictureModule_;

 private:
  class RunningScope;

  bool CreateTheDialog(ZT_Window* owner);
  bool Describe(const CXString& name, const osFileSpec& module);
  void RunSteps();
  void OfferButtons();
  ZT_M_Commander* FirstTarget();

  ZT_M_Commander* commander_;
  DialogDescription description_;
  std::vector<std::unique_ptr<ZT_RadioButtonGroup>> radioGroups_;
  int32_t defaultItem_ = kDialogOK;
  int32_t cancelItem_ = kDialogCancel;
  bool itemsCreated_ = false;
  bool done_ = false;
  int32_t result_ = kDialogNotRun;
};
