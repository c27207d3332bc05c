// What filters and converters read for a client. They open files by their paths, some time after the client's right has
// been checked, and links may lead elsewhere by then. So each file is checked again once it is open.
#pragma once

#include "access/assets/common/manager_link.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "platform/system/mounts.h"
#include "platform/system/opening_rule.h"

/// Holds for its thread, and for all that is read for the client while it lives.
class [[nodiscard]] ServedFiles {
 public:
  /// Without `rights` everything may be read.
  ServedFiles(IManagerLink* rights, IUserInfo* user, AssetUse use) : rule_(ruleOf(rights, user, use)) {}

 private:
  static platform::OpeningRule::MayOpen ruleOf(IManagerLink* rights, IUserInfo* user, AssetUse use) {
    if (!rights) return {};
    return [=, own = nativePath(ospGetAppDataDir())](const std::string& path, const std::string& place) {
      // The program's own files, such as its preferences.
      if (platform::pathBelow(path, own) || platform::pathBelow(path, "/proc/self")) return true;
      return rights->checkFile(user, CXString(place), use);
    };
  }

  const platform::OpeningRule rule_;
};
