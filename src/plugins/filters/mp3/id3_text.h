// Texts as ID3 tags hold them.
#pragma once

#include <optional>
#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/text/cxstring.h"

enum class Id3Encoding : uint8_t { kLatin1 = 0, kUtf16WithMark = 1, kUtf16 = 2, kUtf8 = 3 };

namespace id3 {

/// Up to a zero character. Nothing for an unknown encoding, or for bytes that it cannot hold.
std::optional<CXString> decodeText(Id3Encoding encoding, ByteSpan bytes);

/// The texts of a list in which zero characters part them, without the empty ones: at least one when there is a list.
std::vector<CXString> decodeTexts(Id3Encoding encoding, ByteSpan bytes);

/// Steps over a text that ends with a zero character. False, and a failed reader, when there is no such end.
bool skipText(Id3Encoding encoding, ByteReader& reader);

/// The genre of that number in the list that all players share; nothing beyond the list.
std::optional<CXString> genreName(uint32_t number);

/// What a tag's genre text stands for: a number, with or without parentheses, names a genre.
std::optional<CXString> genreFromText(const CXString& text);

}  // namespace id3
