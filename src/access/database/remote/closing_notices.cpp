#include "access/database/remote/closing_notices.h"

#include <map>
#include <mutex>
#include <set>

#include "access/database/database_error.h"
#include "base/resources/module_resources.h"
#include "base/thread/thread_action.h"
#include "ui/dialogs/following_notice.h"

namespace closing_notices {
namespace {

std::mutex noticesMutex;
std::map<const void*, Notice> notices;
bool isShown = false;

/// A paragraph for each thing that a server has said. Empty when there is nothing to say any more.
CXString currentText() {
  std::map<std::pair<int32_t, CXString>, std::set<CXString>> catalogs;
  {
    const std::scoped_lock guard(noticesMutex);
    for (const auto& [connection, notice] : notices) catalogs[{notice.minutes, notice.message}].insert(notice.catalog);
  }
  CXString text;
  for (const auto& [said, names] : catalogs) {
    const auto& [minutes, message] = said;
    CXString list;
    for (const CXString& name : names)
      list += list.isEmpty() ? name : u"\", \"" + name;  // The text has the outer quotes.
    if (!text.isEmpty()) text += u"\n\n";
    text += minutes > 0 ? CXString::formatted(moduleString(DatabaseText::kDisconnectNotice), list, minutes, message)
                        : CXString::formatted(moduleString(DatabaseText::kClosesNowNotice), list, message);
  }
  return text;
}

void showAll() {
  dlgShowFollowingNotice(currentText, moduleString(DatabaseText::kServerNoticeTitle));
  const std::scoped_lock guard(noticesMutex);
  notices.clear();
  isShown = false;
}

}  // namespace

void show(const void* connection, Notice notice) {
  const std::scoped_lock guard(noticesMutex);
  notices[connection] = std::move(notice);
  if (!isShown) isShown = postToMainThread(showAll);
}

void drop(const void* connection) {
  const std::scoped_lock guard(noticesMutex);
  notices.erase(connection);
}

}  // namespace closing_notices
