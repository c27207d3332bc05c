#include "base/system/desktop.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <utility>

#include "base/error/error.h"
#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/system/system_paths.h"
#include "base/text/url_escape.h"
#include "platform/system/file_system.h"
#include "platform/system/process.h"
#include "platform/system/temporary.h"

namespace {

constexpr char kOpenProgram[] = "xdg-open";
constexpr char kMailProgram[] = "xdg-email";
constexpr char16_t kNoTopic[] = u"-1";

enum class DesktopError : int32_t { kNothingOpens = 61843 };

/// On most desktops the two programs above end at once, with a failure when there is nothing for what they were given.
/// On others they run what they have found, which must not be waited for.
constexpr std::chrono::milliseconds kDesktopPatience{300};

/// Only a relative path can begin with "-", and "./" keeps its meaning.
std::string asOperand(const CXString& text) { return (text.view().starts_with(u'-') ? "./" : "") + text.toUtf8(); }

/// The programs of $BROWSER, then the system's choice. The general opener comes last, as it drops
/// the query of a file address.
std::vector<std::string> browsers() {
  const char* variable = std::getenv("BROWSER");
  const std::string chosen = variable ? variable : "";
  std::vector<std::string> programs;
  for (size_t start = 0; start < chosen.size();) {
    const size_t end = std::min(chosen.find(':', start), chosen.size());
    programs.push_back(chosen.substr(start, end - start));
    start = end + 1;
  }
  programs.insert(programs.end(), {"x-www-browser", kOpenProgram});
  return programs;
}

CXString helpLanguage() {
  CXString code;
  const bool hasPages = uiuLanguageIDToString(uiuGetModuleDefaultLanguage(), &code) &&
                        ofiExistsFolder(getAppFolderPath() + u"/Help/" + code);
  return hasPages ? code : u"en";
}

}  // namespace

bool ShellExecute_Unicode(const CXString& pathOrAddress) {
  return CApplicationMgr::callApp(kOpenProgram, {pathOrAddress}, false);
}

bool CInternetBrowser::openURL(const CXString& address) const {
  return ShellExecute_Unicode(address) || HTTPShellOpenURL(address);
}

bool CInternetBrowser::HTTPShellOpenURL(const CXString& address) const {
  const auto tellLater = [] { reportError(Error::kNoBrowser); };
  for (const std::string& browser : browsers()) {
    if (platform::startProgram({browser, asOperand(address)}, kDesktopPatience, tellLater)) return true;
  }
  return fail(Error::kNoBrowser, SystemError{errno});
}

bool CApplicationMgr::OpenURL(const CXString& address) const { return CInternetBrowser().HTTPShellOpenURL(address); }

bool CApplicationMgr::ShowHelp(const CXString& topic) const { return ShowHelpEnv(u"Help", topic); }

bool CApplicationMgr::ShowHelpEnv(const CXString& helpFolder, const CXString& topic) const {
  return OpenURL(helpAddress(helpFolder, topic));
}

CXString CApplicationMgr::helpAddress(const CXString& helpFolder, const CXString& topic) {
  const CXString page = getAppFolderPath() + u'/' + helpFolder + u'/' + helpLanguage() + u"/Output/index.htm";
  const CXString address = u"file:" + CXString(EscapeSpecialChars(ofiGetURI(page), " \"#%?"));
  if (topic == kNoTopic) return address;
  CXString query = u"?context=__APPLICATION__&topic=";
  query.AdaptToProduct();
  return address + query + EscapeSpecialChars(topic, " \"#%&");
}

bool CApplicationMgr::callApp(const CXString& program, const std::vector<CXString>& operands, bool print) {
  platform::Arguments arguments = {nativePath(program)};
  if (print) arguments.emplace_back("-p");
  for (const CXString& operand : operands) arguments.push_back(asOperand(operand));
  if (program != kOpenProgram) return platform::startProgram(arguments);
  return platform::startProgram(arguments, kDesktopPatience, [what = operands.empty() ? CXString() : operands.front()] {
    reportError(DesktopError::kNothingOpens, what);
  });
}

bool CInternetMail::init() {
  attachments_.clear();
  return IsMailAvail() || reportError(Error::kNoMailProgram);
}

bool CInternetMail::attachFile(const osFileSpec& file) {
  osFileSpec fullPath;
  if (!ofiGetFullPath(file, &fullPath)) return false;
  // Thunderbird gets a list of paths with commas between them, and would look for the parts of this one.
  if (fullPath.contains(u",")) {
    platform::TemporaryFolder folder;
    std::string name = nativePath(ofiGetBaseName(fullPath));
    std::ranges::replace(name, ',', '_');
    const std::string copy = platform::joinPath(folder.path(), name);
    if (!folder || !platform::copyFile(nativePath(fullPath), copy, platform::Existing::kKeep)) {
      return fail(Error::kFileError, SystemError{errno});
    }
    folder.keep();  // The mail program reads it later.
    fullPath = osFileSpec(copy);
  }
  attachments_.push_back(std::move(fullPath));
  return true;
}

bool CInternetMail::send() {
  if (!IsMailAvail()) return fail(Error::kNoMailProgram);
  platform::Arguments arguments = {kMailProgram, "--utf8"};
  if (!subject_.isEmpty()) arguments.insert(arguments.end(), {"--subject", subject_.toUtf8()});
  if (!body_.isEmpty()) arguments.insert(arguments.end(), {"--body", body_.getCharBuf()});
  for (const osFileSpec& file : std::exchange(attachments_, {})) {
    // The mail program is not waited for, so its complaint would never be seen.
    if (!ofiExistsFile(file)) return fail(Error::kFileNotFound, file);
    arguments.insert(arguments.end(), {"--attach", nativePath(file)});
  }
  return platform::startProgram(arguments, kDesktopPatience, [] { reportError(Error::kMailNotSent); }) ||
         reportError(Error::kMailNotSent, {}, SystemError{errno});
}

bool CInternetMail::IsMailAvail() { return platform::findProgram(kMailProgram).has_value(); }
