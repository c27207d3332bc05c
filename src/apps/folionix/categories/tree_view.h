// The category tree on screen: draws a CategoryOutline, and answers the mouse, the keyboard, drags and the category
// commands. It is virtual, and asks the catalogs only for the rows in sight. It broadcasts kMessageType_Control when
// the rows have changed and kMessageType_Selection when the selection has. Main thread only.
#pragma once

#include <map>

#include "apps/folionix/categories/category_editor.h"
#include "apps/folionix/categories/category_host.h"
#include "apps/folionix/categories/category_outline.h"
#include "apps/folionix/categories/dragged_folders.h"
#include "apps/folionix/categories/texts.h"
#include "apps/folionix/records/drawn_items.h"
#include "framework/commander/commander.h"
#include "framework/graphics/theme.h"
#include "framework/messages/broadcaster.h"
#include "framework/messages/listener.h"
#include "framework/panes/view.h"
#include "framework/transfer/drag_source.h"
#include "framework/transfer/drag_target.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/font.h"
#include "platform/gui/scroll_bar_widget.h"
#include "ui/images/image.h"
#include "ui/menus/menu.h"

class ZT_TextField_SingleLine;

/// What a category view set chooses.
struct TreeAppearance {
  ThemedColor background = gui::SystemColor::kWindow;
  ThemedColor text = gui::SystemColor::kWindowText;
  gui::FontDescription font{};
};

class CTreeView final : public ZT_View,
                        public ZT_M_Commander,
                        public ZT_M_Listener,
                        public ZT_M_Broadcaster,
                        public ZT_M_DragTarget,
                        public ZT_M_DragSource,
                        private gui::AccessibleRows {
 public:
  /// An empty `master` shows all categories. `onChange` may be null.
  CTreeView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CategoryHost host,
            const CXString& master, CategoryOutline::ChangeHandler onChange);
  ~CTreeView() override;

  /// Commits an edit and lets go of the catalogs.
  void Teardown();
  void RebuildSections();
  /// Whoever changes the outline calls Refresh.
  CategoryOutline& GetOutline() { return outline_; }
  void Refresh();
  /// These two make a change of the outline known, and end an edit first.
  void ChangeSelection(const std::function<void(CategoryOutline&)>& change);
  void ChangeExpansion(const std::function<void(CategoryOutline&)>& change);
  /// Puts the focus on the first selected row.
  void FocusSelection();
  /// No other tree of the process has it.
  uint32_t GetSerial() const { return serial_; }
  /// Null when it cannot be read.
  CUI_MenuPtr MakeContextMenu(bool ofSelection) const;
  void SetAppearance(const TreeAppearance& appearance);
  void TakeKeyboard();
  /// Also brings the first of them into sight.
  void SelectEntries(std::span<const CategoryKey> keys);
  /// The same for somebody who is typing elsewhere, and goes on there.
  void SelectForOthers(std::span<const CategoryKey> keys);

  /// For other drop targets. Empty unless the data are categories of a tree of this process.
  static std::vector<CategoryRow> DescribeDragged(IDataObject* data);

  int32_t GetTopRow() const { return topRow_; }
  ZT_Rect GetArrowRect(const CategoryRow& row) const;
  ZT_Rect GetTextRect(const CategoryRow& row) const;
  int32_t GetRowHeight() const { return rowHeight_; }
  /// As on a white screen, but neither selected nor cut off.
  void PrintRow(gui::Port& port, const CategoryRow& row, int32_t top) const;
  bool IsEditing() const { return edited_.has_value(); }

  /// Unlike the commander's two, these ask nobody else. False for a command that is not the tree's.
  bool HandleCommand(int32_t command);
  bool UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler);
  /// Nothing for a command that is not the tree's.
  std::optional<bool> IsCommandEnabled(int32_t command) const;

  // ---- The bases
  ZT_Rect GetContentBounds() const override;
  void OnSetSize(const ZT_Size& size) override;
  bool WantsWheelScrolling() override { return hasVerticalBar_; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  void OnDoubleClick(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  bool DoContextMenu(const ZT_Point& point, bool fromKeyboard) override;
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;
  bool OnCanAcceptDrag(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect) override;
  void OnDragLeave() override;
  void OnDrop(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override;
  bool NotifiesSuperviewsOfKeys() const override { return false; }
  HRESULT OnGetData(gui::DataFormat format, gui::DataBytes* bytes) override;

 private:
  int32_t countAccessibleRows() override;
  gui::AccessibleRow accessibleRow(int32_t index) override;
  bool isAccessibleTree() override { return true; }

  enum class EditEnd { kCommit, kDiscard };
  struct DraggedCategories {
    CTreeView* source;
    std::vector<CategoryKey> keys;

    /// Those that don't lie below another one, with which they go along.
    std::vector<CategoryKey> Topmost() const;
  };

  static std::vector<gui::DataFormat> DragFormats();
  /// The trees that exist, by `serial_`.
  static std::map<uint32_t, CTreeView*>& LiveTrees();

  CPictaraSession* Session() const;
  CategoryEditor EditorOf(const CategoryRow& row) const { return {Session(), row.section}; }
  std::weak_ptr<gui::Widget> Alive() const { return GetPlatformWindow()->weak(); }
  /// The keys of a tree in which nothing was chosen yet start from its first row.
  bool HasKeyboard(const CategoryRow& row) const { return focused_ ? row.key == focused_ : row.row == 0; }
  int32_t RowOf(const std::optional<CategoryKey>& key) const { return key ? outline_.GetRowOfCategory(*key) : kNoRow; }
  void Invalidate() { InvalLocalRect(GetVisibleBounds()); }
  void OnSelectionChanged();
  void OnExpansionChanged();

  // ---- Geometry, scrolling and drawing
  const gui::Font& FontOf(const CategoryRow& row) const;
  int32_t RowAtHeight(int32_t v) const;
  std::optional<CategoryRow> RowAt(const ZT_Point& point) const { return Hit(point, RowAtHeight(point.v())); }
  std::optional<CategoryKey> KeyAt(const ZT_Point& point) const;
  /// The one that the user saw there at that time. Rows may have moved since.
  std::optional<CategoryRow> SeenAt(const ZT_Point& point, std::chrono::steady_clock::time_point time) const;
  std::optional<CategoryRow> ClickedAt(const ZT_Point& point) const;
  bool IsClickedAgain(const ZT_Point& point) const;
  std::optional<CategoryRow> Hit(const ZT_Point& point, int32_t index) const;
  void UpdateScrollBars();
  void ScrollTo(int32_t topRow, int32_t left);
  void ShowRow(int32_t row);
  void DrawRow(gui::Port& port, const CategoryRow& row);
  const CUI_Image& ArrowOf(const CategoryRow& row) const;
  gui::Color TextColorOf(const CategoryRow& row, bool forPaper) const;

  // ---- Mouse and keyboard
  void Toggle(const CategoryRow& row, ExpansionDepth depth);
  void ClickRow(const CategoryRow& row, const ZT_Event& event, bool hadKeyboard);
  void SelectRow(const CategoryRow& row, uint16_t keyState);
  void DeselectAll();
  void TrackRubberBand(const ZT_Point& start);
  void AutoScrollAndHover(const ZT_Point& point);
  bool Navigate(uint16_t key, uint16_t keyState);
  void MoveFocusTo(int32_t row, uint16_t keyState);
  bool TypeAhead(char16_t character, uint32_t time);

  // ---- Renaming in place
  bool CanModifyRow(const CategoryRow& row) const;
  void StartInPlaceEdit();
  /// To be called when a name should be typed now.
  void NoteUnlessEditing();
  void PlaceEditField();
  void EndEditOfGoneRow();
  void EndInPlaceEdit(EditEnd end = EditEnd::kCommit);

  // ---- Commands
  bool CanDeleteSelection() const;
  bool CanDuplicateSelection() const;
  void Run(int32_t command);
  void NewCategory();
  void DuplicateSelection();
  void DeleteSelection(DeletionMode mode);
  void SelectOrTell(std::span<const CategoryKey> keys, categories::Text message);
  void ShowContaining();
  void FindRecords();
  /// As from the menu, so an extension may take over.
  bool OpenSelection();
  void StepAndFind(uint16_t key);

  // ---- Drags
  /// False when the press has not become a drag.
  bool DragSelection(const ZT_Event& mouseDown);
  static std::optional<DraggedCategories> ReadCategories(IDataObject* data);
  std::vector<tRecordRec> ReadRecords(IDataObject* data) const;
  uint32_t EffectOf(IDataObject* data, const CategoryRow& target) const;
  uint32_t EffectOf(const DraggedCategories& dragged, const CategoryRow& target) const;
  void DropCategories(const DraggedCategories& dragged, const CategoryRow& target);
  void DropRecords(std::span<const tRecordRec> records, const CategoryRow& target);

  const CategoryHost host_;
  const uint32_t serial_;
  CategoryOutline outline_;
  std::optional<CategoryKey> focused_;
  std::optional<CategoryKey> clicked_;
  std::optional<CategoryKey> anchor_;
  std::optional<CategoryKey> dropTarget_;
  std::optional<CategoryKey> edited_;
  CXString nameBeforeEdit_;
  std::optional<CategoryKey> hovered_;
  uint32_t hoveredSince_ = 0;
  std::optional<DraggedFolders> draggedFolders_{std::in_place};  ///< Of the last drag.

  TreeAppearance appearance_;
  gui::Font plainFont_;
  gui::Font rootFont_;
  gui::Font relatedFont_;
  CUI_Image nodeImage_;
  CUI_Image expandedImage_;
  CUI_Image expandableImage_;
  int32_t rowHeight_ = 1;
  int32_t pageRows_ = 1;
  int32_t topRow_ = 0;
  int32_t hScroll_ = 0;
  gui::ScrollBarWidget verticalBar_;
  gui::ScrollBarWidget horizontalBar_;
  bool hasVerticalBar_ = false;
  bool hasHorizontalBar_ = false;
  DrawnItems<CategoryKey> drawn_;  ///< By the distance from the first visible row.

  ZT_TextField_SingleLine* editField_ = nullptr;
  gui::Timer renameTimer_;
  gui::Timer goneTimer_{[this] { EndEditOfGoneRow(); }};
  bool ignoreNextClick_ = false;
  uint32_t targetSince_ = 0;
  CXString typedText_;
  uint32_t lastTypedAt_ = 0;
};
