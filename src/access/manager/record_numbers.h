// The numbers of a served catalog's records. Clients and saved collections know a record by its number, and would take
// another one for it if the number was given out anew. An older copy that takes the catalog's place would do that, so
// the server's list notes how far the numbers have got. Safe to call from any thread.
#pragma once

#include <memory>
#include <mutex>

#include "access/manager/catalog_list.h"
#include "interfaces/database/table_notifications.h"
#include "platform/com/com_object.h"

struct IDatabase;

class RecordNumbers final : public ComObject<INotifyTableRecords> {
 public:
  RecordNumbers(std::shared_ptr<CatalogList> list, const CXString& location);

  /// The catalog goes on behind all numbers that one at its location has ever had. A damaged one is left alone.
  void follow(IDatabase* catalog);
  /// For a catalog that has closed: notes its last number in place of one that is rounded up.
  void finish();

  HRESULT recordAdded(int32_t id) override;
  HRESULT recordUpdated(int32_t) override { return S_OK; }
  HRESULT recordDeleted(int32_t) override { return S_OK; }

 private:
  void note(int32_t id);

  const std::shared_ptr<CatalogList> list_;
  const CXString location_;
  std::mutex lock_;
  int32_t last_ = 0;
  int32_t noted_ = 0;
};
