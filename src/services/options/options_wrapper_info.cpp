#include "base/values/pack_access.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/options/option_ids.h"
#include "services/options/options_wrapper.h"
#include "services/options/well_known_options.h"

namespace {

constexpr char16_t kRootElement[] = u"APP_OPTIONS";
constexpr char16_t kNamespace[] = u"http://www.orvid.example/XML/ns/AppOptions/1.0";
constexpr char16_t kByteOrderMark = 0xFEFF;

CInterfacePtr<IDOMDocument> documentOf(IPack* options) {
  const auto converter = queryInterface<IPack3>(options);
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  CInterfacePtr<IDOMNode> content;
  const bool built = converter && xmlCreateNewDocumentOfType(kRootElement, {}, {}, document.out()) &&
                     SUCCEEDED(document->createElementNS(kNamespace, kRootElement, root.out())) &&
                     SUCCEEDED(document->appendChild(root)) &&
                     SUCCEEDED(converter->toXMLNode(document, content.out())) &&
                     SUCCEEDED(root->appendChild(content)) && xmlBeautifyNode(document);
  return built ? document : nullptr;
}

struct BoundCatalog {
  const COptionsWrapper* options = nullptr;
  IDatabase* catalog = nullptr;
};
thread_local BoundCatalog boundCatalog;
thread_local uint32_t thumbnailEdge = 0;

}  // namespace

ThumbnailsOfSize::ThumbnailsOfSize(uint32_t longestEdge) { thumbnailEdge = longestEdge; }

ThumbnailsOfSize::~ThumbnailsOfSize() { thumbnailEdge = 0; }

HRESULT COptionsWrapper::bindCatalog(IDatabase* catalog) {
  boundCatalog = {this, catalog};
  return S_OK;
}

std::optional<int32_t> COptionsWrapper::readForThread(const GUID& option) const {
  if (thumbnailEdge != 0 && option == option_id::kThumbnailSize) return static_cast<int32_t>(thumbnailEdge);
  if (thumbnailEdge != 0 && option == option_id::kOptimizeThumbnail) return 0;
  const bool isTied = boundCatalog.options == this && boundCatalog.catalog;
  CInterfacePtr<IPack> properties;
  if (!isTied || option != option_id::kUniqueCategoryNames ||
      FAILED(boundCatalog.catalog->getCatalogProperties(properties.out()))) {
    return std::nullopt;
  }
  return packs::find<bool>(properties, catalog_property::kUniqueCategoryNames).value_or(false);
}

HRESULT COptionsWrapper::getAsXMLString(CXString* text, bool withoutByteOrderMark) {
  const auto document = documentOf(source_->rootOptions());
  OwnedHandle bytes;
  if (!document || !xmlNodeToNewHdl(document, XMLEncoding::kUTF16, bytes.out())) return E_FAIL;
  auto units = handleItems<char16_t>(bytes.get());
  if (withoutByteOrderMark && units.size() > 1 && units.front() == kByteOrderMark) units = units.subspan(1);
  *text = CXString(units.data(), units.size());
  return S_OK;
}

HRESULT COptionsWrapper::getAsPack(IPack** pack) {
  const auto root = source_->rootOptions();
  return root ? newPack(packs::bytes(root)).handOut(pack) : E_FAIL;
}

HRESULT COptionsWrapper::getChangedState(bool* changed) {
  *changed = changed_;
  return S_OK;
}

HRESULT COptionsWrapper::setChangedState(bool changed) {
  changed_ = changed;
  return S_OK;
}

HRESULT COptionsWrapper::getPreferences(CPreferences** preferences) {
  return toResult(source_->getPreferences(preferences));
}

HRESULT COptionsWrapper::getModuleID(CXString* id) {
  *id = moduleID_;
  return S_OK;
}

HRESULT COptionsWrapper::getModuleType(OptionsModuleType* type) {
  *type = type_;
  return S_OK;
}

HRESULT COptionsWrapper::getAssetHandlingSet(CXString* name) {
  *name = handlingSet_;
  return S_OK;
}

HRESULT COptionsWrapper::getInactiveAssetStoreList(IPack** modules) {
  const auto listed = source_->modules(handlingSet_);
  const auto list = newListPack();
  if (!listed || !list) return E_FAIL;
  for (const CLSID& id : well_known_options::inactiveModules(*listed)) {
    if (FAILED(list->listAppendData(pack_type::kGuid, &id, sizeof id))) return E_FAIL;
  }
  return list.handOut(modules);
}

HRESULT COptionsWrapper::getFileFormatList(IPack** formats) {
  const auto list = source_->formatList(handlingSet_);
  return (list ? list : newListPack()).handOut(formats);
}

HRESULT COptionsWrapper::getFilterList(IPack** formats) { return getFileFormatList(formats); }

HRESULT COptionsWrapper::getAddNewFormatsAutomatically(bool* add) {
  const auto value = source_->setting(handlingSet_, HandlingSetting::kAddNewFormatsAutomatically);
  if (value) *add = *value != 0;
  return toResult(value.has_value());
}

HRESULT COptionsWrapper::canShowUI(bool* allowed) {
  *allowed = source_->hasUI();
  return S_OK;
}
