// Which records others have added to a served catalog since an asset was looked for. Two clients that catalog the same
// folder both find that a file has no record yet, and both make one. Safe to call from any thread.
#pragma once

#include <mutex>
#include <vector>

#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

struct ICatalog;

namespace cataloging {

class OthersRecords final : public ComObject<INotifyTableRecords> {
 public:
  /// Null for a catalog that nobody else can change, and where the server tells nothing.
  static CInterfacePtr<OthersRecords> follow(ICatalog* catalog);
  explicit OthersRecords(IUpdateSource* table) : table_(table) {}
  void stop();

  /// To be called before an asset is looked for.
  void forget();
  /// To be asked once the asset's record has been stored. The server has told of all earlier ones by then.
  bool hasEarlierThan(int32_t recordID) const;

  HRESULT recordAdded(int32_t id) override;
  HRESULT recordUpdated(int32_t /*id*/) override { return S_OK; }
  HRESULT recordDeleted(int32_t /*id*/) override { return S_OK; }

 private:
  const CInterfacePtr<IUpdateSource> table_;
  mutable std::mutex lock_;
  std::vector<int32_t> added_;
};

/// Whether the pending error says that somebody has deleted a record since it was found. Then it is dropped.
bool wasDeletedMeanwhile();

}  // namespace cataloging
