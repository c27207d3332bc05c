/*
 * Builds, shows and exchanges references by which a Macintosh finds a file. A reference is one
 * pack of keyed values, its state: describe makes such a pack from a path by trying several
 * sources, location turns it into a readable path, and the media reference slots carry it to and
 * from other programs.
 */
#include "plugins/stores/mac_volume/mac_reference.h"

#include "base/error/error.h"
#include "base/system/host.h"
#include "plugins/sdk/store/media_ref_slot.h"
#include "plugins/stores/mac_volume/mac_reference_pack.h"

using namespace mac_reference_key;

namespace {

enum class MacStoreError : int32_t { kEmptyReference = 8, kUnreadable = 10 };

/// Without empty names.
std::vector<CXString> folderNames(const CXString& folders) {
  std::vector<CXString> names;
  for (uint32_t start = 0; start <= folders.length();) {
    const int32_t colon = folders.indexOf(u':', start);
    const uint32_t end = colon == CXString::kNotFound ? folders.length() : static_cast<uint32_t>(colon);
    if (end > start) names.push_back(folders.substring(start, end - start));
    start = end + 1;
  }
  return names;
}

}  // namespace

HRESULT CMacFileAssetRef::reportUnreadable() const { return fail(MacStoreError::kUnreadable); }

std::optional<CXString> CMacFileAssetRef::location() const {
  if (!state()) {
    fail(MacStoreError::kEmptyReference);
    return std::nullopt;
  }
  CXString text;
  // The order of the keys is the order in the text. Parts that are missing leave no colon behind,
  // so a file on a disc gives "Volume:Folder:File" without zone and server.
  for (const FourCC key : {kZone, kServer, kVolume, kFolders, kFile}) {
    const auto part = state().getString(key);
    if (!part || part->empty()) continue;
    if (!text.isEmpty()) text += u':';
    text += *part;
  }
  return text;
}

// The sources that know the file itself come first. Servers are asked only when there is a network
// name, and the last resort is built from that name alone, without file IDs or dates.
Pack CMacFileAssetRef::describe(const std::string& path, const CXString& networkName) {
  const CXString user = osuGetUserName();
  IRemoteModule* const servers = context().servers;
  if (Pack pack = MacRefFromSFMPath(*context().sharing, path, user, servers)) return pack;
  if (Pack pack = MacRefFromLocalVolume(*VolumeTable::current(), path)) return pack;
  if (networkName.isEmpty()) return {};
  if (Pack pack = RequestMacRefFromServer(networkName, user)) return pack;
  return MacRefFromUNCPath(networkName, servers);
}

// The keys are those that answerMacPathRequest reads on the other side.
Pack CMacFileAssetRef::RequestMacRefFromServer(const CXString& networkName, const CXString& user) {
  Pack request = Pack::record();
  const bool built = request.putString(kNetworkName, networkName.view()) && request.putString(kUser, user.view());
  return built ? askServers(request) : Pack();
}

HRESULT CMacFileAssetRef::LoadFromMediaRefSlot(ConstHandle slot) {
  Pack data = mediaRefSlotData(slot);
  // The old state stays when the slot holds no data.
  if (!data) return E_FAIL;
  setState(std::move(data));
  return S_OK;
}

HRESULT CMacFileAssetRef::SaveToMediaRefSlot(Handle* result) {
  if (!state()) return fail(MacStoreError::kEmptyReference);
  const auto text = [&](FourCC key) { return CXString(state().getString(key).value_or(u"")); };
  // Folders go in as separate names, and the whole state goes along with them. A part that is
  // missing is passed as an empty text.
  return toResult(makeMediaRefSlot(text(kVolume), folderNames(text(kFolders)), text(kFile), state()).handOut(result));
}
