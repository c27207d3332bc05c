// Passes what becomes of each cataloged file on to the extensions.
#pragma once

#include "interfaces/notify/cataloging_progress.h"
#include "platform/com/com_object.h"
#include "services/heap/ref.h"

class CCatalogCollection;
struct Member;

class JUICatalogingProgress final : public ComObject<ICatalogingProgress> {
 public:
  explicit JUICatalogingProgress(CCatalogCollection& catalog);

  /// For the thread that catalogs, before the first file and after the last. No other thread is heard.
  static bool Attach(CCatalogCollection& catalog);
  static void Detach(CCatalogCollection& catalog);

 private:
  HRESULT assetAdded(const CXString& assetName, int32_t recordID) override;
  HRESULT assetUpdated(const CXString& assetName, int32_t recordID) override;
  HRESULT assetIgnored(const CXString& assetName) override;
  HRESULT assetFailed(const CXString& assetName, const CXString& message) override;

  template <class Event>
  HRESULT Post(Event event);
  HRESULT PostRecord(const Member& event, const CXString& assetName, int32_t recordID);

  const CRefPtr<CCatalogCollection> catalog_;
  const int32_t threadID_;
};
