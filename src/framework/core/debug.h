// Boxes for the developer. Any thread may ask for one; it is shown on the main thread.
#pragma once

#include <string>

class ZT_Debug {
 public:
  virtual ~ZT_Debug() = default;

  /// Reports a failed assertion. Cancel stops in the debugger, when one is attached.
  static void PostAlert(const char* file, int line, const char* error, const char* message = nullptr);
  static void PostMessageA(const char* text);
  /// Shows the system's text for an errno value.
  static void DescribeError(int error);
  /// The box of ZT_BaseException::ShowMessage.
  static void PostException(const char* file, int line, const char* message);
};
