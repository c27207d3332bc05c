// What a collection of several catalogs needs to pass their events on: it listens to them, and has listeners of its
// own. A derived class overrides the events that it must follow. Safe to call from any thread.
#pragma once

#include "access/notify/listener_lists.h"
#include "platform/com/com_object.h"

template <class Parent>
class SuperCollectionRelay
    : public ComDerived<Parent, IUpdateSource, INotifySuperCollectionRecords, INotifyTableRecordsSC,
                        INotifyTableLayoutSC, INotifyClosingSC, INotifyDBPropertiesSC> {
 public:
  HRESULT addListener(const IID& iid, IUnknown* listener) override {
    return listening::add(iid, listener, recordListeners_, tableListeners_, layoutListeners_, closingListeners_,
                          propertyListeners_);
  }
  HRESULT removeListener(IUnknown* listener) override {
    removeListenerFrom(listener, recordListeners_, tableListeners_, layoutListeners_, closingListeners_,
                       propertyListeners_);
    return S_OK;
  }

  HRESULT recordAdded(int32_t catalogID, int32_t recordID) override {
    tableListeners_.notify(&INotifyTableRecordsSC::recordAdded, catalogID, recordID);
    return S_OK;
  }
  HRESULT recordUpdated(int32_t catalogID, int32_t recordID) override {
    tableListeners_.notify(&INotifyTableRecordsSC::recordUpdated, catalogID, recordID);
    return S_OK;
  }
  HRESULT recordDeleted(int32_t catalogID, int32_t recordID) override {
    tableListeners_.notify(&INotifyTableRecordsSC::recordDeleted, catalogID, recordID);
    return S_OK;
  }
  HRESULT hasClosed(int32_t catalogID) override {
    closingListeners_.notify(&INotifyClosingSC::hasClosed, catalogID);
    return S_OK;
  }

  HRESULT nameChanged(int32_t catalogID, const CXString& name) override {
    propertyListeners_.notify(&INotifyDBPropertiesSC::nameChanged, catalogID, name);
    return S_OK;
  }
  HRESULT writeAccessPasswordChanged(int32_t catalogID) override {
    propertyListeners_.notify(&INotifyDBPropertiesSC::writeAccessPasswordChanged, catalogID);
    return S_OK;
  }
  HRESULT catalogPropertiesChanged(int32_t catalogID) override {
    propertyListeners_.notify(&INotifyDBPropertiesSC::catalogPropertiesChanged, catalogID);
    return S_OK;
  }
  HRESULT isDamaged(int32_t catalogID) override {
    propertyListeners_.notify(&INotifyDBPropertiesSC::isDamaged, catalogID);
    return S_OK;
  }
  HRESULT userPermsChanged(int32_t catalogID) override {
    propertyListeners_.notify(&INotifyDBPropertiesSC::userPermsChanged, catalogID);
    return S_OK;
  }

 protected:
  CUpdateSrcSuperCollectionRecords recordListeners_;
  CUpdateSrcTableRecordsSC tableListeners_;
  CUpdateSrcTableLayoutSC layoutListeners_;
  CUpdateSrcClosingSC closingListeners_;
  CUpdateSrcDBPropertiesSC propertyListeners_;
};
