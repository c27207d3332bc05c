// For a pane that accepts drops. Points are on the screen, `keyState` holds gui::KeyState bits, and
// `effect` comes in as the allowed gui::DropEffect bits and goes out as the chosen one. Main thread
// only.
#pragma once

#include <memory>

#include "framework/transfer/data_object.h"

class ZT_M_DragTarget;
class ZT_Pane;

/// Passes the drags over one window on to its target.
class CDropTarget final : public gui::DropHandler {
 public:
  explicit CDropTarget(ZT_M_DragTarget* owner) : owner_(owner) {}
  ~CDropTarget() { EndDrag(); }

  /// The data of the drag in hand, when the target has accepted it.
  IDataObject* GetDataSource() const { return accepted_; }
  void SetDataSource(IDataObject* data) { accepted_ = data; }

  uint32_t dragEnter(const gui::DataSource& data, const gui::DragState& state) override;
  uint32_t dragOver(const gui::DragState& state) override;
  void dragLeave() override;
  uint32_t drop(const gui::DataSource& data, const gui::DragState& state) override;

 private:
  void EndDrag();

  ZT_M_DragTarget* const owner_;
  CInterfacePtr<ZT_IDataObject> offered_;
  CInterfacePtr<IDataObject> accepted_;
  uint32_t shownEffect_ = gui::kDropNone;
};

class ZT_M_DragTarget {
 public:
  /// Accepts nothing before SetDestPane or SetTargetWindow.
  ZT_M_DragTarget() = default;
  virtual ~ZT_M_DragTarget() { SetTargetWindow(nullptr); }
  ZT_M_DragTarget(const ZT_M_DragTarget&) = delete;
  ZT_M_DragTarget& operator=(const ZT_M_DragTarget&) = delete;

  void SetDestPane(ZT_Pane* pane);
  void SetTargetWindow(gui::Widget* window);
  CDropTarget* GetDropTarget() { return &dropTarget_; }

  virtual bool OnCanAcceptDrag(IDataObject*, uint16_t /*keyState*/, gui::Point, uint32_t* /*effect*/) { return true; }
  /// Makes the data the drop target's data source when OnCanAcceptDrag agrees.
  virtual void OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect);
  /// Moves, unless Ctrl is held or only copying is allowed.
  virtual void OnDragOver(uint16_t keyState, gui::Point where, uint32_t* effect);
  virtual void OnDragLeave() {}
  /// Only for accepted data. Leaving `effect` alone reports the one that OnDragOver chose.
  virtual void OnDrop(IDataObject*, uint16_t /*keyState*/, gui::Point, uint32_t* /*effect*/) {}

 private:
  std::weak_ptr<gui::Widget> window_;
  CDropTarget dropTarget_{this};
};
