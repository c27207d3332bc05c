/*
 * Related records are exported from two catalogs into one list and imported into a third, where
 * the relations must lead to the new records. The helpers do the steps: link writes relations,
 * exported and imported carry the records over, and linksOf reads the result. The last test leaves
 * out the files and calls ImportedRelations directly, to change a record between add and store.
 */
#include <gtest/gtest.h>

#include <regex>

#include "base/values/stream_access.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/exchange/imported_relations.h"
#include "operations/saving/record_finder.h"
#include "services/layout/super_layout.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/catalog_object.h"
#include "tests/support/started_model.h"

using namespace record_field_uid;

namespace {

class ImportedRelationsTest : public testing::Test {
 protected:
  using Links = std::vector<std::pair<int32_t, GUID>>;

  void SetUp() override { ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(target_.catalog, &env_)); }

  // Replaces what the field held before. A failed assertion leaves this function but not the test
  // that calls it.
  static void link(TestCatalogObject& catalog, int32_t from, const GUID& field, const Links& links) {
    const auto record = RecordFinder(catalog.catalog).find(from);
    CAssetXRefField value;
    for (const auto& [to, relation] : links) value.appendAssetXRefThisCatalog(CXString(to), to, relation);
    ASSERT_TRUE(value.saveToAssetTagField(record, field) && SUCCEEDED(record->saveRecord()));
  }

  static Links linksOf(TestCatalogObject& catalog, int32_t id, const GUID& field) {
    CAssetXRefField value;
    Links links;
    EXPECT_TRUE(value.initFromAssetTagField(RecordFinder(catalog.catalog).find(id), field));
    value.enumerateXRefAssets([&](const CXString&, const CAssetXRefField::Reference& one) {
      links.emplace_back(one.recordID, one.relation);
      // true goes on to the next relation, so all are collected.
      return true;
    });
    return links;
  }

  std::string exported(const std::vector<std::pair<TestCatalogObject*, int32_t>>& records) {
    // The writer gets a pointer to the layout, which therefore has to outlive it. Its fields are
    // those of the first record's catalog.
    CSuperLayout merged;
    const auto stream = newMemoryStream();
    CExport writer;
    EXPECT_TRUE(merged.appendAllFields(records.front().first->catalog, 0) &&
                writer.initializeMerged(&merged, env_, stream, true, LayoutKind::kRecords, true));
    for (const auto& [from, id] : records) {
      EXPECT_TRUE(writer.exportAssetTag(RecordFinder(from->catalog).find(id), from->catalog, from->categories));
    }
    const auto bytes = *streams::readAll(stream);
    return {bytes.begin(), bytes.end()};
  }

  std::vector<int32_t> imported(std::string_view text) {
    std::vector<int32_t> added;
    CImport reader;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    EXPECT_TRUE(
        reader.initialize(env_, target_.catalog, target_.categories, nullptr, stream, LayoutKind::kRecords, true) &&
        reader.ImportAssetTags(&added));
    return added;
  }

  // Declared first and so destroyed last, after the three catalogs.
  StartedModel model_;
  TestCatalogObject source_;
  TestCatalogObject other_;
  TestCatalogObject target_;
  CAppEnv* env_ = nullptr;
};

TEST_F(ImportedRelationsTest, RecordsStayRelatedToThoseThatComeAlongAndToNoOthers) {
  const int32_t talk = source_.addRecord("talk.ppt");
  const int32_t slide = source_.addRecord("slide");
  const int32_t left = source_.addRecord("stays behind");
  const int32_t variant = source_.addRecord("variant");
  link(source_, talk, kRelatedSubAssets,
       {{slide, kContainmentRelation}, {left, kContainmentRelation}, {variant, kVariantRelation}});
  link(source_, slide, kRelatedMasterAssets, {{talk, kContainmentRelation}});
  link(source_, variant, kRelatedMasterAssets, {{talk, kVariantRelation}});
  const int32_t sameNumber = other_.addRecord("of another catalog");
  // The two catalogs use the same number for different records, so a number alone doesn't tell
  // which one a relation means.
  ASSERT_EQ(sameNumber, talk);
  const int32_t itsVariant = other_.addRecord("variant there");
  link(other_, itsVariant, kRelatedMasterAssets, {{sameNumber, kVariantRelation}});
  std::vector<int32_t> there;
  // Six are more than either source has, so these records take up the former numbers. A relation
  // stored without renumbering would lead to one of them.
  for (int i = 0; i < 6; ++i) there.push_back(target_.addRecord("photo"));

  // The catalogs are mixed, and talk comes before the slide that it refers to. The new records
  // follow this order: 0 is talk, 1 the variant there, 2 the slide, 3 its master and 4 the
  // variant.
  const std::string text = exported(
      {{&source_, talk}, {&other_, itsVariant}, {&source_, slide}, {&other_, sameNumber}, {&source_, variant}});
  const auto added = imported(text);
  ASSERT_EQ(added.size(), 5u);
  // The record that stays behind is missing here, though talk was related to three.
  EXPECT_EQ(linksOf(target_, added[0], kRelatedSubAssets),
            (Links{{added[2], kContainmentRelation}, {added[4], kVariantRelation}}));
  EXPECT_EQ(linksOf(target_, added[1], kRelatedMasterAssets), (Links{{added[3], kVariantRelation}}));
  EXPECT_EQ(linksOf(target_, added[2], kRelatedMasterAssets), (Links{{added[0], kContainmentRelation}}));
  EXPECT_EQ(linksOf(target_, added[4], kRelatedMasterAssets), (Links{{added[0], kVariantRelation}}));

  // Takes the UID out of the column with the record numbers, so the file no longer tells them and
  // no relation can be resolved.
  const auto unnumbered = imported(std::regex_replace(text, std::regex("\\{5B0C1E6E[^}]*\\}"), ""));
  ASSERT_EQ(unnumbered.size(), 5u);
  // The photos that were there before must have stayed without relations, just like the records of
  // this second import.
  there.insert(there.end(), unnumbered.begin(), unnumbered.end());
  for (const int32_t id : there) {
    for (const GUID& field : {kRelatedSubAssets, kRelatedMasterAssets})
      EXPECT_TRUE(linksOf(target_, id, field).empty());
  }
}

TEST_F(ImportedRelationsTest, WhatSomebodyHasRelatedMeanwhileStays) {
  const int32_t talk = target_.addRecord("talk.ppt");
  const int32_t slide = target_.addRecord("slide");
  const int32_t picture = target_.addRecord("picture");
  CAssetXRefField fromFile;
  // 2 is the number in the file, which add ties to the slide below.
  fromFile.appendAssetXRefThisCatalog("slide", 2, kContainmentRelation);
  ImportedRelations relations;
  relations.add("1", talk, {{kRelatedSubAssets, fromFile}});
  // Has no relations of its own, but without its number the one from talk would be dropped.
  relations.add("2", slide, {});
  // Written after add and before store, as if somebody had done it during the import.
  link(target_, talk, kRelatedSubAssets, {{picture, kVariantRelation}});
  EXPECT_TRUE(relations.store(target_.catalog));
  // Both must be there; their order doesn't matter.
  EXPECT_THAT(
      linksOf(target_, talk, kRelatedSubAssets),
      testing::UnorderedElementsAre(std::pair(slide, kContainmentRelation), std::pair(picture, kVariantRelation)));
}

}  // namespace
