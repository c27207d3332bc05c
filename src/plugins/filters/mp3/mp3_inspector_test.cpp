/*
 * Feeds the MP3 filter with files, most of them put together byte by byte, and checks the record
 * it fills. Small builders make frames, put them into a tag and set that before or behind a stub
 * of sound; read() then hands the bytes to the filter as an asset in memory. Fixture files and a
 * sound generated by a tool serve where real audio or a stored cover matters. The tests share
 * constants but no state, so they can run in any order.
 */
#include "plugins/filters/mp3/mp3_inspector.h"

#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/plugins/movie_object.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using namespace sound_field_uid;
using namespace std::string_literals;
using Bytes = std::vector<uint8_t>;

constexpr GUID kYear = "D9C43856-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kComment = "7E5DD21C-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kBitRate = "7E5DD222-A595-11D4-B6BD-0080AD7830A1"_guid;
constexpr GUID kURL = "BEBB6E50-E83A-11D3-9010-0080AD80C556"_guid;

/// The header of a frame with 128 kbit/s, and no sound that could be played.
const std::string kSound = "\xFF\xFB\x90\x64" + std::string(1600, 'x');

// An empty pointer means that the filter refused the bytes, so callers check the result before
// they look at a field.
CInterfacePtr<NotingRecord> read(std::string_view file) {
  return readWith(loadFilter(CLSID_Mp3Inspector), memoryAsset(u"a.mp3", bytesOf(file)));
}

// Writes four groups of bits, highest first, one to a byte. With 8 bits 200 becomes 0, 0, 0, 200;
// with 7 bits it becomes 0, 0, 1, 72, since 200 = 1 * 128 + 72. Groups of 7 bits hold values below
// 2^28.
std::string number(uint32_t value, int bits = 8) {
  std::string bytes;
  for (int place = 3; place >= 0; --place) bytes += static_cast<char>(value >> place * bits & ((1 << bits) - 1));
  return bytes;
}

// The ten-byte frame header of versions 3 and 4, then the content. Version 2 has shorter names and
// sizes and no flags, so tests for it write their frames by hand. The flags given here go into the
// second flag byte.
std::string frame(const std::string& name, const std::string& content, int sizeBits = 8, char flags = 0) {
  return name + number(static_cast<uint32_t>(content.size()), sizeBits) + '\0' + flags + content;
}

// The size in a tag's header is in groups of 7 bits in each version, and does not count the ten
// bytes of the header itself.
std::string tag(char version, char flags, const std::string& body) {
  return "ID3"s + version + '\0' + flags + number(static_cast<uint32_t>(body.size()), 7) + body;
}

// Puts a zero behind each 0xFF, so that FF E0 FF 00 becomes FF 00 E0 FF 00 00. The step of 2
// passes over the 0xFF and the zero just added.
std::string unsynchronised(std::string bytes) {
  for (size_t place = 0; (place = bytes.find('\xFF', place)) != bytes.npos; place += 2)
    bytes.insert(place + 1, 1, '\0');
  return bytes;
}

// The tag of 128 bytes at the end of a file: 3 for the mark, 124 for the title and the zeros
// behind it, 1 for the genre. The title must not exceed 124 bytes, or the count of zeros wraps
// around.
std::string shortTag(const std::string& title, char genre) {
  return "TAG" + title + std::string(124 - title.size(), '\0') + genre;
}

TEST(Mp3Filter, ReadsTheTagsOfOtherPrograms) {
  struct Case {
    const char* file;
    CXString title;
    CXString album;
    CXString year;
    CXString comment;
    Bytes cover;
  };
  // The two files with newer tags carry this title in different encodings and must yield the same
  // text.
  const CXString russian = u"Прелюдия";
  for (const Case& each : {Case{"utf8", russian, u"Live", u"2004", {}, {255, 0, 0}},
                           {"utf16", russian, u"Live", u"2004", u"Good", {0, 255, 0}},
                           {"version1", u"Prelude", {}, {}, {}, {}}}) {
    SCOPED_TRACE(each.file);
    const auto record = read(readTestFile(MP3_FIXTURES "/"s + each.file + ".mp3"));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kTitle], each.title);
    EXPECT_EQ(record->texts[kAuthor], u"Ana Ríos");
    EXPECT_EQ(record->texts[kGenre], u"Rock");
    EXPECT_EQ(record->texts[kAlbum], each.album);
    EXPECT_EQ(record->texts[kYear], each.year);
    EXPECT_EQ(record->texts[kComment], each.comment);
    EXPECT_NEAR(record->numbers[kDuration], 0.36, 0.15);
    const ReadPixels thumbnail(record->pictures[kThumbnail]);
    // A case without a cover skips the comparison. The tolerance is there because lossy pictures
    // do not give back exact colours.
    EXPECT_TRUE(each.cover.empty() || largestDifference(thumbnail.at(12, 12), each.cover) < 12);
  }
}

TEST(Mp3Filter, FindsTheTitleInEveryFormOfTag) {
  // The leading zero byte announces Latin letters. The suffix s keeps it in the string, which
  // would otherwise end there.
  const std::string title = frame("TIT2", "\0One"s);
  // Longer than 127 bytes, so that the two ways to write its size differ. A reader that took the
  // wrong one would miss the title behind this frame.
  const std::string owner(200, 'o');
  // The extended header of version 3 leaves its own four size bytes out of the 6, while that of
  // version 4 counts them, hence six bytes behind the one and two behind the other. Flags 3 on a
  // frame announce both unsynchronised content and a length in front of it: 9 bytes once the added
  // zero is gone. The footer is ten bytes that the tag's size leaves out. With two tags in a row,
  // the first one's title counts.
  const std::pair<const char*, std::string> tags[] = {
      {"version 2", tag(2, 0, "TT2\0\0\4\0One"s)},
      {"sizes in groups of 7 bits", tag(4, 0, frame("PRIV", owner, 7) + title)},
      {"plain sizes in version 4", tag(4, 0, frame("PRIV", owner, 8) + title)},
      {"extended header 3", tag(3, 0x40, number(6) + std::string(6, '\0') + title)},
      {"extended header 4", tag(4, 0x40, number(6) + "\1\0"s + title)},
      {"unsynchronised 3", tag(3, '\x80', unsynchronised(frame("PRIV", "\xFF\xE0\xFF\0"s) + title))},
      {"unsynchronised 4", tag(4, 0, frame("TIT2", number(9) + unsynchronised("\1\xFF\xFEO\0n\0e\0"s), 8, 3))},
      {"big-endian", tag(4, 0, frame("TIT2", "\2\0O\0n\0e"s))},
      {"little-endian", tag(4, 0, frame("TIT2", "\2O\0n\0e\0"s))},
      {"padded", tag(3, 0, title + std::string(30, '\0')) + std::string(70000, '\0')},
      {"with footer", tag(4, 0x10, title) + "3DI" + std::string(7, '\4')},
      {"in front of another", tag(3, 0, title) + tag(4, 0, frame("TIT2", "\0Old"s))},
  };
  for (const auto& [name, bytes] : tags) {
    SCOPED_TRACE(name);
    const auto record = read(bytes + kSound);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kTitle], u"One");
  }
}

TEST(Mp3Filter, ReadsWhatProgramsWriteWhereLatinLettersAreAnnounced) {
  // The same word in UTF-8 and in Latin-1, then one with bytes 0x92 and 0x96, which are a quote
  // and a dash in Windows-1252 but control characters in Latin-1.
  const std::pair<std::string, CXString> cases[] = {{"M\xC3\xB6we", u"M\u00F6we"},
                                                    {"M\xF6we", u"M\u00F6we"},
                                                    {"Don\x92t \x96 M\xF6we", u"Don\u2019t \u2013 M\u00F6we"}};
  for (const auto& [name, title] : cases) {
    // Each name goes once into a frame whose encoding byte says Latin, and once into the short
    // tag, which cannot name an encoding.
    for (const std::string& file : {tag(3, 0, frame("TIT2", '\0' + name)) + kSound, kSound + shortTag(name, 0)}) {
      const auto record = read(file);
      ASSERT_TRUE(record);
      EXPECT_EQ(record->texts[kTitle], title);
    }
  }
}

TEST(Mp3Filter, TakesTheCommentOfAPersonNotThatOfAPlayer) {
  // A comment holds an encoding, a language of three letters, a description, a zero and the text.
  // This one is described as iTunNORM and stands first, so taking simply the first comment would
  // show its numbers.
  const std::string numbers = frame("COMM", "\0engiTunNORM\0 000002B4 00000311"s);
  // In UTF-16 the empty description and the text have a byte order mark each, and the description
  // ends with two zero bytes.
  const std::string marked = frame("COMM", "\1eng\xFF\xFE\0\0\xFF\xFEM\0y\0"s);
  // Numbers alone leave the comment empty, while another description, such as "mood", does not
  // keep its text from being shown.
  const std::pair<std::string, CXString> cases[] = {
      {numbers + frame("COMM", "\0eng\0My"s), u"My"},
      {numbers + marked, u"My"},
      {numbers, {}},
      {numbers + frame("COMM", "\0engmood\0Calm"s), u"Calm"},
  };
  for (const auto& [frames, expected] : cases) {
    const auto record = read(tag(3, 0, frames) + kSound);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kComment], expected);
  }
}

TEST(Mp3Filter, JoinsTheValuesOfAFrameWhereTheVersionKnowsSeveral) {
  // The zero at the end must not add an empty value, which would show as a slash behind "Ben".
  const std::string latin = "\0Ana\0Ben\0"s;
  const std::string marked = "\1\xFE\xFF\0A\0n\0a\0\0"s;
  // An empty value between two others is dropped. In UTF-16 a second value without a mark keeps
  // the byte order of the first, and one with its own mark may change it. Version 3 ends the text
  // at the first zero.
  const std::tuple<char, std::string, CXString> cases[] = {
      {4, latin, u"Ana/Ben"},
      {4, "\3Ana\0\0Ben"s, u"Ana/Ben"},
      {4, marked + "\0B\0e\0n"s, u"Ana/Ben"},
      {4,
       marked + "\xFF\xFE"
                "B\0e\0n\0"s,
       u"Ana/Ben"},
      {3, latin, u"Ana"},
  };
  for (const auto& [version, content, artist] : cases) {
    // The literal is split before 17 because "\017" would be a single character.
    const auto record = read(tag(version, 0,
                                 frame("TPE1", content) + frame("TCON",
                                                                "\0"
                                                                "17\0Polka"s)) +
                             kSound);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kAuthor], artist);
    EXPECT_EQ(record->texts[kGenre], version == 4 ? u"Rock/Polka" : u"Rock");
  }
}

TEST(Mp3Filter, ShowsCoversOfOldTags) {
  const Bytes red = makePicture("-size 24x24 xc:red", "jpg");
  // A cover in version 2: encoding, three letters for the format, the kind of picture, an empty
  // description with its zero, then the picture.
  const std::string content = "\0JPG\3\0"s + std::string(red.begin(), red.end());
  // Sizes in version 2 have three bytes, so the highest of the four is dropped; the picture must
  // stay below 16 MiB.
  const std::string size = number(static_cast<uint32_t>(content.size())).substr(1);
  const std::string sound = readTestFile(MP3_FIXTURES "/version1.mp3");
  const auto record = read(tag(2, 0, "PIC" + size + content) + sound);
  ASSERT_TRUE(record);
  EXPECT_LT(largestDifference(ReadPixels(record->pictures[kThumbnail]).at(9, 9), Bytes{255, 0, 0}), 12);
}

TEST(Mp3Filter, PassesOverFramesThatItCannotRead) {
  // In order: a frame flagged as compressed, an empty one, half a byte order mark, a language cut
  // short, a picture without data and an unknown encoding. The last frame is sound, with a
  // description in UTF-16 and an address in Latin letters, and shows that reading goes on behind
  // the others.
  const std::string frames = frame("TIT2", "\0Packed"s, 8, '\x80') + frame("TPE1", "") + frame("TALB", "\1\xFF"s) +
                             frame("COMM", "\0en"s) + frame("APIC", "\0image/jpeg"s) + frame("TCOP", "\7x"s) +
                             frame("WXXX", "\1\xFF\xFEH\0\0\0http://a"s);
  // The short tag fills in the title that the packed frame could not give; its text ends at the
  // first zero.
  const auto record = read(tag(3, 0, frames) + kSound + shortTag("Short\0Rest"s, 17));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kTitle], u"Short");
  EXPECT_EQ(record->texts[kURL], u"http://a");
  // Counts instead of looking up, since a lookup would add an empty text and hide whether the
  // filter had set the field.
  EXPECT_EQ(record->texts.count(kAuthor) + record->texts.count(kAlbum) + record->texts.count(kCopyrightNotice), 0u);
  // The broken cover still leaves a thumbnail, the picture for sounds without one.
  EXPECT_TRUE(record->pictures[kThumbnail]);
}

TEST(Mp3Filter, NamesGenresByTheirNumbers) {
  // A known number wins over the text behind it, so "(4)Eurodisco" is Disco. The names end at 147;
  // higher numbers, even one too large for 32 bits, come out as Blues, which is also genre 0 in
  // the short tag used here. What is no number in closed brackets is shown as stored.
  for (const auto& [stored, shown] : {std::pair("(17)"s, u"Rock"),
                                      {"17", u"Rock"},
                                      {"(4)Eurodisco", u"Disco"},
                                      {"84", u"Fusion"},
                                      {"147", u"Synthpop"},
                                      {"148", u"Blues"},
                                      {"(99999999999)", u"Blues"},
                                      {"(-5)", u"(-5)"},
                                      {"(Rock", u"(Rock"}}) {
    const auto record = read(tag(3, 0, frame("TCON", '\0' + stored)) + kSound + shortTag("", 0));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kGenre], shown) << stored;
  }
}

TEST(Mp3Filter, RefusesWhatIsNoMp3) {
  const std::string title = tag(3, 0, frame("TIT2", "\0One"s));
  // Most cases begin with a valid tag, so the refusal has to come from what follows it. The tiny
  // file has a good header but nothing behind it.
  for (const auto& [name, file] : {std::pair("AAC", title + "\xFF\xF1\x50\x80" + kSound),
                                   {"junk before the sound", title + "x" + kSound},
                                   {"only a tag", title + std::string(500, '\0')},
                                   {"a tag that is cut short", title.substr(0, 15) + std::string(200, 'x')},
                                   {"tiny", "\xFF\xFB\x90\x64"s},
                                   {"MPEG 2.5", "\xFF\xE3" + kSound}}) {
    EXPECT_FALSE(read(file)) << name;
  }
  // Refusing a file is an ordinary answer and must leave no error pending for the caller.
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(Mp3Filter, MeasuresSoundsOfVariableBitRateAndHandsThemToPlayers) {
  const TempFolder folder;
  // A tone needs few bits and noise many, so the bit rate of the first frame says little about the
  // whole 40 seconds.
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "sine=d=30", "-f", "lavfi", "-i", "anoisesrc=d=10",
           "-filter_complex", "[0][1]concat=n=2:v=0:a=1", "-q:a", "5", folder / "a.mp3"});
  const std::string file = folder.read("a.mp3");
  const auto record = read(file);
  ASSERT_TRUE(record);
  EXPECT_NEAR(record->numbers[kDuration], 40, 0.1);
  // The average in kbit/s, at 125 bytes to a kilobit: 500000 bytes in 40 seconds would be 100.
  EXPECT_NEAR(record->numbers[kBitRate], file.size() / 40.0 / 125, 1);
  EXPECT_EQ(record->numbers[kSampleRate], 44100);

  const auto filter = loadFilter(CLSID_Mp3Inspector);
  const auto asset = memoryAsset(u"a.mp3", bytesOf(file));
  CInterfacePtr<IQuickTimeMovie> movie;
  media::Movie* opened = nullptr;
  ASSERT_OK(filter->GetAssetObject(asset, 0, IQuickTimeMovie::kIID, 0, 0, movie.outVoid()));
  EXPECT_OK(movie->GetMovie(&opened));
  EXPECT_TRUE(opened);
  CInterfacePtr<IActiveMovie> path;
  // The same asset in memory that opens as a QuickTime movie must give E_FAIL for this interface.
  EXPECT_EQ(filter->GetAssetObject(asset, 0, IActiveMovie::kIID, 0, 0, path.outVoid()), E_FAIL);
}

}  // namespace
