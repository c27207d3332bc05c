/*
 * Carries out what Java asks of the program's main tool bar and of single buttons. A button peer
 * either owns a button that is on no tool bar yet, or keeps just a serial number and searches the
 * tool bar for it again at each call, so it holds no pointer that a removal could leave dangling.
 * Adding a button moves it from the first state to the second. Methods return false on failure,
 * and results go out through pointers.
 */
#include "apps/folionix/java/toolbar_peers.h"

#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/shell/application.h"
#include "base/error/error.h"
#include "base/pixels/thumbnail.h"
#include "base/values/value_objects.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/values/components_factory.h"
#include "services/pack/orvid_package.h"
#include "ui/toolbar/toolbar.h"
#include "ui/toolbar/toolbar_edit_text.h"

namespace {

// Show() is called again after the buttons have changed, but a hidden tool bar stays hidden.
void showAgain(CUI_Toolbar& toolbar) {
  if (toolbar.IsVisible()) toolbar.Show();
}

// Each request makes a new peer that remembers the serial. Two peers for the same button are
// therefore different objects, and equals() compares their serials.
bool handOutButton(CUI_AbstractToolbarButton* item, CToolbarButton** button) {
  return SUCCEEDED(makeObject<CToolbarButton>(*item->getButton()).handOut(button));
}

// Java passes a plain number, so this check has to come before the cast to tPictureStyle.
// kPictureStyles itself is already out of range.
bool isStyle(int32_t style) { return (style >= 0 && style < int32_t{CUI_ToolbarButton::kPictureStyles}); }

// White stands in when there is no application or no tool bar, so pictures can still be converted
// then.
gui::Color backgroundOfToolbar() {
  const CApplication* application = CApplication::Instance();
  const CUI_Toolbar* toolbar = application ? application->GetToolbar() : nullptr;
  return toolbar ? toolbar->GetBackgroundColor() : ZT_RGBColor(gui::kWhite);
}

/// A PNG is read as it is, since a pixmap would lose its transparency. Another picture blends into the tool bar where
/// it has the colour of its corner.
bool readImage(const COrvidPackage& pack, CUI_Image* image) {
  int32_t compression = 0;
  if (!pack.getInt32(thumbnail::kCompression, &compression)) return fail(Error::kBadArgument);
  if (compression == thumbnail::kPng) {
    const auto picture = pack.view();
    const ByteSpan data = picture[thumbnail::kData].data();
    return image->initialize(data.data(), static_cast<uint32_t>(data.size()));
  }
  CInterfacePtr<IPack> thumbnail;
  CInterfacePtr<IPixmap> pixmap;
  const ZT_Ref<CUI_Picture> picture = new CUI_Picture;
  // The steps run from left to right and end at the first failure. The image may then be
  // unfinished, and the caller must drop it rather than give it to a button.
  return pack.getData(thumbnail.out()) &&
         SUCCEEDED(componentsFactory()->newPixmapFromThumbnail(thumbnail, pixmap.out())) &&
         picture->initialize(pixmap) && picture->setBackgroundColor(backgroundOfToolbar()) &&
         image->initialize(picture.get());
}

}  // namespace

// ---- The tool bar

CUI_Toolbar* CPictaraToolbar::find() {
  const CApplication* application = CApplication::Instance();
  CUI_Toolbar* toolbar = application ? application->GetToolbar() : nullptr;
  if (!toolbar) reportError(JavaHostError::kNotThere);
  return toolbar;
}

// Without a tool bar, count keeps its former value and only the return value tells of the failure.
bool CPictaraToolbar::countButtons(int32_t* count) const {
  const CUI_Toolbar* toolbar = find();
  if (toolbar) *count = toolbar->countButtons();
  return toolbar != nullptr;
}

// The two failures differ: find() has already reported a missing tool bar, while a bad index is
// reported here.
bool CPictaraToolbar::getButton(int32_t index, CToolbarButton** button) const {
  const CUI_Toolbar* toolbar = find();
  CUI_AbstractToolbarButton* item = nullptr;
  if (!toolbar) return false;
  if (!toolbar->getButton(index, &item)) return fail(JavaHostError::kNoSuchIndex);
  return handOutButton(item, button);
}

bool CPictaraToolbar::getButtonByID(int32_t command, CToolbarButton** button) const {
  const CUI_Toolbar* toolbar = find();
  CUI_AbstractToolbarButton* item = nullptr;
  if (!toolbar) return false;
  if (!toolbar->getButtonByID(command, &item)) return fail(JavaHostError::kNotThere);
  return handOutButton(item, button);
}

// Only a button whose peer still owns it can be added. Once it is on the tool bar made_ is empty,
// so adding the same peer a second time is a bad argument.
bool CPictaraToolbar::addButton(int32_t index, CToolbarButton* button) {
  CUI_Toolbar* toolbar = find();
  if (!toolbar) return false;
  if (!button->made_) return fail(Error::kBadArgument);
  if (!toolbar->addButton(index, button->made_.get())) return fail(JavaHostError::kNoSuchIndex);
  // Ownership is given up only after the tool bar has accepted the button. With a bad index the
  // peer keeps it, and Java can try again with another index. From here on, find() goes by the
  // serial.
  static_cast<void>(button->made_.release());
  showAgain(*toolbar);
  return true;
}

bool CPictaraToolbar::removeButtonAt(int32_t index) {
  CUI_Toolbar* toolbar = find();
  if (!toolbar) return false;
  if (!toolbar->removeButtonAt(index)) return fail(JavaHostError::kNoSuchIndex);
  showAgain(*toolbar);
  return true;
}

bool CPictaraToolbar::addSeparator(int32_t index) {
  auto separator = std::make_unique<CUI_ToolbarButton>();
  separator->initialize(CUI_ToolbarButton::kSeparator, CUI_ToolbarButton::kNone, CUI_ToolbarButton::kNone);
  // The temporary peer lives until addButton() has returned. If that fails, the peer deletes the
  // separator with itself; if it succeeds, made_ has been released and nothing is deleted.
  return addButton(index, makeObject<CToolbarButton>(std::move(separator)).get());
}

// ---- A button

CUI_ToolbarButton* CToolbarButton::find() const {
  if (made_) return made_.get();
  const CUI_Toolbar* toolbar = CPictaraToolbar::find();
  CUI_AbstractToolbarButton* item = nullptr;
  // Goes by serial because an index shifts when other buttons are added or removed. The loop ends
  // when getButton() finds nothing at the index, and it is skipped without a tool bar; both lead
  // to the error below.
  for (int32_t index = 0; toolbar && toolbar->getButton(index, &item); ++index) {
    if (item->getButton()->getSerial() == serial_) return item->getButton();
  }
  reportError(JavaHostError::kNotThere);
  return nullptr;
}

// Turns the picture into a pixmap, that into a thumbnail pack, and that into a package for Java.
// The package is handed out last, so a failure on the way gives Java nothing.
bool CToolbarButton::getPixmapPack(int32_t style, COrvidPackage** pixmap) const {
  const CUI_ToolbarButton* button = find();
  CUI_Image* image = nullptr;
  CInterfacePtr<IPixmap> pixels;
  CInterfacePtr<IPack> thumbnail;
  if (!button) return false;
  if (!isStyle(style) || !button->getPicture(static_cast<tPictureStyle>(style), &image)) {
    return fail(JavaHostError::kNotThere);
  }
  const CUI_Picture* picture = image->getUI_Picture();
  const auto package = makeObject<COrvidPackage>();
  // An image without a CUI_Picture needs a background colour to become a pixmap, so it gets that
  // of the tool bar.
  return (picture ? picture->getIPixmap(pixels.out()) : image->getIPixmap(pixels.out(), backgroundOfToolbar())) &&
         SUCCEEDED(pixels.as<IPixmapOperations>()->getThumbnailPack(thumbnail.out())) &&
         package->initializeFromPack(thumbnail) && SUCCEEDED(package.handOut(pixmap));
}

// The new image is read completely before the button is touched, which is why a failed read leaves
// the old picture in place.
bool CToolbarButton::setPixmapPack(int32_t style, const COrvidPackage* pixmap) {
  CUI_ToolbarButton* button = find();
  auto image = std::make_unique<CUI_Image>();
  if (!button) return false;
  if (!isStyle(style)) return fail(Error::kBadArgument);
  if (!readImage(*pixmap, image.get())) return false;
  const auto pictureStyle = static_cast<tPictureStyle>(style);
  // A button with a parent is changed through it, and one without a parent directly. Either way
  // release() gives up the image, so this method no longer frees it.
  if (CUI_AbstractToolbarButton* item = button->getParent()) return item->setPicture(pictureStyle, image.release());
  button->setPicture(pictureStyle, image.release());
  return true;
}

bool CToolbarButton::setEnabled(bool enabled) {
  CUI_ToolbarButton* button = find();
  if (!button) return false;
  if (CJavaEventManager* events = CJavaEventManager::Instance()) {
    // The event manager knows buttons by command, not by serial.
    events->SetToolbarCommandEnabled(button->command, enabled);
  }
  if (CUI_AbstractToolbarButton* item = button->getParent()) {
    enabled ? item->enableButton() : item->disableButton();
  } else {
    // Changes the enabled bit alone. The bit is first cleared and then set again if wanted, so the
    // other state bits survive both ways.
    const uint32_t others = button->getState() & ~CUI_ToolbarButton::kEnabled;
    button->setState(enabled ? others | CUI_ToolbarButton::kEnabled : others);
  }
  return true;
}

// True means that the button exists, not that there is a tooltip: when isButton() is false, text
// stays as the caller left it.
bool CToolbarButton::getTooltip(CXString* text) const {
  const CUI_ToolbarButton* button = find();
  if (button && button->isButton()) *text = button->getTooltip();
  return button != nullptr;
}

bool CToolbarButton::setTooltip(const CXString& text) {
  CUI_ToolbarButton* button = find();
  if (button && button->isButton()) button->setTooltip(text);
  return button != nullptr;
}

bool CToolbarButton::getText(std::optional<CXString>* text) const {
  const CUI_ToolbarButton* button = find();
  // The cast gives null for a missing parent as well as for one of another type. Both count as
  // success with text left untouched.
  const auto* field = button ? dynamic_cast<CUI_ToolbarEditText*>(button->getParent()) : nullptr;
  if (field) *text = field->GetTextAsString_Unicode();
  return button != nullptr;
}
