// A panel of a window: a view with a lasting identity, a class code, perhaps a title bar with a close box, and a
// layout that can be saved. It deletes its sub-panes. Main thread only.
#pragma once

#include "framework/messages/listener.h"
#include "framework/panes/view.h"
#include "interfaces/values/pack.h"
#include "platform/com/four_cc.h"
#include "platform/com/guid.h"
#include "platform/com/interface_ptr.h"
#include "ui/images/image.h"

class CUI_ImageButton;

class CUI_BaseView : public ZT_View, public ZT_M_Listener {
 public:
  static constexpr int16_t kTitleHeight = 16;
  static constexpr int16_t kNoHeight = -1;

  CUI_BaseView(ZT_View* superview, FourCC viewClass, const ZT_Size& size);
  /// From what GetLayout gave. Whatever the record lacks takes its default.
  CUI_BaseView(ZT_View* superview, IPack* layout);
  ~CUI_BaseView() override;

  /// Builds the content.
  virtual bool initialize() = 0;
  /// Called before a split view deletes the panel.
  virtual void finalize() {}
  virtual bool GetLayout(IPack** layout);

  const GUID& getID() const { return id_; }
  FourCC getClass() const { return class_; }
  /// An empty title means no title bar.
  void setTitle(const CXString& title);
  virtual ZT_Rect getViewContentRect() const;
  bool wasInDestructor() const { return inDestructor_; }

  /// Asks the split view to keep the present size.
  void setFixSize(bool fixed);
  bool getFixSize(ZT_Size& size) const;
  bool isCollapsed() const { return collapsed_; }
  /// Any of the pointers may be null.
  void getCollapsedState(bool* collapsed, int16_t* collapsedHeight, int16_t* expandedHeight) const;
  void setCollapsedState(bool collapsed, int16_t collapsedHeight = kNoHeight, int16_t expandedHeight = kNoHeight);

  ZT_Size GetMinSize() override;
  void OnSetSize(const ZT_Size& size) override;
  /// The close box deletes the panel, from the event loop.
  void ListenForMessage(ZT_Message& message) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  /// Draws what a subclass adds to the title bar, and may narrow the room that is left for the text.
  virtual void drawTitleParts(ZT_Rect& /*titleRect*/) {}
  /// What the close box does.
  virtual void close();

  GUID id_ = GUID::generate();
  /// Null for a panel that was made with a size.
  CInterfacePtr<IPack> layout_;
  CUI_ImageButton* closeBox_ = nullptr;

 private:
  void placeCloseBox();
  void drawTitleBackground();

  FourCC class_ = 0;
  CXString title_;
  CUI_Image titleLeft_;
  CUI_Image titleMiddle_;
  CUI_Image titleRight_;
  ZT_Size fixedSize_;
  int16_t collapsedHeight_ = kNoHeight;
  int16_t expandedHeight_ = kNoHeight;
  bool collapsed_ = false;
  bool fixed_ = false;
  bool inDestructor_ = false;
};
