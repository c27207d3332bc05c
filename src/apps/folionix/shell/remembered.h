// What the program remembers from one start to the next, in the user's preferences. What cannot be read counts as
// absent, and nothing is reported.
#pragma once

#include <vector>

#include "apps/folionix/shell/document.h"
#include "framework/geometry/rect.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class ZT_Window;

namespace shell {

using Paths = std::vector<CXString>;

/// Catalogs and collections, the latest first.
Documents recentFiles();
void addRecentFile(const Document& file);
void removeRecentFile(const Document& file);

/// The catalogs of each window that was open at the last quit, the front window last.
std::vector<Documents> lastOpenWindows();
void rememberOpenWindows(const std::vector<Documents>& windows);

/// Those of the last quit that have not come back, as their disk or server was away. They are tried again at each
/// start, until the user opens something else.
class AwaitedWindows {
 public:
  void expect(std::vector<Documents> windows) { windows_ = std::move(windows); }
  /// A window shows all of these.
  void noteBack(const Documents& documents) { std::erase(windows_, documents); }
  void noteOpened(const Document& document);
  /// What is to be remembered while these are open.
  std::vector<Documents> with(std::vector<Documents> openWindows) const;

 private:
  std::vector<Documents> windows_;
};

/// Of the window that shows these catalogs.
CInterfacePtr<IPack> rememberedLayout(const Paths& catalogs);
void rememberLayout(const Paths& catalogs, IPack* layout);

/// What tells the removable disk on which the catalog was last opened from all others. Empty for one elsewhere.
CXString rememberedDisk(const CXString& catalog);
void rememberDisk(const CXString& catalog, const CXString& disk);

/// Whether the user wants to choose the asset handling set each time that files are cataloged.
bool asksForHandlingSet();
void rememberAskingForHandlingSet(bool ask);

/// The corner of the main window's frame, with the size of its content. It lies on the screens as they are now.
ZT_Rect rememberedFrameRect();
bool wasFrameMaximized();
void rememberFramePlacement(const ZT_Window& frame);

}  // namespace shell
