// What a catalog finds documents by follows them, whichever asset handling set reads them again.
#include "model/fields/plug_in_fields.h"
#include "tests/support/cataloging_rig.h"

namespace {

using namespace record_field_uid;

// PDF_FIXTURES has to be a string literal, since it is joined with the next one at compile time.
std::string pdf(const std::string& name) { return readTestFile(PDF_FIXTURES "/" + name + ".pdf"); }

/// As a scan that somebody has put into the place of a letter. `rest` makes another file of it.
std::string withoutText(const std::string& rest) {
  // Builds the file and its cross-reference table side by side, as the table must give the exact
  // byte at which each object begins.
  std::string file = "%PDF-1.4\n";
  std::string table = "xref\n0 4\n0000000000 65535 f \n";
  for (const std::string object :
       {"1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n", "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n",
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]>>endobj\n"}) {
    // Taken before the object is appended. The first begins after the 9 bytes of the header and
    // gets 0000000009, the second at 52. Ten digits and the fixed rest make the 20 bytes that PDF
    // requires of an entry.
    const std::string offset = std::to_string(file.size());
    table += std::string(10 - offset.size(), '0') + offset + " 00000 n \n";
    file += object;
  }
  // The table is not yet part of `file`, so its size is the place where the table begins. `rest`
  // comes after the end mark and leaves all offsets right.
  return file + table + "trailer<</Size 4/Root 1 0 R>>\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n" + rest;
}

/// A document of the Office with other letters of the same number.
std::string office(const std::string& name, std::string word = {}, std::string other = {}) {
  std::string file = readTestFile(OFFICE_FIXTURES "/" + name);
  // Both words must have the same number of bytes, such as barrel39 and casket39, or the offsets
  // inside the document would no longer fit. A word that is not found makes `replace` throw.
  if (!word.empty()) file.replace(file.find(word), word.size(), other);
  return file;
}

// Puts a zero byte after each character, which is UTF-16 in little-endian order as long as the
// word is plain ASCII.
std::string wide(const std::string& word) {
  std::string bytes;
  for (const char c : word) bytes += {c, '\0'};
  return bytes;
}

class DocumentTexts : public CatalogingTest {
 protected:
  DocumentTexts() { addPlugInFields(catalog()); }

  // The same name again means a new version of the same document, so its record is updated. The
  // set in `env_` at the time of the call does the reading.
  CXString textOf(const std::string& name, const std::string& content) {
    files_.write(name, content);
    id_ = run(name).at(0).recordID;
    return text(record(id_), kDocumentText);
  }

  int32_t id_ = 0;  ///< Of the file last read.
};

TEST_F(DocumentTexts, FollowTheirDocumentsAlsoWhenTheSetAsksForNone) {
  struct Case {
    std::string name;
    std::string before;
    std::string after;
    CXString formerWord;
    CXString word;
  };
  const Case cases[] = {
      {"notes.txt", "about unicorns", "about dragons", u"unicorns", u"dragons"},
      {"tide.pdf", pdf("cairo"), pdf("ghostscript"), u"boats", u"harbour"},
      {"report.doc", office("report.doc"), office("report.doc", wide("lighthouse"), wide("greenhouse")), u"lighthouse",
       u"greenhouse"},
      {"stock.xls", office("stock.xls"), office("stock.xls", "barrel39", "casket39"), u"barrel39", u"casket39"},
  };
  // Kept because `getAppEnv` overwrites `env_`, and each case has to begin with this set.
  CAppEnv* const standard = env_;
  for (const Case& each : cases) {
    SCOPED_TRACE(each.name);
    env_ = standard;
    // Without an earlier text the standard set leaves the field alone. The other name keeps this
    // record apart from the one that gets a text below.
    EXPECT_EQ(textOf("plain " + each.name, each.before), u"(none)");
    ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Document Text", &env_));
    EXPECT_TRUE(textOf(each.name, each.before).contains(each.formerWord));
    env_ = standard;
    // The standard set reads again, but the record now has a text, which must follow the document
    // and not keep the former word.
    const CXString present = textOf(each.name, each.after);
    EXPECT_TRUE(present.contains(each.word) && !present.contains(each.formerWord)) << present.toUtf8();
  }
}

TEST_F(DocumentTexts, GoWithTheTextsThatTheirDocumentsHaveLost) {
  const std::string whole = pdf("tables");
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Document Text", &env_));
  const CXString words = textOf("a.pdf", whole);
  ASSERT_TRUE(words.contains(u"boats"));
  // Half a file and a locked one cannot tell that the text is gone, so the record keeps it. A
  // whole file without text can, and then the field is empty.
  EXPECT_EQ(textOf("a.pdf", whole.substr(0, whole.size() / 2)), words) << "cut off";
  EXPECT_EQ(textOf("a.pdf", pdf("locked")), words) << "with a password";
  EXPECT_EQ(textOf("a.pdf", withoutText("")), u"");

  CAppEnv* const withText = env_;
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard", &env_));
  // The field was emptied, not left without a value, so even this set fills it again.
  EXPECT_EQ(textOf("a.pdf", whole), words) << "as before";
  env_ = withText;
  EXPECT_EQ(textOf("a.pdf", withoutText("")), u"");

  EXPECT_EQ(textOf("scan.pdf", withoutText("")), u"");
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard", &env_));
  EXPECT_EQ(textOf("scan.pdf", whole), words) << "as another program has read it";
  EXPECT_EQ(textOf("scan.pdf", withoutText("")), u"");

  const auto tag = record(id_);
  EXPECT_EQ(tag.as<IAssetInformation>()->setString(kDocumentText, u"From a list"), S_OK);
  EXPECT_EQ(tag->saveRecord(), S_OK);
  // The added % makes it a changed file, so it is read again. The text was entered by hand and
  // must survive, unlike the one that came from the document three steps before.
  EXPECT_EQ(textOf("scan.pdf", withoutText("%")), u"From a list") << "no filter has read it";
}

}  // namespace
