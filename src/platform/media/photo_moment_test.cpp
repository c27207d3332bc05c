/*
 * Tests the moments on files made by real tools and on texts alone. The first test makes a JPEG, a
 * TIFF and a movie with command-line programs, edits the photos step by step and checks after each
 * step whether the moment stayed or changed. A photo made of boxes is put together by hand around
 * the TIFF file, which serves as its Exif data. The second test compares one full moment with
 * shortened and altered ones. It needs convert, exiftool and ffmpeg.
 */
#include "platform/media/photo_moment.h"

#include <gtest/gtest.h>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace std::string_literals;
using namespace std::string_view_literals;

// Writes the size into the last of its four bytes, so a box with its header must stay below 256
// bytes. The largest one here, "meta", has 112.
std::string box(const std::string& type, const std::string& content) {
  return "\0\0\0"s + static_cast<char>(8 + content.size()) + type + content;
}

/// As HEIC and AVIF files are: the picture is the first part, and the Exif data the second one.
std::string photoOfParts(const std::string& exif) {
  const std::string names = box("infe", "\2\0\0\0\0\1\0\0hvc1\0"s) + box("infe", "\2\0\0\0\0\2\0\0Exif\0"s);
  // Widths of 0x44 give offsets and lengths of 4 bytes, for two parts. The second part lies at
  // offset 0x90000, just where `photoOfParts` appends the Exif data.
  const std::string places =
      "\0\0\0\0\x44\0\0\2"
      "\0\1\0\0\0\1\0\0\2\0\0\7\0\0"
      "\0\2\0\0\0\1\0\x09\0\0\0\0\0\x40"s;
  std::string photo =
      box("ftyp", "heic") + box("meta", "\0\0\0\0"s + box("iloc", places) + box("iinf", "\0\0\0\0\0\2"s + names));
  // 0x90000 is 589824 bytes, more than the 262144 read from the start of a file for a JPEG. The
  // data can be found only through the list of places.
  photo.resize(0x90000);
  return photo + exif;
}

TEST(PhotoMoment, StaysWhenAPhotoIsEditedAndTellsItFromAllOthers) {
  const TempFolder folder;
  // Changes the file in place and returns its new moment. The changes add up, so the order of the
  // calls below matters.
  const auto momentOf = [&](const std::string& name, const std::vector<std::string>& changes) {
    std::vector<std::string> command{"exiftool", "-q", "-m", "-overwrite_original", folder / name};
    command.insert(command.end(), changes.begin(), changes.end());
    runTool(command);
    return media::photoMomentOf(folder / name);
  };
  for (const std::string name : {"a.jpg", "a.tif"}) {
    runTool({"convert", "-size", "16x16", "xc:red", folder / name});
    EXPECT_EQ(media::photoMomentOf(folder / name), "");
    const std::string first = momentOf(name, {"-DateTimeOriginal=2024:05:01 10:00:00", "-Model=K 10"});
    // The dot stays even where no fraction is known, so that the camera cannot be taken for one.
    EXPECT_EQ(first, "2024:05:01 10:00:00. K 10") << name;
    EXPECT_EQ(momentOf(name, {"-ImageDescription=Anna", "-XMP:Title=Beach", "-Orientation#=6"}), first);
    if (name == "a.jpg") {
      runTool({"convert", folder / name, "-resize", "8x8", folder / name});
      EXPECT_EQ(media::photoMomentOf(folder / name), first) << "by an editor that writes it anew";
    } else {
      // Puts 4 or 10 bytes before the TIFF signature, both within the 16 positions that are tried.
      for (const std::string_view header : {"\0\0\0\0"sv, "\0\0\0\6Exif\0\0"sv}) {
        const std::string photo = photoOfParts(std::string(header) + folder.read(name));
        EXPECT_EQ(media::photoMomentOf(folder.write("a.heic", photo)), first) << "behind a large picture";
      }
    }
    EXPECT_NE(momentOf(name, {"-SubSecTimeOriginal=42"}), first) << "in one burst";
    EXPECT_EQ(momentOf(name, {"-DateTimeOriginal#=0000:00:00 00:00:00"}), "") << "by a camera without a clock";
    EXPECT_EQ(momentOf(name, {"-DateTimeOriginal=1965:06:01 00:00:00"}), "") << "by people who date a scan";
  }
  runTool({"ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "color=s=16x16:d=0.1", "-metadata",
           "creation_time=2024-05-01T10:00:00Z", folder / "a.mp4"});
  // Movies count seconds from the start of 1904: 1714557600 in Unix time plus 2082844800 gives
  // this number.
  EXPECT_EQ(media::photoMomentOf(folder / "a.mp4"), "movie of 3797402400");
  for (const std::string_view damaged : {"", "II*", "MM\0*\0\0\0\x08\xFF\xFF", "\xFF\xD8 Exif\0\0II", "    ftyp"}) {
    EXPECT_EQ(media::photoMomentOf(folder.write("damaged", damaged)), "");
  }
}

TEST(PhotoMoment, MayBeThatOfAVersionWhichLacksSomeOfIt) {
  constexpr std::string_view kTaken = "2024:05:01 10:00:00.42 Kodak K 10";
  // Six hours apart can be another time zone, while one second or seven days cannot. The movie's
  // text has neither fraction nor camera to contradict the photo's, and is refused because its
  // time cannot be parsed.
  const struct {
    std::string_view other;
    bool isSame, isSameWithOtherClock;
  } cases[] = {
      {kTaken, true, true},
      {"2024:05:01 10:00:00. Kodak K 10", true, true},
      {"2024:05:01 10:00:00.420", true, true},
      {"2024:05:01 10:00:00.43 Kodak K 10", false, false},
      {"2024:05:01 10:00:00.42 Leica", false, false},
      {"2024:05:01 10:00:01.42 Kodak K 10", false, false},
      {"2024:05:01 04:00:00.42 Kodak K 10", false, true},
      {"2024:05:01 04:00:00.43 Kodak K 10", false, false},
      {"2024:05:08 10:00:00.42 Kodak K 10", false, false},
      {"", false, false},
      {"movie of 3797402400", false, false},
  };
  for (const auto& [other, isSame, isSameWithOtherClock] : cases) {
    EXPECT_EQ(media::areOfOneMoment(kTaken, other), isSame) << other;
    // Swaps the two moments, so that the rules are also tried with the shorter text first and with
    // the difference in time reversed.
    EXPECT_EQ(media::areOfOneMoment(other, kTaken, media::Clocks::kMayBeHoursApart), isSameWithOtherClock) << other;
  }
}

}  // namespace
