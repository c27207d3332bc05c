/*
 * Builds a large catalog once and hands out its path. path() has a Maker write the file in a
 * folder for drafts and then moves it into place, so an existing file is a finished one. The Maker
 * invents words, catalogs a few real pictures, creates the subjects and then fills folder after
 * folder with altered copies of those pictures. All choices come from one generator with a fixed
 * seed, so an added, removed or reordered draw changes everything that is made after it.
 */
#include "bench/large_catalog.h"

#include <cmath>
#include <filesystem>
#include <random>

#include "access/catalog/record_copy.h"
#include "cataloging/assets/file_asset_collection.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "tests/support/test_pictures.h"

using namespace record_field_uid;
using namespace records_testing;

namespace large_catalog {
namespace {

/// Really cataloged pictures. The other records are copies of theirs with their own names, dates, sizes and words.
constexpr int32_t kModels = 23;
constexpr int32_t kYears = 20, kMonths = 12, kFolders = 40'000, kSubjects = 10'000, kSubjectsInAGroup = 25;
// 1'000'000 / 40'000 = 25. The division must leave no remainder, or the folders could not hold all
// the records.
constexpr int32_t kRecordsInAFolder = kRecords / kFolders;
constexpr uint32_t kFirstDate = 1'104'537'600, kSecondsInAYear = 31'557'600;

class Maker {
 public:
  // The steps build on each other: subjects and folders take their names from the words, and
  // records are copied from the models and assigned to subjects.
  Maker(const std::string& folder, const std::string& path) : root_(folder + '/' + kAllFolders), catalog_(path) {
    for (std::string& word : words_) word = inventWord();
    catalogModels();
    addSubjects();
    for (int32_t number = 0; number < kFolders; ++number) addFolder(number);
    catalog_.collection->reset();
  }

 private:
  struct Folder {
    std::string path;
    int32_t category = 0;
  };

  // From 0 to limit - 1; the limit must be positive.
  int32_t below(int32_t limit) { return static_cast<int32_t>(random_() % limit); }
  /// As in a language: the n-th is chosen about 1/n as often as the first.
  size_t favouriteBelow(size_t limit) {
    // The power runs from 1 to just below the limit. With 20'000 words a draw of 0.5 gives 141.4,
    // cut to 141, so index 140: about half of all draws fall on the first 140 words. The limit
    // must be at least 1.
    return static_cast<size_t>(std::pow(limit, std::uniform_real_distribution()(random_))) - 1;
  }
  const std::string& word() { return words_[favouriteBelow(words_.size())]; }

  // Two to four pairs of a consonant and a vowel, so 4 to 8 letters. Neither kRareWord nor
  // kCommonWord has this form, so no invented word can add to their number of matches. Words may
  // repeat.
  std::string inventWord() {
    std::string word;
    for (int32_t syllables = 2 + below(3); syllables > 0; --syllables) {
      // The braces fix the order of the two draws, consonant first; the operands of a + could be
      // evaluated in either order.
      word += {"bcdfghklmnprstvw"[below(16)], "aeiou"[below(5)]};
    }
    return word;
  }

  ICategories* categories() const { return catalog_.collection->peekICategories(); }

  void catalogModels() {
    std::filesystem::create_directories(root_);
    for (int32_t seed = 1; seed <= kModels; ++seed) {
      const auto bytes = makePicture("-seed " + std::to_string(seed) + " -size 12x8 plasma: -resize 900x600", "jpg");
      writeTestFile(root_ + "/Model " + std::to_string(seed) + ".jpg", std::string(bytes.begin(), bytes.end()));
    }
    catalogFolder(catalog_.collection, root_);
    // Relies on a new catalog numbering its records from 1 without gaps.
    for (int32_t id = 1; id <= kModels; ++id) {
      require(catalog_.collection->getAssetTagByID(id, models_.emplace_back().out()));
    }
  }

  int32_t addSubject(int32_t parent, const std::string& name) {
    int32_t id = 0;
    require(SUCCEEDED(categories()->createCategory(parent, name, &id)));
    return id;
  }

  void addSubjects() {
    const int32_t top = addSubject(0, kAllSubjects);
    for (int32_t number = 0, group = 0; number < kSubjects; ++number) {
      // Numbers 0, 25, 50 and so on become groups, and the 24 after each become its subjects: 400
      // groups and 9'600 subjects. Only the latter are assigned to records.
      if (number % kSubjectsInAGroup == 0) {
        group = addSubject(top, words_[number]);
      } else {
        subjects_.push_back(addSubject(group, words_[number]));
      }
    }
    // favouriteBelow prefers the front of the list; unshuffled, the popular subjects would all lie
    // in the first groups.
    std::ranges::shuffle(subjects_, random_);
  }

  Folder folderIn(const Folder& parent, const std::string& name) {
    Folder folder{parent.path + '/' + name};
    // The folders of a year and a month are shared by many others, so an existing category is
    // looked up before one is created.
    require(
        SUCCEEDED(categories()->findWindowsDirectoryCategory(folder.path, &folder.category)) ||
        SUCCEEDED(categories()->createWindowsDirectoryCategory(parent.category, folder.path, name, &folder.category)));
    return folder;
  }

  void addFolder(int32_t number) {
    // Multiplying first keeps the fraction: folder 20'000 gives 20'000 * 240 / 40'000 = month 120,
    // which is "2015/1". The largest product, 39'999 * 240, still fits in 32 bits.
    const int32_t month = number * kYears * kMonths / kFolders;
    // The leading number keeps the names apart even when the words repeat.
    const std::string name = number == kFolders / 2 ? kOneFolder : std::to_string(number) + ' ' + word() + ' ' + word();
    Folder folder{root_};
    require(SUCCEEDED(categories()->findWindowsDirectoryCategory(root_, &folder.category)));
    for (const auto& part : {std::to_string(2005 + month / kMonths), std::to_string(1 + month % kMonths), name}) {
      folder = folderIn(folder, part);
    }
    const uint32_t date = kFirstDate + month * (kSecondsInAYear / kMonths) + below(kSecondsInAYear / kMonths);
    const std::string series = std::array<std::string, 4>{"IMG_", "DSC", "P10", word() + '-'}[below(4)];
    // At most 8999, so adding up to 24 keeps the frame number at four digits.
    const int32_t firstFrame = 1000 + below(8000);
    // The models count as records, so the last folder gets only 2: 23 + 39'999 * 25 = 999'998.
    for (int32_t index = 0; index < kRecordsInAFolder && count_ < kRecords; ++index) {
      addRecord(folder, series + std::to_string(firstFrame + index) + ".jpg", date + 60 * index);
    }
  }

  void addRecord(const Folder& folder, const std::string& name, uint32_t date) {
    ++count_;
    std::string keywords = word() + ", " + word() + ", " + word();
    if (count_ % 2 == 0) keywords += std::string(", ") + kCommonWord;
    // True at 10'000, 20'000 and so on up to 1'000'000, which makes 100 records. These counts are
    // even, so the same records also have the common word.
    if (count_ % (kRecords / 100) == 0) keywords += std::string(", ") + kRareWord;
    const int32_t size = 500'000 + below(20'000'000);

    CInterfacePtr<IAssetTag> tag;
    // The copy comes first, because the values set below replace those of the model.
    require(SUCCEEDED(catalog_.catalog->newAssetTag(tag.out())) &&
            record_copy::copyValues(models_[below(kModels)], tag));
    const auto values = tag.as<IAssetInformation>();
    for (const GUID& field : {kRecordName, kAssetName}) values->setString(field, name);
    for (const GUID& field : {kAssetCreated, kAssetModified}) values->setDate(field, date);
    for (const GUID& field : {kAssetID, kUnixFileIdentifier}) values->setLong(field, static_cast<int32_t>(random_()));
    values->setLong(kDataSize, size);
    values->setString(kAssetModificationID, std::to_string(date) + ' ' + std::to_string(size));
    values->setString(kFolderName, folder.path.substr(folder.path.rfind('/') + 1));
    values->setString(kKeywords, keywords);
    if (below(10) == 0) values->setString(kDescription, word() + ' ' + word() + ' ' + word() + ' ' + word());
    if (below(4) == 0) values->setStringListValue(kRating, 1 + below(5));
    const auto assigned = tag.as<IAssetTagCategories>();
    assigned->addCategory(folder.category);
    for (int32_t more = below(4); more > 0; --more) assigned->addCategory(subjects_[favouriteBelow(subjects_.size())]);
    require(SUCCEEDED(tag->saveRecord()));
  }

  const std::string root_;
  OpenCatalog catalog_;
  std::mt19937 random_{1};
  std::vector<std::string> words_ = std::vector<std::string>(20'000);
  std::vector<CInterfacePtr<IAssetTag>> models_;
  std::vector<int32_t> subjects_;
  // Starts at the number of models, which are already in the catalog when addRecord first counts.
  int32_t count_ = kModels;
};

std::string dataFolder() {
  if (const char* folder = std::getenv("FOLIONIX_BENCH_DATA")) return std::filesystem::absolute(folder);
  // Static, so that the repeated calls in path() all get the same folder.
  static const TempFolder folder;
  return folder.path();
}

}  // namespace

const std::string& path() {
  static const std::string path = dataFolder() + "/Million.kcf";
  if (!std::filesystem::exists(path)) {
    const std::string drafts = dataFolder() + "/unfinished";
    std::filesystem::remove_all(drafts);
    std::filesystem::create_directories(drafts);
    // The Maker is a temporary that is destroyed at the end of this statement, so it has let go of
    // the catalog before the file is moved. An interrupted run leaves only the drafts, which the
    // next one removes.
    Maker(dataFolder(), drafts + "/Million.kcf");
    std::filesystem::rename(drafts + "/Million.kcf", path);
    std::filesystem::remove_all(drafts);
  }
  return path;
}

void catalogFolder(CCatalogCollection* catalog, const std::string& folder) {
  CAppEnv* env = nullptr;
  // The environment comes from the local session, which is why the model must have been started.
  require(CPictara::peekLocalPictaraSession()->getDefaultAppEnvByICatalog(catalog->peekICatalog(), &env));
  const auto files = makeObject<CFileAssetCollection>(env);
  files->addFile(folder);
  require(catalog->catalogAssets(files, {}, {}, 0, nullptr, nullptr));
}

}  // namespace large_catalog
