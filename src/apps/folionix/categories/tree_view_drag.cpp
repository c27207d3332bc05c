// Drags out of a category tree, and drops of categories, records and files onto its rows.
#include <cstring>
#include <set>

#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/records/record_drag.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/util/scope_guard.h"
#include "framework/events/event.h"
#include "framework/transfer/offered_data.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/values/progress.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/selection_helper.h"
#include "platform/gui/drag_time.h"

namespace {

/// Starts the data of dragged categories; their keys follow. It means something only to the process that made it.
struct DragHeader {
  // Differs from process to process, so foreign data is recognised before its keys are used.
  GUID process;
  // A serial number rather than an address. It is looked up in LiveTrees, so a tree that has
  // closed since is simply not found.
  uint32_t tree;
};

const GUID& processToken() {
  static const GUID token = GUID::generate();
  return token;
}

gui::DataFormat categoryDragFormat() { return gui::registerDataFormat("Cat6"); }

}  // namespace

// ---- As the source

std::vector<gui::DataFormat> CTreeView::DragFormats() {
  // Whatever is offered here has to be served by OnGetData.
  return {categoryDragFormat(), gui::kFormatFiles, gui::kFormatText};
}

bool CTreeView::DragSelection(const ZT_Event& mouseDown) {
  const auto alive = Alive();
  // Fresh for each drag, and in place before the callback is set, which relies on it.
  draggedFolders_.emplace();
  // Only a call with the left button released counts as the drop.
  const auto noteDrop = [this](uint16_t keyState) {
    if (!(keyState & gui::kLeftButton)) draggedFolders_->NoteDrop(Session(), outline_);
  };
  GetIDropSource()->SetCallBacks(noteDrop, nullptr);
  SetDragOffset(mouseDown.Where());
  uint32_t effect = gui::kDropCopy | gui::kDropMove;
  {
    // No message can be answered while the drag holds the mouse.
    const ErrorCollector tellAfterwards;
    DoDrag(mouseDown, &effect);
    uerCollectLastError();
  }
  // The token is tested first: if the tree was closed during the drag, WasDragStarted can't be
  // called any more.
  return alive.expired() || WasDragStarted();
}

HRESULT CTreeView::OnGetData(gui::DataFormat format, gui::DataBytes* bytes) {
  const std::vector<CategoryKey>& keys = outline_.selection().keys();
  const auto first = keys.empty() ? std::nullopt : outline_.Describe(keys.front());
  if (!first) return DV_E_FORMATETC;
  if (format == gui::kFormatText) {
    const std::string name = first->name.toUtf8();
    // One byte more than the name has, for the closing zero: a name of five bytes in UTF-8 gives
    // six. As text, only the first category is delivered.
    bytes->assign(name.c_str(), name.c_str() + name.size() + 1);
    return S_OK;
  }
  if (format == gui::kFormatFiles) {
    const auto paths = draggedFolders_->GetPaths(Session(), outline_);
    if (paths) *bytes = gui::packFileList(*paths);
    return paths ? S_OK : DV_E_FORMATETC;
  }
  // A single key without a row is enough to refuse the tree's own format.
  const auto isOutOfSight = [this](const CategoryKey& key) { return RowOf(key) == kNoRow; };
  if (format != categoryDragFormat() || std::ranges::any_of(keys, isOutOfSight)) return DV_E_FORMATETC;
  const DragHeader header{processToken(), serial_};
  // The keys follow the header as plain bytes without a gap, and ReadCategories relies on the same
  // layout. The GUID and the serial number take 20 bytes, so three keys of 8 bytes each would make
  // 44.
  bytes->resize(sizeof header + std::span(keys).size_bytes());
  std::memcpy(bytes->data(), &header, sizeof header);
  std::memcpy(bytes->data() + sizeof header, keys.data(), std::span(keys).size_bytes());
  return S_OK;
}

// ---- What is being dragged

std::optional<CTreeView::DraggedCategories> CTreeView::ReadCategories(IDataObject* data) {
  const gui::DataBytes bytes = offeredBytes(data, categoryDragFormat());
  DragHeader header{};
  // Requires at least one key and no broken one at the end; a header alone is refused. The
  // contents are copied out rather than read in place, since the bytes needn't be aligned for
  // these types.
  if (bytes.size() <= sizeof header || (bytes.size() - sizeof header) % sizeof(CategoryKey) != 0) return std::nullopt;
  std::memcpy(&header, bytes.data(), sizeof header);
  const auto source = LiveTrees().find(header.tree);
  // A serial number counts only together with the process token, as another process may use the
  // same number for a tree of its own.
  if (header.process != processToken() || source == LiveTrees().end()) return std::nullopt;
  std::vector<CategoryKey> keys((bytes.size() - sizeof header) / sizeof(CategoryKey));
  std::memcpy(keys.data(), bytes.data() + sizeof header, bytes.size() - sizeof header);
  return DraggedCategories{source->second, std::move(keys)};
}

std::vector<CategoryKey> CTreeView::DraggedCategories::Topmost() const {
  // Leaves out categories that would travel with a dragged ancestor anyway; taken separately, they
  // would be torn out of its branch. If 5 and its child 6 are dragged, 6 meets 5 on its way up and
  // is dropped, while 5 reaches the top level and stays. The lambda takes its key by value because
  // the climb overwrites the category ID. The order of the keys is kept.
  const std::set<CategoryKey> dragged(keys.begin(), keys.end());
  std::vector<CategoryKey> topmost;
  std::ranges::copy_if(keys, std::back_inserter(topmost), [&](CategoryKey key) {
    const auto section = source->outline_.FindCatalogSection(key.catalogID);
    while (section && SUCCEEDED(section->GetCategories()->getParent(key.categoryID, &key.categoryID)) &&
           key.categoryID != kTopLevelCategory) {
      if (dragged.contains(key)) return false;
    }
    return true;
  });
  return topmost;
}

std::vector<CategoryRow> CTreeView::DescribeDragged(IDataObject* data) {
  std::vector<CategoryRow> rows;
  const auto dragged = ReadCategories(data);
  if (!dragged) return rows;
  for (const CategoryKey& key : dragged->keys) {
    if (auto row = dragged->source->outline_.Describe(key)) rows.push_back(std::move(*row));
  }
  return rows;
}

/// Those of another collection count as none, since its catalog IDs mean other catalogs.
std::vector<tRecordRec> CTreeView::ReadRecords(IDataObject* data) const {
  uint32_t collectionID = 0;
  std::vector<tRecordRec> records = unpackRecords(offeredBytes(data, recordDragFormat()), &collectionID);
  if (collectionID != host_.collection->getID()) records.clear();
  return records;
}

uint32_t CTreeView::EffectOf(const DraggedCategories& dragged, const CategoryRow& target) const {
  // A selection can't be dropped onto one of its own rows.
  if (dragged.source == this && outline_.selection().contains(target.key)) return gui::kDropNone;
  // Starts as a move and becomes a copy once a category comes from another catalog. Nothing turns
  // it back, so keys from catalogs 1 and 2 dropped into 1 are shown as a copy altogether. One
  // category that can't be taken refuses them all.
  uint32_t effect = gui::kDropMove;
  for (const CategoryKey& key : dragged.keys) {
    const auto source = dragged.source->outline_.FindCatalogSection(key.catalogID);
    if (!source || !EditorOf(target).CanTake(*source, key.categoryID, target.key.categoryID)) return gui::kDropNone;
    if (!source->IsSameCatalog(*target.section)) effect = gui::kDropCopy;
  }
  return effect;
}

uint32_t CTreeView::EffectOf(IDataObject* data, const CategoryRow& target) const {
  const ErrorSilencer silence;
  if (target.isInaccessible()) return gui::kDropNone;
  // Decides for good: a tree offers its categories as files too, and those that ReadCategories
  // rejects must not be cataloged as files instead.
  if (offers(data, categoryDragFormat())) {
    const auto dragged = ReadCategories(data);
    return dragged ? EffectOf(*dragged, target) : gui::kDropNone;
  }
  bool accepted = false;
  if (offers(data, recordDragFormat())) {
    const std::vector<tRecordRec> records = ReadRecords(data);
    // An empty list has to be ruled out, because 0 of 0 records would match. One record from
    // another catalog refuses the whole drag. Unlike files, records can't go onto a root.
    accepted = !target.isRoot() && !records.empty() && EditorOf(target).Allows(permission::kModifyRecords) &&
               std::ranges::count(records, target.key.catalogID, &tRecordRec::catalogID) == std::ssize(records);
  } else {
    accepted = offers(data, gui::kFormatFiles) && EditorOf(target).Allows(permission::kCreateRecords);
  }
  return accepted ? gui::kDropCopy : gui::kDropNone;
}

// ---- As the target

bool CTreeView::OnCanAcceptDrag(IDataObject* data, uint16_t, gui::Point where, uint32_t* effect) {
  const ZT_Point point(GetPlatformWindow()->fromScreen(where));
  // Shows afterwards whether the view has scrolled. If it hasn't, the row that was seen there at
  // the time of the movement counts. After scrolling, the places drawn before no longer fit, so
  // the present rows decide.
  const int32_t topRow = topRow_;
  AutoScrollAndHover(point);
  const auto seenAt = topRow_ == topRow ? gui::timeOfDragMove() : std::nullopt;
  const auto target = seenAt ? SeenAt(point, *seenAt) : RowAt(point);
  *effect = target ? EffectOf(data, *target) : gui::kDropNone;
  const auto marked = *effect == gui::kDropNone ? std::nullopt : std::optional(target->key);
  // Repaints only when the mark moves to another row, appears or disappears.
  if (std::exchange(dropTarget_, marked) != marked) Invalidate();
  return marked.has_value();
}

void CTreeView::OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) {
  // Kept in any case: another row may take what this one refuses.
  GetDropTarget()->SetDataSource(data);
  hovered_.reset();
  OnCanAcceptDrag(data, keyState, where, effect);
}

void CTreeView::OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect) {
  // This event brings no data object, so it uses the one that OnDragEnter stored.
  OnCanAcceptDrag(GetDropTarget()->GetDataSource(), keyState, where, effect);
}

void CTreeView::OnDragLeave() {
  dropTarget_.reset();
  Invalidate();
}

void CTreeView::OnDrop(IDataObject* data, uint16_t, gui::Point, uint32_t* effect) {
  // The rows may have moved since the user was shown where the drop goes.
  const auto marked = dropTarget_;
  OnDragLeave();
  // Described and judged anew, since the category or the permissions may have changed after the
  // last movement.
  const auto target = marked ? outline_.Describe(*marked) : std::nullopt;
  *effect = target ? EffectOf(data, *target) : gui::kDropNone;
  if (*effect == gui::kDropNone) return;
  const auto work = host_.startWork ? host_.startWork() : nullptr;
  // The same order as in EffectOf, so that the drop does what the pointer promised: categories,
  // then records, then files.
  if (const auto dragged = ReadCategories(data)) return DropCategories(*dragged, *target);
  if (const auto records = ReadRecords(data); !records.empty()) return DropRecords(records, *target);
  const std::vector<std::string> paths = gui::unpackFileList(offeredBytes(data, gui::kFormatFiles));
  host_.catalogPaths({paths.begin(), paths.end()}, target->key);
}

void CTreeView::DropCategories(const DraggedCategories& dragged, const CategoryRow& target) {
  const auto alive = Alive();
  const auto sourceAlive = dragged.source->Alive();
  CategoryEditor editor = EditorOf(target);
  // The source tree may close along the way, so it is checked before each category. The first one
  // that can't be taken ends the loop, but TakeRelated still follows for those before it.
  for (const CategoryKey& key : dragged.Topmost()) {
    const auto source = sourceAlive.expired() ? nullptr : dragged.source->outline_.FindCatalogSection(key.catalogID);
    if (!source || !editor.Take(*source, key.categoryID, target.key.categoryID)) break;
  }
  editor.TakeRelated();
  if (alive.expired()) return;
  outline_.ExpandRow(target.key);
  OnExpansionChanged();
  // The row is looked up last, as the categories that were taken may have shifted the target.
  ShowRow(RowOf(target.key));
}

void CTreeView::DropRecords(std::span<const tRecordRec> records, const CategoryRow& target) {
  const auto alive = Alive();
  const CSelectionHelper::Running windowStaysOpen;
  CategoryEditor editor = EditorOf(target);
  // What is shown may change meanwhile, and the rest belongs into the category all the same.
  CInterfacePtr<IAssetTagCollection> collection;
  if (!editor.Unlock() || !duCreateAssetTagCollection(target.section->GetCatalog(), collection.out())) return;
  // Covers every early return below. It is declared after the pointer, so the collection is closed
  // before the pointer lets go of it.
  const ScopeGuard close([&] { collection->close(); });
  const ErrorCollector errors;
  const auto progress = categories::newProgress(moduleString(categories::Text::kAssigning), records.size());
  for (const tRecordRec& record : records) {
    if (alive.expired()) return;
    CInterfacePtr<IAssetTag> tag;
    if (FAILED(collection->getAssetTagByID(record.recordID, nullptr, tag.out())) ||
        !editor.Assign(target.key.categoryID, tag)) {
      // Others may delete records meanwhile, which is no failure, or the category, which ends it.
      const bool categoryHasGone = !target.section->CanShow(target.key.categoryID);
      // A record that has merely gone is passed over in silence. Any other error is recorded,
      // under the record's name if it could be fetched.
      if (!categoryHasGone && isPendingError(Error::kRecordNotFound)) {
        uerIgnoreError();
      } else {
        CXString name;
        if (tag) duGetRecordName(tag, &name);
        uerCollectLastError(name);
      }
      // Other failures concern one record, and the loop goes on. Without the category or the
      // catalog, the rest would fail as well.
      if (categoryHasGone || !isReachable(target.section->GetCatalog())) return;
    }
    // Reached after a failed record too, so the progress counts what was tried, not what was
    // assigned.
    if (!categories::step(progress)) return;
  }
}
