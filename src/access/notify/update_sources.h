// The listeners that an object keeps for one notification interface.
//
//   layoutListeners_.notify(&INotifyTableLayout::fieldAdded, field);
//
// Safe to call from any thread. Listeners are called, and released, outside the list's lock, so they may add and remove
// listeners; that takes effect with the next notification. A list keeps its listeners alive.
#pragma once

#include <algorithm>
#include <memory>
#include <mutex>
#include <vector>

#include "interfaces/database/db_notifications.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/collection_events.h"
#include "interfaces/notify/super_collection_events.h"
#include "platform/com/interface_ptr.h"

struct ICatalogingProgress;

template <class Interface>
class UpdateSrc {
 public:
  using Listener = Interface;
  using Listeners = std::vector<CInterfacePtr<Interface>>;

  /// A listener that is added twice is called twice.
  HRESULT addListener(Interface* listener) {
    if (!listener) return E_FAIL;
    const std::scoped_lock guard(lock_);
    auto changed = std::make_shared<Listeners>(*listeners_);
    changed->emplace_back(listener);
    listeners_ = std::move(changed);
    return S_OK;
  }

  /// Removes the first entry of this very pointer. E_FAIL, without an error, when there is none.
  HRESULT removeListener(IUnknown* listener) {
    std::shared_ptr<const Listeners> previous;  // Outlives the guard.
    const std::scoped_lock guard(lock_);
    const auto found = std::ranges::find_if(*listeners_, [&](const auto& entry) { return entry.get() == listener; });
    if (found == listeners_->end()) return E_FAIL;

    auto changed = std::make_shared<Listeners>(listeners_->begin(), found);
    changed->insert(changed->end(), found + 1, listeners_->end());
    previous = std::exchange(listeners_, std::move(changed));
    return S_OK;
  }

  /// The listeners of this moment, in the order of their registration. Never null.
  std::shared_ptr<const Listeners> getListeners() const {
    const std::scoped_lock guard(lock_);
    return listeners_;
  }

  /// Calls every listener, whatever they answer.
  template <class... Parameters, class... Arguments>
  void notify(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
    const auto listeners = getListeners();
    for (const auto& listener : *listeners) (listener.get()->*event)(arguments...);
  }

  /// Stops at the first listener that fails.
  template <class... Parameters, class... Arguments>
  bool notifyUntilFailure(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
    return std::ranges::all_of(*getListeners(),
                               [&](const auto& listener) { return SUCCEEDED((listener.get()->*event)(arguments...)); });
  }

 private:
  mutable std::mutex lock_;
  std::shared_ptr<const Listeners> listeners_ = std::make_shared<Listeners>();
};

/// `IUpdateSource::addListener` for an owner of these lists. E_FAIL when none serves `iid` or the listener lacks it.
template <class... Interfaces>
HRESULT addListenerTo(const IID& iid, IUnknown* listener, UpdateSrc<Interfaces>&... lists) {
  return toResult(
      (... || (iid == Interfaces::kIID && SUCCEEDED(lists.addListener(queryInterface<Interfaces>(listener))))));
}

/// Removes the pointer from the first list that holds it. False when none does.
template <class... Interfaces>
bool removeListenerFrom(IUnknown* listener, UpdateSrc<Interfaces>&... lists) {
  return (... || SUCCEEDED(lists.removeListener(listener)));
}

using CUpdateSrcCataloging = UpdateSrc<ICatalogingProgress>;
using CUpdateSrcCategories = UpdateSrc<INotifyDBCategories>;  ///< Told through `notifyUntilFailure`.
using CUpdateSrcClosing = UpdateSrc<INotifyClosing>;
using CUpdateSrcClosingSC = UpdateSrc<INotifyClosingSC>;
using CUpdateSrcCollectionRecords = UpdateSrc<INotifyCollectionRecords>;
using CUpdateSrcCollectionSorting = UpdateSrc<INotifyCollectionSorting>;
using CUpdateSrcDBProperties = UpdateSrc<INotifyDBProperties>;
using CUpdateSrcDBPropertiesSC = UpdateSrc<INotifyDBPropertiesSC>;
using CUpdateSrcSuperCollectionRecords = UpdateSrc<INotifySuperCollectionRecords>;
using CUpdateSrcTableLayout = UpdateSrc<INotifyTableLayout>;
using CUpdateSrcTableLayoutSC = UpdateSrc<INotifyTableLayoutSC>;
using CUpdateSrcTableRecords = UpdateSrc<INotifyTableRecords>;
using CUpdateSrcTableRecordsSC = UpdateSrc<INotifyTableRecordsSC>;
