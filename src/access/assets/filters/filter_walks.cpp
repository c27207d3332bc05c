// Running the filters over an asset. Every active format's filter sees every asset, and only a cancel ends a walk.
#include "access/assets/asset/multi_type_asset.h"
#include "access/assets/common/asset_error.h"
#include "access/assets/filters/filter_mgr.h"
#include "base/error/error_state.h"
#include "base/util/scope_guard.h"
#include "base/values/source_switch.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/network/target.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/filter_results.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "platform/system/read_faults.h"

using namespace assets;

namespace {

/// Then nothing is known of the asset, which lies on a server.
bool meansLostConnection(const SavedError& error) {
  // The codes belong to two enumerations, so they are compared as plain integers.
  const int32_t code = error.code();
  return code == static_cast<int32_t>(AssetError::kConnectionBroken) ||
         code == static_cast<int32_t>(NetworkError::kConnectionLost) ||
         code == static_cast<int32_t>(NetworkError::kTimeout);
}

/// Keeps the count of a walk. A filter's error may only mean that the file is not its own. So it is told only once all
/// have failed, as the reason.
class Walk {
 public:
  // An error that was pending before the walk is set aside here, so that what is pending after a
  // call can be put down to that filter. The destructor puts it back.
  Walk() : earlier_(SavedError::take()) {}
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;
  ~Walk() { earlier_.restore(); }

  template <class Call>
  void attempt(Call call) {
    // After a cancel every further attempt does nothing, so the loops that call this need no test
    // of their own.
    if (cancelled_) return;
    const HRESULT result = callGuarded(call);
    // A filter can leave an error pending whatever it returns. A cancel stays pending for the
    // caller. Other errors are taken away, so that the next filter starts without them, and the
    // first one is kept: if two filters leave errors, the reason is that of the first.
    if (const int32_t error = pendingErrorCode()) {
      cancelled_ = error == static_cast<int32_t>(Error::kUserCancel);
      if (cancelled_) return;
      const auto dropped = SavedError::take();
      if (!reason_) reason_ = dropped;
    }
    anySucceeded_ |= SUCCEEDED(result);
    // E_NOTIMPL counts neither as success nor as failure. It is also the answer for a filter that
    // lacks the interface needed.
    anyFailed_ |= FAILED(result) && result != E_NOTIMPL;
  }

  bool anySucceeded() const { return anySucceeded_; }
  bool anyFailed() const { return anyFailed_; }

  /// Ends the walk.
  HRESULT result() {
    // The order matters: a cancel wins even over filters that succeeded before it, and one success
    // outweighs all failures.
    if (cancelled_) return E_ABORT;
    if (anySucceeded_) return S_OK;
    // A lost connection is reported as itself. Wrapped in the general error below, it would read
    // as if the filters had refused the file.
    if (meansLostConnection(reason_)) {
      keep_.reset();
      return reason_.report(), E_FAIL;
    }
    // The reason is made pending again only so that its text can be taken and put into the general
    // error.
    reason_.restore();
    const CXString reason = takePendingErrorText();
    keep_.reset();
    return fail(AssetError::kNoFilterSucceeded, reason);
  }

  bool wasCancelled() const { return cancelled_; }

 private:
  const SavedError earlier_;
  std::optional<ErrorKeeper> keep_{std::in_place};
  SavedError reason_;
  // With a cancel already pending when the walk begins, no filter is called at all. The
  // initializer reads earlier_, which must therefore stay declared above it.
  bool cancelled_ = earlier_.code() == static_cast<int32_t>(Error::kUserCancel);
  bool anySucceeded_ = false;
  bool anyFailed_ = false;
};

/// Calls filters that know the record as the place for their values.
class RecordWalk : public Walk {
 public:
  explicit RecordWalk(IAssetInformation* record) : source_(record), results_(queryInterface<IFilterResults>(record)) {}

  /// The record knows the filter as the source of its values while `call` runs.
  template <class Call>
  void attemptFor(const CFilterMgr::Callee& callee, Call call) {
    attempt([&] {
      // Fields are queried from the filter, so this test also covers a callee whose filter is
      // null, as the generic one may be.
      if (!callee.fields) return E_NOTIMPL;
      if (!source_) return E_NOINTERFACE;
      // Most files are none of a filter's formats, and it is asked about each of these.
      if (std::exchange(current_, callee.fields.get()) != callee.fields.get()) {
        // The source is set only when the filter differs from that of the call before. Rows in the
        // order A, A, B set it twice, while A, B, A set it three times.
        source_.set(callee.module, callee.fields);
      }
      // It starts as a failure, so that a call left by an exception is noted as failed. On a
      // normal return the assignment happens before the guard runs, which then notes the real
      // result.
      HRESULT result = E_FAIL;
      const ScopeGuard note([&] {
        if (results_) results_->NoteFilter(callee.module, callee.fields, result);
      });
      return result = call();
    });
  }

 private:
  SourceSwitch source_;
  const CInterfacePtr<IFilterResults> results_;
  const IFieldSupport* current_ = nullptr;
};

HRESULT writeWith(IFilter* filter, int32_t format, IAssetInformation* record, IAssetAccess* asset) {
  // A filter without IFilter3 is not told which format is meant.
  const auto writer = queryInterface<IFilter3>(filter);
  return writer ? writer->WriteAssetInformation(record, format, asset) : filter->PutAssetInformation(record, asset);
}

}  // namespace

// Members are initialized in the order of their declaration, so `filter` must stay ahead of the
// two interfaces that are queried from it.
CFilterMgr::Callee::Callee(const CLSID& moduleID, IFilter* itsFilter, int32_t formatIndex)
    : module(moduleID),
      filter(itsFilter),
      fields(filter.as<IFieldSupport>()),
      readAhead(filter.as<IFilterReadAhead>()),
      format(formatIndex) {}

bool CFilterMgr::Callees::areThoseOf(const Table& table, IOptions* currentOptions) const {
  // Both lists are walked in step, and inactive rows are skipped. Callees A, B do not match a
  // table B, A, which fails at the first row, nor a table with A alone, which leaves B over at the
  // end.
  auto known = formats.begin();
  for (const auto& entry : table) {
    if (!entry->isUsable()) continue;
    if (known == formats.end() || known->filter.get() != entry->filter() || known->format != entry->formatIndex()) {
      return false;
    }
    ++known;
  }
  return known == formats.end() && options.get() == currentOptions;
}

/// A filter may take long, and may change the table while it runs.
std::shared_ptr<const CFilterMgr::Callees> CFilterMgr::callees() {
  const std::scoped_lock guard(*lock_);
  reloadIfAsked();
  // The callees are compared with the table at each call, because an entry can be switched on or
  // off without the manager being told. The lock is held only until this method returns. The
  // shared pointer then keeps the filters alive for the walk, even if the table is cleared
  // meanwhile.
  if (callees_ && callees_->areThoseOf(table(), options_)) return callees_;
  std::vector<Callee> formats;
  for (const auto& entry : table()) {
    if (entry->isUsable()) formats.emplace_back(entry->format().module, entry->filter(), entry->formatIndex());
  }
  const Callee generic(CLSID_AnyFileReader, genericFilter(), kNoFormat);
  callees_ = std::make_shared<const Callees>(Callees{std::move(formats), generic, options_});
  return callees_;
}

bool CFilterMgr::Callees::catalogUnknownFormats() const {
  // Without options, or when the option cannot be read, the answer is no.
  int32_t wanted = 0;
  return options && SUCCEEDED(options->getOptionIntegerValue(option_id::kCatalogUnknownFormats, &wanted)) && wanted;
}

CInterfacePtr<IAssetAccess> CFilterMgr::wrap(IAssetAccess* asset, IAssetAccess* source) const {
  return makeObject<CMultiTypeAsset>(asset, source, host_.get().as<IAssetStoreMgr>());
}

HRESULT CFilterMgr::read(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record, Generic generic) {
  if (!asset || !record) return fail(AccessError::kBadArgument);
  const auto called = callees();
  const auto wrapped = wrap(asset, source);
  RecordWalk walk(record);
  const auto askToRead = [&](const Callee& callee) {
    walk.attemptFor(callee, [&] { return callee.filter->GetAssetInformation(wrapped, callee.format, record); });
  };
  std::ranges::for_each(called->formats, askToRead);
  // The generic filter comes after all others and adds to what they read. When none of them
  // succeeded and the option is off, it is not asked, and the walk reports that no filter
  // succeeded.
  if (generic == Generic::kIncluded && (walk.anySucceeded() || called->catalogUnknownFormats())) {
    askToRead(called->generic);
  }
  return walk.result();
}

HRESULT CFilterMgr::ObjectRequest::askFilter(IFilter* filter, IAssetAccess* asset, int32_t format) const {
  return filter ? filter->GetAssetObject(asset, format, iid, width, height, object) : E_NOTIMPL;
}

HRESULT CFilterMgr::makeAssetObject(IAssetAccess* asset, const ObjectRequest& request, IAssetAccess** cache,
                                    Generic generic) {
  if (!asset || !request.object) return fail(AccessError::kBadArgument);
  const auto called = callees();
  *request.object = nullptr;
  // A caller that passes a filled cache has that access used again. One that passes an empty cache
  // gets the new wrapper, and gets it before any filter runs, so it is set even when this call
  // fails.
  const auto wrapped = cache && *cache ? CInterfacePtr(*cache) : wrap(asset, asset);
  if (cache && !*cache) wrapped.handOut(cache);

  const auto remote = queryInterface<IRemoteAssetAccess>(asset);
  const platform::ReadFaults faults;
  // Filters make do with what they get, which is half a picture when the line to the server breaks.
  const auto askForWhole = [&](const Callee& callee) -> HRESULT {
    const HRESULT result = request.askFilter(callee.filter, wrapped, callee.format);
    if (FAILED(result) || !remote || faults.first() == 0) return result;
    // The incomplete object is adopted by a temporary pointer, which releases it at once. The out
    // pointer is null again before the next filter is asked.
    CInterfacePtr<IUnknown>::adopt(static_cast<IUnknown*>(std::exchange(*request.object, nullptr)));
    return fail(AssetError::kConnectionBroken);
  };
  Walk walk;
  for (const Callee& callee : called->formats) {
    walk.attempt([&] { return askForWhole(callee); });
    // Unlike reading, this stops at the first success, so the order of the table decides which
    // filter makes the object.
    if (walk.anySucceeded()) return S_OK;
  }
  if (generic == Generic::kIncluded && called->catalogUnknownFormats()) {
    // No format has succeeded by now, so only the option decides whether the generic filter is
    // asked.
    walk.attempt([&] { return request.askFilter(called->generic.filter, wrapped, kNoFormat); });
  }
  // A server's preview is a small picture.
  if (remote && !walk.anySucceeded() && request.iid == IPixmap::kIID && request.width != kEveryPixel) {
    walk.attempt([&] { return remote->GetRemotePreview(request.iid, request.object); });
  }
  return walk.result();
}

HRESULT CFilterMgr::WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) {
  if (!asset || !record) return fail(AccessError::kBadArgument);
  RecordWalk walk(record);
  const auto called = callees();
  // Every filter may write, and one success is enough. S_OK with E_FAIL gives S_OK, E_NOTIMPL with
  // E_FAIL gives a failure, and E_NOTIMPL alone gives S_OK.
  for (const Callee& callee : called->formats) {
    walk.attemptFor(callee, [&] { return writeWith(callee.filter, callee.format, record, asset); });
  }
  // That no filter has anything to write is no failure.
  return walk.wasCancelled() || walk.anyFailed() ? walk.result() : S_OK;
}

HRESULT CFilterMgr::NewReadAhead(IAssetAccess* asset, IReadAhead** work) {
  if (!asset || !work) return fail(AccessError::kBadArgument);
  const ErrorSilencer silence;
  const auto called = callees();
  const auto shared = makeObject<CSingleTypeAsset>(asset);
  for (const Callee& callee : called->formats) {
    const auto make = [&] { return callee.readAhead->NewReadAhead(shared, callee.format, work); };
    // The interface is tested before `make` runs, since `make` calls through it. Only S_OK ends
    // the search, so a filter that answers S_FALSE passes the asset on to the next. When none
    // takes it, S_FALSE tells the caller so without an error.
    if (callee.readAhead && callGuarded(make) == S_OK) return S_OK;
  }
  return S_FALSE;
}
