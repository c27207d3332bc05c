// Which categories of a served catalog were found for folders. Each search takes the server several requests, and
// cataloging asks for the same folder at each of its files. Safe to call from any thread.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "access/notify/listening.h"
#include "base/error/error.h"
#include "base/text/cxstring.h"
#include "interfaces/database/table_notifications.h"
#include "platform/com/com_object.h"

class FoundFolders final : public ComObject<INotifyTableRecords> {
 public:
  /// Null when the table of the categories cannot be followed.
  static CInterfacePtr<FoundFolders> open(IUnknown* categories) {
    const ErrorSilencer worksWithout;
    auto folders = makeObject<FoundFolders>(categories);
    return listening::start<INotifyTableRecords>(categories, folders.get()) ? folders : nullptr;
  }
  explicit FoundFolders(IUnknown* categories) : categories_(categories) {}
  void close() { listening::stop<INotifyTableRecords>(categories_, this); }

  std::optional<int32_t> find(const CXString& folder) const {
    const std::scoped_lock guard(lock_);
    const auto found = found_.find(folder);
    return found == found_.end() ? std::nullopt : std::optional(found->second);
  }

  /// To be asked before a search, whose result `keep` drops if a category has changed since then.
  uint32_t changes() const {
    const std::scoped_lock guard(lock_);
    return changes_;
  }
  void keep(uint32_t changesBefore, const CXString& folder, int32_t category) {
    const std::scoped_lock guard(lock_);
    if (changes_ == changesBefore) found_[folder] = category;
  }
  void forgetAll() {
    const std::scoped_lock guard(lock_);
    ++changes_;
    found_.clear();
  }

  HRESULT recordAdded(int32_t /*id*/) override { return S_OK; }
  HRESULT recordUpdated(int32_t /*id*/) override {
    forgetAll();
    return S_OK;
  }
  HRESULT recordDeleted(int32_t id) override { return recordUpdated(id); }

 private:
  const CInterfacePtr<IUnknown> categories_;
  mutable std::mutex lock_;
  uint32_t changes_ = 0;
  std::map<CXString, int32_t> found_;
};
