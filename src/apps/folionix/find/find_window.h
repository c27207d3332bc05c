// The window in which the user finds the records, or the categories, of a collection window: by rows of conditions (the
// simple view) or by a query text (the complex view). It closes with its owner at the latest. Main thread only.
#pragma once

#include <map>

#include "apps/folionix/find/find_condition.h"
#include "apps/folionix/find/query_building.h"
#include "apps/folionix/find/saved_queries.h"
#include "framework/controls/radio_button_group.h"
#include "framework/windows/window.h"

class CCollectionWindow;
class ZT_NativeButton;
class ZT_StaticText;
class ZT_TextField_SingleLine;
struct DialogDescription;

class CFindWindow final : public ZT_Window, public ZT_M_Listener {
 public:
  /// The numbers of the items of "Dlg Find", and of the buttons that the window adds.
  enum Item : int32_t {
    kFirstRowPart = 11,
    kInsertAbove = 15,
    kInsertBelow = 16,
    kRemove = 17,
    kQueries = 20,
    kFieldNames = 21,
    kKeywords = 22,
    kMethodBox = 10000,
    kReplaceFound = 10001,
    kNarrowFound = 10002,
    kExtendFound = 10003,
    kWhereBox = 10010,
    kInSameWindow = 10011,
    kInNewWindow = 10012,
    kResult = 10013,
    kHelp = 11001,
    kFindAll = 11004,
    kFind = 11005,
    kToggleView = 11006,
  };

  /// Not yet shown. Null when it cannot be built.
  static CFindWindow* Create(CCollectionWindow* owner, LayoutKind table);
  ~CFindWindow() override;

  /// Brings the window to the front, with the keyboard in the value or the text.
  void Present();

  // ---- The query
  const finding::SearchScope& GetScope() const { return scope_; }
  int32_t CountConditions() const { return static_cast<int32_t>(rows_.size()); }
  CFindCondition& GetCondition(int32_t index) const { return *rows_.at(index); }
  /// `source` may be null.
  CFindCondition& InsertCondition(int32_t index, const CFindCondition* source);
  void RemoveCondition(int32_t index);
  /// Replaces the rows by those of a stored text. False when a line is not understood.
  bool SetQueryText(const CXString& text);
  void SetComplexView(bool complex);
  ZT_TextField_SingleLine& GetComplexField() const { return *complexField_; }
  /// What the present view holds. An invalid row is reported, and gets the keyboard.
  std::optional<finding::QueryText> GetQueryText();

  // ---- Finding
  bool DoFind();
  void FindAll();
  ZT_NativeButton& GetButton(Item item) const { return *buttons_.at(item); }
  CXString GetResultText() const;

  // ---- Saved queries. Those without an argument ask the user.
  finding::SavedQueries GetSavedQueries() const;
  void SaveQuery();
  void SaveQueryToFile();
  void LoadQuery();
  void LoadQuery(const finding::QueryEntry& entry);
  void LoadQueryFromFile();

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  ZT_E_KEY_NOTICE OnAltKeyPressedWnd(const gui::Message& message) override;
  void ListenForMessage(ZT_Message& message) override;
  void CleanupWindowContent() override;
  gui::Result On_WM_SIZE(int16_t width, int16_t height) override;

 private:
  using Conditions = std::vector<finding::Condition>;

  CFindWindow(CCollectionWindow* owner, LayoutKind table);

  // find_window_layout.cpp
  bool FinishCreate();
  void CreateFixedControls(DialogDescription& dialog);
  void CreateRowControls(DialogDescription& dialog);
  void AddButton(int32_t item, ZT_NativeButton* button);
  void Arrange();
  void PlaceRows();
  /// Makes the window no wider than the screen, and moves it there.
  void FitToScreen(ZT_Point place);
  void PlaceRowButtons();
  void UpdateTabOrder();

  // find_window.cpp
  finding::FindSettings Settings() const;
  void RestoreSettings();
  void SaveSettings();
  void OnRowFocused(const CFindCondition& row);
  void FocusRow(int32_t index, CFindCondition::Part part);
  void FocusQuery();
  std::optional<Conditions> ReadRows();
  /// Without a word about those that are not valid.
  Conditions ReadValidRows() const;
  std::optional<bool> CanDo(int32_t command) const;
  /// Another than the owner that the user sees in front. It gets the commands that are not for the query, as these are
  /// meant for what is selected there. Null when that is the owner.
  CCollectionWindow* FindWindowBefore() const;

  // find_window_finding.cpp
  bool RunFind(CCollectionWindow* target, const finding::Queries& queries);
  CCollectionWindow* OpenResultWindow();
  void RememberQuery();
  /// Also brings the owner to the front when it has been searched behind another window.
  void ShowResult(CCollectionWindow* target);

  // find_window_queries.cpp
  /// Answers the name under which it may be saved again. A query that the catalogs here can only show in part has none,
  /// as it would lose the rest.
  CXString ShowQuery(const finding::QueryText& query, const CXString& name);
  std::optional<CXString> AskForFile(bool toSave);

  CCollectionWindow* const owner_;
  const finding::SearchScope scope_;
  std::vector<std::unique_ptr<CFindCondition>> rows_;
  /// The row that last had the keyboard.
  int32_t current_ = 0;
  bool complex_ = false;
  CXString lastQueryName_;
  finding::QueryText lastQuery_;  ///< What has been saved under `lastQueryName_`, unless somebody else has changed it.
  CXString lastFileName_;

  /// While the window is as wide as `sizeWithOneRow_`.
  CFindCondition::Frames rowFrames_;
  int32_t rowHeight_ = 0;
  ZT_Size sizeWithOneRow_;
  std::map<int32_t, ZT_NativeButton*> buttons_;
  /// What lies below the rows, and how far down while there is one row.
  std::vector<std::pair<ZT_Pane*, int32_t>> footer_;
  ZT_RadioButtonGroup methods_;
  ZT_RadioButtonGroup places_;
  ZT_StaticText* result_ = nullptr;
  ZT_TextField_SingleLine* complexField_ = nullptr;
};
