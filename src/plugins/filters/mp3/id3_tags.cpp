/*
 * Answers questions about a sound file's title, artist, cover and so on from its two ID3 tags.
 * ReadTags must succeed first: it keeps the last 128 bytes and the frames of the first tag at the
 * start, and notes where the sound begins. The getters then pick a frame name by the tag's
 * version, take the frame apart and decode its text; some fall back to a fixed field of the short
 * tag. They change nothing, and a missing text is an empty optional.
 */
#include "plugins/filters/mp3/id3_tags.h"

#include <algorithm>
#include <ranges>

#include "base/error/error.h"
#include "base/pixels/png_pixmap.h"
#include "base/values/stream_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

/// More than any cover. A tag can claim four times as much.
constexpr uint64_t kLargestBody = 64 << 20;
// The last byte of the short tag.
constexpr size_t kGenreOffset = 127;
constexpr size_t kLanguageSize = 3;  ///< In a comment.

/// Where the bytes from `start` on are no longer zero; nothing when they are to the end.
std::optional<uint64_t> skipZeros(IDataStream* stream, uint64_t start, uint64_t size) {
  std::vector<uint8_t> block(1 << 16);
  while (start < size) {
    // The last block is cut to what remains before `size`.
    const auto part = std::span(block).first(std::min<uint64_t>(block.size(), size - start));
    if (!streams::readAt(stream, start, part)) break;
    const auto other = std::ranges::find_if(part, [](uint8_t byte) { return byte != 0; });
    // A block of zeros moves `start` on by its whole length; otherwise it stops at the first other
    // byte, say 1000 + 24 = 1024.
    start += other - part.begin();
    if (other != part.end()) return start;
  }
  return std::nullopt;
}

/// Where the sound starts. Some programs put a new tag in front of the old one.
std::optional<uint64_t> skipTags(IDataStream* stream, uint64_t size) {
  constexpr int kMostTags = 10;
  uint64_t place = 0;
  // Eleven rounds pass at most ten tags, as the last one has to find that no further tag follows.
  for (int count = 0; count <= kMostTags; ++count) {
    std::array<uint8_t, Id3Frames::kHeaderSize> start;
    if (!streams::readAt(stream, place, start)) break;
    const auto header = Id3Frames::readHeader(start);
    // The bytes here are no tag, so the sound begins at this place.
    if (!header) return place;
    const auto next = skipZeros(stream, place + header->tagSize(), size);
    if (!next) break;
    place = *next;
  }
  return std::nullopt;
}

/// As the versions without lists write several texts.
std::optional<CXString> joined(const std::vector<CXString>& texts) {
  if (texts.empty()) return std::nullopt;
  CXString all = texts.front();
  for (const CXString& text : texts | std::views::drop(1)) all += u"/" + text;
  return all;
}

CInterfacePtr<IPixmap> decodePicture(ByteSpan bytes) {
  // The first bytes decide, not the media type named in the frame. Anything but JPEG and PNG gives
  // a null pointer.
  const std::string_view data = ByteReader(bytes).text(bytes.size());
  if (data.starts_with("\xFF\xD8")) return filter::pixmapFromJpeg(bytes);
  CInterfacePtr<IPixmap> pixmap;
  if (data.starts_with("\x89PNG\r\n\x1A\n")) CPNGPixmap::CreateFromMemory(bytes, pixmap.out());
  return pixmap;
}

}  // namespace

bool CID3TagUtils::ReadTags(IDataStream* stream) {
  const ErrorSilencer silence;
  *this = {};
  const auto size = streams::size(stream);
  // If the second step fails, the first may already have stored a short tag, so everything is
  // reset below.
  if (size && readShortTag(stream, *size) && readFrames(stream, *size)) return true;
  *this = {};
  return false;
}

bool CID3TagUtils::readShortTag(IDataStream* stream, uint64_t size) {
  // A file of 128 bytes or fewer has no room for sound besides the tag and is refused.
  if (size <= shortTag_.size() || !streams::readAt(stream, size - shortTag_.size(), shortTag_)) return false;
  // Having no short tag is no failure. The bytes just read are cleared, since a first byte other
  // than zero means that there is a tag.
  if (!ByteReader(shortTag_).consume("TAG")) shortTag_ = {};
  return true;
}

bool CID3TagUtils::readFrames(IDataStream* stream, uint64_t size) {
  std::array<uint8_t, Id3Frames::kHeaderSize> start;
  if (!streams::readAt(stream, 0, start)) return false;
  const auto header = Id3Frames::readHeader(start);
  // Sound without a tag at its start: the frames stay empty and the start size stays 0.
  if (!header) return true;

  // This passes all the tags in front, while the frames below come from the first one alone.
  const auto soundStart = skipTags(stream, size);
  if (!soundStart) return false;
  // A body above the limit is read in part, and its later frames are then not found.
  auto body = streams::readRange(stream, start.size(), std::min<uint64_t>(header->size, kLargestBody));
  if (!body) return false;
  frames_ = Id3Frames(*header, std::move(*body));
  startSize_ = *soundStart;
  return true;
}

uint64_t CID3TagUtils::GetID3v1Size() const { return shortTag_[0] ? shortTag_.size() : 0; }

std::optional<std::vector<uint8_t>> CID3TagUtils::findFrame(FrameNames names, const Id3Frames::Test& test) const {
  // An empty name for version 2 matches no frame there, since names read from the body have three
  // letters. Callers use this for frames that only later versions have.
  return frames_.find(frames_.hasShortNames() ? names.version2 : names.later, test);
}

/// What somebody has written has no description. Players keep numbers of their own in comments with one.
std::optional<std::vector<uint8_t>> CID3TagUtils::findComment(FrameNames names) const {
  // Reads the encoding, skips the language and decodes the description. One that cannot be read
  // counts as empty, so its comment is taken as plain.
  const auto describedAs = [](ByteSpan content) {
    ByteReader reader(content);
    const auto encoding = static_cast<Id3Encoding>(reader.u8());
    reader.skip(kLanguageSize);
    const size_t start = reader.position();
    if (!id3::skipText(encoding, reader)) return CXString();
    return id3::decodeText(encoding, content.subspan(start, reader.position() - start)).value_or(CXString());
  };
  auto plain = findFrame(names, [&](ByteSpan content) { return describedAs(content).isEmpty(); });
  if (plain) return plain;
  // Second choice: the first comment whose description does not begin with those four letters.
  return findFrame(names, [&](ByteSpan content) { return !describedAs(content).startsWith(u"iTun"); });
}

/// All that a frame of a text has, and the one text of any other frame.
std::vector<CXString> CID3TagUtils::frameTexts(FrameNames names, Description description) const {
  const auto frame = description == Description::kWithLanguage ? findComment(names) : findFrame(names);
  if (!frame) return {};
  ByteReader reader(*frame);
  // The order in the frame is fixed: encoding, then language, then description, then text. Each is
  // stepped over only if this kind of frame has it.
  const auto encoding = static_cast<Id3Encoding>(reader.u8());
  if (description == Description::kWithLanguage) reader.skip(kLanguageSize);
  if (description != Description::kNone) id3::skipText(encoding, reader);
  if (!reader.ok()) return {};
  // A comment holds one text in every version. In older versions, what follows the first zero is
  // ignored.
  if (frames_.hasTextLists() && description != Description::kWithLanguage) {
    return id3::decodeTexts(encoding, reader.rest());
  }
  const auto text = id3::decodeText(encoding, reader.rest());
  return text ? std::vector{*text} : std::vector<CXString>();
}

CID3TagUtils::Text CID3TagUtils::frameText(FrameNames names, Description description) const {
  return joined(frameTexts(names, description));
}

/// A field ends at its first zero byte, or is filled up with blanks.
CID3TagUtils::Text CID3TagUtils::shortText(ShortField field) const {
  if (GetID3v1Size() == 0) return std::nullopt;
  std::string_view text = ByteReader(shortTag_).text(shortTag_.size()).substr(field.offset, field.size);
  text = text.substr(0, text.find('\0'));
  // For a field of blanks alone the search gives npos, and npos + 1 is 0, so an empty text
  // remains.
  text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  return id3::decodeText(Id3Encoding::kLatin1, bytesOf(text));
}

CID3TagUtils::Text CID3TagUtils::GetTitle() const {
  // The choice is made for each field by itself, so the title may come from one tag and the artist
  // from the other. The short field starts behind the three letters "TAG" and holds 30 bytes.
  const Text text = frameText({"TT2", "TIT2"});
  return text ? text : shortText({3, 30});
}

CID3TagUtils::Text CID3TagUtils::GetArtist() const {
  const Text text = frameText({"TP1", "TPE1"});
  return text ? text : shortText({33, 30});
}

CID3TagUtils::Text CID3TagUtils::GetAlbum() const {
  const Text text = frameText({"TAL", "TALB"});
  return text ? text : shortText({63, 30});
}

CID3TagUtils::Text CID3TagUtils::GetYear() const {
  constexpr size_t kYearSize = 4;
  // Asked first even in version 4. A date such as 2004-05-01 is cut to 2004.
  if (const Text text = frameText({"TYE", "TYER"})) return text;
  // Since version 4 it is the start of a date.
  if (const Text date = frameText({{}, "TDRC"})) return date->substring(0, kYearSize);
  return shortText({93, kYearSize});
}

CID3TagUtils::Text CID3TagUtils::GetComment() const {
  const Text text = frameText({"COM", "COMM"}, Description::kWithLanguage);
  // In version 1.1 the field ends with a zero byte and the track number; the cut at the first zero
  // keeps that number out of the text.
  return text ? text : shortText({97, 30});
}

CID3TagUtils::Text CID3TagUtils::GetGenre() const {
  std::vector<CXString> genres;
  for (const CXString& text : frameTexts({"TCO", "TCON"})) {
    // A number beyond the list yields nothing and is left out of the joined text.
    if (const Text name = id3::genreFromText(text)) genres.push_back(*name);
  }
  const Text genre = joined(genres);
  // The short tag's number serves if no frame gave a genre. A value beyond the list, such as 255,
  // gives nothing.
  return genre || GetID3v1Size() == 0 ? genre : id3::genreName(shortTag_[kGenreOffset]);
}

CID3TagUtils::Text CID3TagUtils::GetUserURL() const {
  const auto frame = findFrame({"WXX", "WXXX"});
  if (!frame) return std::nullopt;
  ByteReader reader(*frame);
  // The encoding applies to the description alone; the address behind it is Latin-1. If the
  // description has no end, the reader fails and there is no address.
  id3::skipText(static_cast<Id3Encoding>(reader.u8()), reader);
  return reader.ok() ? id3::decodeText(Id3Encoding::kLatin1, reader.rest()) : std::nullopt;
}

CID3TagUtils::Text CID3TagUtils::GetCopyright() const { return frameText({"TCR", "TCOP"}); }
CID3TagUtils::Text CID3TagUtils::GetComposer() const { return frameText({"TCM", "TCOM"}); }
CID3TagUtils::Text CID3TagUtils::GetTrack() const { return frameText({"TRK", "TRCK"}); }
CID3TagUtils::Text CID3TagUtils::GetOriginalArtist() const { return frameText({"TOA", "TOPE"}); }
// Takes the first such frame, whatever its description says.
CID3TagUtils::Text CID3TagUtils::GetUserText() const { return frameText({"TXX", "TXXX"}, Description::kPlain); }

CID3TagUtils::Text CID3TagUtils::GetEncodedBy() const {
  const Text text = frameText({"TEN", "TENC"});
  // The name from version 2, filled up with a blank to the four letters of the later ones.
  return text ? text : frameText({{}, "TEN "});
}

CInterfacePtr<IPixmap> CID3TagUtils::GetPicture(int32_t type) const {
  // Version 2 is left out here, as its picture frame has another name and layout.
  const auto frame = frames_.hasShortNames() ? std::nullopt : frames_.find("APIC");
  if (!frame) return nullptr;
  ByteReader reader(*frame);
  const auto encoding = static_cast<Id3Encoding>(reader.u8());
  reader.zeroTerminatedText();  // Its media type, which is often wrong.
  const int32_t found = reader.u8();
  id3::skipText(encoding, reader);
  // Only the first picture frame is looked at: if its type is another one, the result is null even
  // if a later frame would match.
  const bool isWanted = reader.ok() && (type == kAnyPicture || type == found);
  const ErrorSilencer silence;
  return isWanted ? decodePicture(reader.rest()) : nullptr;
}
