#include "plugins/processors/zip/zip_parameters.h"

#include <charconv>

#include "framework/text/text_field.h"
#include "plugins/processors/zip/processor_error.h"
#include "plugins/sdk/module/plug_in_dialog.h"
#include "plugins/sdk/processor/parameters.h"
#include "plugins/sdk/zip/name_encodings.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

constexpr int32_t kDefaultNameString = 500;
constexpr char16_t kExtension[] = u".zip";
constexpr std::u16string_view kBlanks = u" \t";

struct Pair {
  CXString key;
  CXString value;
};

/// Takes the next pair off the front of the text.
std::optional<Pair> takePair(std::u16string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  const size_t equals = text.find(u'=');
  if (equals == text.npos) return std::nullopt;
  const CXString key = text.substr(0, equals);
  text.remove_prefix(equals + 1);
  const bool isQuoted = text.starts_with(u'"');
  text.remove_prefix(isQuoted);
  const size_t end = std::min(isQuoted ? text.find(u'"') : text.find_first_of(kBlanks), text.size());
  const CXString value = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return Pair{key, value};
}

bool isWord(const CXString& text, const char* word) { return text.equals(word, kCompareIgnoreCase); }

/// 1 and 0 for the words; 0 for what is no number either.
int64_t readSwitch(const CXString& value) {
  if (isWord(value, "TRUE")) return 1;
  const std::string digits = value.toUtf8();
  int64_t number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

CXString withExtension(const CXString& name) {
  return name.endsWith(kExtension, kCompareIgnoreCase)
             ? name.substring(0, static_cast<uint32_t>(name.lastIndexOf(u'.'))) + CXString(kExtension)
             : name + CXString(kExtension);
}

class CZipParamsDlg final : public PlugInDialog {
 public:
  explicit CZipParamsDlg(ZipParameters& parameters) : PlugInDialog("DlgSetupZipProcessor"), parameters_(parameters) {}

  bool InitDialog() override {
    SetItemText(kArchiveName, parameters_.archiveName);
    FocusItem(kArchiveName);
    if (auto* const name = GetItemPane<ZT_TextField_SingleLine>(kArchiveName)) name->SelectAll();
    SetCheckValue(kSupport, parameters_.macResourceSupport);
    SetRadioValue(parameters_.format == MacForkFormat::kMacBinary ? kMacBinary : kMacOSX, 1);
    zip::showEncoding(*this, kEncoding, parameters_.encoding);
    return true;
  }

  void EnableButtons() override {
    const bool hasForks = GetCheckValue(kSupport) == kCheckOn;
    EnableItem(kMacBinary, hasForks);
    EnableItem(kMacOSX, hasForks);
    EnableItem(kEncoding, !hasForks || GetRadioValue(kMacBinary));
  }

  void ExitDialog(bool ok) override {
    if (!ok) return;
    parameters_.archiveName = GetItemText(kArchiveName);
    parameters_.macResourceSupport = GetCheckValue(kSupport) == kCheckOn;
    parameters_.format = GetRadioValue(kMacBinary) ? MacForkFormat::kMacBinary : MacForkFormat::kMacOSX;
    parameters_.encoding = zip::chosenEncoding(*this, kEncoding);
  }

 private:
  enum Item : int32_t { kMacBinary = 3, kArchiveName = 4, kMacOSX = 6, kEncoding = 10, kSupport = 100 };

  ZipParameters& parameters_;
};

}  // namespace

ZipParameters defaultZipParameters() { return {.archiveName = plug_in::string(kDefaultNameString)}; }

std::optional<ZipParameters> ParseZipParameters(const CXString& text) {
  ZipParameters parameters = defaultZipParameters();
  std::optional<bool> support;
  bool isSound = true;
  std::u16string_view rest = text.view();
  const auto isOn = [&](const CXString& value) {
    const int64_t number = readSwitch(value);
    if (number < 0) isSound = fail(ZipProcessorError::kBadParameters);
    return number > 0;
  };
  while (const auto pair = takePair(rest)) {
    const auto& [key, value] = *pair;
    if (isWord(key, "ZipFile")) {
      if (value.isEmpty()) continue;
      parameters.archiveName = withExtension(value);
      parameters.isNamed = true;
    } else if (isWord(key, "MacBinary")) {
      if (isOn(value)) parameters.format = MacForkFormat::kMacBinary;
    } else if (isWord(key, "MacOSXCompatible")) {
      if (isOn(value)) parameters.format = MacForkFormat::kMacOSX;
    } else if (isWord(key, "MacResourceSupport")) {
      support = isOn(value);
    } else if (isWord(key, "Encoding") && !value.isEmpty()) {
      for (const auto& [name, number] : zip::kNameEncodings) {
        if (value.equals(name, kCompareIgnoreCase)) parameters.encoding = number;
      }
    }
  }
  parameters.macResourceSupport = support.value_or(parameters.format != MacForkFormat::kNone);
  if (parameters.formatInUse() == MacForkFormat::kMacOSX) parameters.encoding = kEncodingUtf8;
  return isSound ? std::optional(parameters) : std::nullopt;
}

CXString FormatZipParameters(const ZipParameters& parameters) {
  CXString text;
  const auto add = [&](const char* key, const CXString& value) {
    if (!text.isEmpty()) text += ' ';
    text += CXString(key) + '=' + value;
  };
  const auto addSwitch = [&](const char* key, bool on) { add(key, CXString(int32_t{on})); };
  if (!parameters.archiveName.isEmpty()) add("ZipFile", quotedName(parameters.archiveName));
  addSwitch("MacResourceSupport", parameters.macResourceSupport);
  addSwitch("MacBinary", parameters.format == MacForkFormat::kMacBinary);
  addSwitch("MacOSXCompatible", parameters.format == MacForkFormat::kMacOSX);
  const auto encoding = std::ranges::find(zip::kNameEncodings, parameters.encoding, &zip::NameEncoding::number);
  if (parameters.formatInUse() != MacForkFormat::kMacOSX && encoding != zip::kNameEncodings.end() &&
      !encoding->name.empty()) {
    add("Encoding", encoding->name);
  }
  return text;
}

std::optional<ZipParameters> askForZipParameters(const ZipParameters& shown) {
  ZipParameters edited = shown;
  return runModally<CZipParamsDlg>(edited) == kDialogOK ? std::optional(edited) : std::nullopt;
}
