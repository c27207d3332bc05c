// The row of a picture, which can be copied, pasted, dragged, turned and optimised. It holds the picture at the size at
// which it is stored, and only draws it smaller.
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "base/resources/module_resources.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_notes.h"
#include "framework/commander/commands.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "framework/transfer/drag_source.h"
#include "framework/transfer/drag_target.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/values/components_factory.h"
#include "model/session/app_env.h"
#include "operations/selection/thumbnails.h"
#include "platform/gui/port.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/images/image_well.h"

namespace info {
namespace {

// Shows the picture of a record in a well and takes changes to it from commands, the clipboard and
// drags. CInfoItemPicture does the drawing, clicking and dragging and hands on to its PictureItem
// whatever concerns the record. PictureItem carries out the commands and remembers what has been
// done since RevertDisplay(). When saving, a replaced picture is written as it is shown, whereas
// turning and optimising are repeated on the picture that is stored by then. Pictures come in and
// go out as DIB bytes, through pictureOf() and dibOf().
constexpr int32_t kColorDepth = 24;

std::optional<gui::DataBytes> dibOf(IPixmap* picture) {
  const auto operations = queryInterface<IPixmapOperations>(picture);
  WindowsBitmap bitmap;
  Handle dib = nullptr;
  if (!operations || FAILED(operations->convertToNativeBitmap(&bitmap)) || !opmCreateWindowsDIB(bitmap, dib)) {
    return std::nullopt;
  }
  // Takes over the handle, so the bytes have to be copied out before it goes.
  const OwnedHandle owned(dib);
  return gui::DataBytes(owned.data(), owned.data() + owned.size());
}

CInterfacePtr<IPixmap> pictureOf(const gui::DataBytes& dib) {
  PixelMap map;
  if (!opmConvertFromWindowsDIB(dib, map)) return nullptr;
  // Pictures in black and white or 8-bit grey keep their depth. All others are brought to 24 bits.
  const bool keepsDepth = map.depth == 1 || map.isGrey8();
  CInterfacePtr<IPixmap> picture;
  // The steps are chained instead of returning early, so that the map is disposed of below
  // whichever of them fails.
  const bool ready = (keepsDepth || upmSetPixelType(map, kColorDepth, true, false)) &&
                     upmSetAlignment(map, RowAlignment::kByte) &&
                     SUCCEEDED(componentsFactory()->newPixmap(picture.out()));
  const auto operations = picture.as<IPixmapOperations>();
  // Nothing is called on operations unless ready is true, as there may be no picture otherwise.
  const bool copied = ready && SUCCEEDED(operations->setFormat(map.depth, map.width, map.height)) &&
                      SUCCEEDED(operations->setPixels(map.depth, map.width, map.height, map.byteCount(), map.row(0), 0,
                                                      0, map.width, map.height));
  upmDisposePixelMap(map);
  return copied ? picture : nullptr;
}

/// Whether the catalog wants pictures of that depth stored in the better quality.
int32_t qualityFor(const ShownCatalog& catalog, uint32_t depth) {
  const CAppEnv* environment = catalog.environment();
  int32_t bits = 0;
  if (environment) environment->options->getOptionIntegerValue(option_id::kThumbnailQuality, &bits);
  // One bit for each depth: bit 0 for 1, bit 1 for 8, bit 2 for the rest. With bits = 4, a depth
  // of 24 gives 4 >> 2 & 1 = 1 and a depth of 8 gives 4 >> 1 & 1 = 0. Without an environment bits
  // stays 0, and so does the result.
  return bits >> (depth == 1 ? 0 : depth == 8 ? 1 : 2) & 1;
}

/// Never enlarged.
gui::Size fittedSize(const gui::Image& image, gui::Size box) {
  const bool fits = image.size().width <= box.width && image.size().height <= box.height;
  return fits ? image.size() : scaledToFit(image.size(), box);
}

// Only declared here, since the two classes need each other. The members of CInfoItemPicture that
// call it are defined after its body.
class PictureItem;

class CInfoItemPicture final : public CUI_ImageWell, public ZT_M_DragSource, public ZT_M_DragTarget {
 public:
  CInfoItemPicture(PictureItem& owner, const ZT_S_PaneInfo& place);

  bool CanBecomeTarget() override { return true; }
  bool DoContextMenu(const ZT_Point&, bool) override { return true; }
  void OnDoubleClick(ZT_Event&, ZT_Point&, int16_t) override;
  bool OnCanAcceptDrag(IDataObject* data, uint16_t, gui::Point, uint32_t* effect) override;
  void OnDragOver(uint16_t, gui::Point, uint32_t* effect) override { *effect = gui::kDropCopy; }
  void OnDrop(IDataObject* data, uint16_t, gui::Point, uint32_t*) override;

 private:
  // Redraws because OnDrawSelf() also draws the focus.
  void SetTargetSelf() override {
    GetPlatformWindow()->setFocus();
    DoRefresh();
  }
  void StopBeingTargetSelf() override { DoRefresh(); }

  void OnDrawSelf(ZT_Region& region) override {
    GetCanvas()->GetPlatformPort()->frame(gui::Region(GetImageContentBounds()), {theme::line()}, 1);
    const auto picture = GetPixmap();
    // An empty well is left to the base class, after the frame has been drawn.
    if (!picture) return CUI_ImageWell::OnDrawSelf(region);
    const gui::Image image = opmImageFromPixmap(picture);
    const gui::Rect well = GetImageContentBounds();
    if (!image.isNull()) {
      const gui::Size size = fittedSize(image, well.size());
      // Centres the picture: 100 wide in a well of 128, it starts (128 - 100) / 2 = 14 from the
      // left.
      const gui::Point corner{well.left + (well.width() - size.width) / 2,
                              well.top + (well.height() - size.height) / 2};
      GetCanvas()->GetPlatformPort()->drawImage(image, image.bounds(), gui::Rect::at(corner, size));
    }
    DrawFocus(GetImageContentBounds());
  }

  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t) override {
    // Comes before the test for a picture, so that an empty well can be clicked and then pasted
    // into.
    SwitchTarget(this);
    if (!GetPixmap()) return;
    uint32_t effect = gui::kDropCopy;
    // The pane may be gone when DoDrag() returns. The weak pointer tells, and dragging_ is not
    // touched in that case.
    const auto alive = GetPlatformWindow()->weak();
    SetDragOffset(point);
    dragging_ = true;
    DoDrag(event, &effect);
    if (!alive.expired()) dragging_ = false;
  }

  // The picture is converted only when a receiver asks for it. On failure the bytes are left as
  // they were.
  HRESULT OnGetData(gui::DataFormat format, gui::DataBytes* bytes) override {
    if (format != gui::kFormatDib) return DV_E_FORMATETC;
    auto dib = dibOf(GetPixmap());
    if (dib) *bytes = std::move(*dib);
    return dib ? S_OK : E_FAIL;
  }

  PictureItem& owner_;
  // True while the picture is dragged out of this well, so that OnCanAcceptDrag() doesn't take it
  // back as a new one.
  bool dragging_ = false;
};

// Once replaced_ is set, quarterTurns_ and optimised_ no longer count when saving, as the picture
// shown already contains those changes. Whoever sets replaced_ has to set modified_ too, or the
// row would not pass for edited.
class PictureItem final : public CInfoItem {
 public:
  PictureItem(CInfoContents& contents, const tViewFieldInfo& field)
      : CInfoItem(contents, field), well_(new CInfoItemPicture(*this, {0, 0, field.pictureSize, field.pictureSize})) {
    SetEditor(well_, field.pictureSize);
  }

  bool IsModified() const override { return modified_; }

  bool CheckValue() override { return ConfirmReplacingAll(); }

  // With several items, with none, or where the catalog lacks the field, the well is empty. The
  // four states have to be reset together with the picture: turns left over would be applied to
  // the next one when it is saved.
  void RevertDisplay() override {
    const auto item = Items().only();
    const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt;
    well_->SetPixmap(uid ? item->readPicture(*uid) : nullptr);
    modified_ = false;
    replaced_ = false;
    optimised_ = false;
    quarterTurns_ = 0;
  }

  // Copying is possible in a read-only row too. Pasting depends on the clipboard and not on a
  // picture being there; the other commands need one.
  bool CanDo(int32_t command) const override {
    const bool hasPicture = bool(well_->GetPixmap());
    if (command == kCmd_Copy) return hasPicture;
    return !IsReadOnly() && (command == kCmd_Paste ? gui::clipboardHas(gui::kFormatDib) : hasPicture);
  }

  void Do(int32_t command) override {
    if (command == kCmd_Copy) CopyPicture();
    // Clear asks first. Cut removes the picture only if it has been copied, so a failed copy loses
    // nothing. For other commands the condition is false.
    if (command == kCmd_Clear ? ConfirmRemoval() : command == kCmd_Cut && CopyPicture()) Replace(nullptr);
    if (command == kCmd_Paste) PastePicture(gui::clipboardData(gui::kFormatDib).value_or(gui::DataBytes()));
    if (command == kCmd_RotateRight) RotatePicture(1);
    if (command == kCmd_Rotate180) RotatePicture(2);
    if (command == kCmd_RotateLeft) RotatePicture(3);
    if (command == kCmd_OptimizeThumbnails) OptimisePicture();
  }

  // Serves both the clipboard and drops. If the bytes can't be turned into a picture, the error is
  // reported and the old one stays.
  bool PastePicture(const gui::DataBytes& dib) {
    if (Items().empty()) return false;
    const auto picture = pictureOf(dib);
    if (!picture) return reportError(InfoError::kNoPictureToPaste);
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    picture->getDimensions(&depth, &width, &height);
    // Items may come from several catalogs. The first one decides on the quality for all.
    picture->setQuality(qualityFor(*Items().catalogs().front(), depth));
    Replace(picture);
    return true;
  }

  void Open() {
    // A double click on a picture of another field does nothing.
    if (IsThumbnail()) contents_.PreviewShownItems();
  }

 private:
  bool IsThumbnail() const { return field_.uid == record_field_uid::kThumbnail; }

  // Returns false and leaves the clipboard alone if there is nothing to convert, which Cut relies
  // on.
  bool CopyPicture() const {
    const auto dib = dibOf(well_->GetPixmap());
    if (dib) gui::setClipboard(std::array{gui::FormattedData{gui::kFormatDib, *dib}});
    return dib.has_value();
  }

  /// Whoever has clicked the picture and presses Delete may well mean the record. That may be the only picture of an
  /// asset that is out of reach.
  bool ConfirmRemoval() const {
    const auto alive = well_->GetPlatformWindow()->weak();
    const auto question = CXString::formatted(moduleString(Text::kAskRemovePicture), field_.displayName);
    // The row may disappear while the question is open, so a Yes counts only if the well still
    // exists. That is looked up after the answer, as the right side of && comes last.
    return dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes && !alive.expired();
  }

  // A null picture is a replacement too: saving it removes the stored one.
  void Replace(IPixmap* picture) {
    well_->SetPixmap(picture);
    modified_ = true;
    replaced_ = true;
  }

  void RotatePicture(int32_t quarterTurns) {
    const auto operations = well_->GetPixmap().as<IPixmapOperations>();
    // Success codes other than S_OK don't count as a turn, so neither the count nor the display
    // changes.
    if (!operations || operations->rotate(quarterTurns) != S_OK) return;
    // Turns are added up without wrapping: left is 3, so left and then right make 4, which
    // EditStored() takes as no turn at all.
    quarterTurns_ += quarterTurns;
    ShowChangedPixels();
  }

  void OptimisePicture() {
    const auto operations = well_->GetPixmap().as<IPixmapOperations>();
    if (!operations || operations->optimize() != S_OK) return;
    optimised_ = true;
    ShowChangedPixels();
  }

  void ShowChangedPixels() {
    // The pixels were changed within the same pixmap, so it is set once more to bring them to the
    // screen.
    well_->SetPixmap(well_->GetPixmap(), true);
    modified_ = true;
  }

  std::optional<FieldValue> Read(const ShownItem& item, const GUID& uid) const override {
    // Several items give no common value, as their pictures are not compared.
    return Items().size() == 1 ? CInfoItem::Read(item, uid) : std::nullopt;
  }
  bool IsSettled(const CommonValue&) const override { return true; }
  CXString DescribeValue(const FieldValue&) const override { return moduleString(Text::kAnotherPicture); }
  // Pictures are not compared here either: a stored picture counts as different from the edit, and
  // only no picture on both sides counts as equal.
  bool IsAsEdited(const std::optional<FieldValue>& value) const override { return !value && !well_->GetPixmap(); }
  // Turning and optimising can be repeated on whatever others have stored. A replacement would do
  // away with their picture.
  bool MergesEdits() const override { return !replaced_; }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    const auto picture = replaced_ ? well_->GetPixmap() : EditStored(item, uid);
    // Only a thumbnail has a rotation and a note to go with it. If one step fails, the later ones
    // are left out and the write counts as failed.
    return item.writePicture(uid, picture) && (!IsThumbnail() || (WriteRotation(item) && NoteWhose(item)));
  }

  /// Others may have put another picture there, or turned it themselves.
  CInterfacePtr<IPixmap> EditStored(const ShownItem& item, const GUID& uid) const {
    auto picture = item.readPicture(uid);
    const auto operations = picture.as<IPixmapOperations>();
    // Three turns to the left are 9, and 9 % 4 = 1 turn to the right does the same.
    if (operations && quarterTurns_ % 4 != 0) operations->rotate(quarterTurns_ % 4);
    if (operations && optimised_) operations->optimize();
    return picture;
  }

  /// The record keeps how far its thumbnail is turned away from the asset.
  bool WriteRotation(const ShownItem& item) const {
    using record_field_uid::kThumbnailRotation;
    bool exists = false;
    // A catalog whose layout lacks the field has nothing to keep, which is no failure.
    if (FAILED(item.catalog().layout->hasField(kThumbnailRotation, &exists)) || !exists) return true;
    const auto values = item.tag().as<IAssetInformation>();
    int32_t turns = 0;
    // exists is used again, now for the value in this record. Without one the count starts from 0.
    if (SUCCEEDED(values->hasValue(kThumbnailRotation, &exists)) && exists) {
      values->getStringListValue(kThumbnailRotation, &turns);
    }
    // A replacement is not turned against the asset, so it starts at 0. Otherwise the new turns
    // are added to the stored ones: 1 stored and one to the left pass 1 + 3 = 4 to
    // normalizedTurns().
    return SUCCEEDED(
        values->setStringListValue(kThumbnailRotation, replaced_ ? 0 : normalizedTurns(turns + quarterTurns_)));
  }

  /// A thumbnail that somebody has put there stays when its file changes.
  bool NoteWhose(const ShownItem& item) const {
    // Only a replacement changes the note: true for a new picture, false when it was removed.
    // Turning leaves the note as it is, and an item without a tag counts as done.
    return !replaced_ || !item.tag() || cataloging::AssetNotes::noteThumbnail(item.tag(), bool(well_->GetPixmap()));
  }

  // The well looks the same when it is read-only. CanDo() and OnCanAcceptDrag() refuse the changes
  // instead.
  void ShowAccess() override {}
  void PlaceEditor(const ZT_Rect& area) override {
    // Keeps the well square where there is room: an area of 300 by 128 gives 128 by 128, but one
    // of 100 by 128 stays 100 wide.
    const ZT_Size size(std::min(area.Width(), area.Height()), area.Height());
    well_->SetPortBoundsRect({area.GetLeftTop(), size}, true);
  }

  // The height doesn't depend on the width or on there being a picture, and PrintValue() stays
  // within it.
  int32_t PrintValueHeight(int32_t) const override { return field_.pictureSize; }

  void PrintValue(gui::Port& port, const gui::Rect& area) const override {
    const gui::Size box{std::min(field_.pictureSize, area.width()), std::min(field_.pictureSize, area.height())};
    const auto picture = well_->GetPixmap();
    const gui::Image image = picture ? opmImageFromPixmap(picture) : gui::Image();
    if (!image.isNull()) {
      // On paper the picture stands in the top left corner, not centred as in the well.
      return port.drawImage(image, image.bounds(), gui::Rect::at({area.left, area.top}, fittedSize(image, box)));
    }
    // Without a picture an empty frame with both diagonals is printed in its place.
    const gui::Rect frame = gui::Rect::at({area.left, area.top}, box);
    port.state().pen = {};
    port.state().brush = {.hollow = true};
    port.drawRectangle(frame);
    port.moveTo({frame.left, frame.top});
    port.lineTo({frame.right, frame.bottom});
    port.moveTo({frame.right, frame.top});
    port.lineTo({frame.left, frame.bottom});
  }

  CInfoItemPicture* const well_;
  bool modified_ = false;
  bool replaced_ = false;
  bool optimised_ = false;
  int32_t quarterTurns_ = 0;
};

CInfoItemPicture::CInfoItemPicture(PictureItem& owner, const ZT_S_PaneInfo& place)
    : CUI_ImageWell(&owner, place, {}, false, nullptr), ZT_M_DragSource({gui::kFormatDib}), owner_(owner) {
  SetDestPane(this);
}

void CInfoItemPicture::OnDoubleClick(ZT_Event&, ZT_Point&, int16_t) { owner_.Open(); }

bool CInfoItemPicture::OnCanAcceptDrag(IDataObject* data, uint16_t, gui::Point, uint32_t* effect) {
  // Compared with S_OK because S_FALSE would pass for success as well, though it doesn't mean that
  // the format is there.
  const bool accepted = !dragging_ && !owner_.IsReadOnly() && data->QueryGetData(gui::kFormatDib) == S_OK;
  *effect = accepted ? gui::kDropCopy : gui::kDropNone;
  return accepted;
}

void CInfoItemPicture::OnDrop(IDataObject* data, uint16_t, gui::Point, uint32_t*) {
  // If the data can't be fetched after all, the picture stays as it was.
  if (gui::DataBytes dib; SUCCEEDED(data->GetData(gui::kFormatDib, &dib))) owner_.PastePicture(dib);
}

}  // namespace

// The way in from outside, as both classes are local to this file. The new row is returned as a
// plain pointer.
CInfoItem* makePictureItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new PictureItem(contents, field);
}

}  // namespace info
