#include "components/errors/error_list.h"

#include "base/runtime/error_presenter.h"

HRESULT COrvidErrorList::addError(const CXString& context, IOrvidErrorInfo* error) {
  if (!error) return E_POINTER;
  entries_.push_back({context, error});
  return error->setShown();  // the list shows it
}

HRESULT COrvidErrorList::show() {
  if (!entries_.empty()) {
    const auto copy = makeObject<COrvidErrorList>();
    copy->entries_ = entries_;
    errorPresenter().showErrorListLater(copy);
  }
  return setShown();
}

HRESULT COrvidErrorList::setShown() {
  shown_ = true;
  return S_OK;
}

HRESULT COrvidErrorList::getCount(int32_t* count) {
  if (!count) return E_POINTER;
  *count = static_cast<int32_t>(entries_.size());
  return S_OK;
}

HRESULT COrvidErrorList::getError(int32_t index, CXString* context, IOrvidErrorInfo** error) {
  if (static_cast<size_t>(index) >= entries_.size()) return E_FAIL;
  if (context) *context = entries_[index].context;
  return entries_[index].error.handOut(error);
}

HRESULT COrvidErrorList::clear() {
  entries_.clear();
  return S_OK;
}
