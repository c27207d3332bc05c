// The pages of the preferences belong to an extension, which is told by a command which of them to open.
#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "base/xml/pack_xml.h"
#include "services/preferences/preferences.h"
#include "ui/application/application.h"

namespace {

constexpr char kPreferencesPLX[] = "com.orvid.pictara.p6.prefs.ui.PreferencesPLX";
constexpr FourCC kCommandKey = "Comd"_fcc;
constexpr FourCC kParametersKey = "Parm"_fcc;
constexpr int32_t kOpenPage = 1;

// Writes the pack to memory as UTF-8 XML and turns the bytes into the text that CallPLX takes.
// Nullopt if any step fails.
std::optional<CXString> asXML(const Pack& pack) {
  const auto stream = newMemoryStream();
  if (!stream || !xmlPackToXMLDataStream(pack.get(), XMLEncoding::kUTF8, /*indent=*/false, stream)) return {};
  const auto bytes = streams::readAll(stream);
  CXString text;
  if (!bytes || !text.setFromUTF8({reinterpret_cast<const char*>(bytes->data()), bytes->size()})) return {};
  return text;
}

}  // namespace

bool CPreferences::CanShowPrefs() {
  // There may be no application object, in which case there are no pages either.
  CUI_Application* application = CUI_Application::Instance();
  return application && application->HasPLX(kPreferencesPLX);
}

void CPreferences::ShowPrefs(const char* page, const CXString* subPage, const CXString* subPage2) {
  const ErrorSilencer silence;
  CUI_Application* application = CUI_Application::Instance();
  Pack parameters = Pack::list();
  Pack command = Pack::record();
  // The parameters are told apart by position: the page, then its sub-page, then the one below
  // that. A page with one sub-page gives a list of two.
  bool ok = parameters.appendString(CXString(page).view());
  if (subPage) ok = ok && parameters.appendString(subPage->view());
  if (subPage && subPage2) ok = ok && parameters.appendString(subPage2->view());
  ok = ok && command.putLong(kCommandKey, kOpenPage) && command.putPack(kParametersKey, parameters);
  // Once a step has failed, ok stays false and nothing is sent, so an incomplete command cannot
  // open the wrong page.
  const auto text = ok ? asXML(command) : std::nullopt;
  CXString result;
  CXString errorText;
  // The answer and the error text are dropped, so the caller does not learn whether a page has
  // opened.
  if (text && application) application->CallPLX(kPreferencesPLX, *text, &result, &errorText);
}
