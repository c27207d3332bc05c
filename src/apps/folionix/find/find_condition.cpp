#include "apps/folionix/find/find_condition.h"

#include <algorithm>

#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/value_text.h"
#include "apps/folionix/records/record_drag.h"
#include "base/error/error.h"
#include "framework/windows/window.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/application.h"

using namespace finding;

void finding::showPane(ZT_Pane& pane, bool show) { show ? pane.Show() : pane.Hide(); }

CFindCondition::CFindCondition(ZT_Window& window, const SearchScope& scope, const Frames& frames,
                               std::function<void(CFindCondition&)> onFocus)
    : scope_(scope), onFocus_(std::move(onFocus)) {
  for (int part = 0; part < kPartCount; ++part) {
    parts_[part] = std::make_unique<CFindComboBox>(window, *this, frames[part]);
  }
  parts_[kJoin]->SetEntries({wordText(kWordAnd), wordText(kWordOr)});
  for (const Field& field : scope.fields()) parts_[kField]->AppendMenuItem_Unicode(field.name);
  Set(newCondition(*scope.defaultField()));
}

CFindCondition::~CFindCondition() {
  for (const auto& part : parts_) part->RemoveListener(this);
}

FindSettings CFindCondition::Settings() const { return {scope_.collection()->peekPictaraSession(), scope_.table()}; }

// ---- Showing a condition

void CFindCondition::Set(const Condition& condition) {
  shown_ = condition;
  dropped_.reset();
  parts_[kJoin]->SetIndex(static_cast<int32_t>(condition.join));
  parts_[kField]->SetIndex(condition.field - scope_.fields().data());
  const ComparisonList offered = condition.field->comparisons();
  parts_[kComparison]->RemoveAllMenuItems();
  for (const QueryWord word : offered) parts_[kComparison]->AppendMenuItem_Unicode(wordText(word));
  parts_[kComparison]->SetIndex(std::ranges::find(offered, condition.comparison) - offered.begin());
  OfferValues();
  ShowValue(condition.value);
  UpdateVisibility();
}

void CFindCondition::CopyFrom(const CFindCondition& other) {
  Set(other.shown_);
  parts_[kValue]->SetText_Unicode(other.parts_[kValue]->GetText_Unicode());
  dropped_ = other.dropped_;
}

void CFindCondition::OfferValues() {
  const Field& field = *shown_.field;
  CFindComboBox& values = *parts_[kValue];
  if (field.type == BaseType::kBool) {
    values.SetEntries({wordText(kWordTrue), wordText(kWordFalse)});
  } else if (field.type == BaseType::kStringList) {
    values.SetListEntries(scope_.listEntries(field), field.interpretation);
  } else if (field.uid == record_field_uid::kFileFormat) {
    values.SetEntries(scope_.fileFormats(), kComboPopup_Editable);
  } else {
    values.SetEntries(Settings().valueHistory(field.uid), kComboPopup_Editable);
  }
}

void CFindCondition::ShowValue(const CXString& stored) {
  CFindComboBox& values = *parts_[kValue];
  const bool startsWithFirstEntry =
      values.GetStyle() != kComboPopup_Editable || shown_.field->uid == record_field_uid::kFileFormat;
  if (startsWithFirstEntry) values.SetIndex(0);
  if (!startsWithFirstEntry || !stored.isEmpty()) values.SetText_Unicode(shownValue(scope_, *shown_.field, stored));
}

void CFindCondition::OnFieldChosen() {
  const Field& field = scope_.fields()[parts_[kField]->GetIndex()];
  if (&field == shown_.field) return;
  Condition condition = newCondition(field);
  condition.join = shown_.join;
  const ComparisonList offered = field.comparisons();
  if (std::ranges::find(offered, shown_.comparison) != offered.end()) condition.comparison = shown_.comparison;
  Set(condition);
}

void CFindCondition::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_Control) return;
  if (message.GetMessage() == kComboMessage_BecameTarget) return onFocus_(*this);
  if (message.GetMessage() != kComboMessage_Changed) return;
  shown_.join = static_cast<Combination>(parts_[kJoin]->GetIndex());
  shown_.comparison = shown_.field->comparisons()[parts_[kComparison]->GetIndex()];
  OnFieldChosen();
  UpdateVisibility();
}

// ---- Reading it

std::optional<Condition> CFindCondition::Read() const {
  Condition condition{first_ ? Combination::kOr : shown_.join, shown_.field, shown_.comparison};
  if (!condition.takesValue()) return condition;
  const CXString text = parts_[kValue]->GetText_Unicode();
  const bool isDropped = dropped_ && dropped_->text == text;
  const auto value = isDropped ? dropped_->value : storedValue(scope_, *condition.field, text);
  if (!value) return std::nullopt;
  condition.value = *value;
  if (isDropped) condition.category = dropped_->category;
  return condition;
}

void CFindCondition::RememberFieldValue() {
  const Field& field = *shown_.field;
  if (!shown_.takesValue() || field.type != BaseType::kString || field.uid == record_field_uid::kFileFormat) return;
  const CXString text = parts_[kValue]->GetText_Unicode();
  Settings().rememberFieldValue(field.uid, text);
  OfferValues();
  parts_[kValue]->SetText_Unicode(text);
}

// ---- On screen

void CFindCondition::Place(const Frames& frames, int32_t top) {
  for (int part = 0; part < kPartCount; ++part) {
    parts_[part]->SetLocation({frames[part].GetLeftTop().h(), top}, true);
    parts_[part]->SetSize(frames[part].GetSize());
  }
}

void CFindCondition::SetFirst(bool first) {
  first_ = first;
  UpdateVisibility();
}

void CFindCondition::ShowControls(bool show) {
  visible_ = show;
  UpdateVisibility();
}

void CFindCondition::UpdateVisibility() {
  showPane(*parts_[kJoin], visible_ && !first_);
  showPane(*parts_[kField], visible_);
  showPane(*parts_[kComparison], visible_);
  showPane(*parts_[kValue], visible_ && shown_.takesValue());
  gui::setAccessibleName(*parts_[kValue]->GetPlatformWindow(), shown_.field->name + u' ' + wordText(shown_.comparison));
}

// ---- Drops

std::optional<tRecordRec> CFindCondition::DraggedRecord(IDataObject* data) const {
  gui::DataBytes bytes;
  if (data->QueryGetData(recordDragFormat()) != S_OK || FAILED(data->GetData(recordDragFormat(), &bytes))) return {};
  uint32_t collectionID = 0;
  const std::vector<tRecordRec> records = unpackRecords(bytes, &collectionID);
  if (records.size() != 1 || collectionID != scope_.collection()->getID()) return std::nullopt;
  return records.front();
}

bool CFindCondition::AcceptsDrop(IDataObject* data) const {
  if (DraggedRecord(data)) return true;
  const std::vector<CategoryRow> categories = CTreeView::DescribeDragged(data);
  return categories.size() == 1 && !categories.front().isRoot() && shown_.field->type == BaseType::kString;
}

void CFindCondition::Drop(IDataObject* data) {
  if (const auto record = DraggedRecord(data)) return DropRecord(*record);
  if (AcceptsDrop(data)) DropCategory(CTreeView::DescribeDragged(data).front());
}

void CFindCondition::ShowDropped(Dropped dropped) {
  parts_[kValue]->SetText_Unicode(dropped.text);
  dropped.text = parts_[kValue]->GetText_Unicode();
  dropped_ = std::move(dropped);
}

void CFindCondition::DropCategory(const CategoryRow& category) {
  Dropped dropped{category.name, category.name};
  if (shown_.field->isCategories()) {
    ChosenCategory chosen{category.section->GetCatalog(), category.key.categoryID, {}};
    if (SUCCEEDED(category.section->GetCategories()->getCategoryPath(chosen.id, &chosen.path))) {
      // A name alone would mean all categories of that name.
      if (!chosen.path.contains(":")) chosen.path = ":" + chosen.path;
      dropped.category = std::move(chosen);
    }
  }
  ShowDropped(std::move(dropped));
}

void CFindCondition::DropRecord(const tRecordRec& record) {
  IAssetTagSuperCollection* records = scope_.collection()->peekIAssetTagSuperCollection();
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<IAssetTag> tag;
  if (FAILED(records->getCatalogByID(record.catalogID, catalog.out(), nullptr, nullptr)) ||
      FAILED(records->getAssetTag(record.catalogID, record.recordID, nullptr, tag.out()))) {
    return;
  }
  const auto values = tag.as<IAssetInformation>();
  const auto value = valueOfRecord(catalog, values, *shown_.field);
  if (!value) return gui::beep();
  CXString text = shownValue(scope_, *shown_.field, *value);
  if (shown_.field->type == BaseType::kPicture) values->getString(record_field_uid::kRecordName, &text);
  ShowDropped({text, *value});
}
