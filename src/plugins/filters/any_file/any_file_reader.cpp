#include "plugins/filters/any_file/any_file_reader.h"

#include "base/bytes/byte_reader.h"
#include "base/text/encoding.h"
#include "interfaces/catalog/category_list.h"
#include "interfaces/fields/common_fields.h"
#include "platform/gui/file_types.h"
#include "plugins/filters/any_file/setup_dialog.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

using namespace record_field_uid;
using enum BaseType;

constexpr tFieldInfoRec kFields[] = {
    {kDescription, kString, 10011}, {kCategories, kString, 10013}, {kSoftware, kString, 10009},
    {kThumbnail, kPicture, 10010},  {kFileFormat, kString, 10012},
};

constexpr FourCC kPictureResource = "PICT"_fcc;
constexpr FourCC kTextResource = "TEXT"_fcc;
constexpr FourCC kStringResource = "STR "_fcc;
constexpr FourCC kStringListResource = "STR#"_fcc;
constexpr int16_t kApplicationNameID = -16396;

/// The most that a program of a Macintosh could put into a text or a list.
constexpr size_t kLongestText = 32 << 10;
constexpr size_t kLargestPicture = 64 << 20;
constexpr int32_t kMostCategories = 256;

/// Empty when there is none. The file may claim any length, so no more than `limit` is read.
std::vector<uint8_t> firstResource(const CMacResFile& fork, FourCC type, size_t limit = kLongestText) {
  return fork.ReadStart([=](const ResourceInfo& info) { return info.type == type; }, limit);
}

CXString readMacText(ByteReader& reader, size_t length) {
  return text::decode(kEncodingMacRoman, reader.text(length)).value_or(u"");
}

CXString readPascalString(ByteReader& reader) { return readMacText(reader, reader.u8()); }

CXString descriptionIn(const CMacResFile& fork) {
  const auto text = firstResource(fork, kTextResource);
  ByteReader reader(text);
  return readMacText(reader, reader.size());
}

CXString softwareIn(const CMacResFile& fork) {
  auto name = fork.ReadStart(
      [](const ResourceInfo& info) { return info.type == kStringResource && info.id == kApplicationNameID; },
      kLongestText);
  if (name.empty()) name = firstResource(fork, kStringResource);
  ByteReader reader(name);
  return readPascalString(reader);
}

void assignCategories(const CMacResFile& fork, IAssetInformation* record) {
  const auto list = firstResource(fork, kStringListResource);
  ByteReader reader(list);
  if (!reader.skip(sizeof(uint16_t)) || !filter::wants(record, kCategories)) return;
  const auto categories = queryInterface<ICategoryList>(record);
  const ErrorSilencer silence;
  for (int32_t count = 0; categories && !reader.atEnd() && count < kMostCategories;) {
    const CXString name = readPascalString(reader);
    int32_t id = 0;
    if (name.isEmpty()) continue;
    ++count;
    if (categories->FindCategory(name, &id) == S_OK ||
        SUCCEEDED(categories->CreateCategoryPath(name, ICategoryList::kDefaultRoot, &id))) {
      record->setLong(kCategories, id);
    }
  }
}

/// `entry` is what the list has under that number.
bool matches(IAssetAccess* asset, int32_t format, const std::optional<CGenericFormat>& entry) {
  if (!entry) return format == kNoFormat;
  return (!entry->extension.isEmpty() && entry->extension == filter::extensionOf(asset)) ||
         (!entry->macType.isEmpty() && entry->macType == filter::macTypeOf(asset));
}

}  // namespace

CAnyFileReader::CAnyFileReader() : CFilterModule(kFields) {}

HRESULT CAnyFileReader::Initialize(IUnknown* host, IOptions* options) {
  const HRESULT result = CFilterModule::Initialize(host, options);
  if (SUCCEEDED(result)) list_.Load(options);
  return result;
}

std::optional<CGenericFormat> CAnyFileReader::formatAt(int32_t index) {
  if (index == kNoFormat) return std::nullopt;
  const std::scoped_lock guard(lock_);
  list_.Refresh(options());
  const CGenericFormat* found = list_.find(index);
  return found ? std::optional(*found) : std::nullopt;
}

HRESULT CAnyFileReader::GetFormatCount(int32_t* count) {
  const std::scoped_lock guard(lock_);
  list_.Refresh(options());
  *count = static_cast<int32_t>(list_.formats.size());
  return S_OK;
}

HRESULT CAnyFileReader::formatText(int32_t format, CXString CGenericFormat::*member, CXString* text) {
  const auto entry = formatAt(format);
  if (!entry) return E_FAIL;
  *text = (*entry).*member;
  return S_OK;
}

HRESULT CAnyFileReader::GetFormatName(int32_t format, uint8_t, CXString* name) {
  return formatText(format, &CGenericFormat::name, name);
}

HRESULT CAnyFileReader::GetFormatExtension(int32_t format, CXString* extension) {
  return formatText(format, &CGenericFormat::extension, extension);
}

HRESULT CAnyFileReader::GetFormatMacType(int32_t format, CXString* type) {
  return formatText(format, &CGenericFormat::macType, type);
}

HRESULT CAnyFileReader::GetFormatMacCreator(int32_t format, CXString* creator) {
  creator->clear();
  return toResult(formatAt(format).has_value());
}

HRESULT CAnyFileReader::GetFieldString(CXString* text) {
  *text = u"$Keywords";
  return S_OK;
}

CInterfacePtr<IPixmap> CAnyFileReader::thumbnail(IAssetAccess* asset, const CGenericFormat* format,
                                                 const CMacResFile& fork, bool mayBeIcon) {
  const ErrorSilencer silence;
  CInterfacePtr<IPixmap> pixmap;
  CGWorldPixmap::CreateFromPicture(firstResource(fork, kPictureResource, kLargestPicture), pixmap.out());
  if (!pixmap && format) pixmap = filter::pixmapFromJpeg(format->samplePicture);
  if (pixmap || !mayBeIcon) return pixmap;
  GetTypeIconPixmap(asset, {}, pixmap.out());
  return pixmap ? pixmap : filter::builtInPixmap(CGenericFormat::kBuiltInPicture);
}

HRESULT CAnyFileReader::GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) {
  const auto entry = formatAt(format);
  if (!matches(asset, format, entry)) return E_FAIL;
  if (filter::wants(record, kFileFormat)) {
    SetStringField(record, kFileFormat, entry ? entry->name : gui::fileTypeDescription(filter::extensionOf(asset)));
  }

  CMacResFile fork;
  fork.Open(asset);
  if (filter::wants(record, kThumbnail)) {
    const bool isShown = filter::hasThumbnail(record);
    const auto picture = thumbnail(asset, entry ? &*entry : nullptr, fork, !isShown);
    if (!picture && !isShown) return E_FAIL;
    if (picture) record->setPixmap(kThumbnail, picture);
  }
  SetStringField(record, kDescription, descriptionIn(fork));
  assignCategories(fork, record);
  SetStringField(record, kSoftware, softwareIn(fork));
  return S_OK;
}

HRESULT CAnyFileReader::GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width,
                                       int32_t height, void** object) {
  if (iid != IPixmap::kIID) return E_NOTIMPL;
  CMacResFile fork;
  if (!matches(asset, format, formatAt(format)) || !fork.Open(asset)) return E_FAIL;
  const media::Size box{static_cast<uint32_t>(std::max(width, 0)), static_cast<uint32_t>(std::max(height, 0))};
  CInterfacePtr<IPixmap> pixmap;
  CGWorldPixmap::CreateFromPicture(firstResource(fork, kPictureResource, kLargestPicture), pixmap.out(), box);
  return filter::handOutObject(pixmap, object);
}

HRESULT CAnyFileReader::FormatSetup(int32_t format, bool* optionsChanged) {
  if (!ProductHasUI()) return E_NOTIMPL;
  *optionsChanged = false;
  const auto existing = formatAt(format);
  const CGenericFormat before = existing.value_or(CGenericFormat{GUID::generate()});
  CGenericFormat edited = before;
  const bool isNew = !existing;
  const bool isDeleted = runModally<CAnyFileReaderSetupDlg>(edited, isNew) == CAnyFileReaderSetupDlg::kDelete;
  if (!isDeleted && edited == before) return S_OK;

  // Found anew, since the list may have been reloaded while the dialog was open.
  const std::scoped_lock guard(lock_);
  std::vector<CGenericFormat>& formats = list_.formats;
  const auto place = std::ranges::find(formats, before.id, &CGenericFormat::id);
  if (isDeleted) {
    if (place == formats.end()) return E_FAIL;
    formats.erase(place);
  } else if (place == formats.end()) {
    formats.push_back(edited);
  } else {
    *place = edited;
  }
  *optionsChanged = true;
  return toResult(list_.Save(options()));
}
