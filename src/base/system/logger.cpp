/*
 * Appends messages to a trace file that is opened anew for each of them, so no descriptor stays
 * open in between. trace() formats and hands over to dump(), which writes under the recursive
 * mutex; a thread that holds lock() can therefore still write.
 */
#include "base/system/logger.h"

#include <fcntl.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "base/system/system_paths.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"

using platform::File;
using platform::FileAccess;
using platform::FileCreation;

void CLogger::initialize(uint32_t mode, uint32_t levelMask, std::string_view fileName) {
  const std::scoped_lock guard(mutex_);
  path_ = platform::joinPath(fileName.starts_with('/') ? "" : getAppFolderPath().toUtf8(), fileName);
  mode_ = mode;
  levelMask_ = levelMask;
  File::open(path_, FileAccess::kWrite, FileCreation::kCreateOrTruncate);
}

void CLogger::trace(uint32_t level, const char* format, ...) {
  if (!(level & levelMask_)) return;
  char message[256] = {};
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  dump(level, message, std::strlen(message));
}

void CLogger::dump(uint32_t level, const char* data, size_t length) {
  // The mask is 0 until initialize(), so nothing is written before that.
  if (!(level & levelMask_)) return;
  const std::scoped_lock guard(mutex_);
  File file = File::open(path_, FileAccess::kWrite, FileCreation::kOpenOrCreate);
  // A newly opened file is written from its start; without O_APPEND each message would overwrite
  // the earlier ones.
  if (file && ::fcntl(file.descriptor(), F_SETFL, O_APPEND) == 0) file.write(data, length);
}
