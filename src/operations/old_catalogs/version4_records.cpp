// The records of a version-4 catalog.
#include <set>

#include "base/pixels/thumbnail.h"
#include "base/time/time_value.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/layout_table.h"
#include "operations/old_catalogs/media_reference.h"
#include "operations/old_catalogs/old_values.h"
#include "operations/old_catalogs/version4_catalog.h"

using namespace record_field_uid;

namespace {

// How an old value becomes a new one. Text, pictures and bytes are handled in copyValue(); the
// other kinds are read as one number and go through setNumber().
enum class ItemKind {
  kFlag,
  kText,
  kNumber,
  kCode,
  kDate,
  kResolution,
  kLength,
  kColorMode,
  kStatus,
  kPicture,
  kBytes
};

struct RecordItem {
  FourCC key;
  GUID field;
  ItemKind kind;
};

// convert() goes through this table for each record. An item whose field the new catalog lacks is
// passed over, so a line here does not create the field.
constexpr RecordItem kRecordItems[] = {
    {"!chg"_fcc, "AF4B2E03-5F6A-11D2-8F20-0000C0E166DC"_guid, ItemKind::kFlag},
    {"!del"_fcc, kDontDelete, ItemKind::kFlag},
    {"Desc"_fcc, kDescription, ItemKind::kText},
    {"DtSz"_fcc, kDataSize, ItemKind::kNumber},
    {"RsSz"_fcc, kResourceForkSize, ItemKind::kNumber},
    {"FFmt"_fcc, kFileFormat, ItemKind::kText},
    {"ImNm"_fcc, kRecordName, ItemKind::kText},
    {"Sftw"_fcc, kSoftware, ItemKind::kText},
    {"User"_fcc, kUserName, ItemKind::kText},
    {"FTyp"_fcc, "AF4B2E17-5F6A-11D2-8F20-0000C0E166DC"_guid, ItemKind::kCode},
    {"FlCr"_fcc, "AF4B2E18-5F6A-11D2-8F20-0000C0E166DC"_guid, ItemKind::kCode},
    {"FlCd"_fcc, kAssetCreated, ItemKind::kDate},
    {"FlMd"_fcc, kAssetModified, ItemKind::kDate},
    {"RcCd"_fcc, kRecordCreated, ItemKind::kDate},
    {"RcMd"_fcc, kRecordModified, ItemKind::kDate},
    {"HRes"_fcc, kHorizontalResolution, ItemKind::kResolution},
    {"VRes"_fcc, kVerticalResolution, ItemKind::kResolution},
    {"Widt"_fcc, kWidth, ItemKind::kLength},
    {"Heig"_fcc, kHeight, ItemKind::kLength},
    {"ImKd"_fcc, kColorMode, ItemKind::kColorMode},
    {"Stat"_fcc, kStatus, ItemKind::kStatus},
    {"Thmb"_fcc, kThumbnail, ItemKind::kPicture},
    {"TySp"_fcc, "AF4B2E13-5F6A-11D2-8F20-0000C0E166DC"_guid, ItemKind::kBytes},
};

/// The fields for the parts of a location: of the asset, and as one system names them.
struct LocationFields {
  GUID fileName;
  GUID volumeName;
  GUID folderPath;
};
// Filled for every location that can be read. The Macintosh or Windows fields are filled in
// addition, when the location comes from that system.
constexpr LocationFields kLocationFields = {kAssetName, kVolumeName, kFolderName};
constexpr LocationFields kMacintoshFields = {"AF4B2E1D-5F6A-11D2-8F20-0000C0E166DC"_guid,
                                             "AF4B2E1B-5F6A-11D2-8F20-0000C0E166DC"_guid,
                                             "AF4B2E1C-5F6A-11D2-8F20-0000C0E166DC"_guid};
constexpr LocationFields kWindowsFields = {"AF4B2E21-5F6A-11D2-8F20-0000C0E166DC"_guid,
                                           "AF4B2E1F-5F6A-11D2-8F20-0000C0E166DC"_guid,
                                           "AF4B2E20-5F6A-11D2-8F20-0000C0E166DC"_guid};

// Resolutions and lengths are stored with 16 bits after the point: 98304 / 65536 is 1.5.
constexpr double kFixedPointOne = 65536;
constexpr uint32_t kSecondsOfDay = 86400;
constexpr uint32_t kSecondsOfHour = 3600;

CXString codeText(int32_t code) {
  std::u16string text;
  // Takes the bytes from the highest to the lowest, each as one character, so 0x54494646 becomes
  // "TIFF" whatever the byte order of the machine.
  for (int shift = 24; shift >= 0; shift -= 8)
    text += static_cast<char16_t>(static_cast<uint32_t>(code) >> shift & 0xFF);
  return text;
}

/// Fills new records from old ones. What cannot be read is noted as a loss, and the rest of the record kept.
class RecordConversion {
 public:
  RecordConversion(ICatalog* catalog, IAssetStoreMgr* stores, const CategoryIDs& categories, ByteOrder order,
                   ConversionProgress* progress)
      : catalog_(catalog), stores_(stores), categories_(categories), order_(order), progress_(progress) {
    const auto layout = layoutOf(catalog, LayoutKind::kRecords);
    // Stays 0 without a layout. `fields_` is then empty, and convert() copies none of the items in
    // its table.
    int32_t count = 0;
    if (layout) layout->getFieldCount(&count);
    for (GUID field; count > 0;) {
      if (SUCCEEDED(layout->getIndFieldGUID(--count, &field))) fields_.insert(field);
    }
  }

  /// False when the new catalog takes no more.
  bool convert(PackView old) const {
    CInterfacePtr<IAssetTag> record;
    if (FAILED(catalog_->newAssetTag(record.out()))) return false;
    const auto values = record.as<IAssetInformation>();
    {
      // What fails in this scope costs a value, not the record. saveRecord() is outside it,
      // because its failure ends the conversion.
      const ErrorSilencer lossesAreNoted;
      for (const RecordItem& item : kRecordItems) {
        const PackView value = old[item.key];
        // A loss is noted only for a value that is there and has a field to go to. A missing value
        // is not one.
        if (value && fields_.contains(item.field) && !copyValue(values, item, value)) progress_->noteLoss();
      }
      if (const PackView media = old["MRef"_fcc]; media && !copyReference(record, old_values::pack(media))) {
        progress_->noteLoss();
      }
      // Has to follow the loop, as it reads back the creation date that the loop has set.
      deriveAssetID(values);
      assignCategories(record, old["Keyw"_fcc]);
    }
    return SUCCEEDED(record->saveRecord());
  }

 private:
  bool copyValue(IAssetInformation* values, const RecordItem& item, PackView value) const {
    const GUID& field = item.field;
    if (item.kind == ItemKind::kText) {
      const auto text = old_values::text(value, order_);
      return text && SUCCEEDED(values->setString(field, *text));
    }
    if (item.kind == ItemKind::kBytes) {
      return SUCCEEDED(values->setBinary(field, value.data().data(), static_cast<uint32_t>(value.data().size())));
    }
    if (item.kind == ItemKind::kPicture) return copyPicture(values, field, old_values::pack(value));
    // The kinds that are left all need a number; without one nothing is set and the caller notes
    // the loss.
    const auto number = old_values::number(value, order_);
    return number && SUCCEEDED(setNumber(values, item, *number));
  }

  static HRESULT setNumber(IAssetInformation* values, const RecordItem& item, int32_t number) {
    constexpr int32_t kUnknownResolution = -1;
    switch (item.kind) {
      case ItemKind::kFlag:
        return values->setBool(item.field, number != 0);
      case ItemKind::kCode:
        return values->setString(item.field, codeText(number));
      case ItemKind::kDate: {
        uint32_t time = 0;
        oiuConvertDateToUTC(static_cast<uint32_t>(number), &time);
        return values->setDate(item.field, time);
      }
      case ItemKind::kResolution:
        // A resolution of -1 is removed instead of being stored as -1 / 65536. Other resolutions
        // are scaled like lengths.
        if (number == kUnknownResolution) return values->deleteValue(item.field);
        [[fallthrough]];
      case ItemKind::kLength:
        return values->setDouble(item.field, number / kFixedPointOne);
      case ItemKind::kColorMode:
        // Black and white and grayscale keep their numbers; whatever else the old record says
        // becomes color.
        return values->setStringListValue(
            item.field,
            number == color_mode::kBlackAndWhite || number == color_mode::kGrayscale ? number : color_mode::kColor);
      case ItemKind::kStatus:
        // Needs no conversion, since db4ConvertStatusList() has given the names their positions in
        // the old list as IDs.
        return values->setStringListValue(item.field, number);
      default:
        return values->setLong(item.field, number);
    }
  }

  /// As it is, since packing it anew would cost quality. Records keep thumbnails in foreign byte order.
  static bool copyPicture(IAssetInformation* values, const GUID& field, const Pack& thumbnail) {
    int32_t width = 0;
    int32_t height = 0;
    // The order matters: the size is read while the pack is still in this machine's byte order,
    // and upkSwap() then changes the pack in place, so bytes() gives the swapped data. A thumbnail
    // without a positive width and height is not copied.
    return thumbnail && uthGetThumbnailSize(thumbnail.get(), width, height) && width > 0 && height > 0 &&
           upkSwap(thumbnail.get(), false) &&
           SUCCEEDED(
               values->setBinary(field, thumbnail.bytes().data(), static_cast<uint32_t>(thumbnail.bytes().size())));
  }

  bool copyReference(IAssetTag* record, const Pack& media) const {
    CInterfacePtr<IAsset> asset;
    // A failure here is only remembered. The names of the location are still copied, so that the
    // record shows where its asset was, and the false at the end makes the caller note a loss.
    const bool referred = db4AssetFromMediaRef(media, stores_, asset.out()) && SUCCEEDED(record->setAsset(asset));
    const auto location = readMediaLocation(media);
    if (!location) return false;
    const auto values = queryInterface<IAssetInformation>(record);
    using System = MediaLocation::System;
    return copyLocation(values, *location, kLocationFields) &&
           (location->system != System::kMacintosh || copyLocation(values, *location, kMacintoshFields)) &&
           (location->system != System::kWindows || copyLocation(values, *location, kWindowsFields)) && referred;
  }

  bool copyLocation(IAssetInformation* values, const MediaLocation& location, const LocationFields& fields) const {
    const auto copy = [&](const GUID& field, const CXString& text) {
      // A field that the new catalog lacks counts as copied, so it causes no loss.
      return !fields_.contains(field) || SUCCEEDED(values->setString(field, text));
    };
    return copy(fields.fileName, location.fileName) && copy(fields.volumeName, location.volumeName) &&
           copy(fields.folderPath, location.folderPath);
  }

  /// The creation date without the full hours of its day, which differ between computers.
  static void deriveAssetID(IAssetInformation* values) {
    uint32_t created = 0;
    // Without a creation date the record gets no asset ID from here.
    if (FAILED(values->getDate(kAssetCreated, &created))) return;
    // For 100000 the time of day is 13600 seconds, which has 3 full hours or 10800 seconds, so the
    // ID is 89200. An hour later, at 103600, 4 hours are taken off and the ID is 89200 again.
    values->setLong(kAssetID,
                    static_cast<int32_t>(created - created % kSecondsOfDay / kSecondsOfHour * kSecondsOfHour));
  }

  void assignCategories(IAssetTag* record, PackView keywords) const {
    std::vector<int32_t> old;
    if (keywords.isList()) {
      // Old records have their category IDs either as a list with one number per item or as one
      // run of 32-bit numbers. Both end up in `old`; without keywords it stays empty.
      for (const PackItem& item : keywords) old.push_back(old_values::number(item.value, order_).value_or(0));
    } else if (keywords) {
      old = old_values::numbers<int32_t>(keywords, order_).value_or(old);
    }
    const auto assigned = queryInterface<IAssetTagCategories>(record);
    for (const int32_t id : old) {
      // IDs that have no new category are passed over, and the record keeps its other categories.
      if (const auto found = categories_.find(id); found != categories_.end()) assigned->addCategory(found->second);
    }
  }

  ICatalog* const catalog_;
  IAssetStoreMgr* const stores_;
  // Only a reference, so the map has to outlive this object.
  const CategoryIDs& categories_;
  const ByteOrder order_;
  ConversionProgress* const progress_;
  std::set<GUID> fields_;
};

}  // namespace

bool db4ConvertRecords(tDb4File* old, ICatalog* catalog, IAssetStoreMgr* stores, const CategoryIDs& categories,
                       ConversionProgress* progress) {
  const RecordConversion conversion(catalog, stores, categories, old->file.order(), progress);
  // Damaged page maps lead to nothing at all, and a count from there means nothing either.
  const bool isLost = categories.empty() && !progress->isComplete();
  // Without a trusted count `expected` has no value. It then differs from any number below, so a
  // loss is noted, and finding no record is an error.
  const auto expected = isLost ? std::nullopt : old->file.readRecordCount(old->records);
  progress->begin(OldCatalogText::kConvertingRecords, expected.value_or(0));
  uint32_t converted = 0;
  uint32_t damaged = 0;
  tDbBlockHeader block;
  while (old->file.nextBlock(old->records, &block)) {
    if (block.isDeleted()) continue;
    const Pack record = old->file.loadBlock(old->records, block);
    // Also true when loadBlock() gives nothing. The block is counted and the next one tried, so
    // one damaged record does not cost the others.
    if (!record.view().isRecord()) {
      ++damaged;
      continue;
    }
    // Unlike a damaged block, a record that the new catalog refuses ends the conversion, as the
    // next would hardly fare better.
    if (!conversion.convert(record)) return false;
    ++converted;
    if (!progress->advance()) return false;
  }
  // More than expected are a sign of damage too: it has hit the expected number, and perhaps records.
  if (damaged > 0 || converted != expected) progress->noteLoss();
  // One converted record is enough for success, even with losses. With none, the old catalog must
  // really be empty: a count that reads as 0 and no damaged block. A count of 5, or none that can
  // be used, makes it an error.
  return converted > 0 || (damaged == 0 && expected == 0) || reportError(OldCatalogError::kDamaged);
}
