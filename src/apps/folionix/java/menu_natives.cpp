// The menus of the program for Java. All but counting references is done on the main thread.
#include <cctype>

#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/java/java_texts.h"
#include "base/java/native.h"

namespace {

using Item = CUI_MenuItem;
using Menu = CUI_Menu;

/// Menus hand out their parts without a reference, and Java needs one.
template <class Node>
bool share(Node** node) {
  (*node)->AddRef();
  return true;
}

/// What `make` makes becomes the peer of a new Java object.
template <class Node, class Make>
bool makePeer(jni::This& object, const Make& make) {
  PeerRef<Node> made;
  return callNativeInMainThread([&] {
           Node* node = new Node;
           made = PeerRef<Node>(node);
           return share(&node) && make(*node);
         }) &&
         object.setPeer(made.get());
}

/// Without a menu, an object of which every native fails.
template <class Find>
bool findMenuObject(const Find& find, jobject* result) {
  JNIEnv* env = nullptr;
  if (!findObjectInMainThread<Menu>(find, result) || !jniAttachCurrentThread(&env)) return false;
  if (!*result) *result = newJavaObject(env, java::Menu::registration, jint{0});
  return *result != nullptr;
}

// ---- Items

bool makeItem(jni::This& object, const CXString& name) {
  return makePeer<Item>(object, [&](Item& item) { return item.initialize(Item::getNextMenuItemID(), name); });
}

bool makeSeparator(jni::This& object) {
  return makePeer<Item>(object, [](Item& item) { return item.initialize(); });
}

bool getMenu(Item& item, jobject* result) {
  return findMenuObject(
      [&](Menu** menu) {
        if (!item.checkConsistency()) return false;
        return !item.getParentMenu(menu) || share(menu);
      },
      result);
}

bool getSubMenu(Item& item, jobject* result) {
  return findMenuObject(
      [&](Menu** menu) {
        if (!item.checkConsistency()) return false;
        return !item.getSubMenu(menu) || share(menu);
      },
      result);
}

bool getItemParent(Item& item, jobject* result) {
  const auto find = [&](Menu** menu) {
    *menu = item.peekParentMenu();
    return !*menu || share(menu);
  };
  return findObjectInMainThread<Menu>(find, result);
}

void runDefaultCommand(Item& item) {
  if (CJavaEventManager* events = CJavaEventManager::Instance()) events->RunDefaultCommand(item.getCommand());
}

/// An item that is kept for extensions is one no longer once an extension answers it.
bool useCustomActionHandler(Item& item, bool use) {
  CJavaEventManager* events = CJavaEventManager::Instance();
  if (!events) return true;
  events->SetMenuCommandHandledByJava(item.getCommand(), use);
  return !item.isPLX() || item.setIsPLX(!use);
}

bool setShortcut(Item& item, char16_t key, uint32_t modifiers) {
  return item.setCmdModifier(static_cast<uint16_t>(std::toupper(key & 0xFF)), modifiers);
}

constexpr JavaMethod kItemNatives[] = {
    {java::MenuItem::initNative, native<makeItem>()},
    {java::MenuItem::initNativeSep, native<makeSeparator>()},
    {java::MenuItem::finalizeNative, finalizeNative},
    {java::MenuItem::getMenu, native<getMenu>()},
    {java::MenuItem::getSubMenu, native<getSubMenu>()},
    {java::MenuItem::getParent, native<getItemParent>()},
    {java::MenuItem::hasSubMenu, mainNative<&Item::hasSubMenu>()},
    {java::MenuItem::isSeparator, mainNative([](Item& item) { return item.getCommand() == Item::kSeparator; })},
    {java::MenuItem::isEqual, native([](Item& item, Item* other) { return item.equals(other); })},
    {java::MenuItem::hashCode, native([](Item& item) { return item.hashCode(); })},
    {java::MenuItem::getCommand, mainNative<&Item::getCommand>()},
    {java::MenuItem::getName, mainNative([](Item& item) { return CXString(item.getName()); })},
    {java::MenuItem::setName, mainNative<&Item::setName>()},
    {java::MenuItem::getActionCommand, mainNative([](Item& item) { return CXString(item.getActionCommand()); })},
    {java::MenuItem::setActionCommand, mainNative<&Item::setActionCommand>()},
    {java::MenuItem::isEnabled, mainNative([](Item& item) { return item.isEnabled(); })},
    {java::MenuItem::setEnabled, mainNative<&Item::setEnabled>()},
    {java::MenuItem::defaultActionHandler, mainNative<runDefaultCommand>()},
    {java::MenuItem::useCustomActionHandler, mainNative<useCustomActionHandler>()},
    {java::MenuItem::getShortcut, mainNative([](Item& item) { return static_cast<char16_t>(item.getShortcutKey()); })},
    {java::MenuItem::getShortcutModifier, mainNative<&Item::getShortcutModifiers>()},
    {java::MenuItem::setShortcut, mainNative<setShortcut>()},
};

// ---- Menus

bool makeMenu(jni::This& object, const CXString& name) {
  return makePeer<Menu>(object, [&](Menu& menu) { return menu.initialize(Menu::getNextMenuID(), name); });
}

bool getItemAt(Menu& menu, int32_t index, Item** item) {
  int32_t count = 0;
  if (!menu.countMenuItems(&count)) return false;
  if (index < 0 || index >= count) return fail(JavaHostError::kNoSuchIndex);
  return menu.getMenuItem(index, item) && share(item);
}

bool getMenuParent(Menu& menu, jobject* result) {
  bool isSubMenu = false;
  const auto findItem = [&](Item** item) {
    *item = menu.getParentItem();
    isSubMenu = *item != nullptr;
    return !isSubMenu || share(item);
  };
  const auto findBar = [](CUI_MenuBar** bar) { return CPictaraApplication::getMenuBar(bar); };
  return findObjectInMainThread<Item>(findItem, result) &&
         (isSubMenu || findObjectInMainThread<CUI_MenuBar>(findBar, result));
}

/// The entry that opens the sub-menu has a command of its own, which nobody else would enable.
bool addSubMenu(Menu& menu, int32_t index, Menu* subMenu) {
  const int32_t command = Item::getNextMenuItemID();
  if (!menu.addSubMenu(index, command, subMenu)) return false;
  if (CJavaEventManager* events = CJavaEventManager::Instance()) events->SetMenuCommandHandledByJava(command, true);
  return true;
}

bool finishContextMenu(Menu& menu) {
  if (CJavaEventManager* events = CJavaEventManager::Instance()) events->MenuCreatedOver(menu);
  return menu.cleanPLXItems();
}

constexpr JavaMethod kMenuNatives[] = {
    {java::Menu::initNative, native<makeMenu>()},
    {java::Menu::finalizeNative, finalizeNative},
    {java::Menu::getParent, native<getMenuParent>()},
    {java::Menu::isEqual, native([](Menu& menu, Menu* other) { return menu.equals(other); })},
    {java::Menu::hashCode, native([](Menu& menu) { return menu.hashCode(); })},
    {java::Menu::getID, mainNative<&Menu::getID>()},
    {java::Menu::getName, mainNative([](Menu& menu) { return CXString(menu.getName()); })},
    {java::Menu::setName, mainNative<&Menu::setName>()},
    {java::Menu::isEnabled, mainNative([](Menu& menu) { return menu.isEnabled(); })},
    {java::Menu::setEnabled, mainNative<&Menu::setEnabled>()},

    {java::Menu::countMenuItems, mainNative<&Menu::countMenuItems>()},
    {java::Menu::getMenuItem, mainNative<getItemAt>()},
    {java::Menu::getMenuItem1, mainNative([](Menu& menu, const CXString& name, Item** item) {
       return menu.getMenuItem(name, item) && share(item);
     })},
    {java::Menu::getMenuItemByID, mainNative([](Menu& menu, int32_t command, Item** item) {
       return menu.getMenuItemByID(command, item) && share(item);
     })},
    {java::Menu::findMenuItem, mainNative([](Menu& menu, int32_t command, Item** item) {
       return !menu.getMenuItemByCommand(command, item) || share(item);
     })},

    {java::Menu::addMenuItem,
     mainNative([](Menu& menu, int32_t index, Item* item) { return menu.addMenuItem(index, item); })},
    {java::Menu::addSeparator, mainNative([](Menu& menu, int32_t index) { return menu.addSeparator(index); })},
    {java::Menu::addSubMenu, mainNative<addSubMenu>()},
    {java::Menu::removeMenuItem, mainNative([](Menu& menu, Item* item) { return menu.removeMenuItem(item); })},
    {java::Menu::removeMenuItemAt, mainNative<&Menu::removeMenuItemAt>()},
    {java::Menu::removeMenuItemByID, mainNative<&Menu::removeMenuItemByID>()},
    {java::Menu::menuCreatedOver, mainNative<finishContextMenu>()},
};

// ---- The menu bar. There is only one, whatever the Java object has for a peer.

CUI_MenuBar& bar() { return *CUI_MenuBar::Instance(); }

constexpr JavaMethod kBarNatives[] = {
    {java::MenuBar::finalizeNative, finalizeNative},
    {java::MenuBar::getParent, native<JPictaraApplication::getJavaInstance>()},
    {java::MenuBar::isEqual, native([](jobject) { return true; })},
    {java::MenuBar::hashCode, native([] { return bar().hashCode(); })},

    {java::MenuBar::countMenus, mainNative([](int32_t* count) { return bar().countMenus(count); })},
    {java::MenuBar::getMenu,
     mainNative([](int32_t index, Menu** menu) { return bar().getMenu(index, menu) && share(menu); })},
    {java::MenuBar::getMenu1,
     mainNative([](const CXString& name, Menu** menu) { return bar().getMenu(name, menu) && share(menu); })},
    {java::MenuBar::getMenuByID,
     mainNative([](int32_t id, Menu** menu) { return bar().getMenuByID(id, menu) && share(menu); })},
    {java::MenuBar::findMenu,
     mainNative([](int32_t id, Menu** menu) { return !bar().getMenuAndSubMenuByID(id, menu) || share(menu); })},
    {java::MenuBar::findMenuItem, mainNative([](int32_t command, Item** item) {
       return !bar().getMenuItemByCommand(command, item) || share(item);
     })},

    {java::MenuBar::addMenu, mainNative([](int32_t index, Menu* menu) { return bar().addMenu(index, menu); })},
    {java::MenuBar::removeMenu, mainNative([](Menu* menu) { return bar().removeMenu(menu); })},
    {java::MenuBar::removeMenuAt, mainNative([](int32_t index) { return bar().removeMenuAt(index); })},
    {java::MenuBar::removeMenuByID, mainNative([](int32_t id) { return bar().removeMenuByID(id); })},
};

}  // namespace

CJNIClassRegistration java::MenuItem::registration = javaClass<java::MenuItem, kItemNatives>();
CJNIClassRegistration java::Menu::registration = javaClass<java::Menu, kMenuNatives>();
CJNIClassRegistration java::MenuBar::registration = javaClass<java::MenuBar, kBarNatives>();
