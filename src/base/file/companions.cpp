/*
 * Tells from names which files belong together, and renames whole families so that these ties
 * survive. `NewNames::add` picks a leader, tries one number after another for it, derives the
 * other names through `companionName`, and stops when those that follow the leader are free and no
 * XMP file would be tied to a stranger. `taken_` grows with every name given out and `added_` with
 * those from `add`, so the result depends on the order of calls.
 */
#include "base/file/companions.h"

#include <algorithm>
#include <climits>
#include <ranges>

#include "base/file/path.h"
#include "base/text/utf8.h"
#include "interfaces/assets/asset_families.h"
#include "platform/system/file_system.h"

namespace {

/// The extension has its dot.
template <class View>
std::pair<View, View> split(View name) {
  // Without a dot, npos is cut down to the size: "README" gets an empty extension. ".xmp" has an
  // empty stem, which callers must rule out before they use it as a prefix, as every name starts
  // with it.
  const size_t dot = std::min(name.rfind('.'), name.size());
  return {name.substr(0, dot), name.substr(dot)};
}

/// Editors leave the former state of a file beside it.
constexpr std::string_view kBackupEndings[] = {"_original", "~"};

std::string lowerCase(CXString name) {
  name.toLower();
  return nativePath(name);
}

// Accepts "_C" and "_k.EPS", but not "_C.tif".
bool isPlateEnding(std::u16string_view ending) {
  constexpr std::u16string_view kInks = u"CMYKcmyk";
  return ending.size() >= 2 && ending[0] == u'_' && kInks.find(ending[1]) != kInks.npos &&
         (ending.size() == 2 || CXString(ending.substr(2)).equals(u".eps", kCompareIgnoreCase));
}

/// "photo1.jpg" for 1. A name that is too long for a file loses its end.
CXString numbered(const CXString& name, int32_t number) {
  constexpr size_t kRoomForCompanion = 5;
  if (number == 0) return name;
  const auto [stem, extension] = split(name.view());
  const CXString ending = CXString(copyNumber(stem, number)) + CXString(extension);
  const CXString whole = CXString(stem) + ending;
  const size_t endingBytes = ending.toUtf8().size() + kRoomForCompanion;
  // Where NAME_MAX is 255, the ending "1.jpg" counts as 10 bytes with the reserve, so a stem that
  // is too long is cut to 245. An ending that fills the limit by itself is left alone, because the
  // subtraction below would wrap around.
  if (whole.toUtf8().size() + kRoomForCompanion <= NAME_MAX || endingBytes >= NAME_MAX) return whole;
  return CXString(text::utf8Prefix(CXString(stem).toUtf8(), NAME_MAX - endingBytes)) + ending;
}

/// The name that the others follow, whichever comes first: "a.raw.json" and "a.jpg.json" follow "a.jpg", but not the
/// other way round.
const CXString& leaderOf(std::span<const CXString> family) {
  const std::u16string_view front = family.front();
  // The shortest stem that the front name continues with a dot wins. With "a.raw.json" in front,
  // its own stem scores 5, "a.jpg" scores 1, and "a.jpg.json" gets the front's full length, 10. On
  // a tie a name without extension goes first, so "a" leads "a.json"; after that, the earlier one.
  return *std::ranges::min_element(family, {}, [front](const CXString& name) {
    const auto [stem, extension] = split(name.view());
    const bool mayLead = !stem.empty() && front.starts_with(stem) && front.substr(stem.size()).starts_with(u'.');
    return std::pair(mayLead ? stem.size() : front.size(), !extension.empty());
  });
}

}  // namespace

std::string copyNumber(std::u16string_view stem, int64_t number) {
  const std::string digits = std::to_string(number);
  const bool endsWithDigit = !stem.empty() && stem.back() >= u'0' && stem.back() <= u'9';
  return endsWithDigit ? " (" + digits + ")" : digits;
}

CXString companionName(const CXString& companion, const CXString& assetName, const CXString& newAssetName) {
  if (companion == assetName) return newAssetName;
  const auto [stem, extension] = split(assetName.view());
  const auto [newStem, newExtension] = split(newAssetName.view());
  const std::u16string_view name = companion.view();
  // The full name is tried before the stem. When "a.jpg" becomes "b.tif", "a.jpg.xmp" must become
  // "b.tif.xmp"; the stem alone would make it "b.jpg.xmp".
  for (const auto& [from, to] : {std::pair(assetName.view(), newAssetName.view()), std::pair(stem, newStem)}) {
    if (!from.empty() && name.starts_with(from) && name.substr(from.size()).starts_with(u'.')) {
      return CXString(to) + CXString(name.substr(from.size()));
    }
  }
  if (isPlateName(companion, assetName)) return CXString(newStem) + CXString(name.substr(stem.size()));
  // "a_01.jpg.xmp" holds a second development of "a.jpg", with which other files such as "a.tif" may be named.
  const auto [described, ending] = split(name);
  const auto [development, ownExtension] = split(described);
  if (stem.empty() || !development.starts_with(stem)) return companion;
  const std::u16string_view number = development.substr(stem.size());
  // If "a.jpg" becomes "b.tif", "a_01.jpg.xmp" turns into "b_01.tif.xmp". Beside "a.tif" it keeps
  // its own ".jpg". A name like "a_01.xmp" has no inner extension and stays as it is.
  const bool isSame = ownExtension == extension;
  if (number.size() < 2 || number[0] != u'_' || number.find_first_not_of(u"0123456789", 1) != number.npos ||
      !(isSame || !ownExtension.empty())) {
    return companion;
  }
  return CXString(newStem) + CXString(number) + CXString(isSame ? newExtension : ownExtension) + CXString(ending);
}

bool isPlateName(const CXString& name, const CXString& picture) {
  const std::u16string_view stem = split(picture.view()).first;
  return !stem.empty() && name.view().starts_with(stem) && isPlateEnding(name.view().substr(stem.size()));
}

bool isXmpName(std::string_view name) { return CXString(split(name).second).equals(u".xmp", kCompareIgnoreCase); }

bool describes(std::string_view xmpName, std::string_view name) {
  const std::string_view stem = split(xmpName).first;
  // "a.xmp" describes "a" and "a.cr2", but neither itself nor the backup "a.cr2~".
  return name == stem || (split(name).first == stem && !isXmpName(name) && !isBackup(name));
}

bool isBackup(std::string_view name) {
  return std::ranges::any_of(kBackupEndings, [&](std::string_view ending) { return name.ends_with(ending); });
}

bool isBackupOf(std::string_view path, std::string_view original) {
  return path.starts_with(original) && std::ranges::count(kBackupEndings, path.substr(original.size())) > 0;
}

// With the value "CR2", "a.cr2" is not left out but "a.jpg" is. A text without the property, or
// with no readable value, leaves out nothing.
bool leavesOut(std::string_view xmpText, std::string_view name) {
  constexpr std::string_view kProperty = ":SidecarForExtension";
  const size_t property = xmpText.find(kProperty);
  if (property == xmpText.npos) return false;
  // An attribute, or an element.
  const size_t start = xmpText.find_first_not_of("= \t\r\n\"'>", property + kProperty.size());
  const size_t end = xmpText.find_first_of(" \t\r\n\"'<", start);
  if (start == xmpText.npos || end == xmpText.npos || end == start) return false;
  const CXString extension = u"." + CXString(xmpText.substr(start, end - start));
  return !extension.equals(CXString(split(name).second), kCompareIgnoreCase);
}

std::string_view notedFile(std::string_view path, const std::function<bool(std::string_view)>& isThere) {
  const size_t ending = path.find('.', path.rfind('/') + 1);
  // Cuts one ending after another, longest rest first: "a.b.jpg.json" asks for "a.b.jpg", then
  // "a.b". The first dot of the file name is never cut at, so "a.jpg" doesn't ask for "a". The
  // result is a view into `path`.
  for (size_t end = path.rfind('.'); end != path.npos && end > ending; end = path.rfind('.', end - 1)) {
    if (isThere(path.substr(0, end))) return path.substr(0, end);
  }
  return {};
}

CXString familyName(const CXString& path) {
  const std::string own = nativePath(path);
  const std::string_view noted = notedFile(own, [](std::string_view other) {
    const std::string file(other);
    return platform::exists(file) && !platform::isFolder(file);
  });
  CXString name = noted.empty() ? path : CXString(noted);
  ofiStripFileNameExtension(&name);
  return name;
}

std::optional<std::vector<AssetFamily>> familiesOf(IAssetAccessCollection* assets) {
  const auto known = queryInterface<IAssetFamilies>(assets);
  std::vector<AssetFamily> families;
  int32_t count = 0;
  if (!assets || FAILED(assets->GetCount(&count))) return std::nullopt;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetAccess> asset;
    bool belongs = false;
    if (FAILED(assets->GetItem(index, asset.out())) || !asset) return std::nullopt;
    if (known) known->BelongsToPrevious(index, &belongs);
    // The first asset opens a family whatever the collection says, so `back` below always has one.
    // Without `IAssetFamilies` each asset stands alone.
    if (!belongs || families.empty()) families.emplace_back();
    families.back().push_back(std::move(asset));
  }
  return families;
}

NewNames::NewNames(const std::vector<std::string>& taken) {
  for (const std::string& name : taken) taken_.insert(lowerCase(osFileSpec(name)));
}

bool NewNames::isFree(const CXString& name) const { return !taken_.contains(lowerCase(name)); }

bool NewNames::meetsStranger(std::span<const CXString> names, bool areVaried) const {
  std::vector<std::string> own;
  for (const CXString& name : names) own.push_back(lowerCase(name));
  // XMP files alone, under their unchanged names, may join a picture that was there from the
  // start, but not one that `add` brought. Once a number is added, they must avoid both.
  const auto& strangers = !areVaried && std::ranges::all_of(own, isXmpName) ? added_ : taken_;
  return std::ranges::any_of(own, [&](const std::string& name) {
    const std::string stem(split(std::string_view(name)).first);
    // Thousands may have one name, where a number stands in place of an ending.
    if (!isXmpName(name)) {
      return strangers.contains(name + ".xmp") || (!isBackup(name) && strangers.contains(stem + ".xmp"));
    }
    if (strangers.contains(stem)) return true;
    const std::string start = stem + '.';
    // The set is sorted, so all names that begin with "a." lie side by side and the scan can end
    // at the first that doesn't.
    for (auto other = strangers.lower_bound(start); other != strangers.end() && other->starts_with(start); ++other) {
      if (describes(name, *other)) return true;
    }
    return false;
  });
}

CXString NewNames::take(const CXString& name) {
  // Remembered between calls: a third "a.jpg" starts at "a1.jpg" instead of trying "a.jpg" again.
  // The insertion below both tests a name and reserves it.
  int32_t& number = lastNumbers_[name];
  CXString free = numbered(name, number);
  while (!taken_.insert(lowerCase(free)).second) free = numbered(name, ++number);
  return free;
}

std::vector<CXString> NewNames::add(std::span<const CXString> family, const IsThere& isThere) {
  if (family.empty()) return {};
  const CXString& first = leaderOf(family);
  // `take` may add entries to the map while this reference is in use, which a `std::map` allows.
  int32_t& number = lastNumbers_[first];
  std::vector<CXString> names;
  // Names that don't follow the first one's are varied by themselves.
  std::vector<bool> areVaried;
  for (;; ++number) {
    const CXString newFirst = numbered(first, number);
    const CXString next = numbered(first, number + 1);
    names.clear();
    areVaried.clear();
    std::vector<CXString> together;
    for (const CXString& name : family) {
      names.push_back(companionName(name, first, newFirst));
      // A name that comes out the same for two successive numbers doesn't follow the leader. No
      // number could ever free it, so the loop must not wait for it; "cyan" beside "a.eps" is such
      // a name.
      areVaried.push_back(companionName(name, first, next) != names.back());
      if (areVaried.back()) together.push_back(names.back());
    }
    const auto mayHave = [&](size_t index) {
      return !areVaried[index] || isFree(names[index]) || (isThere && isThere(index, names[index]));
    };
    if (std::ranges::all_of(std::views::iota(size_t{0}, names.size()), mayHave) &&
        !meetsStranger(together, number > 0)) {
      break;
    }
  }
  for (size_t index = 0; index < names.size(); ++index) {
    CXString& name = names[index];
    // Also reached by a second file of the same name, as in "a.jpg", "a.jpg": the first insertion
    // succeeds, and the other file becomes "a1.jpg".
    if (!areVaried[index] || !taken_.insert(lowerCase(name)).second) name = take(name);
    added_.insert(lowerCase(name));
  }
  return names;
}
