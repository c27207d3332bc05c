// Property sets: the title, the author, the thumbnail and whatever else a document says about itself.
#pragma once

#include <map>
#include <memory>
#include <span>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/compound/prop_variant.h"

namespace property_set {

inline constexpr GUID kSummary = "F29F85E0-4FF9-1068-AB91-08002B27B3D9"_guid;
inline constexpr GUID kDocumentSummary = "D5CDD502-2E9C-101B-9397-08002B2CF9AE"_guid;
inline constexpr GUID kUserDefined = "D5CDD505-2E9C-101B-9397-08002B2CF9AE"_guid;
inline constexpr GUID kImageContents = "56616400-C154-11CE-8553-00AA00A1F95B"_guid;
inline constexpr GUID kGlobalInfo = "56616F00-C154-11CE-8553-00AA00A1F95B"_guid;

}  // namespace property_set

/// Nothing for a set that is not known here.
std::optional<CXString> FmtidToStreamName(const GUID& format);
/// Of the two sets that share a stream, the first.
std::optional<GUID> StreamNameToFmtid(const CXString& name);

struct CStatPropStg {
  uint32_t id = 0;
  CXString name{};  ///< Empty unless the set names its properties.
};

/// One set. It has read its bytes, so it needs the file no longer. Threads may share it.
class CStructPropertyStorage {
 public:
  /// Nothing when the stream lacks the set, or its code page is unknown.
  static std::optional<CStructPropertyStorage> Open(IDataStream* stream, const GUID& format);

  /// Empty for a property that is missing, or cannot be read.
  CPropVariant Read(uint32_t id) const;
  CPropVariant Read(const CXString& name) const;
  /// What the document's own program or its user has set, without the properties that describe the set itself.
  std::vector<CStatPropStg> Enum() const;
  uint32_t codePage() const { return codePage_; }

 private:
  struct Property {
    uint32_t offset = 0;
    ByteSpan name{};
  };

  bool LoadPropertyList();
  bool ReadPropertySetCodePage();
  void ReadDictionary();

  std::shared_ptr<const std::vector<uint8_t>> bytes_;
  ByteSpan section_;
  std::map<uint32_t, Property> properties_;
  std::vector<uint32_t> order_;  ///< The ids as the file lists them.
  uint32_t codePage_ = kWindowsLatinPage;
};
