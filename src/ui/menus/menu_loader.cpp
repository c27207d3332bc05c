#include "ui/menus/menu_loader.h"

#include "framework/menus/menu_bar.h"
#include "framework/windows/window_menu_manager.h"
#include "ui/menus/menu_bar.h"
#include "ui/resource_document.h"
#include "ui/ui_error.h"

using namespace gui;
using namespace ui;

namespace {

/// Stops a menu file that names itself.
constexpr int kMaxNesting = 16;
constexpr int kFunctionKeyCount = 12;

/// A key or a modifier, its name in menu files, and the string that shows it.
struct NamedKey {
  uint16_t code;
  const char16_t* name;
  int32_t string;
};

constexpr NamedKey kModifiers[] = {
    {kShortcutAlt, u"alt", 120}, {kShortcutCtrl, u"ctrl", 121}, {kShortcutShift, u"shift", 122}};

constexpr NamedKey kNamedKeys[] = {
    {kVirtualLeft, u"left", 123}, {kVirtualRight, u"right", 124},    {kVirtualUp, u"up", 125},
    {kVirtualDown, u"down", 126}, {kVirtualPageUp, u"page_up", 127}, {kVirtualPageDown, u"page_down", 128},
    {kVirtualHome, u"home", 129}, {kVirtualEnd, u"end", 130},        {kVirtualDelete, u"delete", 131}};

constexpr std::pair<uint16_t, char16_t> kPadKeys[] = {
    {kVirtualPadMultiply, u'*'}, {kVirtualPadAdd, u'+'}, {kVirtualPadSubtract, u'-'}, {kVirtualPadDivide, u'/'}};

CXString functionKeyName(int index) { return u"F" + CXString(index + 1); }

uint16_t keyNamed(const CXString& name) {
  if (name.isEmpty()) return kVirtualNone;
  for (const auto& [code, sign] : kPadKeys) {
    if (name[0] == sign) return code;
  }
  for (const NamedKey& key : kNamedKeys) {
    if (name == key.name) return key.code;
  }
  for (int index = 0; index < kFunctionKeyCount; ++index) {
    if (name == functionKeyName(index)) return kVirtualF1 + index;
  }
  return name[0];
}

CXString textOfKey(uint16_t code) {
  for (const auto& [padKey, sign] : kPadKeys) {
    if (code == padKey) return CXString(sign);
  }
  for (const NamedKey& key : kNamedKeys) {
    if (code == key.code) return moduleString(key.string);
  }
  const int index = code - kVirtualF1;
  return index >= 0 && index < kFunctionKeyCount ? functionKeyName(index) : CXString(static_cast<char16_t>(code));
}

uint32_t modifiersOf(IDOMElement* element) {
  uint32_t modifiers = 0;
  for (const NamedKey& modifier : kModifiers) {
    if (flagOf(element, modifier.name)) modifiers |= modifier.code;
  }
  return modifiers;
}

void markPlugInEntry(CUI_MenuNode& node, int32_t command, IDOMElement* element) {
  node.setIsPLX(isPLXCommand(command));
  node.setKeep(flagOf(element, u"keepPLX"));
}

/// Reads one menu file.
class MenuFile {
 public:
  MenuFile(const CXString& name, const osFileSpec& module, CUI_Menu& menu, int nesting = 0)
      : fileName_(name + u".xml"),
        module_(module),
        menu_(menu),
        nesting_(nesting),
        strings_(readOwnStrings(name, module)) {}

  bool load(int32_t id, MenuKind kind) {
    if (nesting_ > kMaxNesting) return fail(UIError::kResourceDamaged, fileName_);
    const auto document = readResourceDocument(fileName_, module_);
    if (!document) return false;
    const CXString title = textFor(strings_, kTitleString, nullptr);
    if (kind != MenuKind::kSubMenu && !menu_.initialize(id, title, kind == MenuKind::kPopup)) return false;
    if (kind == MenuKind::kSubMenu && !title.isEmpty()) menu_.setName(title);
    return read(rootOf(document));
  }

 private:
  /// Goes on after a sub-menu that fails, so that the rest of the menu is there.
  bool read(IDOMElement* element) {
    bool ok = !isForThisPlatform(element) || attributeOf(element, u"debug") || add(element);
    for (const auto& child : xml::childElements(element)) ok = read(child) && ok;
    return ok;
  }

  bool add(IDOMElement* element) {
    const CXString name = xml::nameOf(element);
    if (name == u"menuitem") return addItem(element);
    if (name == u"submenu") return addSubMenu(element);
    if (name == u"separator") return menu_.addSeparator();
    if (name == u"title" && menu_.getName().isEmpty()) menu_.setName(textFor(strings_, kTitleString, element));
    return true;
  }

  static int32_t commandOf(IDOMElement* element) { return numberOf(element, u"cmd", CUI_MenuItem::kSeparator); }

  CXString textOf(IDOMElement* element) const {
    // An entry without a command must not take the menu's title.
    const int32_t command = commandOf(element);
    return textFor(strings_, command == kTitleString ? INT32_MIN : command, element);
  }

  bool addItem(IDOMElement* element) {
    const uint16_t key = keyNamed(attributeOf(element, u"key").value_or(CXString()));
    const uint32_t modifiers = modifiersOf(element);
    CXString text = textOf(element);
    modifyMenuItem(modifiers, key, text);

    const CUI_MenuItemPtr item = new CUI_MenuItem;
    item->initialize(commandOf(element), text);
    item->setCmdModifier(key, modifiers);
    setIcon(*item, element);
    markPlugInEntry(*item, item->getCommand(), element);
    return menu_.addMenuItem(item);
  }

  bool addSubMenu(IDOMElement* element) {
    const int32_t id = numberOf(element, u"id");
    const CUI_MenuPtr subMenu = new CUI_Menu;
    subMenu->initialize(id, textOf(element));
    int32_t index = 0;
    CUI_MenuItem* opener = nullptr;
    if (!menu_.countMenuItems(&index) || !menu_.addSubMenu(commandOf(element), subMenu)) return false;
    if (menu_.getMenuItem(index, &opener)) setIcon(*opener, element);

    // Without a file the program fills the sub-menu itself.
    const CXString file = attributeOf(element, u"file").value_or(CXString());
    const bool filled = file.isEmpty() || MenuFile(file, module_, *subMenu, nesting_ + 1).load(id, MenuKind::kSubMenu);
    markPlugInEntry(*subMenu, commandOf(element), element);
    return filled;
  }

  void setIcon(CUI_MenuItem& item, IDOMElement* element) const {
    item.setItemIcon(numberOf(element, u"icon", CUI_MenuItem::kNoIcon), &module_);
  }

  const CXString fileName_;
  const osFileSpec& module_;
  CUI_Menu& menu_;
  const int nesting_;
  const CResourceStrings strings_;
};

bool addMenuToBar(int32_t id, const CXString& file, const osFileSpec* module) {
  const CUI_MenuPtr menu = new CUI_Menu;
  const bool filled = loadMenuFromXML(file, module, id, menu, MenuKind::kOfBar);
  if (!CUI_MenuBar::Instance()->addMenu(menu) || !filled) return false;
  if (id == kWindowsMenuID) {
    delete ZT_WindowMenuMgr::Instance();
    new ZT_WindowMenuMgr(menu->getZTMenu());
  }
  return true;
}

}  // namespace

bool loadMenuBarFromXML(const CXString& fileName, const osFileSpec* module) {
  const auto document = readResourceDocument(fileName, *module);
  if (!document) return false;
  const auto root = rootOf(document);
  if (xml::nameOf(root) != u"menubar") return fail(UIError::kResourceDamaged, fileName);

  for (const auto& element : xml::childElements(root)) {
    if (xml::nameOf(element) != u"menu") continue;
    const auto file = attributeOf(element, u"file");
    if (!file || !attributeOf(element, u"id")) return fail(UIError::kResourceDamaged, fileName);
    if (isForThisPlatform(element) && !addMenuToBar(numberOf(element, u"id"), *file, module)) return false;
  }
  return true;
}

bool loadMenuFromXML(const CXString& name, const osFileSpec* module, int32_t id, CUI_Menu* menu, MenuKind kind) {
  // A command may now appear in several menus.
  ZT_MenuBar::Instance()->SetEnableOnlyFirstFoundMenuCommand(false);
  return MenuFile(name, *module, *menu).load(id, kind);
}

bool createAcceleratorsWhileLoading(bool create) {
  return std::exchange(ZT_Menu::gCreateAcceleratorsWhileLoading, create);
}

bool usingAcceleratorsWhileLoading() { return ZT_Menu::gCreateAcceleratorsWhileLoading; }

void modifyMenuItem(uint32_t modifiers, uint16_t key, CXString& text) {
  if (!usingAcceleratorsWhileLoading() || !isShortcut(modifiers, key)) return;
  text += u'\t';
  for (const NamedKey& modifier : kModifiers) {
    if (modifiers & modifier.code) text += moduleString(modifier.string) + u'+';
  }
  text += textOfKey(key);
}
