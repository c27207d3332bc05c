// Changes the categories of one catalog for the session's user, and keeps the metadata in the assets in step. Failures
// are left in the thread's error state, and what was done before one stays. Main thread only.
#pragma once

#include <map>
#include <span>

#include "apps/folionix/categories/category_section.h"

class CPictaraSession;
struct CAppEnv;
struct IAssetTag;
struct IProgress;

enum class DeletionMode { kFromCatalog, kFromView };

class CategoryEditor {
 public:
  CategoryEditor(CPictaraSession* session, std::shared_ptr<CCategoryRec> section)
      : session_(session), section_(std::move(section)), categories_(section_->GetCategories()) {}

  /// For the whole catalog, or else for the category, which may be the root row.
  bool Allows(const CXString& permission, int32_t categoryID = kRootCategory) const;
  bool CanCreateUnder(int32_t categoryID) const;
  /// Whether a category of `source` may be moved or copied onto the row.
  bool CanTake(CCategoryRec& source, int32_t sourceID, int32_t targetID) const;

  /// Where the catalog asks for unique names, these two append a number as needed.
  std::optional<int32_t> Create(int32_t underID, const CXString& name);
  /// A related category that stands for this one.
  std::optional<int32_t> Duplicate(int32_t categoryID);
  /// The master state follows the name.
  bool Rename(int32_t categoryID, const CXString& name);
  /// With all below it, and the related categories that stand for any of them. Nothing goes when the user may not
  /// delete them all. False also after a cancel.
  bool Delete(int32_t categoryID, DeletionMode mode, IProgress* progress);
  /// All that would go, each one behind what goes with it. From the catalog, this is also what the view hides.
  std::vector<int32_t> BranchOf(int32_t categoryID, DeletionMode mode) const;
  /// Moves a category of this catalog, and copies one of another with all below it. The related categories there wait.
  /// What lies below a master category joins that of the same name here, as in an import.
  bool Take(CCategoryRec& source, int32_t sourceID, int32_t targetID);
  /// Copies the related categories of all that was taken. They stand for the copies of their originals, or else for
  /// what has the original's path here. Without either they become ordinary ones.
  bool TakeRelated();
  bool Assign(int32_t categoryID, IAssetTag* record);

  /// The default asset-handling environment; null when there is none.
  CAppEnv* Environment() const;
  /// Asks for the password of a catalog that has one, before its first change.
  bool Unlock() const;

 private:
  CXString UniqueName(const CXString& proposed) const;
  int32_t OriginalOf(int32_t categoryID) const;
  bool CheckMayDelete(int32_t categoryID) const;
  bool DeleteOne(int32_t categoryID, DeletionMode mode);
  std::optional<int32_t> CreateLike(ICategories* source, const CategoryRow& model, int32_t parentID);
  /// The category that is already there: the master category, or the one of that name below the parent.
  std::optional<int32_t> FindLike(const CategoryRow& model, int32_t parentID) const;
  bool CopySubtree(CCategoryRec& source, int32_t sourceID, int32_t parentID);

  struct WaitingCategory {
    CategoryRow model;
    int32_t parentID;
    CategoryKey original;
    CXString originalPath;
  };
  void LetWait(const CategoryRow& related, int32_t parentID);
  /// 0 when there is none.
  int32_t OriginalFor(const WaitingCategory& related) const;

  CPictaraSession* const session_;
  const std::shared_ptr<CCategoryRec> section_;
  const CInterfacePtr<ICategories> categories_;
  /// What was copied from other catalogs, by its key there.
  std::map<CategoryKey, int32_t> copies_;
  std::vector<WaitingCategory> related_;
};

namespace categories {

/// A progress dialog that can be cancelled; null when none can be made.
CInterfacePtr<IProgress> newProgress(const CXString& title, int32_t steps);
/// False once the user has cancelled. `progress` may be null.
bool step(IProgress* progress, const CXString& text = {});

}  // namespace categories
