// Hears of a press of the mouse before whatever lies under it does. Main thread only.
#pragma once

#include <functional>
#include <memory>

namespace gui {

class Widget;

class PressWatch {
 public:
  /// Calls back before each press on the area or anything inside it. When its button has come up meanwhile, as after a
  /// question, the whole click comes afterwards, or not at all if the callback has answered false.
  PressWatch(Widget& area, std::function<bool()> beforePress);
  ~PressWatch();

 private:
  class Filter;

  const std::unique_ptr<Filter> filter_;
};

}  // namespace gui
