// The row of a rating: stars that are set with a click. The texts of the field's entries are numbers of stars.
#include <algorithm>
#include <cstdlib>

#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/info/value_list_item.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/canvas.h"
#include "platform/gui/port.h"
#include "ui/images/theme.h"

namespace info {
namespace {

constexpr int32_t kStarWidth = 20;
constexpr int32_t kMostStars = 50;
constexpr gui::Color kStarColor{0xF5, 0xA6, 0x0A};
constexpr int32_t kFadedPercent = 50;

/// An entry that is no number counts as its position.
int32_t starsOf(const std::vector<tValueListEntry>& entries, size_t index) {
  const long number = std::strtol(entries[index].text.toUtf8().c_str(), nullptr, 10);
  return static_cast<int32_t>(std::min<long>(number > 0 ? number : static_cast<long>(index) + 1, kMostStars));
}

class CInfoItemRating final : public ZT_View {
 public:
  /// Nothing stands for items with different ratings.
  using Stars = std::optional<int32_t>;

  CInfoItemRating(CInfoItem& owner, const ZT_S_PaneInfo& place) : ZT_View(&owner, place), owner_(owner) {}

  Stars GetStars() const { return stars_; }
  void SetStars(Stars stars) {
    stars_ = stars;
    DoRefresh();
  }
  void SetMaximum(int32_t maximum) { maximum_ = maximum; }

  void DrawRatingRow(gui::Port& port, gui::Rect area) const {
    const gui::PortStateGuard state(port);
    const gui::Color filled = owner_.IsReadOnly() ? theme::mixed(kStarColor, theme::face(), kFadedPercent) : kStarColor;
    port.state().textBackground = gui::TextBackground::kTransparent;
    port.state().font = gui::Font({.pixelSize = kStarWidth - 1});
    for (int32_t star = 0; star < maximum_; ++star, area.left += kStarWidth) {
      port.state().textColor = star < stars_.value_or(0) ? filled : theme::line();
      port.drawText({area.left, area.top, area.left + kStarWidth, area.bottom}, u"\u2605",
                    {.alignment = gui::Alignment::kCenter, .singleLine = true, .centerVertically = true});
    }
    if (stars_) return;
    port.state().font = {};
    port.state().textColor = theme::text(false);
    area.left += kStarWidth / 2;
    port.drawText(area, moduleString(Text::kMixed).view(), {.singleLine = true, .centerVertically = true});
  }

 private:
  void OnDrawSelf(ZT_Region&) override {
    gui::Port& port = *GetCanvas()->GetPlatformPort();
    DrawRatingRow(port, {kStarWidth / 2, 0, Width(), Height()});
    // The dot shows where to click for no stars.
    if (!owner_.IsReadOnly()) port.fill(gui::Rect::at({2, Height() / 2 - 1}, {3, 3}), {theme::text(false)});
  }

  void HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) override {
    if (!owner_.IsReadOnly()) SetStars(std::clamp((point.h() + kStarWidth / 2) / kStarWidth, 0, maximum_));
  }

  void OnDoubleClick(ZT_Event& event, ZT_Point& point, int16_t keyState) override {
    HandleClickSelf(event, point, keyState);
  }

  CInfoItem& owner_;
  Stars stars_ = 0;
  int32_t maximum_ = 0;
};

class RatingItem final : public ValueListItem {
 public:
  RatingItem(CInfoContents& contents, const tViewFieldInfo& field)
      : ValueListItem(contents, field), rating_(new CInfoItemRating(*this, FirstPlace(OneLineEditorHeight()))) {
    SetEditor(rating_, OneLineEditorHeight());
  }

  bool IsModified() const override { return rating_->GetStars() != storedStars_; }
  bool IsEmpty() const override { return rating_->GetStars().value_or(0) == 0; }

  void RevertDisplay() override {
    const auto index = StoredIndex();
    storedStars_ = stored_.differs ? std::nullopt : std::optional(index ? starsOf(Entries(), *index) : 0);
    rating_->SetMaximum(GetRatingMaximum());
    rating_->SetStars(storedStars_);
  }

 private:
  /// The most stars that every catalog has.
  int32_t GetRatingMaximum() const {
    std::optional<int32_t> maximum;
    for (const auto& catalog : Items().catalogs()) {
      const auto& list = EntriesOf(*catalog);
      if (!list.empty()) maximum = std::min(maximum.value_or(kMostStars), starsOf(list, list.size() - 1));
    }
    return maximum.value_or(0);
  }

  /// Where the list has no entry for the stars, the rating moves on in the direction in which it was changed.
  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest&) override {
    const int32_t stars = rating_->GetStars().value_or(0);
    if (stars == 0) return item.write(uid, std::nullopt);
    const auto& list = EntriesOf(item.catalog());
    for (size_t index = 0; index < list.size(); ++index) {
      if (starsOf(list, index) < stars) continue;
      const bool roundsDown = starsOf(list, index) > stars && stars <= storedStars_.value_or(0) && index > 0;
      return item.write(uid, StringListValue{list[roundsDown ? index - 1 : index].id});
    }
    return reportError(InfoError::kValueNotInList, field_.displayName);
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    const auto ids = IDsOf(entry);
    if (ids.empty()) return rating_->SetStars(0);
    if (const auto index = IndexOf(ids.front())) rating_->SetStars(starsOf(Entries(), *index));
  }

  void ShowAccess() override { rating_->DoRefresh(); }

  int32_t PrintValueHeight(int32_t) const override { return kStarWidth; }
  void PrintValue(gui::Port& port, const gui::Rect& area) const override {
    rating_->DrawRatingRow(port, {area.left, area.top, area.right, area.top + kStarWidth});
  }

  CInfoItemRating* const rating_;
  CInfoItemRating::Stars storedStars_ = 0;
};

}  // namespace

CInfoItem* makeRatingItem(CInfoContents& contents, const tViewFieldInfo& field) {
  return new RatingItem(contents, field);
}

}  // namespace info
