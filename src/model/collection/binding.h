// The private parts of CMultiCatalogCollection, which its source files share.
#pragma once

#include "model/catalog/catalog_collection.h"
#include "model/collection/allowed_sets.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/change_watch.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"

struct CMultiCatalogCollection::Binding {
  CRefPtr<IRef> parent;
  CRefPtr<CPictaraSession> session;
  CRefPtr<CServer> server;
  CInterfacePtr<IAssetTagSuperCollection> records;
  SharedSerial id;
  bool closes = false;
  std::unique_ptr<AllowedSets> sets;
};

struct CMultiCatalogCollection::Member {
  int32_t catalogID = 0;
  CRefPtr<CCatalogCollection> collection;
  /// Kept so that records which come and go one by one do not each set it up anew.
  std::shared_ptr<ChangeWatch> watch;
};

template <class Interface, class... Parameters, class... Arguments>
bool CMultiCatalogCollection::call(HRESULT (Interface::*method)(Parameters...), Arguments&&... arguments) {
  const auto binding = open();
  const auto target = binding ? binding->records.template as<Interface>() : nullptr;
  return target && SUCCEEDED((target.get()->*method)(std::forward<Arguments>(arguments)...));
}
