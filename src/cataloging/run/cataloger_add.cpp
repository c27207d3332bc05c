// Makes the record of an asset that has none.
#include <algorithm>

#include "base/thread/cancel_scope.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "cataloging/progress/cataloging_progress.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/field_presets.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/own_values.h"
#include "cataloging/run/read_ahead.h"
#include "cataloging/run/record_templates.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "model/record/value_store.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/relocated_files.h"
#include "platform/system/read_faults.h"
#include "services/permissions/permissions.h"

using namespace cataloging;

namespace {

thread_local std::vector<IAssetAccess*> g_beingAdded;

/// Records from another catalog have brought the categories of their folders as plain ones below "$Sources".
bool isBroughtFolder(ICatalog* catalog, ICategories& categories, int32_t category, const std::string& folder) {
  const ErrorSilencer quiet;
  const auto masters = queryInterface<ICategories2>(&categories);
  int32_t sources = 0;
  if (!isNamedLike(catalog, categories, category, folder) || !masters ||
      FAILED(masters->findMasterCategory(u"$Sources", &sources)) || sources == ICategories2::kNoMasterCategory) {
    return false;
  }
  constexpr uint32_t kNotPlain =
      static_cast<uint32_t>(CategoryType::kRelated) | static_cast<uint32_t>(CategoryType::kNumbered);
  uint32_t type = 0;
  if (FAILED(categories.getCategory(false, category, nullptr, nullptr, &type, nullptr, nullptr)) ||
      (type & kNotPlain)) {
    return false;
  }
  while (category != sources && category != kTopLevelCategory) {
    if (FAILED(categories.getParent(category, &category))) return false;
  }
  return category == sources;
}

bool isPresentFolder(ICatalog* catalog, ICategories* categories, int32_t category) {
  const ErrorSilencer mayBeNoFolder;
  CXString folder;
  return categories && SUCCEEDED(categories->getWindowsFolder(category, &folder)) &&
         platform::isFolder(folder.toUtf8()) && isOnlyFolder(catalog, *categories, category, folder.toUtf8());
}

}  // namespace

bool CCataloger::isBeingAdded(IAssetAccess* asset) {
  return std::ranges::any_of(g_beingAdded, [&](IAssetAccess* each) { return isSameAsset(each, asset); });
}

bool CCataloger::addAssetToCatalog(IAssetAccess* source, const Placement& place, const AssetBaseInfo* info,
                                   Matches* found, Outcome* outcome) {
  g_beingAdded.push_back(source);
  const ScopeGuard added([] { g_beingAdded.pop_back(); });
  const auto copy = centralFolder_->newCopy();
  CInterfacePtr<IAssetTag> record;
  CInterfacePtr<IAssetTag> original;
  if (found->ofOtherVersion) original = fetchRecord(nullptr, *found->ofOtherVersion);
  CXString sourceState;
  const bool filled = (!centralFolder_->copiesAssets() || GetAssetModID(source, &sourceState)) &&
                      centralFolder_->copyIfWanted(source, place.parentAsset != nullptr, copy.get()) &&
                      SUCCEEDED(catalog_->newAssetTag(record.out())) &&
                      fillNewRecord(record, {source, sourceState}, copy->asset(), place, &original);
  const bool saved = filled && duSaveAssetTag(env_, record, tWriteMetaMode::kMayAsk, false);
  // Records of copies whose sources go remember no source to find them by.
  const bool mayGiveWay = info && !(copy->asset() && centralFolder_->deletesSources());
  if (saved && mayGiveWay && giveWayToOthers(record, source, place, *info, found)) return true;
  // A server may have stored the record before the line broke. The next run finds the copy, with or without one.
  const bool mayBeStored = filled && !saved && !isReachable(catalog_);
  if (mayBeStored || (record && idOf(record) != IAssetTag::kNewRecord)) copy->keep();

  IAssetAccess* const asset = copy->asset() ? copy->asset() : source;
  const bool succeeded = saved && postProcessSaveAssetTag(record, asset, place) &&
                         (!place.records || SUCCEEDED(place.records->addAssetTag(record)));
  if (succeeded) {
    if (!copy->asset() && !place.parentAsset) matching_->noteAdded(record);
    *outcome = {kAssetAdded, record, copy->asset() ? copy : nullptr, /*isHidden=*/false, original};
    report(place.records, kAssetAdded, asset, idOf(record));
  }
  checkForStop(succeeded);
  return succeeded;
}

/// Two clients that catalog the same folder both find that a file has no record, and both make one. The first stays. Or
/// one has led the record of a moved file there while the other was looking for it.
bool CCataloger::giveWayToOthers(IAssetTag* record, IAssetAccess* asset, const Placement& place,
                                 const AssetBaseInfo& info, Matches* found) {
  const int32_t own = idOf(record);
  bool isServed = false;
  if (FAILED(catalog_->getIsRemote(&isServed)) || !isServed) return false;
  const ScopeGuard bothMayStay(uerIgnoreError);
  Matches earlier;
  if (!searchRecordsOf(asset, info, centralFolder_->copiesAssets(), place, &earlier)) return false;
  std::erase_if(earlier.records, [&](int32_t id) { return id >= own; });
  if (earlier.records.empty() || !duDeleteAssetTag(env_, record, categories_, false, false)) return false;
  *found = std::move(earlier);
  return true;
}

bool CCataloger::fillNewRecord(IAssetTag* record, const SourceAsset& from, IAssetAccess* copy, const Placement& place,
                               CInterfacePtr<IAssetTag>* original) {
  IAssetAccess* const source = from.asset;
  const auto values = queryInterface<IAssetInformation>(record);
  const auto tag = newTag();
  IAssetAccess* const asset = copy ? copy : source;
  IAssetAccess* const filterSource = isPlainFile(copy) && !isPlainFile(source) ? copy : source;
  const bool remembersSource = (copy || place.parentCopied) && !centralFolder_->deletesSources();
  const bool isFilled = SUCCEEDED(tag->initialize(values, CatalogingStep::kAdding)) &&
                        setReference(record, assetOf(env_, asset), copy ? nullptr : place.parentRecord) &&
                        (!remembersSource || rememberSource(values, from, copy, tag)) &&
                        presets_->presetFields(values) && assignCategory(record, place.categoryID) &&
                        readAssetInformation(catalog_, asset, tag) && runPlugIns(filterSource, asset, record, tag) &&
                        postProcessAssetInformation(tag, values) && notes_->take(record, *tag) &&
                        templates_->applyMetadataFieldList(values) && notes_->noteTemplate(record) &&
                        templates_->applyPermissionTemplate(values);
  if (isFilled && !*original && !place.parentAsset && isPlainFile(source)) *original = matching_->describedAs(record);
  if (isFilled && !copy && !*original) *original = matching_->describedBeforePacking(record, source);
  if (*original) describeLike(record, *original);
  return isFilled;
}

/// Takes over what people have entered in the other record, and who may see that. Nothing if the new record has got
/// other permissions, so that nobody sees more than before. Without the marks by which people select files, it's the
/// texts alone.
void CCataloger::describeLike(IAssetTag* record, IAssetTag* other, bool takesMarks) {
  const ErrorSilencer quiet;
  const auto permitted = queryInterface<IAssetInformation5>(other);
  const auto guarded = queryInterface<IAssetInformation5>(record);
  CPermissions permissions;
  CPermissions present;
  if (!permitted || !guarded || FAILED(permitted->getPermissions(&permissions)) ||
      FAILED(guarded->getPermissions(&present))) {
    return;
  }
  const auto grants = permissions.peekIPermissionsPack();
  const auto presentGrants = present.peekIPermissionsPack();
  if (packs::count(presentGrants) > 0 && packs::bytes(presentGrants) != packs::bytes(grants)) return;
  if (packs::count(grants) > 0 && FAILED(guarded->setPermissions(&permissions))) return;
  const std::vector<int32_t> categories = chosenCategoriesOf(other);
  if (!categories.empty() || !notes_->entriesOf(other).empty()) AssetNotes::noteInherited(record);
  for (const AssetNotes::Entry& entry : notes_->entriesFor(record, other)) {
    if (takesMarks || entry.description() == Description::kTexts)
      RecordValueStore(record, entry.field).write(entry.value);
  }
  notes_->takeEntriesOfPrograms(record, other, takesMarks);
  if (!takesMarks) return;
  for (const int32_t category : categories) {
    if (!isInCategory(queryInterface<IAssetTagCategories>(record), category)) assignCategory(record, category);
  }
}

/// But for those of its folder, of the archive or document that it is or lies in, and of its file's own keywords.
std::vector<int32_t> CCataloger::chosenCategoriesOf(IAssetTag* record) {
  const auto file = formerFile({.env = env_, .tag = record});
  const std::string folder = file ? platform::parentPath(file->path) : std::string();
  // Those keep its former name when it has got another one, and a document in an archive has one of its own.
  const auto name = textOf(queryInterface<IAssetInformation>(record), record_field_uid::kAssetName);
  const std::array endings{endingOf(file ? file->path : std::string()), endingOf(name.value_or(CXString()).toUtf8())};
  const auto isOfArchive = [&](int32_t category) {
    while (file && categoriesInUse_ && category != kTopLevelCategory) {
      CXString given;
      const bool isNamed = SUCCEEDED(categoriesInUse_->getCategoryName(category, &given));
      const std::string ending = endingOf(given.toUtf8());
      if ((isNamed && !ending.empty() && std::ranges::count(endings, ending) > 0) ||
          isNamedLike(catalog_, *categoriesInUse_, category, file->path)) {
        return true;
      }
      if (FAILED(categoriesInUse_->getParent(category, &category))) break;
    }
    return false;
  };
  std::vector<int32_t> categories = categoriesOf(queryInterface<IAssetTagCategories>(record));
  bool isInFolder = false;
  std::erase_if(categories, [&](int32_t category) {
    const bool isFolder = categoriesInUse_ && (isOnlyFolder(catalog_, *categoriesInUse_, category, folder) ||
                                               isBroughtFolder(catalog_, *categoriesInUse_, category, folder));
    isInFolder |= isFolder;
    return isFolder || notes_->isOfKeyword(record, category) || isOfArchive(category);
  });
  // The folder may have got another name after the file had gone. Its category has followed it, and the record has not.
  if (!isInFolder) {
    std::erase_if(categories, [&](int32_t category) { return isPresentFolder(catalog_, categoriesInUse_, category); });
  }
  return categories;
}

/// `copy` is null for what lies inside a copied asset.
bool CCataloger::rememberSource(IAssetInformation* record, const SourceAsset& source, IAssetAccess* copy,
                                CCatalogerAssetTag* tag) {
  return readOriginalCatalogingAssetInfo(source.asset, tag) &&
         (!copy || rememberCopiedState(record, KnownState::describeSource(source.asset, source.state), copy));
}

bool CCataloger::readOriginalCatalogingAssetInfo(IAssetAccess* source, CCatalogerAssetTag* tag) {
  using namespace record_field_uid;
  const HostModuleScope host(tag);
  if (wants(tag, kSourceAssetID) || wants(tag, kSourceAssetName)) {
    AssetBaseInfo info;
    if (!GetAssetBaseInfo(source, &info)) return false;
    if (info.assetID) tag->setLong(kSourceAssetID, static_cast<int32_t>(*info.assetID));
    if (!info.name.isEmpty()) tag->setString(kSourceAssetName, info.name);
  }
  if (!wants(tag, kSourceAssetRef)) return true;
  const auto asset = assetOf(env_, source);
  nameDiskIn(catalog_, asset);
  const auto reference = saveAsset(asset);
  return reference &&
         SUCCEEDED(tag->setBinary(kSourceAssetRef, reference->data(), static_cast<uint32_t>(reference->size())));
}

/// Otherwise its next version, and what lies inside it, would pass for others. False for a record with contents that
/// may not be changed.
bool CCataloger::followSource(IAssetAccess* source, int32_t recordID) {
  const ErrorSilencer quiet;
  const auto remember = [this](const CInterfacePtr<IAssetTag>& record, IAssetAccess* asset) {
    const auto tag = newTag();
    const auto values = record.as<IAssetInformation>();
    CXString state;
    return asset && SUCCEEDED(tag->initialize(values, CatalogingStep::kUpdating)) &&
           readOriginalCatalogingAssetInfo(asset, tag) && GetAssetModID(asset, &state) &&
           KnownState(env_, catalog_, values).followSource(KnownState::describeSource(asset, state)) &&
           duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false);
  };
  const auto sourceOf = [](const CInterfacePtr<IAssetTag>& record) {
    return readBinaryValue(record.as<IAssetInformation>(), record_field_uid::kSourceAssetRef);
  };
  const auto record = fetchRecord(nullptr, recordID);
  if (!record) return false;
  const auto inside = SubAssetLinks(env_, [this](int32_t id) { return fetchRecord(nullptr, id); }).recordsBelow(record);
  const auto file = remember(record, source) ? sourceOf(record) : std::nullopt;
  if (!file) return inside.empty();
  for (const int32_t id : inside) {
    const auto inner = fetchRecord(nullptr, id);
    const auto former = inner ? sourceOf(inner) : std::nullopt;
    const auto present = former ? referenceInFile(*former, *file) : std::nullopt;
    if (present) remember(inner, accessOf(loadAsset(env_, *present)));
  }
  return true;
}

/// A letter that has come to the place of one that was renamed or filed leaves that one its record.
void CCataloger::followSources(IAssetAccess* source, Matches* found) {
  std::erase_if(found->records, [&](int32_t id) {
    if (found->moved.contains(id)) return !followSource(source, id);
    const auto replaced = found->replaced.find(id);
    const auto former =
        replaced == found->replaced.end() ? nullptr : matching_->findReplaced(id, source, replaced->second);
    if (former) followSource(former, id);
    return former != nullptr;
  });
}

bool CCataloger::rememberCopiedState(IAssetInformation* record, const CXString& sourceState, IAssetAccess* copy) {
  CXString copyState;
  return GetAssetModID(copy, &copyState) && KnownState(env_, catalog_, record).rememberCopy(sourceState, copyState);
}

bool CCataloger::runPlugIns(IAssetAccess* filterSource, IAssetAccess* asset, IAssetTag* record,
                            CCatalogerAssetTag* tag) {
  // What changes from here on may be missing in the record, which must not pass for up to date then.
  CXString state;
  if (!GetAssetModID(asset, &state)) return false;
  state = KnownState::toKeep(asset, state);
  const bool readsFile = !(flags_ & kCatalogingStoreOnly);
  // This also opens the files that come next.
  if (readsFile && readAhead_) tag->setReadAhead(readAhead_->take(filterSource));
  const CancelScope cancel(progress_ ? progress_->cancelToken() : std::stop_token());
  const platform::ReadFaults faults;
  const bool described = (!readsFile || runFilters(filterSource, asset, tag)) &&
                         SUCCEEDED(env_->assetStoreMgr->GetAssetInformation(asset, tag));
  // A bridge that finds no side file does not fail the record.
  if (described) env_->assetStoreMgr->ReadMetadata(asset, catalogReference_, idOf(record), tag);
  checkCanceled();
  // A drawing may have been broken off, and its record would pass for up to date with half a picture.
  if (canceled_) return fail(Error::kUserCancel);
  if (faults.first() != 0) return failToRead(filterSource, faults.first());
  if (!described) return false;

  const auto values = queryInterface<IAssetInformation>(record);
  if (hasValue(values, record_field_uid::kAssetModificationID)) {
    values->setString(record_field_uid::kAssetModificationID, state);
  }
  // A value that did not fit must not stand in for the reason why saving fails.
  if (!isPendingError(Error::kUserCancel)) uerIgnoreError();
  return true;
}

bool CCataloger::runFilters(IAssetAccess* filterSource, IAssetAccess* asset, CCatalogerAssetTag* tag) {
  // The filter for any file would take it, and its record would pass for up to date from then on.
  if (!checkMayRead(filterSource)) return false;
  const auto filters = env_->filterMgr.as<IFilterMgr4>();
  return SUCCEEDED(filters ? filters->GetAssetInformation2(filterSource, asset, tag)
                           : env_->filterMgr->GetAssetInformation(filterSource, tag));
}

bool CCataloger::assignCategory(IAssetTag* record, int32_t categoryID) {
  if (categoryID == kNoCategory) return true;
  const auto assignments = queryInterface<IAssetTagCategories>(record);
  return assignments && SUCCEEDED(assignments->addCategory(categoryID));
}

bool CCataloger::postProcessSaveAssetTag(IAssetTag* record, IAssetAccess* asset, const Placement& place) {
  if (!place.parentAsset || !place.parentRecord) return true;
  if (place.found) place.found->emplace_back(idOf(record), getAssetName(asset).value_or(CXString()));
  return (place.found ||
          addContainmentLink(env_, place.parentRecord, record_field_uid::kRelatedSubAssets, record, asset)) &&
         addContainmentLink(env_, record, record_field_uid::kRelatedMasterAssets, place.parentRecord,
                            place.parentAsset);
}
