// Tells its owner of changes at or below chosen paths of a session's options. The session is not counted, and must
// live until `unregister`. A sink that listens is kept alive by the options manager.
#pragma once

#include "interfaces/options/options_mgr.h"
#include "services/sinks/notify_sink.h"

class CPictaraSession;

/// What the context is: nothing counted, an `IRef*` or an `IUnknown*`.
enum class tRefConType { kPlain = 0, kObject = 1, kComponent = 2 };

class CNotifyPrefs final : public ComObject<INotifyPrefsChanged> {
 public:
  using PathProc = void (*)(void* context, const CXString& changedPath);
  using TwoPathProc = void (*)(void* context, const CXString& changedPath, const CXString& listenedPath);

  struct Context {
    void* pointer = nullptr;
    tRefConType type = tRefConType::kPlain;
    bool heldBySink = false;
    /// Posted changes that do not hold the context are dropped by `unregister`.
    bool heldByPostedChanges = false;
  };

  CNotifyPrefs(Delivery delivery, const Context& context, PathProc callback);
  CNotifyPrefs(Delivery delivery, const Context& context, TwoPathProc callback);

  /// Listens to no path yet.
  HRESULT registerTo(CPictaraSession* session);
  bool isRegistered() const { return session_ != nullptr; }
  HRESULT addPreferencesChangeListenerPath(const CXString& path);
  HRESULT removePreferencesChangeListenerPath(const CXString& path);
  /// Also stops listening to every path.
  HRESULT unregister();

  HRESULT prefsChanged(const CXString& changedPath, const CXString& listenedPath) override;

 private:
  void finalRelease() override;
  void callBack(const CXString& changedPath, const CXString& listenedPath) const;

  const Delivery delivery_;
  const Context context_;
  const PathProc onPath_ = nullptr;
  const TwoPathProc onPaths_ = nullptr;
  const std::shared_ptr<void> heldContext_;
  std::atomic<CPictaraSession*> session_ = nullptr;
};
