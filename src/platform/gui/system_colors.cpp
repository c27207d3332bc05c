#include "platform/gui/system_colors.h"

#include <QGuiApplication>
#include <QPalette>
#include <algorithm>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

struct Role {
  SystemColor color;
  QPalette::ColorRole role;
  Color standard;
};

constexpr Role kRoles[] = {
    {SystemColor::kWindow, QPalette::Base, kWhite},
    {SystemColor::kWindowText, QPalette::Text, kBlack},
    {SystemColor::kButtonFace, QPalette::Window, {239, 239, 239}},
    {SystemColor::kButtonText, QPalette::WindowText, kBlack},
    {SystemColor::kButtonShadow, QPalette::Mid, {184, 184, 184}},
    {SystemColor::kButtonHighlight, QPalette::Light, kWhite},
    {SystemColor::kButtonLight, QPalette::Midlight, {202, 202, 202}},
    {SystemColor::kHighlight, QPalette::Highlight, {48, 140, 198}},
    {SystemColor::kHighlightText, QPalette::HighlightedText, kWhite},
    {SystemColor::kGrayText, QPalette::Text, {190, 190, 190}},
    {SystemColor::kToolTip, QPalette::ToolTipBase, {255, 255, 220}},
    {SystemColor::kToolTipText, QPalette::ToolTipText, kBlack},
    {SystemColor::kWorkspace, QPalette::Dark, {159, 159, 159}},
};

}  // namespace

Color systemColor(SystemColor color) {
  const Role& role = *std::ranges::find(kRoles, color, &Role::color);
  if (!isApplicationStarted()) return role.standard;
  const QPalette::ColorGroup group = color == SystemColor::kGrayText ? QPalette::Disabled : QPalette::Active;
  const QPalette palette = QGuiApplication::palette();
  // The shadows of dark themes are too dark to be seen on a list.
  const bool isDark = palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness();
  constexpr int kLighterPercent = 170;
  if (isDark && color == SystemColor::kButtonShadow) {
    return fromQt(palette.color(QPalette::Window).lighter(kLighterPercent));
  }
  return fromQt(palette.color(group, role.role));
}

}  // namespace gui
