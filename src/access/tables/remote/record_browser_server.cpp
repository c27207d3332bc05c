#include "access/tables/remote/record_browser_server.h"

#include "access/remote/remote_error.h"
#include "access/remote/rights.h"
#include "access/tables/remote/record_browser_protocol.h"
#include "interfaces/fields/table_names.h"

namespace message = record_browser_message;
namespace key = record_browser_key;

HRESULT CRecordBrowserServer::initialize(const PartContext& context) {
  catalog_ = context.catalog;
  user_ = context.user;
  tableName_ = context.tableName;
  rights_ = context.rights;
  return S_OK;
}

HRESULT CRecordBrowserServer::setBaseObject(IUnknown* browser) {
  if (!browser) return fail(AccessError::kBadArgument);
  if (served()) return fail(RemoteError::kAlreadyRegistered);
  const auto records = queryInterface<IRecordBrowser>(browser);
  int32_t size = 0;
  if (!records) return fail(RemoteError::kMissingInterface);
  return SUCCEEDED(records->browseCount(&size)) && heldRecords_.set(user_, size) ? Stub::setBaseObject(browser)
                                                                                 : E_FAIL;
}

std::span<const CRecordBrowserServer::Message> CRecordBrowserServer::messages() const {
  static constexpr Message kMessages[] = {
      {message::kCount, &CRecordBrowserServer::count},
      {message::kFirst, &CRecordBrowserServer::getFirst},
      {message::kNext, &CRecordBrowserServer::getNext},
  };
  return kMessages;
}

HRESULT CRecordBrowserServer::count(const Request& request) {
  const std::scoped_lock guard(browsing_);
  int32_t count = 0;
  return SUCCEEDED(request.object->browseCount(&count)) ? packs::record(key::kCount, count).handOut(request.reply)
                                                        : E_FAIL;
}

HRESULT CRecordBrowserServer::getFirst(const Request& request) {
  return sendRecord(request, &IRecordBrowser::browseFirst);
}

HRESULT CRecordBrowserServer::getNext(const Request& request) {
  return sendRecord(request, &IRecordBrowser::browseNext);
}

HRESULT CRecordBrowserServer::sendRecord(const Request& request, HRESULT (IRecordBrowser::*browse)(IRecord**)) {
  CInterfacePtr<IRecord> record;
  {
    const std::scoped_lock guard(browsing_);
    if (FAILED((request.object.get()->*browse)(record.out()))) return E_FAIL;
  }
  int32_t id = 0;
  if (FAILED(record->getRecordID(&id))) return E_FAIL;
  if (catalog_ && remote::presentRights(request.user) != rights_ &&
      FAILED(catalog_->checkChangeable(request.user, tableName_, id))) {
    return E_FAIL;
  }
  // Only the catalog's own records have categories.
  if (catalog_ && tableName_ == table_name::kAssetRecords &&
      FAILED(catalog_->filterVisibleCategories(request.user, record))) {
    return E_FAIL;
  }
  CInterfacePtr<IPack> values;
  return SUCCEEDED(record->saveRecordToPack(values.out())) && packs::put(values, key::kRecordID, id)
             ? values.handOut(request.reply)
             : E_FAIL;
}
