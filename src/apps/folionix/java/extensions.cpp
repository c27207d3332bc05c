#include "apps/folionix/java/extensions.h"

#include <cstdlib>
#include <iostream>

#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/java/java_vm.h"
#include "base/java/native_call.h"
#include "base/java/peer_table.h"
#include "framework/events/main_loop.h"
#include "model/collection/front_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/event_loop.h"

namespace {

using Clock = std::chrono::steady_clock;

/// How often the program looks whether the VM has failed, which nothing announces.
constexpr std::chrono::milliseconds kPause{50};

CRefPtr<CMultiCatalogCollection> shownInFront() {
  const CCollectionWindow* const window = CApplication::Instance()->GetFrontCollectionWindow();
  const CRecordView* const view = window ? window->GetCurrentRecordView() : nullptr;
  return view ? view->GetCollection() : nullptr;
}

}  // namespace

JavaExtensions::JavaExtensions(std::unique_ptr<CJavaVM> vm, Patience patience)
    : vm_(std::move(vm)), events_(std::make_unique<CJavaEventManager>(*vm_)), patience_(patience) {
  setFrontCollectionSource(shownInFront);
}

std::unique_ptr<JavaExtensions> JavaExtensions::start(const std::function<bool()>& isInterrupted, Patience patience) {
  auto config = JavaVMConfig::read();
  if (!config) return nullptr;
  jniLeaveStartToHost();
  framework::connectMainLoop();
  auto vm = std::make_unique<CJavaVM>(std::move(*config));
  if (!vm->start()) return nullptr;
  std::unique_ptr<JavaExtensions> extensions(new JavaExtensions(std::move(vm), patience));

  const auto end = Clock::now() + patience.start;
  gui::Timer awaken;
  awaken.start(kPause);
  while (!extensions->vm_->IsStartupDone() && !isInterrupted() && Clock::now() < end) {
    gui::processEvents(/*wait=*/true, [](const gui::Message&) { /* The user's input is lost. */ });
  }
  return extensions;
}

JavaExtensions::~JavaExtensions() {
  const bool threadsEnded = vm_->Stop(patience_.stop);
  events_ = nullptr;
  setFrontCollectionSource(nullptr);
  if (!stopNativeCalls(static_cast<uint32_t>(patience_.stop.count()))) {
    std::cerr << "An extension in Java does not end.\n";
    std::_Exit(EXIT_SUCCESS);
  }
  dropAllPeers();
  // A thread that is left uses the object for as long as the process lives.
  if (!threadsEnded) static_cast<void>(vm_.release());
}

void JavaExtensions::OnIdle() { events_->OnIdle(); }
