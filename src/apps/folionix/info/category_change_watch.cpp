#include "apps/folionix/info/category_change_watch.h"

#include <mutex>
#include <set>

#include "base/error/error.h"
#include "base/thread/thread_action.h"
#include "interfaces/database/table_notifications.h"

class CategoryChangeWatch::Listener final : public ComObject<INotifyTableRecords> {
 public:
  Listener(int32_t catalogID, std::function<void()> onChange) : catalogID_(catalogID), onChange_(std::move(onChange)) {}

  void stop() { onChange_ = nullptr; }

  std::vector<tRecordRec> take() {
    const std::scoped_lock guard(lock_);
    std::vector<tRecordRec> changed;
    for (const int32_t id : std::exchange(changed_, {})) changed.push_back({catalogID_, id});
    return changed;
  }

 private:
  HRESULT recordAdded(int32_t) override { return S_OK; }
  HRESULT recordDeleted(int32_t id) override { return recordUpdated(id); }

  HRESULT recordUpdated(int32_t id) override {
    {
      const std::scoped_lock guard(lock_);
      if (!changed_.insert(id).second || changed_.size() > 1) return S_OK;
    }
    postToMainThread([self = CInterfacePtr<Listener>(this)] {
      if (self->onChange_) self->onChange_();
    });
    return S_OK;
  }

  const int32_t catalogID_;
  std::function<void()> onChange_;
  std::mutex lock_;
  std::set<int32_t> changed_;
};

CategoryChangeWatch::CategoryChangeWatch(const ShownCatalog& catalog, std::function<void()> onChange)
    : listener_(makeObject<Listener>(catalog.id, std::move(onChange))),
      source_(catalog.categories.as<IUpdateSource>()) {
  const ErrorSilencer silence;
  if (source_) source_->addListener(INotifyTableRecords::kIID, static_cast<INotifyTableRecords*>(listener_.get()));
}

CategoryChangeWatch::~CategoryChangeWatch() {
  const ErrorSilencer silence;
  listener_->stop();
  if (source_) source_->removeListener(static_cast<INotifyTableRecords*>(listener_.get()));
}

std::vector<tRecordRec> CategoryChangeWatch::take() { return listener_->take(); }
