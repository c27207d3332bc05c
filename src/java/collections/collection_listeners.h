// Java objects that hear what happens to a collection of several catalogs.
#pragma once

#include "base/java/java_listener.h"
#include "interfaces/notify/super_collection_events.h"
#include "java/api.h"

class JCollectionListener final : public JavaReporter<java::MultiCatalogCollection, INotifySuperCollectionRecords> {
 public:
  using JavaReporter::JavaReporter;

  HRESULT recordAdded(int32_t catalogID, int32_t recordID, int32_t) override {
    return post(Class::fireRecordAdded, catalogID, recordID);
  }
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID, int32_t, int32_t, bool) override {
    return post(Class::fireRecordModified, catalogID, recordID);
  }
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID, int32_t) override {
    return post(Class::fireRecordDeleted, catalogID, recordID);
  }
  HRESULT collectionChanged(int32_t catalogID, int32_t) override {
    return post(Class::fireCollectionChanged, catalogID);
  }
};

class JCatalogListener final : public JavaReporter<java::MultiCatalogCollection, INotifyClosingSC> {
 public:
  using JavaReporter::JavaReporter;

  HRESULT hasClosed(int32_t catalogID) override { return post(Class::fireCatalogClosed, catalogID); }
};
