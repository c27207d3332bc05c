#include "components/progress/progress_window.h"

#include <algorithm>

#include "base/resources/module_resources.h"
#include "framework/controls/progress_indicator.h"
#include "framework/windows/desktop.h"
#include "platform/gui/kept_input.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr char16_t kPositionName[] = u"ProgressDialogPosition";
constexpr int16_t kWhole = 100;

const char* dialogNameFor(const ProgressReport& report) {
  if (!report.interruptible) return "Dlg NIP_Progress";
  return report.withBar ? "Dlg Progress" : "Dlg No_Bar_Progress";
}

int16_t percentOf(const ProgressReport& report) {
  if (report.maximum == 0) return 0;
  return static_cast<int16_t>(std::min<uint64_t>(uint64_t{report.value} * kWhole / report.maximum, kWhole));
}

}  // namespace

CProgDlog::CProgDlog(const ProgressReport& report, std::atomic<bool>& cancelled)
    : CUI_Dialog(nullptr, dialogNameFor(report), &GetModuleRsrcFile()->module), cancelled_(cancelled) {
  if (auto* status = GetItemPane<CUI_StaticText>(kStatusText)) {
    status->SetLiteralText();
    status->SetTruncText();
  }
  ShowHideItem(kBar, report.withBar);
  if (IsBuilt() && !report.title.isEmpty()) GetWindow()->SetTitle_Unicode(report.title);
}

CProgDlog::~CProgDlog() {
  if (IsBuilt()) SavePosition(kPositionName);
}

void CProgDlog::Open() {
  RestorePosition(kPositionName);
  const bool overAnotherDialog = ZT_Desktop::Instance()->GetModalLayerList().size() > 1;
  if (overAnotherDialog) SetAlwaysOnTop();
  typingGuard_.emplace(GetWindow()->GetShell()->native(), /*asks=*/false);
  GetWindow()->Show();
  gui::passKeysOn(GetWindow()->GetShell()->native());
}

void CProgDlog::Update(const ProgressReport& report) {
  ChangeText(kStatusText, report.text);
  auto* bar = GetItemPane<ZT_ProgressIndicator>(kBar);
  if (!bar || !report.withBar) return;
  bar->SetRange(0, report.maximum == 0 ? 0 : kWhole);
  bar->SetCurrentPosition(percentOf(report));
  ChangeText(kPercentText, CXString::formatted("%d%c", percentOf(report), '%'));
}

void CProgDlog::ChangeText(int32_t item, const CXString& text) {
  if (GetItemText(item) != text) SetItemText(item, text);
}

void CProgDlog::ListenForMessage(ZT_Message& message) {
  if (clickedItem(message) == kDialogCancel) Cancel();
}

bool CProgDlog::OKToCloseDialog() {
  if (GetItemPane(kDialogCancel)) Cancel();
  return false;
}

void CProgDlog::Cancel() {
  cancelled_ = true;
  EnableItem(kDialogCancel, false);
}
