// A walk over records on a server, which keeps the position. One thread uses it at a time.
#pragma once

#include <optional>

#include "access/remote/gdb_object.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

class CRecordBrowserClient final : public ComObject<IRecordBrowser, IMessageClient>, public virtual CGDBObject {
 public:
  /// `count` is that of the records, where the server has told it.
  explicit CRecordBrowserClient(std::optional<int32_t> count = std::nullopt)
      : CGDBObject("RecordBrowserClient"), count_(count) {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT browseCount(int32_t* count) override;
  HRESULT browseFirst(IRecord** record) override;
  HRESULT browseNext(IRecord** record) override;

 private:
  HRESULT fetchRecord(int32_t code, IRecord** record) const;

  CInterfacePtr<ITarget> target_;
  const std::optional<int32_t> count_;
};
