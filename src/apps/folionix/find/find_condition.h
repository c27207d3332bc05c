// One row of the find window: pop-ups for the join, the field, the comparison and the value, which it owns. What the
// user has typed stays text until the row is read. Main thread only.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "apps/folionix/find/condition.h"
#include "apps/folionix/find/find_combo_box.h"
#include "apps/folionix/find/find_settings.h"
#include "framework/messages/listener.h"

struct CategoryRow;
struct tRecordRec;

namespace finding {

/// Also works while the pane's window is on its way to the screen.
void showPane(ZT_Pane& pane, bool show);

}  // namespace finding

class CFindCondition final : public ZT_M_Listener {
 public:
  enum Part { kJoin, kField, kComparison, kValue, kPartCount };
  using Frames = std::array<ZT_Rect, kPartCount>;

  /// The window and the scope outlive the row. `onFocus` is called when one of its pop-ups gets the keyboard.
  CFindCondition(ZT_Window& window, const finding::SearchScope& scope, const Frames& frames,
                 std::function<void(CFindCondition&)> onFocus);
  ~CFindCondition() override;

  void Set(const finding::Condition& condition);
  /// Takes the value as it was typed, valid or not.
  void CopyFrom(const CFindCondition& other);
  /// An invalid value is reported.
  std::optional<finding::Condition> Read() const;
  /// Adds a text value to those that its field offers.
  void RememberFieldValue();

  CFindComboBox& GetPart(Part part) const { return *parts_[part]; }
  /// In the columns of `frames`.
  void Place(const Frames& frames, int32_t top);
  /// The first row has no join.
  void SetFirst(bool first);
  void ShowControls(bool show);

  /// One category on a text field, or one record of the window's collection on any.
  bool AcceptsDrop(IDataObject* data) const;
  void Drop(IDataObject* data);
  void DropCategory(const CategoryRow& category);
  void DropRecord(const tRecordRec& record);

  void ListenForMessage(ZT_Message& message) override;

 private:
  /// A value that was dropped, and holds for as long as the value field shows `text`.
  struct Dropped {
    CXString text;
    CXString value;
    std::optional<finding::ChosenCategory> category{};
  };

  finding::FindSettings Settings() const;
  void OnFieldChosen();
  void OfferValues();
  void ShowValue(const CXString& stored);
  void ShowDropped(Dropped dropped);
  void UpdateVisibility();
  std::optional<tRecordRec> DraggedRecord(IDataObject* data) const;

  const finding::SearchScope& scope_;
  const std::function<void(CFindCondition&)> onFocus_;
  std::array<std::unique_ptr<CFindComboBox>, kPartCount> parts_;
  /// All but its value, which is in the value field.
  finding::Condition shown_;
  std::optional<Dropped> dropped_;
  bool first_ = false;
  bool visible_ = true;
};
