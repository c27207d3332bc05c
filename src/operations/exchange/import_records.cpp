/*
 * Reads an exported record list line by line and turns each line into a saved record of the
 * catalog. CImport::initialize has to come first, since it creates the source and the relations
 * that the other steps share; permissions may follow, then ImportAssetTags. For each line, a new
 * record gets its values, is led to its file, is filed under its categories and is saved.
 * LineChanges undoes the saved record and new categories if a later step of that line fails.
 * Relations between records wait until the lines are read, because they are kept by the IDs that
 * saving gives out.
 */
#include "base/categories/category_path.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/pack/pack.h"
#include "base/text/number_text.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export_format.h"
#include "operations/exchange/import_source.h"
#include "operations/exchange/imported_notes.h"
#include "operations/exchange/imported_relations.h"
#include "operations/old_catalogs/media_reference.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/record_finder.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/relocated_files.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "services/databases/catalog_utilities.h"
#include "services/permissions/permissions.h"

using namespace record_field_uid;

namespace {

// Evaluation stops at a reference that can't be converted, so the record is given an asset only
// after the conversion has succeeded.
bool convertV4MediaRefToAsset(IAssetStoreMgr* stores, IAssetTag* record, std::span<const uint8_t> bytes) {
  CInterfacePtr<IAsset> asset;
  return db4AssetFromMediaRef(Pack::fromBytes(bytes), stores, asset.out()) && SUCCEEDED(record->setAsset(asset));
}

// The picture replaces the old bytes under the same field, kThumbnail. Bytes that make no pack
// fail here, before a pixmap is tried.
bool convertV4ThumbnailToAsset(IAssetInformation* values, std::span<const uint8_t> bytes) {
  const Pack thumbnail = Pack::fromBytes(bytes);
  CInterfacePtr<IPixmap> picture;
  return thumbnail &&
         SUCCEEDED(componentsFactory()->newPixmapFromThumbnail(newPack(thumbnail.bytes()), picture.out())) &&
         SUCCEEDED(values->setPixmap(kThumbnail, picture));
}

// An empty value counts as converted, but one that can't be read fails, and with it fillRecord and
// the whole line. Both values must already be in the record, as they are read back from there.
bool convertV4Values(CAppEnv* env, IAssetTag* record, IAssetInformation* values) {
  const auto reference = readBinaryValue(values, kAssetRef);
  const auto thumbnail = readBinaryValue(values, kThumbnail);
  return reference && (reference->empty() || convertV4MediaRefToAsset(env->assetStoreMgr, record, *reference)) &&
         thumbnail && (thumbnail->empty() || convertV4ThumbnailToAsset(values, *thumbnail));
}

/// People take out the column that leads to the files, since nobody can read it. The others say in words where each
/// lies, and its size and time tell whether it still is the one.
void findFileByPlace(const ImportSource& source, IAssetTag* record) {
  const ErrorSilencer mayBeElsewhere;
  const auto values = queryInterface<IAssetInformation>(record);
  const auto textOf = [&](const GUID& field) { return cataloging::textOf(values, field).value_or(CXString()); };
  const CXString name = textOf(kAssetName);
  const CXString volume = textOf(kVolumeName);
  // A reference that came with the list wins over any search. Without a file name and a volume
  // name there is nothing to search by.
  if (cataloging::hasValue(values, kAssetRef) || name.isEmpty() || volume.isEmpty()) return;
  const std::string place = platform::joinPath(textOf(kFolderName).toUtf8(), name.toUtf8());
  // A mount goes by the last part of its folder, so one at "/media/Photos" answers to "Photos". A
  // network share also answers to the last part of its source, as it may be mounted under another
  // name. The root has no such part and is known by its label alone.
  const auto isNamed = [&](const platform::Mount& mount) {
    if (mount.folder == "/") return volume == kRootVolumeLabel;
    return volume == CXString(platform::fileName(mount.folder)) ||
           (mount.isSmb() && volume == CXString(platform::fileName(mount.source)));
  };
  std::vector<platform::Mount> mounts = platform::mounts();
  // The count is taken before the loop because the vector grows in it: the shares added at the end
  // are searched for the file, but not for further shares. An index stays valid when the vector
  // reallocates, where an iterator would not.
  for (size_t index = 0, count = mounts.size(); index < count; ++index) {
    std::ranges::move(platform::sharesOfDesktop(mounts[index]), std::back_inserter(mounts));
  }
  // The first file that matches the listed state ends the search, even if the reference to it
  // can't be set.
  for (const platform::Mount& mount : mounts) {
    CInterfacePtr<IAssetAccess> file;
    if (!isNamed(mount) ||
        FAILED(source.env->assetStoreMgr->CreateFileAssetAccess(platform::joinPath(mount.folder, place), file.out())) ||
        !cataloging::KnownState(source.env, source.catalog, values).isAsListed(file)) {
      continue;
    }
    const auto asset = cataloging::assetOf(source.env, file);
    if (cataloging::setReference(record, asset, nullptr)) refreshAssetIdentifier(record, asset);
    return;
  }
}

/// On another computer, a photo may be there whose copy has stayed in the central folder of the first one.
void forgetSourceWithoutCopy(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer mayBeElsewhere;
  const auto values = queryInterface<IAssetInformation>(record);
  // The source fields stay wherever the record's file can be reached; only a record that has a
  // source but no accessible copy loses them.
  if (!cataloging::hasValue(values, kSourceAssetRef) || cataloging::accessOf(env, record)) return;
  for (const GUID& field : {kSourceAssetID, kSourceAssetName, kSourceAssetRef, kSourceAssetState}) {
    values->deleteValue(field);
  }
}

/// What one line brings into the catalog. It is taken out again unless the whole line succeeds.
class LineChanges {
 public:
  LineChanges(ImportSource& source, IAssetTag* record) : source_(source), record_(record) {}

  // Runs on each early return after the object was made. The record goes first, since a category
  // that still holds it would not count as unused. Categories go from the last to the first: for a
  // new "Italy" with a new "Rome" in it, "Rome" must be gone before "Italy" is without kids.
  ~LineChanges() {
    if (kept_) return;
    const ErrorSilencer quiet;
    // A record that was never saved still has kNewRecord as its ID, and there is nothing to
    // delete.
    if (int32_t id = 0; SUCCEEDED(record_->getRecordID(&id)) && id != IAssetTag::kNewRecord) {
      duRemoveAssetTagMetadata(source_.env, record_, nullptr, false, false);
      record_->deleteRecord();
    }
    for (; !created_.empty(); created_.pop_back()) {
      if (isUnused(created_.back())) source_.categories->deleteCategory(created_.back());
    }
  }

  // An empty path is no error and files the record nowhere. The fallback runs after the silencer
  // in findOrCreatePath has ended, so its error reaches the user.
  bool assignCategory(const CXString& path) {
    if (path.isEmpty()) return true;
    auto category = findOrCreatePath(path);
    // The tree has a last resort of its own, and otherwise reports what is wrong.
    if (!category &&
        FAILED(source_.categories->createCategoryPath(path, &category.emplace(), source_.uniqueCategoryNames))) {
      return false;
    }
    return SUCCEEDED(queryInterface<IAssetTagCategories>(record_)->addCategory(*category));
  }

  // Call it only when nothing that follows can fail the line. The new categories are handed on for
  // showCategories, which ImportAssetTags calls after the last line.
  void keep() {
    kept_ = true;
    source_.newCategories.insert(source_.newCategories.end(), created_.begin(), created_.end());
  }

 private:
  // Walks down from the top level, one name at a time, with `id` as the category reached so far.
  // `rest` is a copy because splitting uses it up. The lock on new categories is held for the
  // whole walk, so that looking for a kid and creating it belong together.
  std::optional<int32_t> findOrCreatePath(CXString rest) {
    const ErrorSilencer quiet;
    ICategories* const tree = source_.categories;
    const auto shared = queryInterface<IFolderCategories>(tree);
    const auto creating = lockNewCategories(databaseOf(source_.catalog));
    int32_t id = kTopLevelCategory;
    while (!rest.isEmpty()) {
      // An alias is replaced by its original, below which the kids are looked up and created.
      const int32_t parent = source_.asParent(id);
      CXString name;
      if (FAILED(tree->splitFirstPathComponent(&rest, &name))) return std::nullopt;
      // A hit also moves `id` on, so a plain `continue` goes one level deeper.
      const auto find = [&](const CXString& each) {
        return source_.findKid(parent, each, &id) ? std::optional(id) : std::nullopt;
      };
      if (name.isEmpty() || category_path::findNext(&name, &rest, find)) continue;
      // Nobody sees the blanks that would make another category of it.
      if (source_.isEdited()) name = name.trimmed();
      if (name.isEmpty() || find(name)) continue;
      // Where names are unique, a category of that name anywhere in the tree is taken: for
      // "Places" and then "Rome", an existing "Rome" below "Trips" is used, and the walk goes on
      // from there. The comparison is with S_OK, since other success codes don't mean a hit. The
      // flag makes checkAllWasRead report the merge.
      if (source_.uniqueCategoryNames && tree->findCategoryByName(name, &id) == S_OK) {
        source_.mergedByName = true;
        continue;
      }
      bool created = false;
      if (!shared || FAILED(shared->findOrCreateKid(parent, name, &id, &created))) return std::nullopt;
      // Categories that were there before are not noted, so undoing a line can't delete them.
      if (created) created_.push_back(id);
    }
    return id;
  }

  /// Others may have filed something there, or made further ones below it.
  bool isUnused(int32_t category) const {
    // The callback turns down whatever record it is given, so the check passes only for a category
    // without records. A failed count of the kids leaves the category in place.
    int32_t kids = 0;
    return SUCCEEDED(source_.categories->countKids(category, &kids)) && kids == 0 &&
           allRecordsInCategory(source_.catalog, category, [](IAssetTag*) { return false; });
  }

  ImportSource& source_;
  IAssetTag* const record_;
  // Parents come before their kids, which the destructor relies on.
  std::vector<int32_t> created_;
  bool kept_ = false;
};

/// True where the catalog gives no answer.
bool mayHoldRecords(ICatalog* catalog) {
  const ErrorSilencer quiet;
  const auto database = databaseOf(catalog);
  CInterfacePtr<ITable> records;
  int32_t count = 0;
  return !database || FAILED(database->getTable(table_name::kAssetRecords, records.out())) ||
         FAILED(records->getRecordCount(&count)) || count > 0;
}

}  // namespace

CImport::CImport() = default;
CImport::~CImport() = default;

// The source must exist before the cataloger, which gets the source's categories and not the
// argument: the source may have replaced a partial view by the whole tree. `cataloger_` may be
// null afterwards, and its users have to check that.
bool CImport::initialize(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTagCollection* collection,
                         IDataStream* stream, LayoutKind kind, bool silent) {
  collection_ = collection;
  relations_ = std::make_unique<ImportedRelations>();
  notes_.reset();
  source_ = std::make_unique<ImportSource>(env, catalog, categories, stream);
  // Into an empty catalog, the list brings all records that know its files.
  cataloger_ = mayHoldRecords(catalog) ? std::make_unique<CCataloger>(env, catalog, source_->categories) : nullptr;
  return source_->open(kind, silent);
}

t_VersionOfExportFormat CImport::getVersionOfExportFormat() const {
  return source_ ? source_->version : t_VersionOfExportFormat::kUnknown;
}

// Needs the source from initialize. The former permissions are dropped first, so a failed search
// doesn't leave them in force.
bool CImport::usePermissions(const CXString& templateName) {
  permissions_ = nullptr;
  return findPermissionTemplate(source_->env, source_->catalog, templateName, permissions_.out());
}

bool CImport::usePermissions(const CPermissions& permissions) {
  permissions_ = permissions.peekIPermissionsPack();
  return true;
}

// A cancelled import counts as read: its relations are stored and values left out are reported.
// After a faulty line, the result is false even if the relations could be stored.
bool CImport::ImportAssetTags(std::vector<int32_t>* newRecords) {
  const bool read = importLines(newRecords);
  source_->showCategories(source_->newCategories);
  if (read) return storeRelations() && source_->checkAllWasRead();
  // The lines before a faulty one stay, and are related all the same.
  const SavedError reason = SavedError::take();
  {
    const ErrorSilencer quiet;
    storeRelations();
  }
  // The user is to see why the line failed, and not an error from storing the relations.
  reason.restore();
  return false;
}

bool CImport::importLines(std::vector<int32_t>* newRecords) {
  while (!source_->isEndOfStream()) {
    int32_t id = 0;
    // Progress is shown before a line is read, so cancelling leaves no line half done.
    const bool isCancelled = !source_->showProgress({});
    stoppedEarly_ = isCancelled || !importAssetTag(&id);
    // True for a cancelled import and false for a failed line; `stoppedEarly_` is set in both
    // cases.
    if (stoppedEarly_) return isCancelled;
    if (newRecords) newRecords->push_back(id);
  }
  return true;
}

bool CImport::importAssetTag(int32_t* id) {
  ImportSource& source = *source_;
  auto tokens = source.readLine();
  if (!tokens) return false;
  // Later loops use a column's index for the tokens as well, so a shorter line would make them
  // read past the end. Additional tokens are let through, since they may hold categories.
  if (tokens->size() < source.columns.size()) return source.refuseLine();
  source.restoreLineBreaks(*tokens);
  if (const auto name = source.columnOf(kRecordName)) source.showProgress((*tokens)[*name]);

  CInterfacePtr<IAssetTag> record;
  if (FAILED(source.catalog->newAssetTag(record.out())) || !fillRecord(record, *tokens) ||
      !cataloging::AssetNotes::takeNone(record)) {
    return false;
  }
  // The search by place reads name, folder and volume from the record, so it has to follow
  // fillRecord. The steps up to the save settle which file the record belongs to.
  findFileByPlace(source, record);
  cataloging::takeOverReference(source.env, record);
  if (source.bringsSources) forgetSourceWithoutCopy(source.env, record);
  if (cataloger_) cataloger_->bringRecordsToFileOf(record);
  // From here on, each `return false` takes back what the line has stored.
  LineChanges changes(source, record);
  for (const CXString& path : source.categoriesIn(*tokens)) {
    if (!changes.assignCategory(path)) return false;
  }
  adoptBroughtFolder({.env = source.env, .catalog = source.catalog, .categories = source.categories, .tag = record});
  if (!duSaveAssetTag(source.env, record, tWriteMetaMode::kMayAsk, false) ||
      !duSynchronizeStrictCatalog(record, source.env, 0) || (collection_ && FAILED(collection_->addAssetTag(record))) ||
      FAILED(record->getRecordID(id))) {
    return false;
  }
  // Asked only once the record is saved. The answer is needed further down, for records that
  // contain others.
  const bool hasMoved = cataloger_ && cataloger_->leadToMovedFile(record);
  if (!notes_) notes_ = std::make_unique<ImportedNotes>(source);
  notes_->take(record);
  changes.keep();
  // noteRelations stands first because it must run for each record, moved or not. Only a moved
  // record with relations of its own is queued for storeRelations.
  if (noteRelations(*id, *tokens) && hasMoved) movedContainers_.push_back(*id);
  return true;
}

// Relations are stored first, so that the contents of a moved container can be found through them.
// The list holds IDs only if there is a cataloger, since `hasMoved` requires one; it is emptied
// here, so a second call doesn't repeat the work.
bool CImport::storeRelations() {
  const bool stored = relations_->store(source_->catalog);
  RecordFinder records(source_->catalog);
  for (const int32_t id : std::exchange(movedContainers_, {})) {
    if (const auto container = records.find(id)) cataloger_->leadContentsTo(container);
  }
  return stored;
}

// A record without relations is added too, with an empty number if the list has no column for it.
// The result tells whether any readable relation was found.
bool CImport::noteRelations(int32_t id, const std::vector<CXString>& tokens) {
  ImportedRelations::Values values;
  for (size_t i = 0; i < source_->columns.size(); ++i) {
    const auto& field = source_->columns[i].field;
    if (!field || !CAssetXRefField::isHeldBy(*field) || tokens[i].isEmpty()) continue;
    const ErrorSilencer skipBadValues;
    const auto bytes = FieldValues::bytesFromText(tokens[i]);
    if (CAssetXRefField relations; bytes && relations.setData(*bytes)) values.emplace_back(*field, relations);
  }
  const bool hasAny = !values.empty();
  const auto number = source_->columnOf(export_format::kRecordNumberColumn);
  relations_->add(number ? tokens[*number].toUtf8() : std::string(), id, std::move(values));
  return hasAny;
}

// Relation fields are passed over here and left to noteRelations, which runs once the record has
// an ID. A bad value doesn't fail the line; only the version-4 conversion and the permissions can.
bool CImport::fillRecord(IAssetTag* record, const std::vector<CXString>& tokens) {
  ImportSource& source = *source_;
  const auto information = queryInterface<IAssetInformation>(record);
  const FieldValues values(source.layout, information);
  for (size_t i = 0; i < source.columns.size(); ++i) {
    const ErrorSilencer skipBadValues;
    const auto& column = source.columns[i];
    if (tokens[i].isEmpty() || (column.field && CAssetXRefField::isHeldBy(*column.field))) continue;
    // With fixed columns, the color mode is written as a number, which is set as the value of a
    // string list instead of being read as text.
    if (source.hasFixedColumns() && column.field == kColorMode) {
      information->setStringListValue(kColorMode, text::parseInteger(tokens[i].toUtf8()));
    } else {
      source.setValue(values, i, tokens);
    }
  }

  // Has to follow the loop, which puts the binary values into the record that the conversion
  // reads.
  if (source.version == t_VersionOfExportFormat::kV4 && !convertV4Values(source.env, record, information)) return false;
  if (!permissions_) return true;
  CPermissions permissions(permissions_);
  return SUCCEEDED(information.as<IAssetInformation5>()->setPermissions(&permissions));
}

// Sets one field of a record, of a category, or of both, but a given record decides which layout
// describes the field. Categories of a record are no plain value, so that field reports success
// with nothing set. Any result but kSet is a failure, also for text that can't be read.
bool CImport::setFieldValueFromString(ICatalog* catalog, IAssetInformation* record, ICategories* categories,
                                      int32_t category, const GUID& field, BaseType type, const CXString& text) {
  if (record && field == kCategories) return true;
  const auto layout = layoutOf(catalog, record ? LayoutKind::kRecords : LayoutKind::kCategories);
  const auto set = [&](const FieldValues& values) { return values.setFromText(field, type, text) == TextResult::kSet; };
  return layout && (!record || set({layout, record})) && (!categories || set({layout, categories, category}));
}
