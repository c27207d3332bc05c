// What a window is made from. Plain values.
#pragma once

#include <cstdint>

#include "framework/panes/pane_info.h"
#include "platform/gui/window_shell.h"

/// The numbers double as the flags of ZT_Desktop::DoCloseAllWindows and its like.
enum ZT_E_WINDOW_LAYER : int32_t {
  kWindowLayer_Regular = 1,
  kWindowLayer_Floating = 2,
  kWindowLayer_Modal = 3,
  kWindowLayer_Unlisted = 4,
};

enum ZT_E_WINDOW_KIND : int32_t {
  kWindowKind_Document = 1,  ///< In the regular layer of an MDI program, a child of the frame.
  kWindowKind_ModalDialog = 3,
  kWindowKind_Dialog = 4,
  kWindowKind_Plain = 5,
  kWindowKind_ModelessDialog = 6,
  kWindowKind_Palette = 8,
  kWindowKind_Box = 9,
  kWindowKind_ShadowBox = 10,
  kWindowKind_TopLevelDocument = 11,  ///< Never a child of the frame.
};

enum ZT_E_WINDOW_POSITIONING : int16_t {
  kPositioning_Keep = -1,  ///< Not even a dialog is placed.
  kPositioning_None = 0,
  kPositioning_Stagger = 2,
  kPositioning_Dialog = 3,
  kPositioning_Center = 4,
};

/// Bits of ZT_S_WindowProperty::style.
inline constexpr uint32_t kWindowStyle_MaximizeBox = 0x00010000;
inline constexpr uint32_t kWindowStyle_MinimizeBox = 0x00020000;
inline constexpr uint32_t kWindowStyle_SizingBorder = 0x00040000;
inline constexpr uint32_t kWindowStyle_SystemMenu = 0x00080000;
inline constexpr uint32_t kWindowStyle_DialogFrame = 0x00400000;
inline constexpr uint32_t kWindowStyle_Caption = 0x00800000 | kWindowStyle_DialogFrame;
inline constexpr uint32_t kWindowStyle_ClipChildren = 0x02000000;
inline constexpr uint32_t kWindowStyle_Popup = 0x80000000;
inline constexpr uint32_t kWindowStyle_ModalFrame = 0x00000080;

/// Bits of ZT_S_WindowProperty::exStyle.
inline constexpr uint32_t kWindowExStyle_ModalFrame = 0x001;
inline constexpr uint32_t kWindowExStyle_Topmost = 0x008;
inline constexpr uint32_t kWindowExStyle_Tool = 0x080;
inline constexpr uint32_t kWindowExStyle_RaisedEdge = 0x100;

struct ZT_S_WindowProperty : ZT_S_PaneInfo {
  static constexpr ZT_Size kDefaultMinSize{60, 60};
  static constexpr ZT_Size kDefaultMaxSize{32767, 32767};

  ZT_S_WindowProperty() { SetType(kWindowKind_Document); }
  ZT_S_WindowProperty(const ZT_S_PaneInfo& info, ZT_E_WINDOW_LAYER windowLayer) : ZT_S_PaneInfo(info) {
    Init(windowLayer);
  }

  /// Everything as is usual for the layer.
  void Init(ZT_E_WINDOW_LAYER windowLayer);
  /// Sets the kind, and the styles from it and from `zoomable`, `minimizable` and `layer`.
  void SetType(ZT_E_WINDOW_KIND windowKind);

  bool IsDialogKind() const;
  /// The frame that the styles ask for. A dialog's follows from its kind and `resizable` alone.
  gui::WindowStyle GetShellStyle() const;

  ZT_E_WINDOW_KIND kind = kWindowKind_Document;
  int32_t extra = 0;  ///< Not read by the framework.
  uint32_t style = 0;
  uint32_t exStyle = 0;
  ZT_E_WINDOW_LAYER layer = kWindowLayer_Regular;
  bool hasCloseBox = true;
  bool initiallyVisible = false;
  bool hideOnSuspend = false;
  bool eraseOnInvalidate = true;
  bool zoomable = true;
  bool resizable = true;
  ZT_E_WINDOW_POSITIONING positioning = kPositioning_None;
  ZT_Size minSize = kDefaultMinSize;  ///< Of the content, like maxSize.
  ZT_Size maxSize = kDefaultMaxSize;
  gui::WindowState initialState = gui::WindowState::kNormal;
  bool minimizable = true;
  const char* className = "ZT_Window";  ///< Not read by the framework.
  bool hasSizeGrip = false;
};
