// Lets a server's modules approve and follow the changes that one client makes to one table.
//
//   const CTableTransactions::ChangeScope scope(transactions);
//   if (FAILED(transactions->deleteRecord(id))) return E_FAIL;
//   return table->deleteRecord(id);
//
// A table tells its listeners of everybody's changes, on the thread that makes them. So an approval holds for the
// thread that asked, and the modules hear only what that thread changes until the approval is reset.
//
// Safe to call from any thread once initialized. The table keeps the object alive until `close`.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <variant>
#include <vector>

#include "access/server_modules/server_plug_ins.h"
#include "base/text/cxstring.h"
#include "interfaces/database/table.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/plugins/table_transaction.h"
#include "platform/com/com_object.h"

struct IFieldProperties;

class CTableTransactions final
    : public ComObject<INotifyClosing, INotifyTableLayout, INotifyTableRecordsInternal, INotifyTableRecordsInternal2> {
 public:
  /// Ends an approval with the scope. One that was in force before, because a listener makes this change in the midst
  /// of another, is then in force again. `transactions` may be null.
  class [[nodiscard]] ChangeScope {
   public:
    explicit ChangeScope(CTableTransactions* transactions)
        : transactions_(transactions), wasApproved_(transactions && transactions->isApproved()) {}
    ChangeScope(const ChangeScope&) = delete;
    ChangeScope& operator=(const ChangeScope&) = delete;
    ~ChangeScope() {
      if (transactions_) transactions_->setApproved(wasApproved_);
    }

   private:
    CTableTransactions* const transactions_;
    const bool wasApproved_;
  };

  HRESULT initialize(ITable* table, const CServerPlugIns& plugIns, ICatalogInfo* catalog, IClientInfo* client,
                     IDatabase* database, const CXString& tableName);
  /// Lets go of the table and the modules.
  void close();

  // The checks ask the modules in their order, up to the first refusal. That gives E_FAIL, with no error but the
  // module's own.
  HRESULT addField(const CXString& name, BaseType type);
  HRESULT modifyField(int32_t field);
  HRESULT deleteField(int32_t field);
  HRESULT addRecord(IRecord* record);
  HRESULT updateRecord(int32_t id, IRecord* values);
  /// Also for a category.
  HRESULT deleteRecord(int32_t id);

  // The modules see these as records of the category table, with just the values that are set.
  HRESULT addCategory(const CXString& name, int32_t parentID);
  HRESULT addRelatedCategory(const CXString& name, int32_t parentID, int32_t originalID);
  HRESULT addMacOSDirectoryCategory(const CXString& name, int32_t parentID, int32_t volumeID, int32_t directoryID);
  HRESULT addWindowsDirectoryCategory(const CXString& name, int32_t parentID, const CXString& path);
  HRESULT addURLDirectoryCategory(const CXString& name, int32_t parentID, const CXString& url);
  HRESULT setCategoryParent(int32_t id, int32_t parentID);
  HRESULT makeNormalCategory(int32_t id);
  HRESULT makeRelatedCategory(int32_t id, int32_t originalID);
  HRESULT setMacOSDirectory(int32_t id, int32_t volumeID, int32_t directoryID);
  HRESULT setWindowsDirectory(int32_t id, const CXString& path);
  HRESULT setURLDirectory(int32_t id, const CXString& url);
  HRESULT renameCategory(int32_t id, const CXString& name);

  void resetApproval() { setApproved(false); }

  // What the table tells
  HRESULT hasClosed() override { return E_NOTIMPL; }
  HRESULT fieldAdded(int32_t field) override;
  HRESULT fieldUpdated(int32_t field) override;
  HRESULT fieldDeleted(int32_t field) override;
  HRESULT recordAdded(int32_t id, IRecord* record, IPack* changes) override;
  HRESULT recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack* changes) override;
  HRESULT recordDeleted(int32_t id, IRecord* record, IPack* changes) override;
  HRESULT reindexBegin() override;
  HRESULT reindexEnd() override;
  HRESULT recordReindexed(int32_t id, IRecord* record) override;

 private:
  using Modules = std::vector<CInterfacePtr<ITableTransaction>>;

  struct CategoryValue {
    GUID field;
    std::variant<int32_t, CXString> value;
  };

  bool findCategoryFields(IFieldProperties* properties);
  CInterfacePtr<IRecord> categoryRecord(std::initializer_list<CategoryValue> values) const;

  /// Null when no module follows the table. They are called outside the lock.
  std::shared_ptr<const Modules> modules() const;
  bool isApproved() const;
  void setApproved(bool approved);

  template <class Question>
  HRESULT approve(Question ask);
  template <class Notice, class... Arguments>
  HRESULT tell(Notice notice, const Arguments&... arguments) const;

  /// Of those built-in fields that the table has.
  std::map<GUID, int32_t> categoryFieldIDs_;

  mutable std::mutex lock_;
  CInterfacePtr<ITable> table_;
  CInterfacePtr<ITableFields> tableFields_;
  std::shared_ptr<const Modules> modules_;
  std::set<std::thread::id> approvedThreads_;
};
