// The row of a yes/no field.
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "base/resources/module_resources.h"
#include "framework/controls/check_box.h"
#include "services/preferences/field_list.h"

namespace info {
namespace {

class FlagItem final : public CInfoItem {
 public:
  FlagItem(CInfoContents& contents, const tViewFieldInfo& field)
      : CInfoItem(contents, field), box_(new ZT_CheckBox(this, FirstPlace(OneLineEditorHeight()), {})) {
    box_->SetLongControlMax(kCheckState_Mixed);
    SetEditor(box_, OneLineEditorHeight());
  }

  bool IsModified() const override { return box_->GetControlVal() != StoredState(); }
  bool ClearsAll() const override { return box_->GetControlVal() == kCheckState_Off; }
  void RevertDisplay() override { box_->SetControlVal(StoredState(), false); }

 private:
  ZT_E_CHECK_STATE StoredState() const {
    if (stored_.differs) return kCheckState_Mixed;
    return stored_.value == FieldValue(true) ? kCheckState_On : kCheckState_Off;
  }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    return box_->GetControlVal() == kCheckState_Mixed || item.write(uid, box_->GetControlVal() == kCheckState_On);
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    if (int32_t value = 0; entry.getLongValue(&value)) {
      box_->SetControlVal(value == 1 ? kCheckState_On : kCheckState_Off, false);
    }
  }

  /// A click on the empty room beside the box is not for it.
  void PlaceEditor(const ZT_Rect& area) override {
    CInfoItem::PlaceEditor({area.GetLeftTop(), ZT_Size(box_->GetBestSize().Width(), area.Height())});
  }

  CXString DescribeValue(const FieldValue& value) const override {
    return moduleString(value == FieldValue(true) ? Text::kYes : Text::kNo);
  }

  CXString PrintText() const override {
    if (box_->GetControlVal() == kCheckState_Mixed) return moduleString(Text::kMixed);
    return DescribeValue(box_->GetControlVal() == kCheckState_On);
  }

  ZT_CheckBox* const box_;
};

}  // namespace

CInfoItem* makeFlagItem(CInfoContents& contents, const tViewFieldInfo& field) { return new FlagItem(contents, field); }

}  // namespace info
