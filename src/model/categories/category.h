// One category of a catalog, or the root above them all. One thread uses it at a time; the catalog may close, and the
// category be deleted, on any. Operations fail from then on.
#pragma once

#include "model/fields/catalog_binding.h"

class CCatalogCollection;
class CCategories;
class CFields;
struct ICatalog;
struct ICategories;

class CCategory final : public CObjectHeap {
 public:
  static constexpr int32_t kRoot = 0;
  static constexpr int32_t kNone = -1;
  static constexpr uint32_t kRootType = 0xFFFFFFFF;

  CCategory() : CObjectHeap("Category") {}

  static bool createCategory(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t id,
                             CCategory** category);
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t id);
  void reset() override { binding_.reset(); }

  bool getPictaraSession(CPictaraSession** session) const { return use() && binding_.getSession(session); }
  bool getParent(IRef** parent) const { return binding_.getParent(parent); }
  bool getCatalogCollection(CCatalogCollection** collection) const;
  bool getICatalog(ICatalog** catalog) const;
  bool getICategories(ICategories** tree) const;
  uint32_t hashCode() const;
  bool equals(const CCategory* other) const;

  /// Both report why not. An ID means nothing in another catalog.
  static bool checkExists(ICategories* tree, int32_t id);
  static bool checkIsOf(ICatalog* catalog, const CCategory* category);

  int32_t id() const { return id_; }
  bool getID(int32_t* id) const;
  /// The root has the catalog's name.
  bool getName(CXString* name) const;
  /// An entry of the string list "CategoryType".
  bool getType(uint32_t* type) const;
  bool getLevel(int32_t* level) const;
  bool getCollectionIndex(int32_t* index) const;
  bool isDisabled(bool* disabled) const;
  bool getIsReadOnly(bool* readOnly) const;

  /// Hands out null for the root.
  bool getParentCategory(CCategory** parent);
  /// Null stands for the root.
  bool setParentCategory(CCategory* parent);
  bool getOriginalCategory(CCategory** original);
  /// Turns a category that has none below it into an alias.
  bool setOriginalCategory(CCategory* target);
  bool getSubCategories(CCategories** categories);
  /// Hands out null for the root.
  bool getFields(CFields** fields);

  bool exportCategory(const CXString& path, bool utf8) const;

 private:
  using Held = std::shared_ptr<const CatalogReferences>;

  Held use() const;
  Held useForMoving() const;
  /// Each argument may be null. For the root they are left alone.
  bool describe(int32_t* row, uint32_t* flags, int32_t* level) const;

  CatalogBinding binding_;
  int32_t id_ = kNone;
};
