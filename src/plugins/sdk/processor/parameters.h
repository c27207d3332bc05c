// The parameters of a processor or an action: a pack that the host keeps and hands back.
#pragma once

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "ui/dialogs/modal_dialog.h"

/// Many processors keep all that they need in one text.
inline constexpr FourCC kParameterTextKey = "Parm"_fcc;

/// A name between the double quotes of such a text. Those in the name itself are dropped, since they would end it.
CXString quotedName(const CXString& name);

/// A copy to change; a new record where there is no source. Null on failure.
CInterfacePtr<IPack> copyOfParameters(IPackSDK* source);
HRESULT replaceParameters(IPackSDK* target, IPack* content);

/// Answers EditParameters. `Dialog` is made from the arguments and a pointer to the pack that it edits, and runs on the
/// main thread. A cancel leaves `result` alone.
template <class Dialog, class... Arguments>
HRESULT editParameters(IPackSDK* source, IPackSDK* result, Arguments&... arguments) {
  const auto edited = copyOfParameters(source);
  if (!edited || !result) return E_FAIL;
  IPack* const pack = edited;
  if (runModally<Dialog>(arguments..., pack) != kDialogOK) return fail(Error::kUserCancel);
  return replaceParameters(result, edited);
}
