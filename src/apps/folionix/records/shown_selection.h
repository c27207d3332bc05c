// A collection's selection as a list of its records needs it: by the rows that the list shows, while others change the
// collection at any moment.
#pragma once

#include "interfaces/catalog/selected_rows.h"
#include "interfaces/selection/selection.h"
#include "platform/com/com_object.h"

class ShownSelection final : public ComObject<ISelection> {
 public:
  explicit ShownSelection(IUnknown* records);

  /// Of the collection, when it had the rows that the list shows.
  uint64_t state = 0;

  // ISelection
  HRESULT setSelection(bool selected, int32_t first, int32_t count) override;
  HRESULT isSelected(int32_t element, bool* selected) override;
  HRESULT getNextSelect(int32_t* element, bool* found) override;
  HRESULT countSelected(int32_t* count) override { return all_->countSelected(count); }
  HRESULT selectAll(bool selected) override { return all_->selectAll(selected); }
  HRESULT getSelectionBits(uint8_t* buffer, int32_t size) override { return all_->getSelectionBits(buffer, size); }
  HRESULT addElems(int32_t count, int32_t position) override { return all_->addElems(count, position); }
  HRESULT deleteElem(int32_t element) override { return all_->deleteElem(element); }
  HRESULT moveElem(int32_t from, int32_t to) override { return all_->moveElem(from, to); }

 private:
  const CInterfacePtr<ISelection> all_;
  const CInterfacePtr<ISelectedRows> rows_;
};
