/*
 * Keeps what a tool bar's item is and shows, apart from the pane that draws it. A button can be
 * set up before it has a pane: its tip waits in the button and is passed on when the parent is
 * set. The pane's side owns the button and takes itself off the tool bar's list when it is
 * deleted.
 */
#include "ui/toolbar/toolbar_button.h"

#include <algorithm>

#include "ui/toolbar/toolbar.h"

namespace {

constexpr int32_t kSeparatorWidth = 8;
constexpr int32_t kEditWidth = 72;

template <class Pictures, class Picture>
bool pictureOf(const Pictures& pictures, tPictureStyle style, Picture** picture) {
  *picture = (pictures[style] ? pictures[style] : pictures[kPicture_Normal]).get();
  return *picture != nullptr;
}

}  // namespace

bool CUI_ToolbarButton::initialize(uint32_t style, int32_t itemCommand, int32_t itemID) {
  style_ = style;
  command = itemCommand;
  id = itemID;
  // Reads the style set above. The edit bit wins over the separator bit.
  width = isEdit() ? kEditWidth : isSeparator() ? kSeparatorWidth : kButtonWidth;
  return true;
}

void CUI_ToolbarButton::finalize() {
  icons_ = {};
  images_ = {};
}

void CUI_ToolbarButton::setPicture(tPictureStyle style, CUI_Image* image) {
  // An image already held for another style shares that owner; a second, separate owner would
  // delete it twice. Null ends up as an empty entry either way.
  const auto shared = std::ranges::find_if(images_, [image](const auto& held) { return held.get() == image; });
  images_[style] = shared != images_.end() ? *shared : std::shared_ptr<CUI_Image>(image);
}

bool CUI_ToolbarButton::getPicture(tPictureStyle style, ZT_Icon** icon) const { return pictureOf(icons_, style, icon); }

bool CUI_ToolbarButton::getPicture(tPictureStyle style, CUI_Image** image) const {
  return pictureOf(images_, style, image);
}

void CUI_ToolbarButton::setTooltip(const CXString& text) {
  tooltip_ = text;
  if (parent_) parent_->getPane().SetHelpString(text);
}

CXString CUI_ToolbarButton::getTooltip() const {
  return parent_ && !isSeparator() ? parent_->getPane().GetHelpString() : tooltip_;
}

void CUI_ToolbarButton::setParent(CUI_AbstractToolbarButton* parent) {
  parent_ = parent;
  if (!tooltip_.isEmpty()) setTooltip(tooltip_);
}

CUI_AbstractToolbarButton::~CUI_AbstractToolbarButton() { std::erase(toolbar_->items_, this); }

ZT_Point CUI_AbstractToolbarButton::getTop() { return getPane().GetLocation(); }

ZT_Size CUI_AbstractToolbarButton::getSize() { return getPane().GetSize(); }

bool CUI_AbstractToolbarButton::changeState(CUI_ToolbarButton::State bit, bool on) {
  if (button_->hasState(bit) == on) return false;
  // The bit is known to differ here, so flipping it sets the wanted value: checking an enabled
  // button turns 4 into 6.
  button_->setState(button_->getState() ^ bit);
  return true;
}
