// Asks for an asset on a thread of its own, since the disk or the server that holds it may be silent for minutes. Once
// it has answered, resolving the asset is quick. Main thread only.
#pragma once

#include <functional>
#include <vector>

#include "base/thread/event.h"
#include "interfaces/assets/asset.h"
#include "model/session/app_env.h"
#include "platform/gui/event_loop.h"

class AssetSearch {
 public:
  /// `whenOver` is called from the event loop.
  explicit AssetSearch(std::function<void()> whenOver);

  /// Forgets the former search, whose thread ends by itself. True when this one is over in a moment, so that nobody
  /// has to be called.
  bool isQuick(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets);
  /// The same for whatever `ask` waits for on the thread.
  bool isQuick(std::function<void()> ask);
  /// What the search has its thread do for these. `areFiles`, one for each, tells afterwards which are plain files.
  static std::function<void()> finding(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets,
                                       std::shared_ptr<std::vector<bool>> areFiles = nullptr);
  /// Never waits, and always calls back.
  void start(CAppEnv* env, const std::vector<CInterfacePtr<IAsset>>& assets);
  void stop();
  bool isRunning() const { return timer_.isRunning(); }

 private:
  class Thread;

  /// False when there is no thread for it.
  bool ask(std::function<void()> question);
  void look();

  const std::function<void()> whenOver_;
  std::shared_ptr<CZthEvent> over_;
  gui::Timer timer_{[this] { look(); }};
};
