/*
 * Carries the view settings between the struct, packs and one binary value in the options. Reading
 * starts from a complete set of values, and update overwrites just those for which the pack has a
 * usable entry, so a pack with gaps still gives complete settings. read and toPack serve packs
 * that the caller handles, while load and save use the same keys for the stored option.
 */
#include "plugins/processors/pixel/view_settings.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "interfaces/options/options.h"

namespace {

constexpr GUID kViewOption = "A0E15B91-6CBB-11D6-B654-0050BAEBA6C7"_guid;
constexpr uint32_t kLargestView = 4096;

constexpr FourCC kCropUnit = "UnCr"_fcc;
constexpr FourCC kWidthUnit = "PixW"_fcc;
constexpr FourCC kHeightUnit = "PixH"_fcc;
constexpr FourCC kResolutionUnit = "DocR"_fcc;
constexpr FourCC kConstrain = "ConP"_fcc;
constexpr FourCC kPercentOfPixels = "SPix"_fcc;

/// The two stored forms differ in the type of the switches.
void readSwitch(PackView pack, FourCC key, bool& value) {
  // save stores a switch as a long, while toPack passes a bool, so both are tried. With neither,
  // the value stays as it was.
  if (const auto number = pack.getLong(key))
    value = *number != 0;
  else if (const auto stored = pack.getBool(key))
    value = *stored;
}

// Takes numbers from 0 to `last` only. Anything else leaves the unit alone, so the cast cannot go
// beyond the last enumerator.
template <class Unit>
void readUnit(PackView pack, FourCC key, Unit last, Unit& unit) {
  const auto number = pack.getLong(key);
  if (number && *number >= 0 && *number <= static_cast<int32_t>(last)) unit = static_cast<Unit>(*number);
}

}  // namespace

void CViewSettings::update(PackView pack) {
  readUnit(pack, kCropUnit, SizeUnit::kPicas, cropUnit);
  readUnit(pack, kWidthUnit, SizeUnit::kPicas, widthUnit);
  readUnit(pack, kHeightUnit, SizeUnit::kPicas, heightUnit);
  readUnit(pack, kResolutionUnit, ResolutionMode::kPerCentimetre, resolutionUnit);
  readSwitch(pack, kConstrain, constrain);
  readSwitch(pack, kPercentOfPixels, percentOfPixels);
}

CViewSettings CViewSettings::read(PackView pack) {
  CViewSettings settings;
  // This has to come before update, which leaves a field without an entry as it is. load skips
  // this step and so falls back to pixels.
  settings.cropUnit = settings.widthUnit = settings.heightUnit = SizeUnit::kPercent;
  settings.update(pack);
  return settings;
}

CInterfacePtr<IPack> CViewSettings::toPack() const {
  return packs::record(kCropUnit, cropUnit, kWidthUnit, widthUnit, kHeightUnit, heightUnit, kResolutionUnit,
                       resolutionUnit, kConstrain, constrain, kPercentOfPixels, percentOfPixels);
}

CViewSettings CViewSettings::load(IOptions* options) {
  const ErrorSilencer quiet;
  CViewSettings settings;
  uint32_t size = 0;
  // An absent or empty value, or one above 4096 bytes, gives the defaults before a buffer is
  // allocated.
  if (!options || FAILED(options->getOptionBinaryValueSize(kViewOption, &size)) || size == 0 || size > kLargestView) {
    return settings;
  }
  std::vector<uint8_t> bytes(size);
  if (SUCCEEDED(options->getOptionBinaryValue(kViewOption, bytes.data(), size, &size)))
    settings.update(PackView(bytes));
  return settings;
}

bool CViewSettings::save(IOptions* options) const {
  Pack pack = Pack::record();
  const auto put = [&pack](FourCC key, auto value) { return pack.putLong(key, static_cast<int32_t>(value)); };
  // The chain stops at the first put that fails, so an incomplete record does not replace the
  // stored option.
  return options && put(kCropUnit, cropUnit) && put(kWidthUnit, widthUnit) && put(kHeightUnit, heightUnit) &&
         put(kResolutionUnit, resolutionUnit) && put(kConstrain, constrain) && put(kPercentOfPixels, percentOfPixels) &&
         SUCCEEDED(options->setOptionBinaryValue(kViewOption, pack.bytes().data(),
                                                 static_cast<uint32_t>(pack.bytes().size())));
}
