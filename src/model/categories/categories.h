// A set of categories: all of a catalog, those directly below one, or those of one record. One thread uses it at a
// time; the catalog may close on any. Operations fail from then on.
//
// An `environment` names an asset handling set; the empty name is the catalog's default one.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/containers/list_of.h"
#include "model/fields/catalog_binding.h"

class CCatalogCollection;
class CCategory;
class CRecord;
struct IAssetTagCategories;

enum class tCategoriesKind : int32_t { kAll = 0, kSubCategories = 1, kOfRecord = 3 };

class CCategories final : public CObjectHeap {
 public:
  CCategories() : CObjectHeap("Categories") {}

  /// `id` is that of the parent (0 for the top level) or of the record. Only a record's set has a `record`.
  static bool createCategories(IRef* parent, CPictaraSession* session, CCatalogCollection* collection,
                               tCategoriesKind kind, int32_t id, CRecord* record, CCategories** categories);
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, tCategoriesKind kind,
                  int32_t id, CRecord* record);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return use() && binding_.getSession(session); }
  bool getParent(IRef** parent) const { return binding_.getParent(parent); }
  uint32_t hashCode() const;
  bool equals(const CCategories* other) const;

  bool countCategory(int32_t* count) const;
  bool getCategory(int32_t index, CCategory** category);
  bool getCategory(const CXString& name, CCategory** category);
  bool getCategoryByID(int32_t id, CCategory** category);
  bool findWindowsDirectoryCategory(const CXString& folder, CCategory** category);
  bool findMacOSDirectoryCategory(int32_t volumeID, int32_t directoryID, CCategory** category);
  bool findURLDirectoryCategory(const CXString& url, CCategory** category);
  /// The categories whose URL lies below this one.
  bool findURLSubCategoryIDs(const CXString& url, CListOf<int32_t>* ids) const;

  bool newCategory(CCategory** category);
  bool newCategory(const CXString& name, CCategory** category);
  bool newWindowsDirectoryCategory(const CXString& name, const CXString& folder, CCategory** category);
  bool newMacOSDirectoryCategory(const CXString& name, int32_t volumeID, int32_t directoryID, CCategory** category);
  bool newURLDirectoryCategory(const CXString& name, const CXString& url, CCategory** category);
  bool newRelatedCategory(const CXString& name, CCategory* target, CCategory** category);
  bool newMasterCategory(const CXString& name, CCategory** category);

  /// Copies a category of any catalog with all below it; a record's set assigns it. `category` may be null.
  bool addCategory(const CXString& environment, CCategory* source, CCategory** category);
  bool addRecordCategory(int32_t id);

  /// These delete the category with its aliases and all below it; a record's set only takes it from the record.
  bool removeCategory(int32_t index, const CXString& environment);
  bool removeCategory(const CXString& name, const CXString& environment);
  bool removeCategoryByID(int32_t id, const CXString& environment);

  bool exportCategories(const CXString& path, bool utf8) const;

 private:
  using Held = std::shared_ptr<const CatalogReferences>;

  Held use() const;
  Held useForCreating() const;
  /// For a record's set, while no other operation of that record uses them.
  bool withAssigned(const Held& held, const std::function<bool(IAssetTagCategories*)>& work) const;
  std::optional<std::vector<int32_t>> memberIDs(const Held& held) const;
  std::optional<int32_t> idAt(const Held& held, int32_t index) const;
  std::optional<int32_t> idNamed(const Held& held, const CXString& name) const;
  bool checkMember(const Held& held, int32_t id) const;
  bool handOut(const Held& held, int32_t id, CCategory** category);
  bool remove(const Held& held, int32_t id, const CXString& environment);
  /// Where new categories go.
  int32_t parentID() const { return kind_ == tCategoriesKind::kSubCategories ? id_ : 0; }

  CatalogBinding binding_;
  tCategoriesKind kind_ = tCategoriesKind::kAll;
  int32_t id_ = -1;
};
