// The two ends of the dialog "Advanced Settings" for a catalog on a server.
#pragma once

#include "engine/commands/properties_dialog.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

/// Fetches the figures when it is given its target, and shows them. Main thread only.
class CQorDBPropDlgClient final
    : public ComObject<IQorDBSettings, IMessageClient, IMessageClient2, IQorPropertiesDialog> {
 public:
  HRESULT attachTarget(ITarget* target) override;
  HRESULT attachTarget(ITarget* target, intptr_t /*owner*/) override { return attachTarget(target); }
  HRESULT show(IQorDBSettings* settings, intptr_t owner) override;

  HRESULT getMemoryFigures(int32_t* usedInTotal, int32_t* usedByCatalog, int32_t* recommended,
                           int32_t* required) override;
  HRESULT getDiskFigures(int32_t* reclaimable, int32_t* freeOnDisk) override;
  HRESULT getSaveMode(bool* atOnce) override;
  HRESULT setSaveMode(bool atOnce) override;
  HRESULT getDeletedRecordCount(int32_t* count) override;
  HRESULT isReadOnly(bool* readOnly) override;

 private:
  bool send(int32_t code, IPack** reply);

  CInterfacePtr<ITarget> target_;
  CatalogFigures figures_;
};

/// Answers the client from a catalog, which it is given before the first message. Then safe to call from any thread.
class CQorDBPropDlgServer final : public ComObject<IMessageSink, ISetBaseObject> {
 public:
  HRESULT setBaseObject(IUnknown* object) override;
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  CInterfacePtr<IQorDBSettings> settings_;
};
