// What the database managers add to an engine's catalog. Safe to call from any thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IPack;
struct ITable;

struct IDatabaseDirect : IUnknown {
  static constexpr IID kIID = "7DA65FF0-A8CB-11D4-A035-0080AD783050"_guid;

  /// On a server, changes to the record and category tables pass its plug-ins on behalf of `client`, an IUserInfo.
  virtual HRESULT getTable(const CXString& name, IUnknown* client, ITable** table) = 0;
};

/// The settings that a user edits as a whole: a record with the keys of `settings_key`.
struct IDatabaseProperties : IUnknown {
  static constexpr IID kIID = "818ADCAD-34F0-48CF-94A7-7D345DFC8A65"_guid;

  virtual HRESULT getProperties(IPack** properties) = 0;
  /// A field that its table's list leaves out is deleted.
  virtual HRESULT setProperties(IPack* properties) = 0;
};

namespace settings_key {

inline constexpr FourCC kCatalogID = "CUID"_fcc;
inline constexpr FourCC kShared = "SHAR"_fcc;
inline constexpr FourCC kWebShared = "PCTI"_fcc;
inline constexpr FourCC kName = "CNam"_fcc;
inline constexpr FourCC kLocation = "CLoc"_fcc;
inline constexpr FourCC kAssetLocationMode = "CALS"_fcc;
inline constexpr FourCC kAssetLocationOption = "DAAC"_fcc;
inline constexpr FourCC kAssetLocation = "CALO"_fcc;
inline constexpr FourCC kUniqueCategoryNames = "KCUn"_fcc;
inline constexpr FourCC kMirroring = "Mirr"_fcc;
inline constexpr FourCC kKeepDeletedRecords = "KDER"_fcc;
inline constexpr FourCC kRecordFields = "ReFL"_fcc;  ///< A list of records with the keys of `description_key`.
inline constexpr FourCC kCategoryFields = "CaFL"_fcc;
inline constexpr FourCC kStatistics = "Stat"_fcc;
inline constexpr FourCC kUserName = "UNam"_fcc;  ///< On whose behalf a server applies the pack.
inline constexpr FourCC kVersion = "Time"_fcc;   ///< Another one when the settings have changed since they were read.

}  // namespace settings_key

namespace description_key {

inline constexpr FourCC kGUID = "GUID"_fcc;
inline constexpr FourCC kFieldID = "ShID"_fcc;
inline constexpr FourCC kType = "FTyp"_fcc;
inline constexpr FourCC kIndexKind = "Indx"_fcc;
inline constexpr FourCC kIsTableField = "OpFl"_fcc;
inline constexpr FourCC kIsDeletable = "ISDl"_fcc;
inline constexpr FourCC kNames = "FNam"_fcc;  ///< Texts keyed by language.
inline constexpr FourCC kListName = "SELK"_fcc;
inline constexpr FourCC kListValues = "SEVl"_fcc;  ///< Records of texts by language, keyed by value ID.
inline constexpr FourCC kSortLanguages = "SorL"_fcc;
inline constexpr FourCC kInitialValue = "IniV"_fcc;
inline constexpr FourCC kFlags = "Flgs"_fcc;
inline constexpr FourCC kValueKind = "VInt"_fcc;
inline constexpr FourCC kMetadataLinks = "LMFL"_fcc;
inline constexpr FourCC kAssetLinks = "LAFL"_fcc;
inline constexpr FourCC kListSettings = "SEVS"_fcc;
inline constexpr FourCC kRules = "ERLs"_fcc;
inline constexpr FourCC kIsModified = "ISMD"_fcc;  ///< Only such descriptions are applied.

// Inside a value of `kListValues`
inline constexpr FourCC kValueDeleted = "DELT"_fcc;  ///< As a Long: the value that records get in its place.
inline constexpr FourCC kValueIsNew = "NEW "_fcc;

}  // namespace description_key
