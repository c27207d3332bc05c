#include "apps/folionix/java/cataloging_progress.h"

#include "apps/folionix/java/application_peer.h"
#include "base/java/java_listener.h"
#include "base/thread/main_thread.h"
#include "interfaces/notify/update_source.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"

using Process = java::CatalogingProcess;

CJNIClassRegistration java::CatalogingProcess::registration = javaClass<java::CatalogingProcess>();

namespace {

thread_local CInterfacePtr<JUICatalogingProgress> attached;

CInterfacePtr<IUpdateSource> sourceOf(const CCatalogCollection& catalog) {
  return queryInterface<IUpdateSource>(catalog.peekIAssetTagCollection());
}

int32_t thisThread() { return static_cast<int32_t>(cthGetCurrentThreadID()); }

/// While Java hears of a record, the collection that it gets has it, whatever the window shows.
class ShownRecord {
 public:
  ShownRecord(CCatalogCollection& catalog, int32_t recordID) : catalog_(catalog), recordID_(recordID) {
    bool shown = false;
    isThere_ =
        catalog_.containsRecordByID(recordID_, &shown) && (shown || (added_ = catalog_.addRecordByID(recordID_)));
  }
  ShownRecord(const ShownRecord&) = delete;
  ShownRecord& operator=(const ShownRecord&) = delete;
  ~ShownRecord() {
    if (added_) catalog_.removeRecordByID(recordID_);
  }

  bool isThere() const { return isThere_; }

 private:
  CCatalogCollection& catalog_;
  const int32_t recordID_;
  bool added_ = false;
  bool isThere_ = false;
};

/// On the thread of the extensions. The Java object that hears of a run is found by its thread.
template <class... Arguments>
void tell(int32_t threadID, CCatalogCollection& catalog, const Member& event, const Arguments&... arguments) {
  const JavaFrame frame;
  const jobject process = frame.env() ? JPictaraApplication::GetCatalogingProcess(frame.env(), threadID) : nullptr;
  if (process) callListener<Process>(process, event, CRefPtr<CCatalogCollection>(&catalog).detach(), arguments...);
}

}  // namespace

JUICatalogingProgress::JUICatalogingProgress(CCatalogCollection& catalog)
    : catalog_(&catalog), threadID_(thisThread()) {}

bool JUICatalogingProgress::Attach(CCatalogCollection& catalog) {
  const auto source = sourceOf(catalog);
  if (!source) return false;
  attached = makeObject<JUICatalogingProgress>(catalog);
  return SUCCEEDED(source->addListener(kIID, static_cast<ICatalogingProgress*>(attached.get())));
}

void JUICatalogingProgress::Detach(CCatalogCollection& catalog) {
  const auto source = sourceOf(catalog);
  const auto progress = std::exchange(attached, nullptr);
  if (source && progress) source->removeListener(static_cast<ICatalogingProgress*>(progress.get()));
}

template <class Event>
HRESULT JUICatalogingProgress::Post(Event event) {
  if (threadID_ == thisThread()) {
    javaEvents().post(newJavaEvent(
        [catalog = catalog_, threadID = threadID_, event = std::move(event)] { event(threadID, *catalog.get()); }));
  }
  return S_OK;
}

HRESULT JUICatalogingProgress::PostRecord(const Member& event, const CXString& assetName, int32_t recordID) {
  return Post([&event, assetName, recordID](int32_t threadID, CCatalogCollection& catalog) {
    const ShownRecord record(catalog, recordID);
    if (record.isThere()) tell(threadID, catalog, event, assetName, recordID);
  });
}

HRESULT JUICatalogingProgress::assetAdded(const CXString& assetName, int32_t recordID) {
  return PostRecord(Process::fireAssetAdded, assetName, recordID);
}

HRESULT JUICatalogingProgress::assetUpdated(const CXString& assetName, int32_t recordID) {
  return PostRecord(Process::fireAssetUpdated, assetName, recordID);
}

HRESULT JUICatalogingProgress::assetIgnored(const CXString& assetName) {
  return Post([=](int32_t threadID, CCatalogCollection& catalog) {
    tell(threadID, catalog, Process::fireAssetIgnored, assetName);
  });
}

HRESULT JUICatalogingProgress::assetFailed(const CXString& assetName, const CXString& message) {
  return Post([=](int32_t threadID, CCatalogCollection& catalog) {
    tell(threadID, catalog, Process::fireAssetFailed, assetName, message);
  });
}
