/*
 * Keeps each user-defined format as a pack under its own GUID in the options, and the order of the
 * formats as a list of those GUIDs. A flag beside the list carries news between holders of the
 * same options: Save sets it to false, Refresh loads when it finds false, and Load sets an
 * existing flag back to true.
 */
#include "plugins/filters/any_file/generic_format.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "interfaces/options/options.h"

namespace {

constexpr GUID kListOption = "57473960-0F6F-11D3-A016-0000C0E166DC"_guid;
constexpr GUID kListIsCurrentOption = "9A6853F1-6A30-11D5-A0D3-0080AD783050"_guid;

constexpr FourCC kNameKey = "name"_fcc;
constexpr FourCC kExtensionKey = "extn"_fcc;
constexpr FourCC kMacTypeKey = "type"_fcc;
constexpr FourCC kPictureKey = "thmb"_fcc;

std::vector<uint8_t> readBytes(IOptions* options, const GUID& option) {
  uint32_t size = 0;
  // A missing, an empty and an unreadable option all give no bytes; callers cannot tell them
  // apart.
  if (FAILED(options->getOptionBinaryValueSize(option, &size)) || size == 0) return {};
  std::vector<uint8_t> bytes(size);
  return SUCCEEDED(options->getOptionBinaryValue(option, bytes.data(), size, &size)) ? bytes : std::vector<uint8_t>();
}

bool writeBytes(IOptions* options, const GUID& option, ByteSpan bytes) {
  return SUCCEEDED(options->setOptionBinaryValue(option, bytes.data(), static_cast<uint32_t>(bytes.size())));
}

}  // namespace

std::optional<CGenericFormat> CGenericFormat::Load(IOptions* options, GUID id) {
  const ErrorSilencer silence;
  std::vector<uint8_t> bytes = readBytes(options, id);
  const bool isForeign = bytes.empty();
  if (isForeign) {
    // In the other byte order a Data1 of 0x12345678 reads as 0x78563412, while Data4 consists of
    // single bytes and stays. The swapped id goes into the result, so a later Store writes to the
    // option that was read.
    id = {swap32(id.Data1), swap16(id.Data2), swap16(id.Data3), id.Data4};
    bytes = readBytes(options, id);
  }
  const OwnedHandle handle = OwnedHandle::copyOf(bytes);
  if (bytes.empty() || !handle || (isForeign && !upkSwap(handle, true))) return std::nullopt;

  const PackView pack(handle.get());
  const auto name = pack.getString(kNameKey);
  const auto extension = pack.getString(kExtensionKey);
  const auto macType = pack.getString(kMacTypeKey);
  if (!name || !extension || !macType) return std::nullopt;
  // The picture is not required, as Store leaves out an empty one; the other three are.
  return CGenericFormat{id, *name, *extension, *macType, pack[kPictureKey].asArray<uint8_t>()};
}

bool CGenericFormat::Store(IOptions* options) const {
  Pack pack = Pack::record();
  // Writing comes last in the chain, so a put that fails leaves the old value in place.
  return pack.putString(kNameKey, name) && pack.putString(kExtensionKey, extension) &&
         pack.putString(kMacTypeKey, macType) && (samplePicture.empty() || pack.putBytes(kPictureKey, samplePicture)) &&
         writeBytes(options, id, pack.bytes());
}

void GenericFormatList::Load(IOptions* options) {
  if (!options) return;
  const ErrorSilencer silence;
  formats.clear();
  const std::vector<uint8_t> ids = readBytes(options, kListOption);
  for (ByteReader reader(ids); reader.has(sizeof(GUID));) {
    // An entry that fails to load is dropped, and the next Save writes the list without it.
    if (auto format = CGenericFormat::Load(options, reader.guid())) formats.push_back(std::move(*format));
  }
  bool flagged = false;
  // Without the flag the list counts as current, and merely loading should not change the options.
  if (SUCCEEDED(options->optionHasValue(kListIsCurrentOption, &flagged)) && flagged) {
    options->setOptionIntegerValue(kListIsCurrentOption, true);
  }
}

void GenericFormatList::Refresh(IOptions* options) {
  bool flagged = false;
  // Stays true when the flag cannot be read, so that nothing is loaded then.
  int32_t isCurrent = true;
  if (!options || FAILED(options->optionHasValue(kListIsCurrentOption, &flagged)) || !flagged) return;
  if (SUCCEEDED(options->getOptionIntegerValue(kListIsCurrentOption, &isCurrent)) && !isCurrent) Load(options);
}

bool GenericFormatList::Save(IOptions* options) const {
  if (!options) return true;
  bool stored = true;
  ByteWriter ids;
  for (const CGenericFormat& format : formats) {
    // An entry that cannot be stored stays listed, with whatever was stored for it before.
    stored &= format.Store(options);
    ids.guid(format.id);
  }
  stored &= writeBytes(options, kListOption, ids.view());
  // The flag goes last, so whoever sees it finds the list already written. A failure before it
  // does not hold it back and shows only in the result.
  options->setOptionIntegerValue(kListIsCurrentOption, false);
  return stored;
}
