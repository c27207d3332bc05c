// The modeless window of a progress object. It never closes by itself. Main thread only.
#pragma once

#include <atomic>
#include <optional>

#include "platform/gui/typing_guard.h"
#include "ui/dialogs/dialog.h"

/// What an operation has reported so far. A plain value.
struct ProgressReport {
  CXString title;
  CXString text;
  bool interruptible = false;
  bool withBar = false;
  uint32_t maximum = 0;
  uint32_t value = 0;
};

class CProgDlog final : public CUI_Dialog {
 public:
  enum Item : int32_t { kStatusText = 3, kPercentText = 4, kBar = 5 };

  /// Sets `cancelled`, which must outlive the window, when the user asks for that.
  CProgDlog(const ProgressReport& report, std::atomic<bool>& cancelled);
  ~CProgDlog() override;

  void Open();
  void Update(const ProgressReport& report);

  void ListenForMessage(ZT_Message& message) override;
  bool OKToCloseDialog() override;

 private:
  void Cancel();
  void ChangeText(int32_t item, const CXString& text);

  std::atomic<bool>& cancelled_;
  std::optional<gui::TypingGuard> typingGuard_;
};
