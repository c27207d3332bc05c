// A pane that shows one picture from its top left corner, scaled down when it is too large. SetPixmap and GetPixmap
// may be called on any thread; everything else is for the main thread.
#pragma once

#include <memory>
#include <mutex>

#include "framework/commander/commander.h"
#include "framework/panes/pane.h"
#include "ui/images/image.h"

class CUI_ImageWell : public ZT_Pane, public ZT_M_Commander {
 public:
  /// Starts empty without a name or a module.
  CUI_ImageWell(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& imageName, bool framed,
                const osFileSpec* module);

  /// `force` shows a pixmap again whose pixels have changed.
  void SetPixmap(IPixmap* pixmap, bool force = false);
  CInterfacePtr<IPixmap> GetPixmap() const;
  virtual ZT_Rect GetImageContentBounds() const;
  virtual ZT_Size GetImageContentSize() const { return GetImageContentBounds().GetSize(); }
  void DrawFocus(const ZT_Rect& rect);
  bool CanBecomeTarget() override { return false; }

 protected:
  void OnDrawSelf(ZT_Region& region) override;

 private:
  void ShowPixmap();

  mutable std::mutex lock_;
  CInterfacePtr<IPixmap> pixmap_;  // Guarded by lock_.
  CUI_Image image_;
  std::weak_ptr<gui::Widget> alive_;
  bool showsPixmap_ = false;
  const bool framed_;
};
