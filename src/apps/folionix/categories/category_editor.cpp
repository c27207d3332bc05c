/*
 * Changes a catalog's category tree through the interface that the section hands out, and keeps
 * the category metadata beside it up to date where an environment exists. Methods that edit call
 * Unlock() before their first change and stop at the first failure without undoing earlier steps.
 * Deleting first collects the whole branch and then removes it with dependents ahead of what they
 * depend on. A drop from another catalog runs in two stages: Take() copies ordinary categories and
 * records each copy in copies_, while related ones are queued in related_. TakeRelated() then
 * resolves the queue against copies_, so it belongs after the last Take() of a drop.
 */
#include "apps/folionix/categories/category_editor.h"

#include <unordered_set>

#include "apps/folionix/categories/texts.h"
#include "apps/folionix/shell/write_access.h"
#include "base/com/registry.h"
#include "base/error/error_codes.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/session/pictara_session.h"
#include "operations/saving/category_metadata.h"
#include "operations/saving/record_saving.h"
#include "services/databases/category_deletion.h"
#include "services/permissions/permission_helper.h"
#include "services/users/user_context.h"

namespace {

/// On a server, any name with the prefix makes a master category.
bool isMasterName(ICatalog* catalog, const CXString& name) {
  // These three names count in every catalog. Other names with the prefix need a catalog that
  // reports itself as remote, and a failed query counts as not remote.
  if (name == u"$Categories" || name == u"$Keywords" || name == u"$Sources") return true;
  bool remote = false;
  return name.startsWith(u"$") && SUCCEEDED(catalog->getIsRemote(&remote)) && remote;
}

// Reads the flags from the layout pack of the catalog. When the layout or the flags can't be had,
// the flags are 0 and the result is kStoreOnly, so kNeverAsk is chosen only on an explicit flag.
tWriteMetaMode writeModeOfCategoriesField(ICatalog* catalog) {
  CInterfacePtr<ITableLayout> layout;
  CInterfacePtr<IPack> options;
  const ErrorSilencer silence;
  if (SUCCEEDED(catalog->getRecordLayout(layout.out()))) layout->getLayoutPack(options.out());
  const int32_t flags = packs::find<int32_t>(options, field_property::kFlags).value_or(0);
  return flags & field_flag::kLinkWhenSaving ? tWriteMetaMode::kNeverAsk : tWriteMetaMode::kStoreOnly;
}

/// The categories below, and the related ones that stand for it.
void addDependents(ICategories& tree, int32_t categoryID, std::vector<int32_t>& dependents) {
  // Both loops run from the last index down to 0. The callers' vector is only appended to, so it
  // can double as the work stack of BranchOf().
  int32_t count = 0;
  int32_t next = 0;
  tree.countKids(categoryID, &count);
  while (count > 0 && SUCCEEDED(tree.getIndKid(categoryID, --count, &next))) dependents.push_back(next);
  // The first loop can stop early on a failure and leave a rest in the count. Without the reset, a
  // failing countAliases could let that rest pass for a number of related categories.
  count = 0;
  tree.countAliases(categoryID, &count);
  while (count > 0 && SUCCEEDED(tree.getIndAlias(categoryID, --count, &next))) dependents.push_back(next);
}

}  // namespace

namespace categories {

// A dialog that was made but could not be initialised or given its maximum is dropped too. Callers
// can hand the null on, because step() takes it as "no progress shown, go on".
CInterfacePtr<IProgress> newProgress(const CXString& title, int32_t steps) {
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  const bool ready =
      progress && SUCCEEDED(progress->init(&title, true, true)) && SUCCEEDED(progress->setMaximum(steps));
  return ready ? progress : nullptr;
}

// Counts one step before the work it announces is done, so a cancel seen here still spares the
// item named in the text. An empty text leaves the former one standing. If the cancel state can't
// be read, the work goes on.
bool step(IProgress* progress, const CXString& text) {
  if (!progress) return true;
  bool cancelled = false;
  progress->addValue(1);
  if (!text.isEmpty()) progress->setText(text);
  progress->isCancelled(&cancelled);
  return !cancelled;
}

}  // namespace categories

CAppEnv* CategoryEditor::Environment() const {
  const ErrorSilencer silence;
  CAppEnv* environment = nullptr;
  return session_->getDefaultAppEnvByICatalog(section_->GetCatalog(), &environment) ? environment : nullptr;
}

bool CategoryEditor::Unlock() const { return shell::unlockForEditing(section_->GetCatalog()); }

// ---- Permissions

bool CategoryEditor::Allows(const CXString& permission, int32_t categoryID) const {
  // The right for the whole catalog is tried first and is enough by itself. The root row has no
  // category of its own to ask about, so there only the first test counts.
  return CPermissionHelper::hasPermission(session_, section_->GetCatalog(), permission) ||
         (categoryID != kRootCategory &&
          CPermissionHelper::hasPermission(session_, categories_, categoryID, permission));
}

// Refuses rows that are unknown, inaccessible or related, and those for which the section names no
// parent. Permission is asked last, once the row itself qualifies.
bool CategoryEditor::CanCreateUnder(int32_t categoryID) const {
  const auto row = section_->Describe(categoryID);
  if (!row || row->isInaccessible() || row->isRelated() || !section_->ParentFor(categoryID)) return false;
  // A user who sees only chosen categories would not see a new one at the top.
  const ErrorSilencer silence;
  bool restricted = false;
  const CUserContext* user = session_->peekUserContext();
  if (row->isRoot() && user && user->hasCategoryPreselection(&restricted, section_->GetCatalog()) && restricted) {
    return false;
  }
  return Allows(permission::kCreateCategories, categoryID);
}

// A drop from another catalog is a copy, so rights at the target suffice. Within one catalog it is
// a move, which also needs the right to modify the source.
bool CategoryEditor::CanTake(CCategoryRec& source, int32_t sourceID, int32_t targetID) const {
  if (sourceID == kRootCategory || !CanCreateUnder(targetID)) return false;
  if (!section_->IsSameCatalog(source)) return true;
  bool allowed = targetID == kRootCategory;
  // A category can't be moved onto itself or below itself, as the branch would then hang from its
  // own descendant. The root is exempt, since it lies below nothing.
  if (!allowed) allowed = targetID != sourceID && !section_->IsBelow(targetID, sourceID);
  // The right is asked through a temporary editor on the source's own section, because that
  // section may show the category while this one doesn't.
  return allowed && CategoryEditor(session_, source.shared_from_this()).Allows(permission::kModifyCategories, sourceID);
}

// ---- Creating and renaming

CXString CategoryEditor::UniqueName(const CXString& proposed) const {
  // Each try is built from the proposed name and not from the previous try: with "Birds" and
  // "Birds 1" taken, the result is "Birds 2", not "Birds 1 1". If the catalog doesn't ask for
  // unique names, or its properties can't be read, the proposal comes back unchanged. A failing
  // lookup ends the search with the name reached so far.
  CInterfacePtr<ICatalogProperties> properties;
  bool unique = false;
  if (SUCCEEDED(section_->GetCatalog()->getPropertiesObject(properties.out()))) {
    properties->getKeepCategoryNamesUnique(&unique);
  }
  CXString name = proposed;
  bool taken = false;
  for (int32_t number = 1; unique && SUCCEEDED(categories_->categoryNameExists(name, &taken)) && taken; ++number) {
    name = CXString::formatted(u"%s %d", proposed, number);
  }
  return name;
}

// Gives the ID itself for an ordinary category and also when the lookup fails, so callers can use
// the result without a further test.
int32_t CategoryEditor::OriginalOf(int32_t categoryID) const {
  int32_t originalID = 0;
  bool related = false;
  return SUCCEEDED(categories_->getAliasOriginal(categoryID, &originalID, &related)) && related ? originalID
                                                                                                : categoryID;
}

std::optional<int32_t> CategoryEditor::Create(int32_t underID, const CXString& name) {
  const auto parentID = section_->ParentFor(underID);
  int32_t id = 0;
  if (!Unlock() || !parentID || FAILED(categories_->createCategory(*parentID, UniqueName(name), &id)))
    return std::nullopt;
  return id;
}

// The new category is placed beside the given one but stands for its original. Duplicating a
// related category therefore adds a second one for the same original instead of a chain. The name
// comes from the original, or from the given category if the original's can't be read.
std::optional<int32_t> CategoryEditor::Duplicate(int32_t categoryID) {
  const int32_t originalID = OriginalOf(categoryID);
  int32_t parentID = 0;
  int32_t id = 0;
  CXString name;
  if (!Unlock() || FAILED(categories_->getParent(categoryID, &parentID)) ||
      (FAILED(categories_->getCategoryName(originalID, &name)) &&
       FAILED(categories_->getCategoryName(categoryID, &name)))) {
    return std::nullopt;
  }
  name = UniqueName(name + u' ' + moduleString(categories::Text::kRelatedMark));
  if (FAILED(categories_->createRelatedCategory(parentID, originalID, name, &id))) return std::nullopt;

  // The category exists by now, so a missing environment or trouble with its metadata no longer
  // changes the result.
  const ErrorSilencer silence;
  if (CAppEnv* environment = Environment()) {
    duReadCategoryMetadata(environment, section_->GetCatalog(), categories_.get(), id);
  }
  return id;
}

// The old row is fetched before the renaming, because its master state decides whether a
// conversion is needed. For example, "Places" renamed to "$Keywords" becomes a master category,
// and the way back makes it a normal one. If only the conversion fails, the result is false
// although the new name stays.
bool CategoryEditor::Rename(int32_t categoryID, const CXString& name) {
  const auto before = section_->Describe(categoryID);
  if (!before || !Unlock() || FAILED(categories_->renameCategory(categoryID, name))) return false;
  if (isMasterName(section_->GetCatalog(), name)) {
    return before->isMaster() || SUCCEEDED(categories_.as<ICategories2>()->makeMasterCategory(categoryID, false));
  }
  return !before->isMaster() || SUCCEEDED(categories_->makeNormalCategory(categoryID));
}

// ---- Deleting

/// Otherwise the part before the first refusal would be gone.
bool CategoryEditor::CheckMayDelete(int32_t categoryID) const {
  // The right for the whole catalog makes the walk through the branch unnecessary. Otherwise each
  // category of the branch must allow its own deletion, including related ones that lie elsewhere
  // in the tree.
  if (!duCheckCategoryDeletion(section_->GetCatalog(), categoryID)) return false;
  if (Allows(permission::kDeleteCategories)) return true;
  const auto all = cataloging::categoriesInUse(section_->GetCatalog(), categories_);
  return std::ranges::all_of(BranchOf(categoryID, DeletionMode::kFromCatalog), [&](int32_t id) {
    return CPermissionHelper::checkPermission(session_, all, id, permission::kDeleteCategories);
  });
}

// The metadata go first, while the ID still names an existing category. Removing a category from
// the view leaves it in the catalog, so its metadata stay untouched.
bool CategoryEditor::DeleteOne(int32_t categoryID, DeletionMode mode) {
  if (CAppEnv* environment = mode == DeletionMode::kFromCatalog ? Environment() : nullptr) {
    const ErrorSilencer silence;
    duRemoveCategoryMetadata(environment, section_->GetCatalog(), categories_.get(), categoryID);
  }
  const ErrorKeeper keepErrors;
  if (SUCCEEDED(mode == DeletionMode::kFromCatalog
                    ? categories_->deleteCategory(categoryID)
                    : categories_.as<IEnterpriseCategories>()->removeCategoryFromView(categoryID))) {
    return true;
  }
  // Somebody else has been quicker.
  if (!isPendingError(Error::kRecordNotFound) && !isPendingError(Error::kCategoryNotFound)) return false;
  // The category is gone, which is what was wanted. The pending error has to be dropped, or it
  // would be left behind a result of true.
  uerIgnoreError();
  return true;
}

// Walks the tree with its own stack and lists an ID only after all that was pushed above it. Say 5
// has the kids 6 and 7 and the related category 9: the stack becomes 5, 7, 6, 9 and the result 9,
// 6, 7, 5.
std::vector<int32_t> CategoryEditor::BranchOf(int32_t categoryID, DeletionMode mode) const {
  const auto tree =
      mode == DeletionMode::kFromView ? categories_ : cataloging::categoriesInUse(section_->GetCatalog(), categories_);
  std::vector<int32_t> branch;
  std::vector<int32_t> pending{categoryID};
  std::unordered_set<int32_t> opened;
  while (!pending.empty()) {
    const int32_t id = pending.back();
    // At first sight an ID stays on the stack and its dependents go on top; at the next sight it
    // is taken off and listed. The set also keeps circular relations from running forever. An ID
    // pushed from two places is opened once but listed for each push.
    if (opened.insert(id).second) {
      addDependents(*tree, id, pending);
      continue;
    }
    pending.pop_back();
    branch.push_back(id);
  }
  return branch;
}

// Asking for the root does nothing and counts as success. Removal from the view skips
// CheckMayDelete(), since the catalog keeps its categories.
bool CategoryEditor::Delete(int32_t categoryID, DeletionMode mode, IProgress* progress) {
  if (categoryID == kRootCategory) return true;
  if (!Unlock() || (mode == DeletionMode::kFromCatalog && !CheckMayDelete(categoryID))) return false;
  // The list is complete before the first deletion, so the walk never meets a half-deleted tree.
  // Rows that can't be described are passed over, such as those that are already gone, and master
  // categories stay in the view.
  for (const int32_t id : BranchOf(categoryID, mode)) {
    const auto row = section_->Describe(id);
    if (!row || (mode == DeletionMode::kFromView && row->isMaster())) continue;
    if (!categories::step(progress, row->name) || !DeleteOne(id, mode)) return false;
  }
  return true;
}

// ---- Drops

std::optional<int32_t> CategoryEditor::CreateLike(ICategories* source, const CategoryRow& model, int32_t parentID) {
  // The model's ID is valid only in the source tree, so places are read there and the new category
  // is made in this one. If the place can't be read, nothing is created.
  const int32_t modelID = model.key.categoryID;
  int32_t id = 0;
  int32_t volume = 0;
  int32_t directory = 0;
  CXString place;
  bool created = false;
  // A master category is known by its exact name, so no number may be added to it.
  const CXString name = model.isMaster() ? model.name : UniqueName(model.name);
  switch (static_cast<CategoryType>(model.flags & kwKindBits)) {
    case CategoryType::kFolder:
      created = SUCCEEDED(source->getWindowsFolder(modelID, &place)) &&
                SUCCEEDED(categories_->createWindowsDirectoryCategory(parentID, place, name, &id));
      break;
    case CategoryType::kURI:
      created = SUCCEEDED(source->getURLFolder(modelID, &place)) &&
                SUCCEEDED(categories_->createURLDirectoryCategory(parentID, place, name, &id));
      break;
    case CategoryType::kNumbered:
      created = SUCCEEDED(source->getMacDirectory(modelID, &volume, &directory)) &&
                SUCCEEDED(categories_->createMacDirectoryCategory(parentID, volume, directory, name, &id));
      break;
    default:
      created = SUCCEEDED(categories_->createCategory(parentID, name, &id));
  }
  // If this step fails, the caller gets no ID, though the category has been created.
  if (created && model.isMaster()) created = SUCCEEDED(categories_.as<ICategories2>()->makeMasterCategory(id, false));
  return created ? std::optional(id) : std::nullopt;
}

std::optional<int32_t> CategoryEditor::FindLike(const CategoryRow& model, int32_t parentID) const {
  const ErrorSilencer silence;
  const auto tree = cataloging::categoriesInUse(section_->GetCatalog(), categories_);
  int32_t id = kTopLevelCategory;
  uint32_t flags = 0;
  // A master category is looked up in the whole catalog, others only directly below the parent.
  // The comparison with S_OK keeps other success codes from counting as a hit.
  const bool found = model.isMaster() ? SUCCEEDED(tree.as<ICategories2>()->findMasterCategory(model.name, &id))
                                      : tree->getNamedKid(parentID, model.name, &id) == S_OK;
  if (!found || id <= kTopLevelCategory || FAILED(tree.as<ICategories2>()->getCategoryType(id, &flags))) {
    return std::nullopt;
  }
  // An ordinary category and a related one of the same name don't replace each other.
  return model.isRelated() == ((flags & kwAlias) != 0) ? std::optional(id) : std::nullopt;
}

// Works from a stack of pairs, each a source category and the ID of its new parent. Kids are
// pushed only once their parent's copy exists, so the second half of a pair is always valid here.
// Joining is decided once by the top category and then holds for the whole branch.
bool CategoryEditor::CopySubtree(CCategoryRec& source, int32_t sourceID, int32_t parentID) {
  // A catalog has each master category once. Below another one of that name, nothing would be shown on its tab.
  const auto top = source.Describe(sourceID);
  const bool joins = top && top->isMaster();
  std::vector<std::pair<int32_t, int32_t>> pending{{sourceID, parentID}};
  while (!pending.empty()) {
    const auto [modelID, newParentID] = pending.back();
    pending.pop_back();
    const auto model = source.Describe(modelID);
    const auto present = model && joins ? FindLike(*model, newParentID) : std::nullopt;
    // The original may be copied later in this drop, or by the next Take(), so a link can't be
    // made yet. What lies below a related category is not followed.
    if (model && model->isRelated()) {
      if (!present) LetWait(*model, newParentID);
      continue;
    }
    const auto copy = present || !model ? present : CreateLike(source.GetCategories(), *model, newParentID);
    if (!copy) return false;
    // Categories that were already there are recorded too, so related ones can be tied to them as
    // well.
    copies_[model->key] = *copy;
    for (const int32_t kid : source.GetKids(modelID)) pending.emplace_back(kid, *copy);
  }
  return true;
}

// Original starts as the related category's own key, which supplies the catalog part; only the
// category ID is then replaced. The path is read now from the source tree, to be compared with
// paths in this one later.
void CategoryEditor::LetWait(const CategoryRow& related, int32_t parentID) {
  const ErrorSilencer silence;
  ICategories& tree = *related.section->GetCategories();
  WaitingCategory waiting{.model = related, .parentID = parentID, .original = related.key, .originalPath = {}};
  bool isRelated = false;
  tree.getAliasOriginal(related.key.categoryID, &waiting.original.categoryID, &isRelated);
  tree.getCategoryPath(waiting.original.categoryID, &waiting.originalPath);
  related_.push_back(std::move(waiting));
}

// A copy made in this drop wins over a category that merely has the same path.
int32_t CategoryEditor::OriginalFor(const WaitingCategory& related) const {
  const auto copy = copies_.find(related.original);
  if (copy != copies_.end()) return copy->second;
  const ErrorSilencer silence;
  int32_t id = 0;
  CXString path;
  // A search by path also finds by name alone.
  const bool found = !related.originalPath.isEmpty() &&
                     SUCCEEDED(categories_->findCategoryByPath(related.originalPath, kTopLevelCategory, &id)) &&
                     SUCCEEDED(categories_->getCategoryPath(id, &path)) && path == related.originalPath;
  return found ? id : 0;
}

bool CategoryEditor::TakeRelated() {
  // The exchange empties the queue before the work starts, so a second call can't create the same
  // categories again. After a failure the rest of the queue is dropped as well.
  return std::ranges::all_of(std::exchange(related_, {}), [this](const WaitingCategory& related) {
    const int32_t originalID = OriginalFor(related);
    int32_t id = 0;
    return originalID == 0
               ? CreateLike(related.model.section->GetCategories(), related.model, related.parentID).has_value()
               : SUCCEEDED(categories_->createRelatedCategory(related.parentID, originalID,
                                                              UniqueName(related.model.name), &id));
  });
}

// Takes the row of the dragged category before anything changes, since its key is needed
// afterwards to find the copy.
bool CategoryEditor::Take(CCategoryRec& source, int32_t sourceID, int32_t targetID) {
  const auto parentID = section_->ParentFor(targetID);
  const auto dragged = source.Describe(sourceID);
  if (!parentID || !dragged || !Unlock()) return false;
  if (dragged->isMaster() && *parentID != kTopLevelCategory) {
    return fail(categories::CategoryError::kMasterBelowTopLevel, dragged->name);
  }
  // The source does the moving, since the category may be hidden in this window.
  const bool moves = section_->IsSameCatalog(source);
  if (moves && FAILED(source.GetCategories()->moveCategory(sourceID, *parentID))) return false;
  if (!moves && !CopySubtree(source, sourceID, *parentID)) return false;
  const auto copy = copies_.find(dragged->key);
  // After a move the ID is unchanged; after a copy it comes from copies_. A dragged category that
  // is itself related only waits at this point and has no entry, so kTopLevelCategory stands for
  // "no metadata to write yet".
  const int32_t changedID = moves ? sourceID : copy == copies_.end() ? kTopLevelCategory : copy->second;
  if (CAppEnv* environment = changedID == kTopLevelCategory ? nullptr : Environment()) {
    duWriteCategoryMetadata(environment, section_->GetCatalog(), categories_.get(), changedID);
  }
  return true;
}

// The asset is given the original, even when it was dropped on a related category. The environment
// is fetched directly and not through Environment(), because here its absence makes the whole call
// fail. The category is added to the record before the save that stores it.
bool CategoryEditor::Assign(int32_t categoryID, IAssetTag* record) {
  const auto assigned = queryInterface<IAssetTagCategories>(record);
  CAppEnv* environment = nullptr;
  return assigned && Unlock() && SUCCEEDED(assigned->addCategory(OriginalOf(categoryID))) &&
         session_->getDefaultAppEnvByICatalog(section_->GetCatalog(), &environment) &&
         duSaveAssetTag(environment, record, writeModeOfCategoriesField(section_->GetCatalog()), true);
}
