// The options of one module within one asset handling set, as its host hands them to it. One thread at a time.
// A value that is missing reads as its default: 0, an empty text, no bytes.
#pragma once

#include "platform/com/unknown.h"

class CPreferences;
class CXString;
struct IPack;

/// The same operations for options named by GUID and by text. It has no id of its own.
template <class Name>
struct IOptionValues : IUnknown {
  virtual HRESULT getOptionIntegerValue(const Name& option, int32_t* value) = 0;
  /// The caller frees the system string.
  virtual HRESULT getOptionStringValue(const Name& option, char16_t** value) = 0;
  virtual HRESULT getOptionBinaryValueSize(const Name& option, uint32_t* size) = 0;
  virtual HRESULT getOptionBinaryValue(const Name& option, void* buffer, uint32_t capacity, uint32_t* size) = 0;

  virtual HRESULT setOptionIntegerValue(const Name& option, int32_t value) = 0;
  virtual HRESULT setOptionStringValue(const Name& option, const char16_t* value) = 0;
  virtual HRESULT setOptionBinaryValue(const Name& option, const void* data, uint32_t size) = 0;

  virtual HRESULT optionHasValue(const Name& option, bool* present) = 0;
};

/// The options of option_ids.h are answered from the handling set or the user's preferences.
struct IOptions : IOptionValues<GUID> {
  static constexpr IID kIID = "DB76EFC1-6832-11D2-8F29-0000C0E166DC"_guid;
};

/// The session's whole tree of options.
struct IOptions3 : IUnknown {
  static constexpr IID kIID = "C1A046C9-8FC6-4844-A511-6709DFF3927E"_guid;

  virtual HRESULT getAsXMLString(CXString* text, bool withoutByteOrderMark) = 0;
  virtual HRESULT setFromXMLString(const CXString& text) = 0;
  virtual HRESULT getAsPack(IPack** pack) = 0;
  virtual HRESULT setFromPack(IPack* pack) = 0;
};

struct IOptions4 : IUnknown {
  static constexpr IID kIID = "80E7D81B-BEB2-4339-B1BD-38DFA7665073"_guid;

  virtual HRESULT deleteOption(const GUID& option) = 0;
  /// Set by every write and deletion.
  virtual HRESULT getChangedState(bool* changed) = 0;
  virtual HRESULT setChangedState(bool changed) = 0;
};

struct IOptions5 : IOptionValues<CXString> {
  static constexpr IID kIID = "12E220A6-793E-44FB-AACD-6BB07A196536"_guid;

  virtual HRESULT deleteOption(const CXString& option) = 0;
};

enum class OptionsModuleType : uint32_t { kApplication = 0, kPlugIn = 1 };

struct IOptionsWrapper : IUnknown {
  static constexpr IID kIID = "DF2564A4-4193-4EBC-B611-7182367A4BCA"_guid;

  /// A new reference.
  virtual HRESULT getPreferences(CPreferences** preferences) = 0;
  virtual HRESULT getModuleID(CXString* id) = 0;
  virtual HRESULT getModuleType(OptionsModuleType* type) = 0;
  /// Empty for none.
  virtual HRESULT getAssetHandlingSet(CXString* name) = 0;
};

/// What the plug-in managers need of the handling set.
struct IOptionsInternal : IUnknown {
  static constexpr IID kIID = "7E313C5C-1827-4A6C-9DFB-1FB9444230F4"_guid;

  /// A list of the class ids of the stores, processors and bridges that are switched off.
  virtual HRESULT getInactiveAssetStoreList(IPack** modules) = 0;
  /// Both give the set's format list.
  virtual HRESULT getFileFormatList(IPack** formats) = 0;
  virtual HRESULT getFilterList(IPack** formats) = 0;
  virtual HRESULT getAddNewFormatsAutomatically(bool* add) = 0;
};

struct IOptionsApplication : IUnknown {
  static constexpr IID kIID = "0EC75164-0524-48D3-974A-AA0EDE49F61F"_guid;

  virtual HRESULT canShowUI(bool* allowed) = 0;
};
