#include "model/fields/catalog_binding.h"

#include <atomic>
#include <mutex>
#include <vector>

#include "interfaces/database/table_notifications.h"
#include "model/fields/catalog_references.h"
#include "model/fields/field_error.h"

/// Holds all that notifications touch, so that one under way never reaches an object that has gone.
class CatalogBinding::Listener final : public ComObject<INotifyClosing, INotifyTableLayout, INotifyStringListTable> {
 public:
  struct Held {
    CatalogReferences references;
    SharedSerial serial;
  };

  HRESULT hasClosed() override {
    closed = true;
    return S_OK;
  }
  HRESULT fieldAdded(int32_t) override { return S_OK; }
  HRESULT fieldUpdated(int32_t) override { return S_OK; }
  HRESULT fieldDeleted(int32_t id) override { return noteDeletion(id); }
  HRESULT stringAdded(int32_t, int32_t) override { return noteStrings(); }
  HRESULT stringChanged(int32_t) override { return noteStrings(); }
  HRESULT stringRemoved(int32_t id) override {
    noteStrings();
    return noteDeletion(id);
  }

  template <class Events>
  bool subscribe(IUnknown* object) {
    auto source = queryInterface<IUpdateSource>(object);
    IUnknown* listener = static_cast<Events*>(this);
    if (!source || FAILED(source->addListener(Events::kIID, listener))) return false;
    const std::scoped_lock guard(lock_);
    subscriptions_.push_back({std::move(source), listener});
    return true;
  }

  void hold(std::shared_ptr<const Held> held) {
    const std::scoped_lock guard(lock_);
    held_.swap(held);
  }

  std::shared_ptr<const CatalogReferences> references() const {
    const std::scoped_lock guard(lock_);
    if (!held_) return nullptr;
    return {held_, &held_->references};
  }

  void letGo() {
    std::vector<Subscription> subscriptions;
    {
      const std::scoped_lock guard(lock_);
      subscriptions.swap(subscriptions_);
    }
    for (const auto& [source, listener] : subscriptions) {
      const ErrorSilencer silence;
      source->removeListener(listener);
    }
    hold(nullptr);
  }

  std::atomic<bool> closed = false;
  std::atomic<bool> subjectDeleted = false;
  std::atomic<int32_t> subjectID = 0;
  std::atomic<uint64_t> stringsRevision = 0;

 private:
  struct Subscription {
    CInterfacePtr<IUpdateSource> source;
    IUnknown* listener;
  };

  HRESULT noteStrings() {
    ++stringsRevision;
    return S_OK;
  }

  HRESULT noteDeletion(int32_t id) {
    if (id == subjectID) subjectDeleted = true;
    return S_OK;
  }

  mutable std::mutex lock_;
  std::shared_ptr<const Held> held_;
  std::vector<Subscription> subscriptions_;
};

CatalogBinding::CatalogBinding() : listener_(makeObject<Listener>()) {}

CatalogBinding::~CatalogBinding() { reset(); }

bool CatalogBinding::bind(CatalogReferences references, const void* source) {
  if (!references.session || !source || !(references.catalog || references.moduleFields)) {
    return fail(FieldError::kNoCatalog);
  }
  const bool needsListener = references.catalog && !references.subject;
  if (needsListener && !listener_->subscribe<INotifyClosing>(references.catalog)) return false;

  auto held = std::make_shared<Listener::Held>();
  held->references = std::move(references);
  held->serial.bind(source);
  identity_ = held->serial.value();
  listener_->hold(std::move(held));
  return true;
}

void CatalogBinding::reset() { listener_->letGo(); }

bool CatalogBinding::watchField(ITableLayout* layout, int32_t fieldID) {
  listener_->subjectID = fieldID;
  return listener_->subscribe<INotifyTableLayout>(layout);
}

bool CatalogBinding::watchString(IStringListTable* table, int32_t stringID) {
  listener_->subjectID = stringID;
  return listener_->subscribe<INotifyStringListTable>(table);
}

bool CatalogBinding::watchStrings(IStringListTable* table) {
  return listener_->subscribe<INotifyStringListTable>(table);
}

uint64_t CatalogBinding::stringsRevision() const { return listener_->stringsRevision; }

bool CatalogBinding::isSubjectDeleted() const {
  const auto held = listener_->references();
  return held && held->subject ? held->subject->isDeleted() : listener_->subjectDeleted.load();
}

std::shared_ptr<const CatalogReferences> CatalogBinding::use() const {
  auto held = listener_->references();
  if (held && !listener_->closed && !(held->subject && held->subject->isClosed())) return held;
  reportError(FieldError::kNoCatalog);
  return nullptr;
}

bool CatalogBinding::getSession(CPictaraSession** session) const {
  const auto held = use();
  return held && giveRef(held->session, session);
}

bool CatalogBinding::getParent(IRef** parent) const {
  const auto held = listener_->references();
  giveRef(held ? held->parent : nullptr, parent);
  return true;
}
