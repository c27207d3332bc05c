#include "plugins/sdk/store/document_origin.h"

#include <gtest/gtest.h>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

TEST(DocumentOrigin, StaysWhenProgramsSave) {
  const TempFolder files;
  files.write("docProps/core.xml",
              "<a><dcterms:created xsi:type=\"dcterms:W3CDTF\">2024-05-01T10:07:00Z</dcterms:created></a>");
  runTool(
      {"sh", "-c", "cd '" + files.path() + "' && zip -q letter.docx docProps/core.xml && cp letter.docx table.xlsx"});
  const std::pair<std::string, std::string> cases[] = {
      {OPENDOCUMENT_FIXTURES "/report.odt", "2019-05-04T10:20:30"},
      {files / "letter.docx", "2024-05-01T10:07:00Z"},
      {files / "table.xlsx", ""},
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
