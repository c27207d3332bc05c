/*
 * Sends files of several kinds through the real filters and checks which keywords and captions
 * reach the record, and which go back into the file. The usual path is to write a file, catalog it
 * with run(), change the record, save it with duSaveAssetTag, and then read the file or catalog it
 * again. Many tests overwrite the file between two of these steps, as another program would, to
 * see whose value wins. Cataloging has to come first, because saving and updating depend on what
 * the record has read before. Some tests need exiftool and a shell.
 */
#include <filesystem>
#include <regex>

#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/tag/write_back_record.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/database/database.h"
#include "interfaces/database/table.h"
#include "interfaces/values/record.h"
#include "model/fields/field_def.h"
#include "model/fields/module_fields.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/operations_error.h"
#include "operations/saving/record_saving.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/metadata/iptc_datasets.h"
#include "services/databases/catalog_utilities.h"
#include "tests/plugins/writing_catalog.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using namespace std::string_literals;

// Copies by range, so zeros inside datasets and forks survive.
std::string textOf(ByteSpan bytes) { return {bytes.begin(), bytes.end()}; }

// Keywords are written back in all of these tests. Those that need the same for captions switch it
// on themselves.
class HostedFilters : public WritingCatalogTest {
 protected:
  HostedFilters() { writeBack(kKeywords); }

  /// Catalogs the file, and saves its record with other keywords. Answers those that it had.
  CXString editKeywords(const std::string& name) {
    const auto reports = run(name);
    // Answers a text that no file has, so that the caller's comparison fails and shows it. The
    // file has to be new to the catalog, which is why tests copy a written file to another name
    // before they call this again.
    if (reports.size() != 1 || reports[0].method != kAssetAdded) return u"(not cataloged)";
    const auto tag = record(reports[0].recordID);
    const CXString found = text(tag, kKeywords);
    EXPECT_OK(tag.as<IAssetInformation>()->setString(kKeywords, u"edited"));
    EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
    return found;
  }

  // A filter outside the catalog's own run, for tests that call its methods directly.
  CInterfacePtr<CFilterModule> newFilter() const {
    const auto filter = makeObject<CFilterModule>();
    filter->Initialize(env_->filterMgr, env_->options);
    return filter;
  }

  /// A side file whose fork is followed by Finder data, so that it cannot simply grow.
  void giveFork(const std::string& name, const std::vector<uint8_t>& fork) {
    // The side file is an AppleDouble file. Its header takes 26 bytes (4 + 4 + 16 + 2) and the two
    // entries 12 each, so the fork starts at 50.
    constexpr uint32_t kStart = 50;
    const auto size = static_cast<uint32_t>(fork.size());
    ByteWriter side(ByteOrder::kBig);
    side.u32(0x00051607).u32(0x00020000).zeros(16).u16(2);
    // Entry 2 is the resource fork and entry 9 the Finder data, 32 bytes right behind it. A fork
    // of 3 bytes puts them at 53.
    side.u32(2).u32(kStart).u32(size).u32(9).u32(kStart + size).u32(32);
    files_.write("._" + name, textOf(side.bytes(fork).text("TYPEmade").zeros(24).view()));
  }
};

/// A field also feeds the catalog's field of the same name, and the notes are what the user has typed. Only tag files
/// hold those themselves.
TEST_F(HostedFilters, NoPlugInNamesAFieldLikeTheUsersNotes) {
  CModuleFields fields;
  fields.setWanted(false, true, true);
  ASSERT_TRUE(fields.bind(env_, catalog(), LayoutKind::kRecords) && fields.fill());
  // Without any fields the loop would pass and prove nothing.
  EXPECT_GT(fields.count(), 0);
  for (int32_t position = 0; position < fields.count(); ++position) {
    CLSID module;
    GUID field;
    CXString name;
    CXString moduleName;
    ASSERT_TRUE(fields.getIndField(position, &module, &field) && fields.getFieldName(field, module, &name));
    fields.getModuleName(module, 0, &moduleName);
    if (module == CLSID_TagFileBridge) continue;
    EXPECT_FALSE(name.equals(u"Notes", kCompareIgnoreCase)) << moduleName.toUtf8();
  }
}

TEST_F(HostedFilters, KeywordsReachTheRecordAndWriteBackLeavesThePictureAlone) {
  // If a file has both kinds of keywords, as the last one does, those of XMP win.
  const std::tuple<std::string, std::vector<std::string>, CXString> cases[] = {
      {"iptc.jpg", {"-IPTC:Keywords=gull"}, u"gull"},
      {"xmp.jpg", {"-XMP:Subject=sea"}, u"sea"},
      {"both.tif", {"-IPTC:Keywords=gull", "-XMP:Subject=sea"}, u"sea"},
  };
  // Copies the case, because its arguments are extended below.
  for (auto [name, arguments, keywords] : cases) {
    SCOPED_TRACE(name);
    const auto picture = makePicture("-size 8x8 xc:red", name.substr(name.find('.') + 1));
    arguments.insert(arguments.begin(), {"exiftool", "-q", files_.write(name, textOf(picture))});
    runTool(arguments);
    // Taken after exiftool has written the keywords, so that a difference can only come from the
    // save.
    const std::string before = files_.read(name);
    EXPECT_EQ(editKeywords(name), keywords);
    EXPECT_TRUE(files_.read(name) == before);
  }
}

TEST_F(HostedFilters, WriteBackReplacesAFileOfBareDatasets) {
  // One dataset: the marker 1C, record 2, dataset 25 (19 in hex) and a length of 3 in two bytes.
  // The suffix s keeps the zero, at which a plain literal would end.
  files_.write("a.iptc", "\x1C\x02\x19\0\x03old"s);
  EXPECT_EQ(editKeywords("a.iptc"), u"old");
  EXPECT_THAT(files_.read("a.iptc"), testing::EndsWith("edited"));
}

/// A file of bare datasets.
std::string iptcFile(const std::string& keywords, const std::string& caption) {
  // The upper byte of the length is fixed at zero, so a value may have up to 255 bytes. "gull"
  // becomes 1C 02 19 00 04 and its four letters.
  const auto dataset = [](char number, const std::string& value) {
    return "\x1C\x02"s + number + '\0' + static_cast<char>(value.size()) + value;
  };
  return dataset(25, keywords) + dataset(120, caption);
}

TEST_F(HostedFilters, AnUpdateReplacesOnlyWhatNobodyHasChanged) {
  files_.write("a.iptc", iptcFile("gull", "A bird"));
  const int32_t id = run("a.iptc").at(0).recordID;
  // Saves the record alone and not the file, so the two differ afterwards as they do when a user
  // has typed something that was not written back.
  const auto enter = [&](const GUID& field, const CXString& value) {
    const auto tag = record(id);
    ASSERT_OK(tag.as<IAssetInformation>()->setString(field, value));
    ASSERT_OK(tag->saveRecord());
  };
  /// What the record holds once another program has saved the file.
  const auto afterChange = [&](const std::string& keywords, const std::string& caption) {
    files_.write("a.iptc", iptcFile(keywords, caption));
    EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
    return text(record(id), kKeywords) + u'/' + text(record(id), kCaption);
  };
  // From here the caption is the user's, while the keywords still are what the file gave.
  enter(kCaption, u"Jonathan");
  EXPECT_EQ(afterChange("seagull", "Some bird"), u"seagull/Jonathan");
  // A second update has to remember this as well, and not take "Jonathan" for something it has
  // read itself.
  EXPECT_EQ(afterChange("tern", "Some old bird"), u"tern/Jonathan");
  CInterfacePtr<IAssetTag> copy;
  // The copy belongs to the same file and takes over the note that its caption is the user's.
  ASSERT_OK(CInterfacePtr(catalog()).as<ICatalog2>()->copyAssetTag(record(id), copy.out()));
  const int32_t copyID = cataloging::idOf(copy);
  // An emptied field is given back to the file: the next update fills it again.
  enter(kCaption, u"");
  EXPECT_EQ(afterChange("sea", "A sea bird"), u"sea/A sea bird");
  // The same run has updated the copy too, and has left its caption alone.
  EXPECT_EQ(text(record(copyID), kKeywords) + u'/' + text(record(copyID), kCaption), u"sea/Jonathan");
  // Leaves one record for the file before the notes are removed.
  ASSERT_OK(copy->deleteRecord());
  EXPECT_EQ(afterChange("the sea", "The sea"), u"the sea/The sea");

  // As programs have left it that take no notes.
  const auto forgetNotes = [&] {
    const auto change = newRecord();
    CInterfacePtr<ITable> table;
    // Written straight into the table, past the tag.
    ASSERT_OK(change->setUndefined(pseudo_field::kAssetNotes));
    ASSERT_OK(databaseOf(catalog())->getTable(table_name::kAssetRecords, table.out()));
    ASSERT_OK(table->updateRecord(id, change));
  };
  uint32_t created = 0;
  ASSERT_OK(record(id).as<IAssetInformation>()->getDate(kRecordCreated, &created));
  // Without notes, the dates have to tell whether somebody has changed the record. Modified 60
  // after it was created, it keeps all its values, and "port" does not arrive. With equal dates it
  // takes everything from the file.
  for (const auto& [modified, expected] :
       {std::pair{created + 60, u"the sea/The sea"}, std::pair{created, u"harbour/A harbour"}}) {
    const auto tag = record(id);
    ASSERT_OK(tag.as<IAssetInformation>()->setDate(kRecordModified, modified));
    ASSERT_OK(tag->saveRecord());
    // Comes after the tag has been saved, so that no save follows that could note something again.
    forgetNotes();
    EXPECT_EQ(afterChange(modified == created ? "harbour" : "port", "A harbour"), expected);
  }
}

// Saving compares three states for each field: what the record has read, what it holds now, and
// what the file holds now. Just the fields that differ between the first two may go into the file.
TEST_F(HostedFilters, SavingLeavesInAFileWhatAnotherProgramHasChangedThere) {
  CFieldDef caption;
  ASSERT_TRUE(caption.initialize(env_, catalog(), LayoutKind::kRecords, kCaption) && caption.SetWhenSaving(true) &&
              caption.Save());
  const auto enter = [&](int32_t id, const GUID& field, const CXString& value) {
    const auto tag = record(id);
    ASSERT_OK(tag.as<IAssetInformation>()->setString(field, value));
    ASSERT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
  };
  const auto holds = [](const char* keywords, const char* text) {
    return testing::AllOf(testing::HasSubstr(keywords), testing::HasSubstr(text));
  };
  files_.write("a.iptc", iptcFile("gull", "A bird"));
  const int32_t id = run("a.iptc").at(0).recordID;
  // Another program replaces gull, which the record still holds.
  files_.write("a.iptc", iptcFile("puffin", "A bird"));
  // Twice, because after the first save the file is one that the catalog has written itself, and
  // still gull must not replace puffin.
  for (const char* text : {"Jonathan", "Livingston"}) {
    enter(id, kCaption, text);
    EXPECT_THAT(files_.read("a.iptc"), holds("puffin", text));
  }
  // The catalog wrote last, but the record has not read puffin yet, so the file has to count as
  // changed.
  EXPECT_EQ(run("a.iptc").at(0).method, kAssetUpdated);
  EXPECT_EQ(text(record(id), kKeywords) + u'/' + text(record(id), kCaption), u"puffin/Livingston");

  // Nobody has emptied a field for which the file had nothing.
  files_.write("b.iptc", iptcFile("gull", ""));
  const int32_t other = run("b.iptc").at(0).recordID;
  // The record's caption is empty, as it was when it was read. Saving other keywords must not take
  // that for a deletion.
  files_.write("b.iptc", iptcFile("gull", "A bird"));
  for (const char* keyword : {"tern", "skua"}) {
    enter(other, kKeywords, keyword);
    EXPECT_THAT(files_.read("b.iptc"), holds(keyword, "A bird"));
  }
  EXPECT_EQ(run("b.iptc").at(0).method, kAssetUpdated);
  // Now the record has read the caption, so emptying it is a real change and removes the text from
  // the file.
  enter(other, kCaption, u"");
  EXPECT_THAT(files_.read("b.iptc"), testing::Not(testing::HasSubstr("A bird")));
}

/// As when somebody gives the catalog another field after the files have been cataloged.
TEST_F(HostedFilters, SavingLeavesInAFileWhatTheRecordHasNeverHeld) {
  CFieldDef caption;
  // The caption is written on saving but not read on adding or updating, so the record is empty
  // while the file has "A bird".
  ASSERT_TRUE(caption.initialize(env_, catalog(), LayoutKind::kRecords, kCaption) && caption.SetWhenAdding(false) &&
              caption.SetWhenUpdating(false) && caption.SetWhenSaving(true) && caption.Save());
  files_.write("a.iptc", iptcFile("gull", "A bird"));
  const int32_t id = run("a.iptc").at(0).recordID;
  const auto captionAfter = [&](const GUID& field, const CXString& value) {
    const auto tag = record(id);
    EXPECT_OK(tag.as<IAssetInformation>()->setString(field, value));
    EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
    return IptcDatasets(bytesOf(files_.read("a.iptc"))).text(120);
  };
  // An empty caption that was never read says nothing about the file, neither at the first save
  // nor at the second.
  EXPECT_EQ(captionAfter(kKeywords, u"tern"), u"A bird");
  EXPECT_EQ(captionAfter(kKeywords, u"skua"), u"A bird");
  EXPECT_EQ(captionAfter(kCaption, u"Jonathan"), u"Jonathan");
  // After "Jonathan" the record has had a caption, so emptying it now clears that of the file.
  EXPECT_EQ(captionAfter(kCaption, u""), u"");
}

// The list goes out with "gull" and comes back with "tern". In the second round the file gets
// other keywords in the meantime, and those must survive the import.
TEST_F(HostedFilters, AnImportLeavesAFileAloneThatHasChangedSinceTheExport) {
  for (const bool hasChanged : {false, true}) {
    const std::string name = hasChanged ? "changed.iptc" : "same.iptc";
    files_.write(name, iptcFile("gull", "A bird"));
    const int32_t id = run(name).at(0).recordID;
    const auto list = newMemoryStream();
    CExport writer;
    ASSERT_TRUE(writer.initialize(env_, catalog(), nullptr, list, true, LayoutKind::kRecords, true) &&
                writer.exportAssetTag(record(id)));
    // Somebody types into the list, while another program writes into the file.
    const auto bytes = *streams::readAll(list);
    // The tabs on both sides make sure that a whole cell is replaced.
    const std::string text = std::regex_replace(textOf(bytes), std::regex("\tgull\t"), "\ttern\t");
    if (hasChanged) files_.write(name, iptcFile("seagull", "Some bird"));

    CInterfacePtr<ICategories> tree;
    ASSERT_OK(catalog()->newCategories(tree.out()));
    CImport reader;
    std::vector<int32_t> added;
    const auto edited = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    EXPECT_TRUE(reader.initialize(env_, catalog(), tree, nullptr, edited, LayoutKind::kRecords, true) &&
                reader.ImportAssetTags(&added));
    // The import succeeds in both rounds. That the file was left alone is told by the pending
    // error.
    EXPECT_EQ(pendingErrorCode(), hasChanged ? static_cast<int32_t>(DataError::kNotWrittenBack) : 0);
    uerIgnoreError();
    EXPECT_OK(tree->close());
    EXPECT_THAT(files_.read(name), testing::HasSubstr(hasChanged ? "seagull" : "tern"));
    // The imported record has the typed value either way.
    EXPECT_EQ(this->text(record(added.at(0)), kKeywords), u"tern");
    if (!hasChanged) continue;
    // Nor does the imported value go there later on, until somebody changes it.
    const std::string content = files_.read(name);
    run(name);
    const auto imported = record(added.at(0));
    // The checks come before each change. The first round enters the value that is there already,
    // and the second sees that this has written nothing. Its own "skua" is a real change and
    // reaches the file after the loop.
    for (const char* keywords : {"tern", "skua"}) {
      EXPECT_TRUE(files_.read(name) == content);
      EXPECT_EQ(this->text(imported, kKeywords), u"tern");
      EXPECT_OK(imported.as<IAssetInformation>()->setString(kKeywords, keywords));
      EXPECT_TRUE(duSaveAssetTag(env_, imported, tWriteMetaMode::kNeverAsk, true));
    }
    EXPECT_THAT(files_.read(name), testing::HasSubstr("skua"));
  }
}

// The same edit goes to two files. In a.iptc it is written, and in a.jpg it stays in the record
// alone.
TEST_F(HostedFilters, WhatHasBeenWrittenBackFollowsTheFileAgain) {
  const auto picture = makePicture("-size 8x8 xc:red", "jpg");
  const std::string path = files_.write("a.jpg", textOf(picture));
  // Without -overwrite_original, exiftool would leave a copy of the former picture in the folder.
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:Keywords=gull", path});
  files_.write("a.iptc", iptcFile("gull", "A bird"));
  EXPECT_EQ(editKeywords("a.iptc"), u"gull");
  EXPECT_EQ(editKeywords("a.jpg"), u"gull");

  // The record and the file agreed on "edited", so the newer keyword simply replaces it.
  files_.write("a.iptc", iptcFile("puffin", "A bird"));
  EXPECT_EQ(text(record(run("a.iptc").at(0).recordID), kKeywords), u"puffin");
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:Keywords=puffin", path});
  // Here "edited" is still the user's. The update exchanges gull, which came from the picture, for
  // puffin, and keeps the user's keyword behind it.
  EXPECT_EQ(text(record(run("a.jpg").at(0).recordID), kKeywords), u"puffin\redited") << "pictures are not written";
}

/// With "gull" among the keywords that Photoshop keeps in it.
std::string drawingOfPhotoshop(const std::string& comments = {}) {
  // The 22 counts the bytes behind the line and not their 44 hex digits, so the two have to change
  // together. Comments that are passed in go before this block.
  return "%!PS-Adobe-3.0 EPSF-3.0\r%%BoundingBox: 0 0 72 72\r" + comments +
         "%BeginPhotoshop: 22\r% 3842494D04040000000000091C0219000467756C6C00\r%EndPhotoshop\r%%EndComments\r"
         "1 0 0 setrgbcolor 0 0 72 72 rectfill showpage\r%%EOF\r";
}

TEST_F(HostedFilters, KeywordsGoBackIntoEpsFiles) {
  const std::string path = files_.write("a.eps", drawingOfPhotoshop());
  EXPECT_EQ(editKeywords("a.eps"), u"gull");
  // The shell fails unless a whole line is "edited", so another program confirms that the block
  // can be read.
  runTool({"sh", "-c", "exiftool -s3 -IPTC:Keywords \"$0\" | grep -qx edited", path});
  const std::string written = files_.read("a.eps");
  // What follows the block stays byte for byte, with its own line ends.
  EXPECT_THAT(written, testing::EndsWith("\n%%EndComments\r1 0 0 setrgbcolor 0 0 72 72 rectfill showpage\r%%EOF\r"));
  // A new name, since editKeywords takes just files that the catalog does not know.
  files_.write("b.eps", written);
  EXPECT_EQ(editKeywords("b.eps"), u"edited");
  EXPECT_TRUE(files_.read("b.eps") == written) << "equal keywords change nothing";

  // 30 lines of 9 bytes move the keywords 270 bytes further into the file, where they still have
  // to be found and replaced.
  std::string prologue;
  for (int line = 0; line < 30; ++line) prologue += "/a 1 def\r";
  const std::string late = files_.write("late.eps", drawingOfPhotoshop(prologue));
  EXPECT_EQ(editKeywords("late.eps"), u"gull");
  runTool({"sh", "-c", "exiftool -s3 -IPTC:Keywords \"$0\" | grep -qx edited", late});

  // Its header says where the plates lie.
  const std::string plates = drawingOfPhotoshop("%%PlateFile: (Cyan) EPS #500 9\r");
  files_.write("plates.eps", plates);
  EXPECT_EQ(editKeywords("plates.eps"), u"gull");
  // Longer keywords would move the plates away from the offset 500 that the header names, so the
  // file stays as it is.
  EXPECT_TRUE(files_.read("plates.eps") == plates);
}

/// Programs cut the texts of IPTC off, and note which ones belong to the XMP packet.
TEST_F(HostedFilters, EpsFilesGiveTheWholeTextsOfXmpUntilOthersAreWrittenIntoThem) {
  const std::string path = files_.write("a.eps", drawingOfPhotoshop());
  // The digest is made from the IPTC data as they are now, which marks them as belonging to the
  // XMP packet. So the whole text wins over the short "gull".
  runTool({"exiftool", "-q", "-XMP:Subject=gull of Helgoland", "-Photoshop:IPTCDigest=new", path});
  EXPECT_EQ(editKeywords("a.eps"), u"gull of Helgoland");
  files_.write("b.eps", files_.read("a.eps"));
  // The written datasets no longer match the digest, so they win over the XMP text, which still
  // names Helgoland.
  EXPECT_EQ(editKeywords("b.eps"), u"edited");
}

TEST_F(HostedFilters, ARecordKnowsTheStateOnlyOfWhatItHasReadAndWritten) {
  files_.write("a.eps", drawingOfPhotoshop());
  const int32_t id = run("a.eps").at(0).recordID;
  const auto edit = [&](const CXString& keywords) {
    const auto tag = record(id);
    return SUCCEEDED(tag.as<IAssetInformation>()->setString(kKeywords, keywords)) &&
           duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true);
  };
  // In the second round the replaced file gets its former time back, so the time alone cannot show
  // the change.
  for (const bool keepsTime : {false, true}) {
    SCOPED_TRACE(keepsTime);
    ASSERT_TRUE(edit(u"edited"));
    // The record knows the file as the save has left it, so there is nothing to read.
    EXPECT_EQ(run("a.eps").at(0).method, kAssetIgnored);
    const auto time = platform::fileStatus(files_ / "a.eps")->modified;
    const std::string path = files_.write("a.eps", drawingOfPhotoshop("%%Title: Changed elsewhere\r"));
    ASSERT_TRUE(!keepsTime || platform::setFileTimes(path, time, {}));
    // This save writes into a file that has changed since, and must not note its new state as
    // read. Otherwise the change from elsewhere would be passed over.
    ASSERT_TRUE(edit(u"again"));
    EXPECT_EQ(run("a.eps").at(0).method, kAssetUpdated);
  }
}

TEST_F(HostedFilters, AFileThatCannotBeWrittenIsReportedAndTheRecordIsSaved) {
  const std::string path = files_.write("a.eps", drawingOfPhotoshop());
  const auto tag = record(run("a.eps").at(0).recordID);
  // Has to stay open until the end of the test, because the lock goes with it.
  auto holder = platform::File::open(path, platform::FileAccess::kRead);
  ASSERT_TRUE(holder.tryLock(platform::FileLock::kExclusive));
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kKeywords, u"edited"));
  const ErrorKeeper unseen;
  // The record counts: the save answers true, and the file's trouble is kept as an error beside
  // it.
  EXPECT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
  EXPECT_EQ(SavedError::take().code(), 45224);
  // Fetched anew by its number, so the value comes from the catalog and not from the tag in
  // memory.
  EXPECT_EQ(text(record(cataloging::idOf(tag)), kKeywords), u"edited");
  EXPECT_EQ(files_.read("a.eps"), drawingOfPhotoshop());
}

TEST_F(HostedFilters, IptcDataInAForkAreRewrittenBesideEverythingElse) {
  files_.write("a", "data");
  giveFork("a", makeResourceFork({{"ANPA"_fcc, "\x1C\x02\x19\0\x03old"s}, {"TEXT"_fcc, "note"}}));
  const auto tag = record(run("a").at(0).recordID);
  ASSERT_OK(tag.as<IAssetInformation>()->setString(kKeywords, u"a longer keyword"));
  // Wraps the tag with its unsaved change, so the new keyword reaches the fork without a save of
  // the record.
  const auto values = newWriteBackRecord(env_, catalog(), categories(), tag);
  // The new keyword is 13 bytes longer than "old", so the Finder data behind the fork have to
  // move.
  ASSERT_OK(newFilter()->WriteIPTCToResourceFork(values, access("a")));

  CMacResFile fork;
  Handle data = nullptr;
  ASSERT_TRUE(fork.Open(access("a")) && fork.GetIndResource("ANPA"_fcc, 0, &data));
  EXPECT_THAT(textOf(handleBytes(data)), testing::HasSubstr("a longer keyword"));
  // The other resource has to come through the rewriting unharmed.
  ASSERT_TRUE(fork.GetIndResource("TEXT"_fcc, 0, &data));
  EXPECT_EQ(textOf(handleBytes(data)), "note");
  CXString type;
  CXString creator;
  access("a")->GetMacTypeCreator(&type, &creator);
  // Read from the Finder data, which shows that they were moved and not overwritten.
  EXPECT_EQ(type + creator, u"TYPEmade");
}

TEST_F(HostedFilters, ATagFileListsTheRecordsOfItsAssetBesideWhatOthersLeftThere) {
  Pack foreign = Pack::record();
  Pack entries = Pack::list();
  Pack tags = Pack::record();
  // An entry of another catalog and a value that is no list of entries. Both have to outlive
  // everything below.
  ASSERT_TRUE(foreign.putLong("CRef"_fcc, 7) && entries.appendPack(foreign) && tags.putPack("CMet"_fcc, entries) &&
              tags.putString("Indd"_fcc, u"kept") && upkSwap(tags.get(), false));
  const std::string original = textOf(tags.bytes());
  files_.write("a.tag", original);
  // No pack at all, so saving must not touch it.
  files_.write("b.tag", "12 euros");
  for (const char* name : {"a", "b", "c"}) files_.write(name, "data");
  const int32_t id = run("a").at(0).recordID;
  // The first record is saved twice and still may have one entry. The file c has no tag file, and
  // none is made for it.
  for (const int32_t each : {id, id, run("b").at(0).recordID, run("c").at(0).recordID}) {
    ASSERT_TRUE(duSaveAssetTag(env_, record(each), tWriteMetaMode::kNeverAsk, true));
  }
  EXPECT_EQ(files_.read("b.tag"), "12 euros");
  EXPECT_FALSE(std::filesystem::exists(files_ / "c.tag"));

  const Pack written = Pack::fromBytes(bytesOf(files_.read("a.tag")));
  auto entry = written.view()["CMet"_fcc].begin();
  ASSERT_EQ(written.view()["CMet"_fcc].count(), 2);
  // The foreign entry keeps its place in front, and that of this catalog follows it.
  EXPECT_TRUE((++entry)->value["CRec"_fcc].has(id));

  ASSERT_TRUE(duRemoveAssetTagMetadata(env_, record(id), categories(), false, true));
  // Taking the record out restores the file to the byte.
  EXPECT_EQ(files_.read("a.tag"), original);
}

TEST_F(HostedFilters, AForksStringsBecomeCategories) {
  files_.write("a.txt", "text");
  // The list announces three strings, each behind its length. The last claims 64 bytes (40 in hex)
  // but has five, so it is dropped.
  giveFork("a.txt", makeResourceFork({{"STR#"_fcc, "\0\x03\x03red\x04gull\x40short"s}}));
  const auto names = categoryNames(record(run("a.txt").at(0).recordID));
  EXPECT_THAT(names, testing::IsSupersetOf({CXString(u"red"), CXString(u"gull")}));
  EXPECT_EQ(names.size(), 3u) << "with that of its folder";
}

// The asset lives in memory, while some code needs a path. The file that it is lent exists as long
// as the AssetFile does.
TEST_F(HostedFilters, AnAssetWithoutAFileIsLentOne) {
  const auto filter = newFilter();
  CInterfacePtr<IAssetAccess> asset;
  ASSERT_OK(filter->CreateMemoryAsset(bytesOf("bytes"s), nullptr, asset.out()));
  std::string path;
  {
    AssetFile file;
    ASSERT_OK(filter->GetAssetFilePath(asset, true, &file));
    // Copied out of the block, so that the path can still be checked once the file is gone.
    path = file.path.toUtf8();
    EXPECT_EQ(readTestFile(path), "bytes");
  }
  EXPECT_FALSE(std::filesystem::exists(path));

  files_.write("a", "former");
  giveFork("a", {1, 2, 3});
  // Replacing the content removes the side file too, because its fork belonged to what was there
  // before.
  ASSERT_OK(access("a")->CopyFrom(asset));
  EXPECT_EQ(files_.read("a"), "bytes");
  EXPECT_FALSE(std::filesystem::exists(files_ / "._a")) << "the fork of the former content";
}

}  // namespace
