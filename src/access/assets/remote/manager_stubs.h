// The stubs through which a client sees a server's module list and format table. Messages may come on any thread.
#pragma once

#include "access/assets/common/shared_ref.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

namespace assets {

/// Closed until it is given its object, and again when the client has gone.
template <class Served>
class Stub : public ComObject<IMessageSink, ISetBaseObject> {
 public:
  HRESULT setBaseObject(IUnknown* object) override {
    const auto served = queryInterface<Served>(object);
    served_.set(served);
    return toResult(served != nullptr);
  }

  HRESULT handleMessage(IUserInfo*, int32_t code, IPack* request, ITarget*, IPack** reply,
                        IMessageSink** newSink) override {
    if (code == kMessagePeerGone) served_.set(nullptr);
    const auto served = served_.get();
    return served ? handle(served, code, request, reply, newSink) : kSinkClosed;
  }

  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  virtual HRESULT handle(Served* served, int32_t code, IPack* request, IPack** reply, IMessageSink** newSink) = 0;

  SharedRef<Served> served_;
};

}  // namespace assets

class CAssetStoreMgrServer final : public assets::Stub<IAssetStoreMgr> {
  HRESULT handle(IAssetStoreMgr* stores, int32_t code, IPack* request, IPack** reply, IMessageSink**) override;
};

class CFilterMgrServer final : public assets::Stub<IFilterMgr> {
  HRESULT handle(IFilterMgr* filters, int32_t code, IPack* request, IPack** reply, IMessageSink** newSink) override;
};
