/*
 * Draws a single page with the picture or its selection, scaled to fit and centred, or the message
 * text when the chosen image is null.
 */
#include "apps/folionix/preview/preview_print_view.h"

#include "apps/folionix/preview/picture_zoom.h"
#include "platform/gui/port.h"
#include "ui/images/picture.h"

// Without a selection image both flags given to the base class are false, whatever selectionOnly
// says.
CPreviewPrintView::CPreviewPrintView(const CXString& title, const Content& content, bool selectionOnly)
    : CPrintView(title, !content.selection.isNull(), selectionOnly && !content.selection.isNull()), content_(content) {
  footerHeight_ = 0;
}

void CPreviewPrintView::DrawPage(const ZT_Rect& body, int32_t) {
  const gui::Image& picture = GetDialogOption() ? content_.selection : content_.picture;
  if (picture.isNull()) return GetPort().drawText(body, content_.message.view(), {.wordBreak = true});
  GetPort().drawImage(picture, picture.bounds(), centeredIn(body, scaledToFit(picture.size(), body.GetSize())));
}
