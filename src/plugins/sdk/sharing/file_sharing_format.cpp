#include "plugins/sdk/sharing/file_sharing_format.h"

#include <algorithm>

#include "platform/system/accounts.h"

namespace {

constexpr std::string_view kMacintoshHeader = "[Macintosh]";
constexpr std::string_view kWindowsHeader = "[Windows]";
constexpr std::string_view kEncodingKey = "Encoding";

struct TextKey {
  std::string_view name;
  std::string tVolConfig::*value;
  size_t maxLength;
};

constexpr TextKey kTextKeys[] = {
    {"Zone Name", &tVolConfig::zoneName, 39},
    {"Server Name", &tVolConfig::serverName, 59},
    {"Volume Name", &tVolConfig::volumeName, 59},
    {"Volume Path", &tVolConfig::volumePath, std::string::npos},
};

struct EncodingName {
  std::string_view name;
  int32_t code;
};

/// The first name of a code is the one that is written.
constexpr EncodingName kEncodings[] = {
    {"MacRoman", kEncodingMacRoman},
    {"MacJapanese", kEncodingMacJapanese},
    {"MacRussian", kEncodingMacCyrillic},
    {"MacCentralEuroRoman", kEncodingMacCentralEuropean},
    {"WinLatinUS", kEncodingDos437},
    {"WinLatin1", kEncodingWindows1252},
    {"WinLatin2", kEncodingDos852},
    {"WinJapanese", kEncodingShiftJis},
    {"IsoLatin1", kEncodingLatin1},
    {"ISO8859-1", kEncodingLatin1},
    {"IsoLatin2", kEncodingLatin2},
    {"ISO8859-2", kEncodingLatin2},
    {"IsoLatin9", kEncodingLatin9},
    {"ISO8859-15", kEncodingLatin9},
    {"UTF-8", kEncodingUtf8},
    {"UTF8", kEncodingUtf8},
    {"PC850", kEncodingDos850},
};

/// Any name that is not in the table stands for this machine's encoding.
constexpr std::string_view kOwnEncodingName = "Default";

std::string_view trimmed(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  return text.substr(0, text.find_last_not_of(" \t") + 1);
}

void applySetting(std::string_view line, tVolConfig* entry) {
  const size_t equals = line.find('=');
  if (equals == line.npos) return;
  const auto key = trimmed(line.substr(0, equals));
  const auto value = trimmed(line.substr(equals + 1));

  if (equalIgnoringAsciiCase(key, kEncodingKey)) {
    const auto known =
        std::ranges::find_if(kEncodings, [&](auto& row) { return equalIgnoringAsciiCase(row.name, value); });
    entry->encoding = known == std::end(kEncodings) ? kEncodingCodePage : known->code;
  }
  for (const TextKey& text : kTextKeys) {
    if (equalIgnoringAsciiCase(key, text.name)) entry->*text.value = value.substr(0, text.maxLength);
  }
}

std::string formatEntry(const tVolConfig& entry) {
  std::string text = "\n";
  const auto addLine = [&](std::string_view key, std::string_view value) {
    if (!value.empty()) text.append(key).append(" = ").append(value).append("\n");
  };
  const auto known = std::ranges::find(kEncodings, entry.encoding, &EncodingName::code);
  addLine(kEncodingKey, known == std::end(kEncodings) ? kOwnEncodingName : known->name);
  for (const TextKey& key : kTextKeys) {
    if (entry.isMacintosh || key.value != &tVolConfig::zoneName) addLine(key.name, entry.*key.value);
  }
  return text;
}

}  // namespace

bool equalIgnoringAsciiCase(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; };
  return std::ranges::equal(a, b, {}, lower, lower);
}

std::vector<tVolConfig> parseVolumeList(std::string_view text) {
  std::vector<tVolConfig> volumes;
  tVolConfig entry;
  bool inSection = false;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const auto line = trimmed(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));

    if (equalIgnoringAsciiCase(line, kMacintoshHeader) || equalIgnoringAsciiCase(line, kWindowsHeader)) {
      inSection = true;
      entry.isMacintosh = equalIgnoringAsciiCase(line, kMacintoshHeader);
      entry.serverName = platform::hostName();
      entry.encoding = kEncodingCodePage;
    } else {
      applySetting(line, &entry);  // A comment has no key that is known.
    }

    if (!inSection || entry.serverName.empty() || entry.volumeName.empty() || entry.volumePath.empty()) continue;
    if (!entry.volumePath.ends_with('/')) entry.volumePath += '/';
    volumes.push_back(entry);
    entry.volumeName.clear();
    entry.volumePath.clear();
  }
  return volumes;
}

std::string formatVolumeList(const std::vector<tVolConfig>& volumes) {
  std::string macintosh = std::string(kMacintoshHeader) + "\n";
  std::string windows = "\n" + std::string(kWindowsHeader) + "\n";
  for (const tVolConfig& entry : volumes) (entry.isMacintosh ? macintosh : windows) += formatEntry(entry);
  return macintosh + windows;
}
