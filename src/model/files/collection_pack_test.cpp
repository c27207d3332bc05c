/*
 * Checks the round trip of window categories through a pack, the refusal of damaged files, and the
 * conversion of old window layouts. Everything runs on packs and bytes in memory. The catalog
 * lists stand for the IDs that the same catalogs have before and after a file is reopened.
 */
#include "base/values/pack_access.h"
#include "model/fields/fields_test_support.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_keys.h"
#include "model/files/layout_conversion.h"
#include "model/files/window_layout_keys.h"

namespace {

using namespace collection_file;
using testing::ElementsAre;

TEST(CollectionPack, CategoriesFollowTheirCatalogsToNewIDs) {
  CCollectionSpec saved;
  // Catalog 77 is not in `before`, so its pair is saved with position -1 and is gone after
  // loading.
  saved.expandedCategories = {{10, 1}, {77, 2}, {20, 3}, {30, 4}};
  saved.categoryCollection = {{1, 2}, {3}, {}};
  const auto pack = newRecordPack();
  const CatalogIDList before{10, 20, 30};
  ASSERT_TRUE(saved.SaveToPack(pack, &before, true));

  CCollectionSpec loaded;
  // The second catalog could not be opened, so {20, 3} and the list {3} must vanish.
  const CatalogIDList after{5, kSkippedCatalog, 6};
  ASSERT_TRUE(loaded.LoadFromPack(pack, &after, true));
  EXPECT_THAT(loaded.expandedCategories, ElementsAre(tRecordRec{5, 1}, tRecordRec{6, 4}));
  EXPECT_EQ(loaded.categoryCollection, (CategoryCollection{{1, 2}, {}}));

  // Position 1 has no ID here. The expanded categories merely end before it, whereas the category
  // lists are refused.
  const CatalogIDList tooFew{5};
  EXPECT_REFUSED(loaded.LoadFromPack(pack, &tooFew, true), Error::kBadArgument);
  EXPECT_THAT(loaded.expandedCategories, ElementsAre(tRecordRec{5, 1}));
}

TEST(CollectionPack, DamagedFilesGiveAnError) {
  const auto parses = [](std::string_view text) {
    return parse({reinterpret_cast<const uint8_t*>(text.data()), text.size()}).has_value();
  };
  EXPECT_REFUSED(parses(kMagic5), FieldError::kNoCollectionFile);
  EXPECT_REFUSED(parses(kMagic), Error::kFileBadParameter);

  // The catalog is described in the other byte order.
  const auto catalog = packs::record("Orig"_fcc, 7);
  ASSERT_OK(catalog->swapByteOrder(true));
  const auto description = packs::bytes(catalog);
  const auto list = newListPack();
  ASSERT_OK(list->listAppendData(pack_type::kByte, description.data(), std::ssize(description)));
  const auto content = packs::record(kCatalogs, list.get());
  // The outer pack is swapped by itself, as the catalog inside is only a run of bytes to it.
  ASSERT_OK(content->swapByteOrder(true));
  std::vector<uint8_t> file = packs::bytes(content);
  file.insert(file.begin(), kMagic6.begin(), kMagic6.end());

  const auto whole = parse(file);
  ASSERT_TRUE(whole && whole->isVersion6);
  EXPECT_EQ(packs::find<int32_t>(whole->catalogs.at(0), "Orig"_fcc), 7);
  // Tries each shorter file, from no bytes to all but the last.
  for (size_t size = 0; size < file.size(); ++size) {
    EXPECT_FALSE(parse(std::span(file).first(size))) << size;
    EXPECT_NE(pendingErrorCode(), 0) << size;
    // Otherwise the error of this size would satisfy the check for the next one.
    uerIgnoreError();
  }
}

TEST(LayoutConversion, FitsAndShowsThePanes) {
  using namespace window_layout;
  // With the width 300, the defaults 200 and 460 do not fit and become 100 and 200. An old state
  // of 2 turns into 1, and 9 into the default.
  const struct {
    CInterfacePtr<IPack> file;
    WindowMode mode;
    std::vector<int32_t> paneWidths;
    int32_t state;
  } cases[] = {
      {newRecordPack(), WindowMode::kNormal, {200, 460}, 0},
      {newRecordPack(), WindowMode::kPalette, {460}, 2},
      {packs::record("WIDT"_fcc, 300, "VSCM"_fcc, 2), WindowMode::kNormal, {100, 200}, 1},
      {packs::record("CTWD"_fcc, -50, "VSCM"_fcc, 9), WindowMode::kNormal, {460}, 0},
      {packs::record("CTWD"_fcc, -50, "RCWD"_fcc, -60), WindowMode::kNormal, {50, 60}, 0},
      {packs::record("PCTW"_fcc, INT32_MIN, "PRCW"_fcc, -60), WindowMode::kPalette, {533}, 2},
  };
  for (const auto& [file, mode, paneWidths, state] : cases) {
    const auto layout = convertVersion6Layout(file, mode);
    const auto panes = packs::listPacks(packs::getPack(packs::getPack(layout, kContent), kSubViews)).value();
    std::vector<int32_t> widths;
    for (const auto& pane : panes) widths.push_back(packs::get<int32_t>(pane, kWidth).value());
    EXPECT_EQ(widths, paneWidths);
    EXPECT_EQ(packs::get<int32_t>(layout, kState), state);
  }
}

}  // namespace
