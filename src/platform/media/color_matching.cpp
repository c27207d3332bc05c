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
  return native->transform ? std::make_shared<ColorTransform>(std::move(native)) : nullptr;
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

ColorTransform::ColorTransform(std::unique_ptr<Native> native) : native_(std::move(native)) {}
ColorTransform::~ColorTransform() = default;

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

}  // namespace media
