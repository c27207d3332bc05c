// The file formats that the importers read. The list is constant, and asking for it loads nothing.
#pragma once

#include <span>
#include <string_view>

namespace media {

enum class FormatKind { kStill, kMovie, kSound };

struct Format {
  FormatKind kind;
  std::string_view name;
  /// The four-character Mac file type, or empty.
  std::string_view macType;
  /// In lower case, without the dot, the usual one first.
  std::span<const std::string_view> extensions;
};

/// Still formats first.
std::span<const Format> formats();

/// Ignores case; null for an extension that no importer reads.
const Format* formatForExtension(std::string_view extension);

class ByteSource;

/// Whether the data begins as a movie or sound does. This loads nothing either, and says no to the still pictures that
/// use a movie's container.
bool IsRegisteredMediaFile(ByteSource& source);

}  // namespace media
