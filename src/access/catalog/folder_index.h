// Which categories of a local catalog may stand for a folder. The catalog's own index holds only the beginning of a
// text, which the folders of one archive all share, so a query would read every one of them.
//
// Filled by the first question, and kept current by the category table, which holds it as a listener. Safe to call
// from any thread; the lock is never held during a call to the catalog.
#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "access/layout/field_table.h"
#include "interfaces/database/table_notifications.h"
#include "platform/com/com_object.h"

class FolderIndex final : public ComObject<INotifyTableRecords> {
 public:
  using Records = std::vector<CInterfacePtr<IRecord>>;

  /// Null when the table cannot be followed.
  static CInterfacePtr<FolderIndex> open(IDatabase* database, int32_t pathField, int32_t urlField);
  FolderIndex(FieldTable categories, int32_t pathField, int32_t urlField);
  void close();

  /// All that have this path or URL and perhaps a few others, by ID and with those two fields. Nothing on failure.
  std::optional<Records> candidatesFor(const CXString& text);
  /// For changes that are not told record by record.
  void forgetAll();

  HRESULT recordAdded(int32_t id) override { return recordUpdated(id); }
  HRESULT recordUpdated(int32_t id) override;
  HRESULT recordDeleted(int32_t /*id*/) override { return S_OK; }

 private:
  /// The hash of a text, and a category that has or had it.
  using Entry = std::pair<size_t, int32_t>;
  using Entries = std::vector<Entry>;

  bool load();
  void readChanged();
  CInterfacePtr<IRecord> read(int32_t id) const;
  bool addEntriesOf(IRecord* category, Entries& entries) const;

  const FieldTable categories_;
  const int32_t pathField_;
  const int32_t urlField_;

  std::atomic<bool> closed_ = false;

  std::mutex lock_;
  std::set<Entry> entries_;
  bool used_ = false;
  /// The entries are complete while these two are equal.
  uint64_t wantedLoad_ = 1;
  uint64_t finishedLoad_ = 0;
  /// The categories to read again, with the number of their latest change.
  std::map<int32_t, uint64_t> changed_;
  uint64_t changes_ = 0;
};
