// Files that belong together, such as a picture and its XMP file. Other programs know them by their names alone, so
// they are named together wherever they go.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_processor.h"
#include "platform/com/interface_ptr.h"

/// What a copy gets behind its name, up to the extension, where that is taken: "photo1", but "12 (1)", as "121" would
/// be taken for another scan of the series.
std::string copyNumber(std::u16string_view stem, int64_t number);

/// What a file that belongs to an asset is called once the asset has a new name. Other names stay as they are.
CXString companionName(const CXString& companion, const CXString& assetName, const CXString& newAssetName);

/// Whether the name is one that some programs give to a colour plate, as "a_C.eps" or "a_C" to one of "a.eps".
bool isPlateName(const CXString& name, const CXString& picture);
bool isXmpName(std::string_view name);
/// Whether the XMP file of that name describes the file beside it.
bool describes(std::string_view xmpName, std::string_view name);
/// Whether programs give such a name to the former state of a file that they save anew.
bool isBackup(std::string_view name);
/// Whether the path is the one to which programs move the former state of the original when they save it anew.
bool isBackupOf(std::string_view path, std::string_view original);
/// Programs that write "a.xmp" for a raw picture alone say so in its text. Whether that leaves out the file of that
/// name beside it.
bool leavesOut(std::string_view xmpText, std::string_view name);

/// The file that other programs note something about in the one at `path`, as about "a.jpg" in "a.jpg.json". Empty when
/// there is none.
std::string_view notedFile(std::string_view path, const std::function<bool(std::string_view)>& isThere);
/// What the paths of files that are named together have in common: "a" for "a.cr2", "a.jpg" and "a.jpg.json".
CXString familyName(const CXString& path);

using AssetFamily = std::vector<CInterfacePtr<IAssetAccess>>;
/// The assets in their order, each with those that belong to it. Nothing when one cannot be had.
std::optional<std::vector<AssetFamily>> familiesOf(IAssetAccessCollection* assets);

/// Gives names to what comes to a place where other files are. Two names never differ in nothing but case: to many
/// computers, where the files may go next, they are one.
class NewNames {
 public:
  explicit NewNames(const std::vector<std::string>& taken = {});

  /// The names of a family, each of which becomes a free one. They get the same number, so that they still belong
  /// together, and to no other file: neither does a foreign XMP file describe one of them, nor theirs a stranger. Only
  /// an XMP file that comes alone is meant for what was there before.
  /// `isThere` tells whether the place holds that very file under the name already, as when a raw picture follows its
  /// JPEG. That one counts as free, but would get a name of its own.
  using IsThere = std::function<bool(size_t index, const CXString& name)>;
  std::vector<CXString> add(std::span<const CXString> family, const IsThere& isThere = {});
  /// The name of a single file, whatever else it belongs to.
  CXString take(const CXString& name);

 private:
  bool isFree(const CXString& name) const;
  bool meetsStranger(std::span<const CXString> names, bool areVaried) const;

  // In lower case.
  std::set<std::string> taken_;
  std::set<std::string> added_;  ///< Those of the families.
  /// By the names that they vary.
  std::map<CXString, int32_t> lastNumbers_;
};
