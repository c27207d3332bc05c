#include "cataloging/run/read_ahead.h"

#include <filesystem>

#include "operations/catalogs/catalog_helpers.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace cataloging;
using namespace record_field_uid;

class ReadingAhead : public CatalogingTest {
 protected:
  /// Large enough to be worth it, and told from the others by its width.
  void picture(const std::string& name, int width, const std::string& format = "jpg") {
    const auto bytes = makePicture("-seed 1 -size " + std::to_string(width) + "x300 plasma: -depth 8", format);
    files_.write(name, std::string(bytes.begin(), bytes.end()));
  }

  CInterfacePtr<IAssetAccessCollection> top() const {
    CInterfacePtr<IAssetAccessCollection> assets;
    EXPECT_TRUE(duGetIAssetAccessCollection(access("top"), assets.out()));
    return assets;
  }

  /// What a run into a new catalog has made, a line for each record in the order of its reports.
  std::vector<std::string> recordsMadeWith(int32_t threads) {
    const TestCatalog database;
    const auto collection = StartedModel::collectionOf(database);
    const auto hear = [](IAssetTagCollection*, assetProcessingMethod, IAssetAccess*, int32_t id, int32_t, int32_t,
                         void* ids) { static_cast<std::vector<int32_t>*>(ids)->push_back(id); };
    std::vector<int32_t> ids;
    {
      CCataloger cataloger(env_, collection->peekICatalog(), collection->peekICategories());
      cataloger.setDecodingThreads(threads);
      EXPECT_TRUE(cataloger.CatalogAssets(nullptr, top(), {}, 0, hear, &ids, CCataloger::kNoCategory, false, nullptr));
    }
    std::vector<std::string> lines;
    for (const int32_t id : ids) {
      CInterfacePtr<IAssetTag> tag;
      if (collection->getAssetTagByID(id, tag.out())) lines.push_back(describe(tag));
    }
    collection->reset();
    return lines;
  }

  static std::string describe(IAssetTag* tag) {
    const auto values = queryInterface<IAssetInformation>(tag);
    int32_t category = 0;
    queryInterface<IAssetTagCategories>(tag)->getCategoryID(0, &category);
    std::string line = std::to_string(idOf(tag)) + ' ' + text(tag, kRecordName).toUtf8() + ' ' +
                       text(tag, kFileFormat).toUtf8() + ' ' + std::to_string(category);
    for (const GUID& field : {kHorizontalPixels, kVerticalPixels, kThumbnailMean}) {
      int32_t number = -1;
      if (hasValue(values, field)) values->getLong(field, &number);
      line += ' ' + std::to_string(number);
    }
    const auto thumbnail = readBinaryValue(values, kThumbnail).value();
    return line + ' ' + std::to_string(std::hash<std::string>()({thumbnail.begin(), thumbnail.end()}));
  }
};

TEST_F(ReadingAhead, GivesTheRecordsOfOneProcessor) {
  constexpr int kPictures = 12;
  for (int index = 0; index < kPictures; ++index) {
    const std::string format = index % 4 == 0 ? "png" : "jpg";
    picture("top/" + std::to_string(index % 3) + '/' + std::to_string(index) + '.' + format, 400 + index, format);
  }
  files_.write("top/1/cut.jpg", files_.read("top/1/1.jpg").substr(0, 20'000));
  files_.write("top/1/false.jpg", std::string(20'000, 'x'));
  files_.write("top/2/notes.txt", "text");

  const auto expected = recordsMadeWith(1);
  EXPECT_EQ(expected.size(), kPictures + 3u);
  for (const int32_t threads : {2, 8}) EXPECT_EQ(recordsMadeWith(threads), expected);
}

TEST_F(ReadingAhead, OffersOnlyWorkThatIsWantedAndStillTrue) {
  const std::string names[] = {"top/a.jpg", "top/b/ready.jpg", "top/changed.jpg", "top/known.jpg", "top/last.jpg"};
  for (const std::string& name : names) picture(name, 400);
  CCataloger cataloger(env_, catalog(), categories());
  const auto modificationID = [&](IAssetAccess* file) {
    CXString id;
    EXPECT_TRUE(cataloger.GetAssetModID(file, &id));
    return id;
  };
  const auto willRead = [&](IAssetAccess* file) {
    return getAssetName(file) == CXString(u"known.jpg") ? std::nullopt : std::optional(modificationID(file));
  };
  ReadAhead ahead(env_, FileWalk(env_, top(), true), {willRead, modificationID}, 2);
  const auto hasWorkFor = [&](const std::string& name) {
    const auto file = access(name);
    ahead.arriveAt(file);
    return ahead.take(file) != nullptr;
  };

  EXPECT_FALSE(hasWorkFor("top/a.jpg"));
  const std::filesystem::path changed = files_ / "top/changed.jpg";
  last_write_time(changed, last_write_time(changed) + std::chrono::seconds(5));
  EXPECT_TRUE(hasWorkFor("top/b/ready.jpg"));
  EXPECT_FALSE(hasWorkFor("top/changed.jpg"));
  EXPECT_FALSE(hasWorkFor("top/known.jpg"));
  EXPECT_TRUE(hasWorkFor("top/last.jpg"));
}

}  // namespace
