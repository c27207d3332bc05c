// The tag file of a document, "<name>.tag" beside it. What other programs keep there stays as it is.
#pragma once

#include <string>

#include "addins/page_sentry/common/tag_pack.h"

/// Whole files, by their paths.
class COrvidFile {
 public:
  enum class Outcome { kRead, kMissing, kFailed };

  static Outcome read(const std::string& path, std::vector<uint8_t>* bytes);
  /// Writes beside the file, and then replaces it. A failure leaves the old content.
  static bool replace(const std::string& path, std::span<const uint8_t> bytes);
};

/// Paths are POSIX paths.
std::u16string tagFilePath(const std::u16string& documentPath);

/// None for a file that is missing, empty, damaged or of another kind.
std::optional<CTagPack> readTagFile(const std::u16string& tagPath);

/// Puts the record in the place of the one that an earlier save has left. A file that cannot be read, or is no tag
/// file, is left alone.
bool writeTagFile(const std::u16string& documentPath, const CTagPack& inddRecord);
