#include "platform/media/color_matching.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <list>
#include <mutex>
#include <sstream>
#include <vector>

#include "platform/media/ink_colors.h"

namespace media {

struct ColorTransform::Native {
  Native() = default;
  Native(const Native&) = delete;
  ~Native() {
    if (transform) cmsDeleteTransform(transform);
    cmsDeleteContext(context);
  }

  /// The alarm colour belongs to a context.
  cmsContext context = cmsCreateContext(nullptr, nullptr);
  cmsHTRANSFORM transform = nullptr;
};

namespace {

namespace fs = std::filesystem;

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using WideRgb = std::array<uint16_t, 3>;

constexpr size_t kKeptTransforms = 8;
constexpr size_t kLongestDescription = 512;
/// Stands for "out of gamut" in 16-bit output, where no 8-bit colour is likely to land on it.
constexpr WideRgb kAlarm{0x0003, 0xFFFB, 0x0007};

struct SpaceInfo {
  cmsColorSpaceSignature signature;
  cmsUInt32Number format;
};

SpaceInfo infoOf(SampleSpace space) {
  constexpr SpaceInfo kSpaces[] = {{cmsSigGrayData, TYPE_GRAY_8},
                                   {cmsSigRgbData, TYPE_RGB_8},
                                   {cmsSigCmykData, TYPE_CMYK_8},
                                   {cmsSigLabData, TYPE_Lab_8}};
  return kSpaces[static_cast<size_t>(space)];
}

Profile own(cmsHPROFILE profile) { return {profile, cmsCloseProfile}; }

Profile open(ProfileBytes bytes) {
  return own(bytes.empty() ? nullptr : cmsOpenProfileFromMem(bytes.data(), static_cast<uint32_t>(bytes.size())));
}

/// No printer means the standard space.
struct Request {
  bool operator==(const Request&) const = default;

  SampleSpace space;
  std::vector<uint8_t> profile;
  std::vector<uint8_t> printer;
};

std::shared_ptr<const ColorTransform> build(const Request& request) {
  const Profile source = open(request.profile);
  const Profile printer = open(request.printer);
  const Profile standard = own(cmsCreate_sRGBProfile());
  if (!source || (!printer && !request.printer.empty())) return nullptr;

  auto native = std::make_unique<ColorTransform::Native>();
  const cmsUInt32Number format = infoOf(request.space).format;
  if (printer) {
    const cmsUInt16Number alarm[cmsMAXCHANNELS] = {kAlarm[0], kAlarm[1], kAlarm[2]};
    cmsSetAlarmCodesTHR(native->context, alarm);
    native->transform =
        cmsCreateProofingTransformTHR(native->context, source.get(), format, standard.get(), TYPE_RGB_16, printer.get(),
                                      INTENT_PERCEPTUAL, INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_GAMUTCHECK);
  } else {
    native->transform =
        cmsCreateTransformTHR(native->context, source.get(), format, standard.get(), TYPE_RGB_8, INTENT_PERCEPTUAL, 0);
  }
  if (!native->transform) return nullptr;
  return std::make_shared<ColorTransform>(std::move(native), printer ? std::nullopt : std::optional(request.space));
}

std::shared_ptr<const ColorTransform> cached(Request request) {
  using Entry = std::pair<Request, std::shared_ptr<const ColorTransform>>;
  static std::mutex lock;
  static std::list<Entry> latestFirst;

  const std::scoped_lock guard(lock);
  if (const auto known = std::ranges::find(latestFirst, request, &Entry::first); known != latestFirst.end()) {
    latestFirst.splice(latestFirst.begin(), latestFirst, known);
  } else {
    auto transform = build(request);
    latestFirst.emplace_front(std::move(request), std::move(transform));
    if (latestFirst.size() > kKeptTransforms) latestFirst.pop_back();
  }
  return latestFirst.front().second;
}

std::string variable(const char* name, const std::string& fallback = {}) {
  const char* value = std::getenv(name);
  return value && *value ? value : fallback;
}

std::vector<std::string> profileFolders() {
  const std::string home = variable("HOME");
  const std::string data = variable("XDG_DATA_HOME", home + "/.local/share");
  std::vector folders{data + "/icc", data + "/color/icc", home + "/.color/icc"};
  std::istringstream shared(variable("XDG_DATA_DIRS", "/usr/local/share:/usr/share"));
  for (std::string folder; std::getline(shared, folder, ':');) folders.push_back(folder + "/color/icc");
  folders.push_back("/var/lib/colord/icc");
  return folders;
}

std::vector<std::string> filesBelow(const std::string& folder) {
  std::vector<std::string> files;
  std::error_code error;
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error);
  for (; !error && entry != fs::end(entry); entry.increment(error)) {
    if (std::error_code ignored; entry->is_regular_file(ignored)) files.push_back(entry->path());
  }
  std::ranges::sort(files);
  return files;
}

/// Nothing for any other file.
std::optional<std::u16string> describePrinterProfile(const std::string& path) {
  const Profile profile = own(cmsOpenProfileFromFile(path.c_str(), "r"));
  if (!profile || cmsGetDeviceClass(profile.get()) != cmsSigOutputClass) return std::nullopt;
  wchar_t text[kLongestDescription] = {};
  cmsGetProfileInfo(profile.get(), cmsInfoDescription, "en", "US", text, sizeof text - sizeof *text);
  const std::wstring_view description(text);
  return std::u16string(description.begin(), description.end());
}

/// `use` gets the path and the description of each profile, until it answers true.
void walkPrinterProfiles(const std::function<bool(const std::string&, std::u16string)>& use) {
  for (const std::string& folder : profileFolders()) {
    for (const std::string& path : filesBelow(folder)) {
      auto description = describePrinterProfile(path);
      if (description && !description->empty() && use(path, std::move(*description))) return;
    }
  }
}

}  // namespace

ColorTransform::ColorTransform(std::unique_ptr<Native> native, std::optional<SampleSpace> toStandardFrom)
    : native_(std::move(native)), keepsColors_(toStandardFrom && findsColorsKept(*toStandardFrom)) {}
ColorTransform::~ColorTransform() = default;

bool ColorTransform::findsColorsKept(SampleSpace space) const {
  constexpr int kStep = 51;
  constexpr int kMostDifference = 2;
  const auto isKept = [&](const std::array<uint8_t, 3>& color) {
    std::array<uint8_t, 3> matched{};
    translate(color.data(), matched.data(), 1);
    return std::ranges::equal(color, matched, [](int a, int b) { return std::abs(a - b) <= kMostDifference; });
  };
  if (space != SampleSpace::kGrey && space != SampleSpace::kRgb) return false;
  for (int red = 0; red <= 255; red += kStep) {
    for (int green = 0; green <= 255; green += kStep) {
      for (int blue = 0; blue <= 255; blue += kStep) {
        if (space == SampleSpace::kGrey && (red != green || green != blue)) continue;
        if (!isKept({static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue)})) return false;
      }
    }
  }
  return true;
}

std::shared_ptr<const ColorTransform> ColorTransform::toStandard(ProfileBytes profile, SampleSpace space) {
  return cached({space, {profile.begin(), profile.end()}, {}});
}

std::shared_ptr<const ColorTransform> ColorTransform::toPrinter(ProfileBytes profile, SampleSpace space,
                                                                ProfileBytes printer) {
  if (printer.empty()) return nullptr;
  return cached({space, {profile.begin(), profile.end()}, {printer.begin(), printer.end()}});
}

void ColorTransform::translate(const uint8_t* samples, uint8_t* rgb, size_t pixels) const {
  cmsDoTransform(native_->transform, samples, rgb, static_cast<uint32_t>(pixels));
}

void ColorTransform::checkGamut(const uint8_t* samples, uint8_t* outside, size_t pixels) const {
  std::vector<WideRgb> checked(pixels);
  cmsDoTransform(native_->transform, samples, checked.data(), static_cast<uint32_t>(pixels));
  std::ranges::transform(checked, outside, [](const WideRgb& color) { return color == kAlarm; });
}

bool isProfileFor(ProfileBytes profile, SampleSpace space) {
  const Profile opened = open(profile);
  return opened && cmsGetColorSpace(opened.get()) == infoOf(space).signature;
}

std::vector<std::u16string> printerProfiles() {
  std::vector<std::u16string> descriptions;
  walkPrinterProfiles([&](const std::string&, std::u16string description) {
    descriptions.push_back(std::move(description));
    return false;
  });
  return descriptions;
}

std::optional<std::string> findPrinterProfile(std::u16string_view wanted) {
  std::optional<std::string> found;
  walkPrinterProfiles([&](const std::string& path, const std::u16string& description) {
    if (description == wanted) found = path;
    return found.has_value();
  });
  return found;
}

void matchColors(Picture& picture, ProfileBytes profile) {
  constexpr size_t kRgbBytes = 3;
  const SampleSpace space = spaceOfSamples(picture.channels);
  const auto transform = profile.empty() ? nullptr : ColorTransform::toStandard(profile, space);
  if (space != SampleSpace::kCmyk && (!transform || transform->keepsColors())) return;

  const size_t width = picture.size.width;
  std::vector<uint8_t> matched(width * kRgbBytes);
  // Never overtakes what is still to be read.
  uint8_t* out = picture.pixels.data();
  for (size_t y = 0; y < picture.size.height; ++y) {
    const uint8_t* row = picture.row(y);
    if (transform) {
      transform->translate(row, matched.data(), width);
    } else {
      for (size_t x = 0; x < width; ++x) {
        std::ranges::copy(inksToRgb(row + x * kInkChannels), &matched[x * kRgbBytes]);
      }
    }
    if (space == SampleSpace::kGrey) {
      for (size_t x = 0; x < width; ++x) *out++ = matched[x * kRgbBytes];
    } else {
      out = std::ranges::copy(matched, out).out;
    }
  }
  if (space == SampleSpace::kCmyk) picture.channels = kRgbBytes;
  picture.pixels.resize(picture.rowBytes() * picture.size.height);
}

}  // namespace media
