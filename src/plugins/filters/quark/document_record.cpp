/*
 * Recognizes QuarkXPress files by their first bytes and copies a document's description from a
 * pack into the fields of an asset record. QXPSetDocumentFields chooses a layout, stores size,
 * lists, text and page count, and then links the placed files if that field is wanted. A section
 * that is absent is no error, while one that is present but damaged makes the answer false; fields
 * stored by then remain.
 */
#include "plugins/filters/quark/document_record.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/referenced_assets.h"
#include "interfaces/fields/common_fields.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/references/referenced_assets.h"

namespace {

using namespace record_field_uid;

constexpr FourCC kPath = "Path"_fcc;
constexpr FourCC kPage = "Page"_fcc;

// An empty line adds no separator either, so a, an empty line and b give two lines.
void append(std::u16string& text, std::u16string_view separator, std::u16string_view line) {
  if (line.empty()) return;
  if (!text.empty()) text += separator;
  text += line;
}

std::optional<std::u16string> QXPGetListString(const PackItem& item) {
  return item.value.type() == pack_type::kUnicode ? item.value.asString() : std::nullopt;
}

std::optional<std::u16string> QXPJoinStringList(PackView list) {
  if (!list.isList()) return std::nullopt;
  std::u16string joined;
  for (const PackItem& item : list) {
    // One item that is no text makes the whole list count as damaged. An empty list gives an empty
    // text.
    const auto line = QXPGetListString(item);
    if (!line) return std::nullopt;
    append(joined, u"\r\n", *line);
  }
  return joined;
}

/// Empty when the list is damaged.
PackView chooseLayout(PackView layouts, int32_t number) {
  // Numbers count from 1, and one outside the list means the first layout: of 3 layouts, 2 gives
  // index 1, while 0 and 7 give index 0.
  const int32_t index = number > 0 && number <= layouts.count() ? number - 1 : 0;
  int32_t position = 0;
  for (const PackItem& layout : layouts) {
    if (position++ == index) return layout.value.isRecord() ? layout.value : PackView();
  }
  return {};
}

bool storeSize(PackView size, IAssetInformation* record) {
  const auto width = size.getLong("WIDT"_fcc);
  const auto height = size.getLong("HEIG"_fcc);
  const auto horizontal = size.getLong("HRES"_fcc);
  const auto vertical = size.getLong("VRES"_fcc);
  if (!width || !height || !horizontal || !vertical) return false;
  // Dividing by 0 is avoided by leaving the size out, and the rest of the record is still filled.
  // Otherwise 1200 at a resolution of 300 gives 4.
  if (*horizontal == 0 || *vertical == 0) return true;
  filter::storeReal(record, kWidth, static_cast<double>(*width) / *horizontal);
  filter::storeReal(record, kHeight, static_cast<double>(*height) / *vertical);
  filter::storeReal(record, kHorizontalResolution, *horizontal);
  filter::storeReal(record, kVerticalResolution, *vertical);
  return true;
}

bool storeList(PackView source, FourCC key, const GUID& field, IAssetInformation* record) {
  if (!source.has(key)) return true;
  const auto text = QXPJoinStringList(source[key]);
  if (text) CFilterModule::SetStringField(record, field, *text);
  return text.has_value();
}

bool storeContents(PackView document, PackView layout, IAssetInformation* record) {
  if (layout.has("SIZE"_fcc) && !storeSize(layout["SIZE"_fcc], record)) return false;
  // Fonts are read from the whole document, colors and keywords from the chosen layout.
  if (!storeList(document, "FONT"_fcc, kFonts, record) || !storeList(layout, "CLRS"_fcc, kColors, record) ||
      !storeList(layout, "KWRD"_fcc, kKeywords, record)) {
    return false;
  }
  if (layout.has("TEXT"_fcc)) {
    const auto text = layout.getString("TEXT"_fcc);
    if (!text) return false;
    CFilterModule::SetStringField(record, kDocumentText, *text);
  }
  if (!layout.has("NPag"_fcc)) return true;
  const auto pages = layout.getLong("NPag"_fcc);
  if (pages) record->setLong(kPageCount, *pages);
  return pages.has_value();
}

/// One path a line. Nothing when the list is damaged.
std::optional<std::u16string> placedFiles(PackView files, int32_t page) {
  if (!files.isList()) return std::nullopt;
  std::u16string paths;
  for (const PackItem& item : files) {
    // Starts as an empty text, which append leaves out, so entries of other pages or kinds add
    // nothing. Only a failed read takes the value away and ends the search.
    std::optional<std::u16string> path = u"";
    if (item.value.isRecord()) {
      // Page 0 takes the files of all pages, and a file without a page number belongs to each
      // page.
      const bool isOnPage = page == 0 || !item.value.has(kPage) || item.value.getLong(kPage) == page;
      if (isOnPage && item.value.has(kPath)) path = item.value.getString(kPath);
    } else if (item.value.type() == pack_type::kUnicode) {
      path = QXPGetListString(item);
    }
    if (!path) return std::nullopt;
    append(paths, u"\n", *path);
  }
  return paths;
}

}  // namespace

bool QXPIsDocumentFile(IDataStream* stream) {
  constexpr size_t kHeaderSize = 8;
  const ErrorSilencer silence;
  const auto head = filter::readHead(stream, kHeaderSize + 1);
  if (!head || head->size() <= kHeaderSize) return false;
  using namespace std::string_view_literals;
  const std::string_view start(reinterpret_cast<const char*>(head->data()), head->size());
  // The suffix sv keeps the two leading zeros, at which a plain literal would end.
  return start.starts_with("\0\0IIXPR"sv) || start.starts_with("\0\0MMXPR"sv);
}

// When the paths cannot be turned into assets, the caller hears nothing of it and the record just
// gets no references.
void setReferencedFiles(IAssetStoreMgr* stores, IAssetAccess* asset, const CXString& files, IAssetInformation* record) {
  const auto references = queryInterface<IReferencedAssets>(record);
  CInterfacePtr<IAssetAccessCollection> found;
  if (files.isEmpty() || !references || !stores) return;
  if (SUCCEEDED(CReferencedAssets::CreateInstance(stores, asset, files, found.out()))) references->AddAssets(found);
}

bool QXPSetDocumentFields(IPack* document, IAssetAccess* asset, IAssetStoreMgr* stores, QXPPlace place,
                          IAssetInformation* record) {
  if (!document) return true;
  // The views below are taken from locked, so it stays in scope until the last of them has been
  // read.
  const packs::LockedBytes locked(document);
  const PackView whole = locked.view();
  const PackView layout = whole.has("LAYS"_fcc) ? chooseLayout(whole["LAYS"_fcc], place.layout) : whole;
  if (!layout || !storeContents(whole, layout, record)) return false;
  if (!stores || !filter::wants(record, kRelatedSubAssets) || !layout.has("CFIL"_fcc)) return true;
  const auto files = placedFiles(layout["CFIL"_fcc], place.page);
  if (files) setReferencedFiles(stores, asset, *files, record);
  return files.has_value();
}
