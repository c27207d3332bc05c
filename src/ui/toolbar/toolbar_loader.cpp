#include "ui/toolbar/toolbar_loader.h"

#include <algorithm>
#include <cstdlib>

#include "base/language/language.h"
#include "base/resources/resource_files.h"
#include "base/xml/xml_nodes.h"
#include "platform/gui/window_shell.h"
#include "ui/helpers/drawing.h"
#include "ui/toolbar/toolbar.h"
#include "ui/ui_error.h"

namespace {

constexpr const char16_t* kRootName = u"toolbar";
constexpr const char16_t* kOurPlatform = u"win";
constexpr const char16_t* kPictureSuffixes[] = {u"", u"Disabled", u"Over", u"Down"};

int32_t numberOf(IDOMNode* attribute) {
  const long number = std::strtol(xml::valueOf(attribute).toUtf8().c_str(), nullptr, 10);
  return static_cast<int32_t>(std::clamp<long>(number, INT32_MIN, INT32_MAX));
}

/// Edit fields grow with the screen.
int32_t editWidthFactor() {
  const int32_t screenWidth = gui::workArea().width();
  return screenWidth > 1024 ? 3 : screenWidth > 800 ? 2 : 1;
}

struct ItemDescription {
  uint32_t style;
  int32_t command = CUI_ToolbarButton::kNone;
  int32_t id = CUI_ToolbarButton::kNone;
  int64_t width = 0;
  CXString file{};
  bool isOurs = true;
};

ItemDescription readItem(IDOMNode* element, uint32_t kind) {
  ItemDescription item{kind};
  for (const auto& attribute : xml::attributesOf(element)) {
    const CXString name = xml::nameOf(attribute);
    if (name == u"cmd") item.command = numberOf(attribute);
    if (name == u"id") item.id = numberOf(attribute);
    if (name == u"group") item.style |= CUI_ToolbarButton::kGrouped;
    if (name == u"file") item.file = xml::valueOf(attribute);
    if (name == u"platform") item.isOurs = xml::valueOf(attribute) == kOurPlatform;
    if (name == u"width") {
      item.width = int64_t{numberOf(attribute)} * (item.style == CUI_ToolbarButton::kEdit ? editWidthFactor() : 1);
    }
  }
  return item;
}

bool createToolbarItem(IDOMNode* element, uint32_t kind, CUI_Toolbar& toolbar, const osFileSpec& module) {
  const ItemDescription item = readItem(element, kind);
  if (!item.isOurs) return true;
  auto button = std::make_unique<CUI_ToolbarButton>();
  button->initialize(item.style, item.command, item.id);
  if (item.width > 0 && !button->isSeparator()) button->width = std::min<int64_t>(item.width, INT16_MAX);
  if (button->isButton()) loadPictures(button.get(), CUI_ToolbarButton::kNone, item.file, &module);
  return toolbar.appendButton(button.release());
}

ZT_RGBColor readToolbarColor(IDOMNode* element) {
  const auto attributes = xml::attributesOf(element);
  const auto component = [&](const char16_t* name) -> uint16_t {
    const auto found = std::ranges::find_if(attributes, [name](IDOMNode* each) { return xml::nameOf(each) == name; });
    return found == attributes.end() ? 0 : std::clamp(numberOf(*found), 0, UINT8_MAX) * UINT8_MAX;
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
  const uint8_t language = uiuGetModuleDefaultLanguage();
  if (!findResourceFile(file, module, language)) return fail(UIError::kResourceMissing, file);
  CInterfacePtr<IDOMDocument> document;
  {
    // The document element decides, so a file needs no document type.
    const ErrorSilencer silence;
    convertFileToDOMDocument(file, module, language, kRootName, document.out());
  }
  const auto roots = xml::childElements(document);
  if (roots.empty() || xml::nameOf(roots.front()) != kRootName) return fail(UIError::kResourceDamaged, file);

  for (const auto& element : xml::childElements(roots.front())) {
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
