// Writes catalogs of the two older generations, for the tests of their conversion. Needs no test framework.
#pragma once

#include <string>
#include <vector>

#include "base/bytes/byte_order.h"
#include "base/pack/pack.h"

namespace old_catalogs {

enum class Generation { kVersion4, kVersion6 };

struct Category {
  enum Kind : int32_t { kOrdinary = 0, kRelated = 4, kNumbered = 8, kFolder = 24 };

  int32_t id = 0;
  int32_t parentID = 0;
  std::u16string name;
  Kind kind = kOrdinary;
  int32_t originalID = 0;
  int32_t volumeID = 0;
  int32_t directoryID = 0;
  std::u16string path = {};
};

struct Record {
  std::u16string name;
  std::u16string notes;
  int32_t size = 0;
  uint32_t created = 0;  ///< Local time.
  int32_t status = 0;
  std::vector<int32_t> categories = {};
  bool isDeleted = false;
  bool isDamaged = false;
};

struct Content {
  std::u16string name;
  std::vector<std::u16string> statusNames;
  std::vector<Category> categories;
  std::vector<Record> records;
  Pack thumbnail = {};  ///< Of every record; may be empty.
  bool hasUsersAndRoles = false;
};

/// A bit of everything.
Content sampleContent();
/// As many records and categories, with six words out of 20,000 in the notes of each record.
Content largeContent(int32_t records, int32_t categories);

struct Form {
  Generation generation = Generation::kVersion4;
  ByteOrder order = ByteOrder::kLittle;
  /// Pages before those of the records, in a version-6 file. They take no room on the disk.
  uint32_t emptyPages = 0;
};

/// The pages of each part lie in the file in the reverse of their order.
void write(const Content& content, const Form& form, const std::string& path);

}  // namespace old_catalogs
