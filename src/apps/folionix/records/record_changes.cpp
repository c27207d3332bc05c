#include "apps/folionix/records/record_changes.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/thread/thread_action.h"

namespace {

constexpr size_t kMostTouched = 1000;

}  // namespace

bool RecordChanges::add(const RecordChanges& later) {
  replaced |= later.replaced;
  moved |= later.moved;
  fieldsChanged |= later.fieldsChanged;
  const size_t taken = std::min(later.touched.size(), kMostTouched - std::min(touched.size(), kMostTouched));
  touched.insert(touched.end(), later.touched.begin(), later.touched.begin() + static_cast<ptrdiff_t>(taken));
  manyTouched |= later.manyTouched || taken < later.touched.size();
  return later.replaced || later.moved || later.fieldsChanged || later.manyTouched || !later.touched.empty();
}

void RecordWatcher::start(IUnknown* source, std::function<void()> onChange) {
  onChange_ = std::move(onChange);
  source_ = queryInterface<IUpdateSource>(source);
  if (!source_) return;
  source_->addListener(INotifySuperCollectionRecords::kIID, static_cast<INotifySuperCollectionRecords*>(this));
  source_->addListener(INotifyTableRecordsSC::kIID, static_cast<INotifyTableRecordsSC*>(this));
  source_->addListener(INotifyTableLayoutSC::kIID, static_cast<INotifyTableLayoutSC*>(this));
}

void RecordWatcher::stop() {
  onChange_ = nullptr;
  const CInterfacePtr<IUpdateSource> source = std::move(source_);
  if (!source) return;
  const ErrorSilencer silence;
  source->removeListener(static_cast<INotifySuperCollectionRecords*>(this));
  source->removeListener(static_cast<INotifyTableRecordsSC*>(this));
  source->removeListener(static_cast<INotifyTableLayoutSC*>(this));
}

void RecordWatcher::moveTo(IUnknown* source) {
  std::function<void()> onChange = std::move(onChange_);
  stop();
  take();
  start(source, std::move(onChange));
}

RecordChanges RecordWatcher::take() {
  const std::scoped_lock guard(lock_);
  announced_ = false;
  return std::exchange(changes_, {});
}

HRESULT RecordWatcher::announce() {
  {
    const std::scoped_lock guard(lock_);
    if (std::exchange(announced_, true)) return S_OK;
  }
  postToMainThread([self = CInterfacePtr<RecordWatcher>(this)] {
    if (self->onChange_) self->onChange_();
  });
  return S_OK;
}

HRESULT RecordWatcher::note(bool RecordChanges::*flag) {
  {
    const std::scoped_lock guard(lock_);
    changes_.*flag = true;
  }
  return announce();
}

HRESULT RecordWatcher::touch(const tRecordRec& record) {
  {
    const std::scoped_lock guard(lock_);
    changes_.manyTouched |= changes_.touched.size() == kMostTouched;
    if (!changes_.manyTouched) changes_.touched.push_back(record);
  }
  return announce();
}

// ---- The found records

HRESULT RecordWatcher::recordAdded(int32_t, int32_t, int32_t) { return note(&RecordChanges::moved); }
HRESULT RecordWatcher::recordDeleted(int32_t, int32_t, int32_t) { return note(&RecordChanges::moved); }
HRESULT RecordWatcher::collectionChanged(int32_t, int32_t) { return note(&RecordChanges::replaced); }

HRESULT RecordWatcher::recordUpdated(int32_t catalogID, int32_t recordID, int32_t, int32_t, bool moved) {
  if (moved) note(&RecordChanges::moved);
  return touch({catalogID, recordID});
}

// ---- All records of the catalogs

HRESULT RecordWatcher::recordAdded(int32_t catalogID, int32_t recordID) {
  {
    const std::scoped_lock guard(lock_);
    changes_.created.push_back({catalogID, recordID});
  }
  return announce();
}

HRESULT RecordWatcher::recordUpdated(int32_t catalogID, int32_t recordID) { return touch({catalogID, recordID}); }
HRESULT RecordWatcher::recordDeleted(int32_t catalogID, int32_t recordID) { return touch({catalogID, recordID}); }
