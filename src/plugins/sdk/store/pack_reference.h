// The base of references whose whole state is one pack. A subclass says what that pack must hold, how to show it to the
// user, and how to find the asset again. One thread uses a reference at a time.
#pragma once

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/asset_ref.h"
#include "platform/com/com_object.h"

class CPackReference : public ComObject<IAssetRef> {
 public:
  /// Without a state the reference is empty, until one is loaded.
  explicit CPackReference(const CLSID& store, Pack state = {}) : store_(store), state_(std::move(state)) {}

  HRESULT GetStoreClassID(CLSID* store) override;
  HRESULT SaveToPack(IDataStream* stream) override;
  /// A pack of another kind is refused, and leaves the reference as it was.
  HRESULT LoadFromPack(IDataStream* stream) override;
  /// The kind is the plug-in's text `plug_in::kAssetKindString`.
  HRESULT GetDisplayName(CXString* kind, CXString* location) override;

 protected:
  PackView state() const { return state_; }
  void setState(Pack state) { state_ = std::move(state); }

  /// Whether a record that was read is a reference of this kind.
  virtual bool isReference(PackView record) const = 0;
  /// Where the asset lies, as the user sees it; nothing while the reference is empty.
  virtual std::optional<CXString> location() const = 0;

 private:
  const CLSID store_;
  Pack state_;
};
