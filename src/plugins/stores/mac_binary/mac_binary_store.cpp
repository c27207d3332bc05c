/*
 * Presents a MacBinary file as a container with exactly one asset, the Macintosh file inside. The
 * parser wraps the container with CreateMacBinaryAsset and lists the result; a reference to it
 * holds no more than the name, and resolving wraps the container again. Records are filled for the
 * member from its name, dates and fork lengths, while the container itself gets at most a
 * category. Member and container share that category, which is built from the container's name.
 */
#include "plugins/stores/mac_binary/mac_binary_store.h"

#include <ctime>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/asset_list.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/mac_binary/mac_binary_asset.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

constexpr auto kNone = ValueInterpretation::kNone;
constexpr auto kBytes = ValueInterpretation::kDataSize;

// describeMember sets these fields except kCategories, which GetAssetInformation handles because
// the container can have it too.
constexpr tFieldInfoRec kFields[] = {
    {kAssetName, BaseType::kString, 500, {}, kLocating, kNone},
    {kAssetID, BaseType::kInteger, 504, {}, kIdentifying, kNone},
    {kAssetCreated, BaseType::kDate, 502, {}, kPlain, kNone},
    {kAssetModified, BaseType::kDate, 503, {}, kPlain, kNone},
    {kAssetModificationID, BaseType::kString, 505, {}, kIdentifying, kNone},
    {kDataSize, BaseType::kInteger, 501, {}, kIdentifying, kBytes},
    {kResourceForkSize, BaseType::kInteger, 506, {}, kPlain, kBytes},
    {kCategories, BaseType::kString, 507, {}, kFiling, kNone},
};

/// Names the file inside, only to show it: there is no other one to find.
class CMacBinaryAssetRef final : public CPackReference {
 public:
  explicit CMacBinaryAssetRef(Pack state = {}) : CPackReference(CLSID_MacBinStore, std::move(state)) {}

  // The name lies in a record of its own under kMacBinary, and isReference looks for that key
  // alone. If either put fails, the state is empty.
  static Pack stateFor(const CXString& name) {
    Pack file = Pack::record();
    Pack state = Pack::record();
    return file.putString(kFileName, name.view()) && state.putPack(kMacBinary, file) ? std::move(state) : Pack();
  }

  // The stored name is not compared with the file, so a container whose member was renamed still
  // resolves.
  HRESULT Resolve(uint32_t, IAssetAccess* container, IAssetAccess** asset) override {
    return isReference(state()) ? CreateMacBinaryAsset(container).handOut(asset) : E_FAIL;
  }

 private:
  static constexpr FourCC kMacBinary = "MacB"_fcc;
  static constexpr FourCC kFileName = "FNam"_fcc;

  bool isReference(PackView record) const override { return record.has(kMacBinary); }
  std::optional<CXString> location() const override { return state()[kMacBinary].getString(kFileName); }
};

/// In UTC, so that it does not change with the time zone.
CXString modificationID(uint32_t time) {
  const std::time_t seconds = time;
  std::tm fields{};
  ::gmtime_r(&seconds, &fields);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &fields);
  return text;
}

// The record takes signed numbers, so lengths of 2 GB and more are held at INT32_MAX instead of
// turning negative.
int32_t toSize(uint32_t size) { return static_cast<int32_t>(std::min<uint32_t>(size, INT32_MAX)); }

// The results of the getters are not looked at; the variables start empty or zero so that a getter
// that writes nothing still leaves defined values.
void describeMember(IMacBinaryAssetAccess* member, IAssetAccess* asset, IAssetInformation* record) {
  CXString name;
  uint32_t created = 0;
  uint32_t modified = 0;
  uint32_t dataLength = 0;
  uint32_t resourceLength = 0;
  asset->GetName(&name);
  asset->GetDates(&created, &modified);
  member->GetForkLengths(&dataLength, &resourceLength);
  // The ID depends on the name alone, so members of the same name in different files share it.
  record->setLong(kAssetID, AssetStoreHashName(name));
  record->setString(kAssetName, name);
  // The text is formatted only for a record that wants it.
  if (filter::wants(record, kAssetModificationID)) record->setString(kAssetModificationID, modificationID(modified));
  record->setDate(kAssetCreated, created);
  record->setDate(kAssetModified, modified);
  record->setLong(kDataSize, toSize(dataLength));
  record->setLong(kResourceForkSize, toSize(resourceLength));
}

}  // namespace

CMacBinStore::CMacBinStore() : CContainerStoreModule(kFields) {}

HRESULT CMacBinStore::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  // Starts as the asset itself and is replaced by the container when the asset is a member, so
  // that the category below is named after the container in both cases.
  CInterfacePtr<IAssetAccess> file = asset;
  if (const auto member = queryInterface<IMacBinaryAssetAccess>(asset)) {
    describeMember(member, asset, record);
    member->GetMacBinaryFile(file.out());
  } else if (!filter::wants(record, kCategories) || !IsMacBinaryFile(asset)) {
    return S_OK;
  }
  const CXString names[] = {plug_in::string(plug_in::kAssetKindString), copyNameOf(file)};
  // Without a copy name the category would have no second level, so none is assigned.
  if (!names[1].isEmpty()) assignCategory(record, names);
  return S_OK;
}

HRESULT CMacBinStore::GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) {
  const auto asset = CreateMacBinaryAsset(container);
  if (!asset) return E_FAIL;
  // The index can be ignored since the count is 1. The captured pointer keeps the asset alive as
  // long as the list exists.
  return makeObject<CAssetListParser>(AssetList{1, [asset](int32_t) { return asset; }}).handOut(parser);
}

// Without an asset the reference starts with an empty state. For an asset that is not a member of
// a MacBinary file, or whose name cannot be read, there is none.
CInterfacePtr<IAssetRef> CMacBinStore::newReference(IAssetAccess* asset) {
  if (!asset) return makeObject<CMacBinaryAssetRef>();
  CXString name;
  if (!queryInterface<IMacBinaryAssetAccess>(asset) || FAILED(asset->GetName(&name))) return nullptr;
  return makeObject<CMacBinaryAssetRef>(CMacBinaryAssetRef::stateFor(name));
}
