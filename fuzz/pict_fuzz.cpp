// QuickDraw pictures, with their shapes, texts and bitmaps.
#include "base/bytes/byte_writer.h"
#include "fuzz/fuzz_target.h"
#include "plugins/sdk/pict/mac_pict_pixmap.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  ByteWriter shapes(ByteOrder::kBig);
  shapes.u16(0).u16(0).u16(0).u16(30).u16(40).u16(0x0011).u16(0x02FF).u16(0x0C00).zeros(24);
  shapes.u16(0x1A).u16(0xFFFF).u16(0).u16(0);
  // Four opcodes share one rectangle, so each is drawn with the same four numbers.
  for (const uint16_t opcode : {0x30, 0x41, 0x52, 0x20}) shapes.u16(opcode).u16(5).u16(5).u16(20).u16(30);
  // The 22 is the length in bytes including itself: 2, then 8 zeros, then six numbers of 2.
  shapes.u16(0x71).u16(22).zeros(8).u16(5).u16(5).u16(5).u16(25).u16(25).u16(5);
  // The byte after the text makes the length even, 10 in all, so that the next opcode starts on an
  // even offset.
  shapes.u16(0x28).u16(20).u16(8).u8(2).text("MM").u8(0).u16(0x00FF);
  return {shapes.take(), makePicture("-size 9x9 xc:red", "pict")};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  media::MemorySource source({data, size});
  makeObject<CMacPictPixmap>()->Render(source);
  return 0;
}
