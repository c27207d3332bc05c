// An application that works on documents: it opens those named on the command line or dropped on its windows, and
// deletes closed ones at idle time. With the menu bar on an owner window it has one document at a time. Main thread
// only.
#pragma once

#include <string_view>
#include <vector>

#include "framework/app/application.h"

class ZT_Document;
class ZT_FileSpec;

class ZT_DocApplication : public ZT_Application {
 public:
  explicit ZT_DocApplication(bool startFlag = false) : startFlag_(startFlag) {}

  virtual ZT_Document* NewDocument() = 0;
  /// Asks the user which.
  virtual ZT_Document* OpenDocument() = 0;
  virtual void OpenDocumentFile(ZT_FileSpec& file) = 0;
  /// Opens each name of a text in which blanks separate names and double quotes keep one together.
  virtual void HandleDroppedFiles(std::u16string_view names);
  /// The document is deleted at the next idle time at which it is not both saving and closing.
  void AddClosedDocument(ZT_Document* document);

  void DoAppInit() override;
  void MakeMenuBar() override;
  void DoIdleTimeEvents(ZT_Event& event) override;
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool AllowSubcommanderRemoval(ZT_M_Commander* subcommander) override;

 protected:
  bool startFlag_;
  ZT_Window* singleWindow_ = nullptr;
  ZT_Document* singleDocument_ = nullptr;

 private:
  void MakeDocument(int32_t command);

  std::vector<ZT_Document*> closedDocuments_;
};
