// Handing work to other programs of the desktop: the browser, the help pages and the mail program.
// For the main thread, since failures are shown to the user.
#pragma once

#include <vector>

#include "base/text/cxstring.h"

class CInternetBrowser {
 public:
  /// With whatever the desktop has for the address, else as `HTTPShellOpenURL`.
  bool openURL(const CXString& address) const;
  /// With the user's web browser. A failure is reported.
  bool HTTPShellOpenURL(const CXString& address) const;
};

class CApplicationMgr {
 public:
  bool OpenURL(const CXString& address) const;
  /// The topic "-1" opens the index.
  bool ShowHelp(const CXString& topic) const;
  bool ShowHelpEnv(const CXString& helpFolder, const CXString& topic) const;
  /// The address that `ShowHelpEnv` opens.
  static CXString helpAddress(const CXString& helpFolder, const CXString& topic);

  /// Starts the program without waiting for its end. Each operand (a file or an address) is one argument that
  /// cannot be taken for an option; `print` puts "-p" before them. Reports nothing.
  static bool callApp(const CXString& program, const std::vector<CXString>& operands, bool print);
};

/// A message for the user to complete and send in the desktop's mail program.
class CInternetMail {
 public:
  /// Starts a message without attachments; fails, with a report, when mail cannot be sent here.
  bool init();
  void setSubject(const CXString& subject) { subject_ = subject; }
  void setBodyText(const CXString& body) { body_ = body; }
  bool attachFile(const osFileSpec& file);
  /// Opens the message in the mail program, and forgets the attachments.
  bool send();

  static bool IsMailAvail();

 private:
  CXString subject_;
  CXString body_;
  std::vector<osFileSpec> attachments_;
};

/// Opens a file, folder or address with the program that the desktop has for it. When it takes long to find that there
/// is none, the answer is true, and the user is told afterwards.
bool ShellExecute_Unicode(const CXString& pathOrAddress);
