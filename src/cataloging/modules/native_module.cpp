/*
 * Wraps one plug-in and reaches its abilities by asking the module for an optional interface
 * whenever a method needs it. Depending on the method, an absent interface means "no", a failure,
 * or success with an empty answer. `initialize` must come first, as it supplies the session,
 * module and ID that the rest relies on. Dialog methods pass through `mayShowDialogs`, and
 * accesses that come back from the plug-in pass through `wrap` to become `CAsset` objects.
 */
#include "cataloging/modules/native_module.h"

#include "base/product/product_info.h"
#include "base/thread/thread_action.h"
#include "base/values/value_objects.h"
#include "cataloging/actions/action_cataloger.h"
#include "cataloging/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/assets/network_stores.h"
#include "interfaces/plugins/filter.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

namespace {

// Turns exclusions into permissions: two false arguments give `kFile | kFolder`, two true ones
// give 0.
uint32_t browseFlags(bool withoutFiles, bool withoutFolders) {
  return (withoutFiles ? 0 : access_flag::kFile) | (withoutFolders ? 0 : access_flag::kFolder);
}

}  // namespace

CNativeModule::CNativeModule() : CObjectHeap("NativeModule") {}

CNativeModule::~CNativeModule() = default;

// Accepts null for session or module and still succeeds; `mayShowDialogs` and `getName` check for
// it later.
bool CNativeModule::initialize(CPictaraSession* session, IPlugInModule* module, const CLSID& id) {
  session_ = session;
  module_ = module;
  id_ = id;
  return true;
}

// The ID stays, so `getNativeModuleUID` still answers afterwards.
void CNativeModule::reset() {
  module_.release();
  session_.release();
}

bool CNativeModule::getPictaraSession(CPictaraSession** session) const { return shareRef(session_, session); }

bool CNativeModule::getName(uint8_t language, CXString* name) const {
  return module_ && SUCCEEDED(module_->GetName(language, name));
}

// Takes one kind at a time; a combination such as 3 matches no case and gives false. A module can
// still be of several kinds.
bool CNativeModule::supportsType(ModuleKind kind) const {
  switch (kind) {
    case ModuleKind::kAssetStore:
      // A store that also converts or handles metadata is not listed as a store.
      return answers<IAssetStore>() && !answers<IAssetConvert>() && !answers<IAssetMetadata>();
    case ModuleKind::kAssetConverter:
      // Metadata support rules out a plain converter, but `IAssetConvert2` overrides that: a
      // module with all three interfaces counts as converter and as metadata module.
      return (answers<IAssetConvert>() && !answers<IAssetMetadata>()) || answers<IAssetConvert2>();
    case ModuleKind::kMetadata:
      return answers<IAssetMetadata>();
    case ModuleKind::kFilter:
      return answers<IFilter>();
    case ModuleKind::kAssetProcessor:
      return answers<IAssetProcessor>();
    case ModuleKind::kAssetPackaging:
      return answers<IAssetPackaging>();
    case ModuleKind::kAssetAction:
      return answers<IAssetAction>();
  }
  return false;
}

// Also the null check for `module_` and `session_` on which the dialog methods rely before they
// use either.
bool CNativeModule::mayShowDialogs() const { return module_ && session_ && updGetProductHasUI(); }

// Without a user interface this succeeds and shows nothing, whereas `showSetupDialog` fails.
bool CNativeModule::showAboutDialog() { return !mayShowDialogs() || SUCCEEDED(module_->ShowAbout()); }

// Compares with `S_OK` because `S_FALSE` is a success code too and would pass `SUCCEEDED`.
bool CNativeModule::hasSetup() const { return mayShowDialogs() && module_->HasSetup() == S_OK; }

bool CNativeModule::showSetupDialog(IPack* options, IPack** changed) {
  return mayShowDialogs() && session_->showModuleSetupDlg(options, id_, changed);
}

bool CNativeModule::hasParametersDialog() const {
  const auto dialog = module_.as<IParametersDialog>();
  uint32_t flags = 0;
  // A dialog whose flags are 0 counts as none.
  return mayShowDialogs() && dialog && SUCCEEDED(dialog->GetDialogFlags(&flags)) && flags != 0;
}

bool CNativeModule::showParametersDialog(IPack* parameters, CMultiCatalogCollection* collection, IPack** edited) {
  // The check also ensures that `IParametersDialog` is there for the plain call below. Edits go
  // into a new pack, and `edited` is set only after the dialog has succeeded.
  const auto result = hasParametersDialog() ? newRecordPack() : nullptr;
  if (!result) return false;
  const auto source = queryInterface<IPackSDK>(parameters);
  const auto withCataloger = module_.as<IParametersDialogCataloger>();
  if (!collection || !withCataloger) {
    return SUCCEEDED(module_.as<IParametersDialog>()->EditParameters(source, result.as<IPackSDK>())) &&
           SUCCEEDED(result.handOut(edited));
  }
  CRefPtr<CPictaraSession> session;
  CInterfacePtr<IAssetTagSuperCollection> records;
  // The result is not checked because a null session is replaced by the module's own below.
  collection->getPictaraSession(session.out());
  if (!collection->getAssetTagSuperCollection(records.out())) return false;
  const auto cataloger = CActionCataloger::createActionCataloger(session ? session : session_, records);
  return cataloger && SUCCEEDED(withCataloger->EditParametersWithCataloger(source, cataloger, result.as<IPackSDK>())) &&
         SUCCEEDED(result.handOut(edited));
}

bool CNativeModule::hasFormatPreferencesDialog(IPack* options, int32_t format) const {
  bool has = false;
  // `has` is read last, after the call has had its chance to set it.
  return mayShowDialogs() && session_->hasFileFormatSetupDlg(options, id_, format, &has) && has;
}

bool CNativeModule::showFormatPreferencesDialog(IPack* options, int32_t format, IPack** changed) {
  *changed = nullptr;
  return !mayShowDialogs() || session_->showFileFormatSetupDlg(options, id_, format, changed);
}

bool CNativeModule::canBrowseForAsset(bool withoutFiles, bool withoutFolders) const {
  const auto store = module_.as<IAssetStore>();
  return mayShowDialogs() && store && store->CanChooseAsset(browseFlags(withoutFiles, withoutFolders)) == S_OK;
}

bool CNativeModule::browseForAsset(bool withoutFiles, bool withoutFolders, const CXString& title,
                                   const CXString& prompt, CAsset** asset) {
  *asset = nullptr;
  const auto store = module_.as<IAssetStore>();
  if (!mayShowDialogs() || !store) return false;
  const uint32_t flags = browseFlags(withoutFiles, withoutFolders);
  CInterfacePtr<IAssetAccess> chosen;
  // `ran` tells of the call into the main thread and not of the dialog's outcome, as the lambda
  // returns true in any case.
  const bool ran = callInMainThread([&] {
    const auto prompting = module_.as<IAssetStore4>();
    // Stores without `IAssetStore4` show the title but never get the prompt.
    const HRESULT result = prompting ? prompting->ChooseAssetWithPrompt(flags, title, prompt, chosen.out())
                                     : store->ChooseAsset(flags, title, chosen.out());
    // A failed dialog is treated as no choice, so the method then succeeds with a null asset.
    if (FAILED(result)) chosen.release();
    return true;
  });
  return ran && (!chosen || wrap(chosen, asset));
}

// Browsing, resolving and the side file lookup end here, so their assets are set up with this
// module and its session.
bool CNativeModule::wrap(IAssetAccess* access, CAsset** asset) {
  return newInitialized(asset, this, session_, access, true);
}

bool CNativeModule::createAssetReferenceData(CAsset* asset, IDataStream** data) const {
  const auto access = asset->access();
  if (!access) return false;
  const auto store = module_.as<IAssetStore>();
  const auto stream = newMemoryStream();
  CInterfacePtr<IAssetRef> reference;
  // Stores refuse the assets of others without an error.
  if (!store || FAILED(store->CreateAssetRef(access, reference.out()))) {
    return fail(ClassesError::kDoesNotApply);
  }
  // Saving moves the stream's position, so it is set back to 0 for the receiver to read from the
  // start. `data` is handed out only when all steps have succeeded.
  return stream && SUCCEEDED(reference->SaveToPack(stream)) && SUCCEEDED(stream->setPosition(0)) &&
         SUCCEEDED(stream.handOut(data));
}

bool CNativeModule::resolveAssetReferenceData(IDataStream* data, uint32_t flags, CAsset* container, CAsset** asset) {
  const auto store = module_.as<IAssetStore>();
  CInterfacePtr<IAssetRef> reference;
  CInterfacePtr<IAssetAccess> access;
  const auto place = container ? container->access() : nullptr;
  // A container without an access fails here; otherwise the reference would be resolved as if no
  // container had been given.
  if (container && !place) return false;
  if (!store) return fail(ClassesError::kDoesNotApply);
  if (FAILED(store->NewAssetRef(data, reference.out()))) return fail(Error::kBadArgument);
  return SUCCEEDED(reference->Resolve(flags, place, access.out())) && wrap(access, asset);
}

bool CNativeModule::isMetadataAsset(CAsset* asset, bool* isSideFile) const {
  *isSideFile = false;
  const auto bridge = module_.as<IExternalMetadata>();
  const auto access = asset->access();
  // A module without `IExternalMetadata` succeeds with `isSideFile` false, but an asset without an
  // access fails even then.
  return access && (!bridge || SUCCEEDED(bridge->IsMetadataAsset(access, isSideFile)));
}

bool CNativeModule::getMetadataAsset(CAsset* asset, CAsset** sideFile) {
  *sideFile = nullptr;
  const auto bridge = module_.as<IExternalMetadata>();
  const auto access = asset->access();
  CInterfacePtr<IAssetAccess> found;
  if (!access || (bridge && FAILED(bridge->GetMetadataAsset(access, found.out())))) return false;
  return !found || wrap(found, sideFile);
}

bool CNativeModule::validateExclusiveAssetReference(const CXString& catalog, IDataStream* reference, bool* exclusive,
                                                    bool* valid) const {
  *exclusive = false;
  *valid = false;
  const auto store = module_.as<IAssetStore4>();
  // Without `IAssetStore4` nothing is checked: the call succeeds and both answers stay false.
  return !store || SUCCEEDED(store->ValidateExclusiveAssetReference(catalog, reference, exclusive, valid));
}

bool CNativeModule::getStreamingServerURL(CRecord* record, const CXString& server, int32_t port, const CXString& format,
                                          int32_t quality, CXString* url) const {
  const auto store = module_.as<IMPEGAssetStore>();
  CInterfacePtr<IAssetTag> tag;
  // Here an absent interface is a failure, as there is no URL to give.
  return store && record->getIAssetTag(tag.out()) &&
         SUCCEEDED(store->GetStreamingServerURL(tag, server, port, format, quality, url));
}
