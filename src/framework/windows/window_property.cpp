/*
 * Fills in a window's usual settings from its layer and turns its style bits into the frame the
 * shell is asked for. Init sets the switches and then calls SetType, which derives the bits from
 * the kind and those switches; GetShellStyle later reads the bits. A change to zoomable or
 * minimizable therefore has no effect on the bits until SetType runs again, whereas resizable is
 * read directly when the frame is asked for.
 */
#include "framework/windows/window_property.h"

#include "framework/app/environment.h"

namespace {

ZT_E_WINDOW_KIND usualKindOf(ZT_E_WINDOW_LAYER layer) {
  constexpr ZT_E_WINDOW_KIND kKinds[] = {kWindowKind_Document, kWindowKind_Palette, kWindowKind_Dialog,
                                         kWindowKind_Box};
  // The layer is not checked here and must lie between Regular and Unlisted, as Init makes sure.
  // Floating, 2, gives index 1, the palette.
  return kKinds[layer - kWindowLayer_Regular];
}

gui::WindowRole roleOf(const ZT_S_WindowProperty& property) {
  // The caption value includes the dialog frame bit, so the whole mask is compared. A plain window
  // has that one bit and would pass a test for non-zero.
  if ((property.style & kWindowStyle_Caption) != kWindowStyle_Caption) {
    return property.layer == kWindowLayer_Unlisted ? gui::WindowRole::kTip : gui::WindowRole::kFrameless;
  }
  // Tested before the kind, so a palette in the floating layer becomes a tool and one without the
  // tool bit a dialog.
  if (property.exStyle & kWindowExStyle_Tool) return gui::WindowRole::kTool;
  // Window managers keep only dialogs and tools in front of the main window.
  return property.kind == kWindowKind_Palette ? gui::WindowRole::kDialog : gui::WindowRole::kDocument;
}

}  // namespace

void ZT_S_WindowProperty::Init(ZT_E_WINDOW_LAYER windowLayer) {
  layer = windowLayer;
  extra = 0;
  // Cleared first, because SetType leaves exStyle alone for some kinds and old bits would survive.
  style = 0;
  exStyle = 0;
  initialState = gui::WindowState::kNormal;
  hasSizeGrip = false;
  // For another layer value the kind and these switches keep what they had, and the styles stay
  // zero.
  if (layer >= kWindowLayer_Regular && layer <= kWindowLayer_Unlisted) {
    hideOnSuspend = layer == kWindowLayer_Floating;
    // Has to precede SetType, which reads zoomable and minimizable for the box bits.
    zoomable = resizable = minimizable = layer == kWindowLayer_Regular;
    hasCloseBox = layer == kWindowLayer_Regular || layer == kWindowLayer_Floating;
    initiallyVisible = false;
    SetType(usualKindOf(layer));
  }
  positioning = kPositioning_None;
  eraseOnInvalidate = true;
  minSize = kDefaultMinSize;
  maxSize = kDefaultMaxSize;
  className = "ZT_Window";
}

void ZT_S_WindowProperty::SetType(ZT_E_WINDOW_KIND windowKind) {
  kind = windowKind;
  const uint32_t boxes = (zoomable ? kWindowStyle_MaximizeBox : 0) | (minimizable ? kWindowStyle_MinimizeBox : 0);
  switch (kind) {
    case kWindowKind_Document:
    case kWindowKind_TopLevelDocument:
      style = kWindowStyle_ClipChildren | kWindowStyle_Caption | kWindowStyle_SystemMenu | kWindowStyle_SizingBorder |
              boxes;
      exStyle = 0;
      break;
    case kWindowKind_ModalDialog:
    case kWindowKind_Dialog:
      style = kWindowStyle_Popup | kWindowStyle_Caption | kWindowStyle_ModalFrame;
      exStyle = kWindowExStyle_ModalFrame;
      break;
    case kWindowKind_Plain:
      style = kWindowStyle_Popup | kWindowStyle_DialogFrame;
      exStyle = kWindowExStyle_ModalFrame;
      break;
    case kWindowKind_ModelessDialog:
      style = kWindowStyle_Popup | kWindowStyle_Caption;
      // Here exStyle is kept, so a dialog turned modeless still has its modal frame bit.
      break;
    case kWindowKind_Palette:
      style = kWindowStyle_Popup | kWindowStyle_Caption | kWindowStyle_SystemMenu | boxes;
      if (layer == kWindowLayer_Floating)
        exStyle = kWindowExStyle_Tool | kWindowExStyle_RaisedEdge | kWindowExStyle_Topmost;
      break;
    case kWindowKind_Box:
    case kWindowKind_ShadowBox:
      style = kWindowStyle_Popup | kWindowStyle_DialogFrame;
      if (ZT_Environment::GetMenuBarStyle() != kMenuBarStyle_MDI) exStyle = kWindowExStyle_ModalFrame;
      break;
  }
}

bool ZT_S_WindowProperty::IsDialogKind() const {
  return kind == kWindowKind_ModalDialog || kind == kWindowKind_Dialog || kind == kWindowKind_ModelessDialog;
}

gui::WindowStyle ZT_S_WindowProperty::GetShellStyle() const {
  if (IsDialogKind()) {
    // A modeless dialog that asks for a minimize box chooses its boxes by its style.
    const bool ownBoxes = kind == kWindowKind_ModelessDialog && (style & kWindowStyle_MinimizeBox) != 0;
    return {.role = gui::WindowRole::kDialog,
            .closeBox = !ownBoxes || (style & kWindowStyle_SystemMenu) != 0,
            .minimizeBox = ownBoxes,
            .maximizeBox = false,
            .resizable = resizable && kind != kWindowKind_ModalDialog};
  }
  // Resizing needs both the switch and the sizing border, which SetType gives to the two document
  // kinds alone. A palette with resizable set thus still gets a fixed frame.
  return {.role = roleOf(*this),
          .closeBox = (style & kWindowStyle_SystemMenu) != 0,
          .minimizeBox = (style & kWindowStyle_MinimizeBox) != 0,
          .maximizeBox = (style & kWindowStyle_MaximizeBox) != 0,
          .resizable = resizable && (style & kWindowStyle_SizingBorder) != 0,
          .topmost = (exStyle & kWindowExStyle_Topmost) != 0};
}
