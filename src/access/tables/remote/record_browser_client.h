// A walk over records on a server, which keeps the position. One thread uses it at a time.
#pragma once

#include "access/remote/gdb_object.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"

class CRecordBrowserClient final : public ComObject<IRecordBrowser, IMessageClient>, public virtual CGDBObject {
 public:
  CRecordBrowserClient() : CGDBObject("RecordBrowserClient") {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT browseCount(int32_t* count) override;
  HRESULT browseFirst(IRecord** record) override;
  HRESULT browseNext(IRecord** record) override;

 private:
  HRESULT fetchRecord(int32_t code, IRecord** record) const;

  CInterfacePtr<ITarget> target_;
};
