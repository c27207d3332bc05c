#include "plugins/filters/xmp/xmp_packet_reader.h"

#include <algorithm>
#include <ranges>

#include "base/text/same_text.h"
#include "interfaces/plugins/filter_results.h"
#include "plugins/filters/xmp/xmp_document.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/metadata/description_fields.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "plugins/sdk/metadata/iptc_datasets.h"

namespace {

using metadata::DescriptionField;
using XmpText = std::unique_ptr<std::remove_pointer_t<XmpStringPtr>, decltype(&xmp_string_free)>;

constexpr tFormatInfoRec kFormats[] = {{"xmp", 200}};

/// Of a list, a line for each item; of translations, the default one.
std::string valueOf(XmpPtr document, const DescriptionField& field) {
  const XmpText value(xmp_string_new(), xmp_string_free);
  uint32_t form = 0;
  if (!xmp_get_property(document, field.schema, field.property, value.get(), &form)) return {};
  if (!XMP_IS_PROP_ARRAY(form)) return xmp_string_cstr(value.get());
  if (XMP_IS_ARRAY_ALTTEXT(form)) {
    const XmpText language(xmp_string_new(), xmp_string_free);
    xmp_get_localized_text(document, field.schema, field.property, "", "x-default", language.get(), value.get(), &form);
    return xmp_string_cstr(value.get());
  }

  std::string lines;
  for (int32_t item = 1; xmp_get_array_item(document, field.schema, field.property, item, value.get(), &form); ++item) {
    if (!lines.empty()) lines += '\r';
    lines += xmp_string_cstr(value.get());
  }
  return lines;
}

/// Whether IPTC says nothing else.
bool isSameInIptc(const CXString& iptc, const CXString& value, const DescriptionField& field) {
  if (!field.repeats) return text::isSameText(value, iptc, field.uid == record_field_uid::kCaption);
  return text::hasSameLetters(value, iptc) ||
         std::ranges::equal(value.view() | std::views::split(u'\r'), iptc.view() | std::views::split(u'\r'),
                            [](const auto& whole, const auto& part) {
                              return text::isSameText({whole.begin(), whole.end()}, {part.begin(), part.end()});
                            });
}

}  // namespace

CXmpPacketReader::CXmpPacketReader() : CFilterModule(metadata::kDescriptionFieldTable, kFormats) {}

HRESULT CXmpPacketReader::IsPreferredFormat(int32_t, bool* preferred) {
  *preferred = true;
  return S_OK;
}

HRESULT CXmpPacketReader::GetAssetInformation(IAssetAccess* asset, int32_t, IAssetInformation* record) {
  const auto stream = filter::openData(asset);
  if (!stream) return E_FAIL;
  // No other filter reads WebP files or raw photos.
  if (metadata::isWholePicture(stream)) filter::noteReadableFile(record);
  const std::vector<uint8_t> packet = metadata::findXmpPacket(stream);
  if (packet.empty()) return E_NOTIMPL;
  const XmpDocument document = parseXmp(packet);
  if (!document) return E_FAIL;
  // The packets of other files say nothing about the rest of these.
  if (filter::isPlainFile(asset) && metadata::isXmpPacket(stream)) filter::noteReadableFile(record);
  const bool isExtended = xmp_has_property(document.get(), "http://ns.adobe.com/xmp/note/", "HasExtendedXMP");
  const XmpDocument extension = parseXmp(isExtended ? metadata::findXmpExtension(stream) : std::vector<uint8_t>());
  const IptcDatasets newer(metadata::findIptcNewerThanXmp(stream));
  const auto results = queryInterface<IFilterResults>(record);
  for (const DescriptionField& field : metadata::kDescriptionFields) {
    std::string text = valueOf(document.get(), field);
    if (text.empty() && extension) text = valueOf(extension.get(), field);
    // Cameras fill unused properties with blanks, which must not win over what IPTC says.
    if (text.find_first_not_of(" \t\r\n") == std::string::npos) continue;
    CXString value;
    value.setFromUTF8(text);
    // Some programs cut it off when they save TIFF files.
    const CXString iptc = newer.isWhole() ? newer.text(field.dataset) : CXString();
    const bool isOld = !iptc.isEmpty() && !isSameInIptc(iptc, value, field);
    if (FAILED(SetStringField(record, field.uid, isOld ? iptc : value))) return E_FAIL;
    // It may have changed since, as the digest tells only about IPTC.
    if (isOld && results) results->NoteOtherText(field.uid, value);
  }
  return S_OK;
}
