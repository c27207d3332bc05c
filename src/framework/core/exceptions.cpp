#include "framework/core/exceptions.h"

#include "base/text/utf8.h"
#include "framework/core/debug.h"

ZT_BaseException::ZT_BaseException(const char* message, const char* file, int line) : file_(file), line_(line) {
  if (message) text::copyTerminated(message, message_.data(), message_.size());
}

ZT_BaseException::ZT_BaseException(int32_t errorNumber, const char* file, int line)
    : file_(file), line_(line), errorNumber_(errorNumber) {}

void ZT_BaseException::ShowMessage() const { ZT_Debug::PostException(file_, line_, what()); }

void ThrowIfNULL_func(const void* pointer, const char* file, int line) {
  if (!pointer) throw ZT_MemoryException(file, line);
}

void ThrowIfPlfrmMemoryNULL_func(const void* pointer, const char* file, int line) {
  if (!pointer) throw ZT_PlfrmMemoryException(file, line);
}

void ThrowIfPlfrmError_func(int32_t error, const char* file, int line) {
  if (error != 0) throw ZT_PlfrmErrorException(file, line, error);
}

void ThrowIfZTError_func(int32_t error, const char* file, int line) {
  if (error != 0) throw ZT_ZTErrorException(file, line, error);
}
