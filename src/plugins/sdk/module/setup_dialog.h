// The one way in which a plug-in's options are edited.
#pragma once

#include "plugins/sdk/module/option_table.h"
#include "plugins/sdk/module/plug_in_dialog.h"
#include "ui/dialogs/modal_dialog.h"

/// Shows `Dialog`, which is made from a reference to the values and edits them, and saves what it has changed. Any
/// thread may call. This is the answer of Setup and of FormatSetup; E_NOTIMPL where there is nobody to ask.
template <class Dialog, class Values, class... T>
HRESULT editOptions(const OptionTable<Values, T...>& table, IOptions* options, bool* changed) {
  *changed = false;
  const Values before = table.load(options);
  Values edited = before;
  const int32_t item = runModally<Dialog>(edited);
  if (item == kDialogNotRun) return E_NOTIMPL;
  if (item != kDialogOK || table.areEqual(before, edited)) return S_OK;
  *changed = table.save(options, edited);
  return toResult(*changed);
}
