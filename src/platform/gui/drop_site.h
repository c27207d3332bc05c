// What a widget does with Qt's drag events: tells its drop handler, or turns dropped files into a
// message. Main thread only.
#pragma once

#include <memory>

#include "platform/gui/transfer.h"

class QDropEvent;
class QEvent;

namespace gui {

class DropSite {
 public:
  void setHandler(DropHandler* handler) { handler_ = handler; }
  void setAcceptsFiles(bool accept) { acceptsFiles_ = accept; }
  bool acceptsFiles() const { return acceptsFiles_; }
  bool isActive() const { return handler_ || acceptsFiles_; }

  /// False for an event that is none of its business.
  bool handle(QEvent& event, Widget& widget);

 private:
  uint32_t askHandler(QDropEvent& event, const Widget& widget);
  uint32_t takeFiles(QDropEvent& event, Widget& widget);

  DropHandler* handler_ = nullptr;
  bool acceptsFiles_ = false;
  std::unique_ptr<DataSource> data_;
};

/// The widget that would get kDropFiles if this one had no drop handler, or null.
Widget* fileReceiverAbove(const Widget& widget);

}  // namespace gui
