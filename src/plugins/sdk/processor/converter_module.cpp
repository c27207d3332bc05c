/*
 * Settles which text of parameters a request of the host means and passes it to the subclass,
 * which converts, names the target or shows its dialog. Three cases stay apart on the way: no
 * value for a pack that cannot be read or a cancelled dialog, an empty text where no parameters
 * are given, and a filled one. What an empty text leads to depends on the entry point: the
 * defaults or a question to the user.
 */
#include "plugins/sdk/processor/converter_module.h"

#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/store/asset_helpers.h"

std::optional<CXString> parameterText(IPackSDK* parameters) {
  const auto pack = queryInterface<IPack>(parameters);
  if (!pack) return std::nullopt;
  return packs::has(pack, kParameterTextKey) ? packs::get<CXString>(pack, kParameterTextKey) : CXString();
}

HRESULT CConverterModule::GetProcessorFlags(uint32_t* flags) {
  *flags = kNeedsAsset;
  return S_OK;
}

HRESULT CConverterModule::GetDialogFlags(uint32_t* flags) {
  *flags = ProductHasUI();
  return S_OK;
}

std::optional<CXString> CConverterModule::ask(const CXString& current) {
  auto chosen = askParameters(current);
  if (!chosen) fail(Error::kUserCancel);
  return chosen;
}

HRESULT CConverterModule::Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters,
                                  IAssetAccess* destination, bool interactive, bool* created, IAssetAccess** result) {
  auto text = parameterText(parameters);
  // Only a pack that cannot be read leads to the dialog. A readable one without the key gives an
  // empty text, which becomes the defaults below without a question.
  if (!text && interactive) text = ask(defaultParameters());
  if (!text) return fail(Error::kBadArgument);
  *created = true;
  return convert({asset, record, text->isEmpty() ? defaultParameters() : *text, destination}, created, result);
}

HRESULT CConverterModule::EditParameters(IPackSDK* source, IPackSDK* result) {
  // No source counts as an empty text, so the dialog opens with the defaults; an unreadable source
  // ends the call before any dialog.
  const auto current = source ? parameterText(source) : CXString();
  if (!current || !result) return E_FAIL;
  const auto chosen = ask(current->isEmpty() ? defaultParameters() : *current);
  const auto edited = chosen ? copyOfParameters(source) : nullptr;
  // The text goes into a copy of the source, so the other entries of the pack survive, and
  // `result` is written only after that has worked.
  return edited && packs::put(edited, kParameterTextKey, *chosen) ? replaceParameters(result, edited) : E_FAIL;
}

HRESULT CConverterModule::ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                                      IAssetAccess* destination, IAssetAccess** result) {
  // Unlike in `Process`, an empty text is not replaced by the defaults: the dialog starts from the
  // user's last choice.
  const auto text = parameters.isEmpty() ? ask({}) : parameters;
  bool created = true;
  return text ? convert({source, record, *text, destination}, &created, result) : E_FAIL;
}

HRESULT CConverterModule::AskConvertParameters(CXString* parameters) {
  const auto chosen = ask({});
  if (!chosen) return E_FAIL;
  *parameters = *chosen;
  return S_OK;
}

HRESULT CConverterModule::GetTargetInfo(IAssetAccess* source, const CXString& parameters, CXString* name,
                                        CXString* extension, CXString* macType, CXString* macCreator) {
  const CXString sourceName = copyNameOf(source);
  if (sourceName.isEmpty()) return E_FAIL;
  return GetTargetInfoForName(sourceName, parameters, name, extension, macType, macCreator);
}

HRESULT CConverterModule::GetTargetInfoForName(const CXString& sourceName, const CXString& parameters, CXString* name,
                                               CXString* extension, CXString* macType, CXString* macCreator) {
  // The results are written only once there is a target, so a failure leaves the caller's strings
  // as they were.
  const auto target = targetFor(sourceName, parameters);
  if (!target) return E_FAIL;
  *name = target->name;
  *extension = target->extension;
  *macType = target->macType;
  *macCreator = target->macCreator;
  return S_OK;
}
