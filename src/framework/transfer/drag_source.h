// For a pane that can be dragged from: decides when a press becomes a drag, runs the drag, and is
// asked for its data only when a target wants it. It may be destroyed during its drag. Main thread
// only.
#pragma once

#include <functional>

#include "framework/geometry/point.h"
#include "framework/transfer/data_object.h"

class ZT_Event;

/// Lets the owner of a drag follow it.
class ZT_IDropSource final : public gui::DragObserver {
 public:
  /// Called several times a second with the gui::KeyState bits.
  using ContinueCallback = std::function<void(uint16_t keyState)>;
  /// Called with the gui::DropEffect whenever that changes.
  using FeedbackCallback = std::function<void(uint32_t effect)>;

  void SetCallBacks(ContinueCallback onContinue, FeedbackCallback onFeedback);
  /// Silences the callbacks and cancels a running drag.
  void Disconnect();

  bool continueDrag(uint16_t keyState) override;
  void effectChanged(uint32_t effect) override;

 private:
  ContinueCallback onContinue_;
  FeedbackCallback onFeedback_;
  bool connected_ = true;
};

class ZT_M_DragSource : private gui::DataSource {
 public:
  /// Without formats it never starts a drag.
  explicit ZT_M_DragSource(std::vector<gui::DataFormat> formats = {});
  ~ZT_M_DragSource() override;
  ZT_M_DragSource(const ZT_M_DragSource&) = delete;
  ZT_M_DragSource& operator=(const ZT_M_DragSource&) = delete;

  /// `effect` holds the allowed gui::DropEffect bits. After a drop the answer is true and `effect`
  /// the one that was carried out; otherwise it is left alone.
  bool DoDrag(const ZT_Event& mouseDown, uint32_t* effect);
  /// Whether the last DoDrag got as far as dragging.
  bool WasDragStarted() const { return dragStarted_; }

  ZT_IDropSource* GetIDropSource() const { return dropSource_.get(); }
  IDataObject* GetIDataObject() const { return dataObject_; }
  void SetDragOffset(const ZT_Point& offset) { dragOffset_ = offset; }
  ZT_Point GetDragOffset() const { return dragOffset_; }

 protected:
  virtual HRESULT OnGetData(gui::DataFormat /*format*/, gui::DataBytes* /*bytes*/) { return E_NOTIMPL; }
  /// Anything but S_OK takes one of the formats off this drag's offer.
  virtual HRESULT OnQueryGetData(gui::DataFormat /*format*/) { return S_OK; }

  /// Waits until the mouse moves away or has been held for a second (true), or until a button or
  /// Escape ends the press (false).
  bool BeginDrag(const ZT_Event& mouseDown);

 private:
  std::vector<gui::DataFormat> formats() const override;
  std::optional<gui::DataBytes> data(gui::DataFormat format) const override;

  const std::vector<gui::DataFormat> formats_;
  const std::shared_ptr<ZT_IDropSource> dropSource_;
  const CInterfacePtr<ZT_IDataObject> dataObject_;
  ZT_Point dragOffset_;
  bool dragStarted_ = false;
};
