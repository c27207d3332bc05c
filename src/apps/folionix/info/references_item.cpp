// The row of an asset reference: a tab for each way to the asset of one record, or to the folder of one category.
#include <algorithm>

#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/tabbed_list_item.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "framework/controls/tabbed_view.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/values/components_factory.h"
#include "interfaces/values/data_stream.h"
#include "model/session/app_env.h"
#include "ui/dialogs/controls.h"

namespace info {
namespace {

constexpr int32_t kTextInset = 5;

// One way to the asset: the kind is the title of its tab, the location the text below it, and the
// store serves to choose a tab when the last kind is missing.
struct Reference {
  CXString kind;
  CXString location;
  CLSID store;
};

// The record's own asset reference comes from its tag; for other fields the asset is loaded from
// the bytes of the value. The result is null without an environment, without a value, or when the
// bytes do not load, and referencesOf accepts that.
CInterfacePtr<IAsset> assetOf(const ShownItem& item, const GUID& uid) {
  const CAppEnv* environment = item.catalog().environment();
  CInterfacePtr<IAsset> asset;
  if (!environment) return nullptr;
  if (uid == record_field_uid::kAssetRef) {
    item.tag()->createAsset(environment->assetStoreMgr, asset.out());
    return asset;
  }
  const auto value = item.read(uid, BaseType::kData);
  const auto stream = value ? newMemoryStream(std::get<BytesValue>(*value)) : nullptr;
  const bool loaded = stream && SUCCEEDED(environment->assetStoreMgr->NewAsset(asset.out())) &&
                      SUCCEEDED(asset->LoadFromStream(stream));
  return loaded ? asset : nullptr;
}

// Flattens the references of all levels into one list, level by level, which becomes the order of
// the tabs. A null asset has no levels and gives an empty list.
std::vector<Reference> referencesOf(IAsset* asset) {
  std::vector<Reference> references;
  int32_t levels = 0;
  if (asset) asset->GetLevelCount(&levels);
  for (int32_t level = 0; level < levels; ++level) {
    int32_t count = 0;
    asset->GetRefCount(level, &count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetRef> source;
      Reference reference;
      // A reference that fails to tell its store or its name is left out, so positions in the
      // result can differ from those in the asset.
      if (SUCCEEDED(asset->GetRef(level, index, source.out())) &&
          SUCCEEDED(source->GetStoreClassID(&reference.store)) &&
          SUCCEEDED(source->GetDisplayName(&reference.kind, &reference.location))) {
        references.push_back(std::move(reference));
      }
    }
  }
  return references;
}

// All tabs share one text view, whose content is replaced when another tab is selected. The
// positions in references_ match those of the tabs.
class ReferencesItem final : public CInfoItem {
 public:
  ReferencesItem(CInfoContents& contents, const tViewFieldInfo& field) : CInfoItem(contents, field) {
    const int32_t height = tabStripHeight() + TextEditorHeight();
    tabs_ = makeTabStrip(*this, FirstPlace(height));
    // The text lies inside the tab view, below the strip and inset on all sides; bound to all
    // edges, it grows and shrinks with the tabs.
    ZT_S_PaneInfo place(kTextInset, tabStripHeight() + kTextInset, tabs_->Width() - kTextInset, height - kTextInset);
    place.bindings = kZT_BindAllEdges;
    location_ = new CUI_StaticText(tabs_, place, {}, false, field.lines);
    location_->SetLiteralText();
    if (field.lines == 1) location_->SetTruncText();
    SetEditor(tabs_, height);
  }

  void RevertDisplay() override {
    const ErrorSilencer silence;
    // Has to come before references_ is replaced, because Selected points into that vector and
    // relies on the tabs still matching it.
    if (const Reference* selected = Selected()) lastKind_ = selected->kind;
    // With several items, or in a catalog that lacks the field, the list stays empty and the tabs
    // are hidden below.
    const auto item = Items().only();
    const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt;
    references_ = referencesOf(uid ? assetOf(*item, *uid) : nullptr);

    tabs_->DeleteAllTabs();
    for (const Reference& one : references_) tabs_->InsertTab(tabs_->GetNumberTabs() + 1, ZT_S_TabInfo(one.kind));
    // The choice falls on the kind shown last, then on a reference in the Windows file store, then
    // on the first one. A user who was on one kind thus stays there from record to record wherever
    // it exists.
    auto chosen = std::ranges::find(references_, lastKind_, &Reference::kind);
    if (chosen == references_.end()) chosen = std::ranges::find(references_, CLSID_WindowsFileStore, &Reference::store);
    if (chosen == references_.end()) chosen = references_.begin();
    setShown(*tabs_, !references_.empty());
    if (references_.empty()) return;
    // Tabs count from 1 and the vector from 0, so the first reference is tab 1.
    tabs_->SelectTab(static_cast<int16_t>(chosen - references_.begin() + 1), true, false);
    setShown(*location_, true);
    ShowLocation();
  }

  void ListenForMessage(ZT_Message&) override { ShowLocation(); }

 private:
  // Null when no tab is selected or the number does not fit the references. The pointer is valid
  // only until references_ changes.
  const Reference* Selected() const {
    const int32_t index = tabs_->GetSelectedTab() - 1;
    return index >= 0 && index < std::ssize(references_) ? &references_[index] : nullptr;
  }

  void ShowLocation() {
    const CXString text = Selected() ? Selected()->location : CXString();
    location_->SetText(text);
    // The tool tip carries the full location, which a row of one line may have to cut off.
    location_->SetHelpString(text, kHelpString_ShowToolTip);
  }

  // RevertDisplay fetches the asset itself, so no common value is read for this row.
  std::optional<FieldValue> Read(const ShownItem&, const GUID&) const override { return std::nullopt; }
  bool IsSettled(const CommonValue&) const override { return true; }
  void ShowAccess() override {}

  CXString PrintText() const override {
    // Each reference ends with a line break, and trimming takes away the last one.
    CXString lines;
    for (const Reference& one : references_) lines += one.kind + u": " + one.location + u'\r';
    return lines.trimmed();
  }

  ZT_TabbedView* tabs_;
  CUI_StaticText* location_;
  std::vector<Reference> references_;
  /// The tab stays on the kind of reference that the user has picked.
  CXString lastKind_;
};

}  // namespace

CInfoItem* makeReferencesItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new ReferencesItem(contents, field);
}

}  // namespace info
