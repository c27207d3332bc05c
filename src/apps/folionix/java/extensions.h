// The program's extensions in Java, from its start to its end (docs/extensions.md). Main thread only.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

class CJavaEventManager;
class CJavaVM;

class JavaExtensions {
 public:
  struct Patience {
    std::chrono::milliseconds start;
    std::chrono::milliseconds stop;
  };
  static constexpr Patience kUsualPatience{std::chrono::minutes(2), std::chrono::seconds(30)};

  /// Null, at once, when there is no configuration for Java. Otherwise it returns when the extensions have started,
  /// when that has failed, when `isInterrupted` says so, or when the time is up; they may then go on starting.
  /// Meanwhile windows are drawn, but take no input.
  static std::unique_ptr<JavaExtensions> start(const std::function<bool()>& isInterrupted,
                                               Patience patience = kUsualPatience);

  /// Tells the extensions to stop, and waits for that as long as the patience lasts. Afterwards they cannot reach any
  /// object of the program. One that is still at work in such an object ends the process.
  ~JavaExtensions();

  /// To be called now and then.
  void OnIdle();

 private:
  explicit JavaExtensions(std::unique_ptr<CJavaVM> vm, Patience patience);

  std::unique_ptr<CJavaVM> vm_;
  std::unique_ptr<CJavaEventManager> events_;
  const Patience patience_;
};
