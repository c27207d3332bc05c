/*
 * Turns a record into what a list draws: a text, picture, rating or colour for each field of a
 * view set, and a label for the whole. readShownRecord() makes a ValueReader for the one record
 * and asks it field by field; the reader picks the form by the field's interpretation and then by
 * its type. Ratings, labels and string lists are stored as entry ids and looked up in the value
 * list of the record's catalog. Errors are silenced, and a value that cannot be read stays blank
 * or at its default.
 */
#include "apps/folionix/records/shown_record.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_texts.h"
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "base/time/time_text.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"

namespace {

/// No view has room for more, and a document's whole text may be long.
constexpr uint32_t kLongestText = 500;
constexpr uint32_t kDecimals = 2;
// A flat allowance for the objects themselves, so that even empty values count in the size of a
// record.
constexpr size_t kValueOverhead = 256;

void appendItem(CXString& list, const CXString& item) {
  if (!list.isEmpty()) list += u", ";
  list += item;
}

// Keeps references to the data and the item, so it must not outlive either.
class ValueReader {
 public:
  ValueReader(const CCollectionData& data, const tInfoItemRec& item, double scale)
      : data_(data), item_(item), values_(item.tag.as<IAssetInformation>()), scale_(scale) {}

  ShownValue read(const tViewFieldInfo& field) const {
    ShownValue value;
    // The order decides: categories are read without asking has(), and a rating or label is
    // treated as such before the field's type is looked at.
    if (field.uid == record_field_uid::kCategories) {
      value.text = categoryNames();
    } else if (field.interpretation == ValueInterpretation::kRating) {
      readRating(field.uid, value);
      // No stars, nothing to say: an unrated record is not announced as zero.
      if (value.stars > 0) value.spoken = field.displayName + u": " + CXString::fromNumber(value.stars);
    } else if (field.interpretation == ValueInterpretation::kLabel) {
      value.color = label(field.uid);
    } else if (has(field.uid) && field.isPicture()) {
      value.picture = picture(field);
    } else if (has(field.uid)) {
      // Cut before the line ends are replaced. Each replacement is one character for one, so the
      // limit still holds.
      value.text = text(field).substring(0, kLongestText);
      value.text.replaceAllSubstrings(u"\r", field.lines > 1 ? u"\n" : u" ");
    }
    return value;
  }

  std::optional<gui::Color> label(const GUID& field) const {
    // Only the first entry counts. An id that the catalog's list no longer has gives no colour.
    const auto ids = entryIDs(field);
    if (ids.empty()) return std::nullopt;
    const auto list = listOf(field);
    const auto entry = std::ranges::find(list, ids.front(), &tValueListEntry::id);
    return entry == list.end() ? std::nullopt : labelColorOf(*entry);
  }

 private:
  bool has(const GUID& field) const {
    bool present = false;
    return SUCCEEDED(values_->hasValue(field, &present)) && present;
  }

  template <class Interface, class Value>
  Value get(HRESULT (Interface::*getter)(const GUID&, Value*), const GUID& field) const {
    // The result code is ignored on purpose of the default: if the getter fails without writing,
    // the caller gets zero or an empty text.
    Value value{};
    (values_.as<Interface>().get()->*getter)(field, &value);
    return value;
  }

  std::vector<tValueListEntry> listOf(const GUID& field) const {
    return data_.GetValueList(field, item_.record.catalogID);
  }

  std::vector<int32_t> entryIDs(const GUID& field) const {
    const auto lists = values_.as<IAssetInformation4>();
    int32_t count = 0;
    // Asked twice: without a buffer for the count, then with one of that size. If the second call
    // fails, the ids are dropped rather than returned as zeros.
    if (!has(field) || FAILED(lists->getStringListValues(field, nullptr, &count))) return {};
    std::vector<int32_t> ids(count);
    if (FAILED(lists->getStringListValues(field, ids.data(), &count))) ids.clear();
    return ids;
  }

  void readRating(const GUID& field, ShownValue& value) const {
    const auto ids = entryIDs(field);
    if (ids.empty()) return;
    const auto list = listOf(field);
    const auto entry = std::ranges::find(list, ids.front(), &tValueListEntry::id);
    if (entry == list.end()) return;
    // The position in the list is passed, not the id, as the stars may depend on the other
    // entries.
    value.stars = rating::starsOf(list, entry - list.begin());
    value.mostStars = rating::mostStarsOf(list);
  }

  gui::Image picture(const tViewFieldInfo& field) const {
    // Rounded up so that the picture is not a pixel short: 75 at a scale of 1.5 gives 112.5, hence
    // 113.
    const auto edge = static_cast<int32_t>(std::ceil(field.pictureSize * scale_));
    CInterfacePtr<IPixmap> pixmap;
    if (FAILED(values_.as<IAssetInformation5>()->getPixmapSized(field.uid, edge, edge, pixmap.out()))) return {};
    return opmImageFromPixmap(pixmap);
  }

  static CXString number(int64_t value, const tViewFieldInfo& field) {
    // A negative value cannot be a size and is shown as the plain number.
    if (field.interpretation != ValueInterpretation::kDataSize || value < 0) return CXString::fromNumber(value);
    CXString size;
    size.byteCountToString(value);
    return size;
  }

  CXString text(const tViewFieldInfo& field) const {
    CXString result;
    switch (field.type) {
      case BaseType::kString:
        return get(&IAssetInformation::getString, field.uid);
      case BaseType::kBool:
        return moduleString(get(&IAssetInformation::getBool, field.uid) ? RecordText::kYes : RecordText::kNo);
      case BaseType::kInteger:
        return number(get(&IAssetInformation::getLong, field.uid), field);
      case BaseType::kInt64:
        return number(get(&IAssetInformation4::getLong64, field.uid), field);
      case BaseType::kDate:
        return oiuTimeToStr(get(&IAssetInformation::getDate, field.uid));
      case BaseType::kStringList:
        return entryTexts(field.uid);
      case BaseType::kReal:
        result.floatToString(get(&IAssetInformation::getDouble, field.uid), kDecimals);
        return result;
      // Other types have no text form here, so their size in bytes is shown.
      default:
        result.byteCountToString(get(&IAssetInformation::getBinarySize, field.uid));
        return result;
    }
  }

  CXString entryTexts(const GUID& field) const {
    const auto ids = entryIDs(field);
    CXString texts;
    // Goes through the list, not the ids, so the texts come in list order: ids 3 and 1 read as the
    // entries 1, 3 if the list has them so. Unknown ids drop out.
    for (const tValueListEntry& entry : listOf(field)) {
      if (std::ranges::count(ids, entry.id) > 0) appendItem(texts, entry.text);
    }
    return texts;
  }

  CXString categoryNames() const {
    const auto assigned = item_.tag.as<IAssetTagCategories>();
    CInterfacePtr<ICategories> categories;
    data_.GetSuperCollection()->getCatalogByID(item_.record.catalogID, nullptr, nullptr, categories.out());
    CXString names;
    int32_t count = 0;
    if (!categories || FAILED(assigned->countCategories(&count))) return names;
    // Checked before each name, so the last one may take the text past the limit. A category that
    // cannot be read is skipped.
    for (int32_t index = 0; index < count && names.length() < kLongestText; ++index) {
      int32_t id = 0;
      CXString name;
      if (SUCCEEDED(assigned->getCategoryID(index, &id)) && SUCCEEDED(categories->getCategoryName(id, &name))) {
        appendItem(names, name);
      }
    }
    return names;
  }

  const CCollectionData& data_;
  const tInfoItemRec& item_;
  const CInterfacePtr<IAssetInformation> values_;
  const double scale_;
};

}  // namespace

// An estimate for limiting a cache. One value "pear" without a picture counts 256 + 256 + 4 * 2 =
// 520 bytes.
size_t ShownRecord::byteCount() const {
  size_t bytes = kValueOverhead;
  for (const ShownValue& value : values) {
    bytes += kValueOverhead + (value.text.length() + value.spoken.length()) * sizeof(char16_t) +
             value.picture.pixels().size();
  }
  return bytes;
}

ShownRecord readShownRecord(const CCollectionData& data, const tInfoItemRec& item, const CViewFields& view,
                            double scale) {
  const ErrorSilencer silence;
  const ValueReader reader(data, item, scale);
  ShownRecord record;
  // A value is added even if the field is empty, so that positions in `values` match those in
  // `view.fields`.
  for (const tViewFieldInfo& field : view.fields) record.values.push_back(reader.read(field));
  if (view.labelField) record.label = reader.label(*view.labelField);
  return record;
}

std::optional<gui::Color> labelColorOf(const tValueListEntry& entry) {
  const std::string digits = entry.text.toUtf8();
  int64_t argb = 0;
  // 64 bits take the number in signed and unsigned form: -34453 and 4294932843 both become
  // 0xFFFF796B. Text that does not begin with a number gives no colour, while anything behind the
  // digits is ignored.
  if (std::from_chars(digits.data(), digits.data() + digits.size(), argb).ec != std::errc()) return std::nullopt;
  return colorFromRGB(static_cast<uint32_t>(argb));
}
