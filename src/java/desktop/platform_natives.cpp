#include "base/containers/sparse_array.h"
#include "base/java/java_arrays.h"
#include "base/product/product_info.h"
#include "cataloging/assets/audio_field.h"
#include "framework/graphics/font.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "java/peers.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/query/quick_search.h"
#include "operations/server_files/file_chooser_dialog.h"
#include "platform/gui/font_families.h"
#include "platform/gui/screen.h"
#include "platform/media/backend.h"
#include "platform/media/color_matching.h"
#include "services/pack/orvid_package.h"
#include "ui/helpers/fonts.h"

namespace {

// ---- Fonts, colours, movies

/// In alphabetical order, without those that differ from another only in case.
std::vector<CXString> sorted(std::vector<std::u16string> names) {
  const LessIgnoringCase less;
  const auto same = [&less](const auto& a, const auto& b) { return !less(a, b) && !less(b, a); };
  std::ranges::stable_sort(names, less);
  const auto surplus = std::ranges::unique(names, same);
  return {names.begin(), surplus.begin()};
}

ZT_Font systemFont() {
  ZT_Font font;
  Init_SmallSystem_ZT_Font(&font);
  return font;
}

// ---- Dialogs. Without a user interface they count as cancelled.

namespace sound_key {
constexpr FourCC kCompression = "Comp"_fcc;
constexpr FourCC kSampleRate = "SplR"_fcc;
constexpr FourCC kSampleSize = "SplS"_fcc;
constexpr FourCC kChannels = "ChCt"_fcc;
}  // namespace sound_key

bool readSoundSettings(const COrvidPackage& pack, SoundSettings* settings) {
  const auto read = [&pack](FourCC key, auto* value) {
    int32_t number = 0;
    if (!pack.hasItem(key)) return true;
    if (!pack.getInt32(key, &number)) return false;
    *value = static_cast<std::remove_pointer_t<decltype(value)>>(number);
    return true;
  };
  auto sampleSize = static_cast<int16_t>(settings->sampleSize);
  auto channels = static_cast<int16_t>(settings->channels);
  if (!read(sound_key::kCompression, &settings->compression) || !read(sound_key::kSampleRate, &settings->sampleRate) ||
      !read(sound_key::kSampleSize, &sampleSize) || !read(sound_key::kChannels, &channels)) {
    return false;
  }
  settings->sampleSize = sampleSize;
  settings->channels = channels;
  return true;
}

bool editSoundSettings(COrvidPackage* pack, COrvidPackage** edited) {
  constexpr SoundSettings kDefaults{
      .compression = "Qclp"_fcc, .sampleRate = 0x2B7745D1, .sampleSize = 16, .channels = 1};
  SoundSettings settings = kDefaults;
  if (!readSoundSettings(*pack, &settings)) return fail(Error::kBadArgument);
  if (!updGetProductHasUI() || !CAudioField::showSetupDialog(&settings)) return true;
  const auto result = makeObject<COrvidPackage>();
  const bool copied = pack->view() ? result->initializeFromData(pack->view().bytes()) : result->initializeAsRecord();
  return copied && result->putInt32(sound_key::kCompression, static_cast<int32_t>(settings.compression)) &&
         result->putInt32(sound_key::kSampleRate, static_cast<int32_t>(settings.sampleRate)) &&
         result->putInt32(sound_key::kSampleSize, settings.sampleSize) &&
         result->putInt32(sound_key::kChannels, settings.channels) && SUCCEEDED(result.handOut(edited));
}

bool chooseRemoteFile(const CXString& title, int32_t kinds, const CXString& start, const CXString& server,
                      const CXString& user, const CXString& password, std::optional<CXString>* path) {
  CInterfacePtr<IRemoteFileManager> files;
  if (!updGetProductHasUI()) return true;
  if (!CFileChooserDialog::getRemoteFileManager(server, user, password, files.out())) return false;
  return callNativeInMainThread([&] {
    CXString chosen;
    if (CFileChooserDialog::dlgChooseFile(nullptr, files, title, kinds, start, &chosen) && !chosen.isEmpty()) {
      *path = chosen;
    }
    return true;
  });
}

// ---- Quick searches

/// `convert` gets the records that are searched.
template <class Convert>
bool convertSearch(CMultiCatalogCollection* collection, const Convert& convert) {
  CInterfacePtr<IAssetTagSuperCollection> records;
  return collection->getAssetTagSuperCollection(records.out()) && (convert(records.get()) || fail(Error::kBadArgument));
}

bool convertSearchOfUser(const CXString& typed, CPictaraSession* session, CMultiCatalogCollection* collection,
                         CXString* query) {
  return convertSearch(collection, [&](auto* records) { return quConvertQuickSearch(typed, session, records, query); });
}

bool convertSearchInFields(const CXString& typed, const std::vector<GUID>& fields, CMultiCatalogCollection* collection,
                           CXString* query) {
  return convertSearch(collection,
                       [&](auto* records) { return quConvertQuickSearchForFieldList(typed, fields, records, query); });
}

using Class = java::PlatformUtils;
constexpr JavaMethod kNatives[] = {
    {Class::getFontFamilyNames, mainNative([] { return sorted(gui::fontFamilies()); })},
    {Class::getDefaultSystemFontName, mainNative([] { return systemFont().GetName(); })},
    {Class::getDefaultSystemFontSize, mainNative([] { return int32_t{systemFont().GetPointSize()}; })},
    {Class::getVerticalScreenResolution, mainNative<gui::verticalDotsPerInch>()},
    {Class::supportsColorMatching, native([](bool* supported) { return *supported = true; })},
    {Class::getPrinterProfileNames, native([] { return sorted(media::printerProfiles()); })},
    {Class::isQuickTimeAvailable, native([](bool* available) {
       *available = media::loadBackend() != nullptr;
       return true;
     })},
    {Class::showAudioSettingsDialog, mainNative<editSoundSettings>()},
    {Class::showRemoteFileDialogN, native<chooseRemoteFile>()},
    {Class::convertQuickSearchToComplexQuery1, native<convertSearchOfUser>()},
    {Class::convertQuickSearchToComplexQuery2, native<convertSearchInFields>()},
    // Every path is a POSIX path here, so there is none to convert.
    {Class::getPOSIXPath1, native([](const CXString&) { return std::optional<CXString>(); })},
};

}  // namespace

CJNIClassRegistration java::PlatformUtils::registration = javaClass<java::PlatformUtils, kNatives>();
