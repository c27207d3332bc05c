// A selection set as a component, for one thread at a time. Its creator calls `init` first; until then every method
// fails with `Error::kNotInitialized`.
#pragma once

#include "base/memory/handle.h"
#include "interfaces/selection/selection.h"
#include "platform/com/com_object.h"

class CSelection final : public ComObject<ISelection> {
 public:
  /// Starts afresh with that many elements, none of them selected.
  bool init(int32_t count);

  HRESULT setSelection(bool selected, int32_t first, int32_t count) override;
  HRESULT isSelected(int32_t element, bool* selected) override;
  HRESULT getNextSelect(int32_t* element, bool* found) override;
  HRESULT countSelected(int32_t* count) override;
  HRESULT selectAll(bool selected) override;
  HRESULT getSelectionBits(uint8_t* buffer, int32_t size) override;
  HRESULT addElems(int32_t count, int32_t position) override;
  HRESULT deleteElem(int32_t element) override;
  HRESULT moveElem(int32_t from, int32_t to) override;

 private:
  OwnedHandle set_;
  int32_t count_ = 0;
};
