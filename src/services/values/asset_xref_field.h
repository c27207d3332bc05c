// The value of a cross-reference field: the related assets, each with a name and references to the records that
// catalog it. Assets and references are addressed by their index. One thread uses an object at a time.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/relations.h"

struct IAssetInformation;
struct IAssetTag;
struct IPack;

class CAssetXRefField {
 public:
  /// For `removeAssetXRef`.
  static constexpr int32_t kAnyRecord = -1;

  struct Reference {
    std::vector<uint8_t> location;  ///< Says where the record is; empty for the field's own catalog.
    int32_t recordID = 0;
    GUID relation;
  };
  /// False stops the walk.
  using Visitor = std::function<bool(const CXString& assetName, const Reference& reference)>;

  /// Whether records hold such a value in the field.
  static bool isHeldBy(const GUID& field);

  /// The bytes of the field, as a record holds them. None make the value empty; damaged ones fail and change nothing.
  bool setData(ByteSpan bytes);
  std::vector<uint8_t> getData() const;
  size_t getDataSize() const { return getData().size(); }
  void clearXRefs() { assets_.clear(); }

  bool initFromAssetInfoField(IAssetInformation* record, const GUID& field);
  bool initFromAssetTagField(IAssetTag* record, const GUID& field);
  /// A record without the field is left alone. Neither saves the record.
  bool saveToAssetInfoField(IAssetInformation* record, const GUID& field) const;
  bool saveToAssetTagField(IAssetTag* record, const GUID& field) const;

  size_t countXRefAssets() const { return assets_.size(); }
  /// These three fail for an index out of range.
  bool getXRefIndAssetName(size_t asset, CXString* name) const;
  bool countXRefIndAssetRefs(size_t asset, size_t* count) const;
  bool getXRefIndAssetIndRef(size_t asset, size_t index, Reference* reference) const;
  bool findAssetXRef(ByteSpan location, int32_t recordID) const;
  /// Whether every reference was visited.
  bool enumerateXRefAssets(const Visitor& visit) const;
  /// Appends each relation that occurs and is not in the list yet.
  void getAssetRelations(std::vector<GUID>* relations) const;

  /// Nothing changes when the asset of that name has a reference to the record already.
  void appendAssetXRef(const CXString& name, ByteSpan location, int32_t recordID, const GUID& relation);
  void appendAssetXRefThisCatalog(const CXString& name, int32_t recordID, const GUID& relation) {
    appendAssetXRef(name, {}, recordID, relation);
  }
  /// `references` is a list of records with 'CRef' and 'RcID'. It stops at the first that lacks one.
  bool appendAssetXRefFromMetadata2(const CXString& name, IPack* references);

  /// An asset goes with its last reference. The first two remove one reference, and answer whether there was one.
  bool removeAssetXRef(ByteSpan location, int32_t recordID);
  bool removeAssetXRefThisCatalog(int32_t recordID) { return removeAssetXRef({}, recordID); }
  bool removeXRefIndAssetIndRef(size_t asset, size_t index, bool* assetRemoved);
  bool removeXRefAsset(size_t asset);
  void removeXRefAssetByReleation(const GUID& relation);

  /// For a record that goes to another catalog: gives the references within the field's own catalog the numbers that
  /// the records have there, and removes those to records that have none.
  void renumberThisCatalog(const std::function<std::optional<int32_t>(int32_t recordID)>& newNumber);

 private:
  struct Asset {
    CXString name;
    std::vector<Reference> references;
  };

  bool hasReference(size_t asset, size_t index) const;

  std::vector<Asset> assets_;
};
