/*
 * Answers each SystemColor from one table row: with the fixed standard colour while no application
 * runs, and otherwise with the row's role in Qt's current palette. Grey text and the shadow on
 * dark themes take a path of their own.
 */
#include "platform/gui/system_colors.h"

#include <QGuiApplication>
#include <QPalette>
#include <algorithm>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/style.h"

namespace gui {
namespace {

struct Role {
  SystemColor color;
  QPalette::ColorRole role;
  Color standard;
};

// Each SystemColor needs a row here, since systemColor uses the result of its search unchecked.
// kGrayText shares its role with kWindowText and differs by the palette group.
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
  const QColor face = palette.color(QPalette::Window);
  const QColor text = palette.color(QPalette::WindowText);
  // A theme counts as dark when its button face is darker than its text.
  if (color == SystemColor::kButtonShadow && face.lightness() < text.lightness()) {
    // Black has no lighter shade, so that takes something of the text.
    constexpr int kLighterPercent = 170;
    constexpr float kShareOfText = 0.3F;
    // A face of 40, 40, 40 becomes 68, 68, 68.
    if (hasShades(face)) return fromQt(face.lighter(kLighterPercent));
    // Goes three tenths of the way to the text: from black towards white that is 0.3, about 77 of
    // 255.
    const auto mix = [](float from, float to) { return from + (to - from) * kShareOfText; };
    return fromQt(QColor::fromRgbF(mix(face.redF(), text.redF()), mix(face.greenF(), text.greenF()),
                                   mix(face.blueF(), text.blueF())));
  }
  return fromQt(palette.color(group, role.role));
}

}  // namespace gui
