// Serves one pixmap to one client. Messages may come on any thread.
#pragma once

#include <mutex>

#include "access/assets/common/manager_link.h"
#include "access/assets/remote/asset_right.h"
#include "base/pixels/pixel_map.h"
#include "interfaces/network/target.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/codec.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CPixmapServer final : public ComObject<IMessageSink> {
 public:
  /// Answers a request with a new stub and its description. `rights` are asked for the files that the pixmap opens
  /// later, unless they are null.
  static HRESULT serve(IPixmap* pixmap, IPack** description, IMessageSink** stub, AssetRight right = {},
                       IManagerLink* rights = nullptr);

  CPixmapServer(IPixmap* pixmap, AssetRight right, IManagerLink* rights);

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  bool handle(int32_t code, IPack* request, IPack* reply);
  bool tellDimensions(IPack* reply) const;
  bool tellQuality(IPack* reply) const;
  bool readBlock(IPack* request, PixelMap& map) const;
  bool reshape(IPack* request, PixelMap& map) const;
  bool encode(const PixelMap& map, int32_t transfer, IPack* reply) const;

  std::mutex lock_;
  AssetRight right_;
  const CInterfacePtr<IManagerLink> rights_;
  CInterfacePtr<IPixmap> pixmap_;
  const CInterfacePtr<ICodec> codec_;
  uint32_t depth_ = 0;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
};
