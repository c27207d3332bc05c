#include "apps/folionix/records/shown_selection.h"

ShownSelection::ShownSelection(IUnknown* records)
    : all_(queryInterface<ISelection>(records)), rows_(queryInterface<ISelectedRows>(records)) {}

HRESULT ShownSelection::setSelection(bool selected, int32_t first, int32_t count) {
  return rows_->selectRowsOf(state, selected, {first, count});
}

HRESULT ShownSelection::isSelected(int32_t element, bool* selected) {
  return rows_->isRowSelected(state, element, selected);
}

HRESULT ShownSelection::getNextSelect(int32_t* element, bool* found) {
  return rows_->getNextSelectedRow(state, element, found);
}
