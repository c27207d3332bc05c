// Asks the user for a server, a user name and a password, and remembers the answers in the preferences. Any thread may
// call it: the dialog runs on the main one.
#pragma once

#include <cstdint>
#include <optional>

#include "base/text/cxstring.h"

class CConnectToServerDialog {
 public:
  /// The preference that says whether the last user has let his password be stored.
  static constexpr char kRememberPasswordPreference[] = "RememberPassword";

  /// 1 for OK, 2 for Cancel, -1 when the dialog could not be shown. A guest's user name is empty.
  static int32_t DoConnectToServerDialog(CXString* address, CXString* userName, CXString* password);
  /// Whether the user has confirmed.
  static bool GetLoginParams(CXString* address, CXString* userName, CXString* password);

  /// Nothing unless the last log-on there was under that name, and its password may be remembered. That of a user who
  /// has none is empty.
  static std::optional<CXString> GetRememberedPassword(const CXString& address, const CXString& userName);
  /// The same for a log-on that a file tells, which may be a colleague's: asks for the password if need be, and then
  /// proposes the name under which the user himself has last logged on there.
  static bool CompleteLoginOfFile(CXString* address, CXString* userName, CXString* password);

  /// For one that the server has refused, or that has been changed. Null forgets it, so that the next log-on asks.
  static void ReplaceRememberedPassword(const CXString& address, const CXString& userName, const CXString& former,
                                        const CXString* present);

  /// `*length` gives the buffer's capacity and receives the number of bytes.
  static bool EncryptPassword(const CXString& password, void* buffer, int32_t* length);
  /// Gives zero-terminated UTF-8.
  static bool DecryptPassword(const void* scrambled, int32_t length, char* buffer, int32_t capacity);
};
