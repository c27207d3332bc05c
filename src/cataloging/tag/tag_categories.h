// The faces through which plug-ins find, make and assign categories while they fill a record.
#pragma once

#include <functional>

#include "base/error/error.h"
#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/category_list.h"

namespace cataloging {

// Serves three interfaces over two objects: the catalog's category tree and the list of categories
// of the record being filled. Simple requests pass through `call`, which fails with
// `kNotInitialized` when the object is absent. Requests that involve a default parent, a new
// category or a text have their own methods.
class TagCategories final : public TagFace<ICategoryList2, ICategories3, IAssetTagCategories> {
 public:
  using TagFace::TagFace;

  /// Assigns a category for each line, making those that are missing. Stops at the first failure.
  bool assignFromText(const GUID& moduleField, const CXString& text);
  // One entry for each category assigned from a text, and one for each keyword that was held back.
  struct KeywordCategory {
    bool isKeptOut() const { return id == kNone; }

    // Marks a keyword that was held back, and so must not be the id of a category that gets
    // assigned.
    static constexpr int32_t kNone = 0;
    int32_t id;
    CLSID module;
    // In composed form, even when the text wrote its accents apart.
    CXString keyword;
    bool isNew;  ///< The record was not in it before.
  };
  /// What that has assigned in this step.
  const std::vector<KeywordCategory>& keywordCategories() const { return keywordCategories_; }
  // Drops the test for known keywords along with the list, so `keepOutOfKnown` has to be called
  // after this, and again for each step that needs it.
  void startStep() {
    keywordCategories_.clear();
    isKnownKeyword_ = nullptr;
  }
  /// Keywords that the record has had before bring it into no category. Somebody has taken it from there.
  void keepOutOfKnown(std::function<bool(const CXString& keyword)> isKnown) { isKnownKeyword_ = std::move(isKnown); }

  // ICategoryList2
  HRESULT GetCategoryName(int32_t category, CXString* name) override {
    return call(tag_.categories, &ICategories::getCategoryName, category, name);
  }
  // Reports the kind of a category as flags: related, or folder with its file system or URL
  // variant.
  HRESULT GetCategoryType(int32_t category, int32_t* type) override;
  HRESULT CountKids(int32_t category, int32_t* count) override {
    return call(tag_.categories, &ICategories::countKids, category, count);
  }
  HRESULT GetIndKid(int32_t category, int32_t index, int32_t* kid) override {
    return call(tag_.categories, &ICategories::getIndKid, category, index, kid);
  }
  HRESULT GetParent(int32_t category, int32_t* parent) override {
    return call(tag_.categories, &ICategories::getParent, category, parent);
  }
  HRESULT FindCategory(const CXString& path, int32_t* category) override;
  HRESULT FindMacFolderCategory(int32_t volume, int32_t directory, int32_t* category) override {
    return call(tag_.categories, &ICategories::findMacDirectoryCategory, volume, directory, category);
  }
  HRESULT FindCategoryByPath(const CXString& folder, int32_t* category) override {
    return call(tag_.categories, &ICategories::findWindowsDirectoryCategory, folder, category);
  }
  HRESULT FindURLCategory(const CXString& address, int32_t* category) override {
    return call(tag_.categories, &ICategories::findURLDirectoryCategory, address, category);
  }
  // Returns the category of the last name in the path. A `kDefaultRoot` parent stands for the root
  // of the categories field, here as in the other creating methods.
  HRESULT CreateCategoryPath(const CXString& path, int32_t parent, int32_t* category) override;
  HRESULT CreateMacFolderCategory(int32_t volume, int32_t directory, const CXString& name, int32_t parent,
                                  int32_t* category) override;
  // The name is a wish: a newly made category may get a changed one, so that it is unique.
  HRESULT CreateCategory(const CXString& folder, const CXString& name, int32_t parent, int32_t* category) override;
  HRESULT CreateURLCategory(const CXString& address, const CXString& name, int32_t parent, int32_t* category) override;
  // `parent` is where the new category goes, `original` the one it relates to.
  HRESULT CreateRelatedCategory(const CXString& name, int32_t parent, int32_t original, int32_t* category) override;

  // ICategories3
  HRESULT getLongArrayValue(int32_t id, const GUID& field, int32_t* values, int32_t* count) override {
    // The tree may not support ICategories3. `extended()` is empty then, and the call fails with
    // `kNotInitialized`.
    return call(extended(), &ICategories3::getLongArrayValue, id, field, values, count);
  }
  HRESULT setLongArrayValue(int32_t id, const GUID& field, const int32_t* values, int32_t count) override {
    return call(extended(), &ICategories3::setLongArrayValue, id, field, values, count);
  }
  HRESULT getInt64Value(int32_t id, const GUID& field, int64_t* value) override {
    return call(extended(), &ICategories3::getInt64Value, id, field, value);
  }
  HRESULT setInt64Value(int32_t id, const GUID& field, int64_t value) override {
    return call(extended(), &ICategories3::setInt64Value, id, field, value);
  }
  HRESULT getCatalog(ICatalog** catalog) override { return call(extended(), &ICategories3::getCatalog, catalog); }
  HRESULT getCategoryPermissions(int32_t id, CPermissions* permissions) override {
    return call(extended(), &ICategories3::getCategoryPermissions, id, permissions);
  }
  HRESULT findOrFixMacDirectoryCategory(const CXString* url, int32_t volume, int32_t directory, int32_t* id) override {
    return call(extended(), &ICategories3::findOrFixMacDirectoryCategory, url, volume, directory, id);
  }
  HRESULT createMacDirectoryCategoryWithURL(int32_t parent, const CXString& url, int32_t volume, int32_t directory,
                                            const CXString& name, int32_t* id) override {
    // The one method of this group that takes a parent, so the default root has to be resolved
    // here as well.
    return call(extended(), &ICategories3::createMacDirectoryCategoryWithURL, orDefaultRoot(parent), url, volume,
                directory, name, id);
  }

  // IAssetTagCategories
  HRESULT countCategories(int32_t* count) override {
    return call(tag_.recordCategories, &IAssetTagCategories::countCategories, count);
  }
  HRESULT getCategoryID(int32_t index, int32_t* category) override {
    return call(tag_.recordCategories, &IAssetTagCategories::getCategoryID, index, category);
  }
  HRESULT removeAllCategories() override {
    // Changes the record alone. `keywordCategories_` keeps what was noted before.
    return call(tag_.recordCategories, &IAssetTagCategories::removeAllCategories);
  }
  HRESULT addCategory(int32_t category) override {
    // `assignFromText` comes through here too, but does its own noting. A plug-in's direct call
    // leaves no entry in `keywordCategories_`.
    return call(tag_.recordCategories, &IAssetTagCategories::addCategory, category);
  }
  HRESULT removeCategory(int32_t category) override {
    return call(tag_.recordCategories, &IAssetTagCategories::removeCategory, category);
  }
  HRESULT removeCategoryAt(int32_t index) override {
    return call(tag_.recordCategories, &IAssetTagCategories::removeCategoryAt, index);
  }

 private:
  // Arguments are passed as constant references, yet out parameters work, as they are pointers and
  // just the pointer is constant.
  template <class Interface, class Method, class... Arguments>
  static HRESULT call(const CInterfacePtr<Interface>& object, Method method, const Arguments&... arguments) {
    if (!object) return fail(Error::kNotInitialized);
    // Success or failure is all that gets through. A caller that must tell S_OK from another
    // success code has to call the object itself, as `adoptPlainKid` does.
    return toResult(SUCCEEDED((object.get()->*method)(arguments...)));
  }
  // Defined in the source file, so it can be used from there only.
  template <class Method, class... Arguments>
  HRESULT create(int32_t parent, int32_t* category, Method method, const Arguments&... arguments);

  // Puts other records that lie directly in the folder into its category. It reports no failure,
  // since the category is usable without them.
  void fileRecordsOf(const CXString& folder, int32_t category);
  /// Shows the new category and reads what the assets' side knows of it.
  HRESULT afterCreation(int32_t parent, int32_t category);

  // The temporary pointer lives until the end of the full expression, long enough for `call` to
  // use it.
  CInterfacePtr<ICategories3> extended() const { return tag_.categories.as<ICategories3>(); }
  // Does not fail: whatever goes wrong, the answer is the top level.
  int32_t rootOf(const GUID& moduleField);
  int32_t orDefaultRoot(int32_t parent);
  // False means that the caller has to make a category, not that an error occurred.
  bool adoptPlainKid(int32_t parent, const CXString& name, const CXString& folder, int32_t* category);
  bool findOrCreateKid(int32_t parent, const CXString& name, int32_t* category);
  // Prefers a namesake below the field's root, then falls back on the first one that the catalog
  // finds.
  std::optional<int32_t> findKeyword(const GUID& moduleField, const CXString& name);
  // Looks without making anything, so an empty result is the sign for `createFromLine`.
  std::optional<int32_t> findLine(const GUID& moduleField, const CXString& line);
  bool createFromLine(const GUID& moduleField, const CXString& line, int32_t* category);
  bool showWithParent(int32_t parent, int32_t category);

  // In the order of the lines. It grows over several texts until `startStep` clears it.
  std::vector<KeywordCategory> keywordCategories_;
  // Empty means that no keyword is held back.
  std::function<bool(const CXString& keyword)> isKnownKeyword_;
};

}  // namespace cataloging
