#include "interfaces/database/record_browser.h"

#include "base/error/error_state.h"
#include "base/values/id_list_access.h"
#include "engine/collection/collection_error.h"
#include "engine/collection/collection_factory.h"
#include "interfaces/database/table_browsing.h"
#include "platform/com/com_object.h"

namespace {

class CRecordBrowser final : public ComObject<IRecordBrowser> {
 public:
  CRecordBrowser(ITableBrowsing* table, std::vector<int32_t> ids, IIDList* fields)
      : table_(table), ids_(std::move(ids)), fields_(fields) {}

  HRESULT browseCount(int32_t* count) override {
    *count = static_cast<int32_t>(ids_.size());
    return S_OK;
  }

  HRESULT browseFirst(IRecord** record) override {
    next_ = 0;
    return browseNext(record);
  }

  HRESULT browseNext(IRecord** record) override {
    while (next_ < ids_.size()) {
      HRESULT read = E_FAIL;
      const SavedError failure = SavedError::of([&] { read = table_->getRecord(ids_[next_++], fields_, record); });
      if (SUCCEEDED(read)) return S_OK;
      if (meansNoSuchRecord(failure.code())) continue;
      failure.report();
      return E_FAIL;
    }
    return fail(CollectionError::kNoSuchRecord);
  }

 private:
  const CInterfacePtr<ITableBrowsing> table_;
  const std::vector<int32_t> ids_;
  const CInterfacePtr<IIDList> fields_;
  size_t next_ = 0;
};

}  // namespace

CInterfacePtr<IRecordBrowser> newRecordBrowser(ITableBrowsing* table, IIDList* recordIDs, IIDList* fields) {
  auto ids = id_lists::read(recordIDs);
  return ids ? makeObject<CRecordBrowser>(table, std::move(*ids), fields) : nullptr;
}
