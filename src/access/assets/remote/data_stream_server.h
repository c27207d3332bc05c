// Serves one stream to one client. Messages may come on any thread.
#pragma once

#include <mutex>

#include "access/assets/remote/asset_right.h"
#include "interfaces/network/target.h"
#include "interfaces/values/codec.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CDataStreamServer final : public ComObject<IMessageSink> {
 public:
  /// Answers to posted requests go to `client`. `user` may be null.
  CDataStreamServer(IDataStream* stream, bool writable, ITarget* client, IUserInfo* user, AssetRight right = {});

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  bool handle(int32_t code, IPack* request, IPack* reply);
  bool tellSize(IPack* reply);
  bool resize(IPack* request);
  bool putInPlace(IPack* request, IPack* answer);
  bool readBlock(IPack* request, bool compressed, IPack* answer);
  bool writeBlock(IPack* request, bool compressed, IPack* answer);
  bool postAnswer(bool succeeded, int32_t code, IPack* answer);

  const bool writable_;
  const CInterfacePtr<ICodec> codec_;
  /// Not for a client on this machine, where compressing takes far longer than sending.
  const bool compressesReads_;
  std::mutex lock_;
  AssetRight right_;
  CInterfacePtr<IDataStream> stream_;
  CInterfacePtr<ITarget> client_;
};
