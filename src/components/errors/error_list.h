// The errors that one thread has collected. It has no lock.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/errors/error_info.h"
#include "platform/com/com_object.h"

class COrvidErrorList final : public ComObject<IOrvidErrorList> {
 public:
  HRESULT addError(const CXString& context, IOrvidErrorInfo* error) override;
  HRESULT show() override;
  HRESULT setShown() override;
  HRESULT getCount(int32_t* count) override;
  HRESULT getError(int32_t index, CXString* context, IOrvidErrorInfo** error) override;
  HRESULT clear() override;

 private:
  struct Entry {
    CXString context;
    CInterfacePtr<IOrvidErrorInfo> error;
  };

  std::vector<Entry> entries_;
  bool shown_ = false;
};
