// The tool bar of the program for Java.
#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/java/event_manager.h"
#include "base/java/native.h"
#include "java/peers.h"
#include "services/pack/orvid_package.h"

namespace {

using Toolbar = CPictaraToolbar;
using Button = CToolbarButton;

// As with the window list, equality ignores the objects and the hash comes from a constant, so the
// two stay consistent. Everything that reads or changes buttons goes through mainNative.
constexpr JavaMethod kToolbarNatives[] = {
    {java::Toolbar::finalizeNative, finalizeNative},
    {java::Toolbar::getParent, native<JPictaraApplication::getJavaInstance>()},
    {java::Toolbar::isEqual, native([](Toolbar&, Toolbar*) { return true; })},
    {java::Toolbar::hashCode, native([](Toolbar&) { return identityHash(0); })},
    {java::Toolbar::countButtons, mainNative<&Toolbar::countButtons>()},
    {java::Toolbar::getButton, mainNative<&Toolbar::getButton>()},
    {java::Toolbar::getButtonByID, mainNative<&Toolbar::getButtonByID>()},
    {java::Toolbar::addButton, mainNative<&Toolbar::addButton>()},
    {java::Toolbar::removeButtonAt, mainNative<&Toolbar::removeButtonAt>()},
    {java::Toolbar::addSeparator, mainNative<&Toolbar::addSeparator>()},
};

// Bound with plain native because it switches to the main thread itself, and only for building the
// button. The reference is declared outside the lambda so that the new peer outlives that step.
// The Java object gets its peer last; if the pixmap is refused, none is set.
bool makeButton(jni::This& object, const COrvidPackage* pixmap) {
  PeerRef<Button> made;
  return callNativeInMainThread([&] {
           auto button = std::make_unique<CUI_ToolbarButton>();
           // Each button made here takes a new number from the menu item IDs as its command. That
           // number is what the event manager is given later on.
           button->initialize(CUI_ToolbarButton::kPushButton, CUI_MenuItem::getNextMenuItemID(),
                              CUI_ToolbarButton::kNone);
           // The button moves into its peer, which owns it from here on; detach then passes the
           // peer's reference to made without a second count.
           made = PeerRef<Button>(makeObject<Button>(std::move(button)).detach());
           return made.get()->setPixmapPack(kPicture_Normal, pixmap);
         }) &&
         object.setPeer(made.get());
}

/// For what needs no more than the button itself.
template <class Result, class Read>
bool readButton(const Button& peer, const Read& read, Result* result) {
  // The peer looks its button up on each call and gets null once there is none. The result is then
  // left untouched and false is returned. The pointer must not be kept beyond the call.
  const CUI_ToolbarButton* button = peer.find();
  if (button) *result = read(*button);
  return button != nullptr;
}

// The action command is the button's label, the same field that getActionCommand reads, so a text
// set here is what Java gets back.
bool setActionCommand(Button& peer, const CXString& text) {
  CUI_ToolbarButton* button = peer.find();
  if (button) button->label = text;
  return button != nullptr;
}

bool runDefaultCommand(Button& peer) {
  const CUI_ToolbarButton* button = peer.find();
  CJavaEventManager* events = CJavaEventManager::Instance();
  // The return value tells only whether the button exists. Without an event manager nothing runs,
  // yet the call still succeeds.
  if (button && events) events->RunDefaultCommand(button->command);
  return button != nullptr;
}

bool useCustomActionHandler(Button& peer, bool use) {
  const CUI_ToolbarButton* button = peer.find();
  CJavaEventManager* events = CJavaEventManager::Instance();
  // The setting is made for the command number, not for the button, so it concerns whatever else
  // carries the same command.
  if (button && events) events->SetToolbarCommandHandledByJava(button->command, use);
  return button != nullptr;
}

// The getters share readButton and differ only in the lambda that picks the value; the type of the
// out pointer decides what is stored. getParent ignores the button and asks the application for
// the tool bar, so it also answers for a button that is gone.
constexpr JavaMethod kButtonNatives[] = {
    {java::ToolbarButton::initNative, native<makeButton>()},
    {java::ToolbarButton::finalizeNative, finalizeNative},
    {java::ToolbarButton::getParent, native([](Button&, jobject* toolbar) {
       return findObjectInMainThread<Toolbar>(&CPictaraApplication::getToolbar, toolbar);
     })},
    {java::ToolbarButton::isEqual, native<&Button::equals>()},
    {java::ToolbarButton::hashCode, native<&Button::hashCode>()},
    {java::ToolbarButton::getCommand, mainNative([](Button& peer, int32_t* command) {
       return readButton(
           peer, [](const CUI_ToolbarButton& button) { return button.command; }, command);
     })},
    {java::ToolbarButton::isSeparator, mainNative([](Button& peer, bool* result) {
       return readButton(
           peer, [](const CUI_ToolbarButton& button) { return button.isSeparator(); }, result);
     })},
    {java::ToolbarButton::isText, mainNative([](Button& peer, bool* result) {
       return readButton(
           peer, [](const CUI_ToolbarButton& button) { return button.isEdit(); }, result);
     })},
    {java::ToolbarButton::isEnabled, mainNative([](Button& peer, bool* result) {
       return readButton(
           peer, [](const CUI_ToolbarButton& button) { return button.hasState(CUI_ToolbarButton::kEnabled); }, result);
     })},
    {java::ToolbarButton::setEnabled, mainNative<&Button::setEnabled>()},
    {java::ToolbarButton::getActionCommand, mainNative([](Button& peer, CXString* text) {
       return readButton(
           peer, [](const CUI_ToolbarButton& button) { return button.label; }, text);
     })},
    {java::ToolbarButton::setActionCommand, mainNative<setActionCommand>()},
    {java::ToolbarButton::getPixmapPack, mainNative<&Button::getPixmapPack>()},
    {java::ToolbarButton::setPixmapPack, mainNative<&Button::setPixmapPack>()},
    {java::ToolbarButton::getTooltip, mainNative<&Button::getTooltip>()},
    {java::ToolbarButton::setTooltip, mainNative<&Button::setTooltip>()},
    {java::ToolbarButton::getText, mainNative<&Button::getText>()},
    {java::ToolbarButton::defaultActionHandler, mainNative<runDefaultCommand>()},
    {java::ToolbarButton::useCustomActionHandler, mainNative<useCustomActionHandler>()},
};

}  // namespace

// Each registration ties a Java class to its table. A native method added to the Java side needs
// its entry in the matching table above.
CJNIClassRegistration java::Toolbar::registration = javaClass<java::Toolbar, kToolbarNatives>();
CJNIClassRegistration java::ToolbarButton::registration = javaClass<java::ToolbarButton, kButtonNatives>();
