/*
 * Takes a snapshot of a catalog's figures, shows it in a modal dialog and writes back the one
 * thing the user can change, the save mode. runPropertiesDialog owns the snapshot; the dialog
 * works on it by reference and changes it only on OK. The settings object is asked before the
 * dialog opens and told after it has closed, not in between. Because it is reached only through
 * its interface, the client of a catalog on a server can pass itself and use the same dialog.
 */
#include "engine/commands/properties_dialog.h"

#include <algorithm>

#include "base/resources/module_resources.h"
#include "engine/commands/commands_error.h"
#include "interfaces/database/qor_db.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int64_t kKilobyte = 1024;
constexpr int64_t kMegabyte = 1024 * kKilobyte;

// One row of the table below. The rows must stand in ascending order of their limits, because the
// first one that fits is taken.
struct SizeFormat {
  // Inclusive. The last row has the largest possible value, so a search finds a row for every
  // size.
  int64_t upToBytes;
  int64_t unitBytes;
  CommandText unit;
  uint32_t decimals;
};

/// Each keeps about four digits.
constexpr SizeFormat kSizeFormats[] = {
    {10'239, 1, CommandText::kBytes, 0},
    {102'399, kKilobyte, CommandText::kKilobytes, 2},
    {1'023'999, kKilobyte, CommandText::kKilobytes, 1},
    {10'240'000, kKilobyte, CommandText::kKilobytes, 0},
    {10'484'735, kMegabyte, CommandText::kMegabytes, 3},
    {104'847'359, kMegabyte, CommandText::kMegabytes, 2},
    {INT64_MAX, kMegabyte, CommandText::kMegabytes, 1},
};

class CQorPropertiesDialog final : public CUI_Dialog {
 public:
  // The figures must not be null and must outlive the dialog.
  explicit CQorPropertiesDialog(CatalogFigures* figures)
      : CUI_Dialog(nullptr, u"Dlg Advanced Settings", &GetModuleRsrcFile()->module), figures_(*figures) {}

  bool InitDialog() override {
    SetHelpID(u"d_AdvancedSettings");
    SetItemText(kUsedInTotal, kilobytesToText(figures_.usedInTotal));
    SetItemText(kUsedByCatalog, kilobytesToText(figures_.usedByCatalog));
    SetItemText(kRecommended, kilobytesToText(figures_.recommended));
    SetItemText(kRequired, kilobytesToText(figures_.required));
    SetItemText(kReclaimable, kilobytesToText(figures_.reclaimable));
    SetItemText(kFreeOnDisk, kilobytesToText(figures_.freeOnDisk));
    // A count, not a size, so it is shown without a unit.
    SetItemText(kDeletedRecords, CXString(figures_.deletedRecords));
    SetRadioValue(figures_.savesAtOnce ? kSaveAtOnce : kSaveLater, kCheckOn);
    // For a read-only catalog the mode can be seen but not changed.
    EnableItem(kSaveAtOnce, !figures_.readOnly);
    EnableItem(kSaveLater, !figures_.readOnly);
    return true;
  }

  void ExitDialog(bool ok) override {
    // One button is enough to ask, since the two exclude each other.
    if (ok) figures_.savesAtOnce = GetRadioValue(kSaveAtOnce) == kCheckOn;
  }

  void ListenForMessage(ZT_Message& message) override {
    if (clickedItem(message) == kHelpButton) return ShowDialogHelp();
    CUI_Dialog::ListenForMessage(message);
  }

 private:
  // These numbers must match the items in the dialog resource.
  enum Item : int32_t {
    kSaveAtOnce = 1000,
    kSaveLater = 1001,
    kUsedInTotal = 1002,
    kUsedByCatalog = 1003,
    kRecommended = 1004,
    kDeletedRecords = 1005,
    kReclaimable = 1006,
    kFreeOnDisk = 1007,
    kRequired = 1008,
    kHelpButton = 1302,
  };

  CatalogFigures& figures_;
};

}  // namespace

// All or nothing: the first call that fails ends the chain, and the caller gets no half-filled
// figures. The settings must not be null.
std::optional<CatalogFigures> CatalogFigures::of(IQorDBSettings* settings) {
  CatalogFigures figures;
  const bool complete = SUCCEEDED(settings->getMemoryFigures(&figures.usedInTotal, &figures.usedByCatalog,
                                                             &figures.recommended, &figures.required)) &&
                        SUCCEEDED(settings->getDiskFigures(&figures.reclaimable, &figures.freeOnDisk)) &&
                        SUCCEEDED(settings->getSaveMode(&figures.savesAtOnce)) &&
                        SUCCEEDED(settings->getDeletedRecordCount(&figures.deletedRecords)) &&
                        SUCCEEDED(settings->isReadOnly(&figures.readOnly));
  return complete ? std::optional(figures) : std::nullopt;
}

bool runPropertiesDialog(IQorDBSettings* settings) {
  auto figures = CatalogFigures::of(settings);
  if (!figures) return false;
  const bool confirmed = CQorPropertiesDialog(&*figures).DoModalDialog() == kDialogOK;
  // Cancel and a read-only catalog count as success, with nothing stored. The result is false only
  // if the figures could not be read or the mode could not be set. OK sends the mode even when it
  // is unchanged.
  return !confirmed || figures->readOnly || SUCCEEDED(settings->setSaveMode(figures->savesAtOnce));
}

CXString kilobytesToText(int32_t kilobytes) {
  // The constant makes this a 64-bit product. In 32 bits it would overflow from 2'097'152
  // kilobytes on.
  const int64_t bytes = kilobytes * kKilobyte;
  // 9 kilobytes are 9'216 bytes and fit the first row, so they are shown in bytes. 20'000
  // kilobytes are 20'480'000 bytes, pass the first five rows and become 19.53 megabytes.
  const SizeFormat& format = *std::ranges::find_if(kSizeFormats, [&](auto& row) { return bytes <= row.upToBytes; });
  CXString number = CXString::fromNumber(bytes);
  if (format.unitBytes > 1) {
    number.floatToString(static_cast<double>(bytes) / static_cast<double>(format.unitBytes), format.decimals);
  }
  return number + u' ' + moduleString(format.unit);
}
