// What ties an object of the model to an open catalog: the references that it holds, and a listener that notes when
// the catalog closes or the object's subject is deleted. That and `reset` may happen on any thread, so each operation
// keeps the references alive for itself.
#pragma once

#include <memory>

#include "model/fields/layout_table.h"
#include "services/heap/object_heap.h"

class CCatalog;
class CPictaraSession;
struct CatalogReferences;

class CatalogBinding {
 public:
  CatalogBinding();
  CatalogBinding(const CatalogBinding&) = delete;
  CatalogBinding& operator=(const CatalogBinding&) = delete;
  ~CatalogBinding();

  /// Listens for the closing of the catalog, if the references have one. `source` is the component that gives the
  /// object its identity, and is among the references.
  bool bind(CatalogReferences references, const void* source);
  void reset();

  /// Each makes `isSubjectDeleted` true once the source announces the deletion of that ID.
  bool watchField(ITableLayout* layout, int32_t fieldID);
  bool watchString(IStringListTable* table, int32_t stringID);
  bool isSubjectDeleted() const;

  /// From then on, `stringsRevision` moves with each change to the list.
  bool watchStrings(IStringListTable* table);
  uint64_t stringsRevision() const;

  /// Null, with the error reported, before `bind` and after `reset` or the closing.
  std::shared_ptr<const CatalogReferences> use() const;
  bool getSession(CPictaraSession** session) const;
  bool getParent(IRef** parent) const;

  /// The serial number of the source, which outlasts the closing.
  uint32_t identity() const { return identity_; }

 private:
  class Listener;

  const CInterfacePtr<Listener> listener_;
  uint32_t identity_ = 0;
};
