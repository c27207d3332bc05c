/*
 * Carries out the driver's commands: each opens the catalog at the given path, does its work and
 * answers whether that has succeeded. A command that hands records to a selection helper first
 * walks through the catalog to gather their IDs; others print or change records during the walk
 * itself. Steps are joined with && and ||, so the first failure skips what follows and leaves its
 * error to the caller. Where close() is called, its answer counts towards that of the command.
 * Results go to standard output with tabs between the parts, complaints to standard error.
 */
#include "tests/driver/commands.h"

#include <png.h>

#include <cstdio>
#include <fstream>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/processing_method.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/layout_table.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/export.h"
#include "operations/exchange/field_values.h"
#include "operations/old_catalogs/old_catalog.h"
#include "operations/query/quick_search.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "operations/selection/selection_helper.h"
#include "services/databases/catalog_utilities.h"
#include "services/databases/repair_copy.h"
#include "services/sets/asset_handling_sets.h"
#include "services/utilities/utils.h"
#include "services/values/asset_collections.h"
#include "tests/driver/open_catalog.h"

using namespace record_field_uid;

namespace driver {
namespace {

// Flushes after the line, so that a program reading through a pipe gets it while the command still
// works. puts adds the line break itself.
bool announce(const std::string& line) { return std::puts(line.c_str()) >= 0 && std::fflush(stdout) == 0; }

// Handed to catalogAssets as its callback, and called directly by `add` for a path that gets no
// asset, so both kinds of outcome have the same form.
void printOutcome(assetProcessingMethod method, const CXString& path, int32_t, const CXString& message, void*) {
  // The method's value is the index into these letters, so their order has to follow that of the
  // enumeration.
  constexpr char kLetters[] = "CAUIE";
  const std::string name = path.substring(path.lastIndexOf(u'/') + 1).toUtf8();
  // The parentheses join the tab to the name first. Without them the letter and the tab would be
  // added as two numbers.
  announce(kLetters[method] + ('\t' + name));
  // Standard output has just the letter and the file's name; the full path and the reason go to
  // standard error.
  if (method == kAssetFailed) complain(path.toUtf8() + ": " + message.toUtf8());
}

// A missing value reads as empty text, so callers can compare and print without a check of their
// own.
std::string textOf(IAssetInformation* record, const GUID& field) {
  return cataloging::textOf(record, field).value_or(CXString()).toUtf8();
}

// Asks for the value's presence first, so a record without one gives an empty column and not "0".
// A failed read gives the same.
std::string numberOf(IAssetInformation* record, const GUID& field) {
  int32_t number = 0;
  return cataloging::hasValue(record, field) && SUCCEEDED(record->getLong(field, &number)) ? std::to_string(number)
                                                                                           : "";
}

/// Reports a name that is not known.
bool hasHandlingSet(const CXString& name) {
  // A failed step may leave an error pending. takeHandlingSet leaves it for the user to see, while
  // `collect` merely wants to know whether the set is there and drops it.
  CRefPtr<CPreferences> preferences;
  CRefPtr<CAssetHandlingSets> sets;
  return CPictara::peekLocalPictaraSession()->getPreferences(preferences.out()) &&
         preferences->getAssetHandlingSets(sets.out()) && sets->getSet(name, nullptr);
}

/// Of the asset handling set with that name, or else of the default one.
CAppEnv* environmentOf(const OpenCatalog& catalog, const CXString& setName = {}) {
  // Null stands for failure, and callers have to test for it before they touch the environment.
  CAppEnv* env = nullptr;
  return catalog.session()->getAppEnv(setName, catalog->peekICatalog(), nullptr, &env) ? env : nullptr;
}

// Leaves its result in the catalog itself: the records found replace the former selection, and
// printRecords then walks through them. The view exists just to give the conversion of the typed
// words a tag collection to work with.
bool quickSearch(const OpenCatalog& catalog, Arguments words) {
  CXString typed;
  // Each word brings a space along, and the last one is trimmed off later: "red" and "car" become
  // "red car " and then "red car".
  for (const std::string& word : words) typed += CXString(word) + u' ';
  const auto view = catalog.newView();
  // Resets the view on each way out, including a failed step below. Being declared before
  // `member`, it runs after that reference has been released.
  const ScopeGuard close([&] {
    if (view) view->reset();
  });
  CRefPtr<CCatalogCollection> member;
  CXString query;
  return view && catalog->newCatalogCollection({}, member.out()) && view->addCatalogCollection(member) &&
         quConvertQuickSearch(typed.trimmed(), catalog.session(), view->peekIAssetTagSuperCollection(), &query) &&
         catalog->find(query, tQueryCombine::kReplace, nullptr);
}

// Takes an opened catalog as well as merged ones, since both offer forEachRecord with a list of
// fields and a callback.
template <class Records>
bool printRecords(const Records& records) {
  return records.forEachRecord({kRecordName, kHorizontalPixels, kVerticalPixels, kFileFormat}, [](auto* record) {
    // A line has at least its three tabs and the line break, so a result above zero means that it
    // was written. These lines are not flushed one by one; that happens once the command has
    // ended.
    return std::printf("%s\t%s\t%s\t%s\n", textOf(record, kRecordName).c_str(),
                       numberOf(record, kHorizontalPixels).c_str(), numberOf(record, kVerticalPixels).c_str(),
                       textOf(record, kFileFormat).c_str()) > 0;
  });
}

/// Prints the path of each file that the converter makes.
class AnnouncingConverter final : public ComObject<IAssetConvert2> {
 public:
  explicit AnnouncingConverter(CInterfacePtr<IAssetConvert2> converter) : converter_(std::move(converter)) {}

  // Passes everything through unchanged, the result code included, so the selection helper sees
  // the same outcome as it would from the wrapped converter.
  HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                      IAssetAccess* destination, IAssetAccess** result) override {
    const HRESULT converted = converter_->ConvertInto(source, record, parameters, destination, result);
    // The result is looked at after success alone. One without a local path still gives a line, so
    // the number of lines matches that of successful conversions.
    if (SUCCEEDED(converted)) announce(localFilePath(*result).value_or(osFileSpec()).toUtf8());
    return converted;
  }

 private:
  const CInterfacePtr<IAssetConvert2> converter_;
};

// The search goes on behind the inserted text, so a replacement that contains the wanted text is
// not replaced again. `what` must not be empty: that is found at every place, and the loop would
// not end.
std::string replaceAll(std::string text, std::string_view what, std::string_view by) {
  for (size_t place = 0; (place = text.find(what, place)) != text.npos; place += by.size()) {
    text.replace(place, what.size(), by);
  }
  return text;
}

// Nothing means that reading or formatting has failed, not that the field is empty; printFields
// sorts out fields without a value beforehand.
std::optional<std::string> valueText(ITableLayout* layout, IAssetInformation* record, const GUID& field) {
  tTypedString type;
  if (FAILED(layout->getFieldType(field, &type))) return std::nullopt;
  // Binary values are not loaded at all. Their size is enough here, as in "2048 bytes".
  if (type.type == BaseType::kData || type.type == BaseType::kPicture || type.type == BaseType::kAudio) {
    uint32_t size = 0;
    if (FAILED(record->getBinarySize(field, &size))) return std::nullopt;
    return std::to_string(size) + " bytes";
  }
  const auto text = FieldValues(layout, record).formatFieldValue(field, type.type);
  if (!text) return std::nullopt;
  // Keeps a value on one line. The pair "\r\n" has to go first, or else it would turn into two
  // marks: "a\r\nb\rc" becomes a\nb\nc, with a backslash and an n for each break.
  return replaceAll(replaceAll(replaceAll(text->toUtf8(), "\r\n", "\\n"), "\r", "\\n"), "\n", "\\n");
}

// Follows the order of the layout. A failure ends the list at once, after the fields before it
// have been printed.
bool printFields(ITableLayout* layout, IAssetInformation* record) {
  int32_t count = 0;
  if (FAILED(layout->getFieldCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    CXString name;
    if (FAILED(layout->getIndFieldGUID(index, &field))) return false;
    // Has to come before valueText, which would give an absent value as a failure or as an empty
    // one.
    if (!cataloging::hasValue(record, field)) continue;
    const auto value = valueText(layout, record, field);
    if (!value || FAILED(layout->getFieldName(field, uiuGetModuleDefaultLanguage(), &name, nullptr)) ||
        !announce(name.toUtf8() + '\t' + *value)) {
      return false;
    }
  }
  return true;
}

bool writePng(IPixmap* picture, const std::string& path) {
  // Three bytes for a pixel, which has to agree with PNG_FORMAT_RGB: the buffer's size and the
  // writing both rest on that format.
  constexpr uint32_t kColorDepth = 24;
  uint32_t depth = 0;
  png_image image{.version = PNG_IMAGE_VERSION, .format = PNG_FORMAT_RGB};
  const auto operations = queryInterface<IPixmapOperations>(picture);
  // The order matters: getDimensions fills in the width and height of the image, which setFormat
  // is then given, and which later determine the buffer's size.
  if (!operations || FAILED(picture->getDimensions(&depth, &image.width, &image.height)) ||
      FAILED(operations->setFormat(kColorDepth, image.width, image.height))) {
    return false;
  }
  // Rows follow each other without padding. A picture of 100 by 50 pixels takes 100 * 3 * 50 =
  // 15000 bytes.
  std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
  if (FAILED(
          picture->getPixels(0, 0, image.width, image.height, static_cast<uint32_t>(pixels.size()), pixels.data()))) {
    return false;
  }
  // The row stride of 0 tells libpng that the rows are unpadded. When writing fails, libpng leaves
  // the reason in image.message, and complain prints it and makes the result false.
  return png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr) || complain(image.message);
}

/// Has a selection helper work on the records with these names, or on all, with the folder as its destination.
bool runOnRecords(const std::string& path, const std::string& folder, Arguments names,
                  const std::function<bool(CAppEnv*, CSelectionHelper&)>& work) {
  // The catalog stays open until the work has returned, since the helper is given its collections
  // and session. The list of IDs is passed by address and has to live as long.
  const OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
  CInterfacePtr<IAssetAccess> destination;
  std::vector<int32_t> ids;
  const auto note = [&](IAssetInformation* record) {
    // Names have to match exactly. Several records with the same name are all taken, while a name
    // given twice does not take a record twice.
    if (names.empty() || std::ranges::count(names, textOf(record, kRecordName)) > 0) {
      ids.push_back(cataloging::idOf(queryInterface<IAssetTag>(record)));
    }
    return true;
  };
  // Tests the environment first, because that also covers a catalog that could not be opened. The
  // walk is complete before any work starts, so work that deletes records does not interfere with
  // it.
  if (!env || !catalog.forEachRecord({kRecordName}, note) ||
      FAILED(env->assetStoreMgr->CreateFileAssetAccess(absolutePath(folder), destination.out()))) {
    return false;
  }
  CSelectionHelper helper(catalog.session(), env, catalog->peekICatalog(), catalog->peekIAssetTagCollection(),
                          catalog->peekICategories(), &ids, destination, false);
  // The helper's answer alone is not enough: a single record that it counts as failed makes the
  // command fail too.
  return work(env, helper) && helper.countFailedRecords() == 0;
}

bool runOnAll(const std::string& path, const std::string& folder,
              const std::function<bool(CAppEnv*, CSelectionHelper&)>& work) {
  return runOnRecords(path, folder, {}, work);
}

// Reads two arguments without checking, the folder and the processor's parameters; the command
// table demands exactly those two of `pack` and `deck`.
bool buildWith(const CLSID& processor, const std::string& path, Arguments folderAndParameters) {
  return runOnAll(path, folderAndParameters[0], [&](CAppEnv* env, CSelectionHelper& helper) {
    CInterfacePtr<IPlugInModule> module;
    const CXString parameters = folderAndParameters[1];
    // The module is found by its class ID and then asked for its converter interface, so any
    // plug-in that offers this interface can do the building.
    return SUCCEEDED(env->assetStoreMgr->GetModule(processor, module.out())) &&
           helper.ConvertSelectedAssets(module.as<IAssetConvert2>(), &parameters, nullptr);
  });
}

/// The path of the record's file. Nothing if that has gone.
std::optional<std::string> fileOf(CAppEnv* env, IAssetInformation* record) {
  const auto asset = cataloging::accessOf(env, queryInterface<IAssetTag>(record));
  // A file that has gone is an answer here and not a failure, so the error from looking for it
  // must not stay pending.
  uerIgnoreError();
  // An asset without a local path gives the text of a default path, which differs from nothing:
  // the asset is there all the same.
  return asset ? std::optional(localFilePath(asset).value_or(osFileSpec()).toUtf8()) : std::nullopt;
}

/// Takes "--set NAME" from the front.
bool takeHandlingSet(Arguments* arguments, CXString* name) {
  // Reads the first argument unseen, so the list must not be empty. The command table sees to that
  // for `add` and `enter`.
  if (arguments->front() != "--set") return true;
  // Three are the least: the option, its name and one word to work on. From "--set", "Web" and
  // "a.jpg" the name "Web" is taken, and "a.jpg" is left.
  if (arguments->size() < 3) return complain("--set needs a name, and something to work on");
  *name = (*arguments)[1];
  *arguments = arguments->subspan(2);
  // An unknown name has to stop the command here, because environmentOf would not necessarily tell
  // it apart from the default.
  return hasHandlingSet(*name);
}

}  // namespace

bool add(const std::string& path, Arguments paths) {
  CXString setName;
  // Comes before the catalog is opened, so a wrong option does not leave a newly made catalog
  // behind.
  if (!takeHandlingSet(&paths, &setName)) return false;
  OpenCatalog catalog(path, OpenCatalog::kCreateIfMissing);
  CAppEnv* const env = catalog ? environmentOf(catalog, setName) : nullptr;
  if (!env) return false;
  const auto list = makeObject<CAssetCollection>();
  for (const std::string& name : paths) {
    CInterfacePtr<IAssetAccess> asset;
    // A path that gets no asset does not stop the others. It is printed as a failure and its error
    // dropped, and the remaining files are cataloged together in one call.
    if (SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(absolutePath(name), asset.out()))) {
      list->addAsset(asset);
    } else {
      printOutcome(kAssetFailed, absolutePath(name), 0, u"The file could not be found.", nullptr);
      uerIgnoreError();
    }
  }
  return catalog->catalogAssets(list, setName, {}, 0, printOutcome, nullptr) && catalog.close();
}

bool list(const std::string& path, Arguments words) {
  const OpenCatalog catalog(path);
  // Without words the search is skipped, and the records are listed as the opened catalog gives
  // them.
  return catalog && (words.empty() || quickSearch(catalog, words)) && printRecords(catalog);
}

bool sort(const std::string& path, Arguments fieldAndCatalogs) {
  std::vector<std::string> paths(fieldAndCatalogs.begin(), fieldAndCatalogs.end());
  // Puts the catalog's path where the field's name was. With catalog A and the arguments FIELD, B
  // and C, the field becomes FIELD and the paths become A, B and C.
  const CXString field = std::exchange(paths.front(), path);
  const MergedCatalogs catalogs(paths);
  return catalogs && catalogs.sort(field) && printRecords(catalogs);
}

bool thumbnail(const std::string& path, Arguments nameAndFile) {
  const OpenCatalog catalog(path);
  CInterfacePtr<IPixmap> picture;
  // The first record that has both the name and a thumbnail provides the picture. Later ones pass
  // with true, because false stands for a failed read.
  const auto takeIfNamed = [&](IAssetInformation* record) {
    return picture || textOf(record, kRecordName) != nameAndFile[0] || !cataloging::hasValue(record, kThumbnail) ||
           SUCCEEDED(record->getPixmap(kThumbnail, picture.out()));
  };
  if (!catalog || !catalog.forEachRecord({kRecordName, kThumbnail}, takeIfNamed)) return false;
  // Finding no picture is not an error of the walk, so it is reported separately here.
  return picture ? writePng(picture, nameAndFile[1]) : complain("there is no thumbnail of " + nameAndFile[0]);
}

bool fields(const std::string& path, Arguments name) {
  const OpenCatalog catalog(path);
  const auto layout = catalog ? layoutOf(catalog->peekICatalog(), LayoutKind::kRecords) : nullptr;
  bool found = false;
  const auto printIfNamed = [&](IAssetInformation* record) {
    // Prints the first record of that name alone. The others answer true, as false would make the
    // walk a failure.
    if (found || textOf(record, kRecordName) != name[0]) return true;
    found = true;
    return printFields(layout, record);
  };
  // A missing layout also covers a catalog that could not be opened, so the walk starts with both
  // at hand.
  return layout && catalog.forEachRecord({}, printIfNamed) && (found || complain("there is no record " + name[0]));
}

bool convert(const std::string& path, Arguments arguments) {
  // Behind the folder and the parameters come the names. None at all means every record.
  const Arguments names = arguments.subspan(2);
  const OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
  std::vector<int32_t> records;
  const auto takeIfNamed = [&](IAssetInformation* record) {
    int32_t id = 0;
    // Records that were not asked for are passed over with true; false is kept for an ID that
    // can't be read.
    if (!names.empty() && std::ranges::count(names, textOf(record, kRecordName)) == 0) return true;
    if (FAILED(queryInterface<IAssetTag>(record)->getRecordID(&id))) return false;
    records.push_back(id);
    return true;
  };
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IPlugInModule> converter;
  if (!env || !catalog.forEachRecord({kRecordName}, takeIfNamed) ||
      FAILED(env->assetStoreMgr->CreateFileAssetAccess(absolutePath(arguments[0]), folder.out())) ||
      FAILED(env->assetStoreMgr->GetModule(CLSID_PixelConverter, converter.out()))) {
    return false;
  }
  // Wraps the converter, so that each new file's path is printed as soon as the helper has had it
  // made.
  const auto announcing = makeObject<AnnouncingConverter>(converter.as<IAssetConvert2>());
  const CXString parameters = arguments[1];
  CSelectionHelper helper(catalog.session(), env, catalog->peekICatalog(), catalog->peekIAssetTagCollection(),
                          catalog->peekICategories(), &records, folder, false);
  const ErrorKeeper pending;
  return helper.ConvertSelectedAssets(announcing, &parameters, nullptr) && helper.countFailedRecords() == 0;
}

bool exportRecords(const std::string& path, Arguments file) {
  const OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
  if (!env) return false;
  // Opening the file this way creates it, or empties an existing one, and closes it again at once,
  // before the stream is opened on the same path. A path that can't be written thus gets a plain
  // message.
  if (!std::ofstream(file[0])) return complain("cannot write " + file[0]);
  const auto stream = openFileStream(absolutePath(file[0]), StreamMode::kWrite);
  CExport exporter;
  const auto write = [&](IAssetInformation* record) {
    return exporter.exportAssetTag(queryInterface<IAssetTag>(record));
  };
  // The exporter has to be initialized before the first record reaches it. The flush comes last,
  // so data that can't be written in the end still makes the command fail.
  return stream &&
         exporter.initialize(env, catalog->peekICatalog(), catalog->peekICategories(), stream, true,
                             LayoutKind::kRecords, true) &&
         catalog.forEachRecord({}, write) && SUCCEEDED(stream->flush());
}

bool importRecords(const std::string& path, Arguments file) {
  OpenCatalog catalog(path, OpenCatalog::kCreateIfMissing);
  return catalog && catalog->importRecords({}, {}, absolutePath(file[0])) && catalog.close();
}

// Gives no names, so the helper gets all records. One that could not be copied makes the whole
// command fail.
bool copy(const std::string& path, Arguments folder) {
  return runOnAll(path, folder[0],
                  [](CAppEnv*, CSelectionHelper& helper) { return helper.CopySelectedAssets(false, nullptr); });
}

bool move(const std::string& path, Arguments folder) {
  return runOnAll(path, folder[0],
                  [](CAppEnv*, CSelectionHelper& helper) { return helper.MoveSelectedAssets(false, nullptr); });
}

// Leads records to their files in one walk. What is learned from one record is kept in `relocated`
// and tried on those that come after it, so a single pair of paths can help several records.
bool locate(const std::string& path, Arguments formerAndPresent) {
  OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
  RelocatedFiles relocated;
  const auto lead = [&](IAssetInformation* values) {
    const CInterfacePtr<IAssetTag> tag = queryInterface<IAssetTag>(values);
    const SelectedRecord record{.session = catalog.session(),
                                .env = env,
                                .catalog = catalog->peekICatalog(),
                                .categories = catalog->peekICategories(),
                                .tag = tag};
    // A file that is still within reach needs nothing. For a missing one, the error is dropped,
    // since that is what this command is there to deal with.
    if (cataloging::accessOf(env, tag)) return true;
    uerIgnoreError();
    // Earlier finds are tried first. Only without one is the record's reference compared with the
    // former path, and the present path taken if they are equal.
    AssetPtr file = relocated.find(record);
    const auto former = file ? std::nullopt : referencedFile(env, tag);
    if (former && former->path == absolutePath(formerAndPresent[0]).toUtf8()) {
      env->assetStoreMgr->CreateFileAssetAccess(absolutePath(formerAndPresent[1]), file.out());
    }
    // A record whose file stays missing is left as it is and does not count as a failure.
    if (!file) return true;
    // Noted while the record still refers to the former place, because leadToFile changes that
    // reference.
    relocated.add(record, file);
    return CCataloger(env, record.catalog, record.categories).leadToFile(tag, file);
  };
  return env && catalog.forEachRecord({}, lead) && catalog.close();
}

// At least one name is needed, as the command table demands: runOnRecords takes an empty list for
// all records. The folder "." merely fills the place of a destination.
bool deleteWithAssets(const std::string& path, Arguments names) {
  return runOnRecords(path, ".", names,
                      [](CAppEnv*, CSelectionHelper& helper) { return helper.DeleteSelectedAssetTagsAndAssets(); });
}

bool forget(const std::string& path, Arguments names) {
  {
    // The block closes this catalog before runOnRecords opens it again. The setting has to be in
    // place before the deletion, or else `recover` could not count on finding the records.
    OpenCatalog catalog(path);
    const auto keepDeleted = [&] {
      CRefPtr<CCatalog> settings;
      return catalog->getCatalog(settings.out()) && settings->setKeepDeleted(true);
    };
    if (!catalog || !keepDeleted() || !catalog.close()) return false;
  }
  // As with deleteWithAssets, an empty list of names would mean all records, and "." is there
  // because a destination is required.
  return runOnRecords(path, ".", names,
                      [](CAppEnv*, CSelectionHelper& helper) { return helper.DeleteSelectedAssetTags(false); });
}

bool collect(const std::string& path, Arguments folderAndPaths) {
  const CXString setName = u"Collecting";
  CRefPtr<CAssetHandlingSets> sets;
  // A missing set is expected on first use, so the error from looking for it is dropped. Later
  // calls use the set as they find it.
  const bool known = hasHandlingSet(setName);
  uerIgnoreError();
  if (!known && (!CAssetHandlingSets::createAssetHandlingSets(CPictara::peekLocalPictaraSession(), false, sets.out()) ||
                 !sets->createSet(setName, false, packs::record(handling_key::kDeleteAssetAfterCopy, int32_t{1})))) {
    return false;
  }
  {
    // The folder is stored in the catalog's properties, which are saved and the catalog closed
    // before `add` opens it anew.
    OpenCatalog catalog(path, OpenCatalog::kCreateIfMissing);
    CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
    CInterfacePtr<IAssetAccess> folder;
    CInterfacePtr<ICatalogProperties> properties;
    constexpr int32_t kCopyAlways = 2;
    if (!env || FAILED(env->assetStoreMgr->CreateFileAssetAccess(absolutePath(folderAndPaths[0]), folder.out())) ||
        FAILED(catalog->peekICatalog()->getPropertiesObject(properties.out())) ||
        FAILED(properties->setCentralAssetLocation(cataloging::assetOf(env, folder))) ||
        FAILED(properties->setCentralAssetLocationUsage(kCopyAlways)) || FAILED(properties->save()) ||
        !catalog.close()) {
      return false;
    }
  }
  // Leaves out the folder and puts the option in front: FOLDER, a and b become "--set",
  // "Collecting", a and b, which `add` then takes apart.
  std::vector<std::string> arguments(folderAndPaths.begin() + 1, folderAndPaths.end());
  arguments.insert(arguments.begin(), {"--set", setName.toUtf8()});
  return add(path, arguments);
}

bool files(const std::string& path, Arguments names) {
  const OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog) : nullptr;
  std::vector<GUID> fields(names.size());
  // The distance of the name from the start of the list is its index, which picks the GUID to fill
  // in. This needs the element itself, so the name has to be taken by reference and not as a copy.
  const auto find = [&](const std::string& name) {
    return CUtils::getFieldGUIDFromName(catalog.session(), catalog->peekICatalog(), LayoutKind::kRecords, name,
                                        &fields[&name - names.data()], true);
  };
  const auto print = [&](IAssetInformation* record) {
    const std::optional<std::string> file = fileOf(env, record);
    std::string line = file.value_or("gone\t" + textOf(record, kRecordName));
    // A field without a value still gives its tab, so the columns stay in place.
    for (const GUID& field : fields) line += '\t' + textOf(record, field);
    return announce(line);
  };
  // All field names are resolved before the walk, so an unknown one fails before anything is
  // printed.
  return env && std::ranges::all_of(names, find) && catalog.forEachRecord({}, print);
}

// Differs from `deck` in nothing but the class ID of the processor that buildWith fetches.
bool pack(const std::string& path, Arguments folderAndParameters) {
  return buildWith("E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid, path, folderAndParameters);
}

bool deck(const std::string& path, Arguments folderAndParameters) {
  return buildWith("0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid, path, folderAndParameters);
}

bool rename(const std::string& path, Arguments suffix) {
  OpenCatalog catalog(path);
  const auto append = [&](IAssetInformation* record) {
    const std::string name = textOf(record, kRecordName);
    // A name that already has the suffix passes untouched, so a second run changes nothing: with
    // "-x", "a" becomes "a-x" and stays that way. An empty suffix changes nothing either, as each
    // name ends with it.
    return name.ends_with(suffix[0]) ||
           (SUCCEEDED(record->setString(kRecordName, name + suffix[0])) &&
            SUCCEEDED(queryInterface<IAssetTag>(record)->saveRecord()) && announce("U\t" + name + suffix[0]));
  };
  return catalog && catalog.forEachRecord({}, append) && catalog.close();
}

bool enter(const std::string& path, Arguments arguments) {
  CXString setName;
  if (!takeHandlingSet(&arguments, &setName)) return false;
  // The table lets three to five arguments through, because the option takes up two. Now that it
  // is gone, exactly three must be left.
  if (arguments.size() != 3) return complain("enter needs a record, a field and a value");
  OpenCatalog catalog(path);
  CAppEnv* const env = catalog ? environmentOf(catalog, setName) : nullptr;
  const auto layout = env ? layoutOf(catalog->peekICatalog(), LayoutKind::kRecords) : nullptr;
  GUID field;
  tTypedString type;
  if (!layout ||
      !CUtils::getFieldGUIDFromName(catalog.session(), catalog->peekICatalog(), LayoutKind::kRecords, arguments[1],
                                    &field, true) ||
      FAILED(layout->getFieldType(field, &type))) {
    return false;
  }
  const auto change = [&](IAssetInformation* record) {
    // A leading slash marks a path, anything else a record's name. A file that has gone equals no
    // path.
    const bool isMeant = arguments[0].starts_with('/') ? fileOf(env, record) == arguments[0]
                                                       : textOf(record, kRecordName) == arguments[0];
    if (!isMeant) return true;
    // An empty value removes the field's value instead of storing an empty text. For other text,
    // any result but kSet is a failure, and the record is not saved.
    const bool changed =
        arguments[2].empty()
            ? SUCCEEDED(record->deleteValue(field))
            : FieldValues(layout, record).setFromText(field, type.type, arguments[2]) == TextResult::kSet;
    return changed && duSaveAssetTag(env, queryInterface<IAssetTag>(record), tWriteMetaMode::kMayAsk, true);
  };
  return catalog.forEachRecord({}, change) && catalog.close();
}

bool compact(const std::string& path, Arguments) {
  OpenCatalog catalog(path);
  // Announced once the catalog is open and before the long step, so whoever reads the output can
  // tell when the work begins.
  return catalog && announce("compacting") && SUCCEEDED(catalog->peekICatalog()->compactCatalog(nullptr)) &&
         catalog.close();
}

bool backUp(const std::string& path, Arguments file) {
  OpenCatalog catalog(path);
  // The line is printed after opening and before the backup starts, and the catalog is closed
  // after the backup has succeeded.
  return catalog && announce("backing up") &&
         SUCCEEDED(databaseOf(catalog->peekICatalog())->backupTo(absolutePath(file[0]), nullptr, nullptr)) &&
         catalog.close();
}

bool duplicate(const std::string& path, Arguments file) {
  OpenCatalog catalog(path);
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  return catalog && announce("copying") &&
         SUCCEEDED(commands->copyCatalogSilent({}, databaseOf(catalog->peekICatalog()), absolutePath(file[0]))) &&
         catalog.close();
}

bool recover(const std::string& path, Arguments) {
  OpenCatalog catalog(path);
  const auto takeBack = [&] {
    CRefPtr<CCatalog> whole;
    // The call fills in the IDs of the records brought back. They are not printed; its answer is
    // what counts.
    std::vector<int32_t> recovered;
    return catalog->getCatalog(whole.out()) && whole->recoverRecords(&recovered);
  };
  return catalog && announce("recovering") && takeBack() && catalog.close();
}

bool repair(const std::string& path, Arguments) {
  // A served catalog is repaired through an ordinary opened one. Otherwise the database is opened
  // directly, and duRepairKeepingCopy carries out the repair.
  if (isServed(path)) {
    const OpenCatalog catalog(path);
    return catalog && SUCCEEDED(catalog->peekICatalog()->repairCatalog(nullptr));
  }
  const auto database = openDatabase(path);
  if (!database) return false;
  const bool repaired = SUCCEEDED(duRepairKeepingCopy(database, [&] { return database->repairCatalog(nullptr); }));
  // Closing comes first in the expression, so the database is closed even after a failed repair.
  // Both have to succeed.
  return SUCCEEDED(database->closeCatalog()) && repaired;
}

bool upgrade(const std::string& oldPath, Arguments newPath) {
  CAppEnv* env = nullptr;
  const auto old = OldCatalog::open(absolutePath(oldPath));
  // The environment comes from the session without a catalog, since the new one does not exist
  // yet.
  if (!old || !CPictara::peekLocalPictaraSession()->getAppEnv({}, nullptr, nullptr, &env)) return false;
  const auto outcome = old->convertTo(absolutePath(newPath[0]), env->assetStoreMgr, nullptr);
  // An incomplete conversion gets a message of its own, but whether the command has succeeded is
  // left to `done`.
  if (outcome == ConversionOutcome::kIncomplete) complain("parts of the old catalog could not be read");
  return done(outcome);
}

}  // namespace driver
