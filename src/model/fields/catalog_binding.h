// What ties an object of the model to an open catalog: the references that it holds, and the listeners that take them
// away when the catalog closes or the object's subject is deleted. Those may run on any thread, so each operation works
// on its own copy of the references.
#pragma once

#include <memory>

#include "model/fields/layout_table.h"
#include "model/heap/object_heap.h"

class CCatalog;
class CPictaraSession;
struct CatalogReferences;

class CatalogBinding {
 public:
  CatalogBinding();
  CatalogBinding(const CatalogBinding&) = delete;
  CatalogBinding& operator=(const CatalogBinding&) = delete;
  ~CatalogBinding();

  /// Listens for the closing of the catalog, if the references have one.
  bool bind(IRef* parent, CatalogReferences references);
  void reset();

  /// Each makes `isSubjectDeleted` true once the source announces the deletion of that ID.
  bool watchField(ITableLayout* layout, int32_t fieldID);
  bool watchString(IStringListTable* table, int32_t stringID);
  bool watchRecord(IUnknown* table, int32_t recordID);
  bool isSubjectDeleted() const;

  /// Null, with the error reported, before `bind` and after `reset` or the closing.
  std::shared_ptr<const CatalogReferences> use() const;
  bool getSession(CPictaraSession** session) const;
  bool getParent(IRef** parent) const;

  /// A serial number of the catalog, which outlasts its closing. 0 without one.
  uint32_t catalogIdentity() const { return catalogIdentity_; }

 private:
  class Listener;

  const CInterfacePtr<Listener> listener_;
  uint32_t catalogIdentity_ = 0;
};
