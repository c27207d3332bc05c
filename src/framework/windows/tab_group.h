// The order in which Tab moves the target through the commanders of a window. The window owns the group; the group owns
// no member, and skips one that has been destroyed. Main thread only.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

class ZT_Event;
class ZT_M_Commander;
class ZT_Window;

class ZT_TabGroup {
 public:
  /// Becomes the window's tab group.
  explicit ZT_TabGroup(ZT_Window* window);
  ZT_TabGroup(const ZT_TabGroup&) = delete;
  ZT_TabGroup& operator=(const ZT_TabGroup&) = delete;
  virtual ~ZT_TabGroup();

  void SetWindow(ZT_Window* window) { window_ = window; }
  bool WasUndone() const { return false; }

  void AddSubcommander(ZT_M_Commander* commander) { members_.push_back(commander); }
  /// Both do nothing unless `existing` is a member; nothing can be inserted behind the last member.
  void InsertSubcommander(ZT_M_Commander* commander, const ZT_M_Commander* existing);
  void InsertSubcommanderBehind(ZT_M_Commander* commander, const ZT_M_Commander* existing);
  void RemoveSubcommander(ZT_M_Commander* commander);
  /// Takes the place of the whole order. The target stays, which removing it would end.
  void SetSubcommanders(std::vector<ZT_M_Commander*> commanders) { members_ = std::move(commanders); }

  /// Takes Tab and Return, which go backwards with Shift.
  virtual bool OnTabKey(uint16_t key, const ZT_Event& event);
  void SwitchToFirstTarget();
  /// The new target gets OnTabKey with key 0.
  void SwitchToNextTarget() { SwitchBy(1); }
  void SwitchToPreviousTarget() { SwitchBy(-1); }

 private:
  static constexpr int32_t kNoPosition = -1;

  void SwitchBy(int32_t direction);
  /// The first position from `start` on, wrapping around, whose member can become the target.
  int32_t FindStop(int32_t start, int32_t direction) const;
  ZT_M_Commander* TargetAt(int32_t position) const;

  ZT_Window* window_;
  int32_t position_ = 0;
  std::vector<ZT_M_Commander*> members_;
};
