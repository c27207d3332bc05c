// A record as plug-ins see it while it is cataloged or written back. They name their own fields; the tag leads each
// value along the catalog's field links and converts it. The first value that a catalog field gets in a step stays,
// except where texts combine. A value that does not fit leaves its error pending and fails nothing. For one thread.
#pragma once

#include <map>
#include <utility>

#include "base/util/scope_guard.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/tag/tag_catalog_facts.h"
#include "cataloging/tag/tag_categories.h"
#include "cataloging/tag/tag_category_values.h"
#include "cataloging/tag/tag_references.h"
#include "interfaces/plugins/filter_results.h"
#include "interfaces/plugins/read_ahead.h"
#include "interfaces/plugins/shared_findings.h"

class CCatalogerAssetTag final
    : public ComObject<IAssetInformation, IAssetInformation2, IAssetInformation4, IAssetInformationSrc2,
                       IReadAheadHolder, ISharedFindings, IFilterResults> {
 public:
  /// `categories` and `progress` may be null. The tags of one run share their `maps`.
  CCatalogerAssetTag(CAppEnv* env, ICatalog* catalog, ICategories* categories, CCatalogingProgress* progress,
                     std::shared_ptr<cataloging::FieldMaps> maps = nullptr);

  /// `record` is null for the step of base information.
  HRESULT initialize(IAssetInformation* record, CatalogingStep step);
  /// What that step has gathered.
  const AssetBaseInfo& baseInfo() const { return base_; }
  /// Whether the catalog field has had its value in this step.
  bool isWritten(const GUID& catalogField) const;
  /// The filter that has given the catalog field its value in this step. Nothing when it came from elsewhere.
  std::optional<CLSID> filterBehind(const GUID& catalogField) const;
  /// By the catalog's fields, what filters have found for them after the text that they got in this step.
  const std::map<GUID, CXString>& otherTexts() const { return otherTexts_; }
  /// Whether any filter has looked at the asset in this step.
  bool hasCalledFilters() const { return !calledFilters_.empty(); }
  /// The filters that could read the asset in this step, and that would have given the catalog field whatever they had
  /// found for it.
  std::vector<CLSID> filtersWithAccessTo(const GUID& catalogField);
  /// Those that have looked at the asset in this step, but could not tell that it has nothing for the catalog field.
  std::vector<CLSID> filtersWithoutAccessTo(const GUID& catalogField);
  /// Those that have looked at the asset in this step, and found that it has no place for what they read.
  std::vector<CLSID> filtersWithoutFindings() const;
  /// The categories that the asset's keywords stand for.
  const auto& keywordCategories() const { return categories_.keywordCategories(); }
  void keepOutOfKnownCategories(std::function<bool(const CXString& keyword)> isKnown) {
    categories_.keepOutOfKnown(std::move(isKnown));
  }
  /// Keeps the plug-ins from giving the catalog field a value in this step, or from writing it back.
  void leaveOut(const GUID& catalogField) { leftOut_.push_back(catalogField); }
  /// Whether a plug-in has read a value of the record in this step, as it does to write it back, or has asked whether
  /// to write or remove one.
  bool handsOutValues() const { return handsOutValues_; }

  /// Plug-ins are given this face only for a catalog on a server.
  IReferencedAssets& referencedAssets() { return references_; }

  /// While `read` has filters read the asset that is to be written, keeps the lines that no list of the record knows.
  /// They stay in the asset.
  template <class Read>
  auto learnOtherLines(const Read& read) {
    const ScopedValue learning(learnsOtherLines_, true);
    return read();
  }

  void setReadAhead(IReadAhead* work) { readAhead_ = work; }
  IReadAhead* PeekReadAhead() override { return readAhead_; }
  void SetFindings(IUnknown* findings) override { findings_ = findings; }
  IUnknown* PeekFindings() override { return findings_; }
  void NoteFilter(const CLSID& filter, IFieldSupport* fields, HRESULT result) override;
  void NoteReadableFile() override { isReadableFile_ = true; }
  void NoteOtherText(const GUID& field, const CXString& text) override;

  HRESULT setSource(const CLSID& module, IFieldSupport* fields) override;
  HRESULT getSource(CLSID* module, IFieldSupport** fields) override;

  HRESULT isFieldAvailable(const GUID& field, bool* available) override;
  HRESULT isFieldWrittenBack(const GUID& field, bool* wanted) override;
  HRESULT hasValue(const GUID& field, bool* present) override;

  // cataloger_asset_tag_writing.cpp
  HRESULT deleteValue(const GUID& field) override;
  HRESULT setBool(const GUID& field, bool value) override;
  HRESULT setLong(const GUID& field, int32_t value) override;
  HRESULT setLong64(const GUID& field, int64_t value) override;
  HRESULT setStringListValue(const GUID& field, int32_t entry) override;
  HRESULT setStringListValues(const GUID& field, const int32_t* entries, int32_t count) override;
  HRESULT setDouble(const GUID& field, double value) override;
  HRESULT setDate(const GUID& field, uint32_t time) override;
  HRESULT setString(const GUID& field, const CXString& value) override;
  HRESULT setBinary(const GUID& field, const void* data, uint32_t size) override;
  HRESULT setPixmap(const GUID& field, IPixmap* picture) override;

  HRESULT getBool(const GUID& field, bool* value) override;
  HRESULT getLong(const GUID& field, int32_t* value) override;
  HRESULT getLong64(const GUID& field, int64_t* value) override;
  HRESULT getStringListValue(const GUID& field, int32_t* entry) override;
  HRESULT getStringListValues(const GUID& field, int32_t* entries, int32_t* count) override;
  HRESULT getDouble(const GUID& field, double* value) override;
  HRESULT getDate(const GUID& field, uint32_t* time) override;
  HRESULT getString(const GUID& field, CXString* value) override;
  HRESULT getBinarySize(const GUID& field, uint32_t* size) override;
  HRESULT getBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT getPixmap(const GUID& field, IPixmap** picture) override;

 private:
  struct WrittenField {
    GUID field;
    CLSID module;
  };
  struct CalledFilter {
    CLSID id;
    CInterfacePtr<IFieldSupport> fields;
    bool hasSucceeded = false;
    bool hasFailed = false;
  };

  void* findInterface(const IID& iid) override;

  bool gathersBaseInfo() const { return context_.step == CatalogingStep::kBaseInformation; }
  /// Null for a field that is no base information of that type.
  std::optional<uint32_t>* baseNumber(const GUID& field);
  CXString* baseText(const GUID& field);

  std::span<const tFieldMapEntry> targets(const GUID& field) { return context_.targets(LayoutKind::kRecords, field); }
  bool recordTakes(const GUID& catalogField) const;
  bool continuesReferences(const GUID& field) const;
  const tFieldMapEntry* fieldWithValue(const GUID& field);
  const tFieldMapEntry* sourceOf(const GUID& field);
  bool mayGoBack(const GUID& field, const tFieldMapEntry& target);
  template <class Interface, class... Results>
  HRESULT read(const GUID& field, HRESULT (Interface::*getter)(const GUID&, Results...), Results... results);

  enum class Overwrite { kNever, kToCombine, kAlways };
  template <class Store>
  HRESULT write(const GUID& field, const Store& store, Overwrite overwrite = Overwrite::kNever);
  template <class Setter, class... Values>
  bool show(Setter setter, const tFieldMapEntry& target, const Values&... values);
  CXString combinedText(const tFieldMapEntry& target, const CXString& text) const;

  cataloging::TagContext context_;
  cataloging::TagCategories categories_{context_};
  cataloging::TagCategoryValues categoryValues_{context_};
  cataloging::TagReferences references_{context_};
  cataloging::TagCatalogFacts facts_{context_};

  CInterfacePtr<ITableLayout> layout_;
  /// The catalog fields that have had their value in this step.
  std::vector<WrittenField> written_;
  std::map<GUID, CXString> otherTexts_;
  std::vector<CalledFilter> calledFilters_;
  bool isReadableFile_ = false;
  std::vector<GUID> leftOut_;
  bool handsOutValues_ = false;
  bool learnsOtherLines_ = false;
  /// By the field of a plug-in.
  std::map<std::pair<CLSID, GUID>, std::vector<CXString>> otherLines_;
  /// Which field of a plug-in gets the value of a catalog field that several of them feed.
  std::map<std::pair<CLSID, GUID>, GUID> takers_;
  AssetBaseInfo base_;
  std::optional<int32_t> colorMode_;
  CInterfacePtr<IReadAhead> readAhead_;
  CInterfacePtr<IUnknown> findings_;
};
