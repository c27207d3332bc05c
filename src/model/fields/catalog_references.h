// What a `CatalogBinding` holds. An object fills in those that it needs; nothing changes once it is bound.
#pragma once

#include <memory>

#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/plugins/field_support.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/layout_table.h"
#include "model/record/change_watch.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"

struct CatalogReferences {
  /// `catalog` stays empty when the wrapper is null or has closed.
  static CatalogReferences of(IRef* parent, CPictaraSession* session, CCatalog* wrapper);
  static CatalogReferences of(IRef* parent, CPictaraSession* session, CCatalogCollection* collection);

  /// Reports a refusal.
  bool checkAdminPermission() const;

  CRefPtr<IRef> parent;
  CRefPtr<CPictaraSession> session;
  CRefPtr<CCatalog> catalogWrapper;
  CInterfacePtr<ICatalog> catalog;

  CInterfacePtr<ITableLayout> layout;
  CInterfacePtr<IStringListTable> strings;
  CInterfacePtr<IFieldSupport> moduleFields;

  CRefPtr<CCatalogCollection> collection;
  CInterfacePtr<ICategories> tree;
  CRefPtr<CRecord> record;
  /// The category or record that the object stands for. It then needs no listener of its own.
  std::shared_ptr<WatchedItem> subject;
};

/// Makes an object of the model and hands it out if it can be initialized with the arguments; null otherwise.
template <class T, class... Arguments>
bool handOutInitialized(T** result, Arguments&&... arguments) {
  auto object = makeObject<T>();
  if (!object->initialize(std::forward<Arguments>(arguments)...)) object.release();
  return giveRef(std::move(object), result);
}
