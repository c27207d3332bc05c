#include "cataloging/options/cataloging_options.h"

#include "base/error/error.h"
#include "base/text/system_string.h"
#include "cataloging/assets/asset_formats.h"
#include "cataloging/assets/asset_reference.h"
#include "cataloging/assets/asset_storages.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/excluded_assets.h"
#include "model/session/pictara_session.h"

namespace {

constexpr uint32_t kLastChoice = 2;

template <class List>
bool newList(CPictaraSession* session, const CXString& setName, List** result) {
  auto list = makeObject<List>();
  return session && list->initialize(session, setName) && giveRef(std::move(list), result);
}

}  // namespace

bool CPictaraSession::getCatalogingOptions(CCatalogingOptions** options) {
  auto created = makeObject<CCatalogingOptions>();
  return open_ && created->initialize(this) && giveRef(std::move(created), options);
}

CCatalogingOptions::CCatalogingOptions() : CObjectHeap("CatalogingOptions") {}

CCatalogingOptions::~CCatalogingOptions() = default;

bool CCatalogingOptions::initialize(CPictaraSession* session) {
  session_.set(session);
  return true;
}

void CCatalogingOptions::reset() { session_.take(); }

bool CCatalogingOptions::getPictaraSession(CPictaraSession** session) const {
  giveRef(session_.get(), session);
  return true;
}

CRefPtr<CPictaraSession> CCatalogingOptions::boundSession() const {
  auto session = session_.get();
  if (!session) reportError(Error::kBadArgument);
  return session;
}

CAppEnv* CCatalogingOptions::environment(const CXString* setName) const {
  const auto session = boundSession();
  CAppEnv* env = nullptr;
  const bool found =
      session && (setName ? session->getAppEnv(*setName, &env) : session->getDefaultAppEnvByCatalogName({}, &env));
  return found ? env : nullptr;
}

bool CCatalogingOptions::hasValue(const GUID& option, bool* present) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->optionHasValue(option, present));
}

bool CCatalogingOptions::getIntValue(const GUID& option, int32_t* value) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->getOptionIntegerValue(option, value));
}

bool CCatalogingOptions::setIntValue(const GUID& option, int32_t value) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->setOptionIntegerValue(option, value));
}

bool CCatalogingOptions::getStringValue(const GUID& option, CXString* value) {
  const CAppEnv* env = environment();
  char16_t* text = nullptr;
  if (!env || FAILED(env->options->getOptionStringValue(option, &text))) return false;
  *value = UStringPtr(text).get();
  return true;
}

bool CCatalogingOptions::setStringValue(const GUID& option, const CXString& value) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->setOptionStringValue(option, value.data()));
}

bool CCatalogingOptions::getBinaryValueSize(const GUID& option, uint32_t* size) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->getOptionBinaryValueSize(option, size));
}

bool CCatalogingOptions::getBinaryValue(const GUID& option, void* buffer, uint32_t capacity) {
  const CAppEnv* env = environment();
  uint32_t size = 0;
  return env && SUCCEEDED(env->options->getOptionBinaryValue(option, buffer, capacity, &size));
}

bool CCatalogingOptions::setBinaryValue(const GUID& option, const void* data, uint32_t size) {
  const CAppEnv* env = environment();
  return env && SUCCEEDED(env->options->setOptionBinaryValue(option, data, size));
}

bool CCatalogingOptions::getSwitch(const GUID& option, bool* on) {
  int32_t value = 0;
  if (!getIntValue(option, &value)) return false;
  *on = value != 0;
  return true;
}

bool CCatalogingOptions::getChoice(const GUID& option, uint32_t* choice) {
  int32_t value = 0;
  if (!getIntValue(option, &value)) return false;
  if (static_cast<uint32_t>(value) > kLastChoice) return fail(CatalogingError::kBadChoice);
  *choice = static_cast<uint32_t>(value);
  return true;
}

bool CCatalogingOptions::setCatalogingAction(uint32_t action) {
  if (action > kLastChoice) return fail(CatalogingError::kBadChoice);
  return setIntValue(option_id::kAddAndUpdate, static_cast<int32_t>(action));
}

bool CCatalogingOptions::setThumbnailSource(uint32_t source) {
  if (source > kLastChoice) return fail(CatalogingError::kBadThumbnailSource);
  return setIntValue(option_id::kThumbnailSource, static_cast<int32_t>(source));
}

bool CCatalogingOptions::getQuality(int32_t bit, uint32_t* quality) {
  int32_t bits = 0;
  if (!getIntValue(option_id::kThumbnailQuality, &bits)) return false;
  *quality = (bits & bit) != 0;
  return true;
}

bool CCatalogingOptions::setQuality(int32_t bit, uint32_t quality) {
  int32_t bits = 0;
  if (!getIntValue(option_id::kThumbnailQuality, &bits)) return false;
  if (quality > 1) return fail(CatalogingError::kBadThumbnailQuality);
  return setIntValue(option_id::kThumbnailQuality, quality ? bits | bit : bits & ~bit);
}

bool CCatalogingOptions::getExcludedAssets(std::vector<CRefPtr<CAssetReference>>* references) {
  CAppEnv* const env = environment();
  const auto stored = env ? cataloging::readExcludedAssetList(env->options) : std::nullopt;
  if (!stored) return false;
  std::vector<CRefPtr<CAssetReference>> read;
  for (const auto& bytes : *stored) {
    const auto asset = cataloging::loadAsset(env, bytes);
    const auto& reference = read.emplace_back(makeObject<CAssetReference>());
    if (!asset || !reference->initialize(nullptr, session_.get(), asset.get(), nullptr)) return false;
  }
  *references = std::move(read);
  return true;
}

bool CCatalogingOptions::setExcludedAssets(const std::vector<CRefPtr<CAssetReference>>& references) {
  const CAppEnv* env = environment();
  if (!env) return false;
  std::vector<cataloging::StoredReference> stored;
  for (const auto& reference : references) {
    if (!reference) continue;
    auto bytes = cataloging::saveAsset(reference->peekIAsset());
    if (!bytes) return false;
    stored.push_back(std::move(*bytes));
  }
  return cataloging::writeExcludedAssetList(env->options, stored);
}

bool CCatalogingOptions::getCatalogAllFormats(const CXString& setName, bool* on) {
  CAppEnv* const env = environment(&setName);
  const auto value = env ? cataloging::integerOption(env, option_id::kCatalogUnknownFormats) : std::nullopt;
  if (value) *on = *value != 0;
  return value.has_value();
}

bool CCatalogingOptions::setCatalogAllFormats(const CXString& setName, bool on) {
  const CAppEnv* env = environment(&setName);
  return env && SUCCEEDED(env->options->setOptionIntegerValue(option_id::kCatalogUnknownFormats, on));
}

bool CCatalogingOptions::getAssetFormats(const CXString& setName, CAssetFormats** formats) {
  return newList(boundSession(), setName, formats);
}

bool CCatalogingOptions::getAssetStorages(const CXString& setName, CAssetStorages** storages) {
  return newList(boundSession(), setName, storages);
}

bool CCatalogingOptions::getAsXML(CXString* text) {
  const CAppEnv* env = environment();
  const auto tree = env ? env->options.as<IOptions3>() : nullptr;
  return tree && SUCCEEDED(tree->getAsXMLString(text, true));
}

bool CCatalogingOptions::loadFromXML(const CXString& text) {
  const CAppEnv* env = environment();
  const auto tree = env ? env->options.as<IOptions3>() : nullptr;
  return tree && SUCCEEDED(tree->setFromXMLString(text));
}
