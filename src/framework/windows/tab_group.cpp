#include "framework/windows/tab_group.h"

#include <algorithm>
#include <span>

#include "framework/events/event.h"
#include "framework/windows/window.h"

namespace {

bool standsFor(ZT_M_Commander* member, ZT_M_Commander& target) {
  if (!ZT_M_Commander::IsValidTarget(member)) return false;
  if (member == &target || member == target.GetSuperCommander()) return true;
  return member->GetTabStopGroup() && member->GetTabStopGroup() == target.GetTabStopGroup();
}

/// Past all the neighbours that stand for the target, as the buttons of one radio group do; 0 when none does.
int32_t positionBeyond(std::span<ZT_M_Commander* const> members, ZT_M_Commander& target, int32_t direction) {
  const auto match = std::ranges::find_if(members, [&](auto* member) { return standsFor(member, target); });
  if (match == members.end()) return 0;
  const auto sharesGroup = [&](int32_t position) {
    return position >= 0 && position < std::ssize(members) && target.GetTabStopGroup() &&
           standsFor(members[position], target);
  };
  auto position = static_cast<int32_t>(match - members.begin()) + direction;
  while (sharesGroup(position)) position += direction;
  return position;
}

}  // namespace

ZT_TabGroup::ZT_TabGroup(ZT_Window* window) : window_(window) {
  if (window_) window_->tabGroup_ = this;
}

ZT_TabGroup::~ZT_TabGroup() {
  if (window_ && window_->tabGroup_ == this) window_->tabGroup_ = nullptr;
}

void ZT_TabGroup::InsertSubcommander(ZT_M_Commander* commander, const ZT_M_Commander* existing) {
  const auto found = std::ranges::find(members_, existing);
  if (found != members_.end()) members_.insert(found, commander);
}

void ZT_TabGroup::InsertSubcommanderBehind(ZT_M_Commander* commander, const ZT_M_Commander* existing) {
  const auto found = std::ranges::find(members_, existing);
  if (members_.end() - found > 1) members_.insert(found + 1, commander);
}

void ZT_TabGroup::RemoveSubcommander(ZT_M_Commander* commander) {
  const auto found = std::ranges::find(members_, commander);
  if (found == members_.end()) return;
  members_.erase(found);
  if (commander == ZT_M_Commander::GetCurrentTarget()) ZT_M_Commander::StopBeingTarget(commander);
}

bool ZT_TabGroup::OnTabKey(uint16_t key, const ZT_Event& event) {
  if (key != gui::kKeyTab && key != gui::kKeyReturn) return false;
  SwitchBy(event.IsShiftKeyDown() ? -1 : 1);
  return true;
}

void ZT_TabGroup::SwitchToFirstTarget() {
  if (members_.empty()) return;
  position_ = FindStop(0, 1);
  if (position_ != kNoPosition) ZT_M_Commander::SwitchTarget(TargetAt(position_++));
}

void ZT_TabGroup::SwitchBy(int32_t direction) {
  try {
    if (ZT_M_Commander* current = ZT_M_Commander::GetSafeCurrentTarget()) {
      position_ = FindStop(positionBeyond(members_, *current, direction), direction);
    }
    ZT_M_Commander* target = TargetAt(position_);
    if (!target) return;
    ZT_M_Commander::SwitchTarget(target);
    // Leaving a field may end an edit that removes the next one.
    if (ZT_M_Commander::IsValidTarget(target)) target->OnTabKey(0, ZT_Event());
  } catch (...) {
    // A member that fails while taking the target leaves the keys where they are.
  }
}

int32_t ZT_TabGroup::FindStop(int32_t start, int32_t direction) const {
  const auto count = static_cast<int32_t>(members_.size());
  for (int32_t step = 0; step < count; ++step) {
    const int32_t position = (start + step * direction + count) % count;
    ZT_M_Commander* target = TargetAt(position);
    if (target && target->CanBecomeTarget()) return position;
  }
  return kNoPosition;
}

ZT_M_Commander* ZT_TabGroup::TargetAt(int32_t position) const {
  if (position < 0 || position >= std::ssize(members_)) return nullptr;
  ZT_M_Commander* member = members_[position];
  return ZT_M_Commander::IsValidTarget(member) ? member->GetTabStopTarget() : nullptr;
}
