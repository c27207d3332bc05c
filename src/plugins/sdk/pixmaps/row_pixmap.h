// The base of the kit's pixmaps: it checks every request and asks its subclass for one row at a time. One thread uses
// a pixmap at a time.
#pragma once

#include "interfaces/pixmap/pixmap.h"
#include "platform/com/com_object.h"

class RowPixmap : public ComObject<IPixmap> {
 public:
  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override;
  HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                    void* buffer) override;
  HRESULT getQuality(int32_t* quality) override;
  HRESULT setQuality(int32_t quality) override;

 protected:
  struct Shape {
    uint32_t depth = 0;  ///< 0 while there is no image.
    uint32_t width = 0;
    uint32_t height = 0;
  };

  const Shape& shape() const { return shape_; }
  void setShape(const Shape& shape) { shape_ = shape; }
  /// Writes `count` pixels of row `y` from column `left` on. They lie within the image, and there is at least one.
  virtual bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) = 0;

 private:
  Shape shape_;
  int32_t quality_ = kDefaultQuality;
};
