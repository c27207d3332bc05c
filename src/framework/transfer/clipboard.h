// The desktop's clipboard, one block of bytes at a time. The formats are those of
// platform/gui/transfer.h. There is one object for the process. Main thread only.
#pragma once

#include <memory>

#include "framework/transfer/handle_block.h"
#include "platform/gui/transfer.h"

class ZT_Clipboard {
 public:
  /// Becomes the instance.
  ZT_Clipboard() { gInstance = this; }
  virtual ~ZT_Clipboard();

  static void Init() { Instance(); }
  static ZT_Clipboard* Instance();

  void Clear() { gui::setClipboard({}); }
  /// Replaces what the clipboard holds by the block's bytes, and leaves the block unlocked.
  virtual void Import(ZT_HandleBlock* block, gui::DataFormat format, bool = true);
  /// A copy of what the clipboard holds in that format, or null.
  virtual std::unique_ptr<ZT_HandleBlock> Export(gui::DataFormat format);
  virtual bool IsFormatAvailable(gui::DataFormat format) { return gui::clipboardHas(format); }

  static ZT_Clipboard* gInstance;
};
