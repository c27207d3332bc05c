/*
 * Turns the platform's drag calls for one window into calls of the target's hooks. Entering wraps
 * the data in an object that the target may accept, and moving asks for the effect to show.
 * Leaving, or dropping accepted data, cuts the object's link, so a reference kept by the target
 * offers nothing later.
 */
#include "framework/transfer/drag_target.h"

#include "framework/panes/pane.h"

uint32_t CDropTarget::dragEnter(const gui::DataSource& data, const gui::DragState& state) {
  EndDrag();
  offered_ = makeObject<ZT_IDataObject>(data);
  uint32_t effect = state.allowedEffects;
  owner_->OnDragEnter(offered_, state.keyState, state.screenPosition, &effect);
  // What OnDragEnter left in effect becomes the allowed set, so the hook can narrow it before the
  // first OnDragOver.
  return dragOver({state.screenPosition, state.keyState, effect});
}

uint32_t CDropTarget::dragOver(const gui::DragState& state) {
  shownEffect_ = state.allowedEffects;
  owner_->OnDragOver(state.keyState, state.screenPosition, &shownEffect_);
  return shownEffect_;
}

void CDropTarget::dragLeave() {
  owner_->OnDragLeave();
  EndDrag();
}

uint32_t CDropTarget::drop(const gui::DataSource&, const gui::DragState& state) {
  if (!accepted_) return gui::kDropNone;
  // The drop may destroy the target, so nothing of it is touched afterwards.
  const CInterfacePtr<ZT_IDataObject> data = std::exchange(offered_, nullptr);
  const uint32_t shown = shownEffect_;
  uint32_t effect = state.allowedEffects;
  owner_->OnDrop(data, state.keyState, state.screenPosition, &effect);
  if (data) data->Disconnect();
  // With copy and move allowed and move shown, an untouched effect still holds both bits, so move
  // is reported.
  return effect == state.allowedEffects ? shown : effect;
}

void CDropTarget::EndDrag() {
  if (offered_) offered_->Disconnect();
  offered_ = nullptr;
  accepted_ = nullptr;
}

void ZT_M_DragTarget::SetDestPane(ZT_Pane* pane) {
  if (pane && pane->GetPlatformWindow()) SetTargetWindow(pane->GetPlatformWindow());
}

void ZT_M_DragTarget::SetTargetWindow(gui::Widget* window) {
  // The old window was given a pointer to dropTarget_, which must be withdrawn before this object
  // goes.
  if (const auto previous = std::exchange(window_, {}).lock()) previous->setDropHandler(nullptr);
  if (!window) return;
  window_ = window->weak();
  window->setDropHandler(&dropTarget_);
}

void ZT_M_DragTarget::OnDragEnter(IDataObject* data, uint16_t keyState, gui::Point where, uint32_t* effect) {
  dropTarget_.SetDataSource(OnCanAcceptDrag(data, keyState, where, effect) ? data : nullptr);
}

void ZT_M_DragTarget::OnDragOver(uint16_t keyState, gui::Point, uint32_t* effect) {
  const uint32_t allowed = dropTarget_.GetDataSource() ? *effect : gui::kDropNone;
  const bool moves = (allowed & gui::kDropMove) && !(keyState & gui::kControl);
  *effect = allowed & (moves ? gui::kDropMove : gui::kDropCopy);
}
