// Plug-ins that receive the assets at the end of an asset action, and the list in which assets are handed to them.
#pragma once

#include "interfaces/assets/asset_processor.h"

/// A list that can be changed. One thread uses it at a time.
struct IAssetAccessCollection2 : IAssetAccessCollection {
  using Base = IAssetAccessCollection;
  static constexpr IID kIID = "B3EC1737-4005-456D-A433-CD5BE2B26864"_guid;

  virtual HRESULT Append(IAssetAccess* asset) = 0;
  virtual HRESULT RemoveAt(int32_t index) = 0;
  virtual HRESULT RemoveAll() = 0;
};

struct IAssetAction : IUnknown {
  static constexpr IID kIID = "CC43F06F-A153-491E-8BA5-EB4C24386C87"_guid;

  /// `results`, which may be null, receives the assets that the action has made.
  virtual HRESULT RunAction(IAssetAccessCollection2* assets, IPackSDK* parameters, bool interactive,
                            IAssetAccessCollection2* results) = 0;
};

/// An action that can have its results cataloged, by running `cataloger` on them.
struct IAssetActionCataloger : IUnknown {
  static constexpr IID kIID = "85B83718-66A5-4789-AF11-45AEEF1223F7"_guid;

  virtual HRESULT RunActionWithCataloger(IAssetAccessCollection2* assets, IAssetAction* cataloger, IPackSDK* parameters,
                                         bool interactive, IAssetAccessCollection2* results) = 0;
};

/// Asks only for what an action cannot do without, when there is no catalog to offer.
struct IParametersDialog2 : IUnknown {
  static constexpr IID kIID = "1B8214F0-1C80-42A3-9FC4-2DAFA74E43F9"_guid;

  virtual HRESULT ChooseParameters(IPackSDK* source, IPackSDK* result) = 0;
};

struct IParametersDialogCataloger : IUnknown {
  static constexpr IID kIID = "9BB405D4-3271-4256-ABC1-D50DF1C74737"_guid;

  /// `cataloger` edits the parameters of the cataloging.
  virtual HRESULT EditParametersWithCataloger(IPackSDK* source, IParametersDialog* cataloger, IPackSDK* result) = 0;
};

/// The action that copies assets into a folder.
inline constexpr CLSID CLSID_NativeFileStore = "E187FB27-635D-46FE-B601-510C7226ABDB"_guid;
