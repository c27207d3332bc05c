/*
 * Gets texts, font names, linked files, picture digests and slide IDs out of a binary PowerPoint
 * document, a tree of records with eight-byte headers. Open() finds the newest edit and fills
 * directory_, which maps persist IDs to positions; the other queries depend on it.
 * findInDocument() reaches the lists in the document record, forEachPage() goes from their entries
 * through the directory to the pages, and forEachChild() walks the records in these for the
 * callers' lambdas. Visitors answer false to stop a walk. The list of pictures and their digests
 * are kept between calls.
 */
#include "plugins/sdk/presentation/powerpoint_reader.h"

#include <algorithm>
#include <unordered_set>

#include "base/security/md5.h"

namespace {

// Compared with the type field of the stored headers, so the values are fixed by the file format.
enum RecordType : uint16_t {
  kSlide = 1006,
  kSlideAtom = 1007,
  kNotes = 1008,
  kNotesAtom = 1009,
  kEnvironment = 1010,
  kSlidePersistAtom = 1011,
  kExternalObjects = 1033,
  kDrawingGroup = 1035,
  kShows = 1040,
  kSlidesOfShow = 1042,
  kFontCollection = 2005,
  kOutlineTextAtom = 3998,
  kTextHeaderAtom = 3999,
  kTextCharsAtom = 4000,
  kTextBytesAtom = 4008,
  kFontEntityAtom = 4023,
  kTextOfObject = 4026,
  kHyperlink = 4055,
  kSlideList = 4080,
  kUserEditAtom = 4085,
  kCurrentUserAtom = 4086,
  kAviMovie = 4102,
  kOtherMovie = 4103,
  kMidiSound = 4109,
  kCdSound = 4110,
  kEmbeddedSound = 4111,
  kLinkedSound = 4112,
  kPersistDirectoryAtom = 6002,
  kPictureEntry = 0xF007,
  kDrawingProperties = 0xF00B,
  kJpegPicture = 0xF01D,
  kPngPicture = 0xF01E,
  kPrintedJpegPicture = 0xF02A,
};

// The lists of slides and of notes pages have the same record type and differ only in the
// instance.
enum ListInstance : uint16_t { kSlides = 0, kNotesPages = 2 };

// Two bytes of version and instance, two of type and four of length.
constexpr uint64_t kHeaderSize = 8;
constexpr uint64_t kPageIDOffset = 12;  ///< In the entries of the lists of pages.
// From here to kLastTextType: values in the body of a kTextHeaderAtom, which say what the text in
// the record behind it is for.
constexpr uint32_t kTitle = 0;
constexpr uint32_t kNotesText = 2;
constexpr uint32_t kUnused = 3;
constexpr uint32_t kOther = 4;
constexpr uint32_t kHalfBody = 7;
constexpr uint32_t kLastTextType = 8;
constexpr std::u16string_view kLineBreak = u"\r\n";

// Notes are left out here because they have their own query; kOther counts, as it may hold text of
// a slide.
bool isSlideText(uint32_t type) { return type <= kLastTextType && type != kNotesText && type != kUnused; }

/// Of the coded picture: what programs write about it, or leave behind it, may change. Screenshots of one program begin
/// alike, so the whole of it counts.
class PictureDigest {
 public:
  PictureDigest() { MD5Init(&context_); }

  /// Up to `mark`, if there is one. False when the bytes can't be read.
  bool add(BlockReader& data, uint64_t position, uint64_t end, std::string_view mark = {}) {
    // Blocks overlap by one byte, which is enough for a mark of two. If "\xFF\xD9" begins at
    // 32766, the first block holds both bytes, as it reaches to 32767; if it begins at 32767, the
    // second block starts with it.
    constexpr uint64_t kStep = (32 << 10) - 1;
    for (; position < end; position += kStep) {
      // With one byte more, as a mark may begin at the end.
      const uint64_t count = std::min(end - position, kStep + 1);
      ByteReader block = data.at(position, count);
      const std::string_view coded = block.text(count);
      if (!block.ok()) return false;
      const size_t length = mark.empty() ? coded.npos : coded.find(mark);
      // The extra byte is not hashed here, since the next block begins with it. The mark itself
      // stays out of the digest.
      MD5Update(&context_, coded.data(), std::min({length, coded.size(), size_t{kStep}}));
      if (length != coded.npos) break;
    }
    return true;
  }

  // Closes the MD5 context, so nothing may be added afterwards.
  std::vector<uint8_t> finish() {
    MD5Digest digest;
    MD5Final(digest.data(), &context_);
    return {digest.begin(), digest.end()};
  }

 private:
  MD5_CTX context_;
};

// Steps from segment to segment up to the start of the scan and hashes only the coded data behind
// it, so edited metadata does not change the digest. An embedded preview lies in a skipped
// segment, and its end mark can't be taken for that of the picture.
std::vector<uint8_t> digestOfJpeg(BlockReader& data, uint64_t position, uint64_t end) {
  constexpr uint16_t kPicture = 0xFFDA;
  uint16_t marker = 0;
  for (position += 2; marker != kPicture;) {
    ByteReader segment = data.at(position, 4);
    segment.setOrder(ByteOrder::kBig);
    marker = segment.u16();
    // The stored length includes its own two bytes but not the marker: a segment at 2 with length
    // 16 is followed by one at 20. Each turn moves on by at least two bytes, so the loop ends.
    position += 2 + segment.u16();
    if (!segment.ok() || marker < 0xFF00 || position >= end) return {};
  }
  PictureDigest digest;
  // Coded data has a zero byte after each 0xFF that belongs to it, so the first such pair is the
  // real end mark.
  return digest.add(data, position, end, "\xFF\xD9") ? digest.finish() : std::vector<uint8_t>();
}

// Hashes the contents of the chunks that make up the picture, without their lengths and checksums.
// The digest therefore stays the same when a program divides the same coded data into other IDAT
// chunks or adds text chunks.
std::vector<uint8_t> digestOfPng(BlockReader& data, uint64_t position, uint64_t end) {
  constexpr uint64_t kAroundChunk = 12;
  PictureDigest digest;
  bool hasPicture = false;
  for (position += 8; position < end;) {
    ByteReader chunk = data.at(position, 8);
    chunk.setOrder(ByteOrder::kBig);
    const uint64_t length = chunk.u32();
    const std::string kind(chunk.text(4));
    if (kind.empty() || kind == "IEND") break;
    const uint64_t start = position + 8;
    const bool counts = kind == "IHDR" || kind == "PLTE" || kind == "IDAT";
    if (counts && !digest.add(data, start, std::min(start + length, end))) return {};
    hasPicture |= kind == "IDAT";
    // Around the contents lie four bytes each of length, kind and checksum.
    position += kAroundChunk + length;
  }
  return hasPicture ? digest.finish() : std::vector<uint8_t>();
}

// The break goes between lines only, so a text never begins with one.
void appendLine(std::u16string& text, std::u16string_view line) {
  if (!text.empty()) text += kLineBreak;
  text += line;
}

}  // namespace

std::optional<CMSPowerPointReader> CMSPowerPointReader::Open(const CStructStorage& storage) {
  constexpr uint32_t kPlainDocument = 0xE391C05F;
  const auto user = storage.OpenStream(u"Current User");
  auto document = storage.OpenStream(u"PowerPoint Document");
  if (!user || !document) return std::nullopt;
  // A temporary reader over the small stream, made only to use headerAt() on it.
  CMSPowerPointReader users(user);
  const auto atom = users.headerAt(0, users.document_.size());
  if (!atom || atom->isContainer || atom->type != kCurrentUserAtom) return std::nullopt;
  // Behind the first four bytes lie the mark that is tested next and the position of the newest
  // edit in the document stream.
  ByteReader fields = users.document_.at(atom->body, 12);
  fields.skip(4);
  if (fields.u32() != kPlainDocument) return std::nullopt;
  const uint32_t currentEdit = fields.u32();

  // Whether there is a stream of pictures is not checked here, as only the digests need it.
  CMSPowerPointReader reader(std::move(document), storage.OpenStream(u"Pictures"));
  return reader.BuildDirectory(currentEdit) ? std::optional(std::move(reader)) : std::nullopt;
}

/// What an older edit has stored counts only where no newer one has.
bool CMSPowerPointReader::BuildDirectory(uint32_t currentEdit) {
  // However the edits overlap in a damaged file, there are no more directories than fit into it.
  uint64_t left = document_.size();
  // An edit that names itself or a newer one as its predecessor would make the loop endless.
  std::unordered_set<uint32_t> seen;
  for (uint32_t position = currentEdit; position != 0 && seen.insert(position).second;) {
    const auto edit = headerAt(position, document_.size());
    if (!edit || edit->isContainer || edit->type != kUserEditAtom) break;
    // Behind the first eight bytes follow the positions of the previous edit and of this edit's
    // directory, then the ID of the document record.
    ByteReader fields = document_.at(edit->body, 20);
    fields.skip(8);
    position = fields.u32();
    const uint32_t directory = fields.u32();
    const uint32_t documentID = fields.u32();
    if (!fields.ok()) break;
    // True only for the newest edit, whose document record is the one that counts.
    if (seen.size() == 1) documentID_ = documentID;
    const uint32_t size = ReadPersistDirectoryAtom(directory);
    if (size == 0 || size > left) break;
    left -= size;
  }
  // A broken older edit ends the chain but does not undo what newer ones gave; opening fails only
  // when there is no entry at all.
  return !directory_.empty();
}

// Returns the size of the record with its header, which BuildDirectory() takes off its budget, or
// 0 when there is no directory at this position.
uint32_t CMSPowerPointReader::ReadPersistDirectoryAtom(uint32_t position) {
  constexpr uint32_t kIDBits = 20;
  const auto atom = headerAt(position, document_.size());
  if (!atom || atom->isContainer || atom->type != kPersistDirectoryAtom) return 0;
  ByteReader reader = document_.at(atom->body, atom->end - atom->body);
  while (reader.has(1, sizeof(uint32_t))) {
    const uint32_t run = reader.u32();
    // The lower 20 bits are the first ID and the upper 12 a count. 0x00300005 means that the next
    // three numbers are the positions of 5, 6 and 7.
    const uint32_t first = run & ((1u << kIDBits) - 1);
    for (uint32_t i = 0; i < run >> kIDBits && reader.has(1, sizeof(uint32_t)); ++i) {
      // try_emplace() keeps a present entry. As the newest edit is read first, this is what makes
      // it win. The number is read in either case, so the reader stays in step.
      directory_.try_emplace(first + i, reader.u32());
    }
  }
  return static_cast<uint32_t>(atom->end - atom->body + kHeaderSize);
}

/// A record that claims to be longer than its container ends with it.
std::optional<CMSPowerPointReader::RecordHeader> CMSPowerPointReader::headerAt(uint64_t position, uint64_t end) {
  // The first test must come first, or the subtraction could wrap.
  if (position > end || end - position < kHeaderSize) return std::nullopt;
  ByteReader reader = document_.at(position, kHeaderSize);
  // All of the lower four bits set mean a container; the upper twelve are the instance. 0x000F is
  // a container of instance 0, and 0x0020 an atom of instance 2.
  const uint16_t versionAndInstance = reader.u16();
  const uint16_t type = reader.u16();
  const uint64_t body = position + kHeaderSize;
  // Held in 64 bits, so that body + length can't wrap before it is cut to `end`.
  const uint64_t length = reader.u32();
  if (!reader.ok()) return std::nullopt;
  return RecordHeader{(versionAndInstance & 0xF) == 0xF, static_cast<uint16_t>(versionAndInstance >> 4), type, body,
                      std::min(body + length, end)};
}

/// Until the visitor answers false. An entered container is not visited, and its children count as the parent's.
void CMSPowerPointReader::forEachChild(const RecordHeader& parent, bool entersContainers, const Visitor& visit) {
  for (uint64_t position = parent.body;;) {
    const auto child = headerAt(position, parent.end);
    if (!child) return;
    // Entering a container just moves to its body. After its last child the position is that of
    // its next sibling, so the whole tree is walked without recursion or a stack. Each step passes
    // at least one header, so the walk ends even when all lengths are 0.
    const bool enters = child->isContainer && entersContainers;
    if (!enters && !visit(*child)) return;
    position = enters ? child->body : child->end;
  }
}

// Looks at direct children only and stops at the first match.
std::optional<CMSPowerPointReader::RecordHeader> CMSPowerPointReader::FindChildRecord(const RecordHeader& parent,
                                                                                      uint16_t type,
                                                                                      uint16_t instance) {
  std::optional<RecordHeader> found;
  forEachChild(parent, false, [&](const RecordHeader& child) {
    if (child.type == type && child.instance == instance) found = child;
    return !found;
  });
  return found;
}

std::optional<CMSPowerPointReader::RecordHeader> CMSPowerPointReader::findInDocument(uint16_t type, uint16_t instance) {
  const auto document = recordOf(documentID_);
  return document ? FindChildRecord(*document, type, instance) : std::nullopt;
}

// Positions come from the file and may be wrong; headerAt() answers nothing for those outside the
// document.
std::optional<CMSPowerPointReader::RecordHeader> CMSPowerPointReader::recordOf(uint32_t persistID) {
  const auto found = directory_.find(persistID);
  return found != directory_.end() ? headerAt(found->second, document_.size()) : std::nullopt;
}

// Gives the ID of the notes page that the slide's atom names, or 0 when the slide or its atom is
// not found. It searches the list of slides, for which forEachPage() does not call back here, so
// the two can't recurse for ever.
int32_t CMSPowerPointReader::notesOf(int32_t slideID) {
  constexpr uint64_t kNotesOffset = 16;
  int32_t notes = 0;
  const auto readAtom = [&](const RecordHeader& slide) {
    if (const auto atom = FindChildRecord(slide, kSlideAtom, 0)) notes = ReadSlideID(atom->body + kNotesOffset).id;
    return false;
  };
  forEachPage(kSlides, slideID, readAtom, [](const RecordHeader&) { return true; });
  return notes;
}

/// A single page is found in the list alone, since the pages themselves lie far apart.
void CMSPowerPointReader::forEachPage(uint16_t listInstance, std::optional<int32_t> slideID, const Visitor& visitPage,
                                      const Visitor& visitOther) {
  const auto list = findInDocument(kSlideList, listInstance);
  if (!list) return;
  // Pages that overlap, as they do only in a damaged file, could take for ever.
  uint64_t left = document_.size();
  std::unordered_set<uint32_t> seen;
  // Callers always pass the ID of a slide. For the list of notes it is first exchanged for the ID
  // of that slide's notes page, and 0 means that there is nothing to visit.
  const int32_t wantedID = slideID && listInstance == kNotesPages ? notesOf(*slideID) : slideID.value_or(0);
  if (slideID && wantedID == 0) return;
  bool isWanted = !slideID;
  forEachChild(*list, false, [&](const RecordHeader& child) {
    // Other records belong to the entry before them. When a single page is wanted, they are passed
    // on only after its entry was found and until the next entry ends the walk.
    if (child.type != kSlidePersistAtom) return !isWanted || visitOther(child);
    if (slideID) {
      if (isWanted) return false;  // That was the one.
      isWanted = ReadSlideID(child.body + kPageIDOffset).id == wantedID;
      if (!isWanted) return true;
    }
    ByteReader atom = document_.at(child.body, sizeof(uint32_t));
    const uint32_t id = atom.u32();
    const auto page = atom.ok() ? recordOf(id) : std::nullopt;
    // An entry without a record, or one that names a page again, is skipped, and the walk goes on.
    if (!page || !seen.insert(id).second) return true;
    // Unlike a skipped entry, this ends the walk: the pages visited would together be larger than
    // the document.
    if (page->end - page->body > left) return false;
    left -= page->end - page->body;
    // A page of the wrong type is passed over without a visit.
    return page->type != (listInstance == kSlides ? kSlide : kNotes) || visitPage(*page);
  });
}

// Gives an empty text for a record of any other type, so callers may pass whatever follows a
// header.
std::u16string CMSPowerPointReader::ReadTextAtom(const RecordHeader& record) {
  ByteReader body = document_.at(record.body, record.end - record.body);
  if (record.type == kTextCharsAtom) {
    const std::u16string text = body.utf16(body.remaining() / 2);
    return text.substr(0, text.find(u'\0'));
  }
  // Each byte is the lower half of a Unicode character.
  std::u16string text;
  if (record.type == kTextBytesAtom) {
    for (const uint8_t byte : body.rest()) text += static_cast<char16_t>(byte);
  }
  return text;
}

/// The text that a header announces; empty when the next record is none.
std::u16string CMSPowerPointReader::textAfter(const RecordHeader& header) {
  // The end of the surrounding container is not known here, so the search is bounded by the
  // document.
  const auto next = headerAt(header.end, document_.size());
  return next ? ReadTextAtom(*next) : std::u16string();
}

// On a slide all texts count, on a notes page only the first one marked as notes. Containers are
// entered, since the texts lie deep within the shapes.
std::u16string CMSPowerPointReader::ReadSlideText(const RecordHeader& page) {
  std::u16string text;
  std::u16string halves;  // These come before whatever follows them, the last one first.
  const bool isNotes = page.type == kNotes;
  bool hasNotes = false;
  std::u16string unmarked;  // LibreOffice does not say which text on the page is the notes; it is the first.
  const auto flushHalves = [&] {
    if (!halves.empty()) appendLine(text, std::exchange(halves, {}));
  };
  forEachChild(page, true, [&](const RecordHeader& record) {
    if (record.type != kTextHeaderAtom) return true;
    ByteReader body = document_.at(record.body, sizeof(uint32_t));
    const uint32_t type = body.u32();
    if (isNotes && type == kOther && unmarked.empty()) unmarked = textAfter(record);
    if (!body.ok() || !(isNotes ? type == kNotesText : isSlideText(type))) return true;
    // Set even when the marked text turns out empty, so an empty note is not replaced by some
    // other text on the page.
    hasNotes = isNotes;
    const std::u16string found = textAfter(record);
    if (type == kHalfBody) {
      // Each half goes in front of those before it: halves A and B followed by a text C come out
      // as B, A, C.
      halves = halves.empty() ? found : found + std::u16string(kLineBreak) + halves;
      return true;
    }
    flushHalves();
    appendLine(text, found);
    return !isNotes;
  });
  flushHalves();
  return isNotes && !hasNotes ? unmarked : text;
}

// The limit counts UTF-16 units of text without the line breaks added here. With a limit of 10 and
// a first text of 8, two units of the next are taken and the walk stops.
CXString CMSPowerPointReader::GetSlideText(uint32_t limit) {
  std::u16string text;
  size_t left = limit;
  const auto append = [&](std::u16string_view found, bool onNewLine) {
    if (found.empty()) return left > 0;
    if (onNewLine && !text.empty()) text += kLineBreak;
    text += found.substr(0, left);
    left -= std::min(left, found.size());
    return left > 0;
  };
  if (limit == 0) return {};
  forEachPage(
      kSlides, {}, [&](const RecordHeader& page) { return append(ReadSlideText(page), true); },
      [&](const RecordHeader& outline) {
        if (outline.type != kTextHeaderAtom) return true;
        ByteReader body = document_.at(outline.body, sizeof(uint32_t));
        const uint32_t type = body.u32();
        // Texts can also lie in the list itself, behind the entry of their slide. There only a
        // title begins a new line; the others are joined to what is there.
        return !body.ok() || !isSlideText(type) || append(textAfter(outline), type == kTitle);
      });
  return text;
}

/// A shape holds its text, or the number of one in the outline that follows the slide in the list.
void CMSPowerPointReader::appendShapeText(const RecordHeader& page, std::span<const std::u16string> outline,
                                          std::u16string& text) {
  constexpr char16_t kBreakInParagraph = u'\v';
  forEachChild(page, true, [&](const RecordHeader& record) {
    if (record.type != kTextHeaderAtom && record.type != kOutlineTextAtom) return true;
    ByteReader body = document_.at(record.body, sizeof(uint32_t));
    const uint32_t value = body.u32();
    if (!body.ok()) return true;
    std::u16string found;
    if (record.type == kOutlineTextAtom) {
      // The number counts the outline texts of this slide from 0; one without a match adds
      // nothing.
      if (value < outline.size()) found = outline[value];
    } else if (isSlideText(value)) {
      found = textAfter(record);
    }
    std::ranges::replace(found, kBreakInParagraph, u'\r');
    if (!found.empty()) appendLine(text, found);
    return true;
  });
}

// The outline texts of a slide come after its entry in the list, so a slide can't be handled when
// it is visited. It is kept until the next page arrives or the walk is over.
CXString CMSPowerPointReader::GetShapeText(std::optional<int32_t> slideID) {
  std::u16string text;
  std::optional<RecordHeader> slide;
  std::vector<std::u16string> outline;
  const auto finishSlide = [&] {
    if (slide) appendShapeText(*slide, outline, text);
    outline.clear();
  };
  forEachPage(
      kSlides, slideID,
      [&](const RecordHeader& page) {
        finishSlide();
        slide = page;
        return true;
      },
      [&](const RecordHeader& other) {
        // Texts of all types go in, empty ones too, because shapes refer to them by their place in
        // this list.
        if (other.type == kTextHeaderAtom) outline.push_back(textAfter(other));
        return true;
      });
  // No further page comes after the last slide, so it has to be finished here.
  finishSlide();
  return text;
}

CXString CMSPowerPointReader::GetNotesText(uint32_t limit, std::optional<int32_t> slideID) {
  std::u16string text;
  size_t left = limit;
  if (limit == 0) return {};
  forEachPage(
      kNotesPages, slideID,
      [&](const RecordHeader& page) {
        const std::u16string found = ReadSlideText(page);
        // As in GetSlideText(), the breaks between pages do not count towards the limit.
        if (!found.empty()) appendLine(text, std::u16string_view(found).substr(0, left));
        left -= std::min(left, found.size());
        return left > 0;
      },
      [](const RecordHeader&) { return true; });
  return text;
}

CXString CMSPowerPointReader::GetFontNames() {
  std::u16string names;
  const auto environment = findInDocument(kEnvironment, 0);
  const auto fonts = environment ? FindChildRecord(*environment, kFontCollection, 0) : std::nullopt;
  if (!fonts) return {};
  forEachChild(*fonts, false, [&](const RecordHeader& font) {
    if (font.type != kFontEntityAtom) return true;
    ByteReader body = document_.at(font.body, font.end - font.body);
    const std::u16string name = body.utf16(body.remaining() / 2);
    // The whole body is read as text; cutting at the first zero drops whatever the record holds
    // behind the name.
    appendLine(names, name.substr(0, name.find(u'\0')));
    return true;
  });
  return names;
}

/// Each property takes six bytes; the texts that do not fit in there follow behind the last one.
CXString CMSPowerPointReader::ReadLink(const RecordHeader& properties) {
  constexpr uint16_t kIsLong = 0x8000;
  constexpr uint16_t kNumber = 0x3FFF;
  constexpr uint16_t kPictureName = 0x105;
  constexpr uint16_t kPictureFlags = 0x106;
  constexpr uint32_t kIsLinked = 8;
  constexpr uint16_t kNothingElse = 3;  // Some programs store no flag, and then the link alone.
  constexpr uint64_t kPropertySize = 6;
  ByteReader body = document_.at(properties.body, properties.end - properties.body);
  const ByteSpan all = body.rest();
  ByteReader table(all);
  // The instance is the number of properties, so with three of them the texts begin at byte 18. If
  // the first text takes 20 bytes, the next one begins at 38.
  uint64_t text = properties.instance * kPropertySize;
  std::u16string name;
  bool isLinked = properties.instance == kNothingElse;
  // The test of `text` keeps the subspan() below within the body, whatever lengths the file
  // claims.
  for (uint16_t i = 0; i < properties.instance && table.has(1, kPropertySize) && text <= all.size(); ++i) {
    const uint16_t property = table.u16();
    const uint32_t value = table.u32();
    // The flags may come before or after the name, so whether the name counts is decided only at
    // the end.
    if ((property & kNumber) == kPictureFlags) isLinked |= (value & kIsLinked) != 0;
    if ((property & kIsLong) == 0) continue;
    // For a property with a text the value is its size in bytes, hence the half for UTF-16 units.
    if ((property & kNumber) == kPictureName) name = ByteReader(all.subspan(text)).utf16(value / 2);
    text += value;
  }
  return isLinked ? name.substr(0, name.find(u'\0')) : std::u16string();
}

// One entry for each shape with a link, in the order of the slides, so a file used twice is listed
// twice.
std::vector<CXString> CMSPowerPointReader::GetLinkedFiles(std::optional<int32_t> slideID) {
  std::vector<CXString> files;
  const auto ReadSlideLinks = [&](const RecordHeader& slide) {
    forEachChild(slide, true, [&](const RecordHeader& record) {
      if (record.type != kDrawingProperties) return true;
      if (CXString name = ReadLink(record); !name.isEmpty()) files.push_back(std::move(name));
      return true;
    });
    return true;
  };
  forEachPage(kSlides, slideID, ReadSlideLinks, [](const RecordHeader&) { return true; });
  return files;
}

// Positions of the entry bodies in stored order, which must be kept: shapes name a picture by its
// place here.
const std::vector<uint64_t>& CMSPowerPointReader::pictures() {
  if (pictures_) return *pictures_;
  // Set before the search, so a document without pictures is looked through only once.
  pictures_.emplace();
  if (const auto group = findInDocument(kDrawingGroup, 0)) {
    forEachChild(*group, true, [&](const RecordHeader& record) {
      if (record.type == kPictureEntry) pictures_->push_back(record.body);
      return true;
    });
  }
  return *pictures_;
}

// Keyed by the position in the stream of pictures, so entries that share a picture cost one
// reading. An empty digest is kept as well, and a picture that failed is not tried again.
const std::vector<uint8_t>& CMSPowerPointReader::digestOfPhoto(uint64_t entry) {
  constexpr uint64_t kPlaceOffset = 28;
  const uint32_t position = document_.at(entry + kPlaceOffset, sizeof(uint32_t)).u32();
  const auto [digest, isNew] = photoDigests_.try_emplace(position);
  if (isNew) digest->second = digestPhotoAt(position);
  return digest->second;
}

// Empty for anything but JPEG and PNG. Before the coded picture lie the record header, one or two
// digests and one byte, so it begins 25 or 41 bytes after the record; the lowest bit of the
// instance tells which.
std::vector<uint8_t> CMSPowerPointReader::digestPhotoAt(uint64_t position) {
  constexpr uint64_t kProgramDigest = 16;
  ByteReader header = pictureData_.at(position, kHeaderSize);
  const uint16_t versionAndInstance = header.u16();
  const uint16_t type = header.u16();
  const uint64_t length = header.u32();
  const bool isJpeg = type == kJpegPicture || type == kPrintedJpegPicture;
  if (!header.ok() || (!isJpeg && type != kPngPicture) || length > unreadPictures_) return {};
  // All pictures share this budget, so records that overlap in a damaged file can't make the
  // reading endless.
  unreadPictures_ -= length;
  const uint64_t end = std::min(position + kHeaderSize + length, pictureData_.size());
  // One digest or two of the program's own, and a mark.
  position += kHeaderSize + kProgramDigest * (1 + (versionAndInstance >> 4 & 1)) + 1;
  return isJpeg ? digestOfJpeg(pictureData_, position, end) : digestOfPng(pictureData_, position, end);
}

std::vector<uint8_t> CMSPowerPointReader::GetPictureDigests(int32_t slideID) {
  constexpr uint64_t kDigestOffset = 2;
  constexpr uint64_t kDigestSize = 16;
  constexpr uint16_t kNumber = 0x3FFF;
  constexpr uint16_t kPicture = 0x0104;
  constexpr uint16_t kFillPicture = 0x0186;
  // The shapes have numbers in the list of all pictures, from 1.
  std::vector<uint32_t> shown;
  const auto readShapes = [&](const RecordHeader& slide) {
    forEachChild(slide, true, [&](const RecordHeader& record) {
      if (record.type != kDrawingProperties) return true;
      ByteReader table = document_.at(record.body, record.end - record.body);
      for (uint16_t i = 0; i < record.instance && table.has(1, sizeof(uint16_t) + sizeof(uint32_t)); ++i) {
        // The two upper bits are flags and not part of the number, so they are removed before the
        // comparison.
        const uint16_t property = table.u16() & kNumber;
        const uint32_t value = table.u32();
        if (property == kPicture || property == kFillPicture) shown.push_back(value);
      }
      return true;
    });
    return true;
  };
  forEachPage(kSlides, slideID, readShapes, [](const RecordHeader&) { return true; });
  // Programs have digests of their own for all pictures, and give these anew.
  std::vector<uint8_t> ofPhotos;
  std::vector<uint8_t> ofProgram;
  for (const uint32_t number : shown) {
    // 0 names no picture, and a number past the list can only come from a damaged file; as numbers
    // start at 1, the index is one less.
    if (number == 0 || number > pictures().size()) continue;
    const uint64_t entry = pictures()[number - 1];
    const auto& photo = digestOfPhoto(entry);
    ofPhotos.insert(ofPhotos.end(), photo.begin(), photo.end());
    const ByteReader digest = document_.at(entry + kDigestOffset, kDigestSize);
    // Collected for each picture, also for kinds that digestPhotoAt() does not handle.
    ofProgram.insert(ofProgram.end(), digest.rest().begin(), digest.rest().end());
  }
  // The two sorts are never mixed: a single digest of a photo is enough to leave out those of the
  // program.
  return ofPhotos.empty() ? ofProgram : ofPhotos;
}

// The position goes along with the ID, so a caller knows where in the document stream the number
// is stored.
CMSPowerPointReader::SlideID CMSPowerPointReader::ReadSlideID(uint64_t position) {
  ByteReader id = document_.at(position, sizeof(int32_t));
  return {id.i32(), position};
}

// Taken from the entries alone, without a look at the pages, so an entry whose page can't be found
// is included.
std::vector<CMSPowerPointReader::SlideID> CMSPowerPointReader::GetSlideIDs() {
  std::vector<SlideID> ids;
  const auto list = findInDocument(kSlideList, kSlides);
  if (!list) return ids;
  forEachChild(*list, false, [&](const RecordHeader& child) {
    if (child.type == kSlidePersistAtom) ids.push_back(ReadSlideID(child.body + kPageIDOffset));
    return true;
  });
  return ids;
}

std::vector<CMSPowerPointReader::SlideID> CMSPowerPointReader::GetSlideIDsOfNotes() {
  std::vector<SlideID> ids;
  const auto visitNotes = [&](const RecordHeader& page) {
    // The atom of a notes page begins with the ID of the slide that it belongs to.
    if (const auto atom = FindChildRecord(page, kNotesAtom, 0)) ids.push_back(ReadSlideID(atom->body));
    return true;
  };
  forEachPage(kNotesPages, {}, visitNotes, [](const RecordHeader&) { return true; });
  return ids;
}

std::vector<CMSPowerPointReader::SlideID> CMSPowerPointReader::GetSlideIDsOfShows() {
  std::vector<SlideID> ids;
  const auto shows = findInDocument(kShows, 0);
  if (!shows) return ids;
  forEachChild(*shows, true, [&](const RecordHeader& record) {
    if (record.type != kSlidesOfShow) return true;
    // The body is a plain row of 32-bit IDs. An incomplete one at the end is ignored: ten bytes
    // hold two.
    for (uint64_t at = record.body; at + sizeof(int32_t) <= record.end; at += sizeof(int32_t)) {
      ids.push_back(ReadSlideID(at));
    }
    return true;
  });
  return ids;
}

std::vector<CMSPowerPointReader::SlideLink> CMSPowerPointReader::GetSlideLinks() {
  constexpr uint16_t kFile = 1;
  constexpr uint16_t kPlaceInFile = 3;
  std::vector<SlideLink> links;
  const auto objects = findInDocument(kExternalObjects, 0);
  if (!objects) return links;
  forEachChild(*objects, false, [&](const RecordHeader& object) {
    // The instance tells what a text of the link is. One that names a file leads out of this
    // document and is skipped; of the others, those with a place are kept.
    if (object.type != kHyperlink || FindChildRecord(object, kTextOfObject, kFile)) return true;
    if (const auto place = FindChildRecord(object, kTextOfObject, kPlaceInFile)) {
      ByteReader text = document_.at(place->body, place->end - place->body);
      links.push_back({text.utf16(text.remaining() / 2), place->body});
    }
    return true;
  });
  return links;
}

bool CMSPowerPointReader::HasMediaOfPowerPoint() {
  const auto objects = findInDocument(kExternalObjects, 0);
  bool has = false;
  // Looks at the first text in the movie's record only. A movie without one has an empty link,
  // which begins with neither prefix and so counts.
  const auto hasForeignLink = [this](const RecordHeader& movie) {
    std::u16string link;
    forEachChild(movie, true, [&](const RecordHeader& record) {
      if (record.type != kTextOfObject) return true;
      ByteReader text = document_.at(record.body, record.end - record.body);
      link = text.utf16(text.remaining() / 2);
      return false;
    });
    return !link.starts_with(u"file:") && !link.starts_with(u'/');
  };
  const auto visit = [&](const RecordHeader& object) {
    // Sounds of these four types count in any case, movies only by their link.
    switch (object.type) {
      case kMidiSound:
      case kCdSound:
      case kEmbeddedSound:
      case kLinkedSound:
        has = true;
        break;
      case kAviMovie:
      case kOtherMovie:
        has = hasForeignLink(object);
        break;
    }
    // The first hit ends the walk, so a later movie can't set the result back to false.
    return !has;
  };
  if (objects) forEachChild(*objects, false, visit);
  return has;
}
