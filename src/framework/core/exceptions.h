// What the framework throws for programming errors and failed platform calls. Errors meant for the user go to the
// per-thread error state instead. An exception records where it was made unless it is given another place.
#pragma once

#include <array>
#include <cstdint>

class ZT_BaseException {
 public:
  /// `file` is not copied, so it must be a literal.
  explicit ZT_BaseException(const char* message, const char* file = __builtin_FILE(), int line = __builtin_LINE());
  explicit ZT_BaseException(int32_t errorNumber, const char* file = __builtin_FILE(), int line = __builtin_LINE());
  ZT_BaseException(const ZT_BaseException&) = default;
  ZT_BaseException& operator=(const ZT_BaseException&) = default;
  virtual ~ZT_BaseException() = default;

  virtual const char* what() const { return message_.data(); }
  virtual int32_t ErrorNumber() const { return errorNumber_; }

  /// Shows the exception in a box and refreshes the menus. Any thread; both happen on the main thread.
  virtual void ShowMessage() const;

 private:
  static constexpr int kMaxMessageLength = 254;

  std::array<char, kMaxMessageLength + 1> message_{};
  const char* file_;
  int line_;
  int32_t errorNumber_ = 0;
};

class ZT_RuntimeException : public ZT_BaseException {
 public:
  explicit ZT_RuntimeException(const char* file = __builtin_FILE(), int line = __builtin_LINE())
      : ZT_BaseException("NULL Pointer", file, line) {}
  ZT_RuntimeException(const char* file, int line, int32_t errorNumber) : ZT_BaseException(errorNumber, file, line) {}
};

/// A null pointer where an object was needed.
class ZT_MemoryException : public ZT_RuntimeException {
 public:
  explicit ZT_MemoryException(const char* file = __builtin_FILE(), int line = __builtin_LINE())
      : ZT_RuntimeException(file, line) {}
};

/// A platform allocation that gave nothing.
class ZT_PlfrmMemoryException : public ZT_RuntimeException {
 public:
  explicit ZT_PlfrmMemoryException(const char* file = __builtin_FILE(), int line = __builtin_LINE())
      : ZT_RuntimeException(file, line) {}
};

/// A failed platform call, with the platform's error code.
class ZT_PlfrmErrorException : public ZT_RuntimeException {
 public:
  ZT_PlfrmErrorException(const char* file, int line, int32_t errorNumber)
      : ZT_RuntimeException(file, line, errorNumber) {}
};

/// A failure with an error number of the framework's own.
class ZT_ZTErrorException : public ZT_RuntimeException {
 public:
  ZT_ZTErrorException(const char* file, int line, int32_t errorNumber) : ZT_RuntimeException(file, line, errorNumber) {}
};

void ThrowIfNULL_func(const void* pointer, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void ThrowIfPlfrmMemoryNULL_func(const void* pointer, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void ThrowIfPlfrmError_func(int32_t error, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void ThrowIfZTError_func(int32_t error, const char* file = __builtin_FILE(), int line = __builtin_LINE());
