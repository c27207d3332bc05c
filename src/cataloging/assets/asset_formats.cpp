#include "cataloging/assets/asset_formats.h"

#include "base/language/language.h"
#include "cataloging/assets/asset_error.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/record/new_object.h"
#include "model/session/pictara_session.h"

bool CAssetFormat::initialize(CPictaraSession* session, int32_t index, CAppEnv* env) {
  bind(session, env);
  return filters() && SUCCEEDED(filters()->GetFormatEntry(index, entry_.out()));
}

void CAssetFormat::reset() {
  entry_.release();
  HandlingSetObject::reset();
}

bool CAssetFormat::getExtension(CXString* extension) const {
  return checkConsistency() && SUCCEEDED(entry_->GetExtensions(extension));
}

bool CAssetFormat::getFileFormat(CXString* format) const {
  return checkConsistency() && SUCCEEDED(entry_->GetFormatName(uiuGetModuleDefaultLanguage(), format));
}

bool CAssetFormat::getName(uint8_t language, CXString* name) const {
  return checkConsistency() && SUCCEEDED(entry_->GetModuleName(language, name));
}

bool CAssetFormat::getFileType(CXString* type) const {
  return checkConsistency() && SUCCEEDED(entry_->GetMacType(type));
}

bool CAssetFormat::getFileCreator(CXString* creator) const {
  return checkConsistency() && SUCCEEDED(entry_->GetMacCreator(creator));
}

bool CAssetFormat::getFilterClassUID(CLSID* filter) const {
  return checkConsistency() && SUCCEEDED(entry_->GetModuleClassID(filter));
}

bool CAssetFormat::getFormatIndexInFilter(int32_t* index) const {
  return checkConsistency() && SUCCEEDED(entry_->GetFormatIndex(index));
}

bool CAssetFormat::getIsActive(bool* active) const { return checkConsistency() && SUCCEEDED(entry_->IsActive(active)); }

bool CAssetFormat::setIsActive(bool active) {
  return checkConsistency() && SUCCEEDED(entry_->SetActive(active)) && SUCCEEDED(filters()->SaveFormatTable());
}

bool CAssetFormat::getIsAvailable(bool* available) const {
  *available = true;
  if (const auto entry = entry_.as<IFormatEntry2>()) entry->HasFilter(available);
  return true;
}

bool CAssetFormat::hasSetup() const {
  bool available = false;
  return entry_ && getIsAvailable(&available) && available && entry_->HasSetup() == S_OK;
}

bool CAssetFormat::showSetupDialog(bool* changed) { return hasSetup() && SUCCEEDED(entry_->Setup(changed)); }

bool CAssetFormat::showAboutDialog() {
  CInterfacePtr<IPlugInModule> module;
  return checkConsistency() && SUCCEEDED(entry_->GetFilterModule(module.out())) && module &&
         SUCCEEDED(module->ShowAbout());
}

bool CAssetFormats::countAssetFormat(int32_t* count) const {
  return filters() && SUCCEEDED(filters()->GetFormatCount(count));
}

bool CAssetFormats::getAssetFormat(int32_t index, CAssetFormat** format) const {
  return newInitialized(format, session_, index, env_);
}

bool CAssetFormats::getAssetFormat(const CXString& name, CAssetFormat** format) const {
  int32_t index = 0;
  return getAssetFormatIndexFromName(name, &index) && getAssetFormat(index, format);
}

bool CAssetFormats::getAssetFormatIndexFromName(const CXString& name, int32_t* index) const {
  const size_t split = name.view().find_first_of(u":-");
  const CXString wantedExtension = name.view().substr(0, split);
  const CXString wantedName = split == std::u16string_view::npos ? u"" : name.view().substr(split + 1);
  int32_t count = 0;
  if (!countAssetFormat(&count)) return false;
  for (*index = 0; *index < count; ++*index) {
    CRefPtr<CAssetFormat> format;
    CXString extension;
    CXString displayName;
    if (!getAssetFormat(*index, format.out()) || !format->getExtension(&extension)) break;
    if (!extension.equals(wantedExtension, kCompareIgnoreCase)) continue;
    if (wantedName.isEmpty()) return true;
    if (!format->getName(uiuGetModuleDefaultLanguage(), &displayName)) break;
    if (displayName.equals(wantedName, kCompareIgnoreCase)) return true;
  }
  return fail(AssetError::kUnknownFormat, name);
}

bool CAssetFormats::moveAssetFormat(int32_t from, int32_t to) {
  return filters() && SUCCEEDED(filters()->MoveFormatEntry(from, to)) && SUCCEEDED(filters()->SaveFormatTable());
}

bool CAssetFormats::addNewAssetFormat() {
  return filters() && SUCCEEDED(filters()->SetupGenericFilter()) && SUCCEEDED(filters()->SaveFormatTable());
}

bool CAssetFormats::removeAssetFormat(int32_t index) {
  const auto table = queryInterface<IFilterMgr3>(filters());
  return table && SUCCEEDED(table->RemoveFormatEntry(index));
}
