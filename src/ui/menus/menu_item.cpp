#include "ui/menus/menu_item.h"

#include "framework/graphics/numbered_resource.h"
#include "ui/menus/menu_bar.h"
#include "ui/menus/menu_loader.h"

CUI_MenuItem::CUI_MenuItem() = default;

CUI_MenuItem::~CUI_MenuItem() { finalize(); }

int32_t CUI_MenuItem::getNextMenuItemID() {
  constexpr int32_t kFirstRunTimeCommand = 3001;
  static std::atomic<int32_t> next = kFirstRunTimeCommand;
  return next++;
}

bool CUI_MenuItem::initialize(int32_t command, const CXString& name) {
  if (!valid_) return false;
  command_ = command;
  name_ = name;
  return true;
}

void CUI_MenuItem::finalize() {
  if (subMenu_ && subMenu_->parentItem_ == this) subMenu_->parentItem_ = nullptr;
  subMenu_ = nullptr;
  removeShortcut();
}

bool CUI_MenuItem::setName(const CXString& name) {
  if (!valid_) return false;
  name_ = name;
  showName();
  return true;
}

void CUI_MenuItem::showName() {
  gui::MenuItem* const shown = entry();
  if (!shown) return;
  CXString text = name_;
  if (text.indexOf(u'\t') == CXString::kNotFound) modifyMenuItem(modifiers_, key_, text);
  shown->text = text.release();
}

bool CUI_MenuItem::setActionCommand(const CXString& text) {
  if (valid_) actionCommand_ = text;
  return valid_;
}

// ---- Its place

bool CUI_MenuItem::getSubMenu(CUI_Menu** menu) const {
  if (!valid_ || !subMenu_) return false;
  *menu = subMenu_;
  return true;
}

bool CUI_MenuItem::getParentMenu(CUI_Menu** menu) const {
  if (!valid_ || !parent_) return false;
  *menu = parent_;
  return true;
}

bool CUI_MenuItem::isAttached() const { return valid_ && shown_ && parent_->isAttached(); }

void CUI_MenuItem::attachToMenu(CUI_Menu* menu) {
  parent_ = menu;
  shown_ = true;
  showEnabled(enabled_);
  showIcon();
  addShortcut();
}

void CUI_MenuItem::detach() {
  parent_ = nullptr;
  shown_ = false;
}

gui::MenuItem* CUI_MenuItem::entry() const {
  if (!isAttached()) return nullptr;
  // The framework may have added entries of its own, such as the list of windows, or taken some away.
  gui::Menu& handle = *parent_->menu_->GetMenuHandle();
  gui::MenuItem* atIndex = handle.at(parent_->indexOf(this));
  if (atIndex && atIndex->command == command_) return atIndex;
  return handle.at(parent_->menu_->GetItemFromCommand(command_) - 1);
}

// ---- Its state

bool CUI_MenuItem::setEnabled(bool enabled) {
  if (!valid_) return false;
  showEnabled(enabled);
  return !subMenu_ || subMenu_->setEnabled(enabled);
}

void CUI_MenuItem::showEnabled(bool enabled) {
  enabled_ = enabled;
  if (gui::MenuItem* shown = entry()) shown->enabled = enabled;
}

bool CUI_MenuItem::isUIEnabled() const {
  const gui::MenuItem* shown = entry();
  return shown && shown->enabled;
}

bool CUI_MenuItem::isUIChecked() {
  if (const gui::MenuItem* shown = entry()) checked_ = shown->checked;
  return valid_ && checked_;
}

// ---- Its picture

bool CUI_MenuItem::setImage(const gui::Image& image, bool besideText) {
  if (!valid_) return false;
  iconNumber_ = kNoIcon;
  if (gui::MenuItem* shown = command_ != 0 ? entry() : nullptr) {
    shown->icon = std::make_shared<const gui::Image>(image);
    if (!besideText) shown->text.clear();
  }
  return true;
}

bool CUI_MenuItem::setItemIcon(int32_t number, const osFileSpec* module) {
  if (!valid_) return false;
  iconNumber_ = number;
  iconModule_ = module ? *module : osFileSpec();
  showIcon();
  return true;
}

void CUI_MenuItem::showIcon() {
  gui::MenuItem* shown = iconNumber_ != kNoIcon && command_ != 0 ? entry() : nullptr;
  if (!shown) return;
  const gui::Image image = graphics::loadBitmap(iconNumber_, iconModule_.toUtf8());
  if (!image.isNull()) shown->icon = std::make_shared<const gui::Image>(image);
}

// ---- Its shortcut

bool CUI_MenuItem::setCmdModifier(uint16_t key, uint32_t modifiers) {
  if (!valid_ || !usingAcceleratorsWhileLoading()) return valid_;
  key_ = key;
  modifiers_ = modifiers;
  addShortcut();
  return true;
}

void CUI_MenuItem::addShortcut() {
  if (!isAttached() || !isShortcut(modifiers_, key_) || !usingAcceleratorsWhileLoading()) return;
  CUI_MenuBar::Instance()->addShortcut(command_, key_, modifiers_);
  showName();
  // A context menu comes and goes while the bar has the same command.
  hasShortcut_ = !parent_->GetIsContextMenu();
}

void CUI_MenuItem::removeShortcut() {
  if (std::exchange(hasShortcut_, false) && CUI_MenuBar::gInstance) CUI_MenuBar::gInstance->removeShortcut(command_);
}
