// Prints a preview picture, or its selection, as large as it fits in the middle of one page. It has its own copy of
// what it prints. Main thread only.
#pragma once

#include "apps/folionix/print/print_view.h"
#include "platform/gui/image.h"

class CPreviewPrintView final : public CPrintView {
 public:
  struct Content {
    gui::Image picture;
    /// Null when there is none.
    gui::Image selection{};
    /// Printed when there is no picture.
    CXString message{};
  };

  CPreviewPrintView(const CXString& title, const Content& content, bool selectionOnly);

  void CountTiles(ZT_Printer*, const ZT_Rect&, uint16_t* across, uint16_t* down) override { *across = *down = 1; }

 protected:
  void DrawPage(const ZT_Rect& body, int32_t page) override;

 private:
  const Content content_;
};
