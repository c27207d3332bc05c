/*
 * Keeps in the preferences what the shell needs at its next start: recent files, open windows,
 * layouts, disks and the place of the frame. Packs are read through load, which silences errors,
 * and the readers put empty or usual values in place of what is missing, so a first start needs no
 * separate path. Lists of documents are written by listOf and read by documentsOf, which must
 * agree on the keys and on the short form of the home folder.
 */
#include "apps/folionix/shell/remembered.h"

#include <algorithm>

#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "framework/windows/window.h"
#include "platform/gui/screen.h"
#include "platform/system/folders.h"
#include "ui/views/layout_keys.h"

namespace shell {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr char kAskForHandlingSet[] = "AskForHandlingSet";
constexpr char kRecentFiles[] = "RecentFiles";
constexpr char kOpenWindows[] = "OpenWindows";
constexpr char kFramePlacement[] = "MainWindowPlacement";
constexpr char kLayoutPrefix[] = "CollectionWindow";
constexpr char kDiskPrefix[] = "CatalogDisk:";
constexpr FourCC kPathKey = "Path"_fcc;
constexpr FourCC kReferenceKey = "CRef"_fcc;
// One entry for each command of the range, whose last number is included.
constexpr size_t kMostRecentFiles = kCmd_RecentLast - kCmd_RecentFirst + 1;
constexpr ZT_Size kFirstFrameSize{1180, 760};
constexpr ZT_Size kSmallestFrame{480, 320};
constexpr int32_t kFrameMargin = 40;

// The result can be null, as when nothing has been saved yet.
CInterfacePtr<IPack> load(std::string_view preference) {
  const ErrorSilencer silence;
  CInterfacePtr<IPack> pack;
  CPrefs().getPrefPack(preference, pack.out());
  return pack;
}

// What lies in the user's home folder is found again when that has another name, as on a new computer.

CXString withoutHome(const CXString& path) {
  const CXString home = platform::homeFolder();
  // With the home folder /home/me, /home/me/a becomes ~/a. The slash is compared too, so
  // /home/mex/a stays as it is.
  return path.startsWith(home + '/') ? CXString("~") + path.substring(home.length()) : path;
}

CXString withHome(const CXString& path) {
  return path.startsWith("~/") ? CXString(platform::homeFolder()) + path.substring(1) : path;
}

std::vector<CInterfacePtr<IPack>> itemsOf(IPack* list) {
  const ErrorSilencer silence;
  if (!list) return {};
  return packs::listPacks(list).value_or(std::vector<CInterfacePtr<IPack>>());
}

Documents documentsOf(IPack* list) {
  const ErrorSilencer silence;
  Documents documents;
  for (const auto& item : itemsOf(list)) {
    const auto path = packs::find<CXString>(item, kPathKey);
    // An item without a path is dropped and the others are kept. One without a reference gets
    // empty bytes.
    if (path) documents.emplace_back(withHome(*path), packs::find<Bytes>(item, kReferenceKey).value_or(Bytes()));
  }
  return documents;
}

CInterfacePtr<IPack> listOf(const Documents& documents) {
  const auto list = newListPack();
  for (const Document& document : documents) {
    const auto item = packs::record(kPathKey, withoutHome(document.path));
    if (document.isServed()) packs::put(item, kReferenceKey, document.reference);
    list->listAppendPack(item);
  }
  return list;
}

std::string layoutPreference(const Paths& catalogs) {
  std::string name = kLayoutPrefix;
  // The paths count in their order, so the same catalogs in another order have a layout of their
  // own.
  for (const CXString& path : catalogs) name += ':' + path.toUtf8();
  return name;
}

}  // namespace

Documents recentFiles() {
  Documents files = documentsOf(load(kRecentFiles));
  if (files.size() > kMostRecentFiles) files.erase(files.begin() + kMostRecentFiles, files.end());
  return files;
}

void addRecentFile(const Document& file) {
  Documents files = recentFiles();
  // Removed first, so that a file already in the list moves to the front instead of standing there
  // twice.
  std::erase(files, file);
  files.insert(files.begin(), file);
  // The stored list may be one longer than the limit; recentFiles cuts it when reading.
  CPrefs().setPrefPack(kRecentFiles, listOf(files));
}

void removeRecentFile(const Document& file) {
  Documents files = recentFiles();
  if (std::erase(files, file) > 0) CPrefs().setPrefPack(kRecentFiles, listOf(files));
}

std::vector<Documents> lastOpenWindows() {
  std::vector<Documents> windows;
  for (const auto& window : itemsOf(load(kOpenWindows))) windows.push_back(documentsOf(window));
  return windows;
}

void rememberOpenWindows(const std::vector<Documents>& windows) {
  const auto list = newListPack();
  // A list of lists, one for each window, which lastOpenWindows takes apart in the same way.
  for (const Documents& catalogs : windows) list->listAppendPack(listOf(catalogs));
  CPrefs().setPrefPack(kOpenWindows, list);
}

void AwaitedWindows::noteOpened(const Document& document) {
  const auto holdsIt = [&](const Documents& window) { return std::ranges::count(window, document) > 0; };
  // A document that belongs to none of the awaited windows ends the waiting for all of them.
  if (std::ranges::none_of(windows_, holdsIt)) windows_.clear();
  noteBack({document});
}

std::vector<Documents> AwaitedWindows::with(std::vector<Documents> openWindows) const {
  std::vector<Documents> all = windows_;
  for (Documents& window : openWindows) {
    const auto isOf = [&](const Documents& whole) {
      return std::ranges::all_of(window, [&](const Document& shown) { return std::ranges::count(whole, shown) > 0; });
    };
    // One that came back without some of its catalogs is to have them again.
    if (const auto whole = std::ranges::find_if(all, isOf); whole != all.end()) {
      // Moves the awaited window to the end and keeps it whole. With {A, B} and {C} awaited and
      // {A} open, the result is {C}, {A, B}, so the open windows come last, in their own order.
      std::rotate(whole, whole + 1, all.end());
    } else {
      all.push_back(std::move(window));
    }
  }
  return all;
}

CInterfacePtr<IPack> rememberedLayout(const Paths& catalogs) { return load(layoutPreference(catalogs)); }

void rememberLayout(const Paths& catalogs, IPack* layout) { CPrefs().setPrefPack(layoutPreference(catalogs), layout); }

CXString rememberedDisk(const CXString& catalog) { return CPrefs().getPrefString(kDiskPrefix + catalog.toUtf8()); }

void rememberDisk(const CXString& catalog, const CXString& disk) {
  CPrefs().setPrefString(kDiskPrefix + catalog.toUtf8(), disk);
}

ZT_Rect rememberedFrameRect() {
  using namespace layout;
  const ErrorSilencer silence;
  const auto saved = load(kFramePlacement);
  const auto number = [&](FourCC key, int32_t usual) {
    // Held to 16 bits, so that odd saved numbers can't overflow the sums below.
    return std::clamp<int32_t>(packs::find<int32_t>(saved, key).value_or(usual), INT16_MIN, INT16_MAX);
  };
  // Unlike std::clamp, this allows a least value above the most, and the least then wins: on a
  // screen 400 wide the frame still gets 480.
  const auto within = [](int32_t value, int32_t least, int32_t most) { return std::max(least, std::min(value, most)); };

  const gui::Rect main = gui::workArea();
  const gui::Size size{number(kWidth, std::min<int32_t>(kFirstFrameSize.Width(), main.width() - kFrameMargin)),
                       number(kHeight, std::min<int32_t>(kFirstFrameSize.Height(), main.height() - 2 * kFrameMargin))};
  // Without a saved place the frame is centred across, with a third of the spare height above it.
  // A work area of 1920 by 1040 at 0, 0 gives a size of 1180 by 760 and a corner at 370, 93.
  const gui::Point corner{number(kLeft, main.left + (main.width() - size.width) / 2),
                          number(kTop, main.top + (main.height() - size.height) / 3)};

  // The screens may have changed since.
  const gui::Rect room = gui::workAreaAround(gui::Rect::at(corner, size));
  const int32_t bars = 2 * gui::titleBarHeight();  // The title and the menus, which are no taller.
  const int32_t width = within(size.width, kSmallestFrame.Width(), room.width());
  // The height doesn't include the bars, so they are taken off the room here and again for the
  // top.
  const int32_t height = within(size.height, kSmallestFrame.Height(), room.height() - bars);
  // The corner depends on the final size, so it is fitted after width and height.
  const int32_t left = within(corner.x, room.left, room.right - width);
  const int32_t top = within(corner.y, room.top, room.bottom - bars - height);
  return ZT_Rect(left, top, left + width, top + height);
}

bool wasFrameMaximized() {
  const ErrorSilencer silence;
  // A missing state compares unequal to kMaximized and gives false.
  return packs::find<gui::WindowState>(load(kFramePlacement), layout::kState) == gui::WindowState::kMaximized;
}

void rememberFramePlacement(const ZT_Window& frame) {
  using namespace layout;
  auto saved = load(kFramePlacement);
  // A window that fills the screen keeps the place to which it would return.
  if (!saved || frame.GetWindowState() == gui::WindowState::kNormal) {
    const gui::Rect bounds = frame.GetShell()->frame();
    const ZT_Size size = frame.GetSize();
    saved = packs::record(kLeft, bounds.left, kTop, bounds.top, kWidth, size.Width(), kHeight, size.Height());
  }
  if (saved && packs::put(saved, kState, frame.GetWindowState())) CPrefs().setPrefPack(kFramePlacement, saved);
}

bool asksForHandlingSet() { return CPrefs().getPrefBool(kAskForHandlingSet, false); }

void rememberAskingForHandlingSet(bool ask) { CPrefs().setPrefBool(kAskForHandlingSet, ask); }

}  // namespace shell
