/*
 * Reads a dialog's XML into a flat list in which each item stands before its children and its
 * level tells the nesting. For each element, readChildren has readItem fetch attributes and text
 * and measure it, then add gives it a kind, stores it and goes down into the children. The tables
 * at the top tie element and attribute names to kinds and fields, so a plain new attribute needs
 * only a row there. A repeated number stops the whole recursion, and LoadDialogItems reports the
 * file as damaged.
 */
#include "ui/dialogs/dialog_loader.h"

#include <algorithm>
#include <ranges>

#include "base/resources/resource_xml.h"
#include "base/settings/prefs.h"
#include "framework/graphics/icon.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/helpers/drawing.h"
#include "ui/resource_document.h"
#include "ui/ui_error.h"

// 0 stands for no number and finds nothing, although many items may have it. The pointer lasts
// until items are added or removed.
tDialogItemRec* DialogDescription::find(int32_t id) {
  const auto found = std::ranges::find(items, id, &tDialogItemRec::id);
  return id == 0 || found == items.end() ? nullptr : &*found;
}

namespace dialogs {
namespace {

using enum DialogItemKind;
using Item = tDialogItemRec;

/// Lets a translation drop an item.
constexpr char16_t kDroppedText[] = u"***DontShowItem***";
constexpr int32_t kProgressWidth = 300;
constexpr int32_t kIconEdge = 32;
// Added to the whole width and height, not to each side.
constexpr int32_t kPictureBorder = 2;
constexpr int32_t kFramedPictureBorder = 6;

struct ElementKind {
  const char16_t* name;
  DialogItemKind kind;
  bool hasSubElements;
};

// An element with another name, such as glue or sample, makes no item and is not an error.
constexpr ElementKind kElements[] = {
    {u"button", kButton, true},
    {u"button7", kButton, true},
    {u"group", kGroup, true},
    {u"groupbox", kGroupBox, true},
    {u"radiogroup", kRadioGroup, true},
    {u"static", kStatic, true},
    {u"edit", kEdit, true},
    {u"radio", kRadio, false},
    {u"checkbox", kCheckBox, false},
    {u"tabgroup", kTabGroup, true},
    {u"tab", kTab, true},
    {u"popup", kPopup, true},
    {u"picture", kPicture, false},
    {u"progress", kProgress, false},
    {u"up_down_arrow", kUpDownArrows, true},
    {u"menuitem", kMenuItem, true},
    {u"separator", kMenuItem, false},
    {u"column", kColumn, true},
    {u"list", kList, true},
    {u"item_separator", kItemSeparator, false},
    {u"icon", kIcon, false},
};

constexpr std::pair<const char16_t*, int32_t Item::*> kNumbers[] = {
    {u"id", &Item::id},
    {u"left_align", &Item::leftAlign},
    {u"right_align", &Item::rightAlign},
    {u"y_ref", &Item::yRef},
    {u"y_center", &Item::yCenter},
    {u"x_center", &Item::xCenter},
    {u"bottom_ref", &Item::bottomRef},
    {u"same_width", &Item::sameWidth},
    {u"same_width_as_popup_edit_part", &Item::sameWidthAsPopupEditPart},
    {u"key_id", &Item::keyItem},
    {u"image", &Item::image},
    {u"icon", &Item::icon},
};

// Kept between 0 and 32767. The item's present value serves as the default.
constexpr std::pair<const char16_t*, int32_t Item::*> kMeasures[] = {{u"indent", &Item::indent},
                                                                     {u"lines", &Item::lines},
                                                                     {u"height", &Item::imageHeight},
                                                                     {u"width", &Item::imageWidth}};

constexpr std::pair<const char16_t*, bool Item::*> kFlags[] = {
    {u"disabled", &Item::disabled}, {u"readonly", &Item::readOnly},     {u"password", &Item::password},
    {u"hscroll", &Item::hScroll},   {u"editable", &Item::editable},     {u"frame", &Item::frame},
    {u"bold", &Item::bold},         {u"checkbox", &Item::checkbox},     {u"header", &Item::header},
    {u"sorted", &Item::sorted},     {u"customdraw", &Item::customDraw},
};

CXString cutToFit(const CXString& text) {
  char stored[kItemTextBytes];
  text.getAsUTF8(stored, sizeof stored);
  return stored;
}

void readAttributes(IDOMElement* element, Item& item) {
  for (const auto& [name, field] : kNumbers) item.*field = ui::numberOf(element, name);
  for (const auto& [name, field] : kMeasures) {
    item.*field = std::clamp<int32_t>(ui::numberOf(element, name, item.*field), 0, INT16_MAX);
  }
  for (const auto& [name, field] : kFlags) item.*field = ui::flagOf(element, name, item.*field);

  const auto textOf = [element](const char16_t* name) { return ui::attributeOf(element, name).value_or(CXString()); };
  // Asked the other way round, because the attribute names the large font while the item stores
  // the small one. The default is the dialog's font.
  item.smallFont = !ui::flagOf(element, u"large_font", !item.smallFont);
  item.horizontal = textOf(u"orientation") == u"h";
  item.imageFile = cutToFit(textOf(u"imagefile"));
  // Holds a picture's file name, unless readItem finds a text, which replaces it.
  item.text = cutToFit(textOf(u"file"));
  if (textOf(u"keyfilter") == u"number") item.keyFilter = kKeyFilter_Number;
  if (textOf(u"keyfilter") == u"float") item.keyFilter = kKeyFilter_Float;
}

class ItemReader {
 public:
  ItemReader(const CResourceStrings& strings, const osFileSpec& module, bool smallFont, DialogDescription& dialog)
      : strings_(strings), module_(module), smallFont_(smallFont), dialog_(dialog) {}

  /// False for an item number that is taken.
  bool readChildren(IDOMElement* parent, int32_t level) {
    // Once a glue or a progress has come, the later items of the same parent are glued. In a row
    // of glue, Cancel and OK, both buttons are.
    bool glue = false;
    for (const auto& element : xml::childElements(parent)) {
      if (!ui::isForThisPlatform(element)) continue;
      const CXString name = xml::nameOf(element);
      const auto* kind = std::ranges::find_if(kElements, [&](const ElementKind& known) { return name == known.name; });
      Item item = readItem(element, level);
      item.glue = glue;
      if (name == u"sample") applySample(item);
      if (name == u"separator") item.text = u"-";
      if (kind != std::end(kElements) && !add(std::move(item), *kind, element)) return false;
      glue = glue || name == u"glue" || name == u"progress";
    }
    return true;
  }

 private:
  Item readItem(IDOMElement* element, int32_t level) const {
    Item item{.level = level, .layoutLevel = level, .smallFont = smallFont_};
    readAttributes(element, item);
    if (const CXString text = ui::textFor(strings_, item.id, element); !text.isEmpty()) item.text = cutToFit(text);
    // Measured last, as the width depends on the final text and the font.
    item.textWidth = CUI_Dialog::GetDialogStringMetrics(&item).h();
    return item;
  }

  bool add(Item item, const ElementKind& kind, IDOMElement* element) {
    // Items without a number may repeat, as find answers null for 0.
    if (dialog_.find(item.id)) return false;
    const int32_t level = item.level;
    item.type = kind.kind;
    if (kind.kind == kProgress) item.textWidth = kProgressWidth;
    // A list's columns stand side by side.
    if (kind.kind == kList) item.horizontal = true;
    if (kind.kind == kIcon) sizeIcon(item);
    if (kind.kind == kPicture) sizePicture(item);
    // The item goes in before its children, and subItemsOf and applySample rely on that order.
    AppendDialogItem(std::move(item));

    if (kind.hasSubElements && !readChildren(element, level + 1)) return false;
    // Has the level of the group itself, so subItemsOf ends before it and it counts as a sibling.
    if (kind.kind == kRadioGroup) AppendDialogItem({.type = kRadioGroupEnd, .level = level, .layoutLevel = level});
    return true;
  }

  void AppendDialogItem(Item item) {
    if (item.text != kDroppedText) dialog_.items.push_back(std::move(item));
  }

  // Going backwards, the first item above the sample's level is its parent: for a sample at level
  // 1, the last item at level 0. The parent is measured by then, so the sample's width replaces
  // that of its text.
  void applySample(const Item& sample) {
    for (Item& item : dialog_.items | std::views::reverse) {
      if (item.level >= sample.level) continue;
      item.textWidth = sample.textWidth;
      item.hasSample = true;
      return;
    }
  }

  void sizeIcon(Item& item) const {
    ZT_Icon* loaded = nullptr;
    Load_ZT_Icon(item.icon, module_, &loaded);
    const ZT_Ref icon(loaded);
    item.imageWidth = icon ? icon->Width() : kIconEdge;
    item.imageHeight = icon ? icon->Height() : kIconEdge;
  }

  void sizePicture(Item& item) const {
    // One measure alone makes a square: a width of 20 gives 20 by 20, and 22 by 22 with the plain
    // border. With neither, both are 0 and the picture file gives the size.
    gui::Size size{item.imageWidth ? item.imageWidth : item.imageHeight,
                   item.imageHeight ? item.imageHeight : item.imageWidth};
    if (size.width == 0 && !item.text.isEmpty()) size = loadModulePicture(item.text, module_).size();
    const int32_t border = item.frame ? kFramedPictureBorder : kPictureBorder;
    item.imageWidth = size.width + border;
    item.imageHeight = size.height + border;
  }

  const CResourceStrings& strings_;
  const osFileSpec& module_;
  const bool smallFont_;
  DialogDescription& dialog_;
};

bool readTitle(const CResourceStrings& strings, IDOMDocument* document, CXString* title) {
  // A title from the string list is taken as it is. Only one from the document is adapted to the
  // product.
  if (strings.loadString(ui::kTitleString, title)) return true;
  const bool found = rsrcFindDialogTitle(document, title);
  title->AdaptToProduct();
  return found;
}

}  // namespace

bool LoadDialogItems(const CXString& name, const osFileSpec& module, DialogDescription* dialog) {
  const CXString fileName = name + u".xml";
  const auto document = ui::readResourceDocument(fileName, module, u"dialog");
  if (!document) return false;
  const auto root = ui::rootOf(document);
  const CResourceStrings strings = ui::readOwnStrings(name, module);

  *dialog = {};
  ItemReader reader(strings, module, !ui::flagOf(root, u"large_font"), *dialog);
  // A lacking title or a repeated number ends the reading, and the description may then hold only
  // part of the items.
  if (readTitle(strings, document, &dialog->title) && reader.readChildren(root, 0)) return true;
  return fail(UIError::kResourceDamaged, fileName);
}

bool isDeveloperMode() { return CPrefs().getPrefInteger("{8C0900E9-019D-486b-A428-07C72DEBE531}", 0) != 0; }

}  // namespace dialogs
