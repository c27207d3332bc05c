// Notes a document whenever the program says that it has been saved. `Generation` says what differs between versions:
// its `kServices` and `kScope`.
#pragma once

#include "addins/page_sentry/common/plug_in.h"

enum SaveService : int32_t { kDocumentSaved = 3601, kDocumentSavedAs = 3603, kDocumentSavedACopy = 3604 };

/// The document of the signal, and the path that it was saved under.
void handleSaveSignal(page_host::ISignalManager* signal, const NotesScope& scope);

template <class Generation>
class PageSentryServiceProvider final : public page_host::IServiceProvider {
 public:
  explicit PageSentryServiceProvider(page_host::IObject*) {}

  const char* GetName() override { return "PageSentry Responder Service"; }
  std::span<const int32_t> GetServiceIDs() override { return Generation::kServices; }
};

template <class Generation>
class PageSentryResponder final : public page_host::IResponder {
 public:
  explicit PageSentryResponder(page_host::IObject*) {}

  void Respond(page_host::ISignalManager* signal) override { handleSaveSignal(signal, Generation::kScope); }
};

template <class Generation>
page_host::IPlugIn* saveResponderPlugIn() {
  using namespace page_host;
  constexpr int32_t kBoss = 0x54903;
  constexpr int32_t kResponder = 0x54900;
  constexpr int32_t kProvider = 0x54901;
  static constexpr InterfaceOfClass kInterfaces[] = {{IServiceProvider::kID, kProvider}, {IResponder::kID, kResponder}};
  static constexpr BossClass kClasses[] = {{kBoss, kInterfaces}};
  static constexpr Implementation kImplementations[] = {
      implementedBy<PageSentryResponder<Generation>, IResponder>(kResponder),
      implementedBy<PageSentryServiceProvider<Generation>, IServiceProvider>(kProvider)};
  static PageSentryPlugIn plugIn(kClasses, kImplementations);
  return &plugIn;
}
