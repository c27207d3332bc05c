#include <array>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/text/number_text.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/import_source.h"
#include "operations/saving/category_metadata.h"
#include "services/utilities/utils.h"
#include "ui/dialogs/generic_dialogs.h"

using namespace category_field_uid;

namespace {

enum Kind : int32_t {
  kUnknown = -1,
  kNormal = 0,
  kAlias = 4,
  kMacFolder = 8,
  kFolder = 24,
  kURLFolder = 40,
  kMaster = 64
};

constexpr int32_t kOrphanSuffix = 32824;
constexpr int32_t kKeepOrphans = 32825;
constexpr int32_t kTopLevel = 0;

int32_t numberIn(const CXString& token) { return text::parseInteger(token.toUtf8()); }

/// How a line has come by its category.
enum class Origin : uint8_t {
  kCreated,
  kPresent,   ///< The catalog had it.
  kNamesake,  ///< The catalog has it elsewhere, and takes no second one of the name. It may mean something else.
  kTwin,      ///< An earlier line has it too, perhaps from another catalog.
};

/// The IDs are those of the exporting catalog.
struct CategoryLine {
  CXString name;
  int32_t kind = kNormal;
  int32_t id = 0;
  std::optional<int32_t> parent;
  CXString parentName;
  int32_t original = 0;
  int32_t volume = 0;
  int32_t directory = 0;
  CXString folder;
  CXString url;
};

class CategoryImporter {
 public:
  CategoryImporter(ImportSource& source, bool merge) : source_(source), tree_(source.categories), merge_(merge) {}

  bool run() {
    const bool read = readLines();
    // Also after a fault or a cancel: no alias is left waiting for its original.
    const bool resolved = resolveAliasKWs();
    source_.showCategories(imported);
    return read && resolved && source_.checkAllWasRead();
  }

  /// When it was to be copied, only the copy.
  std::optional<int32_t> first() const {
    const bool isKnown = !imported.empty() && (merge_ || copies_.contains(imported.front()));
    return isKnown ? std::optional(imported.front()) : std::nullopt;
  }

  std::vector<int32_t> imported;

 private:
  struct ReadLine {
    int64_t number;
    ImportSource::Tokens tokens;
    CategoryLine category;
  };

  bool readLines() {
    while (!source_.isEndOfStream()) {
      auto tokens = source_.readLine();
      if (!tokens) return false;
      source_.restoreLineBreaks(*tokens);
      auto category = source_.hasFixedColumns() ? parseV4(*tokens) : parseV5(*tokens);
      if (!category) return source_.refuseLine();
      if (category->name.isEmpty()) continue;

      ReadLine line{source_.lineNumber(), std::move(*tokens), std::move(*category)};
      const CXString name = line.category.name;
      if (const auto parent = parentToWaitFor(line.category)) {
        waiting_[*parent].push_back(std::move(line));
      } else if (!importWithWaiting(std::move(line))) {
        return false;
      }
      if (!source_.showProgress(name)) return true;
    }
    return importOrphans();
  }

  /// Who has sorted the list by names has put categories before those that they lie in.
  std::optional<int32_t> parentToWaitFor(const CategoryLine& line) const {
    const bool isKnown = !line.parent || *line.parent == kTopLevel || newIDs_.contains(*line.parent);
    return merge_ && !isKnown ? line.parent : std::nullopt;
  }

  /// A line, and those that have waited for it.
  bool importWithWaiting(ReadLine first) {
    std::vector<ReadLine> pending;
    pending.push_back(std::move(first));
    while (!pending.empty()) {
      const ReadLine line = std::move(pending.back());
      pending.pop_back();
      if (!importLine(line)) return false;
      auto below = waiting_.extract(line.category.id);
      if (below) std::ranges::move(below.mapped() | std::views::reverse, std::back_inserter(pending));
    }
    return true;
  }

  /// What has waited for a category that is in no line, with all below it.
  bool importOrphans() {
    std::unordered_set<int32_t> alsoWaiting;
    std::vector<int32_t> parents;
    for (const auto& [parent, lines] : waiting_) {
      parents.push_back(parent);
      for (const ReadLine& line : lines) alsoWaiting.insert(line.category.id);
    }
    // The others come with theirs, unless people have made them wait for each other.
    std::ranges::sort(parents, {}, [&](int32_t id) { return std::pair(alsoWaiting.contains(id), id); });
    for (const int32_t parent : parents) {
      auto orphans = waiting_.extract(parent);
      if (!orphans) continue;
      for (ReadLine& line : orphans.mapped()) {
        if (!importWithWaiting(std::move(line))) return false;
      }
    }
    return true;
  }

  bool importLine(const ReadLine& line) {
    const auto reported = source_.goBackTo(line.number);
    Origin origin = Origin::kPresent;
    const auto id = findOrCreate(line.category, &origin);
    if (!id) return false;
    const auto [known, isFirst] = origins_.emplace(*id, origin);
    if (!isFirst && origin == Origin::kPresent) origin = Origin::kTwin;
    imported.push_back(*id);
    const auto [former, isNew] = newIDs_.try_emplace(line.category.id, *id);
    // People may have put the copy of a line before it. The one that the catalog had is the original.
    if (!isNew && known->second == Origin::kPresent && origins_[former->second] == Origin::kCreated) {
      former->second = *id;
    }
    setValues(*id, line.tokens, origin);
    return true;
  }

  std::optional<CategoryLine> parseV5(const ImportSource::Tokens& tokens) const {
    if (tokens.size() <= source_.columns.size() || !source_.columnOf(kCategoryType)) return std::nullopt;
    const auto column = [&](const GUID& uid) {
      const auto index = source_.columnOf(uid);
      return index ? tokens[*index] : CXString();
    };
    const auto extra = std::span(tokens).subspan(source_.columns.size());
    const CategoryLine line{.name = column(kName),
                            .kind = numberIn(column(kCategoryType)),
                            .id = numberIn(extra[0]),
                            .parent = numberIn(extra.size() > 1 ? extra[1] : column(kParentID)),
                            .original = numberIn(extra.size() > 2 ? extra[2] : column(kOriginalID)),
                            .volume = numberIn(column(kMacintoshVolumeID)),
                            .directory = numberIn(column(kMacintoshDirectoryID)),
                            .folder = column(kWindowsFolderPath),
                            .url = column(kURLFolderPath)};
    return extra.size() <= (line.kind == kAlias ? 3u : 2u) ? std::optional(line) : std::nullopt;
  }

  std::optional<CategoryLine> parseV4(const ImportSource::Tokens& tokens) {
    enum Column : size_t { kOwnName, kParentName, kID, kParent, kLetter, kFirstNumber, kSecondNumber };
    const auto token = [&](Column column) { return column < tokens.size() ? tokens[column] : CXString(); };
    lastID_ = kID < tokens.size() ? numberIn(tokens[kID]) : lastID_ % INT32_MAX + 1;

    CategoryLine line{.name = tokens[kOwnName], .id = lastID_};
    sawParentID_ |= kParent < tokens.size();
    if (sawParentID_) line.parent = numberIn(token(kParent));
    line.parentName = token(kParentName);
    line.original = line.volume = numberIn(token(kFirstNumber));
    line.directory = numberIn(token(kSecondNumber));

    const CXString letter = kLetter < tokens.size() ? tokens[kLetter] : "N";
    line.kind = letter == "N" ? kNormal : letter == "A" ? kAlias : letter == "D" ? kMacFolder : kUnknown;
    const size_t last = line.kind == kMacFolder ? kSecondNumber : line.kind == kAlias ? kFirstNumber : kLetter;
    return tokens.size() <= last + 1 ? std::optional(line) : std::nullopt;
  }

  std::optional<int32_t> mapID(int32_t oldID) const {
    const auto found = newIDs_.find(oldID);
    return found == newIDs_.end() ? std::nullopt : std::optional(found->second);
  }

  std::optional<int32_t> findAnywhere(const CXString& name) const {
    const ErrorSilencer quiet;
    int32_t id = 0;
    return !name.isEmpty() && CUtils::getCategoryIDFromName(nullptr, tree_, name, &id) ? std::optional(id)
                                                                                       : std::nullopt;
  }

  /// A category that is copied is made anew, with all below it. What follows are the originals of its aliases, and the
  /// target may have these.
  bool isCopied(const CategoryLine& line) {
    const bool copied = !merge_ && (copied_.empty() || (line.parent && copied_.contains(*line.parent)));
    if (copied) copied_.insert(line.id);
    return copied;
  }

  /// Not by the line's own ID: people copy lines to make further categories of them.
  std::optional<int32_t> findOrCreate(const CategoryLine& line, Origin* origin) {
    const auto creating = lockNewCategories(databaseOf(source_.catalog));
    const int32_t parent =
        line.parent == kTopLevel
            ? kTopLevel
            : source_.asParent((line.parent ? mapID(*line.parent) : findAnywhere(line.parentName)).value_or(kTopLevel));
    int32_t id = 0;
    const bool isFolder = line.kind == kFolder && !line.folder.isEmpty();
    // Several folders may have the same name, side by side. And copies are at the top until all are there.
    const auto standsForAnother = [&] {
      return copies_.contains(id) || (isFolder && std::ranges::count(imported, id) > 0);
    };
    const bool copied = isCopied(line);
    if (const ErrorSilencer quiet; (isFolder && SUCCEEDED(tree_->findWindowsDirectoryCategory(line.folder, &id))) ||
                                   (!copied && source_.findKid(parent, line.name, &id) && !standsForAnother())) {
      if (!merge_) *origin = Origin::kNamesake;
      return id;
    }
    CategoryLine free = line;
    if (source_.uniqueCategoryNames) {
      // Neither is a folder meant by a name alone, nor does one take in what people have made.
      if (const ErrorSilencer quiet; !isFolder && SUCCEEDED(tree_->findCategoryByName(line.name, &id))) {
        source_.mergedByName = true;
        *origin = Origin::kNamesake;
        return id;
      }
      const auto former = findFreeName(parent, &free.name);
      if (former && !isFolder) return former;
    }
    *origin = Origin::kCreated;
    if (FAILED(create(free, parent, &id))) return std::nullopt;
    if (copied) copies_.insert(id);
    duReadCategoryMetadata(source_.env, source_.catalog, tree_, id);
    return id;
  }

  /// Numbers a name that another category has. Answers the one that an earlier import has made beside a folder's.
  std::optional<int32_t> findFreeName(int32_t parent, CXString* name) const {
    const ErrorSilencer quiet;
    const CXString original = *name;
    bool taken = false;
    std::optional<int32_t> former;
    for (int32_t number = 1; SUCCEEDED(tree_->categoryNameExists(*name, &taken)) && taken; ++number) {
      int32_t id = 0;
      *name = original + u' ' + CXString(number);
      const bool isKid = merge_ && !former && tree_->getNamedKid(parent, *name, &id) == S_OK;
      if (isKid && SUCCEEDED(tree_->findCategoryByName(*name, &id))) former = id;
    }
    return former;
  }

  HRESULT create(const CategoryLine& line, int32_t parent, int32_t* id) {
    switch (line.kind) {
      case kMacFolder:
        return tree_->createMacDirectoryCategory(parent, line.volume, line.directory, line.name, id);
      case kFolder:
        return tree_->createWindowsDirectoryCategory(parent, line.folder, line.name, id);
      case kURLFolder:
        return tree_->createURLDirectoryCategory(parent, line.url, line.name, id);
      case kNormal:
      case kAlias:
      case kMaster:
        break;
      default:
        return source_.refuseLine();
    }
    // An alias is an ordinary category until its original is known.
    const auto shared = merge_ ? queryInterface<IFolderCategories>(tree_) : nullptr;
    bool created = true;
    if (FAILED(shared ? shared->findOrCreateKid(parent, line.name, id, &created)
                      : tree_->createCategory(parent, line.name, id))) {
      return E_FAIL;
    }
    if (!created) return S_OK;
    if (line.kind == kAlias) aliases_.emplace_back(*id, line.original);
    return line.kind == kMaster ? queryInterface<ICategories2>(tree_)->makeMasterCategory(*id, false) : S_OK;
  }

  /// What is set for the folders of this catalog, and on this computer, is none of the file's business.
  static bool isSyncSetting(const GUID& field) {
    return std::ranges::count(std::array{kAutoSyncOn, kAutoSyncUser, kAutoSyncNextStart, kAutoSyncPeriod,
                                         kAutoSyncAssetHandlingSet, kAutoSyncPermissionsTemplate, kFolderReference},
                              field) > 0;
  }

  bool hasValue(int32_t id, const GUID& field) const {
    bool present = false;
    return FAILED(tree_->hasFieldValue(id, field, &present)) || present;
  }

  void setValues(int32_t id, const ImportSource::Tokens& tokens, Origin origin) const {
    const ErrorSilencer skipBadValues;
    const FieldValues values(source_.layout, tree_, id);
    for (size_t i = 0; i < source_.columns.size(); ++i) {
      // The fields that cannot be deleted are the ones that give the tree its structure.
      const auto& column = source_.columns[i];
      if (column.field &&
          (!duIsFieldDeletable(*column.field) || (origin != Origin::kCreated && isSyncSetting(*column.field)))) {
        continue;
      }
      const bool mayReplace = origin == Origin::kCreated || origin == Origin::kPresent;
      if (mayReplace || !column.field || !hasValue(id, *column.field)) {
        source_.setValue(values, i, tokens);
      } else if (origin == Origin::kTwin && !tokens[i].isEmpty() &&
                 values.formatFieldValue(*column.field, column.type) != tokens[i]) {
        source_.noteLeftOut(i);
      }
    }
  }

  bool resolveAliasKWs() {
    std::vector<int32_t> orphans;
    for (const auto& [alias, oldOriginal] : aliases_) {
      const ErrorSilencer quiet;
      const auto original = mapID(oldOriginal);
      if (!original || FAILED(tree_->makeRelatedCategory(alias, *original))) orphans.push_back(alias);
    }
    return orphans.empty() || importHandleUnresolvedAliases(orphans);
  }

  bool importHandleUnresolvedAliases(const std::vector<int32_t>& orphans) {
    const CXString question = CXString::formatted(moduleString(kKeepOrphans), static_cast<int32_t>(orphans.size()));
    const bool keep = !source_.isInteractive() || !updGetProductHasUI() ||
                      dlgShowDialog(kDlgIconQuestion, question, kDlgYes, kDlgNo) != kDlgNo;
    return std::ranges::all_of(orphans, [&](int32_t id) {
      if (!keep) {
        duRemoveCategoryMetadata(source_.env, source_.catalog, tree_, id);
        return SUCCEEDED(tree_->deleteCategory(id));
      }
      CXString name;
      return SUCCEEDED(tree_->getCategoryName(id, &name)) &&
             SUCCEEDED(tree_->renameCategory(id, name + u' ' + moduleString(kOrphanSuffix)));
    });
  }

  ImportSource& source_;
  ICategories* const tree_;
  const bool merge_;
  std::unordered_set<int32_t> copied_;           ///< By their old IDs.
  std::unordered_set<int32_t> copies_;           ///< By their new ones.
  std::unordered_map<int32_t, Origin> origins_;  ///< What the first line for each has found, also by their new IDs.
  std::unordered_map<int32_t, int32_t> newIDs_;
  std::unordered_map<int32_t, std::vector<ReadLine>> waiting_;  ///< By the old ID of their parent.
  std::vector<std::pair<int32_t, int32_t>> aliases_;            ///< The new ID, and the old one of the original.
  int32_t lastID_ = 0;
  bool sawParentID_ = false;
};

}  // namespace

bool CImport::ImportCategories(bool merge, int32_t* firstCategory, std::vector<int32_t>* categories) {
  CategoryImporter importer(*source_, merge);
  const bool succeeded = importer.run();
  if (firstCategory) *firstCategory = importer.first().value_or(-1);
  if (categories) categories->insert(categories->end(), importer.imported.begin(), importer.imported.end());
  return succeeded;
}
