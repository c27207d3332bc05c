/*
 * Asks for the parameters in a modal dialog, finds the name that a target would be named after,
 * and reports the flags of the processor.
 */
#include "plugins/stores/video/processor/video_processor.h"

#include "interfaces/assets/asset_access.h"
#include "plugins/stores/video/processor/parameters_dialog.h"
#include "ui/dialogs/modal_dialog.h"

CVideoAssetProcessor::CVideoAssetProcessor() : ComDerived(FieldTable(), FieldTable(), PlugInTexts{105, 107}) {}

HRESULT CVideoAssetProcessor::AskConvertParameters(CXString* parameters) {
  // The dialog starts empty and works on a local text, so the caller's parameters change only
  // after OK.
  CXString text;
  if (runModally<CVideoAssetProcessorParamsDlg>(text) != kDialogOK) return E_FAIL;
  *parameters = text;
  return S_OK;
}

HRESULT CVideoAssetProcessor::GetTargetInfo(IAssetAccess* source, const CXString& parameters, CXString* name,
                                            CXString* extension, CXString* macType, CXString* macCreator) {
  CXString sourceName;
  // A source with IAssetAccess2 gives its copy name, others their plain name.
  // GetTargetInfoForName() returns E_NOTIMPL, so the call fails even when a name was found.
  const auto named = queryInterface<IAssetAccess2>(source);
  const HRESULT result = named ? named->GetCopyName(&sourceName) : source->GetName(&sourceName);
  return FAILED(result) ? result : GetTargetInfoForName(sourceName, parameters, name, extension, macType, macCreator);
}

HRESULT CVideoAssetProcessor::GetDialogFlags(uint32_t* flags) {
  *flags = ProductHasUI() ? 1 : 0;
  return S_OK;
}

HRESULT CVideoAssetProcessor::GetProcessorFlags(uint32_t* flags) {
  *flags = kNeedsAsset;
  return S_OK;
}
