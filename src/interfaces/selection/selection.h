// Which of a row of numbered elements, such as records or list rows, are selected.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct ISelection : IUnknown {
  static constexpr IID kIID = "7234A3C0-A480-11D2-A638-0000C05CF0F8"_guid;

  virtual HRESULT setSelection(bool selected, int32_t first, int32_t count) = 0;
  virtual HRESULT isSelected(int32_t element, bool* selected) = 0;

  /// Moves `element`, which starts as -1, on to the next selected one.
  virtual HRESULT getNextSelect(int32_t* element, bool* found) = 0;
  virtual HRESULT countSelected(int32_t* count) = 0;
  virtual HRESULT selectAll(bool selected) = 0;

  /// At most `size` bytes of one bit for each element, the most significant first.
  virtual HRESULT getSelectionBits(uint8_t* buffer, int32_t size) = 0;

  /// These follow changes to the row. New elements are not selected.
  virtual HRESULT addElems(int32_t count, int32_t position) = 0;
  virtual HRESULT deleteElem(int32_t element) = 0;
  virtual HRESULT moveElem(int32_t from, int32_t to) = 0;
};
