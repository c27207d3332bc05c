#include "ui/toolbar/toolbar_loader.h"

#include <algorithm>

#include "platform/gui/screen.h"
#include "ui/helpers/drawing.h"
#include "ui/resource_document.h"
#include "ui/toolbar/toolbar.h"
#include "ui/ui_error.h"

namespace {

constexpr const char16_t* kRootName = u"toolbar";
constexpr const char16_t* kPictureSuffixes[] = {u"", u"Disabled", u"Over", u"Down"};

/// Edit fields grow with the screen.
int32_t editWidthFactor() {
  const int32_t screenWidth = gui::workArea().width();
  return screenWidth > 1024 ? 3 : screenWidth > 800 ? 2 : 1;
}

/// The width of an edit field is taken as it stands when "group" comes before it.
bool growsWithScreen(IDOMElement* edit) {
  for (const auto& attribute : xml::attributesOf(edit)) {
    const CXString name = xml::nameOf(attribute);
    if (name == u"group" || name == u"width") return name == u"width";
  }
  return false;
}

bool createToolbarItem(IDOMElement* element, uint32_t kind, CUI_Toolbar& toolbar, const osFileSpec& module) {
  if (!ui::isForThisPlatform(element)) return true;
  constexpr int32_t kNone = CUI_ToolbarButton::kNone;
  if (ui::attributeOf(element, u"group")) kind |= CUI_ToolbarButton::kGrouped;
  auto button = std::make_unique<CUI_ToolbarButton>();
  button->initialize(kind, ui::numberOf(element, u"cmd", kNone), ui::numberOf(element, u"id", kNone));

  int64_t width = ui::numberOf(element, u"width");
  if (button->isEdit() && growsWithScreen(element)) width *= editWidthFactor();
  if (width > 0 && !button->isSeparator()) button->width = std::min<int64_t>(width, INT16_MAX);
  if (button->isButton()) {
    loadPictures(button.get(), kNone, ui::attributeOf(element, u"file").value_or(CXString()), &module);
  }
  return toolbar.appendButton(button.release());
}

ZT_RGBColor readToolbarColor(IDOMElement* element) {
  const auto component = [element](const char16_t* name) -> uint16_t {
    return std::clamp(ui::numberOf(element, name), 0, UINT8_MAX) * UINT8_MAX;
  };
  return {component(u"red"), component(u"green"), component(u"blue")};
}

std::optional<uint32_t> kindOf(const CXString& elementName) {
  if (elementName == u"button") return CUI_ToolbarButton::kPushButton;
  if (elementName == u"separator") return CUI_ToolbarButton::kSeparator;
  if (elementName == u"edit") return CUI_ToolbarButton::kEdit;
  return std::nullopt;
}

}  // namespace

bool loadToolbarItems(const CXString& name, CUI_Toolbar* toolbar, const osFileSpec& module) {
  const CXString file = name + u".xml";
  const auto document = ui::readResourceDocument(file, module);
  if (!document) return false;
  const auto root = ui::rootOf(document);
  if (xml::nameOf(root) != kRootName) return fail(UIError::kResourceDamaged, file);

  for (const auto& element : xml::childElements(root)) {
    const CXString elementName = xml::nameOf(element);
    if (elementName == u"color") toolbar->setBackgroundColor(readToolbarColor(element));
    const auto kind = kindOf(elementName);
    if (kind && !createToolbarItem(element, *kind, *toolbar, module)) return false;
  }
  return true;
}

bool loadPictures(CUI_ToolbarButton* button, int32_t firstIcon, const CXString& baseName, const osFileSpec* module) {
  const ErrorSilencer silence;
  for (const tPictureStyle style : {kPicture_Normal, kPicture_Disabled, kPicture_Over, kPicture_Down}) {
    ZT_Icon* icon = nullptr;
    const bool hasIcon = firstIcon != CUI_ToolbarButton::kNone && Load_ZT_Icon(firstIcon + style, *module, &icon);
    button->setPicture(style, icon);
    if (hasIcon) continue;

    const CXString name = baseName + kPictureSuffixes[style];
    auto image = std::make_unique<CUI_Image>();
    const bool loaded = image->initialize(name + u".png", module) || image->initialize(name + u".jpg", module);
    // A style that the new set lacks must not go on showing the old set's picture.
    button->setPicture(style, loaded ? image.release() : nullptr);
  }
  return true;
}
