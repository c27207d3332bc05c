// What the packer is told: the name of the archive, what becomes of a Macintosh file's other half, and the encoding of
// names. It travels as a line of Key=Value pairs.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "base/text/encoding.h"

enum class MacForkFormat { kNone, kMacBinary, kMacOSX };

struct ZipParameters {
  CXString archiveName;  ///< Empty, or with its extension, unless it is the module's default.
  /// Whether the name was given, and is no default.
  bool isNamed = false;
  bool macResourceSupport = false;
  MacForkFormat format = MacForkFormat::kNone;
  int32_t encoding = kEncodingCodePage;

  /// None without the support for it.
  MacForkFormat formatInUse() const { return macResourceSupport ? format : MacForkFormat::kNone; }
};

/// For a text that says nothing else. They name the archive.
ZipParameters defaultZipParameters();
/// Nothing, with an error, when a switch has a negative number. Unknown keys and values change nothing.
std::optional<ZipParameters> ParseZipParameters(const CXString& text);
CXString FormatZipParameters(const ZipParameters& parameters);

/// Shows them to the user, on the main thread; nothing after a cancel.
std::optional<ZipParameters> askForZipParameters(const ZipParameters& shown);
