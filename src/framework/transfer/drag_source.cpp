/*
 * Runs a drag from press to drop. DoDrag first lets BeginDrag watch the mouse, then hands the data
 * object and the drop source to the platform's drag loop, which can come back through them for
 * formats, bytes and leave to go on. Both helpers are reference counted and the source's
 * destructor disconnects them, so they can outlast it in either loop.
 */
#include "framework/transfer/drag_source.h"

#include "framework/events/event.h"
#include "framework/geometry/rect.h"
#include "platform/gui/input.h"
#include "platform/gui/widget.h"

using gui::MessageCode;

void ZT_IDropSource::SetCallBacks(ContinueCallback onContinue, FeedbackCallback onFeedback) {
  onContinue_ = std::move(onContinue);
  onFeedback_ = std::move(onFeedback);
}

void ZT_IDropSource::Disconnect() { connected_ = false; }

bool ZT_IDropSource::continueDrag(uint16_t keyState) {
  if (connected_ && onContinue_) onContinue_(keyState);
  // Read after the callback, which may itself have led to Disconnect; false cancels the drag.
  return connected_;
}

void ZT_IDropSource::effectChanged(uint32_t effect) {
  if (connected_ && onFeedback_) onFeedback_(effect);
}

ZT_M_DragSource::ZT_M_DragSource(std::vector<gui::DataFormat> formats)
    : formats_(std::move(formats)),
      dropSource_(std::make_shared<ZT_IDropSource>()),
      dataObject_(makeObject<ZT_IDataObject>(static_cast<const gui::DataSource&>(*this))) {}

ZT_M_DragSource::~ZT_M_DragSource() {
  dropSource_->Disconnect();
  dataObject_->Disconnect();
}

std::vector<gui::DataFormat> ZT_M_DragSource::formats() const {
  std::vector<gui::DataFormat> offered = formats_;
  std::erase_if(offered, [this](gui::DataFormat format) {
    return const_cast<ZT_M_DragSource*>(this)->OnQueryGetData(format) != S_OK;
  });
  return offered;
}

std::optional<gui::DataBytes> ZT_M_DragSource::data(gui::DataFormat format) const {
  gui::DataBytes bytes;
  if (FAILED(const_cast<ZT_M_DragSource*>(this)->OnGetData(format, &bytes))) return std::nullopt;
  return bytes;
}

bool ZT_M_DragSource::BeginDrag(const ZT_Event& mouseDown) {
  if (!mouseDown.Window()) return false;
  // A shaky or long click must not move a category into the next one, or leave selected what it was to deselect.
  const ZT_Point slip(gui::clickSlip(), gui::clickSlip());
  // With a slip of 4, a press at (100, 50) gives a rectangle from (96, 46) to (104, 54).
  const ZT_Rect slop(mouseDown.Where() - slip, mouseDown.Where() + slip);
  bool isDrag = false;
  // The handler's false ends the tracking; isDrag then tells a move out of the rectangle from a
  // button or Escape.
  gui::trackInput(*mouseDown.Window(), {.takeKeys = true}, [&](const gui::Message& message) {
    switch (message.code) {
      case MessageCode::kLeftButtonDown:
      case MessageCode::kLeftButtonUp:
      case MessageCode::kRightButtonDown:
      case MessageCode::kRightButtonUp:
        return false;
      case MessageCode::kKeyDown:
        return message.key != gui::kKeyEscape;
      case MessageCode::kMouseMove:
        // The release may have gone elsewhere.
        if (!(message.keyState & gui::kLeftButton)) return false;
        isDrag = !slop.Contains(ZT_Point(message.position));
        break;
      default:
        break;
    }
    return !isDrag;
  });
  return isDrag;
}

bool ZT_M_DragSource::DoDrag(const ZT_Event& mouseDown, uint32_t* effect) {
  dragStarted_ = false;
  // These two stay when the source goes during one of the loops below.
  const std::shared_ptr<ZT_IDropSource> dropSource = dropSource_;
  const CInterfacePtr<ZT_IDataObject> dataObject = dataObject_;
  // The source may be destroyed while BeginDrag runs. The data object, unlike formats_, can still
  // be asked then, and its empty list ends the call before a member is touched.
  if (formats_.empty() || !BeginDrag(mouseDown) || dataObject->formats().empty()) return false;

  dragStarted_ = true;
  const uint32_t performed = gui::runDrag(*mouseDown.Window(), *dataObject, *effect, dropSource.get());
  // After the drag only locals and the caller's effect are used, since the source may be gone.
  if (performed != gui::kDropNone) *effect = performed;
  return performed != gui::kDropNone;
}
