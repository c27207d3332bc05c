// The current target, and the way of commands and keys up the chain.
#include "framework/commander/commander.h"

#include <memory>
#include <unordered_set>
#include <vector>

#include "framework/app/application.h"
#include "framework/commander/focus_text_item.h"
#include "framework/undo/command.h"
#include "framework/windows/window.h"

namespace {

// Plain pointers, so that commanders may outlive the static objects of this file.
std::unordered_set<const ZT_M_Commander*>* gLiveCommanders = nullptr;

// The vector is allocated once and never freed, so that a commander destroyed late, during static
// destruction, can still erase itself from it.
std::vector<ZT_M_Commander*>& targetStack() {
  static auto* const stack = new std::vector<ZT_M_Commander*>;
  return *stack;
}

// Compares the address only and does not touch the object. Without a set, before the first
// commander or after ClearTargetList, nothing counts as destroyed, whereas IsValidTarget then
// answers false.
bool isKnownToBeDestroyed(const ZT_M_Commander* commander) {
  return gLiveCommanders && !gLiveCommanders->contains(commander);
}

/// Null for a window itself.
ZT_Window* windowAround(ZT_M_Commander* commander) {
  auto* const pane = dynamic_cast<ZT_Pane*>(commander);
  ZT_Window* const window = pane ? pane->GetContainingWindow() : nullptr;
  return window == pane ? nullptr : window;
}

// The field's attachments come first. When they stop the command, the answer is still
// kCommandNotHandled, so the caller goes on with its own handling.
int16_t offerToFocusTextItem(int32_t command) {
  if (!gFocusTextItem || !gFocusTextItem->DoEventAttachments(kEvent_MenuCommand, command)) return kCommandNotHandled;
  return gFocusTextItem->DoMenuCommandExternal(command);
}

}  // namespace

ZT_M_Commander* ZT_M_Commander::gCurrentTarget = nullptr;
ZT_M_Commander* ZT_M_Commander::gTopCommander = nullptr;
ZT_M_Commander* ZT_M_Commander::gDefaultCommander = nullptr;
ZT_M_FocusTextItem* gFocusTextItem = nullptr;

ZT_M_FocusTextItem::~ZT_M_FocusTextItem() {
  if (gFocusTextItem == this) gFocusTextItem = nullptr;
}

ZT_M_Commander::ZT_M_Commander() : ZT_M_Commander(gDefaultCommander) {}

ZT_M_Commander::ZT_M_Commander(ZT_M_Commander* superCommander) : superCommander_(superCommander) {
  if (!gLiveCommanders) gLiveCommanders = new std::unordered_set<const ZT_M_Commander*>;
  gLiveCommanders->insert(this);
}

ZT_M_Commander::~ZT_M_Commander() {
  // Every trace goes first, so that the next target cannot hand the keys back to this one.
  if (gLiveCommanders) gLiveCommanders->erase(this);
  ZT_Window::ForgetLatentTarget(this);
  std::erase(targetStack(), this);
  if (gTopCommander == this) gTopCommander = nullptr;
  if (gDefaultCommander == this) gDefaultCommander = nullptr;
  if (gCurrentTarget != this) return;
  // Clearing the pointer first keeps SwitchTarget from calling CanStopBeingTarget or
  // StopBeingTarget on this half-destroyed object. The super-commander is tried before the top
  // commander, and the latter only if there is still no target.
  gCurrentTarget = nullptr;
  if (targetStatus_ == kTargetStatus_Current) SwitchTarget(GetSafeSuperCommander());
  if (!gCurrentTarget) SwitchTarget(gTopCommander);
}

// ---- The target

void ZT_M_Commander::SwitchTarget(ZT_M_Commander* target) {
  if (!target || target == gCurrentTarget) return;
  if (gCurrentTarget && !gCurrentTarget->CanStopBeingTarget()) return;
  // This must precede CanBecomeTarget, the first call on the new target, because the pointer may
  // dangle.
  if (isKnownToBeDestroyed(target)) {
    gCurrentTarget = nullptr;
    return;
  }
  if (!target->CanBecomeTarget()) return;
  if (gCurrentTarget) StopBeingTarget(gCurrentTarget);
  // Giving up the target may end an edit that removes the new one.
  if (isKnownToBeDestroyed(target)) return;
  SetTarget(target);
  // SetTargetSelf may have changed the target, so it is looked at again before the menus are
  // updated for it.
  if (gCurrentTarget) UpdateMenus();
}

void ZT_M_Commander::StopBeingTarget(ZT_M_Commander* target) {
  target->StopBeingTargetSelf();
  // StopBeingTargetSelf may destroy the commander, so its status is written only if it is still
  // alive.
  if (!isKnownToBeDestroyed(target)) target->targetStatus_ = kTargetStatus_NotTarget;
}

void ZT_M_Commander::SetTarget(ZT_M_Commander* target) {
  // Set before SetTargetSelf runs, so that a nested SwitchTarget from there starts from this
  // commander and can replace it.
  gCurrentTarget = target;
  target->SetTargetSelf();
  // It may have passed the target on, as a window does.
  if (gCurrentTarget != target) return;
  target->targetStatus_ = kTargetStatus_Current;
  // The window remembers its last target here; PopCurrentTarget reads it back.
  if (ZT_Window* const window = windowAround(target)) window->SetLatentTarget(target);
}

// Looks up the address without using the object, so null and dangling pointers are allowed and
// answer false.
bool ZT_M_Commander::IsValidTarget(const ZT_M_Commander* commander) {
  return gLiveCommanders && gLiveCommanders->contains(commander);
}

ZT_M_Commander* ZT_M_Commander::GetSafeCurrentTarget() {
  // Null is not in the set either, so a missing target comes out as null on both ways.
  return isKnownToBeDestroyed(gCurrentTarget) ? nullptr : gCurrentTarget;
}

ZT_M_Commander* ZT_M_Commander::GetSafeSuperCommander() const {
  return IsValidTarget(superCommander_) ? superCommander_ : nullptr;
}

// Null is not pushed, and the destructor erases a dying commander from the stack. PopCurrentTarget
// relies on both when it calls its entry without a check.
void ZT_M_Commander::PushCurrentTarget() {
  if (gCurrentTarget) targetStack().push_back(gCurrentTarget);
}

void ZT_M_Commander::PopCurrentTarget() {
  if (targetStack().empty()) return SwitchTarget(gTopCommander);
  ZT_M_Commander* target = targetStack().back();
  targetStack().pop_back();
  // Behind a dialog that only shows some progress, the user may have clicked into another field of the window.
  const ZT_Window* const window = windowAround(target);
  if (window && window->GetLatentTarget()) target = window->GetLatentTarget();
  // What had the keyboard may be hidden or disabled by now.
  while (!target->CanBecomeTarget() && target->GetSafeSuperCommander()) target = target->GetSafeSuperCommander();
  SwitchTarget(target);
}

// The pointer becomes null as well, since destructors that run later test it before they erase
// themselves.
void ZT_M_Commander::ClearTargetList() { delete std::exchange(gLiveCommanders, nullptr); }

bool ZT_M_Commander::CanBecomeTarget() { return true; }

bool ZT_M_Commander::CanStopBeingTarget() { return true; }

bool ZT_M_Commander::AllowSubcommanderRemoval(ZT_M_Commander*) { return true; }

// ---- Commands

int16_t ZT_M_Commander::SendMenuCommand(int32_t command) {
  if (!gCurrentTarget) return kCommandNotHandled;
  if (const int16_t result = offerToFocusTextItem(command); result != kCommandNotHandled) return result;
  // The target is tested again because the focused field, though it did not handle the command,
  // may have changed it in the meantime.
  if (!gCurrentTarget || !gCurrentTarget->DoEventAttachments(kEvent_MenuCommand, command)) return kCommandNotHandled;
  return gCurrentTarget->DoMenuCommand(command);
}

// The fallback for overrides: one that does not know a command calls this to pass it up. The chain
// ends at a commander without a living super-commander, which answers kCommandNotHandled.
int16_t ZT_M_Commander::DoMenuCommand(int32_t command) {
  if (const int16_t result = offerToFocusTextItem(command); result != kCommandNotHandled) return result;
  if (!DoEventAttachments(kEvent_MenuCommand, command)) return kCommandTakenByAttachment;
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  if (!superCommander) return kCommandNotHandled;
  const int16_t result = superCommander->DoMenuCommand(command);
  // Runs on the way back down, at each level whose super-commander handled the command or had it
  // taken by an attachment. The menus then show what the command changed.
  if (result != kCommandNotHandled && ZT_Application::Instance()) UpdateMenus();
  return result;
}

int16_t ZT_M_Commander::DoMenuSelection(int16_t menuNumber, int16_t item) {
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  return superCommander ? superCommander->DoMenuSelection(menuNumber, item) : kCommandNotHandled;
}

void ZT_M_Commander::PostCommand(ZT_Command* command) {
  // Attachments see the command first, even a null one. When they answer false they have taken it,
  // and it must be neither run nor deleted here.
  if (!DoEventAttachments(kEvent_PostCommand, reinterpret_cast<intptr_t>(command)) || !command) return;
  try {
    command->Execute();
  } catch (...) {
    delete command;
  }
}

// ---- Keys

bool ZT_M_Commander::DoKeyDown(uint16_t key, const ZT_Event& event) { return OnKeyDown(key, event); }

// Passes the key to OnKeyDown of the super-commander, not to DoKeyDown, so an override of
// DoKeyDown sees only keys sent to its own commander. The end of the chain answers false.
bool ZT_M_Commander::OnKeyDown(uint16_t key, const ZT_Event& event) {
  ZT_M_Commander* superCommander = GetSafeSuperCommander();
  return superCommander && superCommander->OnKeyDown(key, event);
}

bool ZT_M_Commander::OnTabKey(uint16_t, const ZT_Event&) { return false; }

bool ZT_M_Commander::DoKeyUp(uint16_t, const ZT_Event&) { return false; }
