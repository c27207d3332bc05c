// What fields of a catalog that are not texts, and categories, do with the texts of files that are linked to them.
#include <gmock/gmock.h>

#include "base/time/time_value.h"
#include "cataloging/tag/field_maps.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/fields/layout_table.h"
#include "operations/saving/record_saving.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "tests/plugins/writing_catalog.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

// The tests share one pattern: write() makes a file, run() catalogs it, a value of the record
// changes, save() writes back, and inFile() looks at what the file holds then. Fields have to
// exist before run(), or the record does not get their values.
class LinkedValues : public WritingCatalogTest {
 protected:
  // Numbers of datasets in record 2 of the IPTC standard.
  static constexpr uint8_t kKeywordsDataset = 25;
  static constexpr uint8_t kCityDataset = 90;
  static constexpr uint8_t kCountryDataset = 101;
  static constexpr uint8_t kHeadlineDataset = 105;
  static constexpr uint8_t kCaptionDataset = 120;

  LinkedValues() { writeBack(kCaption); }

  /// Its name links it to the field of the files.
  GUID addField(const CXString& name, BaseType type, bool isEditable = true) {
    // The steps are joined by &&, so the first that fails keeps the definition from being saved.
    // The field is written back on saving, which each test relies on that expects its text in the
    // file.
    CFieldDef field;
    EXPECT_TRUE(field.initialize(env_, catalog(), LayoutKind::kRecords, GUID_NULL, true) && field.setName(name) &&
                field.setType(type) && field.SetIsEditable(isEditable) && field.SetWhenSaving(true) && field.Save());
    return field.uid();
  }

  /// Shown with check boxes.
  GUID addListOfKeywords(CInterfacePtr<IStringListTable>& list) {
    const GUID field = addField(u"Subjects", BaseType::kStringList);
    // Opens the saved field a second time by its identifier. "Subjects" is not the name of a field
    // of the files, so it needs a link to the keywords, and has to be told to read them when files
    // are added and updated.
    CFieldDef definition;
    EXPECT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, field) &&
                definition.setValueInterpretation(cataloging::kSeveralEntries) &&
                definition.AddLink(0, CLSID_IptcReader, kKeywords) && definition.SetWhenAdding(true) &&
                definition.SetWhenUpdating(true) && definition.Save());
    EXPECT_OK(layoutOf(catalog(), LayoutKind::kRecords)->getStringListTable(field, nullptr, list.out()));
    return field;
  }

  // Replaces the whole file, so a second call plays another program that has saved it in the
  // meantime.
  void write(const std::string& name, std::initializer_list<std::pair<uint8_t, const char*>> texts) {
    IptcDatasets datasets({});
    for (const auto& [dataset, text] : texts) datasets.setText(dataset, text, false);
    const auto bytes = datasets.toBytes();
    files_.write(name, std::string(bytes.begin(), bytes.end()));
  }

  // Reads the file anew at each call, so it shows what has really been written and not what the
  // record believes.
  CXString inFile(const std::string& name, uint8_t dataset) const {
    return IptcDatasets(bytesOf(files_.read(name))).text(dataset);
  }

  /// Answers the error that is left.
  int32_t save(IAssetTag* tag) {
    EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
    // The save itself succeeds even if something could not go back, so that is seen in the pending
    // error alone. It is cleared afterwards, or the next save would answer it again.
    const int32_t error = pendingErrorCode();
    uerIgnoreError();
    return error;
  }
};

// The four changes build on each other: each expected text contains what the saves before it have
// left in the file.
TEST_F(LinkedValues, OfListsAndDatesGoBackAsTheirTextsOnceSomebodyHasChangedThem) {
  const GUID country = addField(u"Country", BaseType::kStringList);
  const GUID city = addField(u"City", BaseType::kDate);
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(layoutOf(catalog(), LayoutKind::kRecords)->getStringListTable(country, nullptr, list.out()));
  int32_t norway = 0;
  int32_t iceland = 0;
  // The list has to know both names before the file is cataloged, so that "Norway" in the file
  // finds its entry.
  ASSERT_TRUE(SUCCEEDED(list->appendString(0, u"Norway", &norway)) &&
              SUCCEEDED(list->appendString(0, u"Iceland", &iceland)));
  write("a.iptc", {{kCountryDataset, "Norway"}, {kCaptionDataset, "A bird"}, {kCityDataset, "3 Feb 2020"}});
  const int32_t id = run("a.iptc").at(0).recordID;
  const auto textsAfter = [&](const auto& change) {
    // Fetched anew for each change, so that it starts from the saved record.
    const auto tag = record(id);
    EXPECT_OK(change(tag.as<IAssetInformation>().get()));
    EXPECT_EQ(save(tag), 0);
    return inFile("a.iptc", kCaptionDataset) + u'/' + inFile("a.iptc", kCountryDataset) + u'/' +
           inFile("a.iptc", kCityDataset);
  };
  // The record holds a date, but nobody has touched it, so the file keeps its own spelling.
  // Written from the record it would read "2020-02-03 00:00:00".
  EXPECT_EQ(textsAfter([](auto* values) { return values->setString(kCaption, u"A gull"); }),
            u"A gull/Norway/3 Feb 2020");
  EXPECT_EQ(textsAfter([&](auto* values) { return values->setStringListValue(country, iceland); }),
            u"A gull/Iceland/3 Feb 2020");
  // A changed date goes back in the catalog's own form, with midnight as its time.
  EXPECT_EQ(textsAfter([&](auto* values) { return values->setDate(city, uiuTimeFromDate(2021, 5, 17)); }),
            u"A gull/Iceland/2021-05-17 00:00:00");
  EXPECT_EQ(textsAfter([&](auto* values) { return values->setStringListValue(country, norway); }),
            u"A gull/Norway/2021-05-17 00:00:00");
}

/// What can't go back keeps all others away, too, and leaves an error at each save.
TEST_F(LinkedValues, OfCheckBoxesAndNumbersGoBackAsTexts) {
  const GUID country = addField(u"Country", BaseType::kBool);
  const GUID city = addField(u"City", BaseType::kReal);
  // Neither text is how the catalog would write the value: it has "true" or "false" for "yes", and
  // may shorten "2.50".
  write("a.iptc", {{kCountryDataset, "yes"}, {kCaptionDataset, "A bird"}, {kCityDataset, "2.50"}});
  const int32_t id = run("a.iptc").at(0).recordID;
  const auto textsAfter = [&](const auto& change) {
    const auto tag = record(id);
    EXPECT_OK(change(tag.as<IAssetInformation>().get()));
    EXPECT_EQ(save(tag), 0);
    return inFile("a.iptc", kCaptionDataset) + u'/' + inFile("a.iptc", kCountryDataset) + u'/' +
           inFile("a.iptc", kCityDataset);
  };
  // Only the check box has changed, so the number keeps its last zero.
  EXPECT_EQ(textsAfter([&](auto* values) { return values->setBool(country, false); }), u"A bird/false/2.50");
  EXPECT_EQ(textsAfter([&](auto* values) { return values->setDouble(city, 3.25); }), u"A bird/false/3.25");
  // A later change of the caption leaves the values alone that were written before.
  EXPECT_EQ(textsAfter([](auto* values) { return values->setString(kCaption, u"A gull"); }), u"A gull/false/3.25");
}

// Saving is switched on for the categories, and still a changed caption must not make the file's
// keywords a list of the record's categories.
TEST_F(LinkedValues, OfCategoriesLeaveTheKeywordsOfTheFile) {
  CFieldDef definition;
  ASSERT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, kCategories) &&
              definition.AddLink(0, CLSID_IptcReader, kKeywords) && definition.SetWhenSaving(true) &&
              definition.Save());
  write("a.iptc", {{kKeywordsDataset, "gull"}, {kCaptionDataset, "A bird"}});
  const auto tag = record(run("a.iptc").at(0).recordID);
  // Contains, because a record can be in other categories as well, such as that of its folder.
  EXPECT_THAT(categoryNames(tag), testing::Contains(CXString(u"gull")));
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kCaption, u"A gull"));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A gull");
  EXPECT_EQ(inFile("a.iptc", kKeywordsDataset), u"gull");
}

/// The record has the first text that it finds.
TEST_F(LinkedValues, OfAFieldThatSeveralTextsFeedReplaceOnlyItsOwn) {
  CFieldDef definition;
  // The caption now has two sources, its own dataset and the headline. Writing its text to both
  // would overwrite "Storm".
  ASSERT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, kCaption) &&
              definition.AddLink(0, CLSID_IptcReader, press_field_uid::kHeadline) && definition.Save());
  write("a.iptc", {{kHeadlineDataset, "Storm"}, {kCaptionDataset, "A bird"}});
  const auto tag = record(run("a.iptc").at(0).recordID);
  EXPECT_EQ(text(tag, kCaption), u"A bird");
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kCaption, u"A gull"));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A gull");
  EXPECT_EQ(inFile("a.iptc", kHeadlineDataset), u"Storm");
}

// The record holds two texts as one here. Written back unasked, "A bird\rStorm" would land in the
// caption dataset, and the next reading would add the headline once more.
TEST_F(LinkedValues, OfAFieldThatJoinsTextsGoBackOnlyOnceSomebodyHasChangedIt) {
  CFieldDef definition;
  // With reading all switched on for adding and updating, the texts are joined by a return instead
  // of the first one winning.
  ASSERT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, kCaption) &&
              definition.AddLink(0, CLSID_IptcReader, press_field_uid::kHeadline) &&
              definition.SetAddingReadAll(true) && definition.SetUpdatingReadAll(true) && definition.Save());
  const GUID city = addField(u"City", BaseType::kString);
  write("a.iptc", {{kHeadlineDataset, "Storm"}, {kCaptionDataset, "A bird"}});
  const auto tag = record(run("a.iptc").at(0).recordID);
  EXPECT_EQ(text(tag, kCaption), u"A bird\rStorm");
  // Cataloging alone writes nothing into the file.
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A bird");
  // Another field changes, so the file is written while the caption is still as it was read.
  ASSERT_OK(tag.as<IAssetInformation>()->setString(city, u"Oslo"));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kCityDataset), u"Oslo");
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A bird");
  // Now the user's text replaces the caption, and the joined one is gone from the record.
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kCaption, u"A gull"));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A gull");
}

// The field is written on saving but is not editable, so a difference between record and file can
// only come from the file.
TEST_F(LinkedValues, OfFieldsThatNobodyMayEditStayAsAnotherProgramHasChangedThem) {
  const GUID city = addField(u"City", BaseType::kString, /*isEditable=*/false);
  write("a.iptc", {{kCityDataset, "Bergen"}, {kCaptionDataset, "A bird"}});
  const int32_t id = run("a.iptc").at(0).recordID;
  // The record still says "Bergen", which must not overwrite the newer "Oslo" when the caption is
  // saved.
  write("a.iptc", {{kCityDataset, "Oslo"}, {kCaptionDataset, "A bird"}});
  const auto tag = record(id);
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kCaption, u"A gull"));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kCaptionDataset), u"A gull");
  EXPECT_EQ(inFile("a.iptc", kCityDataset), u"Oslo");
  // The save has written the file, but the record has not yet read "Oslo", so the file must not
  // count as known.
  EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
  EXPECT_EQ(text(record(id), city), u"Oslo");
}

// "Helgoland" is in the file but not in the list. The record passes over it, and saving must not
// remove it.
TEST_F(LinkedValues, OfListsThatTakeSeveralEntriesHaveThoseThatTheFileNames) {
  CInterfacePtr<IStringListTable> list;
  const GUID subjects = addListOfKeywords(list);
  int32_t gull = 0;
  int32_t sea = 0;
  ASSERT_TRUE(SUCCEEDED(list->appendString(0, u"gull", &gull)) && SUCCEEDED(list->appendString(0, u"sea", &sea)));
  int32_t id = 0;
  // Four different contents in a row. The first adds the record and the others update it, from
  // gull to gull and sea, back to gull alone, and to both again, so entries have to go as well as
  // come.
  for (const char* caption : {"", "A bird"}) {
    for (const auto& [keywords, expected] :
         {std::pair(u"gull", std::vector{gull}), {u"gull\rHelgoland\rsea", std::vector{gull, sea}}}) {
      IptcDatasets datasets({});
      datasets.setText(kKeywordsDataset, keywords, true);
      datasets.setText(kCaptionDataset, caption, false);
      const auto bytes = datasets.toBytes();
      files_.write("a.iptc", std::string(bytes.begin(), bytes.end()));
      id = run("a.iptc").at(0).recordID;
      const auto tag = record(id);
      // Room for nine entries. The count goes in as the room there is and comes back as the number
      // found.
      std::vector<int32_t> entries(9);
      auto count = static_cast<int32_t>(entries.size());
      EXPECT_OK(tag.as<IAssetInformation4>()->getStringListValues(subjects, entries.data(), &count));
      entries.resize(count);
      EXPECT_EQ(entries, expected);
    }
  }

  const auto tag = record(id);
  // Takes gull away and leaves sea. In the file gull goes, and Helgoland stays behind the entries
  // of the list.
  ASSERT_OK(tag.as<IAssetInformation4>()->setStringListValues(subjects, &sea, 1));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kKeywordsDataset), u"sea\rHelgoland");
  // An emptied list removes its own entries from the file and nothing else.
  ASSERT_OK(tag.as<IAssetInformation>()->deleteValue(subjects));
  EXPECT_EQ(save(tag), 0);
  EXPECT_EQ(inFile("a.iptc", kKeywordsDataset), u"Helgoland");
}

// Two fields write to the same dataset here: the text of the keywords and the list, which knows
// gull alone.
TEST_F(LinkedValues, OfATextGoBackAlthoughAListKnowsOneOfThem) {
  CInterfacePtr<IStringListTable> list;
  addListOfKeywords(list);
  int32_t gull = 0;
  ASSERT_OK(list->appendString(0, u"gull", &gull));
  // The list has saving switched on already; this does the same for the text.
  writeBack(kKeywords);
  IptcDatasets datasets({});
  datasets.setText(kKeywordsDataset, u"gull\rHelgoland", true);
  const auto bytes = datasets.toBytes();
  files_.write("a.iptc", std::string(bytes.begin(), bytes.end()));
  const auto tag = record(run("a.iptc").at(0).recordID);
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kKeywords, u"gull\rtern"));
  EXPECT_EQ(save(tag), 0);
  // Helgoland is gone and tern has come, as typed. By the rules of the list, which knows neither,
  // Helgoland would have stayed and tern would be missing.
  EXPECT_EQ(inFile("a.iptc", kKeywordsDataset), u"gull\rtern");
}

/// However people arrange the categories, and whatever else they write.
TEST_F(LinkedValues, OfCategoriesThatSomebodyHasTakenTheRecordFromStayAway) {
  CFieldDef definition;
  ASSERT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, kCategories) &&
              definition.AddLink(0, CLSID_IptcReader, kKeywords) && definition.Save());
  int32_t birds = 0;
  ASSERT_OK(categories()->createCategoryPath(u"Birds", &birds, false));
  // One change for each keyword: the first leaves the category alone, the second moves it below
  // Birds, and the third gives it another name. A search by path or by name would no longer find
  // the last two.
  const std::pair<const char*, std::function<HRESULT(IAssetTag * tag, int32_t category)>> changes[] = {
      {"tern",
       [](IAssetTag* tag, int32_t) {
         return queryInterface<IAssetInformation>(tag)->setString(kCaption, u"A bird on a rock");
       }},
      {"gull", [&](IAssetTag*, int32_t category) { return categories()->moveCategory(category, birds); }},
      {"auk", [&](IAssetTag*, int32_t category) { return categories()->renameCategory(category, u"Alcidae"); }},
  };
  for (const auto& [keyword, change] : changes) {
    SCOPED_TRACE(keyword);
    write("a.iptc", {{kKeywordsDataset, keyword}, {kCaptionDataset, "A bird"}});
    const int32_t id = run("a.iptc").at(0).recordID;
    const auto tag = record(id);
    int32_t category = 0;
    ASSERT_OK(categories()->findCategoryByName(keyword, &category));
    // Counted after cataloging, when the record is in the category of the keyword.
    const size_t before = categoryNames(tag).size();
    ASSERT_OK(tag.as<IAssetTagCategories>()->removeCategory(category));
    EXPECT_OK(change(tag, category));
    EXPECT_EQ(save(tag), 0);
    // The same keyword with another caption, so that the file counts as changed and is read again.
    write("a.iptc", {{kKeywordsDataset, keyword}, {kCaptionDataset, "Another bird"}});
    EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
    // One less than before: the update has not put the record back, although the file still names
    // the keyword.
    EXPECT_EQ(categoryNames(record(id)).size(), before - 1);
  }
  int32_t renamed = 0;
  // The search is meant to fail, and its error should not stay behind.
  const ErrorSilencer quiet;
  EXPECT_FALSE(SUCCEEDED(categories()->findCategoryByName(u"auk", &renamed))) << "It would stay empty.";
}

// With unique names, a keyword cannot have a category "tern" of its own while a folder has that
// name, so it gets "tern 1".
TEST_F(LinkedValues, OfCategoriesKeepTheRecordInTheOneBesideAFolderOfThatName) {
  CFieldDef definition;
  CInterfacePtr<ICatalogProperties> properties;
  int32_t places = 0;
  int32_t folder = 0;
  ASSERT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, kCategories) &&
              definition.AddLink(0, CLSID_IptcReader, kKeywords) && definition.Save() &&
              SUCCEEDED(catalog()->getPropertiesObject(properties.out())) &&
              SUCCEEDED(properties->setKeepCategoryNamesUnique(true)) && SUCCEEDED(properties->save()) &&
              SUCCEEDED(categories()->createCategoryPath(u"Places", &places, false)) &&
              SUCCEEDED(categories()->createWindowsDirectoryCategory(places, u"/photos/tern", u"tern", &folder)));
  // The second round updates the record, and has to find "tern 1" again for the keyword "tern".
  for (const char* caption : {"A bird", "Another bird"}) {
    write("a.iptc", {{kKeywordsDataset, "tern"}, {kCaptionDataset, caption}});
    EXPECT_THAT(categoryNames(record(run("a.iptc").at(0).recordID)), testing::Contains(CXString(u"tern 1")));
  }
}

}  // namespace
