// A QuickDraw picture, drawn with its lines, shapes, texts and bitmaps at one pixel for each of its units.
#pragma once

#include "platform/media/byte_source.h"
#include "plugins/sdk/canvas/canvas_pixmap.h"

class CMacPictPixmap final : public CCanvasPixmap {
 public:
  /// Takes a picture as resources hold it, or as files do, behind 512 bytes of other data. False when it shows nothing;
  /// of a damaged one, what comes before the damage is drawn. Works on any thread and without a display.
  bool Render(media::ByteSource& picture);
};
