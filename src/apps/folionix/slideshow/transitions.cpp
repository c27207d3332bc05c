#include "apps/folionix/slideshow/transitions.h"

#include <cmath>

#include "platform/gui/port.h"

namespace slideshow {
namespace {

using gui::Image;
using gui::Port;

int32_t share(int32_t length, double progress) { return static_cast<int32_t>(std::lround(length * progress)); }

void place(Port& port, const Image& picture, gui::Point corner = {}, double opacity = 1) {
  port.drawImage(picture, picture.bounds(), gui::Rect::at(corner, picture.size()), gui::CopyMode::kCopy, opacity);
}

void reveal(Port& port, const Image& picture, const gui::Rect& area) { port.drawImage(picture, area, area); }

gui::Rect middleOf(gui::Size size, double progress) {
  const gui::Size part{share(size.width, progress), share(size.height, progress)};
  return gui::Rect::at({(size.width - part.width) / 2, (size.height - part.height) / 2}, part);
}

void crossFade(Port& port, const Image& from, const Image& to, double progress) {
  place(port, from);
  place(port, to, {}, progress);
}

void fadeThroughBlack(Port& port, const Image& from, const Image& to, double progress) {
  port.fill(to.bounds(), {gui::kBlack});
  place(port, progress < 0.5 ? from : to, {}, std::abs(2 * progress - 1));
}

void wipe(Port& port, const Image& from, const Image& to, double progress) {
  place(port, from);
  reveal(port, to, {0, 0, share(to.size().width, progress), to.size().height});
}

void push(Port& port, const Image& from, const Image& to, double progress) {
  const int32_t moved = share(to.size().width, progress);
  place(port, from, {-moved, 0});
  place(port, to, {to.size().width - moved, 0});
}

void cover(Port& port, const Image& from, const Image& to, double progress) {
  place(port, from);
  place(port, to, {0, share(to.size().height, 1 - progress)});
}

void iris(Port& port, const Image& from, const Image& to, double progress) {
  place(port, from);
  reveal(port, to, middleOf(to.size(), progress));
}

void zoom(Port& port, const Image& from, const Image& to, double progress) {
  place(port, from);
  port.drawImage(to, to.bounds(), middleOf(to.size(), progress));
}

constexpr Effect kEffects[] = {
    {"dslv"_fcc, crossFade}, {"blck"_fcc, fadeThroughBlack},
    {"smpt"_fcc, wipe},      {"push"_fcc, push},
    {"slid"_fcc, cover},     {"smp2"_fcc, iris},
    {"zoom"_fcc, zoom},
};

}  // namespace

std::span<const Effect> effects() { return kEffects; }

const Effect& effectFor(FourCC code) {
  const Effect* found = std::ranges::find(kEffects, code, &Effect::code);
  return found == std::end(kEffects) ? kEffects[0] : *found;
}

}  // namespace slideshow
