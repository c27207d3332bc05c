// Hands a picture of the media layer to the host: grey at depth 8, colour at depth 24.
#pragma once

#include "base/bytes/byte_order.h"
#include "platform/media/byte_source.h"
#include "platform/media/picture.h"
#include "platform/media/status.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

class CGWorldPixmap final : public RowPixmap {
 public:
  explicit CGWorldPixmap(media::Picture picture);

  static HRESULT CreateFromGWorld(media::Picture picture, IPixmap** pixmap);
  /// From a QuickDraw picture as resources hold it, without a file's header. It is scaled to fit `box`, up or down,
  /// unless that is empty.
  static HRESULT CreateFromPicture(ByteSpan picture, IPixmap** pixmap, media::Size box = {});
  static media::Result<media::Picture> NewGWorldFromPicture(ByteSpan picture, media::Size box = {});
  /// The same at exactly this size, and from a file too.
  static media::Result<media::Picture> DrawPicture(media::ByteSource& picture, media::Size size);

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  const media::Picture picture_;
};
