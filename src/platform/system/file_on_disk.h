// What a disk itself tells of a file. Network disks answer most questions from memory, for some seconds as if nobody
// else wrote or deleted there. To be asked before anything is deleted. No state.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// Of a file whose last byte can be read. Failures leave their reason in `errno`.
std::optional<uint64_t> sizeOnDisk(const std::string& path);
/// What no other file on the disk has had, and editing in place keeps. Empty where the disk does not tell.
std::string identityOnDisk(const std::string& path);
/// The same, but empty where it may change, as on FAT, which numbers its files anew each time.
std::string lastingIdentityOnDisk(const std::string& path);
/// The second at which the disk has got the file of that identity. Nothing for an empty one.
std::optional<int64_t> birthIn(const std::string& identity);
/// A short mark of what the file holds, which copies share: its size and a number. That is made of all of it, but of a
/// few blocks of a large photo, film or song, and of a very large file, as its name tells. Empty where it can't be
/// read, or where these hold nothing that would tell it from others.
std::string contentsOnDisk(const std::string& path);
/// Whether a program has only added to the end of what the mark stands for, if it has changed that at all.
bool beginsAsMarked(const std::string& path, std::string_view mark);
/// False for a mark that a former version has made of a few blocks where all of the file at the path would be read now.
/// Tables, slides and scans of equal size often differ only between these.
bool tellsAllContents(std::string_view mark, std::string_view path);
/// That mark of a former version.
std::string formerContentsOnDisk(const std::string& path);
/// Whether the present one is made of all of a large file.
bool takesLongToMark(std::string_view path, uint64_t size);
/// False also when the disk gives no answer.
bool hasGoneFromDisk(const std::string& path);
/// Whether two paths lead to one folder. A network disk that is mounted twice looks like two disks, so this makes a
/// file for a moment. True also when nobody can tell.
bool mayBeSameFolder(const std::string& path, const std::string& otherPath);

/// FAT keeps local time, so that its files seem to have other times in summer, or in another country. So many seconds
/// may then lie between two answers about an unchanged file.
constexpr bool isOtherTimeZone(int64_t secondsApart, int64_t tolerance) {
  constexpr int64_t kHour = 3600;
  constexpr int64_t kMostHours = 26;
  return secondsApart <= kMostHours * kHour + tolerance && (secondsApart + tolerance) % kHour <= 2 * tolerance;
}

}  // namespace platform
