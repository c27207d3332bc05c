// One cataloging run on a thread of its own, with the dialog that shows its progress. The files that failed are listed
// when it ends. Made and destroyed on the main thread.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "base/text/cxstring.h"
#include "base/thread/thread.h"
#include "model/heap/ref.h"

class CCatalogCollection;
class CCatalogingProgress;
class CCatalogingProgressDialog;
class ZT_Window;
struct CAppEnv;

class CatalogingJob final : private CZthThread {
 public:
  CatalogingJob(CRefPtr<CCatalogCollection> target, std::vector<CXString> paths, int32_t categoryID);
  /// Cancels the run, and waits for the asset at hand.
  ~CatalogingJob() override;

  /// After a true answer `whenDone` is called on the main thread, where it may destroy the job.
  bool begin(ZT_Window* owner, std::function<void()> whenDone);
  bool isDone() const { return done_; }

 private:
  void run() override;
  void catalogPaths();

  const CRefPtr<CCatalogCollection> target_;
  const std::vector<CXString> paths_;
  const int32_t categoryID_;
  CAppEnv* env_ = nullptr;
  std::unique_ptr<CCatalogingProgress> progress_;
  CCatalogingProgressDialog* dialog_ = nullptr;  ///< Deletes itself once it has been unbound.
  std::function<void()> whenDone_;
  std::atomic<bool> done_ = false;
};
