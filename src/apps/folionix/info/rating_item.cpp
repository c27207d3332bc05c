// The row of a rating: stars that are set with a click, the arrow keys or a digit. The texts of the field's entries are
// numbers of stars.
#include <algorithm>

#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/info/value_list_item.h"
#include "apps/folionix/records/rating.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/events/event.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/port.h"

namespace info {
namespace {

// Also the height of the printed row, so a star has a square of this size there.
constexpr int32_t kStarWidth = 20;
constexpr int32_t kFadedPercent = 50;

// Holds and edits the number of stars in memory only. RatingItem sets the maximum and the stored
// stars, and reads the result back when it compares or writes.
class CInfoItemRating final : public ZT_View, public ZT_M_Commander {
 public:
  /// Nothing stands for items with different ratings.
  using Stars = std::optional<int32_t>;

  CInfoItemRating(CInfoItem& owner, const ZT_S_PaneInfo& place)
      : ZT_View(&owner, place), ZT_M_Commander(&owner), owner_(owner) {
    gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kText);
  }

  Stars GetStars() const { return stars_; }
  // Takes the number as it is, without limiting it to the maximum; keys and clicks clamp or check
  // theirs before they call this. The accessible name is rebuilt here, so every change of the
  // stars has to come through this method to be spoken.
  void SetStars(Stars stars) {
    stars_ = stars;
    const CXString spoken = stars ? CXString::fromNumber(*stars) : moduleString(Text::kMixed);
    gui::setAccessibleName(*GetPlatformWindow(), owner_.GetField().displayName + u": " + spoken);
    DoRefresh();
  }
  void SetMaximum(int32_t maximum) { maximum_ = maximum; }

  // The row refuses the keyboard while isClicking() holds, so a click can set stars without taking
  // the keyboard from another field.
  bool CanBecomeTarget() override { return IsVisible() && !owner_.IsReadOnly() && !isClicking(); }

  // Digits set the stars directly and arrows move by one from the current number. With a maximum
  // of 5, '3' sets three stars, while '7' (7) and 'a' (49) are out of range and go on to the
  // commander chain, as does everything typed with Ctrl.
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override {
    const int32_t digit = event.IsCharacter() ? key - u'0' : -1;
    // The two comparisons subtract to 1 for right, -1 for left and 0 for other keys.
    const int32_t step = event.IsCharacter() ? 0 : (key == gui::kKeyRight) - (key == gui::kKeyLeft);
    if (event.IsCtrlKeyDown() || (step == 0 && (digit < 0 || digit > maximum_))) {
      return ZT_M_Commander::OnKeyDown(key, event);
    }
    // Mixed stars count as 0 here: the right arrow turns them into one star, the left arrow into
    // none.
    SetStars(step == 0 ? digit : std::clamp(stars_.value_or(0) + step, 0, maximum_));
    return true;
  }

  // Serves both the screen and PrintValue, so it draws only inside the given area and leaves the
  // port's state as it found it.
  void DrawRatingRow(gui::Port& port, gui::Rect area) const {
    const gui::Color filled =
        owner_.IsReadOnly() ? theme::mixed(rating::kStarColor, theme::face(), kFadedPercent) : rating::kStarColor;
    const CXString mixed = moduleString(Text::kMixed);
    const gui::PortStateGuard state(port);
    // Five stars take 5 * 20 + 10 = 110, the last 10 being the gap before the word for mixed
    // ratings.
    const int32_t besideStars = maximum_ * kStarWidth + kStarWidth / 2;
    // In a narrow pane the word takes the place of the stars.
    const bool hasRoom = besideStars + port.state().font.width(mixed.view()) <= area.width();
    // For mixed ratings that have room, the stars are all drawn empty and the word follows them.
    if (stars_ || hasRoom) {
      rating::drawStars(port, area, stars_.value_or(0), maximum_,
                        {.width = kStarWidth, .filled = filled, .empty = theme::line()});
    }
    if (stars_) return;
    port.state().textBackground = gui::TextBackground::kTransparent;
    port.state().textColor = theme::text(false);
    if (hasRoom) area.left += besideStars;
    port.drawText(area, mixed.view(), {.singleLine = true, .centerVertically = true});
  }

 private:
  void SetTargetSelf() override { ShowFocus(true); }
  void StopBeingTargetSelf() override { ShowFocus(false); }
  void ShowFocus(bool focused) {
    SetFocus(focused);
    if (focused) GetPlatformWindow()->setFocus();
    DoRefresh();
  }

  void OnDrawSelf(ZT_Region&) override {
    gui::Port& port = *GetCanvas()->GetPlatformPort();
    if (HasFocus()) port.frame(gui::Region(gui::Rect{0, 0, Width(), Height()}), {theme::focusFrame()}, 1);
    // The stars start half a star width from the left, which leaves room for the dot.
    // HandleClickSelf reckons with the same offset, so the two must change together.
    DrawRatingRow(port, {kStarWidth / 2, 0, Width(), Height()});
    // The dot shows where to click for no stars.
    if (!owner_.IsReadOnly()) port.fill(gui::Rect::at({2, Height() / 2 - 1}, {3, 3}), {theme::text(false)});
  }

  void HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) override {
    // Further away than half a star, people only mean to leave a text.
    if (owner_.IsReadOnly() || point.h() >= (maximum_ + 1) * kStarWidth) return;
    // Adding half a star makes up for the offset at which the stars are drawn: 9 gives 0, 10 to 29
    // give 1, and 30 gives 2. With five stars, 110 to 119 would give 6 and is clamped to 5; from
    // 120 on the click has been ignored above.
    SetStars(std::clamp((point.h() + kStarWidth / 2) / kStarWidth, 0, maximum_));
  }

  // The second of two quick clicks sets stars like the first, so fast clicking on different stars
  // loses nothing.
  void OnDoubleClick(ZT_Event& event, ZT_Point& point, int16_t keyState) override {
    HandleClickSelf(event, point, keyState);
  }

  CInfoItem& owner_;
  Stars stars_ = 0;
  int32_t maximum_ = 0;
};

// Translates between the stars of the view and the entries of each catalog's value list. The view
// holds the edited number, storedStars_ the one last read.
class RatingItem final : public ValueListItem {
 public:
  RatingItem(CInfoContents& contents, const tViewFieldInfo& field)
      : ValueListItem(contents, field), rating_(new CInfoItemRating(*this, FirstPlace(OneLineEditorHeight()))) {
    SetEditor(rating_, OneLineEditorHeight());
  }

  // Two empty optionals are equal, so mixed ratings count as unchanged until a number is set.
  // Setting 0 on them is a change, too.
  bool IsModified() const override { return rating_->GetStars() != storedStars_; }
  // Mixed ratings are empty in this sense as well.
  bool IsEmpty() const override { return rating_->GetStars().value_or(0) == 0; }
  bool ClearsAll() const override { return IsEmpty(); }

  void RevertDisplay() override {
    const auto index = StoredIndex();
    storedStars_ = stored_.differs ? std::nullopt : std::optional(index ? rating::starsOf(Entries(), *index) : 0);
    // The maximum goes first because SetStars refreshes the view, and drawing uses the maximum.
    rating_->SetMaximum(GetRatingMaximum());
    rating_->SetStars(storedStars_);
  }

 private:
  /// The most stars that every catalog has.
  int32_t GetRatingMaximum() const {
    // Catalogs with up to 5 and up to 3 stars give 3. A catalog with an empty list is passed over
    // rather than lowering the result to 0; only if no list has entries is the maximum 0.
    std::optional<int32_t> maximum;
    for (const auto& catalog : Items().catalogs()) {
      const auto& list = EntriesOf(*catalog);
      if (!list.empty()) maximum = std::min(maximum.value_or(rating::kMostStars), rating::mostStarsOf(list));
    }
    return maximum.value_or(0);
  }

  /// Where the list has no entry for the stars, the rating moves on in the direction in which it was changed.
  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    const int32_t stars = rating_->GetStars().value_or(0);
    // No stars are stored as no value at all, not as an entry for zero.
    if (stars == 0) return item.write(uid, std::nullopt);
    const auto& list = EntriesOf(item.catalog());
    const auto index = rating::entryFor(list, stars);
    if (!index) return reportError(InfoError::kValueNotInList, field_.displayName);
    // Suppose the entries stand for 1, 3 and 5 stars, 4 are wanted and entryFor gives the entry
    // for 5. Coming down from 5 stored stars, the entry before it is written, which is 3; coming
    // up from 3, it stays at 5. Mixed ratings count as 0 stored stars and so never round down.
    const bool roundsDown = rating::starsOf(list, *index) > stars && stars <= storedStars_.value_or(0) && *index > 0;
    return item.write(uid, StringListValue{list[roundsDown ? *index - 1 : *index].id});
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    const auto ids = IDsOf(entry);
    // A template entry without ids clears the stars, while an id that the list does not have
    // leaves them as they are. Only the first id counts.
    if (ids.empty()) return rating_->SetStars(0);
    if (const auto index = IndexOf(ids.front())) rating_->SetStars(rating::starsOf(Entries(), *index));
  }

  void ShowAccess() override { rating_->DoRefresh(); }

  CXString PrintText() const override {
    // IsEmpty is true for mixed ratings too, so the optional is read only when it holds a number.
    const auto index = IsEmpty() ? std::nullopt : rating::entryFor(Entries(), *rating_->GetStars());
    return index ? Entries()[*index].text : CXString();
  }

  int32_t PrintValueHeight(int32_t) const override { return kStarWidth; }
  void PrintValue(gui::Port& port, const gui::Rect& area) const override {
    rating_->DrawRatingRow(port, {area.left, area.top, area.right, area.top + kStarWidth});
  }

  CInfoItemRating* const rating_;
  // What RevertDisplay last found: the measure for IsModified, and for the direction of rounding
  // in Write.
  CInfoItemRating::Stars storedStars_ = 0;
};

}  // namespace

CInfoItem* makeRatingItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new RatingItem(contents, field);
}

}  // namespace info
