#include "cataloging/modules/native_module.h"

#include "base/product/product_info.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference_part.h"
#include "cataloging/modules/native_modules.h"
#include "java/peers.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"
#include "services/pack/orvid_package.h"

namespace {

using Module = CNativeModule;
using Bytes = std::vector<uint8_t>;

// ---- Dialogs. Without a user interface they count as cancelled.

/// Hands out null unless the user has changed something.
template <class ShowDialog>
bool editSettings(COrvidPackage* settings, COrvidPackage** result, const ShowDialog& show) {
  CInterfacePtr<IPack> pack;
  CInterfacePtr<IPack> changed;
  if (!updGetProductHasUI()) return true;
  if (!settings->getData(pack.out()) || !show(pack, changed.out())) return false;
  if (!changed) return true;
  const auto package = makeObject<COrvidPackage>();
  return package->initializeFromPack(changed) && SUCCEEDED(package.handOut(result));
}

bool showPreferences(Module& module, COrvidPackage* settings, COrvidPackage** result) {
  return editSettings(settings, result,
                      [&](IPack* pack, IPack** changed) { return module.showSetupDialog(pack, changed); });
}

bool showFormatPreferences(Module& module, COrvidPackage* settings, int32_t format, COrvidPackage** result) {
  return editSettings(settings, result, [&](IPack* pack, IPack** changed) {
    return module.showFormatPreferencesDialog(pack, format, changed);
  });
}

bool hasFormatPreferences(Module& module, COrvidPackage* settings, int32_t format, bool* result) {
  CInterfacePtr<IPack> pack;
  if (!settings->getData(pack.out())) return false;
  *result = module.hasFormatPreferencesDialog(pack, format);
  return true;
}

/// An asset action works on the records that the user looks at.
bool showParameters(Module& module, IPack* parameters, IPack** edited) {
  const auto collection = module.supportsType(ModuleKind::kAssetAction) ? frontCollection() : nullptr;
  CInterfacePtr<IPack> result;
  if (module.showParametersDialog(parameters, collection, result.out())) *edited = result.detach();
  return true;
}

bool browse(Module& module, bool withoutFiles, bool withoutFolders, const CXString& title, const CXString& prompt,
            CAsset** asset) {
  return !updGetProductHasUI() || module.browseForAsset(withoutFiles, withoutFolders, title, prompt, asset);
}

// ---- References to assets

bool createReference(Module& module, CAsset* asset, Bytes* data) {
  CInterfacePtr<IDataStream> stream;
  if (!module.createAssetReferenceData(asset, stream.out())) return false;
  auto bytes = streams::readAll(stream);
  if (bytes) *data = std::move(*bytes);
  return bytes.has_value();
}

bool resolveReference(Module& module, ByteSpan data, bool transfer, jni::Optional<CAsset> container, CAsset** asset) {
  const auto stream = newMemoryStream(data);
  return stream && module.resolveAssetReferenceData(stream, transfer, container.object, asset);
}

/// Whether it names a place that a catalog can have to itself, and with a catalog, whether that one may.
bool isExclusive(Module& module, CAssetReferencePart* reference, const CXString* catalog, bool* result) {
  CInterfacePtr<IDataStream> stream;
  bool exclusive = false;
  bool valid = false;
  if (!reference->getAsDataStream(stream.out()) ||
      !module.validateExclusiveAssetReference(catalog ? *catalog : CXString(), stream, &exclusive, &valid)) {
    return false;
  }
  *result = exclusive && (valid || !catalog);
  return true;
}

using Class = java::NativeModule;
constexpr JavaMethod kModuleNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getPictaraSession, native<&Module::getPictaraSession>()},
    {Class::getGUID, native([](Module& module) { return module.getNativeModuleUID(); })},
    {Class::getName, native<&Module::getName>()},
    {Class::supportsType, native<&Module::supportsType>()},

    {Class::showAboutDialog, mainNative([](Module& module) { module.showAboutDialog(); })},
    {Class::hasPreferencesDialog, native<&Module::hasSetup>()},
    {Class::showPreferencesDialog, mainNative<showPreferences>()},
    {Class::hasFormatPreferencesDialog, native<hasFormatPreferences>()},
    {Class::showFormatPreferencesDialog, mainNative<showFormatPreferences>()},
    {Class::hasParametersDialog, native<&Module::hasParametersDialog>()},
    {Class::showParametersDialog, mainNative<showParameters>()},
    {Class::canBrowseForAsset, native<&Module::canBrowseForAsset>()},
    {Class::browseForAsset,
     native([](Module& module, bool withoutFiles, bool withoutFolders, const CXString& title, CAsset** asset) {
       return browse(module, withoutFiles, withoutFolders, title, {}, asset);
     })},
    {Class::browseForAsset2, native<browse>()},

    {Class::createAssetReferenceData, native<createReference>()},
    {Class::resolveAssetReferenceData, native<resolveReference>()},
    {Class::isValidExclusiveAssetReference1, native([](Module& module, CAssetReferencePart* reference, bool* result) {
       return isExclusive(module, reference, nullptr, result);
     })},
    {Class::isValidExclusiveAssetReferenceForCatalog1,
     native([](Module& module, CAssetReferencePart* reference, const CXString& catalog, bool* result) {
       return isExclusive(module, reference, &catalog, result);
     })},
    {Class::isMetadataAsset, native<&Module::isMetadataAsset>()},
    {Class::getMetadataAsset, native<&Module::getMetadataAsset>()},
    {Class::getStreamingServerURL1, native<&Module::getStreamingServerURL>()},
};

template <class Key>
bool getModule(CNativeModules& modules, const Key& key, Module** module) {
  return modules.getNativeModule(key, module);
}

using List = java::NativeModules;
constexpr JavaMethod kListNatives[] = {
    {List::finalizeNative, finalizeNative},
    {List::getPictaraSession, native<getInheritedSession<CNativeModules>>()},
    {List::countNativeModules, native<&CNativeModules::countNativeModules>()},
    {List::getNativeModule, native<getModule<int32_t>>()},
    {List::getNativeModuleByID, native<getModule<GUID>>()},
};

}  // namespace

CJNIClassRegistration java::NativeModule::registration = javaClass<java::NativeModule, kModuleNatives>();
CJNIClassRegistration java::NativeModules::registration = javaClass<java::NativeModules, kListNatives>();
