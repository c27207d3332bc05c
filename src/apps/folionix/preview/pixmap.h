// A picture from a BMP file. One thread at a time.
#pragma once

#include <string>

#include "platform/gui/port.h"

class CPixmap {
 public:
  /// A failure leaves the picture as it was.
  bool ReadBMPFile(const std::string& path);
  /// Stretched to the rectangle.
  void Draw(gui::Port& port, const gui::Rect& destination) const;

 private:
  gui::Image image_;
};
