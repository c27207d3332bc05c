/*
 * Passes blocks of bytes to and from the desktop's clipboard as copies, through one object that
 * Instance makes if none exists.
 */
#include "framework/transfer/clipboard.h"

ZT_Clipboard* ZT_Clipboard::gInstance = nullptr;

ZT_Clipboard::~ZT_Clipboard() {
  if (gInstance == this) gInstance = nullptr;
}

// The constructor stores the new object in gInstance, so the next call finds the same one.
ZT_Clipboard* ZT_Clipboard::Instance() { return gInstance ? gInstance : new ZT_Clipboard; }

void ZT_Clipboard::Import(ZT_HandleBlock* block, gui::DataFormat format, bool) {
  if (!block) return;
  const std::span<const uint8_t> bytes = block->GetBytes();
  const gui::FormattedData item{format, {bytes.begin(), bytes.end()}};
  gui::setClipboard({&item, 1});
  block->Unlock();
}

std::unique_ptr<ZT_HandleBlock> ZT_Clipboard::Export(gui::DataFormat format) {
  const std::optional<gui::DataBytes> bytes = gui::clipboardData(format);
  return bytes ? std::make_unique<ZT_HandleBlock>(std::span(*bytes)) : nullptr;
}
