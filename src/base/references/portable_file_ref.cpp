/*
 * Makes file references that carry the resolved path beside the path as it was given, and reads
 * their parts back as strings. `ufiMakeFileRefFromFullPath` adds two string items to the record
 * that `ofiMakeWinFileRef` builds, and the getters look up those items or the record's own. The
 * remaining functions are independent helpers that create a file or rewrite names and paths.
 */
#include "base/references/portable_file_ref.h"

#include <cerrno>

#include "base/error/error.h"
#include "base/file/file_operations.h"
#include "base/file/file_ref.h"
#include "base/file/path.h"
#include "base/pack/pack.h"

namespace {

constexpr FourCC kGivenPathKey = "RPNm"_fcc;
constexpr std::u16string_view kForbiddenInNames = u"*/:;<>?\\|";

bool readUnicode(PackView item, CXString* text) {
  // The type is checked before `asString` is dereferenced. An item of another type leaves `*text`
  // as it was.
  if (item.type() != pack_type::kUnicode) return false;
  *text = *item.asString();
  return true;
}

bool getText(ConstHandle reference, FourCC key, CXString* text) {
  return upkRecGetItemInfo(reference, key, nullptr, nullptr) && readUnicode(PackView(reference)[key], text);
}

}  // namespace

bool ufiMakeFileRefFromFullPath(const CXString& path, Handle* reference) {
  CXString fullPath;
  Pack record;
  // The path is resolved first and the parts are taken from the result, so "in/../in/a.txt" has
  // "in" once among its folders. Only the item under `kGivenPathKey` keeps the detour.
  return ofiGetFullPath(path, &fullPath) && ofiMakeWinFileRef(fullPath, record.out()) &&
         record.putString(file_ref::kPathKey, fullPath.view()) && record.putString(kGivenPathKey, path.view()) &&
         record.handOut(reference);
}

bool ufiGetFullPath(ConstHandle reference, CXString* path) { return getText(reference, file_ref::kPathKey, path); }

bool ufiGetRelativePath(ConstHandle reference, CXString* path, bool* present) {
  // A reference without the given path is a success with `*present` false, and `*path` is left
  // alone.
  return upkRecHasKey(reference, kGivenPathKey, present) && (!*present || getText(reference, kGivenPathKey, path));
}

bool ufiGetFileName(ConstHandle reference, CXString* name) { return getText(reference, file_ref::kFileNameKey, name); }
bool ufiGetVolName(ConstHandle reference, CXString* name) { return getText(reference, file_ref::kVolumeKey, name); }

bool ufiGetFolderCount(ConstHandle reference, int32_t* count) {
  Pack folders;
  return upkRecGetPack(reference, file_ref::kFoldersKey, folders.out()) && upkCountItems(folders.get(), count);
}

bool ufiGetFolderName(ConstHandle reference, int32_t index, CXString* name) {
  // Cleared at once, so a bad index or a missing list leaves an empty name and not the previous
  // one.
  name->clear();
  Pack folders;
  Pack folder;
  return upkRecGetPack(reference, file_ref::kFoldersKey, folders.out()) &&
         upkListGetIndPack(folders.get(), index, folder.out()) && readUnicode(folder, name);
}

bool ufiIsValidFileRef(ConstHandle reference) {
  const PackView record(reference);
  return record.has(file_ref::kFoldersKey) && record.getString(file_ref::kVolumeKey) &&
         record.getString(file_ref::kFileNameKey);
}

bool ufiCreateNewFile(const CXString& path) {
  // A file that cannot be deleted makes the creation fail.
  DeleteFile_Unicode(path);
  platform::File file = CreateFile_Unicode(path, platform::FileAccess::kWrite, platform::FileCreation::kCreateNew);
  // Closing is part of the test, because a file system may report a failure only then.
  if (!file || !file.close()) return fail(Error::kFileNotFound, path.view(), SystemError{errno});
  return true;
}

void ufiSubstituteSecureName(CXString* name) {
  std::u16string characters = name->release();
  const auto forbidden = [](char16_t character) { return kForbiddenInNames.find(character) != std::u16string::npos; };
  std::ranges::replace_if(characters, forbidden, u'_');
  *name = std::move(characters);
}

bool ufiGetURIfromWindowsPath(const CXString& path, CXString* uri) {
  std::u16string characters(path.view());
  // A path that starts with two backslashes already names a server, so "\\server\share\a.tif"
  // becomes "//server/share/a.tif". Any other gets an empty server part in front: "folder\a.tif"
  // becomes "///folder/a.tif".
  if (!characters.starts_with(u"\\\\")) {
    // A colon as the second character marks a drive letter. The refusal comes before `*uri` is
    // touched.
    if (characters.find(u':') == 1) return false;
    characters.insert(0, u"///");
  }
  std::ranges::replace(characters, u'\\', u'/');
  *uri = std::move(characters);
  return true;
}
