// Serves one client a walk over records.
#pragma once

#include <mutex>

#include "access/remote/held_records.h"
#include "access/remote/served_catalog.h"
#include "access/remote/stub.h"
#include "interfaces/database/record_browser.h"

class CRecordBrowserServer final : public remote::Stub<CRecordBrowserServer, IRecordBrowser, IPartStub> {
 public:
  HRESULT initialize(const PartContext& context) override;
  /// Takes one browser only.
  HRESULT setBaseObject(IUnknown* browser) override;

 private:
  std::span<const Message> messages() const override;
  bool admits(IUserInfo* user) override { return !catalog_ || SUCCEEDED(catalog_->admit(user)); }

  void closed(IRecordBrowser*) override { heldRecords_.clear(); }

  HRESULT count(const Request& request);
  HRESULT getFirst(const Request& request);
  HRESULT getNext(const Request& request);
  HRESULT sendRecord(const Request& request, HRESULT (IRecordBrowser::*browse)(IRecord**));

  CInterfacePtr<IServedCatalog> catalog_;
  CInterfacePtr<IUserInfo> user_;
  CXString tableName_;
  /// Those by which the records were found.
  std::shared_ptr<const UserRights> rights_;
  remote::HeldRecords heldRecords_;
  std::mutex browsing_;  ///< A browser is for one thread at a time, and a client's requests come on several.
};
