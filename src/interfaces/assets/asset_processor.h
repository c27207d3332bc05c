// Plug-ins that turn assets into other assets. They register as asset stores, may be called on any thread, and show
// their dialogs on the main one. A result is made inside the container `destination`.
#pragma once

#include "interfaces/assets/asset_access.h"

struct IAssetInformation;
struct IPackSDK;
struct IProgress;

/// One step of an asset action.
struct IAssetProcessor : IUnknown {
  static constexpr IID kIID = "8EF6890A-5362-4926-AD55-DF5ADC8AA3C4"_guid;
  /// A flag. Without it the processor works from the record alone, and `asset` may be null.
  static constexpr uint32_t kNeedsAsset = 1;

  /// `*created` is false when the result is `asset` itself.
  virtual HRESULT Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters,
                          IAssetAccess* destination, bool interactive, bool* created, IAssetAccess** result) = 0;
  virtual HRESULT GetProcessorFlags(uint32_t* flags) = 0;
};

struct IParametersDialog : IUnknown {
  static constexpr IID kIID = "A8F52E0E-1097-4C0A-A7D3-994648391CAF"_guid;

  /// 0 when there is no dialog to offer.
  virtual HRESULT GetDialogFlags(uint32_t* flags) = 0;
  /// A null source stands for the defaults. A cancel fails and leaves `result` alone.
  virtual HRESULT EditParameters(IPackSDK* source, IPackSDK* result) = 0;
};

/// For hosts that offer only a part of what the processor can do.
struct IParametersDialog3 : IUnknown {
  static constexpr IID kIID = "452E6E7C-21E2-4F10-B277-9263251352B2"_guid;

  virtual HRESULT GetDialogFlags(uint32_t* flags) = 0;
  /// As IParametersDialog::EditParameters. `limits` are words of the processor's own, separated by blanks.
  virtual HRESULT EditParameters3(IPackSDK* source, IPackSDK* result, const CXString& limits) = 0;
};

struct IAssetConvert2 : IUnknown {
  static constexpr IID kIID = "60957500-979B-11D3-A97C-000502BBDBCD"_guid;

  /// `record` may be null. The syntax of the parameters is the converter's own.
  virtual HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                              IAssetAccess* destination, IAssetAccess** result) = 0;
};

struct IAssetConvert3 : IUnknown {
  static constexpr IID kIID = "7389FD12-F93A-484F-B85B-1757E36E5A8D"_guid;

  /// Asks once for a whole batch. A cancel fails.
  virtual HRESULT AskConvertParameters(CXString* parameters) = 0;
};

/// What a conversion would produce. The four texts come together or not at all.
struct IAssetConvert4 : IUnknown {
  static constexpr IID kIID = "C1BA0BC1-7318-11D6-B65A-0050BAEBA6C7"_guid;

  virtual HRESULT GetTargetInfo(IAssetAccess* source, const CXString& parameters, CXString* name, CXString* extension,
                                CXString* macType, CXString* macCreator) = 0;
  virtual HRESULT GetTargetInfoForName(const CXString& sourceName, const CXString& parameters, CXString* name,
                                       CXString* extension, CXString* macType, CXString* macCreator) = 0;
};

struct IAssetPackaging : IUnknown {
  static constexpr IID kIID = "E9AADBC4-705E-4263-89BC-83556549BE0D"_guid;

  /// Packs all the assets, of which there must be one, into one result. `progress` and `cancelled` may be null.
  virtual HRESULT PackAssets(IAssetAccessCollection* assets, IPackSDK* parameters, IAssetAccess* destination,
                             bool interactive, IProgress* progress, bool* cancelled, IAssetAccess** result) = 0;
};

/// Conversions whose results may share a file, which is finished once instead of after each of them. One thread uses
/// it.
struct IConversionBatch : IUnknown {
  static constexpr IID kIID = "6B0E5D34-2C1F-4A7E-9D58-E13F0A92C7B1"_guid;

  /// No result for a file that is passed over, since it only belongs to others.
  virtual HRESULT ConvertInto(IAssetAccess* source, IAssetInformation* record, const CXString& parameters,
                              IAssetAccess* destination, IAssetAccess** result) = 0;
  /// For a file that belongs to the next source. Results that hold the sources themselves take it too.
  virtual HRESULT AddCompanion(IAssetAccess* file, const CXString& parameters, IAssetAccess* destination) = 0;
  /// Puts the results in place, also after a failure or a cancel.
  virtual HRESULT Finish() = 0;
};

/// Answered by converters for which that is much quicker.
struct IBatchConverter : IUnknown {
  static constexpr IID kIID = "6B0E5D35-2C1F-4A7E-9D58-E13F0A92C7B1"_guid;

  virtual HRESULT NewBatch(IConversionBatch** batch) = 0;
  /// The name of the file that the results are added to if it is there. Empty if they always make a new one.
  virtual HRESULT GetCollectingFile(const CXString& parameters, CXString* name) = 0;
};
