// Edits the processor's parameters. Main thread only, so it is run through `runModally`.
#pragma once

#include "interfaces/assets/asset_processor.h"
#include "plugins/sdk/module/plug_in_dialog.h"
#include "plugins/stores/slides/processor_parameters.h"

class CPowerPointProcessorDlg final : public PlugInDialog {
 public:
  /// `converter` edits the parameters for the conversion of pictures. OK changes `parameters`.
  CPowerPointProcessorDlg(CPowerPointProcParams& parameters, IParametersDialog3* converter);

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void EnableButtons() override;
  void ExitDialog(bool ok) override;

 private:
  using Unit = CPowerPointProcParams::Unit;
  enum Side { kTop, kLeft, kRight, kBottom, kSideCount };
  using Margins = std::array<double, kSideCount>;

  Unit chosenUnit();
  void showMargins(int decimals);
  void takeMargins();
  /// Keeps two opposite margins from filling the slide.
  void limitPercentages();
  void editConverter();

  CPowerPointProcParams& parameters_;
  const CInterfacePtr<IParametersDialog3> converter_;
  CInterfacePtr<IPackSDK> converterPack_;
  Unit unit_;
  /// Each unit that was shown keeps its numbers, so that nothing is lost by looking at the other.
  Margins percent_{};
  Margins inches_{};
  std::array<CXString, kSideCount> shown_;
  bool isUpdating_ = false;
};
