/*
 * Checks how a text of names is taken apart by recording each path that HandleDroppedFiles hands
 * to OpenDocumentFile.
 */
#include "framework/documents/doc_application.h"

#include <gmock/gmock.h>

#include "framework/files/file_spec.h"

namespace {

TEST(DocApplication, OpensEachNameOfACommandLine) {
  struct Application : ZT_DocApplication {
    ZT_Document* NewDocument() override { return nullptr; }
    ZT_Document* OpenDocument() override { return nullptr; }
    void OpenDocumentFile(ZT_FileSpec& file) override { opened.push_back(file.GetFullPath().toUtf8()); }
    std::vector<std::string> opened;
  } application;
  // Two blanks in a row give no empty name, and a quote without its partner runs to the end.
  application.HandleDroppedFiles(u"\"/my files/a\"  /b\\c \"/open end");
  EXPECT_THAT(application.opened, testing::ElementsAre("/my files/a", "/b\\c", "/open end"));
}

}  // namespace
