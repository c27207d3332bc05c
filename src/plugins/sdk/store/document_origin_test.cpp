#include "plugins/sdk/store/document_origin.h"

#include <gtest/gtest.h>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

TEST(DocumentOrigin, StaysWhenProgramsSave) {
  const TempFolder files;
  const auto pack = [&](const std::string& name, const std::string& date) {
    files.write("docProps/core.xml",
                "<a><dcterms:created xsi:type=\"dcterms:W3CDTF\">" + date + "</dcterms:created></a>");
    runTool({"sh", "-c", "cd '" + files.path() + "' && zip -q " + name + " docProps/core.xml"});
    return files / name;
  };
  const std::pair<std::string, std::string> cases[] = {
      {OPENDOCUMENT_FIXTURES "/report.odt", "2019-05-04T10:20:30"},
      {pack("letter.docx", "2024-05-01T10:07:00Z"), "2024-05-01T10:07:00Z"},
      {pack("table.xlsx", "2024-05-01T10:07:09Z"), "2024-05-01T10:07:09Z"},
      {pack("template.xlsx", "2015-06-05T18:17:20Z"), ""},
      {pack("other.xlsx", "2023-05-12T11:15:00Z"), ""},
      {OFFICE_FIXTURES "/report.doc", "126913392000000000"},
      {PDF_FIXTURES "/tables.pdf", "70b0921dae774d261872974223418eb8"},
      {PDF_FIXTURES "/linearized.pdf", "70b0921dae774d261872974223418eb8"},
      {PDF_FIXTURES "/ghostscript.pdf", "87e3b0ac843d7895f874dbdf9c42661b"},
      {PDF_FIXTURES "/cairo.pdf", ""},
      {files.write("cut.odt", "PK\3\4"), ""},
      {files / "missing.pdf", ""},
  };
  for (const auto& [path, origin] : cases) EXPECT_EQ(documentOriginOf(path), origin) << path;
}

}  // namespace
